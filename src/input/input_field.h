// A binding: one key, one button of a controller, or one direction of one of its axes.
#pragma once

#include <cstdint>
#include <string>

namespace zarninput {

enum class InputDevice { Controller, Keyboard };

// The numbers stand in the player's file.
enum class InputType : std::uint32_t { None = 0, Keyboard = 1, ControllerDigital = 3, ControllerAnalog = 4 };

struct InputField {
    InputType input_type = InputType::None;
    std::int32_t input_id = 0;  // SDL's scancode or button; or its axis plus one, negative for the negative direction

    bool operator==(const InputField&) const = default;

    // Whether such a device has it. A file may name anything.
    bool belongs_to(InputDevice device) const;

    // Mostly a single code point, which fonts for button prompts draw as a picture.
    std::string to_string() const;
};

constexpr InputField key(int scancode) { return {InputType::Keyboard, scancode}; }
constexpr InputField button(int number) { return {InputType::ControllerDigital, number}; }
constexpr InputField positive(int axis) { return {InputType::ControllerAnalog, axis + 1}; }
constexpr InputField negative(int axis) { return {InputType::ControllerAnalog, -(axis + 1)}; }

}
