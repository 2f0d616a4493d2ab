/*
 * Lets the player set a number by dragging, clicking or arrow keys. Each way works out a value on
 * the grid of steps and hands it to pick, which only calls on_pick; the bar and the number move
 * when show_value is called. That must have happened once before an arrow key arrives, since step
 * starts from the shown value.
 */
#include "ui/widgets/slider.h"

#include <cstdio>

namespace zarnui {

using enum ThemeColor;

Slider::Slider(ResourceId id, Element* parent, const zarn::config::NumberOptionData& range) : Control(id, parent), range(range)
{
    set_height(48);
    pad(this, 0, 12);
    set_gap(28);

    Listener* const grip = create_child<Listener>(events(EventType::MouseButton, EventType::Drag));
    fill_rest(as_row(grip));
    grip->set_height(48);
    grip->set_width(160);  // in a line that gives the slider no width
    grip->set_drag(Drag::Drag);
    grip->handler = [this](const Event& event) {
        if (const auto* drag = std::get_if<EventDrag>(&event.payload)) pick_at(drag->x);
        const auto* const button = std::get_if<EventMouseButton>(&event.payload);
        if (button && button->pressed && button->button == 0) pick_at(button->x);
    };

    track = grip->create_child();
    fill_rest(track);
    track->set_height(8);
    track->set_position(Position::Relative);
    fill(track, TextA20, 4);
    filled = track->create_child();
    filled->set_height(8);
    fill(filled, Primary, 4);
    handle = add_centred_box(track, 24, 24);
    fill(handle, White, 12);
    handle->set_position(Position::Absolute);
    // Centres the handle on the track: (8 - 24) / 2 is -8, and half its width goes to the left of
    // the value.
    handle->set_top(-8);
    handle->translate(-12, 0);

    number = add_bold(this, "");
    number->set_width(64);
    number->set_text_align(TextAlign::Right);
}

void Slider::show_value(double value)
{
    if (std::exchange(shown, value) == value) return;
    // An empty range would divide by zero, so it shows 0 percent.
    const auto percent =
        float(range.max > range.min ? 100 * std::clamp((value - range.min) / (range.max - range.min), 0.0, 1.0) : 0);
    filled->set_width(percent, Unit::Percent);
    handle->set_left(percent, Unit::Percent);
    char text[32];
    std::snprintf(text, sizeof text, "%.*f%s", range.precision, value, range.percent ? "%" : "");
    number->set_text(text);
}

void Slider::set_input_value(const ElementValue& value)
{
    // Without a step the number is shown as it came; only the bar is held within the range.
    show_value(range.step > 0 ? nearest_step(to_number(value)) : to_number(value));
}

// Steps are multiples, whatever the least value is, and the two ends.
double Slider::value_of(double steps) const
{
    return std::max(range.min, std::min(first_step() + steps * range.step_size(), range.max));
}

double Slider::nearest_step(double value) const { return value_of(std::round(steps_to(value))); }

bool Slider::step(int direction)
{
    constexpr double rounding_error = 1e-6;
    // Goes to the next multiple, not by a fixed amount. With steps of 10, 35 is 3.5 steps: right
    // gives floor(3.5) + 1 = 4, so 40; left gives -(floor(-3.5) + 1) = 3, so 30. The small
    // addition helps where a quotient comes out as 2.9999999: without it, a step to the right
    // would land on 3 again and go nowhere.
    return pick(value_of(direction * (std::floor(direction * steps_to(*shown) + rounding_error) + 1)));
}

bool Slider::pick(double value)
{
    if (!is_enabled() || range.max <= range.min) return false;
    // At an end of the range value_of returns the value already shown, so the answer is false and
    // the arrow key's event isn't stopped.
    if (value == shown) return false;
    on_pick(value);
    return true;
}

void Slider::pick_at(float x)
{
    // The minimum of 1 avoids a division by zero while the track has no width. A drag past either
    // end gives a way below 0 or above 1, which value_of clamps.
    const float way = (x - track->get_absolute_left()) / std::max(track->get_client_width(), 1.f);
    pick(nearest_step(range.min + (range.max - range.min) * way));
}

}
