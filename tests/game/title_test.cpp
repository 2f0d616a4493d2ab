/*
 * Boots the game and watches it run: one test reads the title from the first display list that has
 * rectangles, the other follows the game's states and its free heap. PictureReader turns a display
 * list into screen rectangles that know where their dots lie in memory, and letter_in() finds the
 * letter whose shape has the same dots. Results come in through host.draw or a hook, and a promise
 * hands them to the waiting test.
 */
#include "cartridge/letters.h"
#include "game/boot/clock.h"
#include "game/core/display_list.h"
#include "game/core/heap.h"
#include "game/core/states.h"
#include "tests/game/boot.h"

#include <future>
#include <set>

using namespace game;
using namespace std::chrono_literals;

namespace {

// A part of an image on the screen.
struct Rectangle {
    s32 left, top, right, bottom;
    Ptr<u8> first_line;  // of the image
    s32 line_size;       // in bytes
    s32 column;
};

// The image set by one command serves the rectangles after it, also across nested lists, so it is
// kept between calls of read().
class PictureReader {
    Ptr<u8> image;
    s32 line_size = 0;

    static Ptr<void> place_of(u32 word) { return Ptr<void>(memory_start | word); }

public:
    std::vector<Rectangle> rectangles;

    void read(Ptr<GraphicsCommand> command)
    {
        for (; command->high >> 24 != 0xDF; ++command) {
            const u32 high = command->high, low = command->low, texel = command[1].low;
            // Each coordinate has 12 bits and counts quarters of a pixel: 0x500 is 1280, which
            // gives 320.
            const auto edge = [](u32 corner, s32 shift) { return s32(corner >> shift & 0xFFF) / 4; };
            if (high >> 24 == 0xDE) read(place_of(low).as<GraphicsCommand>());
            // The size code stands for 4, 8, 16 or 32 bits a texel, hence the shift up by the code
            // and down by one: 320 texels of 16 bits give 320 << 2 >> 1 = 640 bytes.
            if (high >> 24 == 0xFD)
                image = place_of(low).as<u8>(), line_size = s32((high & 0xFFF) + 1) << (high >> 19 & 3) >> 1;
            // The first texel is in the next command, column in the upper half and line in the
            // lower; the shifts drop five bits of fraction.
            if (high >> 24 == 0xE4)
                rectangles.push_back({edge(low, 12), edge(low, 0), edge(high, 12), edge(high, 0),
                                      image + s32(texel >> 5 & 0x7FF) * line_size, line_size, s32(texel >> 21)});
        }
    }
};

}

// Letters are cut out without the empty columns around them.
static bool shows(const Rectangle& rectangle, char letter)
{
    s32 left = 0;
    // The search for the first lit column has no other end, so the letter must have at least one
    // dot.
    const auto is_empty = [=](s32 x) {
        for (s32 y = 0; y < cartridge::letter_height; ++y)
            if (cartridge::letter_has(letter, x, y)) return false;
        return true;
    };
    while (is_empty(left)) ++left;
    const s32 width = rectangle.right - rectangle.left;
    for (s32 y = 0; y < cartridge::letter_height; ++y)
        for (s32 x = 0; left + x < cartridge::letter_width; ++x) {
            const s32 column = rectangle.column + x;
            const u8 pair = rectangle.first_line[y * rectangle.line_size + column / 2];
            // Two dots share a byte, the even column in its upper half. Columns past the rectangle
            // count as dark, so a letter wider than the rectangle does not match.
            const bool lit = x < width && (column % 2 ? pair & 0xF : pair >> 4);
            if (lit != cartridge::letter_has(letter, left + x, y)) return false;
        }
    return true;
}

static char letter_in(const Rectangle& rectangle)
{
    // last_letter is also the answer when no shape matches.
    char letter = cartridge::first_letter;
    while (letter < cartridge::last_letter && !shows(rectangle, letter)) ++letter;
    return letter;
}

TEST_F(Boot, TitleIsAPictureWithALineOfText)
{
    host.inputs[0].emplace();
    std::promise<std::vector<Rectangle>> seen;
    bool done = false;
    host.draw = [&](const OSTask& task) {
        PictureReader picture;
        picture.read(task.data.as<GraphicsCommand>());
        // A promise takes one value only, so later frames must leave it alone.
        if (!done && !picture.rectangles.empty()) done = true, seen.set_value(picture.rectangles);
    };
    boot();
    auto title = seen.get_future();
    ASSERT_EQ(title.wait_for(10s), std::future_status::ready);
    const std::vector<Rectangle> rectangles = title.get();

    constexpr s32 width = 320, height = 220;
    s32 pixels = 0;
    std::string text;
    for (const Rectangle& rectangle : rectangles) {
        const bool shows_title = rectangle.line_size == 2 * width;
        if (!shows_title) text += letter_in(rectangle);
        if (!shows_title) continue;
        // Each strip must show the picture's own lines at their height on the screen, counted from
        // the first rectangle. Together with the area summed below, this finds strips that are
        // missing or misplaced.
        EXPECT_TRUE(rectangle.first_line == rectangles[0].first_line + rectangle.top * rectangle.line_size);
        EXPECT_EQ(rectangle.left, rectangle.column);
        pixels += (rectangle.right - rectangle.left) * (rectangle.bottom - rectangle.top);
    }
    EXPECT_EQ(pixels, width * height);
    EXPECT_EQ(text, "Thedemonstrationcartridge");
}

static u32 count_free_memory()
{
    // The list must not change under the walk.
    const Lock lock(heap_mutex);
    u32 size = 0;
    for (Ptr<HeapBlock> block = heap_list->first; block; block = block->next) size += block->in_use ? 0 : block->size;
    return size;
}

namespace {

// The states that the game enters, and how much memory was free in each. No screen waits longer than a few frames.
struct Course {
    std::vector<u32> states, free_memory;
    int frames = 0;
    std::promise<void> complete;

    void note_frame()
    {
        if (states.empty() || states.back() != state_flags) {
            states.push_back(state_flags);
            frames = 0;
            if (states.size() == 60) complete.set_value();
        }
        // Memory is noted once in each stay, at its fourth frame; a state left sooner adds no
        // entry.
        if (++frames != 4) return;
        free_memory.push_back(count_free_memory());
        game_clock_start_timer(0);
    }
};

}

TEST_F(Boot, StatesAreEnteredAndLeftWithoutALeak)
{
    host.inputs[0].emplace();
    set_vi_refresh_rate(240);
    dravik::frame_rate_hook = [] { return 240u; };
    // The hook captures nothing, so it needs a static object. The assignment below gives it a
    // fresh promise, as a used one cannot be set again.
    static Course course;
    course = {};
    dravik::reset_rewind_hook = [] { course.note_frame(); };
    boot();
    EXPECT_EQ(course.complete.get_future().wait_for(20s), std::future_status::ready);
    // The threads must have stopped before the vectors are read, since the hook still adds to
    // them.
    EXPECT_TRUE(stop_threads(2s));

    const std::vector<u32> start(course.states.begin(), course.states.begin() + 9);
    EXPECT_EQ(start, (std::vector<u32>{0, state_start, state_boot_screen, state_pak_check, state_start_screen, state_demo_race,
                                       state_boot_screen, state_start_screen, state_demo_race}));
    // One distinct value means that no noted state had more or less memory free than another.
    EXPECT_EQ(std::set(course.free_memory.begin(), course.free_memory.end()).size(), 1u);
}
