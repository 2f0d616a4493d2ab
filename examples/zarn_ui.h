/* What a mod in C needs to build screens of its own. README.md beside it shows how. */
#pragma once

#include "zarn.h"

typedef u32 ZarnContext;
typedef u32 ZarnResource; /* an element, or a style that belongs to none */
typedef s32 ZarnTexture;
typedef struct {
    u8 red, green, blue, alpha;
} ZarnColor;

#define ZARNUI_NONE ((ZarnResource)0xFFFFFFFF)
#define ZARNUI_ROOT ((ZarnResource)0xFFFFFFFE)

/* A thread has one context open at most. A new one takes all of the player's input while it is shown. */
FROM_PROGRAM(ZarnContext, zarnui_create_context, void); /* with none open */
FROM_PROGRAM(void, zarnui_open_context, ZarnContext context);
FROM_PROGRAM(void, zarnui_close_context, ZarnContext context);
FROM_PROGRAM(ZarnResource, zarnui_context_root, void);
FROM_PROGRAM(void, zarnui_show_context, ZarnContext context);
FROM_PROGRAM(void, zarnui_hide_context, ZarnContext context);
FROM_PROGRAM(void, zarnui_set_context_captures_input, ZarnContext context, s32 captures);
FROM_PROGRAM(void, zarnui_set_context_captures_mouse, ZarnContext context, s32 captures);

/* Pictures belong to no context. A file is a PNG or a DDS. */
FROM_PROGRAM(ZarnTexture, zarnui_create_texture_rgba32, const ZarnColor* pixels, u32 width, u32 height);
FROM_PROGRAM(ZarnTexture, zarnui_create_texture_image_bytes, const void* file, u32 size);
FROM_PROGRAM(void, zarnui_destroy_texture, ZarnTexture texture);

/* All that follows works in the open context. */
enum ZarnButtonStyle {
    BUTTON_PRIMARY,
    BUTTON_SECONDARY,
    BUTTON_ELEVATED,
    BUTTON_SUCCESS,
    BUTTON_WARNING,
    BUTTON_DANGER,
    BUTTON_FLAT
};
enum ZarnLabelStyle { LABEL_ANNOTATION, LABEL_SMALL, LABEL_NORMAL, LABEL_LARGE };
enum ZarnSliderType { SLIDER_NUMBER, SLIDER_PERCENT };

#define CREATES(name, ...) FROM_PROGRAM(ZarnResource, name, ZarnContext context, ZarnResource parent, ##__VA_ARGS__)
CREATES(zarnui_create_element);
CREATES(zarnui_create_button, const char* text, enum ZarnButtonStyle style);
CREATES(zarnui_create_label, const char* text, enum ZarnLabelStyle style);
CREATES(zarnui_create_textinput);
CREATES(zarnui_create_passwordinput);
CREATES(zarnui_create_labelradio, const char* const* options, u32 count);
CREATES(zarnui_create_slider, enum ZarnSliderType type, f32 min, f32 max, f32 step, f32 value);
CREATES(zarnui_create_imageview, ZarnTexture texture);
FROM_PROGRAM(ZarnResource, zarnui_create_style, ZarnContext context);
FROM_PROGRAM(void, zarnui_destroy_element, ZarnResource parent, ZarnResource child);

FROM_PROGRAM(u32, zarnui_get_input_value_u32, ZarnResource element);
FROM_PROGRAM(f32, zarnui_get_input_value_float, ZarnResource element);
FROM_PROGRAM(char*, zarnui_get_input_text, ZarnResource element); /* the mod's to free */

#define SETS(name, ...) FROM_PROGRAM(void, name, ZarnResource target, ##__VA_ARGS__)
SETS(zarnui_set_input_value_u32, u32 value);
SETS(zarnui_set_input_value_float, f32 value);
SETS(zarnui_set_input_text, const char* text);
SETS(zarnui_set_text, const char* text); /* of a label or a button */
SETS(zarnui_set_imageview_texture, ZarnTexture texture);

