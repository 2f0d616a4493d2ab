#include "input/input.h"

#include "settings/settings.h"

#include <deque>
#include <thread>

#include <gmock/gmock.h>

using namespace zarninput;
using enum GameInput;
using enum InputDevice;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// One of SDL's virtual controllers, so that its events are those of a real one.
struct Pad {
    SDL_Joystick* joystick;
    Uint16 strength = 0;
    int refusals = -1;  // counts when it has no motor
};

class Playing : public testing::Test {
    std::deque<Pad> pads;

protected:
    Input input;
    std::vector<Uint32> seen;  // the kinds of events that the menus got

    Playing()
    {
        dravik::single_player_mode = false;
        dravik::background_input = true;
        dravik::joystick_deadzone = 5;
        dravik::rumble_strength = 100;
        SDL_Init(SDL_INIT_GAMECONTROLLER);
        SDL_FlushEvent(SDL_CONTROLLERDEVICEADDED);  // the engineer's own are left alone
        input.finish_events();
    }
    ~Playing() override { SDL_Quit(); }

    void handle(const SDL_Event& event)
    {
        const auto passed = input.handle_event(event);
        const bool is_of_joystick = passed && passed->type >= SDL_JOYAXISMOTION && passed->type < SDL_CONTROLLERAXISMOTION;
        if (passed && !is_of_joystick) seen.push_back(passed->type);
    }
    void pump()
    {
        SDL_PumpEvents();
        for (SDL_Event event; SDL_PeepEvents(&event, 1, SDL_GETEVENT, SDL_QUIT, SDL_DROPFILE) == 1;) handle(event);
        input.finish_events();
    }

    Pad& plug(Uint16 product = 1)
    {
        Pad& pad = pads.emplace_back();
        SDL_VirtualJoystickDesc description{};
        description.version = SDL_VIRTUAL_JOYSTICK_DESC_VERSION;
        description.type = SDL_JOYSTICK_TYPE_GAMECONTROLLER;
        description.naxes = SDL_CONTROLLER_AXIS_MAX;
        description.nbuttons = SDL_CONTROLLER_BUTTON_MAX;
        description.vendor_id = 7;
        description.product_id = product;
        description.userdata = &pad;
        description.Rumble = [](void* data, Uint16, Uint16 high) {
            Pad& pad = *static_cast<Pad*>(data);
            pad.strength = high;
            const bool refuses = pad.refusals >= 0;
            pad.refusals += refuses;
            SDL_version version;
            SDL_GetVersion(&version);
            const bool isOnSDL3 = version.patch >= 50;  // there, a virtual controller's answer is taken the other way round
            return refuses == isOnSDL3 ? 0 : -1;
        };
        pad.joystick = SDL_JoystickOpen(SDL_JoystickAttachVirtualEx(&description));
        pump();
        pump();  // SDL learns where its axes rest
        return pad;
    }
    void unplug(const Pad& pad)
    {
        for (int index = 0; index < SDL_NumJoysticks(); ++index)
            if (SDL_JoystickGetDeviceInstanceID(index) == SDL_JoystickInstanceID(pad.joystick))
                SDL_JoystickDetachVirtual(index);
        pump();
    }

    void hold(const Pad& pad, int button, bool is_down = true)
    {
        SDL_JoystickSetVirtualButton(pad.joystick, button, is_down);
        pump();
    }
    void tap(const Pad& pad, int button)
    {
        hold(pad, button);
        hold(pad, button, false);
    }
    void push(const Pad& pad, int axis, Sint16 value)
    {
        SDL_JoystickSetVirtualAxis(pad.joystick, axis, value);
        pump();
    }
    void send_key(Uint32 type, SDL_Scancode code, Uint16 modifiers = KMOD_NONE, bool repeats = false)
    {
        SDL_Event event{type};
        event.key.keysym = {code, 0, modifiers, 0};
        event.key.repeat = repeats;
        handle(event);
    }
    void tap(SDL_Scancode code)
    {
        send_key(SDL_KEYDOWN, code);
        send_key(SDL_KEYUP, code);
        pump();
    }

