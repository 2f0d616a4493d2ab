// Keeps the records of the ports in step with what the players put into their controllers and take out.
#pragma once

#include "game/saves/paks/notes.h"
#include "game/saves/paks/pak_questions.h"

namespace game {

extern Routine<void(Ptr<ShowPakMessage> show_message)> start_pak_thread;  // the thread is that of the motors
extern Routine<void()> stop_pak_manager;
extern Routine<void(s32, s32 quiet)> service_controller_paks;  // quietly: no message comes up

// Whether a port's slot holds something, whether that can't be used, and whether it has just changed.
extern Routine<s32(s32 port)> get_pak_port_result, get_pak_port_mode, get_pak_port_state;
extern Routine<s32(s32 port)> get_pak_free_pages, count_free_pak_notes;

}
