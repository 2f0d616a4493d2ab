#include "ui/layout/text/text_field.h"

#include "ui/layout/painting/canvas.h"
#include "ui/layout/stage.h"
#include "ui/layout/text/markup.h"
#include "ui/layout/tree.h"

#include <cstring>

#define STB_TEXTEDIT_CHARTYPE char32_t
#include <stb/stb_textedit.h>

struct zarnui::TextField::Editor {
    std::u32string letters;
    std::vector<float> edges{0};  // of the letters, as they were last shown
    STB_TexteditState state;

    float edge(int index) const { return edges[std::min(std::size_t(index), edges.size() - 1)]; }
    std::pair<int, int> selection() const { return std::minmax(state.select_start, state.select_end); }
};

using Editor = zarnui::TextField::Editor;

// The editor takes SDL's keys, with two bits that no key has.
constexpr int with_shift = 1 << 28, with_control = 1 << 29;

#define STB_TEXTEDIT_STRING Editor
#define STB_TEXTEDIT_STRINGLEN(editor) int((editor)->letters.size())
#define STB_TEXTEDIT_LAYOUTROW(row, editor, start) \
    (*(row) = {0, (editor)->edges.back(), 1, 0, 1, STB_TEXTEDIT_STRINGLEN(editor) - (start)})
#define STB_TEXTEDIT_GETWIDTH(editor, start, i) ((editor)->edge((start) + (i) + 1) - (editor)->edge((start) + (i)))
#define STB_TEXTEDIT_KEYTOTEXT(key) (-1)
#define STB_TEXTEDIT_GETCHAR(editor, i) ((editor)->letters[std::size_t(i)])
#define STB_TEXTEDIT_NEWLINE U'\n'
#define STB_TEXTEDIT_IS_SPACE(letter) ((letter) == U' ')
#define STB_TEXTEDIT_DELETECHARS(editor, i, count) ((editor)->letters.erase(std::size_t(i), std::size_t(count)))
#define STB_TEXTEDIT_INSERTCHARS(editor, i, added, count) \
    ((editor)->letters.insert(std::size_t(i), added, std::size_t(count)), true)
#define STB_TEXTEDIT_K_SHIFT with_shift
#define STB_TEXTEDIT_K_LEFT SDLK_LEFT
#define STB_TEXTEDIT_K_RIGHT SDLK_RIGHT
#define STB_TEXTEDIT_K_UP SDLK_UP
#define STB_TEXTEDIT_K_DOWN SDLK_DOWN
#define STB_TEXTEDIT_K_PGUP SDLK_PAGEUP
#define STB_TEXTEDIT_K_PGDOWN SDLK_PAGEDOWN
#define STB_TEXTEDIT_K_LINESTART SDLK_HOME
#define STB_TEXTEDIT_K_LINEEND SDLK_END
#define STB_TEXTEDIT_K_TEXTSTART (SDLK_HOME | with_control)
#define STB_TEXTEDIT_K_TEXTEND (SDLK_END | with_control)
#define STB_TEXTEDIT_K_WORDLEFT (SDLK_LEFT | with_control)
#define STB_TEXTEDIT_K_WORDRIGHT (SDLK_RIGHT | with_control)
#define STB_TEXTEDIT_K_DELETE SDLK_DELETE
#define STB_TEXTEDIT_K_BACKSPACE SDLK_BACKSPACE
#define STB_TEXTEDIT_K_UNDO (SDLK_z | with_control)
#define STB_TEXTEDIT_K_REDO (SDLK_y | with_control)
#define STB_TEXTEDIT_IMPLEMENTATION
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wmaybe-uninitialized"  // in fields of one line what it finds isn't used
#include <stb/stb_textedit.h>
#pragma GCC diagnostic pop