    PortState read(int player = 0)
    {
        input.poll_input();
        return input.get_n64_input(player);
    }
    std::vector<int> all_buttons()
    {
        input.poll_input();
        std::vector<int> buttons;
        for (int port = 0; input.has_player(port); ++port) buttons.push_back(input.get_n64_input(port).buttons);
        return buttons;
    }
    InputProfile profile_of(int player, InputDevice device)
    {
        const Controls controls = input.get_controls();
        return controls.profiles[controls.get_player_profile_index(player, device)];
    }
};

}

TEST_F(Playing, GivesEachDefaultButtonItsMask)
{
    const Pad& pad = plug();
    const int masks[SDL_CONTROLLER_BUTTON_MAX] = {0x8000, 0x2000, 0x4000, 0x0020, 0,      0,      0x1000, 0,
                                                  0x0008, 0x0004, 0x0010, 0x0800, 0x0400, 0x0200, 0x0100};
    for (int button = 0; button < SDL_CONTROLLER_BUTTON_MAX; ++button) {
        tap(pad, button);
        EXPECT_EQ(read().buttons, masks[button]) << "button " << button;
        EXPECT_EQ(input.is_game_input_pressed(0, REWIND), button == SDL_CONTROLLER_BUTTON_LEFTSTICK);
    }
    const struct {
        int axis;
        Sint16 value, rest;
        int mask;
    } pushes[] = {{2, -32768, 0, 0x0002}, {2, 16384, 0, 0x0001},      {2, 16383, 0, 0},          {3, -32768, 0, 0x0008},
                  {3, 32767, 0, 0x0004},  {4, 32767, -32768, 0x4000}, {5, 32767, -32768, 0x8000}};
    for (const auto& [axis, value, rest, mask] : pushes) {
        push(pad, axis, value);
        EXPECT_EQ(read().buttons, mask) << "axis " << axis << " at " << value;
        push(pad, axis, rest);
    }
}

TEST_F(Playing, AddsKeysToTheStickBehindItsDeadZone)
{
    const Pad &pad = plug(), &other = plug();
    const struct {
        Sint16 right, other_right, down;
        SDL_Scancode key;
        float x, y;
    } cases[] = {
        {16384, 8000, -32768, SDL_SCANCODE_Q, 0.45f / 0.95f, 1},
        {1600, 0, 1600, SDL_SCANCODE_Q, 0, 0},
        {1600, 0, 0, SDL_SCANCODE_A, -1, 0},
        {32767, 0, 0, SDL_SCANCODE_LEFT, 0, 0},
        {32767, 0, 0, SDL_SCANCODE_D, 1, 0},
        {0, 0, 0, SDL_SCANCODE_RIGHT, 1, 0},
        {0, 0, 0, SDL_SCANCODE_W, 0, 1},
        {0, 0, 0, SDL_SCANCODE_UP, 0, 1},
        {0, 0, 0, SDL_SCANCODE_S, 0, -1},
        {0, 0, 0, SDL_SCANCODE_DOWN, 0, -1},
    };
    for (const auto& row : cases) {
        push(pad, SDL_CONTROLLER_AXIS_LEFTX, row.right);
        push(other, SDL_CONTROLLER_AXIS_LEFTX, row.other_right);
        push(pad, SDL_CONTROLLER_AXIS_LEFTY, row.down);
        tap(row.key);
        const PortState state = read();
        EXPECT_NEAR(state.x, row.x, 1e-4) << "row " << &row - cases;
        EXPECT_NEAR(state.y, row.y, 1e-4) << "row " << &row - cases;
    }
}

TEST_F(Playing, KeepsFromTheGameWhatIsMeantForOthers)
{
    tap(SDL_SCANCODE_RETURN);
    EXPECT_EQ(read().buttons, 0x1000) << "however short the press";
    EXPECT_EQ(read().buttons, 0);

    seen.clear();
    send_key(SDL_KEYDOWN, SDL_SCANCODE_RETURN, KMOD_LALT);
    send_key(SDL_KEYDOWN, SDL_SCANCODE_RETURN, KMOD_NONE, true);
    EXPECT_EQ(read().buttons, 0);
    EXPECT_THAT(seen, IsEmpty());
}

