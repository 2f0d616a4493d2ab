#include "game/menus/screen_position.h"

#include "game/menus/backdrop.h"
#include "game/menus/pause_box.h"
#include "game/saves/paks.h"
#include "game/scene/nodes.h"
#include "game/text/font.h"
#include "game/text/panels.h"
#include "game/text/text_bank.h"

namespace game {

namespace {

struct OverlayItem {
    GAP(0x00, 0x04)
    s32 node;
    GAP(0x08, 0x40)
};

}

constexpr Global<OverlayItem[12]> items{0x8011A994};
constexpr Global<s32> items_exist{0x8011AC94};
constexpr Global<u8> is_open{0x8011AD30}, step{0x8011AD38};
constexpr Global<ElementGroup> elements{0x8011AD34};
constexpr Global<Ptr<TextPanel>> title_panel{0x8011AD68};
constexpr Global<u8> controller_missing{0x8011AD6C};
constexpr Text numbered_title_format{0x80122614};
constexpr s32 title_font = 13, title_text = 53, missing_controller_text = 233;

GAME_ROUTINE(0x800B574C, void, show_overlay_title_box)()
{
    select_font_locked(title_font);
    const Local<u8> numbered(128);
    if (controller_missing)
        format_text(numbered, numbered_title_format, race_menu_player + 1, text_bank_strings[missing_controller_text]);
    const s32 half = measure_text_width(controller_missing ? Text(numbered) : text_bank_strings[title_text], whole_text) / 2;
    const s32 bottom = get_line_height() + 14;
    if (title_panel) update_hud_element_group(title_panel, 152 - half, 6, 168 + half, bottom);
    else title_panel = open_text_panel(152 - half, 6, 168 + half, bottom, 176, nullptr, 0, 0);
}

GAME_ROUTINE(0x800B5688, void, close_menu_overlay)()
{
    if (!is_open) return;
    write_dirty_pak_notes(1);
    for (OverlayItem& item : items)
        if (item.node != -1) node_free(Node{s16(std::exchange(item.node, -1))});
    items_exist = 0;
    close_text_panels(0);
    title_panel = nullptr;
    close_group(elements);
    close_message_boxes();
    step = is_open = 0;
}

}
