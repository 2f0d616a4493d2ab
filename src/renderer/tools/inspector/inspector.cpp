/*
 * Lays Dear ImGui windows over the running picture, passes on the changes they ask for, and
 * applies presets even while the windows are closed. For a workload, inspect runs the Session,
 * which builds one ImGui frame, tints draw calls and returns a copied overlay, the view and
 * whether the debugger shows. The overlay goes through a Shared to draw, on the thread that shows
 * pictures. Errands gathered by the windows wait for update, which also ends the Session once
 * isOpen is false. The painter must be made by create before draw can use it.
 */
#include "renderer/tools/inspector/inspector.h"

#include "renderer/draw/render_resources.h"
#include "renderer/present/pictures/picture_output.h"
#include "renderer/tools/inspector/frame.h"
#include "renderer/tools/inspector/inspector_files.h"
#include "renderer/tools/inspector/view/overlay_input.h"
#include "renderer/tools/inspector/view/overlay_picture.h"
#include "renderer/tools/inspector/view/scene_view.h"
#include "renderer/tools/inspector/view/tints.h"

namespace Vantor {

// pick opens the popup by this ID and drawPicked begins it. ImGui mixes an ID with the window it
// is used in, so both must run outside the windows that drawWindow begins.
constexpr const char* picked_calls = "##popupCallindices";

namespace {

// Dear ImGui, and what its windows remember while they are open.
class Session {
    // ImGui keeps just a pointer to this name and saves the layout there when its context ends.
    // The destructor's body destroys the context before the members go, so the string is still
    // alive then.
    const std::string layoutFile = findInspectorFile("vantor-imgui.ini").value_or("").string();
    std::shared_ptr<const rhi::Image> letters;
    DebuggerState debugger;
    Dialogs dialogs;
    Debug3D drawing;
    // The order counts, since drawPlot pairs line i with history i. What the user ticks lasts as
    // long as the Session.
    std::array<PlottedLine, 10> plotted{{{"Present"},
                                         {"Renderer (CPU)"},
                                         {"Renderer (GPU)"},
                                         {"Matching"},
                                         {"Workload"},
                                         {"Display List (API)"},
                                         {"Display List (CPU)"},
                                         {"Update Screen (API)", false},
                                         {"Update Screen (VI Changed)"},
                                         {"Update Screen (CPU)"}}};
    Clock::time_point lastFrame = Clock::now();

    void beginFrame(OverlayInput& input, const DisplaySize& display);
    void flyCamera();
    void pick(const PictureInWindow& shown, const Workload& workload);
    void drawPicked(Workload& workload);
    std::optional<SceneView> beginDrawing(const PictureInWindow& shown, const Workload& workload);
    bool drawWindow(InspectorFrame& frame);

public:
    explicit Session(OverlayInput& input);
    ~Session() { ImGui::DestroyContext(); }
    Session(const Session&) = delete;

    struct Result {
        std::shared_ptr<const OverlayPicture> picture;
        DeveloperView view;
        bool showsDebugger;
    };
    Result run(const InspectedRenderer& renderer, Workload& workload, OverlayInput& input, std::vector<Errand>& errands,
               PresetEditor& presets, const PresetLibrary::Effects& effects);
};

class Inspector final : public DeveloperTools {
public:
    bool handleEvent(const SDL_Event& event) override;
    // exchange gives the old value, so closing an open inspector sets isLeft and opening a closed
    // one clears it.
    void toggle() override { isLeft = isOpen.exchange(!isOpen); }
    void update(Application& application) override;
    void inspect(const InspectedRenderer& renderer, Workload& workload) override;
    const DeveloperView& view() const override { return wanted; }

    void create(rhi::RenderDevice& device) override { painter.emplace(device); }
    void destroy() override { painter.reset(); }
    void draw(rhi::RenderCommandList& list, const rhi::RenderFramebuffer& window) override;

private:
    std::atomic<bool> isOpen = false, showsDebugger = false;
    std::atomic<bool> isLeft = false;  // but has its hold on the desktop still
    OverlayInput input;

    // Of the thread that records.
    std::unique_ptr<Session> session;  // while it is open
    std::vector<Errand> errands;
    DeveloperView wanted;
    PresetEditor presets;

