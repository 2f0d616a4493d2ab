#include "ui/menus/assign_players.h"

namespace zarnui {

using namespace zarninput;

AssignPlayersModal::AssignPlayersModal(Screens& screens) : Modal(screens, ThemeColor::BGShadow2)
{
    const ContextScope scope(context);
    Element* const body = start_dialog(
        1160, "Assign Players", "Press a button on each controller, or a key on the keyboard, in the order of the players.");
    Element* const row = add_row(body, 20);
    row->set_margin_top(16);
    for (int player = 0; player < max_players; ++player) {
        Element* const box = row->create_child();
        fill_rest(box);
        cards.emplace_back(box, player, true);
    }

    Element* const footer = add_dialog_footer();
    add_button(footer, "Cancel", ButtonStyle::Elevated, [this] { close(&Controls::stop_player_assignment); });
    add_spacer(footer);
    retry = add_button(footer, "Retry", ButtonStyle::Secondary,
                       [&screens] { screens.change_controls(&Controls::start_player_assignment); });
    confirm = add_button(footer, "Confirm", ButtonStyle::Success, [this] { close(&Controls::confirm_player_assignment); });
    context.set_autofocus_element(retry);
    every_frame(frame, [this] {
        show_players();
        show_buttons();
    });
}

void AssignPlayersModal::open()
{
    if (screens.controls.current_players().empty()) screens.change_controls(&Controls::start_player_assignment);
    shown_stage.reset();
    screens.show_context(context);
}

void AssignPlayersModal::close(void (Controls::*ending)())
{
    screens.change_controls(ending);
    screens.hide_context(context);
}

void AssignPlayersModal::handle(MenuAction action)
{
    if (action == MenuAction::Back || action == MenuAction::Toggle) close(&Controls::stop_player_assignment);
}

// A press that joins does nothing else, and of the keyboard only Escape doesn't join.
std::vector<Hint> AssignPlayersModal::hints() const
{
    std::vector<Hint> hints = Modal::hints();
    const bool is_controller = screens.leader == Leader::Controller;
    if (screens.controls.would_join(is_controller ? screens.last_controller : -1))
        hints.erase(hints.begin(), is_controller ? hints.end() : hints.end() - 1);
    return hints;
}

void AssignPlayersModal::show_players()
{
    using enum PlayerCard::State;
    constexpr Uint32 flash = 200;  // milliseconds
    const bool is_assigning = screens.controls.is_assigning_players();
    const Players& players = is_assigning ? screens.controls.pending_players() : screens.controls.current_players();
    for (std::size_t index = 0; index < cards.size(); ++index) {
        if (index < players.size()) {
            const bool flashes = is_assigning && SDL_GetTicks() - *players[index].used_at < flash;
            cards[index].show(flashes ? Pressed : Selected, players[index].device, device_name(players[index].device));
        } else if (is_assigning && index == players.size()) {
            cards[index].show(Next, InputDevice::Controller, "Press any button");
        } else {
            cards[index].show(Empty, InputDevice::Controller, "Not assigned");
        }
    }
}

void AssignPlayersModal::show_buttons()
{
    const bool is_assigning = screens.controls.is_assigning_players();
    const bool can_confirm = is_assigning && !screens.controls.pending_players().empty();
    if (const std::pair stage(is_assigning, can_confirm); std::exchange(shown_stage, stage) == stage) return;
    retry->set_text(is_assigning ? "Retry" : "Reassign");
    confirm->set_enabled(can_confirm);
    (can_confirm ? confirm : retry)->focus();
}

}
