// One line of text that the player edits.
#pragma once

#include "ui/layout/boxes/content.h"
#include "ui/layout/input_events.h"
#include "ui/layout/text/fonts.h"

namespace zarnui {

class Desktop;

class TextField : public Content {
public:
    TextField();
    ~TextField() override;

    bool is_password = false;

    std::string text() const;
    void set_text(std::string_view text);

    void type(std::string_view text);
    bool press(const KeyPressed& key, Desktop& desktop);  // false for a key that is none of its own
    void point(float x, bool selects);                    // from the left of the node's content

    void restyle(const Node& node, Stage& stage) override;
    float widest() const override;
    float fit(float) override { return line_height; }
    std::optional<float> baseline(float height, bool) const override { return height / 2 + baseline_below_middle; }
    void paint(const Node& node, Stage& stage, Canvas& canvas, const Rect& area) override;

    struct Editor;

private:
    bool run_shortcut(SDL_Keycode key, Desktop& desktop);

    const std::unique_ptr<Editor> editor;
    Font* font = nullptr;
    float size = 0, line_height = 0, baseline_below_middle = 0;
    std::vector<Glyph> glyphs;  // one for each letter
    float scroll = 0;
};

}
