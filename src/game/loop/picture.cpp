#include "game/loop/picture.h"

#include "game/core/data/heap.h"
#include "game/core/devices/scheduler.h"
#include "game/core/devices/screen.h"
#include "game/core/display_list.h"
#include "game/core/frame.h"
#include "game/core/race_rules.h"
#include "game/results/upwards.h"
#include "game/scene/viewports.h"
#include "game/text/text_layer.h"

namespace game {

namespace {

struct PictureSlot {
    SchedulerTask task;
    Ptr<u8> buffer;
    GameMessage done;
    GAP(0x60, 0x7C)
    Ptr<void> framebuffer;
};
static_assert(sizeof(PictureSlot) == 0x80);

}

const Live<PictureSlot[2]> slots{0x80156BE0};
const Live<Ptr<void>> first_framebuffer{0x80156CEC};
const Live<Ptr<void>> second_framebuffer{0x80157240};
constexpr Global<Ptr<void>> depth_buffer{0x8002EBB0};
constexpr u32 framebuffer_size = 0x22620;

// Where the scene's drawing keeps its matrices and vertices.
constexpr Ptr<u8> slot_buffers[] = {Ptr<u8>(0x800586D0), Ptr<u8>(0x8006A090)};
const Live<Ptr<u8>> slot_buffer{0x8015B250};
const Live<Ptr<u8>> scene_buffer{0x8015B260};
const Live<Ptr<GraphicsCommand>> scene_list_at_submission{0x80156BA8}, screen_list_at_submission{0x80156BCC};

constexpr Ptr<GraphicsCommand> start_lists[] = {Ptr<GraphicsCommand>(0x8002E528), Ptr<GraphicsCommand>(0x8002E4A0)};
constexpr u32 separator_colour = 0x00010001;  // black, for two pixels
constexpr u32 farthest_depth = 0xFFFCFFFC;

constexpr u32 waits_for_display_processor = 2;

// How the picture is filtered, as numbers of these.
const Live<u32> texture_filter{0x8015F738};
const Live<u32> colour_dither{0x80161380};
const Live<s32> divot_filter{0x801613A4};
constexpr u32 texture_filters[] = {0x2000, 0x3000, 0};   // bilinear, average, point
constexpr u32 colour_dithers[] = {0xC0, 0x40, 0, 0x80};  // none, Bayer, magic square, noise

static void clear(Ptr<void> image, u32 colour)
{
    scene_list.add(gfx::set_colour_image(image, picture_width), gfx::set_fill_colour(colour),
                   gfx::fill(0, 0, picture_width - 1, picture_height - 1));
}

GAME_ROUTINE(0x800F7448, void, clear_frame_buffer_dl)(u16 colour)
{
    scene_list.add(gfx::sync);
    clear(slots[current_slot].framebuffer, gfx::pair(colour, colour));
    scene_list.add(gfx::sync);
}

static void draw_separators(ViewLayout layout)
{
    const s32 right = picture_width - 1, bottom = picture_height - 1;
    const s32 middle_x = picture_width / 2, middle_y = picture_height / 2;
    if (layout != ViewLayout::Stacked && layout != ViewLayout::Quarters) return;

    scene_list.add(gfx::sync, gfx::set_fill_colour(separator_colour));
    scene_list.add(gfx::fill(0, middle_y - 1, right, middle_y));
    if (layout == ViewLayout::Stacked) {
        scene_list.add(gfx::fill(3 * picture_width / 4, 0, right, bottom));
        scene_list.add(gfx::fill(0, 0, 1, bottom));
    } else {
        scene_list.add(gfx::fill(middle_x - 1, 0, middle_x, bottom));
        if (view_count == 3) scene_list.add(gfx::fill(middle_x, middle_y, right, bottom));
    }
}

static void set_filters()
{
    scene_list.add(gfx::sync);
    if (texture_filter < std::size(texture_filters)) scene_list.add(gfx::set_texture_filter(texture_filters[texture_filter]));
    if (colour_dither < std::size(colour_dithers)) scene_list.add(gfx::set_colour_dither(colour_dithers[colour_dither]));
    osViSetSpecialFeatures(dither_filter ? 0x40 : 0x80);
    osViSetSpecialFeatures(divot_filter ? 0x10 : 0x20);
}

// The renderer wants pictures at multiples of 64 bytes.
static Ptr<void> keep_aligned(Ptr<void> block)
{
    heap_block_ref(block, false);
    return Ptr<void>((block.address + 32) & ~63u);
}

// The cartridge's own drawing finds its room by these words, also before the first frame.
static void open_slot()
{
    slot_buffer = slots[current_slot].buffer;
    scene_buffer = slots[current_slot].buffer + 0x6C0;
    scene_list.start(scene_list_start());
}

void create_picture_buffers()
{
    texture_filter = colour_dither = 0;
    dither_filter = divot_filter = 0;
    depth_buffer = keep_aligned(heap_alloc(nullptr, framebuffer_size));
    first_framebuffer = slots[0].framebuffer = keep_aligned(heap_alloc_top(nullptr, framebuffer_size));
    second_framebuffer = slots[1].framebuffer = keep_aligned(heap_alloc_top(nullptr, framebuffer_size));
    for (s32 i = 0; i < 2; ++i) {
        slots[i].buffer = slot_buffers[i];
        slots[i].done.type = MessageType::TaskDone;
    }
    open_slot();
    frame_commands = scene_list.position();
}

GAME_ROUTINE(0x800EDDC0, void, begin_gfx_frame)()
{
    const PictureSlot& slot = slots[current_slot];
    open_slot();
    scene_list.add(gfx::whole_addresses);
    for (const auto list : start_lists) scene_list.add(gfx::call(list));
    scene_list.add(gfx::set_depth_image(depth_buffer));
    scene_list.add(gfx::sync, gfx::set_cycle(gfx::Filling));
    clear(depth_buffer, farthest_depth);
    scene_list.add(gfx::add_geometry(gfx::Depth), gfx::sync);
    clear(slot.framebuffer, background_colour);
    draw_separators(setup_race_viewports(0));
    set_filters();

    frame_dl_begin();
    reset_text_layer();
}

static OSTask draw_task(Ptr<GraphicsCommand> list)
{
    OSTask task{};
    task.type = graphics_task;
    task.flags = frames_in_flight ? waits_for_display_processor : 0;
    task.boot_code = Ptr<void>(0x80027DD0);
    task.boot_code_size = 0xD0;
    task.microcode = Ptr<void>(0x80028CC0);
    task.microcode_data = Ptr<void>(0x8002DDF0);
    task.microcode_data_size = 0x800;
    task.stack = Ptr<void>(0x8007BA50);
    task.stack_size = 0x400;
    task.output = Ptr<void>(0x8007CA50);
    task.output_size = Ptr<void>(0x80084A50);  // where it ends
    task.data = list;
    task.data_size = scene_list.position().address - list.address;
    task.yield_data = Ptr<void>(0x8007BE50);
    task.yield_data_size = 0xC00;
    return task;
}

GAME_ROUTINE(0x800EDACC, void, submit_gfx_task)()
{
    scene_list_at_submission = scene_list.position();
    screen_list_at_submission = screen_list.position();
    draw_text_layer(true);
    scene_list.end_picture(frame_dl_end());

    PictureSlot& slot = slots[current_slot];
    slot.task.flags = signal_processor | display_processor | shows_picture;
    slot.task.picture = slot.framebuffer;
    slot.task.task = draw_task(scene_list_start());
    slot.task.done_queue = address_of(main_queue);
    slot.task.done_message = address_of(slot.done);
    gfx_tasks_in_flight += 1;
    submit_task(slot.task, pacing->lag_is_reduced);
}

}
