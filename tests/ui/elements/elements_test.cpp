#include "ui/elements/base_style_sheet.h"
#include "ui/elements/document.h"
#include "ui/elements/event_listeners.h"
#include "ui/elements/game_option.h"
#include "ui/elements/presenter.h"
#include "ui/layout/assets.h"
#include "ui/layout/text/text.h"
#include "ui/layout/tree.h"

#include <SDL.h>
#include <gtest/gtest.h>

#include <future>
#include <random>

using namespace zarnui;

namespace {

struct Probe : Element {
    std::function<void(const Event&)> handler = [](const Event&) {};

    Probe(ResourceId id, Element* parent, uint32_t mask = ~0u) : Element(id, parent, mask) {}
    void process_event(const Event& event) override { handler(event); }
    using Element::node;
};

struct Elements : testing::Test {
    Presenter presenter{"InterVariable.ttf"};
    const ContextId context = create_context();
    Document* const root = context.get_root_element();

    Elements() { context.open(); }
    ~Elements() override
    {
        try_close_current_context();
        destroy_all_contexts();
    }

    void frame() { presenter.update({&context, 1}, {1920, 1080}); }
    void press(SDL_Keycode key) { presenter.send(context, KeyPressed{key}); }
    void click(Point position)
    {
        for (const bool pressed : {true, false}) presenter.send(context, PointerButton{position, 0, pressed});
    }
    Element* container(Element* parent, NavigationType type)
    {
        Element* const element = parent->create_child();
        element->set_as_navigation_container(type);
        element->set_display(type == NavigationType::Horizontal || type == NavigationType::HorizontalGrid ? Display::Flex
                                                                                                          : Display::Block);
        return element;
    }
    Probe* stop(Element* parent, const char* name)
    {
        Probe* const element = parent->create_child<Probe>();
        element->set_id(name);
        element->set_width(50);
        element->set_height(50);
        element->set_margin(1);
        element->enable_focus();
        return element;
    }

    // Where the focus is after each of the keys ^ > v <.
    std::string walk(Element* start, std::string_view keys)
    {
        frame();
        start->focus();
        std::string way;
        for (const char key : keys) {
            press(key == '^' ? SDLK_UP : key == '>' ? SDLK_RIGHT : key == 'v' ? SDLK_DOWN : SDLK_LEFT);
            way += ContextScope(context).get_focused_resource()->get_id();
        }
        return way;
    }
};

}

TEST(SlotTable, HandlesFindTheirValueAndNoLaterOne)
{
    SlotTable<int> table;
    std::mt19937 random(1);
    std::vector<std::pair<uint32_t, int>> live;
    std::vector<uint32_t> dead;
    for (int step = 0; step < 300000; ++step) {  // which uses up the versions of the first slots
        if (live.size() < 1 + random() % 8) {
            live.emplace_back(table.insert(step), step);
            continue;
        }
        std::swap(live[random() % live.size()], live.back());
        const auto [handle, value] = live.back();
        live.pop_back();
        ASSERT_TRUE(table.find(handle) && table.pop(handle) == value);
        dead.push_back(handle);
        ASSERT_FALSE(table.find(dead[random() % dead.size()]));
    }
    std::ranges::sort(dead);
    EXPECT_EQ(std::ranges::adjacent_find(dead), dead.end());
    EXPECT_EQ(table.handles().size(), live.size());
}

TEST_F(Elements, HandlesAreThoseThatModsExpect)
{
    EXPECT_EQ(context.value, 1048576u);
    EXPECT_EQ(root->resource_id.value, 1048576u);
    EXPECT_EQ(root->create_child<Label>("")->get_id(), "Label-" + std::to_string(0x40100001));
    EXPECT_FALSE(ContextId{12345}.captures_input());
}

