#include "game/frontend/race_options/labels.h"

#include "game/core/series.h"
#include "game/core/settings.h"
#include "game/menus/settings/settings_page.h"
#include "game/scene/flat.h"
#include "game/text/composed.h"
#include "game/text/element_table.h"
#include "game/text/font.h"
#include "game/text/names.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"

namespace game::frontend::race_options {

constexpr f32 words_x = -35;
constexpr s32 flat_row_height = 13;

static Text switch_text(bool on) { return grouped_text(switch_texts, on); }

static Text direction_text()
{
    if (race_mode == RaceMode::Series) return switch_text(series_races[series_race_number].mirrored);
    const s32 direction = setting(Setting::Direction);
    return direction == 2 ? grouped_text(direction_texts, direction) : switch_text(direction);
}

static Text trick_goal_text()
{
    const TrickGoal goal = TrickGoal(s32(setting(Setting::TrickGoal)));
    return text_bank_strings[goal == TrickGoal::Time ? time_text : goal == TrickGoal::Score ? points_text : wrecks_text];
}

// Null for an option that has a gauge instead.
static Text value_in(const Formatted& room, s32 option)
{
    const auto number = [&](s32 format, s32 value) { return room.write(address_of(number_formats[format]), value); };
    switch (option) {
    case Track: return track_names[selected_track];
    case FastestGhosts: return grouped_text(ghost_texts, ghosts_by_time);
    case Laps: return number(0, race_laps);
    case GoalOfTricks: return trick_goal_text();
    case TrickVariant: return grouped_text(trick_variant_texts, setting(Setting::TrickVariant) != 0);
    case TrickScore: return number(1, setting(Setting::TrickScore));
    case TrickMinutes: return number(2, setting(Setting::TrickMinutes));
    case TrickWrecks: return number(3, setting(Setting::TrickWrecks));
    case GoalOfBattle:
        return text_bank_strings[setting(Setting::BattleGoal) == s32(BattleGoal::Time) ? time_text : points_text];
    case BattlePoints: return number(4, setting(Setting::BattlePoints));
    case BattleMinutes: return number(5, setting(Setting::BattleMinutes));
    case OwnFaults: return switch_text(setting(Setting::OwnFaults));
    case Backwards: return switch_text(track_variant);
    case Direction: return direction_text();
    case ComputerCars: return number(6, computer_cars);
    case FinalWrecks: return switch_text(wrecks_are_final);
    default: return nullptr;
    }
}

static void draw_words(const MenuRow& plate, const SlideBounds& bounds, Text text)
{
    if (!text || !begin_words(plate, bounds)) return;
    const auto [x, y] = label_place(plate.transform.position, 0, words_x * layout->scale);
    draw_text(x, y, text);
}

GAME_ROUTINE(0x803AECE4, HudResult, draw_race_settings_panel)(HudElement&)
{
    if (state->is_built != 1) return HudResult::Keep;
    set_text_depth(0);
    draw_title(scene[TitlePlate], text_bank_strings[title_text]);
    select_font_locked(plain_font);
    if (track_needs_more_memory()) {
        const Vec3& first_row = items[Track].transform.position;
        const auto [x, y] = label_place({0, first_row.y - layout->pitch(), first_row.z});
        set_text_color(pulsing_colour);
        draw_centred(x, y, text_bank_strings[memory_text]);
    }
    for (s32 i = 0; i < listed_count; ++i) {
        const s32 option = listed[i];
        draw_words(items[option], name_bounds, grouped_text(name_texts, option));
        draw_words(items[first_value + option], value_bounds, value_in(Formatted(), option));
    }
    end_labels();
    return HudResult::Keep;
}

static s32 filled_part(s32 option, s32 whole)
{
    switch (option) {
    case Fog: return whole * fog_level / 3;
    case Wind: return whole * wind_strength / 4;
    case DriverLevel: return whole * driver_level / 3;
    case CatchUp: return whole * catch_up_level / 5;
    case Damage: return whole * damage_level / 2;
    default: return whole;
    }
}

GAME_ROUTINE(0x803AE63C, HudResult, update_setting_gauge_element)(HudElement& element)
{
    const s32 option = element.detail >> 16;
    const bool is_filling = (element.detail & 0xF) == 1;
    const MenuRow& plate = items[first_value + option];
    const SlideBounds& bounds = gauge_bounds;
    if (set_hidden(element, plate.alpha == 0 || lies_between(plate.slide, bounds.gone_lower, bounds.gone_upper)))
        return HudResult::Keep;
    const s32 strip = element.height / 4;
    const auto [x, y] = label_place(plate.transform.position);
    element.x = x - element.width / 2, element.y = y - strip / 2;
    element.top = (plate.slide > bounds.pulsing ? element.height / 2 : 0) + (is_filling ? strip : 0);
    element.bottom = element.top + strip - 1;
    element.left = 0;
    element.right = is_filling ? filled_part(option, element.width - 1) : element.width - 1;
    element.alpha = std::min<s32>(plate.alpha, 254);  // so that it is blended
    register_2d_element(element);
    return HudResult::Keep;
}

static bool is_mark_hidden(s32 group, s32 mark)
{
    if (state->is_built == 1) return true;
    if (mark == MoreAbove) return group == 1 || (group == 0 && first_shown == 0);
    return mark == MoreBelow && group == 0 && listed_count - first_shown <= shown_rows;
}

GAME_ROUTINE(0x803AE940, HudResult, update_setting_cursor_element)(HudElement& element)
{
    const auto digit = [&](s32 place) { return element.detail >> 4 * place & 0xF; };
    const s32 pulses = digit(0), mark = digit(1), group = digit(2), image = digit(3);
    if (set_hidden(element, is_mark_hidden(group, mark))) return HudResult::Keep;
    create_sprite_element(element, mark_images[image][cursor_can_change || mark >= MoreAbove], true);
    if (pulses) element.alpha = truncate(text_pulse * 255);
    const ScreenPoint& place = mark_places[group][mark];
    element.x = place.x - element.width / 2, element.y = place.y - element.height / 2;
    if (group == 0) {
        select_font_locked(plain_font);
        if (mark == LeftOfRow) element.x -= measure_text_width(grouped_text(name_texts, chosen_option()), whole_text);
        if (mark <= RightOfRow) element.y += flat_row_height * (cursor - first_shown);
    }
    if (mark == RightOfRow) element.mirrored = 1;
    if (mark == MoreBelow) flat_elements[element.place].flags |= MirroredY;
    register_2d_element(element);
    return HudResult::Keep;
}

}
