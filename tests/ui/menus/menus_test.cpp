#include "ui/menus/user_interface.h"

#include "runtime/start.h"
#include "settings/settings.h"
#include "tests/gpu.h"
#include "tests/mods/mod_folder.h"
#include "tests/output_of.h"
#include "ui/dialogs/file_dialog.h"
#include "ui/elements/document.h"
#include "ui/layout/text/text.h"
#include "ui/layout/tree.h"
#include "ui/menus/errors.h"

#include <gmock/gmock.h>

#include <fstream>
#include <future>
#include <regex>
#include <set>
#include <thread>

namespace {

using namespace zarninput;
using namespace std::chrono_literals;
using testing::HasSubstr;

constexpr auto up = SDL_SCANCODE_UP, down = SDL_SCANCODE_DOWN, left = SDL_SCANCODE_LEFT, right = SDL_SCANCODE_RIGHT,
               accept = SDL_SCANCODE_RETURN, escape = SDL_SCANCODE_ESCAPE, remapped_escape = SDL_SCANCODE_CAPSLOCK;

// A player at the launcher, without a window.
template <class Test> class AtTheLauncher : public Test {
protected:
    ModFolder folder;
    Input input;
    std::unique_ptr<zarn::mods::ModContext> mods;
    std::optional<zarnui::UserInterface> interface;
    zarnui::MenuKeys::Time now;
    zarnui::Point window{1280, 720};
    bool frames_pass = true;
    Uint32 held_buttons = 0;  // of the mouse

    void SetUp() override
    {
        Test::SetUp();
        dravik::load_settings();
        start_program();
    }

    void start_program(const std::string& game_id = "game")
    {
        zarn::GameEntry game;
        game.game_id = game_id;
        game.display_name = "The Game";
        game.mod_game_id = "dravik";
        game.is_right_image = [](auto image) { return image.back() == '!'; };
        zarn::register_game(game);
        interface.reset();
        mods = ModFolder::start();
        interface.emplace(input, *mods, game);
        frame();
    }

    void frame()
    {
        interface->update(window, now);
        input.finish_events();
    }

    void happen(const SDL_Event& event)
    {
        if (const auto passed = input.handle_event(event)) interface->queue_event(*passed);
        if (frames_pass) frame();
    }

    void within_one_frame(const std::function<void()>& events)
    {
        frames_pass = false;
        events();
        frames_pass = true;
        frame();
    }

    void type(std::initializer_list<SDL_Scancode> codes)
    {
        for (const SDL_Scancode code : codes) {
            SDL_Event event{.key = {}};
            event.type = SDL_KEYDOWN;
            event.key.keysym.scancode = code;
            const bool is_escape = code == escape || code == remapped_escape;
            event.key.keysym.sym = is_escape ? SDLK_ESCAPE : code == accept ? SDLK_RETURN : SDL_SCANCODE_TO_KEYCODE(code);
            happen(event);
        }
    }

    void push(std::initializer_list<SDL_GameControllerButton> buttons, Uint32 type = SDL_CONTROLLERBUTTONDOWN)
    {
        for (const SDL_GameControllerButton button : buttons) {
            SDL_Event event{.cbutton = {}};
            event.type = type;
            event.cbutton.button = Uint8(button);
            happen(event);
        }
    }

    void tilt(SDL_GameControllerAxis axis, double way)
    {
        happen({.caxis = {SDL_CONTROLLERAXISMOTION, 0, 0, Uint8(axis), 0, 0, 0, Sint16(way * 32768), 0}});
    }

    void move(float x, float y) { happen({.motion = {SDL_MOUSEMOTION, 0, 0, 0, held_buttons, int(x), int(y), 0, 0}}); }

    void press(float x, float y, int clicks = 1)
    {
        held_buttons = SDL_BUTTON_LMASK;
        happen({.button = {SDL_MOUSEBUTTONDOWN, 0, 0, 0, SDL_BUTTON_LEFT, SDL_PRESSED, Uint8(clicks), 0, int(x), int(y)}});
    }

    void release(float x, float y, int clicks = 1)
    {
        held_buttons = 0;
        happen({.button = {SDL_MOUSEBUTTONUP, 0, 0, 0, SDL_BUTTON_LEFT, SDL_RELEASED, Uint8(clicks), 0, int(x), int(y)}});
    }

    void move_to(const std::string& text, float aside = 0)
    {
        const zarnui::Point place = place_of(text);
        move(place.x + aside, place.y);
    }

    void click(float x, float y)
    {
        press(x, y);
        release(x, y);
        move(x, y);
    }

    void click(const std::string& text, float to_the_right = 0)
    {
        const zarnui::Point place = place_of(text);
        click(place.x + to_the_right, place.y);
    }

    // Where the arrow keys would lead, too: see `ArrowsLeadToEveryControlAndTheWayTheyPoint`.
    void go_to(const std::string& text)
    {
        {
            const zarnui::ContextScope scope(shown_context());
            zarnui::Element::of(stop_beside(find(text)))->focus();
        }
        frame();
    }

    void choose(const std::string& text)
    {
        go_to(text);
        type({accept});
    }

    void set(const std::string& option, SDL_Scancode direction)
    {
        go_to(option);
        type({direction});
    }

    // Which waits to be applied.
    void change_resolution()
    {
        choose("Settings");
        choose("Graphics");
        set("Resolution", left);
    }

    std::string file(const char* name) const { return base::read_file(folder.data / name).value_or(""); }

    static std::string texts_below(const zarnui::Node& node)
    {
        if (!node.is_visible()) return "";
        const auto* const text = dynamic_cast<const zarnui::Text*>(node.content.get());
        std::string all = text ? text->source + "|" : "";
        for (const zarnui::Node* const child : node.children()) all += texts_below(*child);
        return all;
    }

    // The one that has the focus or the pointer.
    static zarnui::ContextId shown_context()
    {
        constexpr uint32_t first_context = 1 << 20;
        for (zarnui::ContextId context{first_context}; context.captures_mouse(); ++context.value) {
            const zarnui::ContextScope scope(context);
            const zarnui::Tree& tree = scope.tree();
            if ((tree.focused() || tree.hovered()) && !texts_below(*tree.root).empty()) return context;
        }
        return {};
    }

    static std::string screen()
    {
        const zarnui::ContextId context = shown_context();
        if (context.is_none()) return "";
        const zarnui::ContextScope scope(context);
        return texts_below(*scope.tree().root);
    }

    static const zarnui::Node* find(const std::string& text, const zarnui::Node& node)
    {
        const auto* const content = dynamic_cast<const zarnui::Text*>(node.content.get());
        if (!node.is_visible() || (content && content->source == text)) return node.is_visible() ? &node : nullptr;
        for (const zarnui::Node* const child : node.children())
            if (const zarnui::Node* const found = find(text, *child)) return found;
        return nullptr;
    }

    // Of the context that is open.
    static const zarnui::Node& find(const std::string& text)
    {
        const zarnui::Node* const found = find(text, *zarnui::ContextScope(zarnui::get_current_context()).tree().root);
        if (!found) throw std::runtime_error("Nothing says \"" + text + "\" on " + screen());
        return *found;
    }

    // The button that the text stands on, or the first control in its row.
    static const zarnui::Node* stop_beside(const zarnui::Node& text)
    {
        const std::vector<zarnui::Node*> stops = text.tree.tab_stops();
        for (const zarnui::Node* row = &text; row; row = row->parent())
            for (const zarnui::Node* const stop : stops)
                if (row->holds(stop)) return stop;
        return nullptr;
    }

    // Its first letter.
    static zarnui::Point place_of(const std::string& text)
    {
        const zarnui::ContextScope scope(shown_context());
        const zarnui::Node& node = find(text);
        return node.corner() + zarnui::Point{5, node.box.border_box.size.y / 2};
    }

    // What the focus and the pointer are on.
    static std::string chosen()
    {
        const zarnui::ContextScope scope(shown_context());
        const zarnui::Node *const focused = scope.tree().focused(), *pointed = scope.tree().hovered();
        while (pointed && !pointed->is_tab_stop()) pointed = pointed->parent();
        return (focused ? texts_below(*focused) : "") + (pointed && pointed != focused ? texts_below(*pointed) : "");
    }

    // Files are chosen and staged on threads of their own.
    void wait_for(const std::string& text)
    {
        for (int tries = 0; tries < 6000 && (frame(), screen().find(text) == std::string::npos); ++tries)
            std::this_thread::sleep_for(5ms);
        ASSERT_THAT(screen(), HasSubstr(text));
    }
};

using Menus = AtTheLauncher<testing::Test>;
using MenusOnGpu = AtTheLauncher<OnGpu>;

TEST_F(Menus, TheFocusComesBackAlsoWhenAllKeysFallIntoOneFrame)
{
    within_one_frame([&] { type({down, down, accept, escape, down, accept, escape}); });
    EXPECT_NE(file("controls.json"), "");
    EXPECT_FALSE(zarn::is_game_started());
    type({accept});
    EXPECT_THAT(screen(), HasSubstr("Rumble Strength"));
}

TEST_F(Menus, ThePlayerIsToldOnceThatNothingCanBeWritten)
{
    remove_all(base::data_folder);
    choose("Controls");
    type({escape});
    EXPECT_THAT(screen(), HasSubstr("The settings could not be saved.|No such file or directory"));
    choose("OK");
    choose("Settings");
    set("Rumble Strength", left);
    type({escape});
    EXPECT_THAT(screen(), HasSubstr("Play Demonstration"));
    EXPECT_EQ(dravik::rumble_strength, 24) << "the change holds all the same";

    start_program();
    change_resolution();
    remove_all(base::data_folder);
    type({SDL_SCANCODE_F});
    EXPECT_THAT(screen(), HasSubstr("could not be saved")) << "also of what is applied";
}

TEST_F(MenusOnGpu, ALostDeviceKeepsTheMenuAsItWas)
{
    const auto picture_on_new_device = [&] {
        list.reset();
        device = rhi::RenderDevice::create();
        OnGpu::SetUp();
        interface->presenter.create(*device);
        const auto target = device->createTexture({1280, 720, rhi::Format::B8G8R8A8_UNORM, rhi::RenderTarget});
        list->barrier(*target, rhi::TextureLayout::ColorWrite, rhi::Graphics);
        list->setFramebuffer({target.get()});
        list->clearColor({0, 0, 0, 1});
        frame();
        interface->presenter.draw(*list, {target.get()});
        const std::vector<uint32_t> texels = download<uint32_t>(*target);
        interface->presenter.destroy();
        return texels;
    };
    change_resolution();
    click(5, 5);  // a focus would pulse
    const std::vector<uint32_t> before = picture_on_new_device();
    EXPECT_GT(std::set(before.begin(), before.end()).size(), 100u);
    EXPECT_TRUE(picture_on_new_device() == before);
    type({down, escape});
    EXPECT_THAT(screen(), HasSubstr("Graphics options have unapplied changes."));
    type({accept});
}

TEST_F(Menus, GraphicsWaitUntilTheyAreAppliedOrDiscarded)
{
    using zarn::config::ConfigValue;
    auto& graphics = dravik::graphics_config();
    change_resolution();
    type({escape, accept});
    EXPECT_FALSE(graphics.has_unapplied_changes());
    EXPECT_EQ(graphics.get_option_value("res_option"), ConfigValue(2u)) << "the question's focus is on Discard";

    change_resolution();
    EXPECT_TRUE(interface->save_open_page());
    EXPECT_TRUE(graphics.has_unapplied_changes()) << "nor does the program's end apply them";
    set("Downsampling Quality", right);
    type({right, escape, escape});
    EXPECT_TRUE(graphics.has_unapplied_changes()) << "closing the question answers nothing";
    type({escape});
    choose("Apply");
    EXPECT_EQ(graphics.get_option_value("ds_option"), ConfigValue(4u));
    EXPECT_THAT(file("graphics.json"), HasSubstr("Original2x"));
}

TEST_F(Menus, AQuestionHearsTheFirstKeyAlsoAfterAClick)
{
    for (const char* const text : {"Settings", "Graphics", "Original 2x", "Sound"}) click(text);
    EXPECT_THAT(screen(), HasSubstr("unapplied changes"));
    type({left, accept});
    EXPECT_THAT(file("graphics.json"), HasSubstr("Original2x")) << "Apply is left of Discard";
}

TEST_F(Menus, OnlyOneThingLooksChosen)
{
    move_to("Settings");
    EXPECT_EQ(chosen(), "Play Demonstration|") << "the window has opened under the mouse";
    move_to("Settings", 2);
    EXPECT_EQ(chosen(), "Settings|") << "nobody has pressed a key yet";
    move_to("Mods");
    EXPECT_EQ(chosen(), "Mods|");
    type({up, up});
    EXPECT_EQ(chosen(), "Settings|");
    move_to("Mods", 1);
    EXPECT_EQ(chosen(), "Settings|") << "somebody has knocked against the table";
    SDL_Event resized{.window = {}};
    resized.type = SDL_WINDOWEVENT;
    resized.window.event = SDL_WINDOWEVENT_SIZE_CHANGED;
    happen(resized);
    move_to("Mods", 130);
    EXPECT_EQ(chosen(), "Settings|") << "the mouse stands still, only the window has another corner";

    click("Settings");
    click("Graphics");
    click("Original 2x");
    move_to("Sound");
    EXPECT_EQ(chosen(), "Sound|") << "not what was clicked before, too";
    click("Sound");
    EXPECT_EQ(chosen(), "Discard|");
    move_to("Apply");
    EXPECT_EQ(chosen(), "Apply|") << "Return accepts what looks chosen";
}

TEST_F(Menus, QuitIsChosenOnlyWhileTheMouseIsOnIt)
{
    const auto ask = [&] {
        interface->ask_before_quitting();
        frame();
    };
    ask();
    const auto [x, y] = place_of("Quit");
    type({escape});
    for (const float way : {9.f, 0.f}) move(x, y + way);
    ask();
    move(x + 2, y);
    EXPECT_EQ(chosen(), "Cancel|") << "the mouse lay there before the question came";
    for (const float way : {300.f, 0.f}) move(x, y + way);
    EXPECT_EQ(chosen(), "Quit|");
    move(x, y + 300);
    EXPECT_EQ(chosen(), "Cancel|");
    click(x, y + 300);
    EXPECT_EQ(chosen(), "Cancel|") << "beside it";
}

TEST_F(Menus, KeysGoOnWithWhatWasClicked)
{
    click("Settings");
    click("25%", -50);
    const double strength = dravik::rumble_strength;
    move_to("Rumble Pak");
    move(1200, 700);
    type({right, left});
    EXPECT_EQ(dravik::rumble_strength, strength - 1) << "the first key shows where the focus is";
}

TEST_F(Menus, WhatTheWheelBringsUnderTheMouseIsChosenAlone)
{
    click("Controls");
    const auto [x, y] = place_of("Left Shift");
    for (int clicks = 0; clicks < 2; ++clicks) click(x, y);
    EXPECT_EQ(chosen(), "Left Shift|");
    SDL_Event wheel{.wheel = {}};
    wheel.type = SDL_MOUSEWHEEL;
    wheel.wheel.preciseY = -2;
    wheel.wheel.mouseX = int(x);
    wheel.wheel.mouseY = int(y);
    happen(wheel);
    while (place_of("Left Shift").y > y - 60) frame();  // it glides there
    frame();
    EXPECT_THAT(chosen(), testing::Not(HasSubstr("Left Shift")));
}

TEST_F(Menus, EveryPageFitsIntoHalfAScreen)
{
    window = {960, 1080};
    choose("Settings");
    for (const char* const page : {"General", "Graphics", "Controls", "Sound", "Mods"}) {
        choose(page);
        const zarnui::ContextScope scope(shown_context());
        for (const zarnui::Node* const stop : scope.tree().tab_stops()) {
            const float left = stop->corner().x, width = stop->box.border_box.size.x;
            EXPECT_TRUE(left > 0 && left + width < window.x) << page << ": " << left << " to " << left + width;
        }
    }
}

TEST_F(Menus, AHeldDirectionRepeatsUntilItIsLetGo)
{
    choose("Settings");
    push({SDL_CONTROLLER_BUTTON_LEFTSHOULDER, SDL_CONTROLLER_BUTTON_LEFTSHOULDER});
    go_to("Main Volume");
    push({SDL_CONTROLLER_BUTTON_DPAD_LEFT});
    for (const auto& [wait, volume] : {std::pair(499ms, 99), {1ms, 98}, {49ms, 98}, {1ms, 97}}) {
        now += wait;
        frame();
        EXPECT_EQ(dravik::main_volume, volume);
    }
    push({SDL_CONTROLLER_BUTTON_DPAD_LEFT}, SDL_CONTROLLERBUTTONUP);
    now += 1s;
    push({SDL_CONTROLLER_BUTTON_BACK});
    EXPECT_THAT(file("sound.json"), HasSubstr("97"));
}

TEST_F(Menus, TheMouseSetsASlider)
{
    click("Settings");
    click("25%", -50);
    EXPECT_NEAR(dravik::rumble_strength, 95, 5) << "the number stands right of the slider";

    const auto [x, y] = place_of(std::to_string(int(dravik::rumble_strength)) + "%");
    press(x - 50, y);
    type({SDL_SCANCODE_LSHIFT});
    move(x - 90, y);
    EXPECT_LT(dravik::rumble_strength, 90) << "a key doesn't take it out of the hand";
}

TEST_F(Menus, AStickStepsOnceForEachPush)
{
    choose("Settings");
    go_to("Rumble Strength");
    for (const auto& [way, strength] :
         {std::pair(0.45, 25), {0.6, 26}, {0.9, 26}, {0.3, 26}, {0.6, 26}, {0.1, 26}, {-0.6, 25}, {-0.2, 25}, {-0.6, 24}}) {
        tilt(SDL_CONTROLLER_AXIS_LEFTX, way);
        EXPECT_EQ(dravik::rumble_strength, strength) << way;
    }
    within_one_frame([&] {
        for (const double way : {0., 0.9, 0.}) tilt(SDL_CONTROLLER_AXIS_LEFTX, way);
    });
    EXPECT_EQ(dravik::rumble_strength, 25) << "however short the push";

    const auto roll = [&](double x, double y) {
        within_one_frame([&] {
            tilt(SDL_CONTROLLER_AXIS_LEFTX, x);
            tilt(SDL_CONTROLLER_AXIS_LEFTY, y);
        });
    };
    std::string before = chosen();
    roll(0.6, 0.8);
    EXPECT_NE(chosen(), before);
    EXPECT_EQ(dravik::rumble_strength, 25) << "pushed down, if not quite straight";

    const double deadzone = dravik::joystick_deadzone;
    roll(0.9, 0.8);
    EXPECT_EQ(dravik::joystick_deadzone, deadzone) << "still the same push";
    roll(0.9, 0.3);
    EXPECT_EQ(dravik::joystick_deadzone, deadzone + 1) << "rolled to the right without being let go";
    before = chosen();
    roll(0.3, 0.9);
    EXPECT_NE(chosen(), before) << "and down again";
}

TEST_F(Menus, SticksAndTriggersActAsBound)
{
    choose("Settings");
    for (const SDL_GameControllerAxis axis : {SDL_CONTROLLER_AXIS_TRIGGERRIGHT, SDL_CONTROLLER_AXIS_LEFTX}) {
        input.change_controls([axis](Controls& controls) {
            controls.profiles[sp_controller_profile_index].bindings(GameInput::TAB_RIGHT_MENU)[1] = positive(axis);
        });
        const std::string page = screen();
        tilt(axis, 0.9);
        EXPECT_NE(screen(), page);
    }
}

TEST_F(Menus, ADoubleClickChoosesNothingOfWhatItsFirstHalfOpens)
{
    const auto [x, y] = place_of("Settings");
    for (const int clicks : {1, 2}) {
        press(x, y, clicks);
        release(x, y, clicks);
    }
    EXPECT_TRUE(dravik::save_ghosts_on);
    press(x, y, 3);
    release(x, y, 3);
    EXPECT_FALSE(dravik::save_ghosts_on) << "who goes on clicking means it";
}

TEST_F(Menus, AMouseAloneCancelsWhatWaitsForAKey)
{
    click("Controls");
    click("W");
    ASSERT_TRUE(input.is_scanning());
    click("Press a key");
    EXPECT_FALSE(input.is_scanning()) << "and that click doesn't start another";

    click("Assign Players");
    ASSERT_TRUE(input.is_capturing_input());
    click("Cancel");
    EXPECT_FALSE(input.is_capturing_input());
}

TEST_F(Menus, TheQuestionWhetherToQuitGetsTheKeysThatOthersWaitFor)
{
    choose("Controls");
    for (const char* const waiting : {"W", "Assign Players"}) {
        choose(waiting);
        ASSERT_TRUE(input.is_capturing_input());
        interface->ask_before_quitting();
        frame();
        type({escape});
        EXPECT_THAT(screen(), Not(HasSubstr("want to quit?"))) << waiting;
    }
}

TEST_F(Menus, AKeyIsBoundAndKept)
{
    choose("Controls");
    set("↑", down);
    EXPECT_EQ(chosen(), "↓|") << "in the same column";
    choose("Up");
    type({SDL_SCANCODE_P, escape});
    Input next_run;
    next_run.load();
    EXPECT_EQ(next_run.get_controls().profiles[sp_keyboard_profile_index].bindings(GameInput::Y_AXIS_POS)[0],
              key(SDL_SCANCODE_P));
}

TEST_F(Menus, BindingsAreClearedAndResetByTheRowOrAllAtOnce)
{
    choose("Controls");
    const std::string defaults = screen();
    // Without a key to accept, nothing could be chosen any more.
    for (const auto& [name, after] : {std::pair("Up", "|Up|–|–|"), {"Accept (Menu)", "|Accept (Menu)|Return|–|"}}) {
        choose(name);
        type({SDL_SCANCODE_P});
        EXPECT_THAT(screen(), HasSubstr("|" + std::string(name) + "|P|"));
        type({right, right, accept});
        EXPECT_THAT(screen(), HasSubstr(after));
    }
    choose("Reset to Defaults");
    EXPECT_EQ(screen(), defaults);
}

TEST_F(Menus, AStickThatBecomesABindingMovesNoFocus)
{
    click("Controls");
    click("Controller");
    click("–");
    tilt(SDL_CONTROLLER_AXIS_LEFTY, 0.6);
    ASSERT_FALSE(input.is_scanning());
    const std::string bound = chosen();
    tilt(SDL_CONTROLLER_AXIS_LEFTY, 0.9);
    for (const double way : {0.2, 0.6, 0.}) tilt(SDL_CONTROLLER_AXIS_LEFTX, way);
    EXPECT_EQ(chosen(), bound) << "it is still the same push";
    for (const double way : {0., 0.9}) tilt(SDL_CONTROLLER_AXIS_LEFTY, way);
    const std::string below = chosen();
    EXPECT_NE(below, bound);
    tilt(SDL_CONTROLLER_AXIS_LEFTY, 0);
    tilt(SDL_CONTROLLER_AXIS_LEFTX, 0.9);
    EXPECT_NE(chosen(), below) << "by now it only moves";
    tilt(SDL_CONTROLLER_AXIS_LEFTX, 0);
    click("–");
    tilt(SDL_CONTROLLER_AXIS_LEFTX, 0.9);
    EXPECT_EQ(chosen(), bound) << "however fast the push";
}

TEST_F(Menus, AStickThatIsLetGoWhileAKeyIsAwaitedStepsAgain)
{
    choose("Controls");
    tilt(SDL_CONTROLLER_AXIS_LEFTY, 0.6);
    choose("Up");
    tilt(SDL_CONTROLLER_AXIS_LEFTY, 0);
    type({SDL_SCANCODE_P});
    tilt(SDL_CONTROLLER_AXIS_LEFTY, 0.6);
    EXPECT_EQ(chosen(), "S|") << "below it";
}

TEST_F(Menus, KeysAreNamedAsTheyArePrinted)
{
    if (!getenv("OWN_DISPLAY")) GTEST_SKIP() << "the keyboard is somebody's";
    const struct {
        const char *layout, *names;
    } keyboards[] = {
        {"fr", "|Left|Q|←||Right|D|→||A|Space|–||B|Left Shift|–||Z|A|"},
        {"gr", "|Left|A|←||Right|D|→||A|Space|–||B|Left Shift|–||Z|Q|"},
    };
    choose("Controls");
    choose("E");  // and while a key is awaited
    for (const auto& [layout, names] : keyboards) {
        output_of("setxkbmap " + std::string(layout));
        ASSERT_EQ(SDL_Init(SDL_INIT_VIDEO), 0) << SDL_GetError();
        happen({SDL_KEYMAPCHANGED});
        EXPECT_THAT(screen(), HasSubstr(names)) << layout;
        SDL_Quit();
    }
}

TEST_F(Menus, AKeyboardAndOneControllerAreEnoughForTwo)
{
    input.change_controls([](Controls& controls) {
        controls.add_controller(0, {});
        controls.profiles.add_input_profile({"mine", "Mine", InputDevice::Controller, true});
    });
    choose("Controls");
    choose("Assign Players");
    type({SDL_SCANCODE_P});
    push({SDL_CONTROLLER_BUTTON_A});
    EXPECT_TRUE(input.get_controls().current_players().empty()) << "the press that joins doesn't confirm";
    push({SDL_CONTROLLER_BUTTON_A});
    ASSERT_EQ(input.get_controls().current_players().size(), 2u);

    choose("Player 2");
    set("Profile", right);
    choose("Up");
    push({SDL_CONTROLLER_BUTTON_Y});
    const Controls controls = input.get_controls();
    const InputProfile& second = controls.profiles[controls.get_player_profile_index(1, InputDevice::Controller)];
    EXPECT_EQ(second.name, "Mine");
    EXPECT_EQ(second.bindings(GameInput::Y_AXIS_POS)[0], button(SDL_CONTROLLER_BUTTON_Y));
    choose("Reset to Defaults");
    EXPECT_NE(input.get_controls().profiles[controls.profiles.find_input_profile("mine")], second);

    choose("Assign Players");
    type({accept, SDL_SCANCODE_P, accept});
    ASSERT_EQ(input.get_controls().current_players().size(), 1u);
    choose("Up");
    type({SDL_SCANCODE_O});
    EXPECT_THAT(screen(), HasSubstr("|Up|O|")) << "the page shows the one who is left";
}

TEST_F(Menus, NoKeyIsPromisedToAcceptWhileItWouldJoinThePlayers)
{
    input.change_controls([](Controls& controls) { controls.add_controller(0, {}); });
    choose("Controls");
    choose("Assign Players");
    EXPECT_THAT(screen(), Not(HasSubstr("|Accept|")));
    push({SDL_CONTROLLER_BUTTON_A});
    EXPECT_THAT(screen(), Not(HasSubstr("|Accept|"))) << "on the keyboard, which was used last";
    EXPECT_THAT(screen(), HasSubstr("|Cancel|"));
    type({SDL_SCANCODE_P});
    EXPECT_THAT(screen(), HasSubstr("|Accept|"));
    push({SDL_CONTROLLER_BUTTON_DPAD_LEFT, SDL_CONTROLLER_BUTTON_A});
    EXPECT_THAT(screen(), Not(HasSubstr("|Accept|"))) << "on the controller, which has begun anew";
}

TEST_F(Menus, OnlyTheRightCartridgeTakesThePlaceOfTheDemonstration)
{
    const auto image = [](char last) { return "\x80\x37\x12\x40" + std::string(0x100000 - 5, 0) + last; };
    const auto pick = [&](const std::string& content, const char* answer) {
        std::ofstream(folder.data / "image") << content;
        type({accept});
        wait_for(answer);
    };
    const auto desktop =
        std::exchange(zarnui::open_file_dialog, [](zarnui::FileChoice) { return std::vector{base::data_folder / "image"}; });
    const std::string id = folder.data.parent_path().filename().string();  // a game that nobody has had in this process
    start_program(id);
    go_to("Load ROM");
    create_directories(folder.data / (id + ".hash") / "in the way");
    const std::pair<std::string, const char*> refusals[] = {
        {"", "Failed to open ROM file."},
        {"a letter", "This is not a valid ROM file."},
        {image(0), "This ROM is not the correct game, or not its version for the USA."},
        {image('!'), "be stored in"},
    };
    for (const auto& [content, answer] : refusals) {
        testing::internal::CaptureStderr();
        pick(content, answer);
        EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr(answer)) << "in the log, too";
        type({accept});
        EXPECT_THAT(screen(), HasSubstr("Play Demonstration|Load ROM|Controls"));
    }
    remove_all(folder.data / (id + ".hash"));
    pick(image('!'), "Start Game|Controls");
    zarnui::open_file_dialog = desktop;