enum ZarnDirection { NAV_UP, NAV_RIGHT, NAV_DOWN, NAV_LEFT };
SETS(zarnui_set_nav_auto, enum ZarnDirection direction);
SETS(zarnui_set_nav_none, enum ZarnDirection direction);
SETS(zarnui_set_nav, enum ZarnDirection direction, ZarnResource element);

/* Buttons hear of clicks, focus and hovering, inputs of their text, and radios and sliders get an update for each new value. */
enum ZarnEventType {
    UI_CLICK = 1,
    UI_FOCUS,
    UI_HOVER,
    UI_ENABLE,
    UI_DRAG,
    UI_TEXT,
    UI_UPDATE,
    UI_NAVIGATE,
    UI_MOUSE_BUTTON,
    UI_MENU_ACTION,
};
typedef struct {
    enum ZarnEventType type;
    ZarnContext context;
    f32 x, y;   /* of the pointer, in the window's pixels */
    u32 detail; /* 1 or 0 for focus, hover and enable; else the phase, the text's length, the direction, button or action */
    u32 pressed;
    const char* text;
    u32 reserved;
} ZarnEvent;

/* It is called at the start of the game's next frame, with the element's context open. The event lasts as long as the call. */
typedef void ZarnCallback(ZarnResource element, enum ZarnEventType type, const ZarnEvent* event, void* user_data);
SETS(zarnui_register_callback, ZarnCallback* callback, void* user_data);

/* The properties are those of CSS. The window has 1440 x 1080 dp at least. */
enum ZarnUnit { UNIT_PX, UNIT_DP, UNIT_PERCENT };
#define SETS_LENGTH(name) SETS(name, f32 value, enum ZarnUnit unit)
SETS_LENGTH(zarnui_set_left);
SETS_LENGTH(zarnui_set_top);
SETS_LENGTH(zarnui_set_right);
SETS_LENGTH(zarnui_set_bottom);
SETS_LENGTH(zarnui_set_width);
SETS_LENGTH(zarnui_set_height);
SETS_LENGTH(zarnui_set_min_width);
SETS_LENGTH(zarnui_set_min_height);
SETS_LENGTH(zarnui_set_max_width);
SETS_LENGTH(zarnui_set_max_height);
SETS_LENGTH(zarnui_set_padding);
SETS_LENGTH(zarnui_set_padding_left);
SETS_LENGTH(zarnui_set_padding_top);
SETS_LENGTH(zarnui_set_padding_right);
SETS_LENGTH(zarnui_set_padding_bottom);
SETS_LENGTH(zarnui_set_margin);
SETS_LENGTH(zarnui_set_margin_left);
SETS_LENGTH(zarnui_set_margin_top);
SETS_LENGTH(zarnui_set_margin_right);
SETS_LENGTH(zarnui_set_margin_bottom);
SETS_LENGTH(zarnui_set_border_width);
SETS_LENGTH(zarnui_set_border_left_width);
SETS_LENGTH(zarnui_set_border_top_width);
SETS_LENGTH(zarnui_set_border_right_width);
SETS_LENGTH(zarnui_set_border_bottom_width);
SETS_LENGTH(zarnui_set_border_radius);
SETS_LENGTH(zarnui_set_border_top_left_radius);
SETS_LENGTH(zarnui_set_border_top_right_radius);
SETS_LENGTH(zarnui_set_border_bottom_left_radius);
SETS_LENGTH(zarnui_set_border_bottom_right_radius);
SETS_LENGTH(zarnui_set_flex_basis);
SETS_LENGTH(zarnui_set_font_size);
SETS_LENGTH(zarnui_set_letter_spacing);
SETS_LENGTH(zarnui_set_line_height);
SETS_LENGTH(zarnui_set_gap);
SETS_LENGTH(zarnui_set_row_gap);
SETS_LENGTH(zarnui_set_column_gap);

SETS(zarnui_set_width_auto);
SETS(zarnui_set_height_auto);
SETS(zarnui_set_margin_auto);
SETS(zarnui_set_margin_left_auto);
SETS(zarnui_set_margin_top_auto);
SETS(zarnui_set_margin_right_auto);
SETS(zarnui_set_margin_bottom_auto);
SETS(zarnui_set_flex_basis_auto);

