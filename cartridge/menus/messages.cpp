// What the game has to say about controller paks.

#include "cartridge/elements.h"
#include "cartridge/texts.h"
#include "game/menus/message_panels.h"
#include "game/menus/pak_messages.h"
#include "game/menus/pause_box.h"

namespace cartridge {

using namespace game;
using namespace message_texts;

// Each entry pairs the key of a text with its words. The last three of the keyed warnings stand
// side by side: change_pak is followed by change_pak + 1 and change_pak + 2, so these three keys
// have to stay consecutive.
static const Words::Texts messages = {
    {no_controller, "No controller is connected."},
    {press_button, "Press A to go on."},
    {put_pak_back, "Put it back to save your progress."},
    {no_pak, "There is no controller pak."},
    {rumble_pak, "This is a rumble pak."},
    {other_pak, "This is another controller pak."},
    {put_first_pak_back, "Put the first one back to save your progress."},
    {unusable, "The controller pak can't be used."},
    {go_on_without, "Press A to go on without it."},
    {failed, "The controller pak could not be read or written."},
    {note_exists, "The controller pak has a note of this name. Trying again replaces it."},
    {pak_full, "The controller pak is full."},
    {make_room, "Delete a note to make room. Press A to go on."},
    {bad_data, "A note on the controller pak is damaged."},
    {repair, "The controller pak is damaged. Repairing it may lose notes."},
    {change_pak, "Change the controller pak..."},
    {change_pak + 1, "There is no controller pak to repair."},
    {change_pak + 2, "The controller pak could not be repaired."},
    {go_on, "Go on"},
};
// A group holds several choices under one key, told apart by their place in the list. For
// repair_group place 0 is "Repair it" and place 1 "Use another pak", so swapping the two would
// swap what the player reads.
static const Words words(messages, {{try_again_group, {"Try again"}}, {repair_group, {"Repair it", "Use another pak"}}});

static const Subject subject("messages", [] {
    put_text(message_title_format.address, "Controller %d");
    for (const Text join : joins) put_text(join.address, "\n");
    // describe hands back the descriptor that it has filled, so the size is set on the same
    // element afterwards.
    ElementDescriptor& background = describe(*room(message_background), box_element, set_element_colour_once);
    background.width = 320;
    background.height = 220;
});

}