    type({down, accept, escape});
    EXPECT_NE(file("controls.json"), "") << "the focus is back on the first row, and Controls is the second";
}

// A game can't be stopped again, so it starts in a process of its own.
TEST_F(Menus, ARunningGameHasTheInputUntilAMenuOpens)
{
    const auto play = [&] {
        std::string story;
        const auto note = [&] { story += zarn::is_exit_requested() ? "exit " : input.game_input_blocked ? "menu " : "game "; };
        for (const SDL_Scancode code : {escape, accept, escape, escape}) {
            type({code});
            note();
        }
        for (const SDL_Scancode toggle : {escape, remapped_escape}) {
            within_one_frame([&] {
                type({toggle, down});
                input.poll_input();
                EXPECT_EQ(input.get_n64_input(0).y, 0) << "meant for the settings, though they are not drawn yet";
            });
            SDL_Event let_go{.key = {}};
            let_go.type = SDL_KEYUP;
            let_go.key.keysym.scancode = up;
            const bool lasts = toggle == escape;
            within_one_frame([&] {
                type({escape, up});
                if (!lasts) happen(let_go);
            });
            input.poll_input();
            EXPECT_EQ(input.get_n64_input(0).y, lasts ? 1 : 0) << "the settings have closed without it";
            happen(let_go);
        }
        SDL_Event held{.key = {}};
        held.type = SDL_KEYDOWN;
        held.key.repeat = 1;
        held.key.keysym.sym = SDLK_ESCAPE;
        interface->queue_event(held);
        EXPECT_FALSE(input.game_input_blocked) << "it has closed them, and opens nothing until it is pressed again";
        for (const SDL_Scancode answer : {down, left}) {
            interface->ask_before_quitting();
            frame();
            push({SDL_CONTROLLER_BUTTON_DPAD_LEFT, SDL_CONTROLLER_BUTTON_A});
            type({left, accept});
            EXPECT_TRUE(input.game_input_blocked) << "whoever races has not seen the question yet";
            now += 1s;
            type({answer, accept});
            note();
        }
        std::fputs(story.c_str(), stderr);
        std::filesystem::remove_all(folder.data.parent_path());
        std::_Exit(!zarn::is_game_started() || HasFailure());
    };
    EXPECT_EXIT(play(), testing::ExitedWithCode(0), "menu game menu game game exit");
}

