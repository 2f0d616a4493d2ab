#include "renderer/record/order/hud_clusters.h"
#include "tests/renderer/record/recorder.h"

namespace Vantor {

// In whole pixels, the last ones included.
struct Box {
    u32 left, top, right, bottom;
};

// Four views, or two beside a panel, on a screen of 320 pixels.
TEST_F(Recorder, MovesAHudWithItsViews)
{
    const FrameNotes quarters{.sides = FrameNotes::Sides::Shared,
                              .widened = 320,
                              .hud = {{0, 0, 160, 120}, {160, 0, 320, 120}, {0, 120, 160, 240}, {160, 120, 320, 240}}};
    const FrameNotes stacked{.sides = FrameNotes::Sides::Shared,
                             .widened = 240,
                             .hud = {{0, 0, 240, 120}, {0, 120, 240, 240}},
                             .panel = ScreenArea{240, 0, 320, 240}};
    // A result in the first view, and a menu over all of them.
    FrameNotes covered = quarters;
    covered.boxes = {{11, 22, 149, 78}, {30, 40, 290, 200}};
    const FrameNotes alone{.hud = {{0, 0, 320, 240}}};
    constexpr u16 whole = no_origin;
    const struct {
        const char* what;
        const FrameNotes& notes;
        std::vector<Box> boxes;
        std::vector<u16> origins;
    } cases[] = {
        {"the corners of two views", quarters, {{4, 4, 20, 12}, {300, 4, 315, 12}}, {0, 1024}},
        {"the inner edges", quarters, {{140, 4, 155, 12}, {165, 4, 180, 12}}, {512, 512}},
        {"the middle of a view", quarters, {{70, 200, 89, 210}}, {256}},
        {"a text that goes on into the next third", quarters, {{30, 4, 37, 12}, {40, 4, 47, 12}, {50, 4, 57, 12}}, {0, 0, 0}},
        {"a box and a late text in it", quarters, {{4, 4, 60, 30}, {200, 4, 210, 12}, {56, 8, 59, 12}}, {0, 512, 0}},
        {"a map where all views meet, and a car on it",
         quarters,
         {{130, 90, 189, 149}, {4, 4, 9, 9}, {134, 94, 136, 96}},
         {512, 0, 512}},
        {"a box that touches the map",
         quarters,
         {{130, 90, 189, 149}, {200, 4, 210, 12}, {60, 100, 135, 112}},
         {512, 512, 256}},
        {"what darkens the screen", quarters, {{0, 0, 319, 239}, {4, 4, 20, 12}}, {whole, 0}},
        {"the edges of a wider view", stacked, {{4, 4, 20, 12}, {220, 4, 235, 12}}, {0, 1024}},
        {"the panel beside it", stacked, {{245, 30, 290, 40}, {300, 100, 315, 110}}, {1024, 1024}},
        {"a clock beside a box that opens",
         covered,
         {{132, 5, 187, 15}, {11, 22, 148, 22}, {12, 23, 147, 76}},
         {512, 256, 256}},
        {"what a menu covers, and what it holds",
         covered,
         {{32, 130, 39, 138}, {30, 40, 289, 199}, {32, 130, 39, 138}},
         {0, 512, 512}},
        {"a menu's text over another box", covered, {{11, 22, 148, 77}, {30, 40, 289, 199}, {40, 50, 47, 60}}, {256, 512, 512}},
        {"a text that goes on below a menu",
         covered,
         {{11, 22, 148, 77}, {30, 40, 289, 199}, {20, 50, 27, 60}, {30, 50, 37, 60}, {40, 50, 47, 60}},
         {256, 512, 256, 256, 256}},
        {"one view", alone, {{4, 4, 20, 12}, {150, 4, 169, 12}, {300, 200, 310, 210}}, {0, 512, 1024}},
        {"no HUD", {}, {{4, 4, 20, 12}}, {whole}},
    };
    for (const auto& [what, notes, boxes, origins] : cases) {
        state.notes = notes;
        List commands =
            scene() + List{{0xED000000, 320 << 14 | 240 << 2}, list::otherMode(0x000CF0, 0x0F0A4000), list::no_texture};
        for (const Box& box : boxes) commands.push_back(list::fillRect(box.left, box.top, box.right + 1, box.bottom + 1));
        std::vector<u16> found;
        for (const Projection& projection : record(commands).framebufferPairs[0].projections)
            for (const DrawCall& call : projection.drawCalls)
                if (call.otherMode.cycle() == Cycle::One) found.push_back(call.rectLeftOrigin);
        EXPECT_EQ(found, origins) << what;
    }
}

// Also when there is no HUD any more.
TEST_F(Recorder, MovesMenusToTheMiddleOfTheViews)
{
    for (const std::vector<ScreenArea>& views : {std::vector<ScreenArea>{{0, 0, 240, 120}, {0, 120, 240, 240}}, {}}) {
        state.notes = {
            .sides = FrameNotes::Sides::Shared, .widened = 240, .hud = views, .boxes = {{110, 40, 210, 200}}, .menuShift = 40};
        const List commands = scene() + List{{0xED000000, 320 << 14 | 240 << 2},
                                             list::otherMode(0x000CF0, 0x0F0A4000),
                                             list::no_texture,
                                             list::fillRect(110, 40, 210, 200)};
        const Workload& frame = record(commands);
        const std::vector<DrawCall>& calls = frame.framebufferPairs[0].projections.back().drawCalls;
        const auto menu = std::ranges::find(calls, Cycle::One, [](const DrawCall& call) { return call.otherMode.cycle(); });
        ASSERT_NE(menu, calls.end());
        EXPECT_EQ(menu->rect.ulx, 70 * whole_pixel);
        EXPECT_EQ(menu->rect.lrx, 170 * whole_pixel);
        EXPECT_EQ(menu->rectLeftOrigin, 512);
    }
}

}
