/*
 * Draws the sign for one input: a lettered cap for a key, a picture or an outlined name for a
 * controller button, a turned ring or a trigger shape for an axis. add_glyph chooses by the
 * input's type, and what has no sign becomes a cap with a question mark. Key names come from a
 * table that read_key_names fills on one thread and the drawing code reads on another, so both
 * take names_mutex. Caps with such names look them up in every frame and so follow a change of
 * keyboard.
 */
#include "ui/widgets/glyph.h"

#include <SDL.h>

namespace zarnui {

using enum ThemeColor;

// The pictures point upwards.
enum Turn { Up = 0, Right = 90, Down = 180, Left = 270 };

static Element* add_lettered_box(Element* parent, std::string_view text, float height, float padding)
{
    Element* const box = add_centred_box(parent, 0, height);
    // Replaces the width of 0 given above: the box grows with its text, but a single letter still
    // gets 36.
    box->set_width_auto();
    box->set_min_width(36);
    pad(box, 0, padding);
    Label* const letters = add_small(box, text, Text);
    letters->set_font_weight(700);
    letters->set_white_space(WhiteSpace::Nowrap);
    return box;
}

static void add_cap(Element* parent, std::string_view text)
{
    Element* const cap = add_lettered_box(parent, text.empty() ? "?" : text, 36, 10);
    fill(cap, TextA20);
    cap->set_border_bottom_width(3);
    cap->set_border_bottom_color(TextA30);
}

static Element* add_outlined(Element* parent, std::string_view text, float height, float radius)
{
    Element* const box = add_lettered_box(parent, text, height, 12);
    outline(box, TextDim, 2);
    box->set_border_radius(radius);
    return box;
}

// What the main thread has read, for the one that draws.
static std::mutex names_mutex;
static std::array<std::string, SDL_NUM_SCANCODES> key_names;

// Keyboards for other than Latin letters have the Latin ones beside them, where a US keyboard has them.
void read_key_names()
{
    // No key that types an "a" means a layout without Latin letters. Then the empty name below
    // makes each key fall back to its scancode name, that of the US position. On a French layout,
    // which is Latin, the key at the US Q is named A.
    const bool is_latin = SDL_GetScancodeFromKey(SDLK_a) != SDL_SCANCODE_UNKNOWN;
    const std::lock_guard lock(names_mutex);
    for (std::size_t i = 0; i < key_names.size(); ++i) {
        const auto key = SDL_Scancode(i);
        key_names[i] = is_latin ? SDL_GetKeyName(SDL_GetKeyFromScancode(key)) : "";
        if (key_names[i].empty()) key_names[i] = SDL_GetScancodeName(key);
    }
}

static std::string name_of_key(int scancode)
{
    const std::lock_guard lock(names_mutex);
    // Returns a copy, made under the lock. A negative scancode turns into a huge size_t, fails the
    // comparison and gives an empty name.
    return std::size_t(scancode) < key_names.size() ? key_names[std::size_t(scancode)] : "";
}

static void add_named_key(Element* parent, int scancode)
{
    Element* const place = add_row(parent);
    // The optional starts out empty, so the first run draws even an empty name, as a question
    // mark. The listener hangs on the parent and not on the place, whose children are cleared
    // while it runs.
    every_frame(parent, [place, scancode, shown = std::optional<std::string>()]() mutable {
        if (const std::string name = name_of_key(scancode); std::exchange(shown, name) != name) {
            place->clear_children();
            add_cap(place, name);
        }
    });
}

static void add_key(Element* parent, int scancode)
{
    // In the order of SDL's scancodes, which run right, left, down, up.
    constexpr const char* arrows[] = {"→", "←", "↓", "↑"};
    if (scancode >= SDL_SCANCODE_RIGHT && scancode <= SDL_SCANCODE_UP) add_cap(parent, arrows[scancode - SDL_SCANCODE_RIGHT]);
    else add_named_key(parent, scancode);
}

static void add_button_glyph(Element* parent, int button)
{
    // The table below is indexed by SDL's controller button numbers, so its order must not change.
    // Button 0 is the lowest face button: the FaceButton picture turned by 180 degrees.
    struct Look {
        const char* name;  // of its picture if it has a turn
        std::optional<Turn> turn = {};
    };
    // clang-format off
    constexpr Look looks[] = {
        {"FaceButton", Down}, {"FaceButton", Right}, {"FaceButton", Left}, {"FaceButton", Up},
        {"Select"}, {"Guide"}, {"Start"}, {"LS"}, {"RS"}, {"LB"}, {"RB"},
        {"DPad", Up}, {"DPad", Down}, {"DPad", Left}, {"DPad", Right},
        {"Misc"}, {"P1"}, {"P2"}, {"P3"}, {"P4"}, {"Touch"},
    };
    // clang-format on
    if (button < 0 || button >= std::ssize(looks)) return add_cap(parent, "");
    const auto& [name, turn] = looks[button];
    const bool is_shoulder = button == SDL_CONTROLLER_BUTTON_LEFTSHOULDER || button == SDL_CONTROLLER_BUTTON_RIGHTSHOULDER;
    if (turn) add_icon(parent, name, 40, Text)->rotate(float(*turn));
    else if (is_shoulder) add_outlined(parent, name, 28, border_radius_small);
    else add_outlined(parent, name, 36, 18);
}

static void add_axis_glyph(Element* parent, int id)
{
    // The id is the axis number plus one, with the sign as the direction, so 0 names nothing. For
    // -4 the axis is 3, the right stick's vertical one: an odd axis takes the second row of turns,
    // a negative id its first entry, and the ring points up around an R.
    if (id == 0 || id < -SDL_CONTROLLER_AXIS_MAX || id > SDL_CONTROLLER_AXIS_MAX) return add_cap(parent, "");
    const int axis = std::abs(id) - 1;
    if (axis >= SDL_CONTROLLER_AXIS_TRIGGERLEFT) {
        const std::string name = axis == SDL_CONTROLLER_AXIS_TRIGGERLEFT ? "LT" : "RT";
        Element* const trigger = add_outlined(parent, id < 0 ? name + "−" : name, 36, 4);
        trigger->set_border_top_left_radius(16);
        trigger->set_border_top_right_radius(16);
        return;
    }
    constexpr Turn turns[2][2] = {{Left, Right}, {Up, Down}};
    Element* const stick = add_centred_box(parent, 48, 48);
    stick->set_position(Position::Relative);
    Svg* const ring = add_icon(stick, "Stick", 48, Text);
    // Taken out of the row's layout, so that the letter is centred in the same box.
    ring->set_position(Position::Absolute);
    ring->set_left(0);
    ring->set_top(0);
    ring->rotate(float(turns[axis % 2][id > 0]));
    add_small(stick, axis < SDL_CONTROLLER_AXIS_RIGHTX ? "L" : "R", Text)->set_font_weight(700);
}

void add_glyph(Element* parent, zarninput::InputField field)
{
    switch (field.input_type) {
    case zarninput::InputType::Keyboard: return add_key(parent, field.input_id);
    case zarninput::InputType::ControllerDigital: return add_button_glyph(parent, field.input_id);
    case zarninput::InputType::ControllerAnalog: return add_axis_glyph(parent, field.input_id);
    default: return add_cap(parent, "");
    }
}

}
