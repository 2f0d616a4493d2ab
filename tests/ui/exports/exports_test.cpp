#include "mods/files/texts.h"
#include "mods/loaded_mods.h"
#include "runtime/mod_heap.h"
#include "tests/system.h"
#include "ui/elements/document.h"
#include "ui/elements/presenter.h"
#include "ui/exports/callbacks.h"
#include "ui/exports/mod_interface.h"
#include "ui/layout/text/text.h"
#include "ui/layout/text/text_field.h"
#include "ui/layout/tree.h"
#include "ui/widgets/slider.h"

#include <gmock/gmock.h>

#include <regex>

using namespace zarnui;

namespace {

constexpr u32 none = ~0u, root = ~1u;

template <class Machine> class WithExports : public Machine {
protected:
    Presenter presenter{"InterVariable.ttf"};
    ModInterface interface{presenter.images()};

    std::optional<zarn::mods::LoadedMods> loaded;

    void SetUp() override
    {
        Machine::SetUp();
        zarn::init_heap(0x82000000);
    }
    ~WithExports() override
    {
        try_close_current_context();
        destroy_all_contexts();
        take_queued_callbacks();
    }

    // A screen of the test's mod.
    ContextId show(const char* screen)
    {
        const base::Path package = base::Path(std::getenv("DRAVIK_BUILD")) / "form.vxk";
        const auto mod = std::make_shared<zarn::mods::Mod>(zarn::mods::open_mod(package, package.filename(), {}));
        loaded.emplace(std::vector<zarn::mods::ModPointer>{mod}, 0x81000000);
        loaded->find_code("form")->find_exported_function(screen)(memory, cpu);
        return interface.get_shown_contexts().at(0);
    }

public:
    static u32 run(const std::string& name, u32 first = 0, u32 second = 0, u32 third = 0, u32 fourth = 0)
    {
        Frame frame(4);
        u8 place = reg::a0;
        for (const u32 argument : {first, second, third, fourth}) write(frame, place++, argument);
        zarn::overlays::get_base_export("zarnui_" + name)(memory, &frame);
        return u32(frame.r[reg::v0]);
    }
};

using Exports = WithExports<Console>;
using ExportsInGame = WithExports<System>;

}

TEST_F(Exports, AllThatTheHeaderForModsDeclaresAreThere)
{
    const std::string header = base::read_file("examples/zarn_ui.h").value();
    const std::regex name("zarnui_\\w+");
    const std::set<std::string> names(std::sregex_token_iterator(header.begin(), header.end(), name), {});
    EXPECT_FALSE(names.empty());
    for (const std::string& declared : names) EXPECT_TRUE(zarn::overlays::get_base_export(declared)) << declared;
}

TEST_F(Exports, AModBuildsAFormAndHearsWhatThePlayerDoes)
{
    const std::vector<ContextId> shown{show("show_form")};

    const auto frame = [&](std::initializer_list<InputEvent> events) {
        for (const InputEvent& event : events) presenter.send(shown[0], event);
        presenter.update(shown, {1920, 1080});
        run_mod_callbacks();
    };
    const auto button = [](float x, float y, bool pressed) { return PointerButton{{x, y}, 0, pressed}; };
    const Ptr<void> first_block = zarn::alloc(1);
    zarn::free(first_block);
    testing::internal::CaptureStdout();
    frame({});
    frame({button(400, 125, true), button(400, 125, false), TextTyped{"da"}});
    frame({button(400, 185, true), button(400, 185, false), KeyPressed{SDLK_DOWN}, KeyPressed{SDLK_DOWN},
           KeyPressed{SDLK_RIGHT}});
    frame({button(400, 305, true), button(400, 305, false), TextTyped{"12"}});
    {
        const ContextScope scope(shown[0]);
        EXPECT_TRUE(scope.tree().focused()->field()->is_password);
        const Point picture = scope.tree().root->children().at(0)->children().back()->box.border_box.size;
        EXPECT_EQ(picture.x, 2 * picture.y) << "as the texture that it got last";
    }
    frame({button(440, 50, true), button(440, 50, false), button(440, 50, true), button(440, 50, false)});
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "size=1 name=Ada(3) size=2 code=12(2) done at 440 50: Ada 1.00 ")
        << "the second click finds the button gone";
    EXPECT_TRUE(interface.get_shown_contexts().empty());
    EXPECT_FALSE(has_open_context());
    EXPECT_EQ(zarn::alloc(1).address, first_block.address) << "the texts of events are freed";
    EXPECT_THAT(presenter.images().find("?/mod_api/0")->image.texels, testing::ElementsAre(255, 0, 0, 255, 0, 0, 255, 128));
}