class ModMenus : public Menus {
protected:
    void open_mods() { choose("Mods"); }
    void click_switch() { click("Enabled", -40); }

    Texts order() const
    {
        Texts ids;
        for (const auto& mod : mods->get_all_mod_details("dravik")) ids.push_back(mod.id());
        return ids;
    }

    base::Path download(const std::string& id, const std::string& members = "") const
    {
        ModFolder::write(folder.downloads, {{id + ".vxk", ModFolder::zipped({{"mod.json", manifest_of(id, members)}})}});
        return folder.downloads / (id + ".vxk");
    }

    std::ptrdiff_t installed_files() const { return std::distance(std::filesystem::directory_iterator(folder.mods), {}); }
};

TEST_F(ModMenus, AModBringsAlongWhatItNeeds)
{
    folder.add_mod("a", R"("enabled_by_default": false, "dependencies": ["b"])");
    folder.add_mod("b", R"("enabled_by_default": false)");
    start_program();
    open_mods();
    go_to("Mod a");
    choose("Disabled");
    go_to("Mod b");
    EXPECT_THAT(screen(), HasSubstr("Enabled|A currently enabled mod requires this mod"));
    click_switch();
    start_program();
    EXPECT_TRUE(mods->is_mod_enabled("a"));
    EXPECT_TRUE(mods->is_mod_auto_enabled("b") && !mods->is_mod_enabled("b"));
}

