// The three songs of the demonstration. Each has sixteen bars, which it plays in several ways.

#include "base/errors.h"
#include "cartridge/sound/band.h"
#include "cartridge/sound/song.h"
#include "game/core/data/files.h"
#include "game/sound/groups.h"

#include <iterator>
#include <sstream>

namespace cartridge::sound {

namespace {

struct Score {
    u32 tempo;
    const char* chords;  // one for each bar
    // Every word lasts an eighth, so the tune needs 128 of them. A note is a letter, perhaps a
    // sharp, and its octave as the last character; the chords have no octave.
    const char* tune;    // in eighths: "-" holds a note, "." is a rest

    // For every bar, in sixteenths. Digits are notes of its chord from the root upwards, "X" is a hard beat, "x" a soft one.
    std::string_view bass, arpeggio, kick, snare, hi_hat;

    // It can't be above 0: the tunes reach A5, key 81, which is already highest_tune.
    s8 key_change;  // for half of its rounds, in semitones
};

struct Chord {
    s32 root;
    bool is_minor;

    // After three notes it starts again an octave higher. For A minor on 57, note 4 is 57 + 12 + 3
    // = 72. The number mustn't be negative, since its remainder is used as an index.
    s32 note(s32 number) const { return root + number / 3 * 12 + std::array{0, is_minor ? 3 : 4, 7}[u32(number % 3)]; }
};

}

constexpr u32 sixteenth = beat / 4, eighth = beat / 2, bar = 4 * beat, bars = 16;
constexpr u32 breath = beat / 16;  // between two notes
constexpr u8 hard = 110, soft = 70;

// clang-format off
constexpr Score in_the_garage{
    104,
    "Am F C G  Am F C G  F G Em Am  F G Am E",
    "E5 - - - D5 - C5 -   A4 - - - - - C5 D5    E5 - - G5 E5 - C5 -   D5 - - - - - . . "
    "E5 - - - D5 - C5 -   A4 - - C5 F5 - E5 -   E5 - C5 - G4 - C5 -   B4 - - - - - . . "
    "A4 - C5 - F5 - - E5  D5 - - - B4 - D5 -    E5 - G5 - - - E5 D5   C5 - - - A4 - . . "
    "A4 - C5 - F5 - A5 -  G5 - - - D5 - E5 D5   C5 - - B4 A4 - - -    G#4 - - - B4 - . . ",
    "0-----0-..0-2---", "0-2-3-4-3-2-3-2-", "X.....x...x.....", "....x.......x...", "x.X.x.X.x.X.x.X.",
    0,  // the menus' own sounds are in its key
};

constexpr Score full_throttle{
    150,
    "Em Em C D  Em Em C B  C D G Em  C D B B",
    "E5 - . E5 D5 E5 G5 -  E5 - B4 - - - . .     C5 - . C5 E5 - G5 -      F#5 - D5 - A4 - . . "
    "E5 - . E5 D5 E5 G5 -  A5 - G5 - E5 - . .    G5 - E5 - C5 - E5 -      D#5 - - - B4 - . . "
    "G4 - C5 - E5 - - D5   D5 - - A4 D5 - F#5 -  G5 - - F#5 G5 - D5 -     E5 - - - B4 - . . "
    "C5 - E5 - G5 - E5 -   F#5 - A5 - F#5 - D5 - D#5 - F#5 - B4 - D#5 -   F#5 - - - - - . . ",
    "0-0-3-0-0-0-3-2-", "0232023202320234", "X...X...X...X...", "....X.......X...", "x.X.x.X.x.X.x.Xx",
    -3,
};

constexpr Score open_road{
    138,
    "D A Bm G  D A G A  Bm G D A  G A D A",
    "F#5 - - D5 - - A4 -      C#5 - E5 - - - . .     D5 - - F#5 - - B4 -    B4 - D5 - - - . . "
    "F#5 - - A5 - - F#5 -     E5 - C#5 - A4 - . .    B4 - D5 - G5 - F#5 -   E5 - - - - - . . "
    "F#5 F#5 . F#5 E5 - D5 -  D5 D5 . D5 B4 - D5 -   A4 - D5 - F#5 - A5 -   E5 - - - C#5 - . . "
    "B4 - D5 - G5 - - F#5     E5 - - C#5 E5 - A5 -   F#5 - - - D5 - - -     . . A4 - C#5 - E5 - ",
    "0--0--0-0--0--2-", "3.23.23.4.32.32.", "X.....X.X.....x.", "....X..x....X...", "X.xxX.xxX.xxX.xx",
    -3,
};
// clang-format on

static std::vector<std::string> words_of(const char* text, u32 count)
{
    std::istringstream stream(text);
    const std::vector words(std::istream_iterator<std::string>(stream), {});
    if (words.size() != count) base::fail("Cartridge: a song has %zu words instead of %u", words.size(), count);
    return words;
}

// Above C.
static s32 semitones_of(std::string_view name)
{
    // The place of a letter in the string is its distance from C: F is at 5, and F# gives 6.
    return s32(std::string_view("C D EF G A B").find(name[0])) + (name.find('#') != name.npos);
}

// The same note in the octave from a key upwards.
static s32 from(s32 lowest_key, s32 key) { return lowest_key + (key + 120 - lowest_key) % 12; }

static Pattern play_tune(const char* tune, u32 delay, u32 first_bar)
{
    const std::vector<std::string> words = words_of(tune, bars * bar / eighth);
    Pattern pattern;
    for (u32 i = 0; i < words.size(); ++i) {
        if (i < first_bar * bar / eighth || words[i] == "-" || words[i] == ".") continue;
        u32 length = 1;
        while (i + length < words.size() && words[i + length] == "-") ++length;
        // The last character is the octave: E5 becomes 4 + 12 * (5 + 1) = 76.
        const s32 key = semitones_of(words[i]) + 12 * (words[i].back() - '0' + 1);
        // The remainder keeps a delayed tune inside the round: with a delay of three sixteenths, a
        // note on the last eighth would start at sixteenth 254 + 3 = 257 and goes to 1 instead.
        // Every second eighth is a little softer.
        pattern.note((i * eighth + delay) % (bars * bar), key, length * eighth - breath, i % 2 ? 96 : hard);
    }
    return pattern;
}

// Plays a bar of a figure. A mark's key is given by the one who plays it.
static void play_figure(Pattern& pattern, u32 start, std::string_view figure, auto key_of)
{
    for (u32 i = 0; i < figure.size(); ++i) {
        if (figure[i] == '-' || figure[i] == '.') continue;
        // Without a further mark the search gives npos, and the note lasts to the end of the
        // figure: in "0-----0-..0-2---" the first note has 6 sixteenths and the last, from 12 on,
        // has 4.
        const u32 length = u32(std::min(figure.find_first_not_of('-', i + 1), figure.size())) - i;
        pattern.note(start + i * sixteenth, key_of(figure[i]), length * sixteenth - breath, figure[i] == 'x' ? soft : hard);
    }
}

namespace {

// A song goes through its bars in several ways before it begins anew.
struct Round {
    bool changes_key;
    std::map<Channel, u32> entries;  // bars before which a player rests
};

}

// Four rounds of sixteen bars make 64 before the song starts anew. A player who isn't named plays
// from the first bar, and the chords pay no heed to entries at all, so the last round opens with
// chords, arpeggio, tune and echo alone.
static const Round rounds[] = {
    {false, {{Arpeggio, 4}}},
    {false, {{Tune, 8}, {Echo, 8}}},
    {true, {{Arpeggio, 8}, {Echo, 4}}},
    {true, {{Bass, 4}, {Kick, 8}, {Snare, 4}, {HiHat, 2}}},
};

static std::map<Channel, Pattern> play_round(const Score& score, const Round& round)
{
    constexpr s32 lowest_bass = 33, lowest_chord = highest_chord - 14, lowest_arpeggio = 52;
    constexpr std::string_view snare_fill = "....X...x.xxX.XX";
    const std::vector<std::string> names = words_of(score.chords, bars);

    const auto entry_of = [&](Channel channel) { return round.entries.contains(channel) ? round.entries.at(channel) : 0; };
    std::map<Channel, Pattern> parts{{Tune, play_tune(score.tune, 0, entry_of(Tune))},
                                     {Echo, play_tune(score.tune, 3 * sixteenth, entry_of(Echo))}};
    for (u32 i = 0; i < bars; ++i) {
        const auto play = [&](Channel channel, std::string_view figure, auto key_of) {
            if (i >= entry_of(channel)) play_figure(parts[channel], i * bar, figure, key_of);
        };
        const Chord chord{semitones_of(names[i]), names[i].ends_with('m')};
        // It brings the root into the octave from the lowest key and counts the figure's digits
        // from there, so a line may still rise beyond that octave: over E the bass has its 0 on 40
        // and its 3 on 52.
        const auto above = [&](s32 lowest) {
            return [=](char digit) { return Chord{from(lowest, chord.root), chord.is_minor}.note(digit - '0'); };
        };
        const auto drum = [](char) { return drum_key; };
        // Each note is moved into the octave from 55 by itself, so that chords change in small
        // steps. A minor gives 57, 60, 64 and F major 65, 57, 60: only E moves, to F.
        for (s32 note = 0; note < 3; ++note)
            parts[Chords].note(i * bar, from(lowest_chord, chord.note(note)), bar - 2 * breath);
        play(Bass, score.bass, above(lowest_bass));
        play(Arpeggio, score.arpeggio, above(lowest_arpeggio));
        play(Kick, score.kick, drum);
        play(Snare, i % 8 == 7 ? snare_fill : score.snare, drum);
        play(HiHat, score.hi_hat, drum);
    }
    return parts;
}

static File arrange(const Score& score)
{
    std::map<Channel, Track> tracks;
    u32 start = 0;
    for (const Round& round : rounds) {
        for (const auto& [channel, pattern] : play_round(score, round)) {
            // Drums are told by their place in Channel, from Kick on, so the order there matters.
            // They keep drum_key in every round, because another key would change their sound.
            const bool is_drum = channel >= Kick;
            tracks[channel].passages.push_back({start, pattern, round.changes_key && !is_drum ? score.key_change : s8(0)});
        }
        start += bars * bar;
    }

    Song song{.tempo = score.tempo, .tracks = {}, .loop_end = start};
    for (const auto& [channel, track] : tracks) song.tracks.push_back({channel, track.passages});
    return song_file(song);
}

static const Subject music("music", [] {
    // They are arranged once and stay in memory after the call. Song 6 is the menus'; of the
    // others, even numbers get the first race song and odd ones the second.
    static const File menus = arrange(in_the_garage), races[] = {arrange(full_throttle), arrange(open_road)};
    for (u32 number = 0; number < game::music_groups.size(); ++number)
        put_resource(game::file::song + number, number == menu_music ? menus : races[number % 2]);
});

}
