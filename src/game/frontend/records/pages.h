// The pages of the records: tables of numbers and times, and lists of what a profile has earned.
#pragma once

#include "game/frontend/records/state.h"
#include "game/text/text.h"

namespace game::frontend::records {

// Each number has a format of its own. They stand in the order of their rows.
constexpr Text course_formats[] = {Text{0x803B8AE8}, Text{0x803B8AEC}, Text{0x803B8AF0}, Text{0x803B8AF4}, Text{0x803B8AF8},
                                   Text{0x803B8AFC}, Text{0x803B8B00}, Text{0x803B8B04}, Text{0x803B8B18}, Text{0x803B8B20}};
constexpr Text battle_formats[] = {Text{0x803B8B28}, Text{0x803B8B2C}, Text{0x803B8B30}};
constexpr Text trick_formats[] = {Text{0x803B8B38}, Text{0x803B8B3C}, Text{0x803B8B40},
                                  Text{0x803B8B44}, Text{0x803B8B50}, Text{0x803B8B58}};
constexpr Text obstacle_formats[] = {Text{0x803B8B68}, Text{0x803B8B6C}};
constexpr Text series_formats[] = {Text{0x803B8B7C}, Text{0x803B8B80}, Text{0x803B8B84}, Text{0x803B8B88},
                                   Text{0x803B8B8C}, Text{0x803B8B90}, Text{0x803B8B94}};
constexpr Text score_formats[] = {Text{0x803B8BB4}, Text{0x803B8BB8}};
constexpr Text coin_formats[] = {Text{0x803B8BBC}, Text{0x803B8BC4}, Text{0x803B8BCC}, Text{0x803B8BD4}};  // found, of all
constexpr Text distance_format{0x803B8B0C}, all_kilometres_format{0x803B8B9C}, all_miles_format{0x803B8BA8};
constexpr Text trick_name_format{0x803B8B60}, trick_count_format{0x803B8B64}, earned_series_format{0x803B8BDC};
constexpr Text no_time{0x803B8BF4}, time_format{0x803B8C00};

constexpr s32 list_names = 27, course_texts = 28, battle_texts = 29, trick_texts = 30, obstacle_texts = 31;
constexpr s32 series_texts = 32, total_texts = 33, part_headings = 34, none_texts = 15;
constexpr s32 first_no_tracks_text = 57, no_cars_text = 61, no_parts_text = 62;

extern Routine<void(Text text, f32 seconds)> format_race_time;
void draw_page(Page page);

}
