/*
 * Packs a song into one file whose parts are found by their offsets from its start. Patterns keep
 * their events by absolute tick, and the file stores the time between them instead. For each track
 * the patterns are written first, then the entries that refer to them by number, and after all
 * tracks come the tables. The header is filled in last, in the room kept for it at the start,
 * since only then are the offsets known.
 */
#include "cartridge/sound/song.h"

#include "cartridge/sound/bank.h"

namespace cartridge::sound {

using namespace game::synth;

constexpr u32 longest_step = 0x7FFF;  // between two events, or two points of a curve

Pattern& Pattern::note(u32 tick, s32 key, u32 length, u8 velocity)
{
    events.insert({tick, {u8(key), velocity, u16(length)}});
    return *this;
}

static Pattern& add_value(Pattern& pattern, u32 tick, u8 meaning, u8 value)
{
    // Such an event has no length, which is how add_pattern knows not to write one.
    pattern.events.insert({tick, {u8(Event::ValueMark | value), meaning}});
    return pattern;
}

Pattern& Pattern::program(u32 tick, u8 number) { return add_value(*this, tick, game::synth::Event::Program, number); }
Pattern& Pattern::trigger(u32 tick) { return add_value(*this, tick, game::synth::Event::Trigger, 0); }

Pattern& Pattern::controller(u32 tick, u8 number, u8 value)
{
    return add_value(*this, tick, game::synth::Event::ControllerMark | number, value);
}

static u32 add_curve(File& file, const Pattern::Curve& curve, s32 value)
{
    // 0 stands for no curve; no real one can lie there, because the song's header does.
    if (curve.empty()) return 0;
    const u32 offset = file.size();
    const auto add_number = [&](s32 number) {
        if (number >= 0 && number < two_byte_mark / 2) file.add<u8>(number);
        else file.add<u16>(two_byte_mark << 8 | number);
    };
    u32 now = 0;
    for (const auto& [tick, wanted] : curve) {
        // A long gap is split by points that change nothing: 40000 ticks become 32767 with a
        // change of 0, then 7233 with the real one.
        for (; tick - now > longest_step; now += longest_step) add_number(longest_step), add_number(0);
        add_number(s32(tick - std::exchange(now, tick)));
        add_number(wanted - std::exchange(value, wanted));
    }
    file.add<u16>(end_of_curve).align(4);
    return offset;
}

static u32 add_pattern(File& file, const Pattern& pattern)
{
    // The curves go into the file before the header that holds their offsets, so the pattern's own
    // offset is taken after them.
    const PatternHeader header{0, add_curve(file, pattern.bends, controller::centre), add_curve(file, pattern.modulations, 0)};
    const u32 offset = file.size();
    add_record(file, header);
    u32 now = 0;
    for (const auto& [tick, event] : pattern.events) {
        for (; tick - now > longest_step; now += longest_step) add_record(file, Event{longest_step, 0, 0});
        add_record(file, Event{u16(tick - std::exchange(now, tick)), event.key, event.velocity});
        if (event.length) file.add<u16>(*event.length);
    }
    add_record(file, Event{0, Event::End, Event::End}).align(4);
    return offset;
}

static u32 add_track(File& file, const Song& song, std::vector<Passage> passages, std::vector<u32>& patterns)
{
    std::ranges::stable_sort(passages, {}, &Passage::tick);
    std::vector<TrackEntry> entries;
    for (const Passage& passage : passages) {
        entries.push_back(
            {passage.tick, no_byte, no_byte, 0, u16(patterns.size()), passage.transpose, passage.velocity_offset});
        patterns.push_back(add_pattern(file, passage.pattern));
    }
    // The passages are sorted by now, so the number of those before the loop is also the place of
    // the entry to return to. It is split over two bytes: 300 becomes 1 and 44.
    const auto before_loop = std::ranges::count_if(passages, [&](const Passage& each) { return each.tick < song.loop_start; });
    if (song.loop_end)
        entries.push_back({song.loop_end, no_byte, no_byte, 0, loop_back, s8(before_loop >> 8), s8(before_loop)});
    else entries.push_back({0, no_byte, no_byte, 0, end_of_track, 0, 0});

    const u32 offset = file.size();
    for (const TrackEntry& entry : entries) add_record(file, entry);
    return offset;
}

File song_file(const Song& song)
{
    File file{std::vector<u8>(sizeof(SongHeader))};
    SongHeader header{0, 0, 0, 0, song.tempo, song.loop_start};
    std::array<Big<u32>, song_tracks> tracks{};
    std::array<u8, song_tracks> channels{};
    std::vector<u32> patterns;
    for (u32 i = 0; i < song.tracks.size(); ++i) {
        // The list of patterns is shared, so their numbers run on from track to track. A song with
        // more than song_tracks tracks makes at() throw.
        tracks.at(i) = add_track(file, song, song.tracks[i].passages, patterns);
        channels[i] = song.tracks[i].channel;
    }

    header.tracks = file.size();
    header.channels = add_record(file, tracks).size();
    header.patterns = add_record(file, channels).size();
    for (const u32 offset : patterns) file.add<u32>(offset);
    if (!song.tempo_changes.empty()) {
        header.tempo_changes = file.size();
        for (const auto& [tick, tempo] : song.tempo_changes) add_record(file, TempoChange{tick, tempo});
        file.add<u32>(end_of_tempo_changes, 0);
    }
    std::ranges::copy(std::bit_cast<std::array<u8, sizeof header>>(header), file.bytes.begin());
    return file;
}

}
