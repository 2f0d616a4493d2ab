/* Shows one of each widget, and prints what the player does with them; or a line of widgets; or a page of texts. */
#include "zarn_ui.h"

/* show_form fills these and returns, and the callbacks read them later, so they can't be its
   locals. on_done needs the name, the speed and the panel; set_ways_down needs the size, the speed
   and the code. */
static ZarnContext context;
static ZarnResource panel, name, size, speed, code;

/* user_data is the string given at registration, "name" or "code", and goes straight to %s.
   Whoever registers this has to pass a string, and not 0 as for the other two callbacks. */
static void on_text(ZarnResource element, enum ZarnEventType type, const ZarnEvent* event, void* user_data)
{
    if (type == UI_TEXT) zarn_printf("%s=%s(%d) ", user_data, event->text, event->detail);
}

static void on_size(ZarnResource element, enum ZarnEventType type, const ZarnEvent* event, void* user_data)
{
    if (type == UI_UPDATE) zarn_printf("size=%d ", zarnui_get_input_value_u32(element));
}

/* The values are read before the panel goes, since the name and the speed are its children. The
   text is the caller's to free. The context is only hidden, not destroyed. */
static void on_done(ZarnResource element, enum ZarnEventType type, const ZarnEvent* event, void* user_data)
{
    if (type != UI_CLICK) return;
    char* const text = zarnui_get_input_text(name);
    zarn_printf("done at %.0f %.0f: %s %.2f ", event->x, event->y, text, zarnui_get_input_value_float(speed));
    zarn_free(text);
    zarnui_destroy_element(ZARNUI_ROOT, panel);
    zarnui_hide_context(event->context);
}

/* The arrows lead from the size to the speed, and not on to the code. */
static void set_ways_down(void)
{
    /* This explicit way to the code is there to be taken back by the next line. If it stayed, the
       arrow would skip the speed, which stands between the two. */
    zarnui_set_nav(size, NAV_DOWN, code);
    zarnui_set_nav_auto(size, NAV_DOWN);
    zarnui_set_nav_none(speed, NAV_DOWN);
}

EXPORT void show_form(void)
{
    static const char* const sizes[] = {"Small", "Medium", "Large"};
    static const ZarnColor shade = {10, 20, 40, 230};
    /* Nine bytes: a spare one, then two pixels of four. As the array is aligned to four, pixels +
       1 is sure not to be, so the texture is read from an odd address. */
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
    /* The starting text is in place before on_text is registered; the size below is set up in the
       same order. */
    zarnui_set_input_text(name, "A");
    zarnui_register_callback(name, on_text, "name");
    size = zarnui_create_labelradio(context, panel, sizes, 3);
    zarnui_set_input_value_u32(size, 1);
    zarnui_register_callback(size, on_size, 0);
    /* Steps of 0.25 counted from -0.9 meet neither 2 (11.6 steps) nor 0.7 (6.4 steps). */
    speed = zarnui_create_slider(context, panel, SLIDER_NUMBER, -0.9f, 2, 0.25f, 0.7f);
    code = zarnui_create_passwordinput(context, panel);
    zarnui_register_callback(code, on_text, "code");
    set_ways_down();

    const ZarnTexture flag = zarnui_create_texture_rgba32((const ZarnColor*)(pixels + 1), 2, 1);
    /* The picture begins with a texture of one pixel and then gets the flag, so that a texture is
       also replaced on an existing element. */
    const ZarnResource picture = zarnui_create_imageview(context, panel, zarnui_create_texture_rgba32(&shade, 1, 1));
    zarnui_set_imageview_texture(picture, flag);
    zarnui_close_context(context);
    zarnui_show_context(context);
}

/* Nothing here has a callback, so the handles stay local. Unlike the form, the line doesn't
   capture input. */
EXPORT void show_line(void)
{
    static const char* const names[] = {"Off", "Only for the driver", "On"};

    context = zarnui_create_context();
    zarnui_open_context(context);
    const ZarnResource line = zarnui_create_element(context, ZARNUI_ROOT);
    zarnui_set_display(line, DISPLAY_FLEX);
    zarnui_create_labelradio(context, line, names, 3);
    zarnui_create_slider(context, line, SLIDER_NUMBER, 1, 62.5f, 5, 62.5f);
    zarnui_set_context_captures_input(context, 0);
    zarnui_close_context(context);
    zarnui_show_context(context);
}

/* The display is set after creation, and the handle is returned so that the caller can style the
   label further or hang more labels into it. */
static ZarnResource add_label(ZarnResource parent, const char* text, enum ZarnDisplay display)
{
    const ZarnResource label = zarnui_create_label(context, parent, text, LABEL_SMALL);
    zarnui_set_display(label, display);
    return label;
}

static void add_buttons(ZarnResource page)
{
    static const char* const texts[] = {"One", "and another"};
    for (u32 i = 0; i < 2; ++i) {
        const ZarnResource button = zarnui_create_button(context, page, texts[i], BUTTON_PRIMARY);
        /* Inline, so that both buttons and the text after them share a line. */
        zarnui_set_display(button, DISPLAY_INLINE_FLEX);
        zarnui_set_margin_right(button, 10, UNIT_DP);
    }
    add_label(page, "beside a text", DISPLAY_INLINE);
}

static void add_table(ZarnResource page)
{
    /* The long name makes the first column much wider than its other cells need, which shows
       whether the cells of a column line up. */
    static const char* const cells[3][2] = {{"Driver", "Points"}, {"Somebody with a long name", "12"}, {"Ada", "7"}};
    static const ZarnColor shade = {255, 255, 255, 30};
    const ZarnResource table = zarnui_create_element(context, page);
    zarnui_set_display(table, DISPLAY_TABLE);
    zarnui_set_gap(table, 4, UNIT_DP);
    for (u32 i = 0; i < 3; ++i) {
        const ZarnResource row = zarnui_create_element(context, table);
        zarnui_set_display(row, DISPLAY_TABLE_ROW);
        for (u32 j = 0; j < 2; ++j) {
            const ZarnResource cell = add_label(row, cells[i][j], DISPLAY_TABLE_CELL);
            zarnui_set_padding(cell, 8, UNIT_DP);
            zarnui_set_background_color(cell, &shade);
        }
    }
}

static void add_paragraph(ZarnResource page)
{
    static const ZarnColor marked = {200, 60, 60, 255};
    /* The label is both the first text and the parent of the next two, which are inline and so
       flow on in its lines. The blanks at the end of this text and at the start of the last one
       keep the words apart. */
    const ZarnResource paragraph =
        add_label(page, "The lines of this paragraph are as wide as each other, since their blanks grow. ", DISPLAY_BLOCK);
    zarnui_set_text_align(paragraph, TEXT_JUSTIFY);
    zarnui_set_background_color(
        add_label(paragraph, "These words have a colour of their own, also where they break,", DISPLAY_INLINE), &marked);
    add_label(paragraph, " and the last line ends where it ends.", DISPLAY_INLINE);
}

EXPORT void show_page(void)
{
    context = zarnui_create_context();
    zarnui_open_context(context);
    const ZarnResource page = zarnui_create_element(context, ZARNUI_ROOT);
    zarnui_set_width(page, 560, UNIT_DP);
    add_buttons(page);
    add_table(page);
    add_paragraph(page);
    /* Here the mouse alone is let go, where show_line lets go of the input. */
    zarnui_set_context_captures_mouse(context, 0);
    zarnui_close_context(context);
    zarnui_show_context(context);
}
