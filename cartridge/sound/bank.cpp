/*
 * Turns samples, macros, envelopes, keymaps and layers into the byte records that the sound
 * library reads. Samples go into one run of data with a directory beside it, while the other
 * objects join a chain of chunks for their kind. Each addition notes down its id, and a group
 * writes out the ids noted so far, so whatever a group needs has to be added before it. The end
 * marks of chains and directory are put on copies, so the bank can still grow afterwards.
 */
#include "cartridge/sound/bank.h"

#include "cartridge/sound/adpcm.h"

namespace cartridge::sound {

using namespace game::synth;

constexpr u32 sample_alignment = 16;
constexpr u32 read_past_end = 64;  // samples; the mixer looks ahead

static File& append(File& file, const File& more)
{
    file.bytes.insert(file.bytes.end(), more.bytes.begin(), more.bytes.end());
    return file;
}

static void add_chunk(File& chain, u16 id, u16 type, File data)
{
    // The padding goes in before the size is taken, so it counts as part of the chunk: 10 bytes of
    // data become 12, and the size is that of the header plus 12.
    data.align(4);
    append(add_record(chain, Chunk{u32(sizeof(Chunk)) + data.size(), id, type}), data);
}

// The voice is kept until the sample has died away, so that no other sound cuts it off.
Macro one_shot(u16 sample, Macro first_steps)
{
    first_steps.insert(first_steps.end(),
                       {command::StartSample{.sample = sample}, command::Wait{.until_release = 1, .until_sample_end = 1},
                        command::KeyOff{}, command::Wait{.until_sample_end = 1}, command::End{}});
    return first_steps;
}

Macro ringing(u16 sample, Macro first_steps)
{
    first_steps.insert(first_steps.end(),
                       {command::StartSample{.sample = sample}, command::Wait{.until_sample_end = 1}, command::End{}});
    return first_steps;
}

u16 Bank::add_sample(const Sample& sample)
{
    const u16 id = sample_ids.emplace_back(u16(sample_ids.size() + 1));
    const u32 length = u32(sample.values.size());
    const bool compressed = sample.compressed || is_second_cartridge();
    // The entry comes before the data, while the size of all samples so far is still the offset of
    // this one. The key shares a word with the rate, so the rate has to stay below 2^24: key 60 at
    // 22050 gives 0x3C005622.
    add_record(sample_directory,
               SampleEntry{id, 0, samples.size(), 0, u32(sample.key) << 24 | sample.rate,
                           u32(compressed ? Adpcm : Pcm) << 24 | length, sample.loop_start, sample.loop_length});

    std::vector<s16> values = sample.values;
    const bool ends_with_loop = sample.loop_length && sample.loop_start + sample.loop_length == length;
    // The vector grows as it is read, so a loop of fewer than 64 samples goes round again: with
    // one of 10 from 0, the eleventh copy reads values[10], which is the first one copied. The
    // length in the directory leaves these samples out.
    for (u32 i = 0; i < read_past_end; ++i) values.push_back(ends_with_loop ? values[sample.loop_start + i] : s16(0));

    if (compressed) append(samples, encode_adpcm(values));
    else
        for (const s16 value : values) samples.add<s16>(value);
    samples.align(sample_alignment);
    return id;
}

u16 Bank::add_object(ObjectKind kind, u16 first_id, const File& data)
{
    const u16 id = object_ids[kind].emplace_back(u16(first_id + object_ids[kind].size()));
    add_chunk(chains[kind], id, 0, data);
    return id;
}

u16 Bank::add_macro(const Macro& macro)
{
    File steps;
    for (const Step& step : macro) steps.add<u32>(step.bits, step.bits >> 32);
    return add_object(Macros, 1, steps);
}

template <class Record> static File file_of(const Record& record)
{
    File file;
    return add_record(file, record);
}

u16 Bank::add_envelope(const EnvelopeTable& envelope) { return add_object(Tables, 1, file_of(envelope)); }
u16 Bank::add_curve(const std::array<u8, full_volume + 1>& curve) { return add_object(Tables, 1, file_of(curve)); }
u16 Bank::add_keymap(const Keymap& keymap) { return add_object(Keymaps, first_keymap, file_of(keymap)); }

u16 Bank::add_layers(const std::vector<LayerEntry>& layers)
{
    File list = file_of(LayerList{0, u16(layers.size())});
    for (const LayerEntry& layer : layers) add_record(list, layer);
    return add_object(Layers, first_layer, list);
}

void Bank::add_group(u16 id, GroupType type, const std::array<File, 3>& lists)
{
    File body;
    // Offsets count from the start of the group's record, not of its chunk. Two empty lists in a
    // row get the same offset.
    const auto place = [&](const File& list) {
        const u32 offset = u32(sizeof(Group)) + body.size();
        append(body, list).align(4);
        return offset;
    };
    const auto place_ids = [&](const std::vector<u16>& ids) {
        File list;
        for (const u16 each : ids) list.add<u16>(each);
        return place(list.add<u16>(no_id));
    };
    // The braces fix the order of these calls from left to right, and with it the order of the
    // lists in the body.
    File group = file_of(Group{place_ids(object_ids[Macros]), place_ids(sample_ids), place_ids(object_ids[Tables]),
                               place_ids(object_ids[Keymaps]), place_ids(object_ids[Layers]), place(lists[0]), place(lists[1]),
                               place(lists[2])});
    add_chunk(groups, id, type, append(group, body));
}

// The same for every key.
u16 Bank::add_behind_keymap(u16 macro)
{
    Keymap keymap;
    keymap.fill({.object = add_layers({{.macro = macro}})});
    return add_keymap(keymap);
}

void Bank::add_effects(u16 group, const std::map<u16, Effect>& effects)
{
    File list = file_of(EffectList{u16(effects.size()), 0});
    std::map<u16, u16> keymaps;  // by the macros behind them
    for (const auto& [id, effect] : effects) {
        u16 object = effect.object;
        // Effects that share a macro share its keymap too. It must exist before the group is
        // written at the end, which lists the ids of keymaps.
        if (is_second_cartridge() && object < first_keymap) {
            if (!keymaps.contains(object)) keymaps[object] = add_behind_keymap(object);
            object = keymaps[object];
        }
        add_record(list, EffectEntry{id, object, effect.limit, effect.priority, effect.volume, effect.pan, effect.key, 0, 0});
    }
    add_group(group, EffectGroup, {list, {}, {}});
}

static File program_list(const std::map<u8, Instrument>& programs)
{
    File list;
    for (const auto& [number, instrument] : programs)
        add_record(list, ProgramEntry{instrument.object, instrument.priority, instrument.limit, no_byte, number, 0});
    return add_record(list, ProgramEntry{0, 0, 0, no_byte, no_byte, 0});
}

void Bank::add_songs(u16 group, const Orchestra& orchestra)
{
    File songs;
    for (const auto& [id, channels] : orchestra.songs) add_record(songs, SongEntry{id, 0, channels});
    add_group(group, SongGroup, {program_list(orchestra.programs), program_list(orchestra.drums), songs.add<u16>(no_id)});
}

Bank::Files Bank::files() const
{
    Files files{groups, file_of(ObjectPool{}), sample_directory, samples};
    files.groups.add<u32>(end_of_chain);
    files.sample_directory.add<u16>(no_id, 0);
    for (u32 kind = 0; kind < object_kinds; ++kind) {
        // The chain starts where the file ends at this moment, so the offset is set first. A kind
        // without objects leads straight to its end mark.
        files.objects.set<u32>(4 * kind, files.objects.size());
        append(files.objects, chains[kind]).add<u32>(end_of_chain);
    }
    return files;
}

}
