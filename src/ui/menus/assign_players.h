// The dialog in which each device that is pressed becomes the next player.
#pragma once

#include "ui/menus/modal.h"
#include "ui/menus/player_card.h"

namespace zarnui {

class AssignPlayersModal : public Modal {
public:
    explicit AssignPlayersModal(Screens& screens);

    void open();

private:
    void handle(MenuAction action) override;
    std::vector<Hint> hints() const override;
    void close(void (zarninput::Controls::*ending)());
    void show_players();
    void show_buttons();

    std::vector<PlayerCard> cards;
    Button *retry, *confirm;
    std::optional<std::pair<bool, bool>> shown_stage;  // whether an assignment runs, and whether it can be confirmed
};

}