TEST(Style, NumbersOutOfRangeAndHiding)
{
    Style style;
    const auto keyword = [&](Property property) { return *style.properties().find<Keyword>(property); };
    style.set_flex_direction(FlexDirection::Column);
    style.set_flex_direction(FlexDirection(4));
    EXPECT_EQ(keyword(Property::FlexDirection), 1);
    style.set_overflow(Overflow(4));
    EXPECT_EQ(keyword(Property::OverflowY), 0);
    style.set_width(3, Unit::Auto);
    EXPECT_EQ(*style.properties().find<Length>(Property::Width), (Length{3, Unit::None}));
    style.set_color(ThemeColor::Player8, 0x180);
    EXPECT_EQ(*style.properties().find<Color>(Property::Color), (Color{255, 186, 118, 0x80}));

    style.set_display(Display::Flex);
    style.hide(), style.hide(), style.show();
    EXPECT_EQ(style.get_display(), Display::Flex);
    style.translate(1, 2), style.rotate(45), style.translate(3, 4, Unit::Px);
    EXPECT_EQ(*style.properties().find<Transform>(Property::Transform),
              (Transform{{TransformStep::Translate, {3, 4}, Unit::Px}, {TransformStep::Rotate, {45, 0}}}));
}

TEST(Theme, NamesPulseAndSheet)
{
    using namespace std::chrono_literals;
    EXPECT_EQ(get_theme_color_name(ThemeColor(70)), "AA30");
    EXPECT_EQ(get_theme_color(ThemeColor::WhiteA30), (Color{255, 255, 255, 77}));
    EXPECT_EQ(lerp_color({}, {255, 255, 255, 255}, 0.5f), (Color{127, 127, 127, 127}));
    EXPECT_EQ(pulse_color(750, 375ms), get_theme_color(ThemeColor::Secondary));
    EXPECT_EQ(pulse_color(750, 750ms), get_theme_color(ThemeColor::SecondaryL));

    const StyleSheet sheet = load_base_style_sheet(get_asset_path("zarn.rcss"));
    EXPECT_EQ(*sheet.match({"body"}).find<Length>(Property::LineHeight), (Length{20, Unit::Dp}));
    EXPECT_EQ(*sheet.match({"zarn-color", "warning"}).find<Color>(Property::Color), get_theme_color(ThemeColor::SecondaryL));
}

TEST_F(Elements, StylesLieOverEachOtherWhileTheirStatesAreOn)
{
    Probe* const element = root->create_child<Probe>();
    Style hovered, both;
    element->set_opacity(1), hovered.set_opacity(0.5f), both.set_opacity(0.25f);
    element->add_style(&hovered, state::hover);
    element->add_style(&both, state::hover | state::disabled);
    const std::tuple<StyleStates, bool, float> steps[] = {
        {state::disabled, true, 1.f}, {state::hover, true, 0.25f}, {state::disabled, false, 0.5f}, {state::hover, false, 1.f}};
    for (const auto& [state, on, opacity] : steps) {
        element->set_style_enabled(state, on);
        frame();
        EXPECT_EQ(element->node.style.number(Property::Opacity), opacity);
    }
}

TEST_F(Elements, AButtonIsPressedByMouseAndKeysUnlessSomethingAboveItIsDisabled)
{
    Element* const group = root->create_child();
    Button* const button = group->create_child<Button>("<b>", ButtonStyle::Primary);
    int presses = 0;
    button->add_pressed_callback([&] { ++presses; });
    frame();
    EXPECT_NEAR(button->get_client_height(), 67.8, 0.01);
    click({960, 35});
    press(SDLK_RETURN);
    EXPECT_EQ(presses, 2);
    EXPECT_TRUE(button->is_style_enabled(state::hover | state::focus));

    group->set_enabled(false);
    button->set_enabled(true);
    press(SDLK_RETURN);
    click({960, 35});
    EXPECT_EQ(presses, 2);
    EXPECT_EQ(root->first_tab_stop(), nullptr);
    group->set_enabled(true);
    EXPECT_EQ(root->first_tab_stop(), button);
}

