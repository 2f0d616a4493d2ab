/*
 * Shows each player what the last race has opened for him. remember_unlocks copies the tables of
 * awards before the race counts, and the rest compares the tables with these copies. Without a
 * fresh copy, things opened earlier would show up as new again. Copying, comparing and drawing all
 * go through the list in all_unlockables, so a kind of thing added there takes part in all three.
 */
#include "game/results/unlocks.h"

#include "game/library/memory.h"
#include "game/results/results.h"
#include "game/saves/awards.h"
#include "game/text/composed.h"
#include "game/text/font.h"
#include "game/text/names.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"

namespace game {

namespace {

// One table of awards, and what it held before.
struct Unlockables {
    Ptr<s8> now, before;
    s32 count;  // for each player
    void (*draw_name)(s32 x, s32 y, s32 thing);

    // The length of a row comes from the types, so a copy whose rows differ in length from its
    // table's does not compile.
    template <std::size_t n>
    Unlockables(const Global<s8[4][n]>& now, const Global<s8[4][n]>& before, void (*draw_name)(s32, s32, s32))
        : now(address_of(now[0])), before(address_of(before[0])), count(n), draw_name(draw_name)
    {}

    // The tables are read as one run of bytes, row after row. With 9 engines for each player,
    // engine 2 of player 1 is byte 11.
    bool is_new(s32 player, s32 thing) const { return now[count * player + thing] && !before[count * player + thing]; }
};

}

constexpr Global<s8[4][track_count]> tracks_before{0x801426A0};
constexpr Global<s8[4][13]> cars_before{0x801426F0};
constexpr Global<s8[4][series_kinds]> series_before{0x80142750};
constexpr Global<s8[4][8]> transmissions_before{0x80142780};
constexpr Global<s8[4][9]> engines_before{0x80142AD8};
constexpr Global<s8[4][5]> tyres_before{0x80142D78};
constexpr Global<s8[4][6]> chassis_before{0x80142DC0};

// Two lines of text and an empty one below them.
constexpr s32 heading_lines = 3;
constexpr s32 unlock_heading_text = 55;
constexpr s32 part_kinds = 2;  // a group of texts

static void draw_series(s32 x, s32 y, s32 kind)
{
    draw_centred(x, y, Formatted(unlock_formats[0], grouped_text(series_names, kind), text_bank_strings[series_text]));
}

// The numbers are template arguments because draw_name is a plain function pointer, which can
// carry no values along. Each set of numbers gives a function of its own.
template <s32 format, s32 names, s32 kind> static void draw_part(s32 x, s32 y, s32 part)
{
    draw_centred(x, y, Formatted(unlock_formats[format], grouped_text(names, part), grouped_text(part_kinds, kind)));
}

static std::array<Unlockables, 7> all_unlockables()
{
    return {{
        {open_tracks, tracks_before, [](s32 x, s32 y, s32 track) { draw_centred(x, y, track_names[track]); }},
        {open_cars, cars_before, [](s32 x, s32 y, s32 car) { draw_centred(x, y, car_names[car]); }},
        {open_series, series_before, draw_series},
        {open_transmissions, transmissions_before, draw_part<1, transmission_names, 1>},
        {open_engines, engines_before, draw_part<2, engine_names, 3>},
        {open_tyres, tyres_before, draw_part<3, tyre_names, 4>},
        {open_chassis, chassis_before, draw_part<4, chassis_names, 5>},
    }};
}

void remember_unlocks()
{
    // Copies the rows of all four players, however many take part.
    for (const Unlockables& things : all_unlockables()) game_memcpy(things.before, things.now, 4 * things.count);
}

// Compares whole rows, so a thing that has closed counts as a change too, though is_new would not
// list it.
bool have_unlocks_changed(s32 player)
{
    return std::ranges::any_of(all_unlockables(), [=](const Unlockables& things) {
        return game_bcmp(things.before + things.count * player, things.now + things.count * player, things.count) != 0;
    });
}

static void for_each_new(s32 player, const auto& work)
{
    for (const Unlockables& things : all_unlockables())
        for (s32 thing = 0; thing < things.count; ++thing)
            if (things.is_new(player, thing)) work(things, thing);
}

static void draw_unlocks_of(s32 player)
{
    s32 lines = heading_lines;
    // Counts first, because the panel's height and top depend on the number of lines. Two new
    // things make five lines, centred on the area's middle, with a margin of 4 above and below.
    for_each_new(player, [&](const Unlockables&, s32) { ++lines; });
    const ResultsArea& area = results_area(player);
    const s32 line = get_line_height(), top = area.centre_y - line * lines / 2;
    update_hud_element_group(results_panels[player], area.x, top - 4, area.x + area.width, top + line * lines + 4);

    set_text_color(normal_colour);
    for (s32 i = 0; i < 2; ++i) draw_centred(area.centre_x, top + line * i, text_bank_strings[unlock_heading_text + i]);
    set_text_color(pulsing_colour);
    // The second pass meets the same things in the same order as the count, so the lines end where
    // the panel does.
    s32 next = heading_lines;
    for_each_new(player,
                 [&](const Unlockables& things, s32 thing) { things.draw_name(area.centre_x, top + line * next++, thing); });
}

GAME_ROUTINE(0x80103D28, void, draw_results_unlocks)()
{
    select_font_locked(plain_font);
    for (s32 player = 0; player < player_count; ++player)
        if (shows_unlocks[player]) draw_unlocks_of(player);
}

}