TEST_F(ModMenus, ArrowsLeadToEveryControlAndTheWayTheyPoint)
{
    using zarnui::Node;
    constexpr int most_values = 5;  // that Left and Right go through before they leave a choice
    for (const char* id : {"a", "b"})
        folder.add_mod(id, R"("config_schema": {"options": [{"id": "x", "name": "X", "description": "", "type": "Bool"}]})");
    start_program();
    input.change_controls([](Controls& controls) {
        for (int id = 0; id < 3; ++id) controls.add_controller(id, {"", id});
    });
    push({SDL_CONTROLLER_BUTTON_GUIDE});
    choose("Controls");
    for (const char* const card : {"Player 1", "Player 2", "Player 3"}) {
        go_to(card);
        type({right});
        EXPECT_EQ(chosen(), "Controller|Keyboard|") << "from " << card;
    }
    for (const char* const page : {"Controls", "General", "Graphics", "Sound", "Mods"}) {
        choose(page);
        const zarnui::ContextScope scope(shown_context());
        const zarnui::Tree& tree = scope.tree();
        std::set<const Node*> met;
        for (std::vector<Node*> waiting{tree.focused()}; !waiting.empty();) {
            Node* const start = waiting.back();
            waiting.pop_back();
            if (!met.insert(start).second) continue;
            for (const SDL_Scancode arrow : {left, right, up, down}) {
                zarnui::Element::of(start)->focus();
                for (int presses = 0; presses < most_values && tree.focused() == start; ++presses) type({arrow});
                Node* const end = tree.focused();
                waiting.push_back(end);
                const zarnui::Point way = end->corner() - start->corner();
                const float ahead = arrow == left ? -way.x : arrow == right ? way.x : arrow == up ? -way.y : way.y;
                EXPECT_TRUE(ahead > 0 || end == start)
                    << page << ": " << arrow << " leads from " << texts_below(*start) << " to " << texts_below(*end);
            }
        }
        for (const Node* const stop : tree.tab_stops())
            EXPECT_TRUE(met.contains(stop)) << page << ": no way to " << texts_below(*stop->parent());
        dravik::graphics_config().revert_temp_config();
    }
}

