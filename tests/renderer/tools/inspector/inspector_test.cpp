#include "renderer/tools/inspector/inspector.h"

#include "base/folders.h"
#include "renderer/tools/inspector/plot.h"
#include "renderer/tools/inspector/view/overlay_input.h"
#include "renderer/tools/inspector/view/overlay_picture.h"
#include "renderer/tools/presets/presets_file.h"
#include "tests/folder.h"
#include "tests/renderer/present/on_screen.h"
#include "tests/renderer/textures/pack_files.h"
#include "tests/renderer/tools/inspector/shown_words.h"

#include <ranges>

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

using Plot = OverlayKeys;

// The newest is the last, whatever its place in the list. What is hidden doesn't change the scale.
TEST_F(Plot, ShowsHowLongFramesTook)
{
    std::array histories{FrameTimeHistory(5), FrameTimeHistory(5)};
    for (const double milliseconds : {20, 20, 0, 5, 10, 15, 20}) histories[0].push(milliseconds);
    histories[1].push(500);
    std::array lines{PlottedLine{"Workload"}, PlottedLine{"Present", false}};
    ImGui::GetIO().DisplaySize = {800, 800};
    float left = 0, width = 0;
    frame([&] {
        left = ImGui::GetCursorScreenPos().x;
        width = ImGui::GetContentRegionAvail().x;
        drawPlot("Frametimes", lines, histories);
    });
    ImGui::Render();
    const std::vector<ShownWords> words = readWindows();
    for (const auto& [share, label] : {std::pair(0.25f, "5.0 ms"), {0.5f, "10.0 ms"}, {0.75f, "15.0 ms"}}) {
        const auto scale = std::ranges::find(words, label, &ShownWords::text);
        ASSERT_NE(scale, words.end()) << label;
        const ImVector<ImDrawVert>& corners = ImGui::GetDrawData()->CmdLists[0]->VtxBuffer;
        EXPECT_TRUE(std::any_of(corners.begin(), corners.end(), [&](const ImDrawVert& corner) {
            return std::abs(corner.pos.x - left - share * width) < 4 && std::abs(corner.pos.y - scale->place.y) < 8;
        })) << label;
    }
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
    const PackFolder folder;
    std::unique_ptr<DeveloperTools> inspector;
    List inFront;  // of the colour that fills the picture

    static constexpr int corner[] = {1130, 100};
    static constexpr const char* call_of_corner = "Framebuffers #0 - Rectangle #0 - Call #2";

    void openInspected()
    {
        setenv("XDG_DATA_HOME", folder.path.c_str(), 1);
        base::data_folder = folder.path;  // where dialogs begin
        inspector = createInspector();
        tools = inspector.get();
        user.developerMode = true;
        user.resolution = UserConfiguration::Resolution::Original;  // the software driver has less to draw
        open(1280, 800);
        play(red);
    }
    void TearDown() override
    {
        application.reset();  // before its tools
        base::data_folder.clear();
        Window::TearDown();
    }

    // Events that come at once are seen one after the other.
    void play(u32 color, int frames = 4)
    {
        for (int frame = 0; frame < frames; ++frame) {
            retrace();
            draw(fill(color) + inFront);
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
    void pointAt(int x, int y)
    {
        SDL_Event motion{.type = SDL_MOUSEMOTION};
        motion.motion.x = x;
        motion.motion.y = y;
        SDL_PushEvent(&motion);
        play(red, 2);
    }
    void click(int x, int y, u8 button = SDL_BUTTON_LEFT)
    {
        pointAt(x, y);  // tabs are chosen only where the mouse was before
        for (const u32 type : {SDL_MOUSEBUTTONDOWN, SDL_MOUSEBUTTONUP}) {
            SDL_Event event{.type = type};
            event.button.button = button;
            event.button.x = x;
            event.button.y = y;
            SDL_PushEvent(&event);
        }
        play(red);
    }
    void turnWheel(int notches)
    {
        SDL_Event event{.type = SDL_MOUSEWHEEL};
        event.wheel.y = notches;  // of which SDL 3 makes the other
        event.wheel.preciseY = float(notches);
        SDL_PushEvent(&event);
        play(red, 2);
    }

    // The foremost line that begins so. Where none is in sight, the wheel turns to the end and then again from the top.
    std::optional<ShownWords> find(std::string_view start)
    {
        constexpr int to_top = 1000, further = -5, turns = 10;
        for (int turn = 0;; ++turn) {
            retrace();  // by then the last frame is inspected
            const std::vector<ShownWords> lines = readWindows();
            for (const bool isWhole : {true, false})
                for (const ShownWords& line : lines | std::views::reverse)
                    if (isWhole ? line.text == start : line.text.starts_with(start)) return line;
            if (turn == 2 * turns) return {};
            turnWheel(turn == turns ? to_top : further);
        }
    }
    void expectShown(std::initializer_list<const char*> lines)
    {
        for (const char* const line : lines) EXPECT_TRUE(find(line)) << line;
    }

    // What has its words at its right, as a list to choose from, is met a little left of them.
    void click(std::string_view start, int right = 3)
    {
        const std::optional<ShownWords> line = find(start);
        ASSERT_TRUE(line) << start << " isn't there";
        click(int(line->place.x) + right, int(line->place.y) + 6);
    }
    void clickAll(std::initializer_list<const char*> lines)
    {
        for (const char* const line : lines) click(line);
    }

    std::string copyHash()
    {
        click("Copy hash");
        retrace();
        return ImGui::GetClipboardText();
    }

    void openOver(const List& list)
    {
        inFront = list;
        openInspected();
        press(SDL_SCANCODE_F1);
        play(red);
    }

    // Lists what was drawn in a blue corner, behind a call with another texture.
    void clickCorner()
    {
        openOver(List{list::plain_cycle} + list::usePicture(free + 0x20000, 4, 4, 4) + list::texRect(0, 0, 64, 64) +
                 blueCorner(256));
        click(corner[0], corner[1], SDL_BUTTON_RIGHT);
    }

    // The first of three stands at 50, 50, -100.
    List cornersInSpace()
    {
        constexpr u32 lens = free, corners = lens + 64;
        write(lens, Matrix{{{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, -1, -1}, {0, 0, -2, 0}}}});
        write(corners, {50, 50, -100, 0, 0, 0, 0x007F, 0x00FF});
        write(corners + 16, {0, 0, -100, 0, 0, 0, 0x007F, 0x00FF});
        write(corners + 32, {50, 0, -100, 0, 0, 0, 0x007F, 0x00FF});
        return {list::no_texture, list::matrix(lens, list::projection | list::load), list::vertices(corners, 3)};
    }

    // Copies a part of the picture, and draws a triangle with a lamp, fog and reflections as no GPU can.
    void openScene()
    {
        constexpr u32 lamps = free + 0x1000, other = free + 0x10000;
        constexpr u32 reflects = 0x40000, odd_blender = 0x005A4810;
        write(lamps, {0x5040, 0x3000, 0x5040, 0x3000, 0x3C50, 0x3C00});
        write(lamps + 16, {0x4060, 0x4000, 0x4060, 0x4000});
        write(lamps + 32, {0, 0, 0, 0, 0x7F00});
        write(lamps + 48, {0, 0, 0, 0, 0x007F});
        const List copy = List{list::colorImage(other, Bits16, 64), list::plain_cycle} +
                          list::usePicture(picture, 320, 64, 16) + list::texRect(0, 0, 64 * 4, 16 * 4);
        const List light = {list::word(2, 0, 24),
                            list::light(1, lamps),
                            list::light(2, lamps + 16),
                            {0xDC08000A, lamps + 32},
                            {0xDC08030A, lamps + 48}};
        openOver(copy + scene() + light +
                 List{list::otherMode(0x000CF0, odd_blender),
                      list::geometryMode(list::shade | list::fog | list::lighting | reflects),
                      list::word(8, 0, 3200 << 16 | u16(-2900))} +
                 cornersInSpace() + List{list::moveVertex(0, 200, 60), list::triangle(0, 1, 2)});
        click("Debugger");
    }
};

TEST_F(Inspecting, HoldsThePictureUntilItIsClosed)
{
    constexpr int on_it[] = {300, 600}, beside_it[] = {1000, 600};
    openOver({});
    click("Debugger");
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
    const base::Path shown = folder.path / "dumps", typed = folder.path / "dump";
    for (const base::Path& path : {shown, typed}) std::filesystem::create_directory(path);
    openOver({});
    base::data_folder = shown;
    click("Textures");
    for (const auto& [deleted, button] : {std::pair{2, "Cancel"}, {1, "Choose"}}) {
        click("Start dumping textures");
        click(shown.c_str(), 400);  // behind its last letter
        for (int i = 0; i < deleted; ++i) press(SDL_SCANCODE_BACKSPACE);
        click(button);
    }
    draw(fill(red) + blueCorner());
    const std::filesystem::directory_iterator files(typed);
    EXPECT_TRUE(std::ranges::any_of(files, [](const auto& file) { return file.path().extension() == ".tmem"; }));
}

// It stands where the game draws a corner of a triangle.
TEST_F(Inspecting, ShowsWhereTheLightsOfPresetsAre)
{
    constexpr int place[] = {907, 196};
    Presets presets;
    presets.lights["lamps"].lights["left"] = {{.position = {50, 50, -100}, .diffuseColor = {0, 2, 0}}};
    std::filesystem::create_directory(folder.path / "vantor");
    ASSERT_TRUE(savePresets(folder.path / "vantor/presets.json", presets));
    openOver(scene() + List{list::plain_cycle} + cornersInSpace() + List{list::triangle(0, 1, 2)});
    EXPECT_TRUE(hasColor(place[0], place[1], "00FF00"));
}

TEST_F(Inspecting, OffersPresetsThatHaveNoName)
{
    constexpr int second_line[] = {850, 126};
    std::filesystem::create_directory(folder.path / "vantor");
    std::ofstream(folder.path / "vantor/presets.json") << R"({"drawCalls": {"": {}}})";
    openOver({});
    click("Draw call library", -10);
    click("Preset", -14);
    EXPECT_TRUE(hasColor(second_line[0], second_line[1], "223C5B")) << "it is the chosen one";
}

TEST_F(Inspecting, ShowsHowACornerWasDrawn)
{
    clickCorner();
    clickAll({call_of_corner, "Triangle contents", "Load operation #0", "Texture tile #0", "Combine", "Other mode low",
              "Other mode high"});
    expectShown({"Draw calls: 3",
                 "Triangles: 6",
                 "Framebuffer Pairs: 1",
                 "RDRAM Synchronizations: 1",
                 "Flush Reason: All display lists were processed.",
                 "Address: 1048576 / 0x100000",
                 "Width: 320",
                 "Rect: 1024 0 1280 256 (256.00 0.00 320.00 64.00)",
                 "Dsdx: 1024 (1.000000)",
                 "Triangle count: 2",
                 "#17: POS",
                 "Address: 0x00200000",
                 "Width: 4",
                 "Type: Tile",
                 "Lower right S 12 (3.00)",
                 "Color: (C_ZERO(15) - C_ZERO(15)) * C_ZERO(31) + C_TEXEL0(1)",
                 "Z compare: 0",
                 "Force blender: 1",
                 "Cycle type: G_CYC_1CYCLE",
                 "Texture filtering: G_TF_POINT"});

    const std::string texture = copyHash() + ".bin";
    clickAll({"Dump TMEM", "Save", "Dump Pixel Shader", "Save"});
    EXPECT_THAT(base::read_file(folder.path / texture).value(), testing::StartsWith(std::string("\0\x3F\0\x3F", 4)));
    EXPECT_THAT(base::read_file(folder.path / "pixel.glsl").value(), testing::HasSubstr(std::to_string(0x0F0A4000)))
        << "the call's other mode";
}

TEST_F(Inspecting, MarksWhatTheMouseIsOver)
{
    clickCorner();
    const ImVec2 place = find(call_of_corner).value().place;
    pointAt(int(place.x), int(place.y));
    EXPECT_TRUE(hasColor(corner[0], corner[1] / 2, "8000FF"));
}

TEST_F(Inspecting, MarksABackground)
{
    constexpr u32 image = free, background = 0x9000;
    useMicrocode("RSP Gfx ucode S2DEX  2.07\n");
    std::fill_n(&memory[image / 4], 320 * 240 / 2, 0x003F003F);
    write(background, {0, 320 * 4, 0, 320 * 4, 0, 240 * 4, 0, 240 * 4, image >> 16, image & 0xFFFF, 0, RGBA << 8 | Bits16, 0, 0,
                       1024, 6 * 4, 0, 0});
    openOver({list::one_texture, list::otherMode(0x200000, 0), {0x0A000000, background}});
    clickAll({"Debugger", "S2D Commands", "Command #0"});
    EXPECT_TRUE(find("Hash: 0x"));
    EXPECT_TRUE(hasColor(1130, 700, "8000FF", [&] { play(red); }));
}

TEST_F(Inspecting, SavesAPresetForADrawCall)
{
    clickCorner();
    clickAll({call_of_corner, "Texture tile #0"});
    const std::string hash = copyHash();
    clickAll({"Create draw call mod", "Materials", "Add preset", "interpolationEnabled"});
    const int boxes = int(find("interpolationEnabled").value().place.x) - 12;
    click(boxes, int(find("lightGroupMaskBits").value().place.y) + 6);
    click("FFFFFFFF");
    press(SDL_SCANCODE_END);
    press(SDL_SCANCODE_BACKSPACE);
    click("Draw calls");
    click("Material", -14);
    clickAll({"New preset name", "Save presets", "Close"});
    click("Draw call library", -10);
    clickAll({"Texture tile #0", "Material"});
    expectShown({"lightGroupMaskBits: 0FFFFFFF", "diffuseColorMix: 0 0 0 0"});

    const std::optional<Presets> saved = loadPresets(folder.path / "vantor/presets.json");
    ASSERT_TRUE(saved);
    const PresetDrawCall& call = saved->drawCalls.at("Draw call 1");
    EXPECT_EQ(hashToString(call.key.tmemHashes[0]), hash);
    EXPECT_EQ(call.mask, (DrawCallMask{~0u, ~0u, ~0u, ~u64(0)})) << "it fits no other call";
    const PresetMaterial& material = saved->materials.at(call.materialPresetName);
    EXPECT_FALSE(material.interpolationEnabled);
    EXPECT_EQ(material.description.lightGroupMaskBits, 0x0FFFFFFF);
}

TEST_F(Inspecting, ReplacesATexture)
{
    std::string green;
    for (int texel = 0; texel < 4 * 4; ++texel) green += std::string("\0\xFF\0\xFF", 4);
    const TexturePackSource pack = folder.make("greener", {{"grass.dds", dds(4, green)}});
    clickCorner();
    clickAll({call_of_corner, "Textures", "Load directory", "greener/", "Choose", "Debugger", "Texture tile #0"});
    const std::string hash = copyHash();
    clickAll({"Replace", "grass.dds", "Choose", "Textures", "Save directory", "Close"});
    EXPECT_TRUE(hasColor(corner[0], corner[1], "00FF00", [&] { play(red); }));

    PackSet saved;
    ASSERT_TRUE(saved.loadReplacementDirectories({pack}));
    EXPECT_TRUE(saved.findReplacement(std::stoull(hash, nullptr, 16)));
}

TEST_F(Inspecting, ShowsWhatAListHasSet)
{
    openScene();
    clickAll({"VI", "Fog", "Lights", "LookAt", "Modify"});
    expectShown({"Type: 16_BIT", "Origin: 1049216 / 0x100280", "H Start: 108", "V End: 511",
                 "X Scale: 2.000000 X Offset: 0.000000", "Fog #0: Mul 3200.000000 Offset -2900.000000",
                 "Light #0: DirPos 60.000000 80.000000 60.000000 COL 0.313726 0.250980 0.188235",
                 "LookAt #0: X 1.000000 0.000000 0.000000 Y 0.000000 1.000000 0.000000", "Modify XY #4: 52429040 (Raw value)"});
    turnWheel(1000);
    draw({});
    expectShown({"Draw calls: 0", "RDRAM Synchronizations: 0"});
}

TEST_F(Inspecting, ShowsWhatIsCopiedFromOtherPictures)
{
    openScene();
    clickAll({"Framebuffers #1", "Framebuffer Operations (Start)", "Operation #0"});
    expectShown({"Address: 2162688 / 0x210000", "CreateTileCopy", "Address (Tile): 0x00100000", "Right: 64", "Bottom: 16"});
    clickAll({"Rectangle #0", "Call #0", "Texture tile #0", "Tile Copy ID"});
    expectShown({"Address 1048576 / 0x100000", "Width 64", "Height 16"});
}

TEST_F(Inspecting, LeadsFromAWarningToItsDrawCall)
{
    openScene();
    clickAll({"Warnings", "Unable to provide a fast rendering path", "Vertex contents", "Min/Max model matrix"});
    expectShown({"#0: INDEX 4 POS 50.00 50.00 -100.00", "Max matrix segmented address: 0x00008040"});
}

// With the game's own light, and with one of a preset.
TEST_F(Inspecting, LightsTheScene)
{
    openScene();
    clickAll({"Warnings", "Unable to provide a fast rendering path", "Lights"});
    click("Draw call library", -10);
    clickAll({"Game's light", "deriveProjectionLight", "Lights", "Add preset", "Add preset"});
    expectShown({"1 lights of presets in this frame"});
    click("Light #0");
    expectShown({"diffuseColor: 0.470588 0.376471 0.282353", "groupBits: 00000001"});
    clickAll({"Light #0", "Light #1"});
    expectShown({"direction: 0 -10 0"});
}

TEST_F(Inspecting, TellsThatAFrameTookLong)
{
    constexpr double long_time = 50, frames = 12;  // in milliseconds; at most so many since the click
    openOver({});
    click("Render");
    std::this_thread::sleep_for(std::chrono::duration<double, std::milli>(long_time));
    play(red);
    retrace();
    double highest = 0;
    for (const ShownWords& line : readWindows())
        if (line.text.ends_with(" ms")) highest = std::max(highest, std::stod(line.text));
    EXPECT_GE(highest, long_time) << "the scale of the plot";
    const std::string average = find("Average Display List (API): ").value().text;
    EXPECT_GE(std::stod(average.substr(average.find(':') + 1)), long_time / frames);
}

}
