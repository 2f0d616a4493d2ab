/*
 * Checks a frame's display lists by reading back the commands they hold, and the text layer by
 * what its models note in drawn. The first two tests begin a frame and look at the scene and
 * screen lists in memory. The third writes text into the layer and compares what happens at
 * writing with what happens at drawing.
 */
#include "cartridge/image.h"
#include "game/core/devices/scheduler.h"
#include "game/core/display_list.h"
#include "game/core/race_rules.h"
#include "game/loop/picture.h"
#include "game/scene/flat.h"
#include "game/text/font.h"
#include "game/text/text_layer.h"
#include "game/text/text_style.h"
#include "tests/game/game.h"

using namespace game;

// The scheduler's queue for tasks.
const Global<MessageQueue> task_queue{0x8002E960};

namespace picture_models {

using namespace game;
constexpr Section section = Section::Added;
extern Routine<void(s32 alpha)> apply_alpha;
GAME_ROUTINE(0x80900804, void, apply_alpha)(s32 alpha) { drawn += "<alpha " + std::to_string(alpha) + '>'; }

}

// The rectangles in the fill colour of the separators.
static std::string separators()
{
    std::string result;
    u32 colour = 0;
    // The fill colour stays in force until another command sets it, so it is carried along from
    // command to command.
    for (auto command = scene_list_start(); command < scene_list.position(); ++command) {
        const u32 high = command->high, low = command->low;
        if (high == 0xF7000000) colour = low;
        if (high >> 24 != 0xF6 || colour != 0x00010001) continue;
        // A fill rectangle keeps its upper left corner in the low word and its lower right in the
        // high one, with two fraction bits that the shifts drop. The order is left, top, right,
        // bottom.
        const u32 edges[] = {low >> 14 & 0x3FF, low >> 2 & 0x3FF, high >> 14 & 0x3FF, high >> 2 & 0x3FF};
        for (const u32 edge : edges) result += std::to_string(edge) + ' ';
    }
    return result;
}

TEST_F(Game, PictureIsDividedAmongTheViews)
{
    cartridge::write_to_memory();
    // Four numbers make one rectangle, edges included: 0 109 319 110 is a bar two lines high in
    // the middle of 220.
    const struct {
        s32 views;
        const char* separators;
    } cases[] = {
        {1, ""},
        {2, "0 109 319 110 240 0 319 219 0 0 1 219 "},
        {3, "0 109 319 110 159 0 160 219 160 110 319 219 "},
        {4, "0 109 319 110 159 0 160 219 "},
    };
    for (const auto& expected : cases) {
        view_count = expected.views;
        begin_gfx_frame();
        EXPECT_EQ(separators(), expected.separators) << expected.views;
    }
}

TEST_F(Game, PictureIsHandedOnWithTheScreensList)
{
    cartridge::write_to_memory();
    create_queue(task_queue, Ptr<Message>(free_memory), 8);
    begin_gfx_frame();
    const auto screen_end = screen_list.position();
    // One command more than the whole list could hold, so that it must run full.
    for (u32 i = 0; i <= list_size / sizeof(GraphicsCommand); ++i) scene_list.add(GraphicsCommand{0, i});
    submit_gfx_task();

    const Ptr<SchedulerTask> task = try_receive(task_queue).value().as<SchedulerTask>();
    EXPECT_TRUE(task->flags == 0x63 && task->task.type == graphics_task && gfx_tasks_in_flight == 1);
    EXPECT_TRUE(task->task.data_size <= list_size && task->task.data_size > list_size - 0x100);
    const auto end = (task->task.data.as<u8>() + task->task.data_size).as<GraphicsCommand>();
    // Even a full list ends with these three: a call of the screen's list, the full sync and the
    // end.
    const GraphicsCommand& call = end[-3];
    EXPECT_TRUE(call.high == 0xDE000000 && call.low == screen_list_start().address);
    EXPECT_TRUE(end[-2].high == 0xE9000000 && end[-1].high == 0xDF000000);
    EXPECT_TRUE(screen_end->high == 0xDF000000 && !screen_list.is_open());
}

TEST_F(Game, TextLayerIsDrawnAsItWasWritten)
{
    make_font();
    model(draw2d_apply_alpha, picture_models::apply_alpha);
    reset_text_layer();
    text_depth = -1.0f;
    current_font = 12;
    draw_text(3, 4, put(first_text, "Lap"));
    set_2d_alpha(254.9f);
    letter_spacing = 2;
    draw_text(5, 6, put(first_text, "Time"));
    // Nothing of the text is drawn yet, and 254.9 has been cut to 254.
    EXPECT_EQ(drawn, "<font -1><alpha 254>");

    drawn.clear();
    draw_text_layer(true);
    EXPECT_EQ(drawn, "<font -1><font 12>Lap@3,4 <alpha 254>Time@5,6 ");
    EXPECT_EQ(letter_spacing, 2);
    // The change is relative: 2 - 1 = 1.
    set_letter_spacing(-1);
    EXPECT_EQ(letter_spacing, 1);

    reset_text_layer();
    drawn.clear();
    draw_text_layer(true);
    EXPECT_EQ(drawn, "");
}