TEST_F(Playing, APressBelongsToTheMenuOrTheGameUntilItIsLetGo)
{
    const Pad& pad = plug();
    send_key(SDL_KEYDOWN, SDL_SCANCODE_SPACE);
    input.game_input_blocked = true;
    seen.clear();
    send_key(SDL_KEYDOWN, SDL_SCANCODE_RETURN);
    send_key(SDL_KEYDOWN, SDL_SCANCODE_RETURN, KMOD_NONE, true);
    hold(pad, SDL_CONTROLLER_BUTTON_X);
    EXPECT_THAT(seen, ElementsAre(SDL_KEYDOWN, SDL_KEYDOWN, SDL_CONTROLLERBUTTONDOWN)) << "a menu gets the repeats";
    EXPECT_EQ(read().buttons, 0);

    input.game_input_blocked = false;
    EXPECT_EQ(read().buttons, 0x8000) << "the accelerator was held before the menu came";
    hold(pad, SDL_CONTROLLER_BUTTON_X, false);
    hold(pad, SDL_CONTROLLER_BUTTON_X);
    EXPECT_EQ(read().buttons, 0xC000);
}

TEST_F(Playing, ReadsNothingFromBindingsThatNoDeviceHas)
{
    tap(plug(), SDL_CONTROLLER_BUTTON_GUIDE);
    for (const InputField field : {key(-1), key(512), button(-1), button(21), positive(6), negative(6), positive(-1),
                                   InputField{InputType::ControllerAnalog, INT32_MIN}, InputField{InputType(2), 4}}) {
        input.change_controls([&](Controls& controls) { controls.profiles[sp_keyboard_profile_index].bindings(A) = {field}; });
        tap(SDL_SCANCODE_A);
        EXPECT_EQ(read().buttons, 0);
        EXPECT_EQ(field.to_string(), "UNKNOWN");
    }
}

TEST_F(Playing, MakesPlayersOfControllersInTheirOrder)
{
    const Pad &second = plug(2), &twin = plug(1), &first = plug(1);
    tap(first, SDL_CONTROLLER_BUTTON_GUIDE);
    hold(twin, SDL_CONTROLLER_BUTTON_A);
    hold(second, SDL_CONTROLLER_BUTTON_X);
    send_key(SDL_KEYDOWN, SDL_SCANCODE_Q);
    EXPECT_THAT(all_buttons(), ElementsAre(0x2000, 0x4000, 0x8000));
    EXPECT_TRUE(input.get_controls().is_player_input_ready(0));
    EXPECT_EQ(profile_of(2, Controller).key, profile_of(0, Controller).key + "_2");
    EXPECT_EQ(profile_of(1, Controller).name, "Controller");

    const Pad &fourth = plug(3), &fifth = plug(3);
    tap(first, SDL_CONTROLLER_BUTTON_GUIDE);
    EXPECT_EQ(all_buttons().size(), 3u);
    hold(fifth, SDL_CONTROLLER_BUTTON_A);
    hold(fourth, SDL_CONTROLLER_BUTTON_START);
    EXPECT_THAT(all_buttons(), ElementsAre(0x2000, 0x4000, 0x8000, 0x8000)) << "the last place is for who pressed first";

    unplug(twin);
    EXPECT_EQ(all_buttons()[2], 0);
    const Pad& other = plug(2);
    hold(plug(1), SDL_CONTROLLER_BUTTON_DPAD_UP);
    hold(other, SDL_CONTROLLER_BUTTON_Y);
    EXPECT_THAT(all_buttons(), ElementsAre(0x2000, 0x4000, 0x0800, 0x8000)) << "the same kind takes the place";

    dravik::single_player_mode = true;
    EXPECT_THAT(all_buttons(), ElementsAre(0xF820));
}

TEST_F(Playing, GivesANewKindTheBindingsOfTheSinglePlayer)
{
    dravik::single_player_mode = true;
    const Pad& pad = plug();
    tap(pad, SDL_CONTROLLER_BUTTON_A);
    EXPECT_EQ(input.get_controls().profiles.all().size(), 2u);
    input.change_controls([](Controls& controls) { controls.profiles[sp_controller_profile_index].clear_input_binding(A); });
    dravik::single_player_mode = false;
    pump();
    EXPECT_EQ(input.get_controls().profiles.all().size(), 3u);
    tap(pad, SDL_CONTROLLER_BUTTON_A);
    EXPECT_EQ(profile_of(0, Controller).name, "Controller");
    EXPECT_EQ(read().buttons, 0);
}