TEST_F(ModMenus, ADraggedModKeepsItsPlaceAndTheSelection)
{
    for (const char* id : {"a", "b", "c"}) folder.add_mod(id);
    start_program();
    open_mods();
    const auto drag = [&](const char* mod, float distance) {
        const auto [x, y] = place_of(mod);
        press(x, y);
        for (const float way : {distance / 3, distance}) move(x, y + way);
        release(x, y + distance);
        return order();
    };
    EXPECT_EQ(drag("Mod a", 30), Texts({"a", "b", "c"}));
    EXPECT_EQ(drag("Mod a", 440), Texts({"b", "c", "a"}));
    EXPECT_EQ(drag("Mod c", -80), Texts({"c", "b", "a"}));
    click_switch();
    start_program();
    EXPECT_EQ(order(), Texts({"c", "b", "a"}));
    EXPECT_FALSE(mods->is_mod_enabled("c"));
}

TEST_F(ModMenus, KeysMoveAModToo)
{
    for (const char* id : {"a", "b", "c"}) folder.add_mod(id);
    start_program();
    open_mods();
    go_to("Mod a");
    type({right, right, down, accept, accept, accept, up, accept, left, accept});
    EXPECT_EQ(order(), Texts({"b", "a", "c"}));
    EXPECT_FALSE(mods->is_mod_enabled("a")) << "it is still the selected one";
}

