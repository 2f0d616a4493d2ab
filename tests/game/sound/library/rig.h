// The sound library with services that answer at once, and what comes out of it. For a game thread.
#pragma once

#include "cartridge/sound/bank.h"
#include "game/sound/library/setup.h"

#include <set>

namespace rig {

using namespace game;

constexpr u32 rate = 22050;
constexpr u16 effect_group = 1, song_group = 2;

struct State {
    std::vector<u8> cartridge;
    bool mixes = true;
    u32 room = 3 << 20;  // in the heap
    std::set<u32> blocks;
    std::array<std::vector<f64>, 2> heard;  // left and right; 1 is the loudest

    u32 used = 0, retraces = 0;
    Ptr<MessageQueue> buffer_events;
    Ptr<void()> frame;
};
inline State state;

// Takes the place of the console's devices for as long as it lives.
class Rig {
public:
    Rig();
    ~Rig();
};

Ptr<void> in_memory(const cartridge::File& file);
u32 on_cartridge(const cartridge::File& file);

// Starts the library anew as the game does, with both groups pushed and all faders up.
void start(const cartridge::sound::Bank::Files& files, u8 voices = 32, u8 limit = 32);
void retrace();

}