TEST_F(Exports, AModShowsTextsAndBoxesInLinesAndInATable)
{
    const ContextId context = show("show_page");
    EXPECT_TRUE(context.captures_input() && !context.captures_mouse());
    presenter.update({&context, 1}, {1440, 1080});
    const ContextScope scope(context);
    const std::vector<Node*>& parts = scope.tree().root->children().at(0)->children();
    ASSERT_EQ(parts.size(), 5u);
    const auto area = [](const Node* node) { return Rect{node->corner(), node->box.border_box.size}; };
    const Rect first = area(parts[0]), second = area(parts[1]), text = area(parts[2]);
    EXPECT_EQ(second.start.y, first.start.y);
    EXPECT_EQ(second.start.x, first.end().x + 10);
    EXPECT_EQ(text.start.x, second.end().x + 10);
    EXPECT_GT(text.start.y, first.start.y);

    for (const Node* const row : parts[3]->children()) {
        EXPECT_EQ(area(row->children()[1]).start.x, area(parts[3]->children()[0]->children()[1]).start.x);
        EXPECT_EQ(area(row->children()[1]).size.y, area(row->children()[0]).size.y);
    }
    EXPECT_NEAR(area(parts[4]->children().at(1)).end().x, 560, 0.1) << "a justified line reaches the edge";
}

static void collect_texts(const Node& node, std::vector<const Node*>& texts)
{
    if (dynamic_cast<const Text*>(node.content.get())) texts.push_back(&node);
    for (const Node* const child : node.children()) collect_texts(*child, texts);
}

TEST_F(Exports, WidgetsInALineNeedNoWidths)
{
    const ContextId context = show("show_line");
    EXPECT_TRUE(context.captures_mouse() && !context.captures_input());
    presenter.update({&context, 1}, {1440, 1080});
    const ContextScope scope(context);
    std::vector<const Node*> texts;
    collect_texts(*scope.tree().root, texts);
    std::string shown;
    float end = 0;
    for (const Node* const text : texts) {
        shown += static_cast<const Text&>(*text->content).source + "|";
        EXPECT_GT(text->corner().x, end) << shown;
        end = text->corner().x + text->content->widest();
    }
    EXPECT_EQ(shown, "Off|Only for the driver|On|62.5|");
    EXPECT_GT(texts.back()->corner().x - texts.end()[-2]->corner().x, 200) << "the slider's track";
}

namespace held_context {

using namespace miravon;
constexpr Section section = Section::Added;

static const Ptr<MessageQueue> release{free_memory};
static const Ptr<Ptr<OSThread>> others{free_memory + 0x80};
static u32 context;
static std::string story;

extern Routine<void(u32)> mods_thread, helper, frame_thread;
extern Routine<void()> callback;
GAME_ROUTINE(0x80900010, void, callback)() { story += "heard "; }

GAME_ROUTINE(0x80900020, void, mods_thread)(u32)
{
    Exports::run("open_context", context);
    receive(*release);
    story += "closes ";
    Exports::run("close_context", context);
}

GAME_ROUTINE(0x80900030, void, helper)(u32) { send(*release, nullptr); }

GAME_ROUTINE(0x80900040, void, frame_thread)(u32)
{
    for (int i = 0; i < 2; ++i) osStartThread(*others[i]);
    run_mod_callbacks();
    story += "frame ";
    Exports::run("open_context", context);
    story += "opens ";
    Exports::run("close_context", context);
    run_mod_callbacks();
    finish();
}

}

TEST_F(ExportsInGame, AContextThatAnotherThreadHasOpenNeverStopsTheGame)
{
    using namespace held_context;
    context = run("create_context");
    run("open_context", context);
    run("register_callback", run("create_element", context, root), callback.address);
    run("close_context", context);
    presenter.update(std::vector{ContextId{context}}, {1920, 1080});

    create_queue(*release, Ptr<Message>(free_memory + 0x40), 1);
    others[0] = address_of(create_thread(mods_thread, 15));
    others[1] = address_of(create_thread(helper, 5));
    System::run(create_thread(frame_thread, 10));
    EXPECT_EQ(story, "frame closes opens heard ");
}

namespace double_click {

constexpr Section section = Section::Added;
static std::string story;

extern Routine<void(u32, EventType, u32, u32)> hide, note;
GAME_ROUTINE(0x80900050, void, hide)(u32, EventType type, u32, u32 screen)
{
    if (type == EventType::Click) Exports::run("hide_context", screen);
}

GAME_ROUTINE(0x80900060, void, note)(u32, EventType type, u32, u32)
{
    if (type == EventType::Click) story += "click ";
}

}

TEST_F(Exports, ADoubleClickHidesAScreenOnceAndLosesNothingElse)
{
    using namespace double_click;
    const u32 screen = run("create_context");
    run("open_context", screen);
    const u32 button = run("create_button", screen, root, zarn::mods::hand_out_text("Close").address, 0);
    run("register_callback", button, hide.address, screen);
    run("register_callback", button, note.address);
    run("close_context", screen);
    run("show_context", screen);
    presenter.update(interface.get_shown_contexts(), {1920, 1080});
    testing::internal::CaptureStderr();
    for (const bool pressed : {true, false, true, false}) presenter.send({screen}, PointerButton{{20, 20}, 0, pressed});
    run_mod_callbacks();
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
    EXPECT_EQ(story, "click click ");
}

