#include "game/core/controllers.h"

#include "game/core/frame.h"
#include "os/messages.h"

#include <algorithm>

namespace game {

namespace {

struct Deflection {
    Small<s8> x, y;
};

}

constexpr s32 port_count = 4;

// The simulation thread reads the controllers more often than there are frames. It collects here, under the lock.
constexpr Global<MessageQueue> controller_lock{0x801497A8};
constexpr Global<u32[port_count]> collected_buttons{0x80149B10};  // pressed since the last frame
constexpr Global<u32[port_count]> buttons{0x80149B30};
constexpr Global<Deflection[port_count]> sticks{0x80149B50};
constexpr Global<Deflection[port_count]> stick_ranges{0x80149AF8};  // the largest deflections so far

// The input of the current frame.
constexpr Global<u32[port_count]> frame_pressed{0x80156998};
constexpr Global<u32[port_count]> frame_held{0x80156978};
constexpr Global<u32[port_count]> frame_repeated{0x80143A00};
constexpr Global<Vec2[port_count]> frame_sticks{0x80156958};

constexpr Global<u8[port_count]> uses_menus{0x80149B64};
constexpr Global<u32[port_count][32]> repeat_ticks{0x80149B90};  // when each held button was last repeated
constexpr Global<f32> repeat_seconds{0x80123F94};
constexpr Global<u8> restart_idle_time{0x8011195C};
constexpr Global<u8> blank_frames{0x80111960};  // so many more without input

static u32 repeat_buttons(u32 held, u32 (&last_ticks)[32])
{
    const u32 interval = u32(truncate(ticks_per_second * repeat_seconds));
    u32 repeated = 0;
    for (s32 button = 1; button < 32; ++button) {
        u32& last = last_ticks[button];
        if (!(held >> button & 1)) {
            last = 0;
        } else if (last == 0 || retrace_count - last > interval) {
            last = retrace_count;
            repeated |= 1u << button;
        }
    }
    return repeated;
}

static Input read_controller(s32 port)
{
    return {
        .pressed = collected_buttons[port],
        .held = buttons[port],
        .repeated = repeat_buttons(buttons[port], repeat_ticks[port]),
        .stick = {scale_and_clamp(sticks[port].x, 1, stick_ranges[port].x),
                  scale_and_clamp(sticks[port].y, 1, stick_ranges[port].y)},
    };
}

GAME_ROUTINE(0x800C95DC, void, update_controller_records)()
{
    const Lock lock(controller_lock);
    if (restart_idle_time) last_input_tick = retrace_count;
    restart_idle_time = 0;
    menu_input_pressed = menu_input_held = menu_input_repeat = 0;

    const bool blank = blank_frames > 0;
    if (blank) --blank_frames;
    for (s32 port = 0; port < port_count; ++port) {
        const Input input = blank ? Input{} : read_controller(port);
        collected_buttons[port] = 0;
        frame_pressed[port] = input.pressed;
        frame_held[port] = input.held;
        frame_repeated[port] = input.repeated;
        frame_sticks[port] = input.stick;

        if (input.held) last_input_tick = retrace_count;
        if (!uses_menus[port]) continue;
        menu_input_pressed |= input.pressed;
        menu_input_held |= input.held;
        menu_input_repeat |= input.repeated;
    }
}

GAME_ROUTINE(0x800C997C, void, update_player_inputs)()
{
    update_controller_records();
    for (s32 i = 0; i < port_count; ++i) {
        PlayerInputRecord& player = player_inputs[i];
        const s32 port = player.port;
        const bool plays = port != no_port && i < player_count;
        player.input = plays ? Input{frame_pressed[port], frame_held[port], frame_repeated[port], frame_sticks[port]} : Input{};
    }
}

GAME_ROUTINE(0x800C9590, f32, scale_and_clamp, a0, f12, f14)(s32 value, f32 limit, f32 divisor)
{
    return std::clamp(f32(value) * limit / divisor, -limit, limit);
}

}