TEST_F(ModMenus, TheArrowsLeadToTheEndsOfLongTexts)
{
    std::string description;
    for (int line = 0; line < 100; ++line) description += "What the mod does. ";
    description += "The end.";
    folder.add_mod("a", R"("description": ")" + description + '"');
    const auto add_damaged = [&](char first, char last) {
        for (char name = first; name <= last; ++name) ModFolder::write(folder.mods, {{name + std::string(".vxk"), "no zip"}});
        start_program();
        open_mods();
    };
    add_damaged('b', 'd');
    type({down, down});
    EXPECT_EQ(chosen(), "Install Mods|") << "three lines need no scrolling";
    add_damaged('e', 'm');
    const auto read = [&](const std::string& text) {
        const auto lines_below = [&] {
            frame();
            const zarnui::ContextScope scope(shown_context());
            const zarnui::Node& paragraph = *find(text).parent();
            return paragraph.box.scroll_range().y - paragraph.scroll.y;
        };
        ASSERT_GT(lines_below(), 0);
        for (int presses = 0; presses < 20; ++presses) type({down});
        while (lines_below() > 0) std::this_thread::yield();  // it glides there
    };
    go_to("Mod a");
    type({right, up});
    read(description);
    set("Open Mods Folder", up);
    read(std::regex_replace(mods->get_problems(), std::regex("\n"), "<br/>"));
}

