/*
 * Builds a fresh page of option rows each time a mod's options are opened, and leaves a writer
 * with the shared OpenPage, so that the choices are written on closing or when the program ends
 * before that.
 */
#include "ui/menus/mods/mod_options_modal.h"

#include "mods/mod.h"
#include "ui/menus/options_page.h"

namespace zarnui {

void ModOptionsModal::open(std::string_view mod_name, std::shared_ptr<zarn::config::Config> options)
{
    const ContextScope scope(context);
    config = std::move(options);
    Element* const header = start_page();
    header->set_gap(24);
    back = header->create_child<Button>("Back", ButtonStyle::Secondary, Button::medium);
    back->add_pressed_callback([this] { close(); });
    header->create_child<Label>(mod_name, LabelStyle::Normal);
    frame->create_child<ConfigPageOptionsMenu>(*config, nullptr, false);
    context.set_autofocus_element(back);
    screens.show_context(context);
    // The writer holds its own share of the config, so the config lives for as long as the page
    // can still be saved.
    open_page.open([config = config] { return config->save_config(); });
}

// The mod manager follows the switch for the textures by itself, but ignores one that is declared wrongly without a word.
void ModOptionsModal::close()
{
    // Must come before open_page.close(), which drops the writer and leaves save() nothing to
    // call.
    prompt.note_save(open_page.save());
    open_page.close();
    for (const zarn::config::ConfigOption& option : config->get_options())
        zarn::mods::validate_texture_pack_option(option, true);
    screens.hide_context(context);
}

void ModOptionsModal::handle(MenuAction action)
{
    // Back first moves the focus to the button and closes only from there. Toggle closes at once.
    if (action == MenuAction::Toggle || (action == MenuAction::Back && ContextScope(context).get_focused_resource() == back))
        close();
    else if (action == MenuAction::Back) back->focus();
}

std::vector<Hint> ModOptionsModal::hints() const
{
    using zarninput::GameInput;
    return {{{GameInput::ACCEPT_MENU}, "Accept"}, {{GameInput::BACK_MENU}, "Back"}, {{GameInput::TOGGLE_MENU}, "Close"}};
}

}
