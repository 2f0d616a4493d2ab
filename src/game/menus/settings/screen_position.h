// The screen on which the player moves the picture.
#pragma once

#include "game/menus/settings/settings_page.h"

namespace game {

extern Routine<void()> show_overlay_title_box, close_menu_overlay;

}

namespace game::position_screen {

enum Row : s32 { Vertical, Horizontal, Choice, Reset, row_count };
constexpr s32 title_text = 53, row_texts = 41;

// An offset is written with one of two texts before it, by its sign.
struct OffsetFormat {
    Text format, positive, other;
};

inline constexpr Global<Text[9]> model_names{0x8011A970};
inline constexpr Global<MenuRow[12]> items{0x8011A994};
inline constexpr Global<SceneState> state{0x8011AC94};
inline constexpr Global<f32> cursor_scale{0x8011AC9C};
inline constexpr Global<ElementDescriptor[2]> column_elements{0x8011ACA0}, list_elements{0x8011ACE8};
inline constexpr Global<u8[row_count]> offered{0x8011AD40};
inline constexpr Global<PageHead> head{0x8011AD68};
inline constexpr Global<u32> colour{0x8011AD88};
inline constexpr Global<ColumnMotion> motion{0x80123DC4};
inline constexpr Global<HintPlaces> hints{0x80123DE4};
inline constexpr Global<TurnBounds> label_bounds{0x801249D4};

constexpr Text word_image{0x80122698}, choice_format{0x8012267C}, widest_offset_tested{0x80122684}, widest_offset{0x80122688};
constexpr OffsetFormat list_formats[]{{Text{0x8012263C}, Text{0x80122644}, Text{0x80122648}},
                                      {Text{0x8012264C}, Text{0x80122654}, Text{0x80122658}}};
constexpr OffsetFormat column_formats[]{{Text{0x8012265C}, Text{0x80122664}, Text{0x80122668}},
                                        {Text{0x8012266C}, Text{0x80122674}, Text{0x80122678}}};

constexpr PageTexts texts{
    Text{0x8012268C}, Text{0x80122694}, {Text{0x801226A8}, Text{0x801226B8}}, Text{0x80122614}, Text{0x80122628}};
inline const SettingsPage page{texts, row_count, title_text, items, {model_names, 0b111, colour}, hints, state, head};

extern Routine<UpdateElement> open_options_overlay_panels, draw_options_overlay;

}