TEST_F(ModMenus, NamesAreReadWholeHoweverLong)
{
    window = {800, 600};
    const std::string authors = "Peggy Quigley, Catherine Longstocking, Jonathan Archer";
    const std::string name = "HD Textures: Tracks, Cars and Trackside Objects in Four Times the Resolution";
    folder.add_mod("a", R"("display_name": ")" + name + R"(", "authors": [")" + authors + R"("])");
    start_program();
    open_mods();
    const zarnui::ContextScope scope(shown_context());
    const zarnui::Node& line = find("Authors: " + authors);
    EXPECT_LE(line.letters.height(), line.style.line_height()) << "or the edge below cuts the ends of g and y";
    for (const zarnui::Node* const part : line.parent()->parent()->children())
        EXPECT_EQ(part->box.scroll_range().y, 0) << "it reaches into the next";
}

TEST_F(ModMenus, TellWhereTheModsAreWhenNothingCanShowThem)
{
    open_mods();
    const std::string path = getenv("PATH");
    setenv("PATH", folder.data.c_str(), true);
    choose("Open Mods Folder");
    wait_for("The mods are in " + (base::data_folder / "mods").string());
    setenv("PATH", path.c_str(), true);
}

TEST_F(ModMenus, AModMayBeGoneBeforeItsRow)
{
    folder.add_mod("a");
    start_program();
    open_mods();
    set("Open Mods Folder", left);
    remove_all(folder.mods / "a");
    within_one_frame([&] { type({accept, up}); });
    type({down});
    EXPECT_THAT(screen(), HasSubstr("You have no mods."));
}

TEST_F(ModMenus, OptionsOfAModAreEditedAndKept)
{
    using zarn::config::ConfigValue;
    folder.add_mod("a", R"("config_schema": {"options": [
        {"id": "lamps", "name": "Lamps", "description": "<b>", "type": "Bool", "default": false},
        {"id": "plate", "name": "Plate", "description": "", "type": "String", "default": "A"},
        {"id": "lamps", "name": "The same id", "type": "Number"},
        {"id": "nothing", "name": "No choices", "type": "Enum"}]})");
    input.change_controls([](Controls& controls) {
        controls.profiles[sp_keyboard_profile_index].bindings(GameInput::BACK_MENU)[0] = key(SDL_SCANCODE_Q);
    });
    start_program();
    open_mods();
    choose("Configure");
    choose("Lamps");
    EXPECT_THAT(screen(), HasSubstr("&lt;b&gt;"));
    set("Plate", SDL_SCANCODE_Q);
    SDL_Event typed{.text = {}};
    typed.type = SDL_TEXTINPUT;
    typed.text.text[0] = 'q';
    happen(typed);
    type({escape, accept});
    EXPECT_THAT(screen(), HasSubstr("Back|Mod a")) << "the focus has come back to Configure";

    start_program();
    EXPECT_EQ(mods->get_mod_config("a")->get_option_value("lamps"), ConfigValue(true));
    EXPECT_EQ(mods->get_mod_config("a")->get_option_value("plate"), ConfigValue("Aq")) << "a letter is no menu key there";
}

TEST_F(ModMenus, ADropInstallsAllOrNothing)
{
    ModFolder::write(folder.downloads, {{"notes.txt", "no mod"}});
    interface->drop_files({download("a"), folder.downloads / "notes.txt"});
    wait_for("Error Installing Mods|notes.txt is not a valid zip or mod.");
    EXPECT_EQ(installed_files(), 0);
    type({accept});
    EXPECT_THAT(screen(), HasSubstr("You have no mods. Go get some!"));

    download("a");
    const auto desktop = std::exchange(
        zarnui::open_file_dialog, [](zarnui::FileChoice) { return std::vector{base::data_folder / "../downloads/a.vxk"}; });
    choose("Install Mods");
    wait_for("Mod a");
    zarnui::open_file_dialog = desktop;
}

TEST_F(ModMenus, OverwritingAsksFirst)
{
    copy_file(download("a"), folder.mods / "a.vxk");
    start_program();
    const auto answer = [&](const char* members, const char* question, std::initializer_list<SDL_Scancode> keys) {
        const base::Path update = folder.downloads / "another_name.vxk";
        rename(download("a", members), update);
        interface->drop_files({update});
        wait_for(question);
        type(keys);
        EXPECT_EQ(installed_files(), 1);
        return to_string(mods->get_installed("a", {}).at(0).manifest.version);
    };
    EXPECT_EQ(answer(R"("version": "2.0.0")", "Overwrite Mods?|Mod a (1.2.3 -&gt; 2.0.0)", {accept}), "1.2.3");
    EXPECT_EQ(answer(R"("display_name": "New")", "Mod a (1.2.3) -&gt; New (1.2.3)", {escape}), "1.2.3");
    EXPECT_EQ(answer(R"("version": "3.0.0")", "3.0.0)", {left, accept}), "3.0.0");
    wait_for("|3.0.0|");

    ModFolder::write(folder.mods, {{"b.vxk/in_the_way", ""}});
    interface->drop_files({download("b")});
    wait_for("? (0.0.0) -&gt; Mod b (1.2.3)");
    type({left, accept});
    wait_for("Error Installing Mods|Unable to rename b.vxk.");
}

TEST_F(ModMenus, AQuestionStaysUntilItIsAnswered)
{
    static std::promise<void> choice, end;
    const auto desktop = std::exchange(zarnui::open_file_dialog, [](zarnui::FileChoice) {
        choice.get_future().wait();
        end.set_value_at_thread_exit();
        return std::vector<base::Path>{"no such file"};
    });
    copy_file(download("a"), folder.mods / "a.vxk");
    start_program(folder.data.parent_path().filename().string());  // a game that nobody has had in this process
    choose("Load ROM");
    interface->drop_files({download("a", R"("version": "2.0.0")")});
    wait_for("Overwrite Mods?");
    choice.set_value();
    end.get_future().wait();
    type({left, accept});
    EXPECT_EQ(to_string(mods->get_installed("a", {}).at(0).manifest.version), "2.0.0");
    wait_for("The ROM can't be used.|Failed to open ROM file.");
    zarnui::open_file_dialog = desktop;
}

