// Whatever is pressed, from power-on through menus and races, the game goes on and the paks stay whole. A long run, best with
// the address sanitizer: DRAVIK_RANDOM_INPUT="SEED FRAMES" build/debug/game_tests --gtest_filter=RandomInput.*
#include "game/core/devices/controllers.h"
#include "game/hooks.h"
#include "tests/game/played.h"
#include "tests/output_of.h"

#include <map>
#include <random>

using namespace game;

namespace {

std::atomic<u32> frames_begun;

class RandomInput : public Played {
    std::array<u32, port_count> frames_left{};  // until a player does something else

    u32 below(u32 limit) { return std::uniform_int_distribution<u32>(0, limit - 1)(random); }

protected:
    std::mt19937 random{1};
    std::map<u32, u32> frames_in_state;

    // Start leads on, so that there is more than the first menus. Now and then somebody pulls out his controller.
    void change_input(s32 port)
    {
        const bool is_there = below(200) != 0;
        host.connected[port].connected_device = is_there ? ConnectedDevice::Controller : ConnectedDevice::None;
        host.inputs[port].reset();
        frames_left[port] = 1 + below(below(8) ? 20 : 300);
        if (!is_there) return;
        HostInput& input = host.inputs[port].emplace();
        if (below(4)) input.buttons = u16(1 << below(16));
        if (!below(4)) input.buttons |= pad_start;
        if (!below(4)) input.buttons |= pad_a;
        if (!below(50)) input.buttons = u16(below(0x10000));
        if (below(2)) input.stick_x = f32(below(201)) / 100 - 1, input.stick_y = f32(below(201)) / 100 - 1;
    }

    void press_anything(u32 frames)
    {
        constexpr u32 longest_wait = 60 * 10;  // for loading, in retraces
        for (u32 last_frame = frames_begun, waited = 0; frames_begun < frames; ++waited) {
            pass_retrace();
            if (last_frame == frames_begun) {
                ASSERT_LT(waited, longest_wait) << "the game stands still in state " << std::hex << state_flags;
                continue;
            }
            last_frame = frames_begun, waited = 0;
            ++frames_in_state[state_flags];
            for (s32 port = 0; port < port_count; ++port)
                if (frames_left[port]-- == 0) change_input(port);
        }
    }
};

}

TEST_F(RandomInput, NeitherStopsTheGameNorDamagesAPak)
{
    u32 frames = 6000;
    if (const char* const wish = std::getenv("DRAVIK_RANDOM_INPUT")) {
        u32 seed;
        std::istringstream(wish) >> seed >> frames;
        random.seed(seed);
    }
    frames_begun = 0;
    dravik::frame_start_hook = [] { ++frames_begun; };
    play([&] {
        set_frame_rate(60);
        press_anything(frames);
    });
    dravik::frame_start_hook = [] {};
    EXPECT_TRUE(frames_in_state.contains(state_race_runs)) << "the players never found a race";

    EXPECT_TRUE(base::finish_saving(std::chrono::seconds(10)));
    for (const auto& entry : std::filesystem::directory_iterator(miravon::pak_folder))
        if (entry.path().extension() == ".mpk") output_of("/usr/bin/python3 tests/os/pak.py " + entry.path().string());
    if (std::getenv("DRAVIK_RANDOM_INPUT"))
        for (const auto& [state, count] : frames_in_state) std::printf("%08x: %u frames\n", state, count);
}
