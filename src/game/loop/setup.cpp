#include "game/loop/setup.h"

#include "game/core/clock.h"
#include "game/core/data/heap.h"
#include "game/core/devices/controllers.h"
#include "game/core/devices/screen.h"
#include "game/core/profiles.h"
#include "game/core/settings.h"
#include "game/library/memory.h"
#include "game/loop/picture.h"
#include "game/menus/bindings.h"
#include "game/scene/nodes.h"
#include "game/scene/upwards.h"
#include "game/scene/viewports.h"
#include "game/scene/views.h"
#include "game/sound/system.h"
#include "game/text/font.h"

namespace game {

const Live<u8> text_lock_exists{0x801147C0};
constexpr Global<Message> text_lock_message{0x801461FC};

extern Routine<void()> reinit_video_and_buffers, init_player_settings, init_2d_mutex;

GAME_ROUTINE(0x800EEA7C, void, game_init)()
{
    init_heap_mutex(50, 10);
    init_race_globals();
    reinit_video_and_buffers();
    start_sound_system(32, 16, 16, 5, 64, 1.0f, 200.0f, 0);
    if (!expansion_memory_flag) sound_free_slot_pools();
    init_player_settings();
    set_player_flag_a(all_ports, 0);
    init_audio_settings();
    game_clock_init();
    init_2d_mutex();
}

GAME_ROUTINE(0x800EE8B4, void, reinit_video_and_buffers)()
{
    projection_angle = 90;
    set_video_mode(tv_type != Television::Pal, vi_mode_index_for_tv_type(), picture_width, picture_height);
    create_picture_buffers();
    scene_reset();
    init_hud_element_pool();
    views_reset_all();
}

GAME_ROUTINE(0x800EE7BC, void, init_2d_mutex)()
{
    create_lock_once(text_lock_exists, text_lock, address_of(text_lock_message));
    current_font = no_font;
}

GAME_ROUTINE(0x800EE820, void, init_player_settings)()
{
    sync_controller_records();
    init_default_setting_bytes(default_bindings);
    for (s32 port = 0; port < port_count; ++port)
        game_memcpy(address_of(chosen_bindings[port]), default_bindings, control_count);
}

}
