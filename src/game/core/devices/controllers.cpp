#include "game/core/devices/controllers.h"

#include "game/core/clock.h"
#include "game/core/devices/scheduler.h"
#include "game/core/race_rules.h"
#include "game/core/upwards.h"
#include "os/devices.h"

#include <algorithm>

namespace game {

namespace {

struct Deflection {
    Small<s8> x, y;
};

}

extern Routine<void()> process_controller_ports;

const Live<u8> line_lock_exists{0x8011194C};
constexpr Global<MessageQueue> line_lock{0x801497D0};
constexpr Global<Message> line_lock_message{0x801527E4};
constexpr Global<Message[8]> answer_slots{0x80150F18};
const Live<GameMessage> answer{0x80150F58};

const Live<OSContStatus[port_count]> port_status{0x80149440};
const Live<u8> present_ports{0x80111950};
constexpr u8 not_initialised = 0x80;  // before the first look at the ports
constexpr u8 no_answer = 0x08;        // in an error byte
const Live<u8> reads_since_query{0x80111964};
constexpr Global<u32[19]> pad_buttons{0x8011FAD4};  // the console's, for each of the game's own

// The simulation thread reads the controllers more often than there are frames. It collects here, under the lock.
const Live<u8> controller_lock_exists{0x80111968};
constexpr Global<MessageQueue> controller_lock{0x801497A8};
constexpr Global<Message> controller_lock_message{0x80152730};
const Live<u32[port_count]> collected_buttons{0x80149B10};  // pressed since the last frame
const Live<u32[port_count]> buttons{0x80149B30};
const Live<Deflection[port_count]> sticks{0x80149B50};
const Live<Deflection[port_count]> stick_ranges{0x80149AF8};  // the largest deflections so far

// The input of the current frame.
const Live<Vec2[port_count]> frame_sticks{0x80156958};

const Live<u8> flags_are_set{0x80111954};
const Live<u8[port_count]> uses_menus{0x80149B64};
const Live<u8[port_count]> stick_acts_as_buttons{0x80149B74};
const Live<u32[port_count][32]> repeat_ticks{0x80149B90};  // when each held button was last repeated
constexpr Global<f32> repeat_seconds{0x80123F94};
const Live<u8> restart_idle_time{0x8011195C};
const Live<u8> blank_frames{0x80111960};  // so many more without input

constexpr u32 button_measures_stick = 0x40000;

constexpr s32 first_stick_range = 70, last_stick_range = 127;
constexpr s32 stick_button_range = 56;

static void set_flag(const Global<u8[port_count]>& flags, s32 port, u8 on)
{
    for (s32 i = 0; i < port_count; ++i)
        if (port == i || port == all_ports) flags[i] = on;
}

GAME_ROUTINE(0x800C9158, void, set_player_flag_a)(s32 port, u8 on) { set_flag(uses_menus, port, on); }
GAME_ROUTINE(0x800C84C0, void, set_player_flag_b)(s32 port, u8 on) { set_flag(stick_acts_as_buttons, port, on); }

static s32 get_flag(const Global<u8[port_count]>& flags, s32 port)
{
    return port == all_ports ? std::ranges::all_of(flags, [](u8 flag) { return flag != 0; }) : s8(flags[port]);
}

GAME_ROUTINE(0x800DDF28, s32, get_player_flag_a)(s32 port) { return get_flag(uses_menus, port); }
GAME_ROUTINE(0x800DDEA4, s32, get_player_flag_b)(s32 port) { return get_flag(stick_acts_as_buttons, port); }

MessageQueue& controller_line()
{
    create_lock_once(line_lock_exists, line_lock, address_of(line_lock_message));
    return line_lock;
}

GAME_ROUTINE(0x800E7710, void, init_controllers)()
{
    const auto answers = address_of(controller_answers);
    create_queue(controller_answers, answer_slots, 8);
    answer->type = MessageType::Controllers;
    osSetEventMesg(OSEvent::Controllers, answers, address_of(answer));

    const Lock lock(controller_line());
    osContInit(answers, address_of(present_ports), address_of(port_status));
    for (ControllerState& controller : controllers) controller.connected = 0;
}

bool slot_stayed_filled(s32 port)
{
    constexpr u8 is_filled = 0x01, was_emptied = 0x02;
    return (port_status[port].status & (is_filled | was_emptied)) == is_filled;
}

// Whether something was plugged in or out.
static void query_ports()
{
    osContStartQuery(address_of(controller_answers));
    while (receive(controller_answers).as<GameMessage>()->type != MessageType::Controllers) {}
    osContGetQuery(address_of(port_status));
    detect_pak_changes();
}

static u32 game_buttons(u32 pad)
{
    u32 result = 0;
    for (u32 i = 0; i < pad_buttons.size(); ++i)
        if (pad & pad_buttons[i]) result |= 1u << i;
    return result;
}

static u32 stick_buttons(const Deflection& stick)
{
    u32 result = 0;
    if (stick.x < -stick_button_range) result |= button_left;
    if (stick.x > stick_button_range) result |= button_right;
    if (stick.y < -stick_button_range) result |= button_down;
    if (stick.y > stick_button_range) result |= button_up;
    return result;
}

static Vec2 normalised_stick(s32 port)
{
    return {scale_and_clamp(sticks[port].x, 1, stick_ranges[port].x), scale_and_clamp(sticks[port].y, 1, stick_ranges[port].y)};
}

static void widen_range(Small<s8>& range, s32 deflection)
{
    if (std::abs(deflection) > range && range != last_stick_range) range += 1;
}

GAME_ROUTINE(0x800E73D8, bool, read_controllers)()
{
    const Local<OSContPad> pads(port_count);
    {
        const Lock lock(controller_line());
        try_receive(controller_answers);  // a late one
        reads_since_query += 1;
        if (reads_since_query == 30) {
            reads_since_query = 0;
            query_ports();
        }
        if (osContStartReadData(address_of(controller_answers)) != 0) return false;
        receive(controller_answers);
        osContGetReadData(pads);
    }
    for (s32 port = 0; port < port_count; ++port) {
        const OSContPad& pad = pads[port];
        ControllerState& controller = controllers[port];
        const bool connected = !((port_status[port].error | pad.error) & no_answer);
        controller.connected = connected;
        controller.buttons = connected ? game_buttons(pad.buttons) : 0;
        controller.stick_x = connected ? s32(pad.stick_x) : 0;
        controller.stick_y = connected ? s32(pad.stick_y) : 0;
        controller.left_pedal = controller.right_pedal = 0;
    }
    process_controller_ports();
    return true;
}

GAME_ROUTINE(0x800E7134, void, process_controller_ports)()
{
    if (!flags_are_set) sync_controller_records();
    const Lock lock(controller_lock);
    for (s32 port = 0; port < port_count; ++port) {
        const ControllerState& controller = controllers[port];
        Deflection &stick = sticks[port], &range = stick_ranges[port];
        stick.x = controller.stick_x;
        stick.y = controller.stick_y;
        u32 held = controller.buttons;
        if (stick_acts_as_buttons[port]) held |= stick_buttons(stick);

        if (!controller.connected || held & button_measures_stick) range.x = range.y = first_stick_range;
        widen_range(range.x, stick.x);
        widen_range(range.y, stick.y);

        tick_pressed[port] = held & ~buttons[port];
        collected_buttons[port] |= tick_pressed[port];
        tick_held[port] = buttons[port] = held;
        tick_sticks[port] = normalised_stick(port);
    }
}

GAME_ROUTINE(0x800E7038, void, sync_controller_records)()
{
    if (!flags_are_set) {
        set_player_flag_a(all_ports, 1);
        set_player_flag_b(all_ports, 1);
    }
    flags_are_set = 1;
    for (Deflection& range : stick_ranges) range.x = range.y = first_stick_range;
    create_lock_once(controller_lock_exists, controller_lock, address_of(controller_lock_message));
    while (present_ports == not_initialised) yield_hook();
    update_controller_records();
}

static u32 repeat_buttons(u32 pressed, u32 held, u32 (&last_ticks)[32])
{
    const u32 interval = u32(truncate(ticks_per_second * repeat_seconds));
    u32 repeated = 0;
    for (s32 button = 1; button < 32; ++button) {
        u32& last = last_ticks[button];
        if (!(held >> button & 1)) {
            last = 0;
        } else if (pressed >> button & 1 || last == 0 || retrace_count - last > interval) {
            last = retrace_count;
            repeated |= 1u << button;
        }
    }
    return repeated;
}

static Input frame_input(s32 port)
{
    const u32 pressed = collected_buttons[port], held = buttons[port] | pressed;  // a tap may be over before the frame begins
    return {
        .pressed = pressed,
        .held = held,
        .repeated = repeat_buttons(pressed, held, repeat_ticks[port]),
        .stick = normalised_stick(port),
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
        const Input input = blank ? Input{} : frame_input(port);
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

GAME_ROUTINE(0x800B6024, void, clear_controller_state)()
{
    const Lock lock(controller_lock);
    for (s32 port = 0; port < port_count; ++port) {
        collected_buttons[port] = frame_pressed[port] = frame_held[port] = frame_repeated[port] = 0;
        frame_sticks[port] = {0, 0};
    }
    menu_input_pressed = menu_input_held = menu_input_repeat = 0;
}

GAME_ROUTINE(0x800B6138, void, reset_player_inputs)()
{
    clear_controller_state();
    for (s32 i = 0; i < player_count; ++i) player_inputs[i].input = {};
}

GAME_ROUTINE(0x800C9590, f32, scale_and_clamp, a0, f12, f14)(s32 value, f32 limit, f32 divisor)
{
    return std::clamp(f32(value) * limit / divisor, -limit, limit);
}

GAME_ROUTINE(0x800FD7E8, void, bind_player_controller)(s32 player, s32 always)
{
    PlayerInputRecord& record = player_inputs[player];
    if (!always && (record.port != no_port || !(frame_pressed[player] & button_start))) return;
    record.port = player;
    record.input = {frame_pressed[player], frame_held[player], frame_repeated[player], frame_sticks[player]};
    set_player_flag_a(player, 1);
}

}
