#include "renderer/tools/inspector/inspector.h"

#include "base/folders.h"
#include "renderer/tools/inspector/view/overlay_input.h"
#include "renderer/tools/inspector/view/overlay_picture.h"
#include "renderer/tools/presets/presets_file.h"
#include "tests/folder.h"
#include "tests/renderer/present/on_screen.h"

namespace Vantor {

class OverlayKeys : public testing::Test {
protected:
    OverlayInput input;

    OverlayKeys()
    {
        ImGui::CreateContext();
        ImGuiIO& io = ImGui::GetIO();
        io.IniFilename = nullptr;
        io.DisplaySize = {100, 100};
        copyLetters(*io.Fonts);
        input.connect(io);
    }
    ~OverlayKeys() override { ImGui::DestroyContext(); }

    void send(u32 type, SDL_Scancode scancode, u16 modifiers)
    {
        SDL_Event event{.type = type};
        event.key.keysym = {.scancode = scancode, .sym = 0, .mod = modifiers, .unused = 0};
        input.take(event);
    }
    void frame(const std::function<void()>& draw)
    {
        input.feed(ImGui::GetIO());
        ImGui::NewFrame();
        draw();
        ImGui::EndFrame();
    }
};

// Ctrl+A, of which all comes between two frames.
TEST_F(OverlayKeys, ShowsKeysWithTheModifiersThatTheyHad)
{
    send(SDL_KEYDOWN, SDL_SCANCODE_LCTRL, KMOD_LCTRL);
    send(SDL_KEYDOWN, SDL_SCANCODE_A, KMOD_LCTRL);
    send(SDL_KEYUP, SDL_SCANCODE_LCTRL, KMOD_NONE);
    send(SDL_KEYUP, SDL_SCANCODE_A, KMOD_NONE);
    std::vector<std::pair<bool, bool>> frames;
    for (int i = 0; i < 4; ++i) frame([&] { frames.emplace_back(ImGui::GetIO().KeyCtrl, ImGui::IsKeyDown(ImGuiKey_A)); });
    EXPECT_THAT(frames, testing::ElementsAre(std::pair(true, false), std::pair(true, true), std::pair(false, true),
                                             std::pair(false, false)));
}

TEST_F(OverlayKeys, EditsTexts)
{
    char text[20] = "fog";
    bool isDone = false;
    const auto draw = [&] {
        if (ImGui::IsWindowAppearing()) ImGui::SetKeyboardFocusHere();
        isDone |= ImGui::InputText("##name", text, sizeof text, ImGuiInputTextFlags_EnterReturnsTrue);
    };
    for (int i = 0; i < 3; ++i) frame(draw);
    for (const auto& [key, modifiers] : {std::pair(SDL_SCANCODE_A, KMOD_LCTRL),
                                         {SDL_SCANCODE_C, KMOD_LCTRL},
                                         {SDL_SCANCODE_END, KMOD_NONE},
                                         {SDL_SCANCODE_V, KMOD_LCTRL},
                                         {SDL_SCANCODE_BACKSPACE, KMOD_NONE},
                                         {SDL_SCANCODE_KP_ENTER, KMOD_NONE}})
        for (const u32 type : {SDL_KEYDOWN, SDL_KEYUP}) send(type, key, u16(modifiers));
    for (int i = 0; i < 20; ++i) frame(draw);
    EXPECT_STREQ(text, "fogfo");
    EXPECT_TRUE(isDone);
}

TEST(Inspector, PutsDamagedPresetsAside)
{
    const TestFolder folder;
    const base::Path presets = folder.path / "vantor/presets.json";
    setenv("XDG_DATA_HOME", folder.path.c_str(), 1);
    std::filesystem::create_directory(presets.parent_path());
    std::ofstream(presets) << "{\"drawCalls\": {\"road\"";
    createInspector();
    EXPECT_FALSE(std::filesystem::exists(presets)) << "the next ones must not take its place";
    EXPECT_FALSE(std::filesystem::is_empty(presets.parent_path()));
}

class Inspecting : public Window {
protected:
    const TestFolder folder;
    std::unique_ptr<DeveloperTools> inspector;

    void openInspected()
    {
        setenv("XDG_DATA_HOME", folder.path.c_str(), 1);
        inspector = createInspector();
        tools = inspector.get();
        user.developerMode = true;
        open(1280, 800);
        play(red);
    }
    void TearDown() override
    {
        application.reset();  // before its tools
        Window::TearDown();
    }

