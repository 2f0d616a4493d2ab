// How mods make screens of their own, fill them and read what the player has entered.

#include "mods/files/texts.h"
#include "ui/exports/arguments.h"
#include "ui/exports/mod_interface.h"
#include "ui/widgets/choice.h"
#include "ui/widgets/slider.h"
#include "ui/widgets/text_input.h"

namespace zarnui {

MOD_EXPORT(ContextId, zarnui_create_context)
{
    require_none_open();
    return create_context();
}

MOD_EXPORT(void, zarnui_open_context, ContextId context) { open_context(context); }
MOD_EXPORT(void, zarnui_close_context, ContextId context) { close_context(context); }
MOD_EXPORT(ResourceId, zarnui_context_root) { return root_element; }
MOD_EXPORT(void, zarnui_show_context, ContextId context) { ModInterface::current->show_context(context); }
MOD_EXPORT(void, zarnui_hide_context, ContextId context) { ModInterface::current->hide_context(context); }
MOD_EXPORT(void, zarnui_set_context_captures_input, ContextId context, bool captures) { context.set_captures_input(captures); }
MOD_EXPORT(void, zarnui_set_context_captures_mouse, ContextId context, bool captures) { context.set_captures_mouse(captures); }

MOD_EXPORT(ResourceId, zarnui_create_style, ContextId context)
{
    require_open(context);
    return ContextScope(context).create_style()->resource_id;
}

MOD_EXPORT(ResourceId, zarnui_create_element, ContextId context, ResourceId parent)
{
    return create_for_mod<Element>(context, parent).resource_id;
}

MOD_EXPORT(void, zarnui_destroy_element, ResourceId parent, ResourceId child)
{
    if (!element_of(parent, "remove child from non-element or element not found in context").remove_child(child))
        mod_error("remove child from wrong parent");
}

MOD_EXPORT(ResourceId, zarnui_create_button, ContextId context, ResourceId parent, Ptr<u8> text, ButtonStyle style)
{
    return create_for_mod<Button>(context, parent, read_mod_string(text), style).resource_id;
}

MOD_EXPORT(ResourceId, zarnui_create_label, ContextId context, ResourceId parent, Ptr<u8> text, LabelStyle style)
{
    return create_for_mod<Label>(context, parent, read_mod_string(text), style).resource_id;
}

MOD_EXPORT(ResourceId, zarnui_create_textinput, ContextId context, ResourceId parent)
{
    return create_for_mod<TextInput>(context, parent).resource_id;
}

MOD_EXPORT(ResourceId, zarnui_create_passwordinput, ContextId context, ResourceId parent)
{
    TextInput& input = create_for_mod<TextInput>(context, parent);
    input.set_password(true);
    return input.resource_id;
}

// Whatever the player picks holds, and the mod's callbacks hear of it by an update.
template <class Widget> static ResourceId take_picks(Widget& widget)
{
    widget.on_pick = [&widget](auto value) {
        widget.show_value(value);
        widget.queue_update_self();
    };
    return widget.resource_id;
}

MOD_EXPORT(ResourceId, zarnui_create_labelradio, ContextId context, ResourceId parent, Ptr<Ptr<u8>> texts, u32 count)
{
    require_in_memory(texts.as<u8>(), u64(count) * sizeof(Ptr<u8>));
    std::vector<std::string> labels;
    for (u32 index = 0; index < count; ++index) labels.push_back(read_mod_string(texts[index]));
    Radio& radio = create_for_mod<Radio>(context, parent, std::move(labels));
    radio.set_input_value(0u);
    return take_picks(radio);
}

enum class SliderType : u32 { Number, Percent };

MOD_EXPORT(ResourceId, zarnui_create_slider, ContextId context, ResourceId parent, SliderType type, f32 min, f32 max, f32 step,
           f32 value)
{
    constexpr int most_digits = 2;
    constexpr double rounding_error = 1e-7;  // of a float
    zarn::config::NumberOptionData range{min, max, step, most_digits, type == SliderType::Percent};
    if (step > 0) range.precision = std::min(range.needed_digits(rounding_error), most_digits);
    Slider& slider = create_for_mod<Slider>(context, parent, range);
    slider.set_input_value(value);
    return take_picks(slider);
}

MOD_EXPORT(void, zarnui_set_text, ResourceId id, Ptr<u8> text)
{
    element_of(id, "set text of non-element or element not found in context").set_text(read_mod_string(text));
}

constexpr char getting_value[] = "get value of non-element or element not found in context",
               setting_value[] = "set value of non-element or element not found in context";

MOD_EXPORT(u32, zarnui_get_input_value_u32, ResourceId id) { return element_of(id, getting_value).get_input_value_u32(); }
MOD_EXPORT(f32, zarnui_get_input_value_float, ResourceId id) { return element_of(id, getting_value).get_input_value_float(); }
MOD_EXPORT(void, zarnui_set_input_value_u32, ResourceId id, u32 value) { element_of(id, setting_value).set_input_value(value); }
MOD_EXPORT(void, zarnui_set_input_value_float, ResourceId id, f32 value)
{
    element_of(id, setting_value).set_input_value(value);
}

MOD_EXPORT(Ptr<u8>, zarnui_get_input_text, ResourceId id)
{
    return zarn::mods::hand_out_text(
        element_of(id, "get input text of non-element or element not found in context").get_input_text());
}

MOD_EXPORT(void, zarnui_set_input_text, ResourceId id, Ptr<u8> text)
{
    element_of(id, "set input text of non-element or element not found in context").set_input_text(read_mod_string(text));
}

static Element& navigating(ResourceId id)
{
    if (!has_open_context()) mod_error("set element navigation with no active context");
    return element_of(id, "set navigation on non-element or element not found in context");
}

MOD_EXPORT(void, zarnui_set_nav_auto, ResourceId id, NavDirection direction) { navigating(id).set_nav_auto(direction); }
MOD_EXPORT(void, zarnui_set_nav_none, ResourceId id, NavDirection direction) { navigating(id).set_nav_none(direction); }

MOD_EXPORT(void, zarnui_set_nav, ResourceId id, NavDirection direction, ResourceId target)
{
    navigating(id).set_nav(direction,
                           &element_of(target, "set element navigation to non-element or target element not found in context"));
}

MOD_EXPORT(void, zarnui_register_callback, ResourceId id, u32 callback, u32 user_data)
{
    if (!has_open_context()) mod_error("register callback with no active context");
    element_of(id, "register callback on non-element or element not found in context")
        .register_callback(get_current_context(), callback, user_data);
}

}
