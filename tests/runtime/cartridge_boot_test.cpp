// The stand-ins never read some of the words that a real cartridge's code relies on, so only such code shows what is in them.
#include "game/core/clock.h"
#include "game/core/game_state.h"
#include "runtime/cartridge_code.h"
#include "tests/game/boot.h"
#include "tests/game/picture_reader.h"
#include "tests/mips/code.h"

#include <gmock/gmock.h>

#include <future>

using namespace game;
using namespace std::chrono_literals;
using testing::Each, testing::ElementsAre;

// Puts the twins' code over the functions of the same names in the unpacked game code. An address
// becomes a place in the image by its distance from main_code: frame_dl_begin is 0x1DEE4 past it
// and so goes to 0x101DEE4. A twin whose name isn't in places makes at() throw.
static std::vector<u8> code_with_twins()
{
    constexpr u32 main_code = 0x80086A50, main_code_in_image = 0x1000000;
    const std::map<std::string, u32> places{{"frame_dl_begin", 0x800A4934}, {"frame_dl_end", 0x800A48C8}};
    std::vector<u8> image = decompress_game_code(miravon::cartridge);
    const MipsCode twins("twins");
    for (const auto& twin : twins.context.functions)
        std::copy_n(&twins.context.rom[twin.rom_address], twin.end() - twin.address,
                    &image[places.at(twin.name) - main_code + main_code_in_image]);
    return image;
}

static std::vector<u32> words_at(u32 address, u32 count)
{
    const u32* const first = &*Ptr<u32>(address);
    return {first, first + count};
}

TEST_F(Boot, TheCartridgesCodeFindsWhatItReliesOn)
{
    constexpr u32 active_sequences = 0x80149860, record_tables = 0x80151690;
    // With 0x6C0 added to slot_buffer, scene_buffer is 0x80058D90.
    constexpr u32 slot_buffer = 0x800586D0, scene_buffer = slot_buffer + 0x6C0, first_scene_list = 0x80C00000;

    // By then fonts have been selected, and music is loaded.
    static std::atomic<bool> has_music;
    has_music = false;
    dravik::reset_rewind_hook = [] {
        constexpr s32 menu_music = 6;
        constexpr Ptr<s32> loaded_sound_group{0x80151A6C};
        has_music = *loaded_sound_group == menu_music;
        if (state_flags != state_start_screen) game_clock_start_timer(0);
    };
    std::promise<void> shows_start_screen;
    bool done = false;
    host.inputs[0].emplace();
    host.draw = [&](const OSTask& task) {
        PictureReader picture;
        picture.read(task.data.as<GraphicsCommand>());
        // A promise can be set only once, so done keeps later pictures from setting it again,
        // which would throw.
        if (!done && has_music && !picture.rectangles.empty()) done = true, shows_start_screen.set_value();
    };
    // The code, the hook and host.draw all have to be in place before boot() starts the game.
    zarn::use_cartridge_code(code_with_twins());
    boot();
    EXPECT_EQ(shows_start_screen.get_future().wait_for(60s), std::future_status::ready);
    // The threads have to stand still before their memory is read. The wait above only notes a
    // timeout, so they are stopped in that case too.
    ASSERT_TRUE(stop_threads(1min));

    EXPECT_THAT(words_at(free_memory, 3), ElementsAre(slot_buffer, scene_buffer, first_scene_list));
    EXPECT_THAT(words_at(active_sequences, 4), ElementsAre(0x00010000, 0, 0, 0));
    EXPECT_THAT(words_at(record_tables, 180), Each(0xFFFFFFFF));
}