TEST_F(Playing, KeepsWhatWasSetUpBeforeTheFirstButton)
{
    const Pad &pad = plug(1), &other = plug(2);
    const auto push_left = [&](const Pad& pad, int player = 0) {
        push(pad, SDL_CONTROLLER_AXIS_LEFTX, -32768);
        const int buttons = read(player).buttons;
        push(pad, SDL_CONTROLLER_AXIS_LEFTX, 0);
        return buttons;
    };
    input.start_scanning({0, Z, 0, Controller});  // as a click on the page does
    push_left(pad);
    EXPECT_EQ(push_left(pad), 0x2000);
    EXPECT_EQ(push_left(other), 0x2000) << "all controllers are player 1's";
    input.start_scanning({0, Z, 0, Controller});
    push_left(other);
    tap(pad, SDL_CONTROLLER_BUTTON_GUIDE);
    EXPECT_EQ(push_left(pad), 0x2000);
    EXPECT_EQ(push_left(other, 1), 0x2000) << "chosen with this one, too";

    dravik::single_player_mode = true;
    EXPECT_EQ(profile_of(0, Controller).name, "Controller (SP)");
}

TEST_F(Playing, AssignsPlayersInTheOrderOfTheirPresses)
{
    const Pad &first = plug(1), &second = plug(2);
    input.change_controls(&Controls::start_player_assignment);
    seen.clear();
    tap(SDL_SCANCODE_LEFT);
    EXPECT_TRUE(input.is_capturing_input());
    hold(second, SDL_CONTROLLER_BUTTON_A);
    send_key(SDL_KEYDOWN, SDL_SCANCODE_SPACE);
    hold(first, SDL_CONTROLLER_BUTTON_X);
    EXPECT_THAT(seen, IsEmpty());
    hold(second, SDL_CONTROLLER_BUTTON_START);
    send_key(SDL_KEYDOWN, SDL_SCANCODE_Q);
    EXPECT_THAT(seen, ElementsAre(SDL_CONTROLLERBUTTONDOWN, SDL_KEYDOWN)) << "who has joined steers the dialog";

    input.change_controls(&Controls::confirm_player_assignment);
    hold(second, SDL_CONTROLLER_BUTTON_Y);
    send_key(SDL_KEYDOWN, SDL_SCANCODE_T);
    hold(first, SDL_CONTROLLER_BUTTON_B);
    EXPECT_THAT(all_buttons(), ElementsAre(0x1020, 0x2008, 0x2000)) << "the presses that joined don't count";
    EXPECT_EQ(profile_of(1, Keyboard).name, "Keyboard (Player 2)");

    input.change_controls(&Controls::start_player_assignment);
    tap(SDL_SCANCODE_SPACE);
    tap(SDL_SCANCODE_ESCAPE);
    EXPECT_FALSE(input.get_controls().is_assigning_players());
    EXPECT_EQ(all_buttons().size(), 3u);

    input.change_controls(&Controls::start_player_assignment);
    input.change_controls(&Controls::confirm_player_assignment);
    EXPECT_TRUE(input.get_controls().is_single_player_mode());

    input.change_controls(&Controls::start_player_assignment);
    tap(second, SDL_CONTROLLER_BUTTON_GUIDE);
    unplug(second);
    const Pad& back = plug(2);
    input.change_controls(&Controls::confirm_player_assignment);
    hold(back, SDL_CONTROLLER_BUTTON_X);
    EXPECT_THAT(all_buttons(), ElementsAre(0x2008 | 0x4000)) << "beside the keys, though it was gone for a moment";
}

TEST_F(Playing, KeepsTheKeysThatWereSetUpBetweenTwoAssignments)
{
    const Pad& pad = plug();
    const auto assign = [&](bool has_keyboard, bool has_pad) {
        input.change_controls(&Controls::start_player_assignment);
        if (has_pad) tap(pad, SDL_CONTROLLER_BUTTON_A);
        if (has_keyboard) tap(SDL_SCANCODE_SPACE);
        input.change_controls(&Controls::confirm_player_assignment);
    };
    input.change_controls([](Controls& controls) { controls.profiles.get_or_create_keyboard_mp_profile(0); });  // still empty
    for (const auto& [has_keyboard, has_pad, code] : {std::tuple(false, true, SDL_SCANCODE_1),
                                                      {true, false, SDL_SCANCODE_2},
                                                      {true, true, SDL_SCANCODE_3},
                                                      {true, false, SDL_SCANCODE_4}}) {
        assign(true, true);
        Controls next_day;
        next_day.profiles = input.get_controls().profiles;
        next_day.change_bindings(next_day.get_player_profile_index(0, Keyboard),
                                 [&](InputProfile& keys) { keys.bindings(A)[0] = key(code); });
        input.change_controls([&](Controls& controls) { controls.profiles = next_day.profiles; });
        assign(has_keyboard, has_pad);
        const Controls now = input.get_controls();
        const InputProfile& keys = now.profiles[now.get_keyboard_profile_for_menus()];
        EXPECT_TRUE(keys.is_bound(A, key(code)) && keys.is_bound(B, key(SDL_SCANCODE_LSHIFT))) << code;
    }
}