SETS(zarnui_set_opacity, f32 value);
SETS(zarnui_set_flex_grow, f32 value);
SETS(zarnui_set_flex_shrink, f32 value);
SETS(zarnui_set_font_weight, u32 weight);

SETS(zarnui_set_background_color, const ZarnColor* color);
SETS(zarnui_set_border_color, const ZarnColor* color);
SETS(zarnui_set_border_left_color, const ZarnColor* color);
SETS(zarnui_set_border_top_color, const ZarnColor* color);
SETS(zarnui_set_border_right_color, const ZarnColor* color);
SETS(zarnui_set_border_bottom_color, const ZarnColor* color);
SETS(zarnui_set_color, const ZarnColor* color);

enum ZarnVisibility { VISIBILITY_VISIBLE, VISIBILITY_HIDDEN };
enum ZarnPosition { POSITION_ABSOLUTE, POSITION_RELATIVE };
enum ZarnCursor { CURSOR_NONE, CURSOR_POINTER };
enum ZarnDisplay {
    DISPLAY_NONE,
    DISPLAY_BLOCK,
    DISPLAY_INLINE, /* stands and breaks among the words around it */
    DISPLAY_INLINE_BLOCK,
    DISPLAY_FLOW_ROOT,
    DISPLAY_FLEX,
    DISPLAY_INLINE_FLEX, /* for buttons, which centre their text */
    DISPLAY_TABLE,       /* holds rows of cells; the gap lies between them */
    DISPLAY_INLINE_TABLE,
    DISPLAY_TABLE_ROW,
    DISPLAY_TABLE_ROW_GROUP,
    DISPLAY_TABLE_COLUMN, /* sets the width of the next column */
    DISPLAY_TABLE_COLUMN_GROUP,
    DISPLAY_TABLE_CELL,
};
enum ZarnFlexDirection { FLEX_ROW, FLEX_COLUMN, FLEX_ROW_REVERSE, FLEX_COLUMN_REVERSE };
enum ZarnJustify { JUSTIFY_START, JUSTIFY_END, JUSTIFY_CENTER, JUSTIFY_BETWEEN, JUSTIFY_AROUND, JUSTIFY_EVENLY };
enum ZarnAlign { ALIGN_START, ALIGN_END, ALIGN_CENTER, ALIGN_BASELINE, ALIGN_STRETCH };
enum ZarnOverflow { OVERFLOW_VISIBLE, OVERFLOW_HIDDEN, OVERFLOW_AUTO, OVERFLOW_SCROLL };
enum ZarnFontStyle { FONT_NORMAL, FONT_ITALIC };
enum ZarnTextAlign { TEXT_LEFT, TEXT_RIGHT, TEXT_CENTER, TEXT_JUSTIFY };
enum ZarnDrag { DRAG_NONE, DRAG_DRAG, DRAG_DROP, DRAG_BLOCK, DRAG_CLONE }; /* a clone is seen under the pointer */
enum ZarnTabIndex { TAB_INDEX_NONE, TAB_INDEX_AUTO };
SETS(zarnui_set_visibility, enum ZarnVisibility value);
SETS(zarnui_set_position, enum ZarnPosition value);
SETS(zarnui_set_cursor, enum ZarnCursor value);
SETS(zarnui_set_display, enum ZarnDisplay value);
SETS(zarnui_set_flex_direction, enum ZarnFlexDirection value);
SETS(zarnui_set_justify_content, enum ZarnJustify value);
SETS(zarnui_set_align_items, enum ZarnAlign value);
SETS(zarnui_set_overflow, enum ZarnOverflow value);
SETS(zarnui_set_overflow_x, enum ZarnOverflow value);
SETS(zarnui_set_overflow_y, enum ZarnOverflow value);
SETS(zarnui_set_font_style, enum ZarnFontStyle value);
SETS(zarnui_set_text_align, enum ZarnTextAlign value);
SETS(zarnui_set_drag, enum ZarnDrag value);
SETS(zarnui_set_tab_index, enum ZarnTabIndex value);