    // Null until the first frame is built, and again after update has ended the Session.
    Shared<std::shared_ptr<const OverlayPicture>> picture;
    std::optional<OverlayPainter> painter;  // of the thread that shows pictures
};

}

// Where the layout can't be kept, it isn't.
Session::Session(OverlayInput& input)
{
    IMGUI_CHECKVERSION();
    ImGui::CreateContext();
    ImGui::StyleColorsDark();
    ImGuiIO& io = ImGui::GetIO();
    io.IniFilename = layoutFile.empty() ? nullptr : layoutFile.c_str();
    // Lets one draw list hold more vertices than 16-bit indices can reach. Whoever paints the
    // overlay must then add the vertex offset of each command.
    io.BackendFlags |= ImGuiBackendFlags_RendererHasVtxOffset;
    letters = copyLetters(*io.Fonts);
    input.connect(io);
}

void Session::beginFrame(OverlayInput& input, const DisplaySize& display)
{
    // ImGui wants a time step above zero, but two frames can fall on the same clock reading.
    constexpr float shortest = 1e-4f;
    ImGuiIO& io = ImGui::GetIO();
    const auto now = Clock::now();
    io.DeltaTime = std::max(std::chrono::duration<float>(now - std::exchange(lastFrame, now)).count(), shortest);
    io.DisplaySize = {float(display.width), float(display.height)};
    // NewFrame works with the input it finds, so the events must be fed before it.
    input.feed(io);
    ImGui::NewFrame();
}

void Session::flyCamera()
{
    const ImGuiIO& io = ImGui::GetIO();
    if (!debugger.camera.isOn || io.WantCaptureMouse || !ImGui::IsMouseDown(ImGuiMouseButton_Middle)) return;
    // Ctrl goes before Alt when both are held; with neither, the camera pans.
    const auto kind = io.KeyCtrl ? FreeCamera::Drag::Dolly : io.KeyAlt ? FreeCamera::Drag::Look : FreeCamera::Drag::Pan;
    // The movement is a share of the window: 192 pixels across a width of 1920 give 0.1, so the
    // same drag counts alike at each window size.
    debugger.camera.drag(kind, {io.MouseDelta.x / io.DisplaySize.x, io.MouseDelta.y / io.DisplaySize.y});
}

// Works out where the game's picture lies in the window, from the configuration and display of
// this frame. Picking and the drawn scene share the result, so a click and a drawn shape agree
// about positions.
static PictureInWindow findPicture(const InspectedRenderer& renderer, const Workload& workload)
{
    const auto& [width, height, rate] = renderer.display;
    const VI& vi = renderer.shown;
    const Configuration& choice = renderer.configuration;
    const DrawSettings settings =
        computeDrawSettings(choice.user, renderer.display, vi.resolution(), vi.pixelAspect(), workload.notes.fillsWindow);
    return {vi, placePicture(vi, settings.resolutionScale, width, height, choice.removeBlackBorders), settings,
            renderer.resources.device.capabilities().maxTextureSize};
}

// A click that meets nothing leaves the list as it was.
void Session::pick(const PictureInWindow& shown, const Workload& workload)
{
    const ImGuiIO& io = ImGui::GetIO();
    if (io.WantCaptureMouse || !ImGui::IsMouseClicked(ImGuiMouseButton_Right)) return;
    // The free camera's movement goes in too, so that a click is tested against the scene as the
    // camera shows it.
    std::vector<CallPlace> places =
        pickDrawCalls(workload, shown, {io.MousePos.x, io.MousePos.y}, makeView(debugger, workload).movement);
    if (places.empty()) return;
    debugger.picked = std::move(places);
    ImGui::OpenPopup(picked_calls);
}

// While the game goes on, its next frame may not have all of them.
void Session::drawPicked(Workload& workload)
{
    if (!ImGui::BeginPopup(picked_calls)) return;
    for (const CallPlace& place : debugger.picked) {
        if (!findCall(workload, place)) continue;
        // findCall has checked all three indices against this workload, so they can be used
        // directly here and for the tint below.
        Projection& projection = workload.framebufferPairs[place.pair].projections[place.projection];
        const std::string label = nameOfPair(place.pair) + " - " + nameOfProjection(projection, place.projection) +
                                  " - Call #" + std::to_string(place.call);
        if (ImGui::Selectable(label.c_str())) debugger.selection = {place, {}, {}};
        // run has called tintDrawCalls before this, so the hovered tint is set last and stands.
        if (ImGui::IsItemHovered()) projection.drawCalls[place.call].highlightColor = hovered_tint;
    }
    ImGui::EndPopup();
}

// What developers see is the scene, unless they look at another image.
std::optional<SceneView> Session::beginDrawing(const PictureInWindow& shown, const Workload& workload)
{
    const DeveloperView view = makeView(debugger, workload);
    std::optional<SceneView> scene = view.image ? std::nullopt : findScene(workload, shown, view.movement);
    // Without a scene the drawing gets an empty view, but its frame is still begun, because the
    // tabs hold a reference to it and run ends it in either case.
    drawing.view = scene ? scene->looks : Debug3D::View{};
    drawing.beginFrame();
    if (scene) addLights(drawing, scene->projection);
    return scene;
}

// Tells whether the debugger is in sight.
bool Session::drawWindow(InspectorFrame& frame)
{
    bool isDebugging = false, isTiming = false;
    ImGui::SetNextWindowSize({620, 640}, ImGuiCond_FirstUseEver);
    ImGui::SetNextWindowPos({20, 20}, ImGuiCond_FirstUseEver);
    if (ImGui::Begin("Game editor") && ImGui::BeginTabBar("##tabs")) {
        const auto tab = [&](const char* name, void (*draw)(InspectorFrame&), ImGuiTabItemFlags flags = 0) {
            if (!ImGui::BeginTabItem(name, nullptr, flags)) return false;
            draw(frame);
            ImGui::EndTabItem();
            return true;
        };
        tab("Configuration", drawConfigurationTab);
        tab("Textures", drawTexturesTab);
        // A selection made in drawPicked arrives here within the same frame and brings this tab to
        // the front.
        isDebugging = tab("Debugger", drawDebuggerTab, debugger.selection ? ImGuiTabItemFlags_SetSelected : 0);
        isTiming = tab("Render", drawRenderTab);
        ImGui::EndTabBar();
    }
    // ImGui wants End after each Begin, even one that returned false; EndTabBar and EndTabItem
    // belong only to a begin that returned true.
    ImGui::End();
    frame.renderer.timings.watch(isTiming);
    return isDebugging;
}

// The order matters. ImGui calls must lie between beginFrame and Render, and the camera moves
// before pick and beginDrawing so that both use its new place. The windows can still add to the
// drawing, so it ends after them. The view is made last and holds what the user changed in this
// frame.
Session::Result Session::run(const InspectedRenderer& renderer, Workload& workload, OverlayInput& input,
                             std::vector<Errand>& errands, PresetEditor& presets, const PresetLibrary::Effects& effects)
{
    tintDrawCalls(workload, debugger);
    beginFrame(input, renderer.display);
    flyCamera();
    const PictureInWindow shown = findPicture(renderer, workload);
    pick(shown, workload);
    drawPicked(workload);
    const std::optional<SceneView> scene = beginDrawing(shown, workload);
    InspectorFrame frame{renderer, workload, debugger, dialogs, drawing, presets, effects, errands, plotted};
    const bool isDebugging = drawWindow(frame);
    presets.draw(dialogs);
    dialogs.draw();
    drawing.endFrame();
    if (scene) drawBehindWindows(drawing, *scene);
    ImGui::Render();
    input.noteWishes(ImGui::GetIO());
    // ImGui's draw data lasts only until the next NewFrame, while another thread may paint this
    // picture later, so it is copied.
    return {std::make_shared<OverlayPicture>(copyOverlay(*ImGui::GetDrawData(), letters)), makeView(debugger, workload),
            isDebugging};
}

bool Inspector::handleEvent(const SDL_Event& event)
{
    const SDL_Scancode key = event.type == SDL_KEYDOWN ? event.key.keysym.scancode : SDL_SCANCODE_UNKNOWN;
    // Without the test for repeats, holding F1 would open and close the windows again and again.
    // Reading event.key is fine here, since key is F1 only for a key press.
    if (key == SDL_SCANCODE_F1 && !event.key.repeat) toggle();
    // An F1 that closes the windows sets isLeft in toggle and gets here with the same event. After
    // a toggle from elsewhere, the next key press does it. The exchange makes leave run once for
    // each closing.
    if (key != SDL_SCANCODE_UNKNOWN && isLeft.exchange(false)) input.leave();
    if (key == SDL_SCANCODE_F1) return true;
    // There it pauses, and the game's own textures are not meant.
    return isOpen && (input.take(event) || (key == SDL_SCANCODE_F4 && showsDebugger));
}

// When it is closed, everything is drawn as the game wants it.
void Inspector::update(Application& application)
{
    // The list is emptied before the first errand runs, so none runs twice. This comes before the
    // test below, so changes made just before closing still take effect.
    for (const Errand& errand : std::exchange(errands, {})) errand(application);
    if (isOpen || !session) return;
    // toggle may come from another thread, so it only sets flags. The Session and its ImGui
    // context end here, on the thread that uses them.
    session.reset();
    picture.set(nullptr);
    wanted = {};
}

void Inspector::inspect(const InspectedRenderer& renderer, Workload& workload)
{
    // This stands before the test of isOpen because presets act on the workload with the windows
    // closed as well.
    const PresetLibrary::Effects& effects = presets.apply(workload);
    if (!isOpen) return renderer.timings.watch(false);
    if (!session) session = std::make_unique<Session>(input);
    const Session::Result result = session->run(renderer, workload, input, errands, presets, effects);
    picture.set(result.picture);
    wanted = result.view;
    showsDebugger = result.showsDebugger;
}

void Inspector::draw(rhi::RenderCommandList& list, const rhi::RenderFramebuffer& window)
{
    if (!isOpen) return;
    // The local pointer keeps the picture alive while it is painted, even if inspect sets a new
    // one meanwhile. It is null when the windows have just opened and no frame is built yet.
    if (const std::shared_ptr<const OverlayPicture> drawn = picture.get()) painter->draw(list, window, *drawn);
}

std::unique_ptr<DeveloperTools> createInspector() { return std::make_unique<Inspector>(); }

}
