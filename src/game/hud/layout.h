// Where the things on the race screen stand.
#pragma once

#include "game/core/race_rules.h"

namespace game {

struct HudPlace {
    s32 x, y;
};

// By the number of views, from 1. Most things stand in each view, some once on the screen.
using ViewPlaces = HudPlace[4][4];
using ScreenPlaces = HudPlace[4];

inline HudPlace place_in(const Global<ViewPlaces>& places, s32 view) { return places[view_count - 1][view]; }
inline HudPlace place_in(const Global<ScreenPlaces>& places) { return places[view_count - 1]; }

// Unless told otherwise, the middle of the upper edge.
inline constexpr Global<ViewPlaces> speed_places{0x80115A68}, odometer_places{0x80115AE8}, gauge_places{0x80115B68};
inline constexpr Global<ViewPlaces> gear_places{0x80115BE8};  // between its label and its letter
inline constexpr Global<ScreenPlaces> time_left_places{0x80115C68}, clock_places{0x80115C88};
inline constexpr Global<ViewPlaces> position_places{0x80115CA8}, lap_places{0x80115DA8}, lap_time_places{0x80115EA8};
inline constexpr Global<ViewPlaces> view_image_places{0x801160C8};
inline constexpr Global<ViewPlaces> radar_places{0x80116028};  // the upper left corner

// The middle.
inline constexpr Global<ViewPlaces> icon_places{0x80115E28}, message_places{0x80115F28}, notice_places{0x80115FA8};
inline constexpr Global<ScreenPlaces> map_places{0x801160A8};

namespace battle {
inline constexpr Global<ViewPlaces> trick_icon_places{0x80394050};
}

}