TEST_F(Elements, AButtonsLookFollowsItsStates)
{
    Button* const button = root->create_child<Button>("Go", ButtonStyle::Danger);
    const Node& box = *ContextScope(context).tree().root->children()[0];
    const auto alphas = [&] {
        frame();
        return std::array<int, 3>{box.style.color(Property::BorderTopColor).a, box.style.color(Property::BackgroundColor).a,
                                  box.children()[0]->style.color(Property::BorderTopColor).a};
    };
    EXPECT_EQ(alphas(), (std::array{204, 13, 0}));
    button->focus();
    EXPECT_EQ(alphas(), (std::array{255, 77, 255}));
    root->blur();
    presenter.send(context, PointerMoved{{960, 35}});
    EXPECT_EQ(alphas(), (std::array{255, 77, 0}));
    button->set_enabled(false);
    EXPECT_EQ(alphas(), (std::array{63, 19, 0}));
    presenter.send(context, PointerLeft{});
    EXPECT_EQ(alphas(), (std::array{51, 3, 0}));
}

TEST_F(Elements, ALabelShowsItsLastTextLiterally)
{
    Label* const label = root->create_child<Label>("first");
    const auto shown = [&] {
        frame();
        return static_cast<const Text&>(*ContextScope(context).tree().root->children()[0]->children().at(0)->content).source;
    };
    EXPECT_EQ(shown(), "first");
    label->set_text("skipped");
    label->set_text("<b>\n&\"'");
    EXPECT_EQ(shown(), "&lt;b&gt;<br/>&amp;&quot;'");
}

TEST_F(Elements, DisablingReachesAllLevelsBelow)
{
    Element* const top = root->create_child();
    Element* const bottom = top->create_child()->create_child();
    for (const bool enabled : {false, true}) {
        top->set_enabled(enabled);
        EXPECT_EQ(bottom->is_enabled(), enabled);
        EXPECT_EQ(bottom->create_child()->is_enabled(), enabled) << "made afterwards";
    }
}

TEST_F(Elements, MouseButtonsArriveInTheWindowsPixels)
{
    std::vector<std::tuple<float, float, uint32_t, bool>> heard;
    stop(root, "a")->handler = [&](const Event& event) {
        if (const auto* const mouse = std::get_if<EventMouseButton>(&event.payload))
            heard.emplace_back(mouse->x, mouse->y, mouse->button, mouse->pressed);
    };
    frame();
    for (const uint32_t type : {SDL_MOUSEBUTTONDOWN, SDL_MOUSEBUTTONUP}) {
        SDL_Event event{.type = type};
        event.button.button = SDL_BUTTON_RIGHT;
        event.button.x = 10, event.button.y = 15;
        presenter.send(context, *to_input_event(event, 2));
    }
    EXPECT_EQ(heard, (decltype(heard){{20, 30, 1, true}, {20, 30, 1, false}}));
}

TEST_F(Elements, SizesFollowTheWindowsHeight)
{
    Probe* const element = stop(root, "a");
    frame();
    presenter.update({&context, 1}, {1920, 540});
    EXPECT_EQ(element->get_client_width(), 25);
}

TEST_F(Elements, TypingStaysOnWhileAFieldHasTheFocusAlsoInAContextThatIsHeld)
{
    SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "dummy", SDL_HINT_OVERRIDE);
    ASSERT_EQ(SDL_VideoInit(nullptr), 0);
    SDL_StopTextInput();
    const auto can_type = [&] {
        presenter.serve_desktop();
        return SDL_IsTextInputActive();
    };
    root->create_child(0, "input")->focus();
    frame();
    EXPECT_TRUE(can_type());
    std::async(std::launch::async, [&] { frame(); }).get();
    EXPECT_TRUE(can_type());
    root->blur();
    frame();
    EXPECT_FALSE(can_type());
    SDL_VideoQuit();
    SDL_ResetHint(SDL_HINT_VIDEODRIVER);
}

TEST_F(Elements, AHandlerMayDestroyItsOwnElement)
{
    Element* const page = root->create_child();
    const auto alive = std::make_shared<int>();
    std::function<void()> clear = [this, alive] {
        root->clear_children();
        const ContextScope other(create_context());
        EXPECT_GT(alive.use_count(), 1);
    };
    auto* const option = page->create_child<GameOption>("Go", nullptr, GameOptionsMenuLayout::Center);
    option->set_callback(std::exchange(clear, {}));
    context.set_autofocus_element(option);
    frame();
    option->focus();
    frame();
    EXPECT_EQ(root->last_focused_element, option);
    option->set_title("Gone");
    click({960, 30});
    frame();
    EXPECT_EQ(alive.use_count(), 1);
    EXPECT_FALSE(root->autofocus_element || root->last_focused_element || root->pointed_element());
}

