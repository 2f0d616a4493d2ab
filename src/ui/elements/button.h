// A framed button with a text.
#pragma once

#include "ui/elements/label.h"

#include <functional>

namespace zarnui {

enum class ButtonStyle : uint32_t { Primary, Secondary, Elevated, Success, Warning, Danger, Flat };

// The states that all buttons have: hovered, focused, disabled.
class Pressable : public Element {
protected:
    Pressable(ResourceId id, Element* parent);

    void process_event(const Event& event) override;
    // Left to the derived class, so a Pressable can't be made by itself.
    virtual void press() = 0;

    Style hover_style, focus_style, disabled_style, hover_disabled_style;
};

class Button : public Pressable {
public:
    // Heights for the constructor's last argument, which is large, 72 dp, when left out.
    static constexpr int large = 72, medium = 48, small = 32;  // dp

    Button(ResourceId id, Element* parent, std::string_view text, ButtonStyle style, int height = large);

    // The button hands its text on to the label instead of using Element's version.
    void set_text(std::string_view text) override { label->set_text(text); }
    void set_style(ButtonStyle style);
    // Callbacks add up in the order they come: adding one twice stores it twice.
    void add_pressed_callback(std::function<void()> callback) { pressed_callbacks.push_back(std::move(callback)); }

protected:
    void press() override;

    Label* label;

private:
    std::vector<std::function<void()>> pressed_callbacks;
};

}
