// What the game does before its first frame, and in each.
#pragma once

#include "game/hud/text.h"

namespace game {

extern Routine<void()> game_init;
extern Routine<bool()> game_frame;  // returns whether it drew a picture

// The subjects of the game, as the loop calls them.
extern Routine<void()> init_race_globals, init_hud_element_pool, init_audio_settings, views_reset_all;
extern Routine<void(u8 library_size, u8 voices, u8 slots, s32 sounds, s32 effects, f32 one, f32 distance, s32 _7)>
    start_sound_system;
extern Routine<void(Ptr<u8> settings)> init_default_setting_bytes;

extern Routine<void()> update_game_mode;  // enters the requested state
extern Routine<void()> dispatch_screen, update_race_flow, race_frame;
extern Routine<void()> run_hud_element_callbacks, game_objects_update, views_update;

using ElementGroup = Ptr<void>;
extern Routine<ElementGroup(s32, s32, Ptr<void> descriptor, s32 count)> start_hud_element_group;
extern Routine<void(ElementGroup group)> unlink_hud_elements;

}
