#include "game/results/best_times.h"

#include "game/library/maths.h"
#include "game/library/memory.h"
#include "game/results/names.h"
#include "game/text/font.h"
#include "game/text/panels.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"
#include "game/text/times.h"

#include <algorithm>

namespace game {

constexpr u32 time_room = 10;
constexpr Global<Text[ranked_places]> listed_names{0x80143FE0};
constexpr Global<u8[ranked_places][time_room]> listed_times{0x80143F20};

constexpr Global<Ptr<TextPanel>> times_title_panel{0x80149778}, times_panel{0x8014977C};

constexpr s32 list_titles = 27;  // a group of texts
constexpr s32 rank_font = 5;
constexpr s32 list_left = 16, list_right = 304, list_top = 80, row_height = 24;

static Text list_title() { return grouped_text(list_titles, shown_list); }

static Text name_of_owner(s32 owner)
{
    if (owner >= most_names) return made_up_drivers[owner - most_names];
    return owner >= 0 ? address_of(name_table[owner]) : address_of((*ProfileReference(u32(owner)))->name);
}

static void list_time(s32 place, Text format, f32 time)
{
    game_memcpy(address_of(listed_times[place]), TimeText(format, time), time_room - 1);
    listed_times[place][time_room - 1] = 0;
}

ShownTimes shown_times(s32 list)
{
    const s32 course = selected_course();
    ShownTimes shown;
    std::ranges::copy(course_record_ram[course].times[list], shown.times);
    std::ranges::copy(record_tables[course][list], shown.owners);
    std::ranges::copy(record_setters[list], shown.setters);
    add_record_holders(list, shown);
    return shown;
}

// The draws begin anew with each time that was driven, so a list always shows the same drivers.
GAME_ROUTINE(0x800F0914, void, build_standings_page)()
{
    results_course = selected_course();
    f32 time = made_up_times[selected_track + (track_variant ? track_count : 0)];
    u32 seed = u32(truncate(time * made_up_seed_factor));
    const auto draw_seconds = [&](s32 thousandths) { return f32(random_next(seed) % thousandths) / 1000; };
    if (shown_list == best_average_laps) time += draw_seconds(2000) + 1;

    const ShownTimes shown = shown_times(shown_list);
    for (s32 place = 0; place < ranked_places; ++place) {
        const s32 owner = shown.owners[place];
        if (owner == nobody) {
            listed_names[place] = made_up_drivers[u32(random_next(seed)) % made_up_drivers.size()];
            time += draw_seconds(1000);
        } else {
            listed_names[place] = name_of_owner(owner);
            time = shown.times[place];
            seed = u32(truncate(time));
        }
        list_time(place, owner == nobody ? made_up_time_format : driven_time_format, time);
    }
}

void open_best_times(s32 list)
{
    shown_list = list;
    build_standings_page();
    fit_page_title(times_title_panel, list_title());
    if (!times_panel)
        times_panel = open_panel(list_left - 8, list_top - 5, list_right + 8, list_top + ranked_places * row_height);
}

void close_best_times()
{
    close_panel(times_title_panel);
    close_panel(times_panel);
}

void draw_best_times()
{
    const ShownTimes shown = shown_times(shown_list);
    draw_page_title(list_title());
    for (s32 place = 0; place < ranked_places; ++place) {
        const s32 setter = shown.setters[place], y = list_top + row_height * place;
        set_text_color(setter < 0 ? normal_colour : player_text_colours[setter]);
        select_font_locked(rank_font);
        const Formatted rank(rank_format, place + 1);
        draw_text(list_left, y - 4, rank);
        const s32 rank_width = measure_text_width(rank, whole_text);
        select_font_locked(plain_font);
        draw_text(list_left + rank_width, y - 2, grouped_text(ordinal_endings, place));
        select_font_locked(large_font);
        draw_text_fitted(69, y, 160, listed_names[place]);
        select_font_locked(time_font);
        const Text time = address_of(listed_times[place]);
        draw_text(right_align_text_x(time, list_right), y, time);
    }
}

}
