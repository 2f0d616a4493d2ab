#include "game/race/feedback.h"

#include "game/core/devices/rumble.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/core/settings.h"
#include "game/library/maths.h"
#include "game/sound/system.h"
#include "game/vehicle/car_sounds.h"
#include "game/vehicle/car_update.h"
#include "game/vehicle/simulation.h"
#include "game/vehicle/slots.h"

namespace game {

constexpr Global<s32[]> track_music{0x8010FFD4};
constexpr s32 any_music = -1, music_count = 12, music_never_drawn = 5;
constexpr s32 music_of_track = 12;  // as a setting; above it there is none
constexpr Global<f32> music_fade_in{0x801241A8}, music_fade_out{0x80124280};

extern Routine<void()> start_race_music_rom_fade, start_race_music_fade_1s;

GAME_ROUTINE(0x800D5798, void, pause_race_feedback)()
{
    simulation_gate = 0;
    for (s32 i = 0; i < active_car_count; ++i) stop_car_sounds(cars[i]);
    if (!(state_flags & state_demo_race)) rumble_pak_update();
}

GAME_ROUTINE(0x800D60AC, void, resume_race_feedback)()
{
    if (state_flags & (state_demo_race | race_stages))
        for (s32 i = 0; i < active_car_count; ++i)
            if (is_heard(cars[i]) && players[cars[i].index].race_state < RaceState::OutOfRace) start_car_sounds(cars[i]);
    if (!(state_flags & state_demo_race)) enable_rumble();
    simulation_gate = 1;
}

static s32 choose_music()
{
    s32 music = track_music[s8(selected_track)];
    if (music != any_music) return music;
    do music = truncate(f32(random_int()) * music_count / 32768);
    while (music == music_never_drawn);
    return music;
}

GAME_ROUTINE(0x800D6160, void, start_race_music, t0)(s32 within_a_second)
{
    const s32 volume = setting(Setting::MusicVolume), chosen = u8(setting(Setting::Music));  // a pak can hold any number
    if (volume == 0) return;
    const s32 own = choose_music();
    sound_post_volume_fade(f32(volume) / 10, within_a_second ? 1.0f : f32(music_fade_in), 1, 0);
    if (chosen <= music_of_track) sound_post_load_group(chosen == music_of_track ? own : chosen, 1);
}

GAME_ROUTINE(0x800D6290, void, start_race_music_rom_fade)() { start_race_music(0); }
GAME_ROUTINE(0x800D62EC, void, start_race_music_fade_1s)() { start_race_music(1); }
GAME_ROUTINE(0x800DB758, void, race_fade_out_music)() { sound_post_volume_fade(0, music_fade_out, 1, 0); }
GAME_ROUTINE(0x800DB7B4, void, race_stop_all_sounds)() { sound_post_stop_all(); }

}
