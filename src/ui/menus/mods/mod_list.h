// The mods in their order, which the player changes by dragging them or step by step.
#pragma once

#include "ui/menus/mods/mod_library.h"
#include "ui/widgets/boxes.h"

namespace zarnui {

// A row of the list, or the copy of one that floats under the pointer.
class ModEntry : public Element {
public:
    ModEntry(ResourceId id, Element* parent);

    void show_mod(ModLibrary& mods, const ModDetails& mod);

    std::function<void()> on_focus;
    std::function<void(const EventDrag&)> on_drag;

private:
    void process_event(const Event& event) override;

    Image* thumbnail;
    Label *name, *description;
    Style checked_style, hover_style, checked_hover_style, focus_style;
};

// Between two rows. It opens where a dragged one would land.
class ModEntrySpacer : public Element {
public:
    ModEntrySpacer(ResourceId id, Element* parent);

    void set_open(bool open, bool at_once);
    void set_highlighted(bool highlighted);

private:
    void process_event(const Event& event) override;

    float height = 0, target_height = 0;
    std::chrono::steady_clock::time_point last_time;
};

class ModList : public Element {
public:
    // It has a mod at least, and the first is selected. Whenever that changes, or the mod's state, `on_selected` is told.
    ModList(ResourceId id, Element* parent, ModLibrary& mods, std::function<void(const ModDetails&)> on_selected);

    const ModDetails& selected_mod() const { return mod_details[selected]; }
    void show_mods();                   // as they are now
    void move_selected(int direction);  // -1 up, 1 down

private:
    void add_entry(std::size_t index);
    void select(std::size_t index);
    void change_place(std::size_t from, std::size_t to);

    void start_drag(std::size_t dragged, float y);
    void move_drag(std::size_t dragged, float y);
    void end_drag(std::size_t dragged);
    ModEntrySpacer& gap(std::size_t dragged) const { return *spacers[drop_index + (drop_index > dragged)]; }

    ModLibrary& mods;
    const std::function<void(const ModDetails&)> on_selected;
    std::vector<ModDetails> mod_details;
    std::size_t selected = 0;

    Element* scroller;
    std::vector<ModEntry*> entries;
    std::vector<ModEntrySpacer*> spacers;  // one before each row, and two behind the last
    ModEntry* drag_view;

    // Of a drag, in pixels.
    std::vector<float> entry_positions;  // as they were when it began
    float drag_offset = 0;               // from the pointer in the window to the floating row in the list
    std::size_t drop_index = 0;
};

}