    // Events that come at once are seen one after the other.
    void play(u32 color)
    {
        for (int frame = 0; frame < 4; ++frame) {
            retrace();
            draw(fill(color));
        }
    }
    static void press(SDL_Scancode scancode)
    {
        for (const u32 type : {SDL_KEYDOWN, SDL_KEYUP}) {
            SDL_Event event{.type = type};
            event.key.keysym.scancode = scancode;
            SDL_PushEvent(&event);
        }
    }
    void click(int x, int y)
    {
        SDL_Event motion{.type = SDL_MOUSEMOTION};
        motion.motion.x = x;
        motion.motion.y = y;
        SDL_PushEvent(&motion);
        play(red);  // tabs are chosen only where the mouse was before
        for (const u32 type : {SDL_MOUSEBUTTONDOWN, SDL_MOUSEBUTTONUP}) {
            SDL_Event event{.type = type};
            event.button.button = SDL_BUTTON_LEFT;
            event.button.x = x;
            event.button.y = y;
            SDL_PushEvent(&event);
        }
    }
};

TEST_F(Inspecting, HoldsThePictureUntilItIsClosed)
{
    constexpr int debugger_tab[] = {232, 57}, on_it[] = {300, 600}, beside_it[] = {1000, 600};
    openInspected();
    press(SDL_SCANCODE_F1);
    play(red);
    click(debugger_tab[0], debugger_tab[1]);
    play(red);
    press(SDL_SCANCODE_F4);
    play(red);
    play(green);
    ASSERT_TRUE(hasColor(beside_it[0], beside_it[1], "FF0000")) << "it is paused";
    EXPECT_TRUE(hasColor(on_it[0], on_it[1], "1D0E0E")) << "its window lets a little through";

    {
        const u64 pictures = countPictures();
        const Instead lost(vkQueueSubmit2, PFN_vkQueueSubmit2([](auto...) { return VK_ERROR_DEVICE_LOST; }));
        retrace();
        waitForPictures(pictures + 1);
    }
    play(green);
    EXPECT_TRUE(hasColor(beside_it[0], beside_it[1], "FF0000")) << "on a new device, too";
    EXPECT_TRUE(hasColor(on_it[0], on_it[1], "1D0E0E"));

    press(SDL_SCANCODE_F1);
    play(green);
    EXPECT_TRUE(hasColor(on_it[0], on_it[1], "00FF00"));
    EXPECT_TRUE(std::filesystem::exists(folder.path / "vantor/vantor-imgui.ini"));
}

TEST_F(Inspecting, IsOpenedByCallersOnlyForDevelopers)
{
    openInspected();
    for (const char* const color : {"1D0E0E", "FF0000"}) {
        application->toggleInspector();
        play(red);
        EXPECT_TRUE(hasColor(300, 600, color));
    }

    Configuration ofPlayers;
    application.emplace(nullptr, state.rdram, ofPlayers, nullptr, nullptr, tools);
    testing::internal::CaptureStderr();
    application->toggleInspector();
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "Inspector is not available: developer mode is not enabled in the configuration.\n");
}

TEST_F(Inspecting, DumpsTexturesIntoTheFolderThatIsChosen)
{
    constexpr std::pair<int, int> textures_tab{163, 57}, start_dumping{416, 80}, choose{392, 593};
    base::data_folder = folder.path;  // where it begins to ask
    openInspected();
    press(SDL_SCANCODE_F1);
    play(red);
    for (const auto& [x, y] : {textures_tab, start_dumping, choose}) {
        click(x, y);
        play(red);
    }
    draw(fill(red) + blueCorner());
    const std::filesystem::directory_iterator files(folder.path);
    EXPECT_TRUE(std::ranges::any_of(files, [](const auto& file) { return file.path().extension() == ".tmem"; }));
    base::data_folder.clear();
}

// It stands where the game draws a corner of a triangle.
TEST_F(Inspecting, ShowsWhereTheLightsOfPresetsAre)
{
    constexpr u32 lens = free, corners = free + 64;
    constexpr int place[] = {907, 196};
    Presets presets;
    presets.lights["lamps"].lights["left"] = {{.position = {50, 50, -100}, .diffuseColor = {0, 2, 0}}};
    std::filesystem::create_directory(folder.path / "vantor");
    ASSERT_TRUE(savePresets(folder.path / "vantor/presets.json", presets));
    openInspected();

    const List background = scene() + fill(red);
    write(lens, Matrix{{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, -1, -1}, {0, 0, -2, 0}}}});
    write(corners, {50, 50, -100, 0, 0, 0, -1, -1, 0, 0, -100, 0, 0, 0, -1, -1, 50, 0, -100, 0, 0, 0, -1, -1});
    const auto play = [&] {
        for (int frame = 0; frame < 4; ++frame) {
            retrace();
            draw(background + List{list::plain_cycle, list::no_texture, list::matrix(lens, list::projection | list::load),
                                   list::vertices(corners, 3), list::triangle(0, 1, 2)});
        }
    };
    play();
    press(SDL_SCANCODE_F1);
    play();
    EXPECT_TRUE(hasColor(place[0], place[1], "00FF00"));
}

TEST_F(Inspecting, OffersPresetsThatHaveNoName)
{
    constexpr std::pair<int, int> library{671, 30}, presets{860, 80};
    constexpr int second_line[] = {850, 126};
    std::filesystem::create_directory(folder.path / "vantor");
    std::ofstream(folder.path / "vantor/presets.json") << R"({"drawCalls": {"": {}}})";
    openInspected();
    press(SDL_SCANCODE_F1);
    play(red);
    for (const auto& [x, y] : {library, presets}) {
        click(x, y);
        play(red);
    }
    EXPECT_TRUE(hasColor(second_line[0], second_line[1], "223C5B")) << "it is the chosen one";
}

}
