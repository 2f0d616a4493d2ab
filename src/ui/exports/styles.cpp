// How mods set the properties of elements and of bare styles.

#include "ui/exports/arguments.h"

namespace zarnui {

#define LENGTH(name, ...) \
    MOD_EXPORT(void, zarnui_set_##name, ResourceId id, f32 value, Unit unit) { style_of(id).set_##name(value, unit); }
#define AUTO(name, ...) \
    MOD_EXPORT(void, zarnui_set_##name, ResourceId id) { style_of(id).set_##name(); }
#define NUMBER(name, ...) \
    MOD_EXPORT(void, zarnui_set_##name, ResourceId id, f32 value) { style_of(id).set_##name(value); }
#define COLOR(name, ...) \
    MOD_EXPORT(void, zarnui_set_##name, ResourceId id, Ptr<u8> color) { style_of(id).set_##name(read_color(color)); }
#define KEYWORD(name, Type, ...) \
    MOD_EXPORT(void, zarnui_set_##name, ResourceId id, Type value) { style_of(id).set_##name(value); }
#define ONLY_THOSE_OF_MODS
#include "ui/elements/style_setters.inc"

MOD_EXPORT(void, zarnui_set_display, ResourceId id, Display display) { style_of(id).set_display(display); }
MOD_EXPORT(void, zarnui_set_font_weight, ResourceId id, u32 weight) { style_of(id).set_font_weight(weight); }

}