TEST_F(Elements, AnElementMovesToAnotherParent)
{
    Element *const row = container(root, NavigationType::Horizontal), *const list = container(root, NavigationType::Vertical);
    Probe *const a = stop(row, "a"), *const b = stop(row, "b"), *const c = stop(list, "c");
    EXPECT_EQ(b->get_navigation_container(), row);
    b->set_parent(list);
    EXPECT_EQ(b->get_navigation_container(), list);
    EXPECT_EQ(walk(a, ">vv"), "acb");

    list->set_enabled(false);
    EXPECT_TRUE(list->remove_child(b->resource_id, false));
    EXPECT_FALSE(list->remove_child(b->resource_id));
    frame();
    EXPECT_EQ(b->get_absolute_top(), c->get_absolute_top() + 52) << "it is still shown";
    b->set_parent(row);
    list->clear_children();
    EXPECT_TRUE(b->is_enabled());
    EXPECT_EQ(walk(a, ">"), "b");
    row->set_parent(b);
    EXPECT_EQ(row->get_parent(), root) << "not into itself";

    b->set_nav_manual(NavDirection::Right, "#a");
    EXPECT_EQ(walk(b, ">"), "a");
}

static std::string calls;

static void note_call(const std::string& argument, const Event& event)
{
    calls += argument + "(" + std::to_string(int(event.type)) + ") ";
}

TEST_F(Elements, MarkupCallsTheFunctionsThatTheProgramOffers)
{
    UiEventListenerInstancer& listeners = get_event_listeners();
    listeners.register_callback("note", note_call);
    EXPECT_EQ(listeners.instance("note:a"), listeners.instance("note:a"));
    EXPECT_NE(listeners.instance("note:a"), listeners.instance("note"));

    Label* const label = root->create_child<Label>("");
    label->set_text_unescaped("<b onclick=\"note:bold &amp; big\">bold <em class='x' onmousedown=note>both</em></b> "
                              "<b onclick='unknown:x'>nothing</b>");
    frame();
    for (const float x : {5.f, 60.f, 120.f, 800.f}) click({x, 10});
    EXPECT_EQ(std::exchange(calls, ""), ":bold & big(1) (9) :bold & big(1) ");

    label->set_attribute("onclick", "note:label");
    for (const float x : {5.f, 800.f}) click({x, 10});
    EXPECT_EQ(std::exchange(calls, ""), ":bold & big(1) :label(1) ");
    label->set_enabled(false);
    click({800, 10});
    EXPECT_EQ(calls, "");
}

TEST_F(Elements, ModsHearOfTheNewestEvents)
{
    Probe* const element = root->create_child<Probe>(events(EventType::MenuAction));
    element->register_callback(context, 0x80001000, 7);
    element->queue_update_self();
    root->set_key_receiver(element);
    frame();
    press(SDLK_LEFT);
    press(SDLK_ESCAPE);
    const auto queued = take_queued_callbacks();
    ASSERT_EQ(queued.size(), 2u);
    EXPECT_EQ(queued[0].event.type, EventType::Update);
    EXPECT_EQ(queued[1].event.get<EventMenuAction>().action, MenuAction::Toggle);

    for (int i = 0; i < 1024; ++i) press(SDLK_F16);
    press(SDLK_f);
    const auto newest = take_queued_callbacks();
    EXPECT_EQ(newest.size(), 1024u);
    EXPECT_EQ(newest.back().event.get<EventMenuAction>().action, MenuAction::Apply);
}

