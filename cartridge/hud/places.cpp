// Where the things on the race screen stand. They keep to the edges, and leave the road free.

#include "cartridge/hud/images.h"
#include "game/hud/layout.h"

namespace cartridge {

using namespace game;

namespace {

// A view has a column for its standing, and one for its instruments. Those of a quarter are the same, at its outer edge.
struct View {
    s32 left, top, width;
    s32 standing, instruments;  // the middles of the columns
    s32 radar;

    View(s32 views, s32 view)
        : left(views > 2 ? view % 2 * 160 : 0), top((views > 2 ? view / 2 : view) * 110), width(views > 2 ? 160 : 240)
    {
        constexpr s32 from_edge = 22;
        standing = left ? left + width - from_edge : from_edge + 2;
        instruments = views > 2 ? standing : width - from_edge;
        radar = views == 2 ? instruments - small_radar_size / 2 : left ? left + 3 : width - 3 - small_radar_size;
    }
    s32 middle() const { return left + width / 2; }
};

}

template <class Place> static void put_places(const Global<ViewPlaces>& variable, HudPlace alone, Place shared)
{
    const auto places = room(variable);
    places[0][0] = alone;
    for (s32 views = 2; views <= 4; ++views)
        for (s32 number = 0; number < views; ++number) {
            const View view(views, number);
            const HudPlace place = shared(view);
            places[views - 1][number] = {place.x, view.top + place.y};
        }
}

static const Subject places("race screen places", [] {
    using V = const View&;
    put_places(position_places, {36, 8}, [](V view) { return HudPlace{view.standing, 2}; });
    put_places(lap_places, {36, 32}, [](V view) { return HudPlace{view.standing, 19}; });
    put_places(icon_places, {20, 56}, [](V view) { return HudPlace{view.standing - 10, 36}; });

    put_places(gear_places, {289, 135}, [](V view) { return HudPlace{view.instruments + 8, 51}; });
    put_places(gauge_places, {282, 150}, [](V view) { return HudPlace{view.instruments, 63}; });
    put_places(speed_places, {282, 162}, [](V view) { return HudPlace{view.instruments, 72}; });
    put_places(odometer_places, {282, 199}, [](V view) { return HudPlace{view.instruments, 97}; });

    put_places(radar_places, {258, 10}, [](V view) { return HudPlace{view.radar, view.width > 160 ? 5 : 24}; });
    put_places(view_image_places, {244, 10}, [](V view) { return HudPlace{view.middle(), 4}; });

    put_places(lap_time_places, {160, 52}, [](V view) { return HudPlace{view.middle(), 18}; });
    put_places(notice_places, {160, 200}, [](V view) {
        return HudPlace{view.middle() + (view.width > 160 ? 0 : view.left ? -12 : 12), 96};
    });
    // Alone, a warning is read before the sky, even while it fades.
    put_places(message_places, {160, 62}, [](V view) { return HudPlace{view.middle(), 50}; });

    // Two views leave a board at their side, three the fourth quarter. The time left begins with an empty place, and with tricks
    // it stands where the map would.
    put(clock_places, HudPlace{160, 11}, HudPlace{280, 52}, HudPlace{276, 168}, HudPlace{160, 5});
    put(time_left_places, HudPlace{151, 27}, HudPlace{271, 70}, HudPlace{268, 184}, HudPlace{153, 103});
    put(map_places, HudPlace{42, 178}, HudPlace{275, 164}, HudPlace{200, 166}, HudPlace{160, 110});
});

}
