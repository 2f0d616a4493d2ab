#include "input/input_field.h"

#include <SDL.h>

namespace zarninput {

static constexpr char16_t button_glyphs[SDL_CONTROLLER_BUTTON_MAX] = {
    0x21A7, 0x21A6, 0x21A4, 0x21A5, 0x21FA, 0x21F9, 0x21FB, 0x21BA, 0x21BB, 0x2198, 0x2199,
    0x219F, 0x21A1, 0x219E, 0x21A0, 0x21E5, 0x2276, 0x2277, 0x2278, 0x2279, 0x21E7,
};

static constexpr struct {
    char16_t positive, negative;
} axis_glyphs[SDL_CONTROLLER_AXIS_MAX] = {
    {0x21C0, 0x21BC}, {0x21C2, 0x21BE}, {0x21C1, 0x21BD}, {0x21C3, 0x21BF}, {0x2196, 0x21DC}, {0x2197, 0x21DD},
};

// Runs of keys whose glyphs follow each other.
static constexpr struct {
    SDL_Scancode first;
    char16_t glyph;
    int count = 1;
    const char* prefix = "";
} keyboard_key_glyphs[] = {
    {SDL_SCANCODE_A, 0xFF21, 26},          {SDL_SCANCODE_1, 0xFF11, 9},           {SDL_SCANCODE_0, 0xFF10},
    {SDL_SCANCODE_RETURN, 0x242E, 2},      {SDL_SCANCODE_BACKSPACE, 0x242D},      {SDL_SCANCODE_TAB, 0x242B},
    {SDL_SCANCODE_SPACE, 0x243A},          {SDL_SCANCODE_CAPSLOCK, 0x242C},       {SDL_SCANCODE_F1, 0x2460, 12},
    {SDL_SCANCODE_PRINTSCREEN, 0x2430, 3}, {SDL_SCANCODE_INSERT, 0x2434, 6},      {SDL_SCANCODE_RIGHT, 0x23F5},
    {SDL_SCANCODE_LEFT, 0x23F4},           {SDL_SCANCODE_DOWN, 0x23F7},           {SDL_SCANCODE_UP, 0x23F6},
    {SDL_SCANCODE_NUMLOCKCLEAR, 0x2433},   {SDL_SCANCODE_LSHIFT, 0x2429, 1, "L"}, {SDL_SCANCODE_RSHIFT, 0x2429, 1, "R"},
};

static constexpr char unknown[] = "UNKNOWN";

// Every glyph takes three bytes.
static std::string to_utf8(int glyph)
{
    return {char(0xE0 | glyph >> 12), char(0x80 | (glyph >> 6 & 0x3F)), char(0x80 | (glyph & 0x3F))};
}

static std::string text_of_key(int scancode)
{
    for (const auto& run : keyboard_key_glyphs)
        if (scancode >= run.first && scancode < run.first + run.count)
            return run.prefix + to_utf8(run.glyph + scancode - run.first);
    return scancode >= SDL_SCANCODE_F13 && scancode <= SDL_SCANCODE_F24 ? SDL_GetScancodeName(SDL_Scancode(scancode)) : unknown;
}

bool InputField::belongs_to(InputDevice device) const
{
    if (device == InputDevice::Keyboard)
        return input_type == InputType::Keyboard && input_id > SDL_SCANCODE_UNKNOWN && input_id < SDL_NUM_SCANCODES;
    if (input_type == InputType::ControllerDigital) return input_id >= 0 && input_id < SDL_CONTROLLER_BUTTON_MAX;
    return input_type == InputType::ControllerAnalog && input_id != 0 && input_id >= -SDL_CONTROLLER_AXIS_MAX &&
           input_id <= SDL_CONTROLLER_AXIS_MAX;
}

std::string InputField::to_string() const
{
    if (input_type == InputType::None) return {};
    if (input_type == InputType::Keyboard) return text_of_key(input_id);
    if (!belongs_to(InputDevice::Controller)) return unknown;
    if (input_type == InputType::ControllerDigital) return to_utf8(button_glyphs[input_id]);
    return to_utf8(input_id > 0 ? axis_glyphs[input_id - 1].positive : axis_glyphs[-input_id - 1].negative);
}

}
