// A row of the launcher's menu.
#pragma once

#include "ui/elements/button.h"

namespace zarnui {

enum class GameOptionsMenuLayout : uint32_t { Left, Center, Right };

class GameOption : public Pressable {
public:
    GameOption(ResourceId id, Element* parent, std::string_view title, std::function<void()> callback,
               GameOptionsMenuLayout layout);

    void set_title(std::string_view title) { label->set_text(title); }
    void set_callback(std::function<void()> pressed) { callback = std::move(pressed); }

protected:
    void process_event(const Event& event) override;
    void press() override { std::function<void()>{callback}(); }  // it may set another

private:
    void apply_option_styles();

    std::function<void()> callback;
    Label* label;
};

}
