/*
 * Builds and draws the boxes of the pause menu: the list of items, a question with two answers,
 * and the state of the rumble paks. set_menu_box_kind stores the new box, closes what the old one
 * had open, then opens the panels and element groups of the new one. The draw routines run later
 * as updates of those elements and repeat the same fonts and heights, so the sizes measured on
 * opening must match what they draw. The box number, the cursor and the chosen answer are shared
 * state that they read afresh each time.
 */
#include "game/menus/pause_box.h"

#include "game/core/devices/rumble.h"
#include "game/core/profiles.h"
#include "game/core/race_rules.h"
#include "game/menus/settings/settings_page.h"
#include "game/text/composed.h"
#include "game/text/element_table.h"
#include "game/text/font.h"
#include "game/text/panels.h"
#include "game/text/text_bank.h"
#include "game/text/text_style.h"

#include <algorithm>
#include <ranges>

namespace game {

constexpr Global<u32> plain_background{0x80116DE0}, pause_background_colour{0x80117358};
constexpr Text numbered_panel_format{0x801210B0}, named_panel_format{0x801210C4};
constexpr Text numbered_title_format{0x801210CC}, named_title_format{0x801210E0};

const Live<ElementGroup> background_group{0x80117338}, title_group{0x8011733C}, items_group{0x80117340};
const Live<ElementGroup> question_group{0x80117344}, rumble_group{0x80117348};
const Live<Ptr<TextPanel>> title_panel{0x8011734C};

constexpr s32 pause_texts = 56;
constexpr s32 no_rumble_pak_text = 170, rumble_pak_text = 171, question_text = 216, insert_rumble_pak_text = 226;

extern Routine<void()> close_menu_boxes;

static s32 width_of(Text text) { return measure_text_width(text, whole_text); }
// Text 0 of the group belongs to the title, so item 0 has text 1.
static Text item_text(s32 item) { return grouped_text(pause_texts, 1 + item); }
static bool asks_something() { return open_menu_box() == MenuBox::Restart || open_menu_box() == MenuBox::Leave; }
static const RumblePlace& rumble_place(s32 player) { return rumble_places[view_count - 1][player]; }
static const RumblePlace& rumble_warning_place() { return rumble_places[0][1]; }  // one player leaves it free

// The panels of rumble paks have none.
static Text title_in(const Formatted& room, Text numbered_format, Text named_format)
{
    // A missing controller goes before every other title. The result may lie in the room passed
    // in, which must therefore outlive it.
    if (race_menu_pad_missing)
        return room.write(numbered_format, race_menu_player + 1, text_bank_strings[missing_controller_text]);
    // The box's number is used as a text number, so a question is headed by the words of item
    // number - 1.
    if (asks_something()) return grouped_text(pause_texts, open_menu_number);
    if (open_menu_box() == MenuBox::RumblePaks) return room;
    return room.write(named_format, Text(PlayerName(race_menu_player)), grouped_text(pause_texts, 0));
}

// Where the lines below the title begin. Their font is selected then.
static s32 top_of_lines()
{
    select_font_locked(title_font);
    // Leaves two lines of the title font for the title, so that font must be selected while the
    // height is taken.
    const s32 top = box_place->y + 2 * get_line_height();
    select_font_locked(large_font);
    return top;
}

GAME_ROUTINE(0x800B438C, void, update_title_panel)()
{
    select_font_locked(title_font);
    const Formatted room;
    const Text title = title_in(room, numbered_panel_format, named_panel_format);
    const s32 width = *title ? width_of(title) : 0;

    // Opened once and then only moved or hidden, until close_menu_boxes drops it.
    if (!title_panel) title_panel = open_hidden_panel(usual_panel_alpha);
    const s32 x = box_place->x, top = box_place->y;
    // The panel reaches 8 pixels past the text on each side: a title 100 wide around x 160 gives
    // 102 to 218.
    if (width == 0) hide_panel(title_panel);
    else update_hud_element_group(title_panel, x - width / 2 - 8, top - 4, x + width / 2 + 8, top + get_line_height() + 4);
}

static void open_items()
{
    // The background outlives a change of box, so on coming back from a question it may already be
    // there.
    if (!background_group) open_group(background_group, pause_background);
    update_title_panel();
    const s32 top = top_of_lines();
    s32 width = 0;
    // The widest item decides the panel's width. top_of_lines has just selected the large font, in
    // which the items are drawn too.
    for (s32 item = 0; item < pause_item_count; ++item) width = std::max(width, width_of(item_text(item)));
    open_panel_behind(box_place->x, top, width, pause_item_count);
    open_group(title_group, pause_title);
    open_group(items_group, pause_items);
}

static void open_question()
{
    // Each question starts from the same answer, whatever was chosen in the last one.
    race_menu_confirm = 0;
    update_title_panel();
    const s32 top = top_of_lines();
    // Two lines: the question and its answers.
    open_panel_behind(box_place->x, top, width_of(text_bank_strings[question_text]), 2);
    open_group(title_group, pause_title);
    open_group(question_group, pause_question);
}

static void open_rumble_paks()
{
    race_menu_confirm = 0;
    update_title_panel();
    select_font_locked(large_font);
    const RumblePlace& warning = rumble_warning_place();
    // Half a line higher, where draw_pause_rumble_status puts the warning.
    open_panel_behind(warning.x, warning.y - get_line_height() / 2, width_of(text_bank_strings[insert_rumble_pak_text]), 1,
                      hud_check_rumble_paks);

    select_font_locked(plain_font);
    // The wider of the two texts sets the width, so the panel still fits when a pak is inserted or
    // removed.
    const s32 width = std::max(width_of(text_bank_strings[rumble_pak_text]), width_of(text_bank_strings[no_rumble_pak_text]));
    for (s32 player = 0; player < view_count; ++player)
        open_panel_behind(rumble_place(player).x, rumble_place(player).y - get_line_height(), width, 2);
    // One panel for each player came first, with a line for the name and one for the pak.
    open_group(title_group, pause_title);
    open_group(rumble_group, pause_rumble_paks);
}

GAME_ROUTINE(0x800B4FB0, void, set_menu_box_kind)(MenuBox kind)
{
    // The number must be stored before closing, because close_menu_boxes reads it to decide
    // whether the background goes too, and the titles depend on it.
    open_menu_number = s32(kind);
    close_menu_boxes();
    if (kind == MenuBox::Pause) open_items();
    else if (kind == MenuBox::RumblePaks) open_rumble_paks();
    else if (asks_something()) open_question();
}

// Reads the box that is about to open, not the one being closed: the background goes only when
// there is none to follow.
GAME_ROUTINE(0x800B4E68, void, close_menu_boxes)()
{
    if (open_menu_box() == MenuBox::None) close_group(background_group);
    // As unsigned, a negative number is too large and closes no groups.
    if (u32(open_menu_number) <= u32(MenuBox::Leave))
        for (const auto* group : {&title_group, &items_group, &question_group, &rumble_group}) close_group(*group);
    close_text_panels(0);
    // Forgotten along with the closed panels, so that update_title_panel opens a new one.
    title_panel = nullptr;
}

// The width is measured in the current font, so the caller selects it first. The depth is put back
// to -1 for later texts.
static void draw_centred(s32 x, s32 y, s32 colour, Text text)
{
    set_text_depth(0);
    draw_text_in_color(x - width_of(text) / 2, y, colour, text);
    set_text_depth(-1);
}

GAME_ROUTINE(0x8010B5D0, HudResult, draw_pause_title)(HudElement& element)
{
    set_hidden(element, false);
    select_font_locked(title_font);
    const Formatted room;
    const Text title = title_in(room, numbered_title_format, named_title_format);
    // The player's own colour is used for titles that concern the player's menu; questions and a
    // missing controller get the normal one.
    draw_centred(box_place->x, box_place->y,
                 race_menu_pad_missing || asks_something() ? normal_colour : player_text_colours[race_menu_player], title);
    return HudResult::Keep;
}

GAME_ROUTINE(0x8010B7FC, HudResult, draw_pause_items)(HudElement& element)
{
    set_hidden(element, false);
    const s32 top = top_of_lines();
    for (s32 item = 0; item < pause_item_count; ++item)
        draw_centred(box_place->x, top + item * get_line_height(), choice_colour(PauseItem(item) == race_menu_cursor),
                     item_text(item));
    return HudResult::Keep;
}

GAME_ROUTINE(0x8010B9C8, HudResult, draw_pause_confirm)(HudElement& element)
{
    // Relies on the questions being the last kinds of box: any lower number hides the element.
    if (set_hidden(element, open_menu_box() < MenuBox::Restart)) return HudResult::Keep;
    const s32 x = box_place->x, top = top_of_lines();
    const Text question = text_bank_strings[question_text];
    draw_centred(x, top, normal_colour, question);
    set_text_depth(0);
    // The answers are spaced by a quarter of the question's width: 30 for a question 120 wide.
    draw_answers(x, width_of(question) / 4, top + get_line_height(), race_menu_confirm);
    set_text_depth(-1);
    return HudResult::Keep;
}

GAME_ROUTINE(0x8010BC84, HudResult, draw_pause_rumble_status)(HudElement& element)
{
    if (set_hidden(element, open_menu_box() != MenuBox::RumblePaks)) return HudResult::Keep;
    // The warning is drawn while at least one player in the race lacks a rumble pak, and goes once
    // all have one.
    if (!std::ranges::all_of(std::views::iota(0, s32(view_count)), player_has_rumble_pak)) {
        select_font_locked(large_font);
        const RumblePlace& warning = rumble_warning_place();
        draw_centred(warning.x, warning.y - get_line_height() / 2, pulsing_colour, text_bank_strings[insert_rumble_pak_text]);
    }
    select_font_locked(plain_font);
    for (s32 player = 0; player < view_count; ++player) {
        const RumblePlace& place = rumble_place(player);
        draw_centred(place.x, place.y - get_line_height(), player_text_colours[player], PlayerName(player));
        draw_centred(place.x, place.y, normal_colour,
                     text_bank_strings[player_has_rumble_pak(player) ? rumble_pak_text : no_rumble_pak_text]);
    }
    return HudResult::Keep;
}

// Clearing update means that the element is not called again, so the colour and the registration
// are set a single time.
static void colour_for_good(HudElement& element, const Global<u32>& colour)
{
    element.colour = address_of(colour);
    register_2d_element(element);
    element.update = nullptr;
}

GAME_ROUTINE(0x8010B528, HudResult, set_element_colour_once)(HudElement& element)
{
    colour_for_good(element, plain_background);
    return HudResult::Keep;
}

GAME_ROUTINE(0x8010B560, HudResult, set_pause_item0_colour)(HudElement& element)
{
    // The element stays hidden and is tried again at each update until the cursor is on Resume.
    // After that it keeps its colour and no longer follows the cursor.
    if (!set_hidden(element, race_menu_cursor != PauseItem::Resume)) colour_for_good(element, pause_background_colour);
    return HudResult::Keep;
}

}
