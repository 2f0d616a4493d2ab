// Writes what the sound library plays: samples, the macros that drive them, and the groups that make them effects and
// instruments.
//
//     Bank bank;
//     const u16 beep = bank.add_macro(one_shot(bank.add_sample({.values = wave, .key = 69})));
//     bank.add_effects(1, {{46, {.object = beep, .key = 81}}});
//     bank.add_songs(2, {.programs = {{0, {.object = beep}}}, .songs = {{6, {}}}});
//     const Bank::Files files = bank.files();
#pragma once

#include "cartridge/data.h"
#include "game/sound/library/voices/commands.h"

#include <cstring>
#include <map>

namespace cartridge::sound {

namespace command = game::synth::command;
using game::synth::ChannelSetup, game::synth::EnvelopeTable, game::synth::Keymap, game::synth::LayerEntry;

// Adds one of the records of formats.h.
template <class Record> File& add_record(File& file, const Record& record)
{
    for (const u8 byte : std::bit_cast<std::array<u8, sizeof(Record)>>(record)) file.bytes.push_back(byte);
    return file;
}

// It can't be played faster than twice the output rate: an octave above its key, if it has that rate itself.
struct Sample {
    std::vector<s16> values;
    u32 rate = 22050;
    u8 key = 60;                          // at which it plays as it is
    u32 loop_start = 0, loop_length = 0;  // what follows a loop is played once the key is released
    bool compressed = false;
};

// Any of the commands in commands.h.
struct Step {
    u64 bits = 0;

    template <class Command> Step(const Command& command)
    {
        static_assert(sizeof(Command) < sizeof bits);
        if constexpr (!std::is_empty_v<Command>) std::memcpy(&bits, &command, sizeof command);
        bits = bits << 8 | Command::opcode;
    }
};
using Macro = std::vector<Step>;

// The two usual macros. Their first steps can set an envelope, a vibrato and so on.
Macro one_shot(u16 sample, Macro first_steps = {});  // plays to its end, or until the key is released
Macro ringing(u16 sample, Macro first_steps = {});   // plays to its end whatever the key does

struct Instrument {
    u16 object = 0;  // a macro, a keymap or layers
    u8 priority = 64;
    u8 limit = game::synth::no_byte;  // of voices at once
};

struct Effect {
    u16 object = 0;
    u8 key = 60, volume = game::synth::full_volume, pan = game::synth::centre_pan;
    u8 priority = 64, limit = game::synth::no_byte;
};

struct Orchestra {
    std::map<u8, Instrument> programs = {}, drums = {};                              // by number; channel 9 plays the drums
    std::map<u16, std::array<ChannelSetup, game::synth::song_channels>> songs = {};  // how each begins, by its id
};

class Bank {
public:
    // Each gives the id of what it added.
    u16 add_sample(const Sample& sample);
    u16 add_macro(const Macro& macro);
    u16 add_envelope(const EnvelopeTable& envelope);
    u16 add_curve(const std::array<u8, game::synth::full_volume + 1>& curve);
    u16 add_keymap(const Keymap& keymap);
    u16 add_layers(const std::vector<LayerEntry>& layers);

    // A group brings everything that has been added before it.
    void add_effects(u16 group, const std::map<u16, Effect>& effects);
    void add_songs(u16 group, const Orchestra& orchestra);

    struct Files {
        File groups, objects, sample_directory;  // for push_sound_group
        File samples;                            // stay on the cartridge
    };
    Files files() const;

private:
    u16 add_behind_keymap(u16 macro);
    u16 add_object(game::synth::ObjectKind kind, u16 first_id, const File& data);
    void add_group(u16 id, game::synth::GroupType type, const std::array<File, 3>& lists);

    File groups, sample_directory, samples;
    std::array<File, game::synth::object_kinds> chains;
    std::array<std::vector<u16>, game::synth::object_kinds> object_ids;
    std::vector<u16> sample_ids;
};

}