TEST_F(Elements, ListsWrapClimbAndAreEnteredWhereTheyPrefer)
{
    Element* const row = container(root, NavigationType::Horizontal);
    Element *const left = container(row, NavigationType::Vertical), *const right = container(row, NavigationType::Vertical);
    left->set_nav_wrap(true);
    Probe* const a = stop(left, "a");
    stop(left, "hidden")->hide();
    stop(left, "b");
    stop(left, "disabled")->set_enabled(false);
    stop(right, "c"), stop(right, "d");
    stop(right->create_child(), "e")->set_nav_preferred(true);
    Probe* const f = stop(root, "f");
    EXPECT_EQ(walk(a, "^v>^^^vvvv"), "baedccdeff");

    a->set_nav(NavDirection::Up, f);
    f->set_nav_none(NavDirection::Up);
    EXPECT_EQ(walk(a, "^^"), "ff");
    a->handler = [](const Event& event) { event.stop(); };
    EXPECT_EQ(walk(a, "v"), "a");
}

TEST_F(Elements, WhatTheArrowsChooseIsInSight)
{
    Probe* const list = root->create_child<Probe>();
    list->set_as_navigation_container(NavigationType::Vertical);
    list->set_height(100);
    list->set_overflow_y(Overflow::Auto);
    Probe* const first = stop(list, "a");
    stop(list, "b"), stop(list, "c");
    walk(first, "vv");
    frame();
    EXPECT_GT(list->node.scroll.y, 50);
    list->node.scroll.y = 0;  // by its bar
    press(SDLK_LEFT);
    frame();
    EXPECT_GT(list->node.scroll.y, 50) << "what a key acts on, too";
}

TEST_F(Elements, GridsKeepTheColumn)
{
    Element* const grid = container(root, NavigationType::VerticalGrid);
    for (const std::string_view names : {"abc", "def", "gh"}) {
        Element* const line = container(grid, NavigationType::HorizontalGrid);
        for (const char name : names) stop(line, std::string(1, name).c_str());
    }
    EXPECT_EQ(walk(root->first_tab_stop(), ">>>vv^<^"), "bccfheda");
}

TEST_F(Elements, FreeContainersTakeTheNearest)
{
    Element* const field = container(root, NavigationType::Spatial);
    for (const auto& [name, place] : {std::pair{"a", Point{0, 0}}, {"b", {100, 300}}, {"c", {100, 60}}, {"d", {200, 0}}}) {
        Element* const element = stop(field, name);
        element->set_position(Position::Absolute);
        element->set_left(place.x), element->set_top(place.y);
    }
    EXPECT_EQ(walk(root->first_tab_stop(), ">v>>"), "cbdd");
}

TEST_F(Elements, AContextThatIsHeldStallsNeitherFramesNorTheEnd)
{
    int presses = 0;
    Button* const button = root->create_child<Button>("Go", ButtonStyle::Flat);
    button->add_pressed_callback([&] { ++presses; });
    button->focus();
    try_close_current_context();
    const auto while_held = [&](const std::function<void()>& work) {
        const ContextScope scope(context);
        std::async(std::launch::async, work).get();
    };
    while_held([&] { press(SDLK_RETURN), frame(); });
    EXPECT_EQ(presses, 0);
    frame();
    EXPECT_EQ(presses, 1);
    while_held([&] { press(SDLK_RETURN), frame(); });
    presenter.update({}, {1920, 1080});
    frame();
    EXPECT_EQ(presses, 1) << "whoever held it has hidden it, and shows it again";
    while_held(destroy_all_contexts);
    EXPECT_FALSE(context.captures_input());
}

TEST_F(Elements, ThreadsChangeAContextWhileItIsDrawn)
{
    try_close_current_context();
    const auto build = [&] {
        for (int i = 0; i < 200; ++i) {
            const ContextScope scope(context);
            if (ContextScope(context).tree().root->children().size() == 7) root->clear_children();
            root->create_child<Button>(std::to_string(i), ButtonStyle::Primary)->focus();
        }
    };
    const std::future<void> threads[] = {std::async(std::launch::async, build), std::async(std::launch::async, build)};
    for (const auto& thread : threads)
        while (thread.wait_for(std::chrono::seconds(0)) != std::future_status::ready) click({50, 50}), frame();
    const ContextScope scope(context);
    EXPECT_EQ(ContextScope(context).tree().root->children().size(), 400u % 7);
}