namespace zarnui {

TextField::TextField() : editor(std::make_unique<Editor>()) { set_text({}); }
TextField::~TextField() = default;

std::string TextField::text() const { return to_utf8(editor->letters); }

void TextField::set_text(std::string_view text)
{
    editor->letters = from_utf8(text);
    stb_textedit_initialize_state(&editor->state, true);
    editor->state.cursor = int(editor->letters.size());
}

void TextField::type(std::string_view text)
{
    constexpr std::size_t most_letters = 1 << 16;  // a clipboard can hold anything
    std::u32string letters = from_utf8(text.substr(0, most_letters));
    std::erase_if(letters, [](char32_t letter) { return letter < ' '; });
    if (letters.empty() || editor->letters.size() >= most_letters) return;
    stb_textedit_paste(editor.get(), &editor->state, letters.data(), int(letters.size()));
}

bool TextField::run_shortcut(SDL_Keycode key, Desktop& desktop)
{
    STB_TexteditState& state = editor->state;
    stb_textedit_clamp(editor.get(), &state);
    const auto [start, end] = editor->selection();
    if (key == SDLK_a) {
        state.select_start = 0;
        state.select_end = state.cursor = int(editor->letters.size());
    } else if (key == SDLK_v) {
        desktop.ask_for_clipboard();
    } else if ((key == SDLK_c || key == SDLK_x) && start != end && !is_password) {
        desktop.copy(to_utf8(editor->letters.substr(std::size_t(start), std::size_t(end - start))));
        if (key == SDLK_x) stb_textedit_cut(editor.get(), &state);
    } else {
        return false;
    }
    return true;
}

bool TextField::press(const KeyPressed& key, Desktop& desktop)
{
    if (key.control && run_shortcut(key.key, desktop)) return true;
    constexpr SDL_Keycode editing[] = {SDLK_LEFT, SDLK_RIGHT, SDLK_HOME, SDLK_END, SDLK_BACKSPACE};
    const bool types = key.key >= SDLK_SPACE && !(key.key & SDLK_SCANCODE_MASK);  // its letter comes as text
    if (!types && !std::ranges::count(editing, key.key)) return false;
    stb_textedit_key(editor.get(), &editor->state, key.key | key.shift * with_shift | key.control * with_control);
    return true;
}

void TextField::point(float x, bool selects)
{
    (selects ? stb_textedit_drag : stb_textedit_click)(editor.get(), &editor->state, x + scroll, 0);
}

void TextField::restyle(const Node& node, Stage& stage)
{
    font = &stage.fonts.font(node.style);
    size = node.style.number(Property::FontSize);
    line_height = node.style.line_height();
    baseline_below_middle = stage.fonts.extent(size).in_line(0).above;
    glyphs.clear();
    editor->edges = {0};
    for (const char32_t letter : editor->letters) {
        glyphs.push_back(stage.fonts.shape(*font, {is_password ? U'•' : letter}).at(0));
        editor->edges.push_back(editor->edges.back() + glyphs.back().advance * size);
    }
}

float TextField::widest() const
{
    constexpr float usual_width = 10;  // times the font's size
    return size * usual_width;
}

void TextField::paint(const Node& node, Stage& stage, Canvas& canvas, const Rect& area)
{
    const auto style_of = [&](std::string_view part) {
        return stage.style_of({part, {}, false, false, &node.subject}, node.style);
    };
    const ComputedStyle caret = style_of("caret");
    const float caret_width = std::max(caret.number(Property::Width), 1.f), cursor = editor->edge(editor->state.cursor);
    const float room = std::max(area.size.x - caret_width, 0.f);
    scroll = std::min(std::clamp(scroll, cursor - room, cursor), std::max(editor->edges.back() - room, 0.f));

    constexpr float marked_height = 1.25f;  // of the font's size
    const Point middle = area.start + Point{-scroll, area.size.y / 2};
    const auto mark = [&](float x, float width, const ComputedStyle& style) {
        const float height = size * marked_height;
        if (node.tree.focused() == &node) canvas.box({middle + Point{x, -height / 2}, {width, height}}, {}, style);
    };
    canvas.clip =
        canvas.clip.within(canvas.matrix.bounds({{area.start.x, 0}, {area.size.x, node.box.border_box.size.y}}).snapped());
    const auto [start, end] = editor->selection();
    mark(editor->edge(start), editor->edge(end) - editor->edge(start), style_of("selection"));
    for (std::size_t i = 0; i < glyphs.size(); ++i)
        canvas.letter(*font, glyphs[i], size, middle + Point{editor->edges[i], baseline_below_middle},
                      node.style.color(Property::Color));
    mark(cursor, caret_width, caret);
}

}
