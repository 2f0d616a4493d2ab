/* A game mode that says when it runs, and marks the screen. */
#include "zarn_ui.h"

/* Takes the place of the blending and always returns the second colour, whatever the weight. The
   two hooks on the same address report the weight before and the result after. */
REPLACE(MAIN, 0x800B0EA0) u16 blend_rgba5551(s32 weight, u16 from, u16 to) { return to; }

HOOK(MAIN, 0x800B0EA0) void before(s32 weight) { zarn_printf("arena %d\n", weight); }

static void add_half(ZarnContext context, const ZarnColor* color)
{
    const ZarnResource half = zarnui_create_element(context, ZARNUI_ROOT);
    zarnui_set_display(half, DISPLAY_INLINE_BLOCK);
    /* Two inline blocks of 50 percent each share a line, the first one on the left. */
    zarnui_set_width(half, 50, UNIT_PERCENT);
    zarnui_set_height(half, 100, UNIT_DP);
    zarnui_set_background_color(half, color);
}

static void tell_surroundings(void)
{
    s32* const window = zarn_alloc(2 * sizeof(s32));
    zarn_get_window_resolution(&window[0], &window[1]);
    zarn_printf("window %d x %d, picture %.2f, ", window[0], window[1], zarn_get_target_aspect_ratio(4.0f / 3));
    zarn_printf("%d frames a second\n", dravik_get_game_frame_rate());
    zarn_free(window);
}

HOOK_RETURN(MAIN, 0x800B0EA0) void after(void)
{
    static const ZarnColor red = {255, 0, 0, 255}, blue = {0, 0, 255, 255};
    /* No line break here or in the first print of tell_surroundings: all of it makes one line of
       output. */
    zarn_printf("blended to %d, ", zarnhook_get_return_u16());
    tell_surroundings();
    const ZarnContext context = zarnui_create_context();
    /* Elements are created while the context is open, and it is closed before it is shown. */
    zarnui_open_context(context);
    add_half(context, &red);
    add_half(context, &blue);
    zarnui_close_context(context);
    zarnui_show_context(context);
}
