// The boxes of the pause menu, and the music that a race goes on with.

#include "cartridge/elements.h"
#include "game/menus/pause_box.h"

namespace cartridge {

using namespace game;

// Below the warning, and each of several players in his view.
static void put_rumble_places()
{
    room(rumble_places);
    const auto set = [](RumblePlace& place, s32 x, s32 y) { place.x = x, place.y = y; };
    set(rumble_places[0][1], 160, 50);
    set(rumble_places[0][0], 160, 100);
    for (s32 player = 0; player < 2; ++player) set(rumble_places[1][player], 120, 88 + 110 * player);
    for (s32 count = 3; count <= 4; ++count)
        for (s32 player = 0; player < count; ++player)
            set(rumble_places[count - 1][player], 80 + 160 * (player % 2), 88 + 110 * (player / 2));
}

static const Subject pause("pause", [] {
    ElementDescriptor& shade = describe(*room(pause_background), box_element, set_pause_item0_colour);
    shade.width = 320, shade.height = 220;
    shade.alpha = 128;
    put<u32>(0x80117358, 0x000010FF);

    describe(*room(pause_title), drawn_by_itself, draw_pause_title);
    describe(*room(pause_items), drawn_by_itself, draw_pause_items);
    describe(*room(pause_question), drawn_by_itself, draw_pause_confirm);
    describe(*room(pause_rumble_paks), drawn_by_itself, draw_pause_rumble_status);
    room(box_place)->x = 160, box_place->y = 32;
    put_rumble_places();

    for (const u32 numbered : {0x801210B0, 0x801210CC}) put_text(numbered, "Controller %d %s");
    for (const u32 named : {0x801210C4, 0x801210E0}) put_text(named, "%s: %s");

    put<f32>(0x801242A8, 0.3);  // seconds until the music has gone in a pause,
    put<f32>(0x801241A8, 0.5);  // has come in a race,
    put<f32>(0x80124280, 0.5);  // and has gone at its end
    const Ptr<s32> music = room<s32>(0x8010FFD4, 19);
    for (s32 track = 0; track < 19; ++track) music[track] = track % 2;
});

}
