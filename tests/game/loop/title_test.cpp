/*
 * Boots the whole game and follows it through its first screens. One test reads the title's
 * picture back from a graphics task, the others note each state the game enters and how much
 * memory is free there. Hooks run inside the game and hand their findings to the test through
 * promises, on which it waits with a time limit. A timer set to zero cuts each screen short.
 */
#include "game/core/clock.h"
#include "game/core/data/heap.h"
#include "game/core/game_state.h"
#include "game/loop/demo_race.h"
#include "tests/game/boot.h"
#include "tests/game/picture_reader.h"

#include <future>
#include <set>

using namespace game;
using namespace std::chrono_literals;

TEST_F(Boot, TitleIsAPictureWithALineOfText)
{
    host.inputs[0].emplace();
    std::promise<std::vector<Rectangle>> seen;
    // A promise can be fulfilled only once, but later pictures show the same text.
    bool done = false;
    host.draw = [&](const OSTask& task) {
        PictureReader picture;
        picture.read(task.data.as<GraphicsCommand>());
        // The small print, which comes first, ends with a full stop.
        if (!done && !picture.rectangles.empty() && letter_in(picture.rectangles.back()) == 't')
            done = true, seen.set_value(picture.rectangles);
    };
    // Ends the boot screen without its usual wait.
    dravik::reset_rewind_hook = [] {
        if (state_flags == state_boot_screen) game_clock_start_timer(0);
    };
    boot();
    auto title = seen.get_future();
    ASSERT_EQ(title.wait_for(60s), std::future_status::ready);
    const std::vector<Rectangle> rectangles = title.get();

    constexpr s32 width = 320, height = 220;
    s32 pixels = 0;
    std::string text;
    for (const Rectangle& rectangle : rectangles) {
        // The title has four bytes to a pixel, so a line of 1280 bytes tells its pieces from the
        // letters.
        const bool shows_title = rectangle.line_size == 4 * width;
        if (!shows_title) text += letter_in(rectangle);
        if (!shows_title) continue;
        // Each piece must show the part of the picture that belongs at its place on the screen.
        EXPECT_TRUE(rectangle.first_line == rectangles[0].first_line + rectangle.top * rectangle.line_size);
        EXPECT_EQ(rectangle.left, rectangle.column);
        pixels += (rectangle.right - rectangle.left) * (rectangle.bottom - rectangle.top);
    }
    // The pieces must add up to 320 * 220 = 70400 pixels.
    EXPECT_EQ(pixels, width * height);
    EXPECT_EQ(text, "PressStart");
}

static u32 count_free_bytes()
{
    // The game's threads may change the list while it is walked.
    const Lock lock(heap_mutex);
    u32 size = 0;
    for (Ptr<HeapBlock> block = heap_list->first; block; block = block->next) size += block->in_use ? 0 : block->size;
    return size;
}

namespace {

// The states that the game enters, and how much memory was free in each. No screen waits longer than a few frames.
struct Course {
    std::size_t length;
    std::vector<u32> states{};
    std::vector<std::pair<u32, u32>> free_memory{};  // with their states
    int frames = 0;
    std::promise<void> complete{};

    void note_frame()
    {
        // Only a change of state is noted. The length is met exactly once, so the promise isn't
        // fulfilled twice.
        if (states.empty() || states.back() != state_flags) {
            states.push_back(state_flags);
            frames = 0;
            if (states.size() == length) complete.set_value();
        }
        // Memory is counted in the fourth frame of a stay and no other, and then the timer runs
        // out to make the game go on.
        if (++frames != 4) return;
        free_memory.emplace_back(state_flags, count_free_bytes());
        game_clock_start_timer(0);
    }
};

}

static Course run_course(std::size_t length, u32 memory = 8 << 20)
{
    // Static because the hook captures nothing; each run assigns a new one with a fresh promise.
    static Course course;
    course = {length};
    dravik::reset_rewind_hook = [] { course.note_frame(); };
    boot(memory);
    EXPECT_EQ(course.complete.get_future().wait_for(60s + length * 100ms), std::future_status::ready);
    // The hook writes to the course until the threads have stopped, so it mustn't be read earlier.
    EXPECT_TRUE(stop_threads(1min));
    course.states.resize(length);  // the game went on until it was stopped
    return std::move(course);
}

// Without the memory expansion, each state starts the sound system anew. DRAVIK_STATES=100000 lets the game play for an hour.
TEST_F(Boot, StatesAreEnteredAndLeftWithoutALeak)
{
    host.inputs[0].emplace();
    set_vi_refresh_rate(240);
    dravik::frame_rate_hook = [] { return 240u; };
    // A demonstration race would take long, so its state leads straight back to the boot screen.
    const Instead no_race(run_demo_race_state, [](u8*, zarn_context*) { request_game_state(state_boot_screen); });
    const char* const length = std::getenv("DRAVIK_STATES");
    for (const u32 memory : {8 << 20, 4 << 20}) {
        const Course course = run_course(length ? std::stoul(length) : 40, memory);
        const std::vector<u32> start(course.states.begin(), course.states.begin() + 9);
        EXPECT_EQ(start, (std::vector<u32>{0, state_start, state_boot_screen, state_pak_check, state_start_screen,
                                           state_demo_race, state_boot_screen, state_start_screen, state_demo_race}));
        constexpr int before_music = 5;  // the title loads its song, which stays
        const auto later = std::span(course.free_memory).subspan(before_music);
        // A state with two different amounts gives two pairs in the set but one key in the map, so
        // equal sizes mean that each state had the same memory free at every visit.
        EXPECT_EQ(std::set(later.begin(), later.end()).size(), std::map(later.begin(), later.end()).size()) << memory;
    }
}

TEST_F(Boot, AHeldButtonOpensThePakManager)
{
    // The pak manager takes the place of the pak check.
    EXPECT_EQ(run_course(4).states, (std::vector<u32>{0, state_start, state_boot_screen, state_pak_manager}));
}
