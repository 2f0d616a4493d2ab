#include "game/race/course/textures.h"

#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/race/car_look/paint.h"
#include "game/race/small_memory.h"
#include "game/text/elements.h"

namespace game {

extern Routine<u32(Ptr<GraphicsCommand> list)> find_dl_texture_image;

constexpr Global<f32> first_swap_time{0x80123E58};
constexpr Ptr<AnimationFrame> frames_without_images{0x8011905C};  // on circuits that leave no room for them

// As the game does: a list without an image gives the number of the command that ends it.
GAME_ROUTINE(0x800BDA24, u32, find_dl_texture_image)(Ptr<GraphicsCommand> command)
{
    for (;; ++command) {
        const u32 opcode = command->high >> 24;
        if (opcode == gfx::SetImage) return command->low;
        if (opcode == gfx::EndList) return opcode;
    }
}

static u32 named_pixels(const TextureHeader& image)
{
    return image.flags & image_is_pixels ? image.image.address : find_dl_texture_image(image.image.as<GraphicsCommand>());
}

// Mods' own pictures lie beyond what a list can name.
Ptr<void> pixels_of(const TextureHeader& image)
{
    return image.flags & image_is_pixels ? image.image : gfx::place_of(named_pixels(image));
}

static Ptr<TextureHeader> find_image(Ptr<u8> name)
{
    u16 handle = 0;
    return find_sprite_by_name(name, handle, 0, resource_bank_count - 1);
}

static void resolve(TextureSwap& swap)
{
    constexpr s8 first_image_kind = 9;
    swap.time = first_swap_time;
    u16 handle = 0;
    if (swap.kind >= first_image_kind) {
        if (const Ptr<TextureHeader> image = find_image(swap.name)) swap.contents = image->image;
    } else if (const Ptr<PaletteHeader> palette = find_palette_by_name(swap.name, handle, 0, resource_bank_count - 1)) {
        swap.contents = palette->colours;
    }
}

static void resolve(TextureAnimation& animation)
{
    for (s32 number = 0; number < animation.frame_count; ++number) {
        AnimationFrame& frame = animation.frames[number];
        frame.image = find_image(frame.name);
        if (frame.image) frame.pixels = Ptr<void>(named_pixels(*frame.image));
    }
    animation.time_left = animation.frame_seconds;
    animation.frame = animation.first_frame;
}

// In a race that is driven again the animations run on: their first images no longer have their own pixels.
GAME_ROUTINE(0x800BDAA8, void, resolve_track_texture_tables)()
{
    if (!course_has_objects()) return;
    for (Ptr<TextureSwap> swap = texture_swaps[selected_track]; swap && swap->name; ++swap) resolve(*swap);
    if (race_restart_flag) return;
    for (auto animation = texture_animations[selected_track]; animation && animation->frame_count; ++animation)
        if (track_leaves_room() || animation->frames != frames_without_images) resolve(*animation);
}

}
