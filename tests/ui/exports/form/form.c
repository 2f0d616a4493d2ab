/* Shows one of each widget, and prints what the player does with them. */
#include "zarn_ui.h"

static ZarnContext context;
static ZarnResource panel, name, size, speed;

static void on_name(ZarnResource element, enum ZarnEventType type, const ZarnEvent* event, void* user_data)
{
    if (type == UI_TEXT) zarn_printf("%s=%s(%d) ", user_data, event->text, event->detail);
}

static void on_size(ZarnResource element, enum ZarnEventType type, const ZarnEvent* event, void* user_data)
{
    if (type == UI_UPDATE) zarn_printf("size=%d ", zarnui_get_input_value_u32(element));
}

static void on_done(ZarnResource element, enum ZarnEventType type, const ZarnEvent* event, void* user_data)
{
    if (type != UI_CLICK) return;
    char* const text = zarnui_get_input_text(name);
    zarn_printf("done at %.0f %.0f: %s %.2f ", event->x, event->y, text, zarnui_get_input_value_float(speed));
    zarn_free(text);
    zarnui_destroy_element(ZARNUI_ROOT, panel);
    zarnui_hide_context(event->context);
}

EXPORT void show_form(void)
{
    static const char* const sizes[] = {"Small", "Medium", "Large"};
    static const ZarnColor shade = {10, 20, 40, 230};
    static const u8 pixels[] __attribute__((aligned(4))) = {0, 255, 0, 0, 255, 0, 0, 255, 128};

    context = zarnui_create_context();
    zarnui_open_context(context);
    panel = zarnui_create_element(context, zarnui_context_root());
    zarnui_set_display(panel, DISPLAY_FLEX);
    zarnui_set_flex_direction(panel, FLEX_COLUMN);
    zarnui_set_width(panel, 25, UNIT_PERCENT);
    zarnui_set_padding(panel, 20, UNIT_DP);
    zarnui_set_gap(panel, 12, UNIT_DP);
    zarnui_set_background_color(panel, &shade);

    zarnui_register_callback(zarnui_create_button(context, panel, "Done", BUTTON_SUCCESS), on_done, 0);
    name = zarnui_create_textinput(context, panel);
    zarnui_set_input_text(name, "A");
    zarnui_register_callback(name, on_name, "name");
    size = zarnui_create_labelradio(context, panel, sizes, 3);
    zarnui_set_input_value_u32(size, 1);
    zarnui_register_callback(size, on_size, 0);
    speed = zarnui_create_slider(context, panel, SLIDER_NUMBER, -0.9f, 2, 0.25f, 0.7f);
    zarnui_create_imageview(context, panel, zarnui_create_texture_rgba32((const ZarnColor*)(pixels + 1), 2, 1));
    zarnui_close_context(context);
    zarnui_show_context(context);
}
