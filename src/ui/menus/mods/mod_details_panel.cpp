#include "ui/menus/mods/mod_details_panel.h"

#include "mods/known_issues.h"
#include "runtime/start.h"

namespace zarnui {

using enum ThemeColor;

ModDetailsPanel::ModDetailsPanel(ResourceId id, Element* parent, std::function<void(bool)> on_toggled,
                                 std::function<void()> on_configure, const std::function<void(int)>& on_moved)
    : Element(id, parent)
{
    fill_rest(as_column(this));
    set_as_navigation_container(NavigationType::Vertical);
    Element* const about = add_column(this, 32);
    fill_rest(about);
    about->set_padding(40);
    add_heading(about);
    description = about->create_child<LongText>();
    fill_rest(description);

    Element* const bar = add_row(this, 16);
    bar->set_as_navigation_container(NavigationType::Horizontal);
    bar->set_nav_preferred(true);
    bar->set_flex_shrink(0);
    pad(bar, 24, 0);
    bar->set_margin_left(40);
    bar->set_margin_right(40);
    bar->set_border_top_width(border_width);
    bar->set_border_top_color(BorderSoft);
    toggle = bar->create_child<Toggle>();
    toggle->on_flip = std::move(on_toggled);
    Element* const words = add_column(bar, 8);
    fill_rest(words);
    state = add_bold(words, "");
    reason = add_small(words, "", SecondaryL);
    configure = add_button(bar, "Configure", ButtonStyle::Secondary, std::move(on_configure));
    Element* const order = add_column(bar);
    order->set_as_navigation_container(NavigationType::Vertical);
    for (const int direction : {-1, 1})
        add_icon_button(order, "Arrow", 44, Text, [=] { on_moved(direction); })->rotate(float(direction * 90));
}

void ModDetailsPanel::add_heading(Element* parent)
{
    Element* const heading = add_row(parent, 32);
    heading->set_flex_shrink(0);
    thumbnail = add_thumbnail(heading, 180);
    Element* const texts = add_column(heading, 16);
    fill_rest(texts);
    texts->set_max_height(360);
    texts->set_overflow(Overflow::Hidden);
    name = texts->create_child<Label>("", Typography::Header3);
    name->set_line_height(44);

    version = add_small(add_row(texts), "", PrimaryL);
    version->set_font_weight(700);
    version->set_line_height(32);
    pad(version, 0, 14);
    fill(version, PrimaryA30, 16);
    authors = texts->create_child<Label>("");
    authors->set_color(TextInactive);
    authors->set_line_height(30);
}

static std::string name_authors(const std::vector<std::string>& names)
{
    std::string line;
    for (const std::string& name : names) line += (line.empty() ? "Authors: " : ", ") + name;
    return line;
}

// Empty when it is up to the player.
static std::string why_locked(const ModLibrary& mods, const ModDetails& mod)
{
    using namespace zarn::mods;
    if (const KnownIssueType issue = get_mod_known_issue(mod.id(), mod.manifest.version); issue != KnownIssueType::None)
        return known_issue_to_string(issue);
    if (mods.manager.is_mod_auto_enabled(mod.id())) return "A currently enabled mod requires this mod";
    return mod.runtime_toggleable || !zarn::is_game_started() ? "" : "Can be switched in the launcher";
}

void ModDetailsPanel::show_mod(ModLibrary& mods, const ModDetails& mod)
{
    thumbnail->set_src(mods.get_mod_thumbnail_source(mod));
    const zarn::mods::ModManifest& manifest = mod.manifest;
    name->set_text(manifest.display_name);
    version->set_text(to_string(manifest.version));
    version->get_parent()->set_display(manifest.version.major < 0 ? Display::None : Display::Flex);
    authors->set_text(name_authors(manifest.authors));
    description->set_text(manifest.description);

    const bool is_active = mods.manager.is_mod_active(mod.id());
    const std::string lock = why_locked(mods, mod);
    toggle->show_value(is_active);
    toggle->set_enabled(lock.empty());
    state->set_text(is_active ? "Enabled" : "Disabled");
    reason->set_text(lock);
    reason->set_display(lock.empty() ? Display::None : Display::Block);
    const auto config = mods.manager.get_mod_config(mod.id());  // none when a scan in this frame has missed the mod
    configure->set_enabled(config && !config->get_options().empty());
}

}