TEST_F(Playing, GivesSleepingControllersBackToTheirPlayers)
{
    const ControllerIdentity first{"1", 7, 1}, second{"2", 7, 1};
    input.change_controls([&](Controls& controls) {
        controls.profiles.last_assignment = {first, second};
        controls.add_controller(10, first);
        controls.add_controller(11, second);
        constexpr Uint32 minute = 60'000;
        const auto press = [&](SDL_JoystickID id, Uint32 time) {
            controls.assign_player_device({.cbutton = {SDL_CONTROLLERBUTTONDOWN, time, id, 0, 0, 0, 0}});
        };
        press(10, 1 * minute);
        press(11, 1 * minute);
        press(10, 3 * minute);
        for (const int id : {10, 11}) controls.remove_controller(id, 13 * minute);
        EXPECT_EQ(controls.add_controller(12, second), 1) << "though player 1's is of the same kind";
        press(12, 14 * minute);
        EXPECT_EQ(controls.add_controller(13, first), 0) << "though player 2 was the first to go on";

        press(13, 16 * minute);
        controls.remove_controller(13, 16 * minute);
        press(12, 17 * minute);
        EXPECT_EQ(controls.current_players()[0].controller, 12) << "a battery is empty, and player 2 had long stopped";
    });
}

TEST_F(Playing, GoesOnWithAControllerThatLayThere)
{
    const Pad &empty = plug(1), &spare = plug(2);
    tap(empty, SDL_CONTROLLER_BUTTON_A);
    unplug(empty);
    push(spare, SDL_CONTROLLER_AXIS_TRIGGERRIGHT, 32767);
    EXPECT_THAT(all_buttons(), ElementsAre(0x8000, 0));
    const Pad& charged = plug(1);
    push(charged, SDL_CONTROLLER_AXIS_TRIGGERRIGHT, 32767);
    unplug(spare);
    hold(charged, SDL_CONTROLLER_BUTTON_START);
    EXPECT_THAT(all_buttons(), ElementsAre(0, 0x9000)) << "who was racing beside him stays in his place";
    hold(plug(3), SDL_CONTROLLER_BUTTON_A);
    EXPECT_THAT(all_buttons(), ElementsAre(0x8000, 0x9000)) << "a new one does as well";
}

TEST_F(Playing, LeavesTheLeadToAControllerUntilTheKeyboardPlays)
{
    const Pad& pad = plug();
    tap(pad, SDL_CONTROLLER_BUTTON_A);
    const ControllerIdentity identity = input.get_controls().current_players().at(0).identity;
    for (const auto& [is_blocked, key, count] :
         {std::tuple(true, SDL_SCANCODE_SPACE, 1), {false, SDL_SCANCODE_F11, 1}, {false, SDL_SCANCODE_SPACE, 2}}) {
        input.change_controls(&Controls::start_player_assignment);
        input.change_controls(&Controls::confirm_player_assignment);
        input.change_controls([&](Controls& controls) { controls.profiles.last_assignment = {std::nullopt, identity}; });
        input.game_input_blocked = is_blocked;
        tap(key);
        tap(pad, SDL_CONTROLLER_BUTTON_A);
        EXPECT_EQ(std::ssize(input.get_controls().current_players()), count) << key;
    }
}

