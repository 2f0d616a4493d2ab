/*
 * Opens a message about a pak and holds the calling thread until it is over. Opening picks one of
 * the port's two places, saves the controller flags and gives the menus to whoever may answer. The
 * loop then draws the message once a pass through draw_text_panel, which restores those flags.
 * Around the wait, a background element is added and the fog of each view is replaced, then both
 * are undone.
 */
#include "game/menus/pak_messages.h"

#include "game/core/clock.h"
#include "game/core/frame.h"
#include "game/core/race_rules.h"
#include "game/menus/message_panels.h"
#include "game/saves/paks/pak_scan.h"
#include "game/scene/viewports.h"

namespace game {

namespace {

struct Fog {
    u16 near, far;
    u8 red, green, blue, alpha;
};

}

const Live<u8> messages_are_ready{0x80116DB8};
constexpr f32 timed_seconds = 3;

static bool holds_message(const PanelMessage& message) { return message.kind != PakReport::None; }

// With both places taken, the newest message takes that of the one before it.
GAME_ROUTINE(0x800DDFAC, void, open_panel_message)(s32 port, PakReport kind, s16 left, s16 top, s16 width, s16 height)
{
    if (kind == PakReport::Damaged) pak_message_seen = 1;
    // The first opening empties every place. answered must be set as well, since draw_text_panel
    // takes a message without a kind but unanswered for an open one.
    if (!std::exchange<u8>(messages_are_ready, 1))
        for (auto& panel : panel_messages)
            for (PanelMessage& message : panel) message.kind = PakReport::None, message.answered = 1;

    // The test gives the index: the lower place if it is free, otherwise the upper.
    PanelMessage& message = panel_messages[port][holds_message(panel_messages[port][0])];
    const bool anybody_answers = kind == PakReport::NoController || kind == PakReport::NoPak;
    for (s32 i = 0; i < port_count; ++i) {
        // If a message is being replaced, the current flags are those it set itself. The ones
        // saved before it are kept, so that the answer brings back the state from before both.
        if (!holds_message(message)) {
            message.used_menus[i] = get_player_flag_a(i);
            message.stick_acted_as_buttons[i] = get_player_flag_b(i);
        }
        set_player_flag_a(i, anybody_answers || i == port);
        set_player_flag_b(i, anybody_answers || i == port);
    }
    message.answered = message.second_answer = 0;
    // The first choice is chosen to begin with.
    message.answer = 1;
    message._0c = 0;
    message.kind = kind;
    message.deadline = retrace_count + u32(truncate(timed_seconds * ticks_per_second));
    if (kind != PakReport::NoController) message.player = port;
    message.has_rumble_pak = pak_ports[port].has_rumble_pak;
    message.left = left, message.top = top, message.width = width, message.height = height;
}

// A message whose place a newer one has taken is over with that one.
static void wait_for_answer(s32 port, PakReport kind, Ptr<u8> answer, Ptr<u8> second_answer, Ptr<MessageCheck> check)
{
    // Relies on the repair kinds standing together in the enum, from Damaged to NotRepaired. The
    // pak's notes are not scanned during these.
    const bool is_about_repair = kind >= PakReport::Damaged && kind <= PakReport::NotRepaired;
    const Local<u8> finished;
    while (!*finished && holds_message(panel_messages[port][0])) {
        // The frame thread waits for its next frame; any other thread yields instead.
        if (osGetThreadId(nullptr) == frame_thread_id) wait_next_frame();
        else yield_hook();
        if (!is_about_repair) pak_scan_game_notes(0, 0);
        draw_text_panel(port, answer, second_answer, finished, check);
    }
}

// The colour of the fog is what stands behind the message.
GAME_ROUTINE(0x800DE20C, void, pak_message_loop)
(s32 port, PakReport kind, s32, u32, Ptr<u8> answer, Ptr<u8> second_answer, Ptr<MessageCheck> check)
{
    const ElementGroup background = start_hud_element_group(0, 0, address_of(message_background), 1);
    open_panel_message(port, kind, 10, 10, 300, 180);
    // More views than there are viewports would run past the saved fogs.
    const s32 views = std::min<s32>(view_count, viewports.size());
    Fog fogs[viewports.size()]{};
    for (s32 view = 0; view < views; ++view) {
        auto& [near, far, red, green, blue, alpha] = fogs[view];
        // The old values must be read before they are overwritten, as they are put back after the
        // wait.
        get_viewport_params(near, far, red, green, blue, alpha, view);
        set_viewport_params(1000, 999, 0, 0, 0, 255, view);
    }
    wait_for_answer(port, kind, answer, second_answer, check);
    unlink_hud_elements(background);
    for (s32 view = 0; view < views; ++view) {
        const auto& [near, far, red, green, blue, alpha] = fogs[view];
        set_viewport_params(near, far, red, green, blue, alpha, view);
    }
}

}
