// The screen on which the player sets the volumes and chooses the music.
#pragma once

#include "game/menus/settings/settings_page.h"

namespace game::sound_screen {

enum Row : s32 { EffectVolume, MusicVolume, Music, Output, row_count };
constexpr s32 title_text = 52, row_texts = 39, output_texts = 40, music_of_track_text = 34;
constexpr s32 song_count = 12;

// In seconds, by what has made the volume change.
struct Fades {
    f32 opening, confirming, moving, effect_volume, music_volume, choosing;
};

inline constexpr Global<MenuRow[12]> items{0x801102B4};
inline constexpr Global<Text[9]> model_names{0x80110290};
inline constexpr Global<Text[song_count]> song_names{0x80110030};
inline constexpr Global<SceneState> state{0x801105B4};
inline constexpr Global<s32> chosen_row{0x80110638};
inline constexpr Global<f32> cursor_scale{0x801105BC};
inline constexpr Global<ElementDescriptor> column_element{0x801105C0};
inline constexpr Global<ElementDescriptor[2]> list_elements{0x801105E4};
inline constexpr Global<PageHead> head{0x80110648};
inline constexpr Global<u32> colour{0x80110660};
inline constexpr Global<ColumnMotion> motion{0x801241B0};
inline constexpr Global<HintPlaces> hints{0x801241C0};
inline constexpr Global<Fades> fades{0x801241D0};
inline constexpr Global<TurnBounds> label_bounds{0x80124828};

constexpr Text title_image{0x8011F6FC};
constexpr Text list_formats[]{Text{0x8011F6D8}, Text{0x8011F6DC}}, column_formats[]{Text{0x8011F6E0}, Text{0x8011F6E4}};
constexpr Text widest_volumes[]{Text{0x8011F6E8}, Text{0x8011F6EC}};

constexpr PageTexts texts{
    Text{0x8011F6F0}, Text{0x8011F6F8}, {Text{0x8011F70C}, Text{0x8011F71C}}, Text{0x8011F6B0}, Text{0x8011F6C4}};
inline const SettingsPage page{texts, row_count, title_text, items, {model_names, 0b111, colour}, hints, state, head};

extern Routine<UpdateElement> open_settings_summary_panel, draw_settings_summary;

}
