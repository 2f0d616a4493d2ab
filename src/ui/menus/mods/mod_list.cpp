#include "ui/menus/mods/mod_list.h"

namespace zarnui {

using enum ThemeColor;

constexpr float entry_height = 128;

ModEntry::ModEntry(ResourceId id, Element* parent)
    : Element(id, parent, events(EventType::Focus, EventType::Hover, EventType::Drag))
{
    as_row(this, 16);
    set_height(entry_height);
    set_padding(4);
    set_border_left_width(2);
    set_border_color(WhiteA5);
    set_background_color(WhiteA5);
    set_color(Text);
    set_cursor(Cursor::Pointer);

    checked_style.set_border_color(BorderSolid);
    checked_style.set_background_color(WhiteA20);
    checked_style.set_color(White);
    hover_style.set_border_color(BorderHard);
    checked_hover_style.set_border_color(Text);
    focus_style.set_border_color(SecondaryA80);
    add_style(&checked_style, state::checked);
    add_style(&hover_style, state::hover);
    add_style(&checked_hover_style, state::checked | state::hover);
    add_style(&focus_style, state::focus);

    thumbnail = add_thumbnail(this, 120);
    Element* const texts = create_child();
    fill_rest(texts);
    pad(texts, 8, 0);
    texts->set_max_height(120);
    texts->set_overflow(Overflow::Hidden);
    name = texts->create_child<Label>(LabelStyle::Normal);
    description = texts->create_child<Label>(LabelStyle::Small);
    description->set_margin_top(4);
    description->set_color(TextDim);
}

void ModEntry::show_mod(ModLibrary& mods, const ModDetails& mod)
{
    thumbnail->set_src(mods.get_mod_thumbnail_source(mod));
    name->set_text(mod.manifest.display_name);
    description->set_text(mod.manifest.short_description);
    set_opacity(mods.manager.is_mod_active(mod.id()) ? 1 : 0.5f);
}

void ModEntry::process_event(const Event& event)
{
    if (event.type == EventType::Drag) on_drag(event.get<EventDrag>());
    if (event.type == EventType::Hover) set_style_enabled(state::hover, event.get<EventHover>().active);
    if (event.type == EventType::Focus) set_style_enabled(state::focus, event.get<EventFocus>().active);
    if (!is_style_enabled(state::focus)) return;
    if (event.type == EventType::Focus) on_focus();
    focus_style.set_color(pulse_color());
    apply_all_styles();
    queue_update_self();
}

ModEntrySpacer::ModEntrySpacer(ResourceId id, Element* parent) : Element(id, parent) { outline(this, Transparent); }

void ModEntrySpacer::set_open(bool open, bool at_once)
{
    target_height = open ? entry_height : 0;
    last_time = std::chrono::steady_clock::now();
    if (at_once) set_height(height = target_height);
    else queue_update_self();
}

void ModEntrySpacer::set_highlighted(bool highlighted)
{
    constexpr int quarter = 63;
    set_border_color(highlighted ? PrimaryL : Transparent);
    set_background_color(PrimaryL, highlighted ? quarter : 0);
}

void ModEntrySpacer::process_event(const Event&)
{
    constexpr float speed = 1000;  // dp a second
    const auto now = std::chrono::steady_clock::now();
    const float reach = speed * std::chrono::duration<float>(now - std::exchange(last_time, now)).count();
    set_height(height = std::clamp(target_height, height - reach, height + reach));
    if (height != target_height) queue_update_self();
}

ModList::ModList(ResourceId id, Element* parent, ModLibrary& mods, std::function<void(const ModDetails&)> on_selected)
    : Element(id, parent), mods(mods), on_selected(std::move(on_selected)), mod_details(mods.in_order())
{
    fill_rest(as_column(this));
    set_position(Position::Relative);
    set_background_color(BGShadow);
    scroller = create_child();
    fill_rest(scroller);
    scroller->set_overflow_y(Overflow::Auto);

    spacers.push_back(scroller->create_child<ModEntrySpacer>());
    for (std::size_t index = 0; index < mod_details.size(); ++index) {
        add_entry(index);
        spacers.push_back(scroller->create_child<ModEntrySpacer>());
    }
    spacers.push_back(scroller->create_child<ModEntrySpacer>());

    drag_view = create_child<ModEntry>();
    drag_view->set_position(Position::Absolute);
    drag_view->set_left(0);
    drag_view->set_pointer_events(PointerEvents::None);
    drag_view->set_style_enabled(state::checked, true);
    drag_view->hide();
    show_mods();
}

void ModList::add_entry(std::size_t index)
{
    ModEntry* const entry = entries.emplace_back(scroller->create_child<ModEntry>());
    entry->enable_focus();
    entry->set_drag(Drag::Drag);
    entry->on_focus = [this, index] {
        select(index);
        entries[index]->scroll_into_view();
    };
    entry->on_drag = [this, index](const EventDrag& drag) {
        if (drag.phase == DragPhase::Start) start_drag(index, drag.y);
        else if (drag.phase == DragPhase::Move) move_drag(index, drag.y);
        else end_drag(index);
    };
}

void ModList::show_mods()
{
    for (std::size_t index = 0; index < entries.size(); ++index) entries[index]->show_mod(mods, mod_details[index]);
    select(selected);
}

void ModList::select(std::size_t index)
{
    for (const std::size_t changed : {std::exchange(selected, index), index}) {
        entries[changed]->set_style_enabled(state::checked, changed == index);
        entries[changed]->set_nav_preferred(changed == index);
    }
    on_selected(selected_mod());
}

void ModList::start_drag(std::size_t dragged, float y)
{
    entry_positions.clear();
    for (const ModEntry* const entry : entries) entry_positions.push_back(entry->get_offset_top());
    drag_offset = entries[dragged]->get_absolute_top() - get_absolute_top() - y;
    drop_index = dragged;

    drag_view->show_mod(mods, mod_details[dragged]);
    drag_view->set_width(entries[dragged]->get_client_width(), Unit::Px);
    drag_view->show();
    entries[dragged]->hide();
    gap(dragged).set_open(true, true);
    gap(dragged).set_highlighted(true);
    spacers.back()->set_open(true, true);  // so that the list doesn't get shorter while one gap closes and another opens
}

void ModList::move_drag(std::size_t dragged, float y)
{
    const float top = y + drag_offset;
    drag_view->set_top(std::max(0.f, std::min(top, get_client_height() - drag_view->get_client_height())), Unit::Px);

    const auto distance = [place = top + scroller->get_scroll_top()](float position) { return std::abs(place - position); };
    const auto nearest = std::size_t(std::ranges::min_element(entry_positions, {}, distance) - entry_positions.begin());
    if (nearest == drop_index) return;
    gap(dragged).set_open(false, false);
    gap(dragged).set_highlighted(false);
    drop_index = nearest;
    gap(dragged).set_open(true, false);
    gap(dragged).set_highlighted(true);
    gap(dragged).scroll_into_view(true);
}

// The rows stay where they are, and show other mods.
void ModList::change_place(std::size_t from, std::size_t to)
{
    mods.manager.set_mod_index(mods.game_mod_id, mod_details[from].id(), to);
    const auto old_place = mod_details.begin() + std::ptrdiff_t(from), new_place = mod_details.begin() + std::ptrdiff_t(to);
    if (from < to) std::rotate(old_place, old_place + 1, new_place + 1);
    else std::rotate(new_place, old_place, old_place + 1);
    show_mods();
}

void ModList::move_selected(int direction)
{
    const std::size_t place = selected + std::size_t(direction);
    if (place >= entries.size()) return;
    change_place(selected, place);
    select(place);
    entries[place]->scroll_into_view();
}

void ModList::end_drag(std::size_t dragged)
{
    gap(dragged).set_highlighted(false);
    for (ModEntrySpacer* const spacer : spacers) spacer->set_open(false, true);
    drag_view->hide();
    entries[dragged]->show();

    change_place(dragged, drop_index);
    entries[drop_index]->focus();
}

}
