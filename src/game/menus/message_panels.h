// Messages about the controller paks. Each stands over the screen until its player has answered it.
#pragma once

#include "game/core/devices/controllers.h"
#include "game/saves/paks/pak_questions.h"
#include "game/text/text.h"

namespace game {

struct PanelMessage {
    Small<u8> answered;
    Small<u8> answer, second_answer;  // of three choices the last sets neither
    Small<u8> player;
    Small<u8> used_menus[port_count], stick_acted_as_buttons[port_count];  // before it came
    u32 _0c;
    Small<u8> has_rumble_pak;
    GAP(0x11, 0x14)
    PakReport kind;
    Small<s16> left, top, width, height;
    u32 pressed, held;
    u32 deadline;  // in ticks, of those that go by themselves
};
static_assert(sizeof(PanelMessage) == 0x2C);

// By port. The second stands over the first.
inline const Live<PanelMessage[port_count][2]> panel_messages{0x80153FD8};

constexpr Text message_title_format{0x80121060};

// Most messages are two texts of the bank, with a join between them.
namespace message_texts {
constexpr s32 no_controller = 101, press_button = 102, put_pak_back = 103, no_pak = 104;
constexpr s32 rumble_pak = 106, other_pak = 107, put_first_pak_back = 108, unusable = 109, go_on_without = 110;
constexpr s32 failed = 111, note_exists = 112, pak_full = 113, make_room = 114, bad_data = 115;
constexpr s32 repair = 118, change_pak = 119, go_on = 236;  // the other two that go by themselves follow change_pak
constexpr s32 try_again_group = 25, repair_group = 26;
constexpr Text joins[] = {Text{0x80121070}, Text{0x80121074}, Text{0x80121078},
                          Text{0x8012107C}, Text{0x80121080}, Text{0x80121088}};
}

// The font and the colour of one of several choices. Returns how much higher it stands.
s32 select_choice_style(bool chosen);

// Once a frame, until it is finished.
extern Routine<void(s32 port, Ptr<u8> answer, Ptr<u8> second_answer, Ptr<u8> finished, Ptr<MessageCheck> check)>
    draw_text_panel;
extern Routine<void(s32 port)> clear_panel_message;  // the upper one, without an answer

}