TEST_F(ModMenus, ModsThatAreNotInTheListAreNamed)
{
    folder.add_mod("a");
    folder.add_mod("b", R"("id": "a")");
    start_program();
    open_mods();
    EXPECT_THAT(screen(), HasSubstr("b: Duplicate mod found (a)"));
}

TEST_F(ModMenus, ErrorsWithoutAMessageBoxComeOneAtATime)
{
    interface->ask_before_quitting();
    frame();
    for (const char* text : {"first\n", "second", "first"}) zarnui::queue_error("Error", text);
    type({left, right});
    EXPECT_THAT(screen(), HasSubstr("want to quit?"));
    for (const char* shown : {"Error|first|OK", "Error|second|OK", "Play Demonstration"}) {
        type({accept, down, up});
        EXPECT_THAT(screen(), HasSubstr(shown));
    }
}

TEST_F(ModMenus, AMessageComesBackAfterTheQuestionWhetherToQuit)
{
    zarnui::queue_error("Error", "unread");
    frame();
    for (int times = 0; times < 2; ++times) {
        interface->ask_before_quitting();
        frame();
        EXPECT_THAT(screen(), HasSubstr("want to quit?"));
    }
    type({escape});
    EXPECT_THAT(screen(), HasSubstr("Error|unread|OK"));
    type({accept});
    EXPECT_THAT(screen(), HasSubstr("Play Demonstration"));
}

TEST_F(ModMenus, ALongPathIsReadToItsEnd)
{
    const std::string path = "/home/player/" + std::string(200, 'x') + "/controller_pak_1.mpk";
    zarnui::queue_error("Failed to write to the save file.", path);
    frame();
    const zarnui::ContextScope scope(shown_context());
    const zarnui::Node& text = find(path);
    EXPECT_LE(text.box.extent.x, text.box.client_area().size.x);
    EXPECT_GT(text.box.border_box.size.y, 2 * text.style.line_height());
}

TEST_F(ModMenus, AGameModeIsChosenAndItsScreensTakeWhatTheyAskFor)
{
    const auto play = [&] {
        folder.add_mod("cup", R"("custom_gamemode": true)");
        folder.add_mod("off", R"("custom_gamemode": true, "enabled_by_default": false)");
        folder.add_mod("plain");
        ModFolder::write(folder.data, {{"mods.json", R"({"latest_game_mode": "cup"})"}});
        start_program();
        type({accept, down, accept});
        EXPECT_FALSE(zarn::is_game_started()) << "the focus begins on the latest mode, above Go back";
        type({accept, escape, accept});
        EXPECT_THAT(screen(), testing::StartsWith("Select Game Mode|The Game|Mod cup|Go back|"));
        EXPECT_FALSE(zarn::is_game_started());
        type({accept});
        EXPECT_TRUE(zarn::is_game_started());
        interface->drop_files({download("late")});
        frame();
        EXPECT_FALSE(input.game_input_blocked) << "a drop opens nothing any more";

        const zarnui::ContextId form = zarnui::create_context(), gauge = zarnui::create_context();
        int presses = 0;
        form.open();
        zarnui::add_button(form.get_root_element(), "Go", zarnui::ButtonStyle::Primary, [&] { ++presses; });
        gauge.set_captures_input(false);
        zarnui::ModInterface::current->show_context(gauge);
        const auto frame_while_form_is_held = [&] { std::thread([&] { frame(); }).join(); };
        frame_while_form_is_held();
        EXPECT_FALSE(input.game_input_blocked);
        zarnui::ModInterface::current->hide_context(gauge);
        for (const zarnui::ContextId context : {form, gauge}) zarnui::ModInterface::current->show_context(context);
        frame_while_form_is_held();
        EXPECT_TRUE(input.game_input_blocked);
        std::thread([&] {
            click(1000, 700);
            type({down, escape, escape});
        }).join();
        zarnui::try_close_current_context();
        type({accept, escape, accept, escape, accept});
        EXPECT_EQ(presses, 2) << "the settings lie over it in between";

        move(1000, 700);
        type({SDL_SCANCODE_W});
        move(1003, 700);
        EXPECT_TRUE(zarnui::ContextScope(gauge).tree().hovered()) << "whoever drives may point at it";
        press(1003, 700);
        gauge.set_captures_mouse(false);
        frame();
        EXPECT_FALSE(zarnui::ContextScope(gauge).tree().hovered()) << "and the button is let go elsewhere";

        std::filesystem::remove_all(folder.data.parent_path());
        std::_Exit(HasFailure());
    };
    EXPECT_EXIT(play(), testing::ExitedWithCode(0), "");
}

TEST_F(Menus, KeysFollowAModThatTurnsAPage)
{
    const auto play = [&] {
        type({accept});
        const zarnui::ContextId book = zarnui::create_context();
        zarnui::ModInterface::current->show_context(book);
        std::string pressed;
        const auto add_page = [&](const std::string& names) {
            zarnui::Element* const page = book.get_root_element()->create_child();
            for (const char name : names)
                zarnui::add_button(page, std::string(1, name), zarnui::ButtonStyle::Primary, [&, name] { pressed += name; });
            return page;
        };
        book.open();
        zarnui::Element* const pages[] = {add_page("ab"), add_page("cd"), add_page("ef")};
        const auto turn = [&](const std::function<void()>& change) {  // as a mod does it, between two frames
            zarnui::ContextScope scope(book);
            change();
        };
        pages[1]->hide();
        pages[2]->hide();
        zarnui::try_close_current_context();

        push({SDL_CONTROLLER_BUTTON_A});
        turn([&] { pages[0]->hide(), pages[1]->show(); });
        push({SDL_CONTROLLER_BUTTON_A, SDL_CONTROLLER_BUTTON_DPAD_DOWN, SDL_CONTROLLER_BUTTON_A});
        turn([&] { pages[1]->set_enabled(false), pages[2]->show(); });
        type({accept, down, accept});
        turn([&] { book.get_root_element()->clear_children(), add_page("gh"); });
        type({accept, down, accept});
        std::fputs(pressed.c_str(), stderr);
        std::filesystem::remove_all(folder.data.parent_path());
        std::_Exit(0);
    };
    EXPECT_EXIT(play(), testing::ExitedWithCode(0), "acdefgh");
}

}