TEST_F(Playing, CapturesAKey)
{
    input.start_scanning({0, B, 1, Keyboard});
    input.game_input_blocked = true;
    send_key(SDL_KEYDOWN, SDL_SCANCODE_RETURN, KMOD_NONE, true);  // still held from the click
    send_key(SDL_KEYDOWN, SDL_SCANCODE_P);
    pump();
    send_key(SDL_KEYDOWN, SDL_SCANCODE_P, KMOD_NONE, true);
    EXPECT_THAT(seen, IsEmpty());
    input.start_scanning({0, TAB_LEFT_MENU, 0, Keyboard});
    tap(SDL_SCANCODE_LEFT);
    EXPECT_TRUE(input.is_scanning()) << "the arrows move the focus";
    tap(SDL_SCANCODE_ESCAPE);
    EXPECT_FALSE(input.is_scanning());
    EXPECT_THAT(profile_of(0, Keyboard).bindings(B), ElementsAre(key(SDL_SCANCODE_LSHIFT), key(SDL_SCANCODE_P)));

    input.start_scanning({0, B, 0, Keyboard});
    tap(plug(), SDL_CONTROLLER_BUTTON_BACK);
    EXPECT_FALSE(input.is_scanning());
}

TEST_F(Playing, CapturesFromThePlayersOwnController)
{
    const Pad &pad = plug(), &other = plug();
    input.start_scanning({0, Z, 0, Controller});
    tap(pad, SDL_CONTROLLER_BUTTON_LEFTSTICK);  // which also makes players of both
    EXPECT_EQ(read().buttons, 0);
    tap(pad, SDL_CONTROLLER_BUTTON_LEFTSTICK);
    EXPECT_EQ(read().buttons, 0x2000);

    input.start_scanning({1, ACCEPT_MENU, 0, Controller});
    tap(pad, SDL_CONTROLLER_BUTTON_X);
    tap(pad, SDL_CONTROLLER_BUTTON_BACK);
    tap(SDL_SCANCODE_P);
    tap(other, SDL_CONTROLLER_BUTTON_DPAD_UP);
    push(other, SDL_CONTROLLER_AXIS_RIGHTX, 32767);
    tap(other, SDL_CONTROLLER_BUTTON_Y);
    EXPECT_EQ(profile_of(1, Controller).bindings(ACCEPT_MENU)[0], button(SDL_CONTROLLER_BUTTON_Y));
    EXPECT_EQ(profile_of(0, Controller).bindings(ACCEPT_MENU)[0], button(SDL_CONTROLLER_BUTTON_A));

    input.start_scanning({1, L, 1, Controller});
    seen.clear();
    push(other, SDL_CONTROLLER_AXIS_LEFTY, -16384);
    EXPECT_TRUE(input.is_scanning());
    push(other, SDL_CONTROLLER_AXIS_LEFTY, -16385);
    EXPECT_THAT(seen, ElementsAre(axis_became_binding));
    input.start_scanning({1, L, 1, Controller});
    tap(other, SDL_CONTROLLER_BUTTON_BACK);
    EXPECT_FALSE(input.is_scanning());
    EXPECT_EQ(profile_of(1, Controller).bindings(L)[1], negative(SDL_CONTROLLER_AXIS_LEFTY));
}

TEST_F(Playing, RumblesLikeAMotor)
{
    Pad &first = plug(), &second = plug(), &without_motor = plug();
    without_motor.refusals = 0;
    const auto retraces_until = [&](const Pad& pad, int strength) {
        int count = 0;
        for (; pad.strength != strength && count < 100; ++count) {
            input.update_rumble();
            pump();
        }
        return count;
    };
    for (const int port : {-1, 0, 4}) input.set_rumble(port, true);
    EXPECT_EQ(retraces_until(second, 65535), 6) << "all controllers are player 1's";
    EXPECT_EQ(without_motor.refusals, 1);

    tap(first, SDL_CONTROLLER_BUTTON_A);
    EXPECT_EQ(second.strength, 0);
    input.set_rumble(0, false);
    EXPECT_EQ(retraces_until(first, 0), 27);
}

// For the thread sanitizer.
TEST_F(Playing, IsReadWhileControllersComeAndGo)
{
    const std::jthread game([&](std::stop_token stop) {
        while (!stop.stop_requested()) {
            all_buttons();
            input.update_rumble();
            std::this_thread::yield();
        }
    });
    for (Uint16 product = 1; product <= 20; ++product) {
        const Pad& pad = plug(product);
        tap(pad, SDL_CONTROLLER_BUTTON_A);
        unplug(pad);
    }
    EXPECT_EQ(input.get_controls().profiles.all().size(), 22u);
}