TEST_F(Exports, ASliderStopsAtMultiplesOfItsStepAndAtItsEnds)
{
    const ContextId context = create_context();
    const ContextScope scope(context);
    Slider* const slider = context.get_root_element()->create_child<Slider>(zarn::config::NumberOptionData{1, 62, 5});
    slider->on_pick = [&](double value) { slider->show_value(value); };
    slider->focus();
    const auto value_after = [&](SDL_Keycode key) {
        presenter.send(context, KeyPressed{key});
        return slider->get_input_value_float();
    };
    slider->set_input_value(8.0);
    EXPECT_EQ(slider->get_input_value_float(), 10);
    for (const float value : {5.f, 1.f, 1.f}) EXPECT_EQ(value_after(SDLK_LEFT), value);
    for (const float value : {5.f, 10.f}) EXPECT_EQ(value_after(SDLK_RIGHT), value);
    slider->set_input_value(100.0);
    for (const float value : {60.f, 55.f}) EXPECT_EQ(value_after(SDLK_LEFT), value);
}

TEST_F(Exports, StylesTakeFloatsFromIntegerRegistersAndColoursInTheGamesOrder)
{
    const u32 context = run("create_context");
    run("open_context", context);
    const u32 style = run("create_style", context);
    *Ptr<u32>(free_memory) = 0x01020304;
    run("set_left", style, std::bit_cast<u32>(100.f), u32(Unit::Percent));
    run("set_border_top_color", style, free_memory);
    run("set_width_auto", style);
    run("set_opacity", style, std::bit_cast<u32>(0.5f));
    run("set_text_align", style, u32(TextAlign::Center));
    run("set_font_weight", style, 700);
    const Properties& properties = ContextScope({context}).find_resource({style})->properties();
    EXPECT_EQ(*properties.find<Length>(Property::Left), (Length{100, Unit::Percent}));
    EXPECT_EQ(*properties.find<Color>(Property::BorderTopColor), (Color{1, 2, 3, 4}));
    EXPECT_EQ(*properties.find<Length>(Property::Width), automatic);
    EXPECT_EQ(properties.find<Length>(Property::Opacity)->value, 0.5f);
    EXPECT_EQ(*properties.find<Keyword>(Property::TextAlign), Keyword(TextAlign::Center));
    EXPECT_EQ(*properties.find<Keyword>(Property::FontWeight), 700);
}

TEST_F(Exports, TexturesHaveIdsOfTheirOwnAndNeverReachOutsideTheMemory)
{
    const std::string png = base::read_file("examples/rainbow/thumb.png").value();
    const auto is_shown = [&](u32 texture) { return presenter.images().find(get_texture_source(texture)) != nullptr; };
    EXPECT_TRUE(is_shown(run("create_texture_image_bytes", zarn::mods::hand_out_text(png).address, u32(png.size()))));
    run("destroy_texture", 0);
    EXPECT_FALSE(is_shown(0));
    EXPECT_EQ(run("create_texture_rgba32", free_memory, 1, 1), 1u);

    const u32 last_word = memory_start + memory_size - 4;
    EXPECT_FALSE(is_shown(run("create_texture_image_bytes", last_word, 100)));
    for (const auto& [pixels, width, height] : {std::array{last_word, 2u, 1u},
                                                {0, 1, 1},
                                                {free_memory, 0, 1},
                                                {free_memory, 1u << 30, 4},
                                                {free_memory, 1u << 31, 1u << 31}})
        EXPECT_FALSE(is_shown(run("create_texture_rgba32", pixels, width, height)));
}

TEST_F(Exports, MisuseEndsTheProgram)
{
    const u32 context = run("create_context");
    run("open_context", context);
    const u32 style = run("create_style", context), box = run("create_element", context, root), text = free_memory;
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"attempted to set text of non-element", [&] { run("set_text", style, text); }},
        {"attempted to get value of non-element", [&] { run("get_input_value_u32", none); }},
        {"attempted to remove child from wrong parent", [&] { run("destroy_element", box, box); }},
        {"attempted to set element navigation to non-element", [&] { run("set_nav", box, 0, style); }},
        {"attempted to register callback with no active",
         [&] { run("close_context", context), run("register_callback", box); }},
        {"Attempted to get the current UI context with no UI context open",
         [&] { run("close_context", context), run("set_width_auto", root); }},
        {"attempted to destroy texture that doesn't exist!", [&] { run("destroy_texture", 0); }},
        {"attempted to pass an address outside", [&] { run("create_label", context, box, 0); }},
        {"Failed to get a UI resource", [&] { run("create_element", context, style); }},
        {"Attempted to open a UI context without closing another", [&] { run("create_context"); }},
        {"Attempted to open an invalid", [&] { run("close_context", context), run("open_context", 0); }},
        {"Attempted to close a different", [&] { run("close_context", context + 1); }},
        {"Attempted to create a UI resource with no open",
         [&] { run("close_context", context), run("create_style", context); }},
        {"Attempted to create a UI resource in a different", [&] { run("create_element", context + 1, root); }},
        {"Attempted to get the document of an invalid", [&] { run("show_context", context + 1); }},
    };
    for (const auto& [message, misuse] : cases)
        EXPECT_EXIT((join_outputs(), misuse()), testing::ExitedWithCode(1), std::string("Fatal error in mod - ") + message);
}
