// The players, and the bindings of the one who is selected.
#pragma once

#include "ui/menus/assign_players.h"
#include "ui/widgets/choice.h"

namespace zarnui {

class ConfigPageControls : public Element {
public:
    ConfigPageControls(ResourceId id, Element* parent, Screens& screens, AssignPlayersModal& assignment);

private:
    void add_cards(Element* body);
    void add_bar(Element* side);
    void add_binding_rows(Element* side);
    void add_binding_row(Element* list, const zarninput::GameInputInfo& info);
    void add_binding_button(Element* row, zarninput::GameInput input, int index);

    void follow_players();
    void show_card(int index, Control& box, PlayerCard& card) const;
    void show_profiles();
    std::vector<int> offered_profiles() const;
    int profile() const { return screens.controls.get_player_profile_index(player, device); }

    Screens& screens;
    int player = 0;
    zarninput::InputDevice device;
    std::optional<zarninput::Scan> scan;

    Choice *device_choice, *profile_choice = nullptr;
    Element* profile_place;
    std::vector<int> listed_profiles;
};

}
