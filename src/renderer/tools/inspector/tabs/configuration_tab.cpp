/*
 * Draws the settings of the renderer and turns edits into errands, without touching the running
 * configuration. The tab works on a copy, and each helper draws its widgets and returns whether
 * one of them changed. Edits of the user's settings are validated and go to
 * Application::configure, while the emulator, enhancement and presentation settings go to
 * Application::change. Both wait in the frame's errands until Inspector::update runs them.
 */
#include "renderer/present/application.h"
#include "renderer/tools/inspector/frame.h"
#include "renderer/tools/inspector/widgets.h"

namespace Vantor {

static void drawHeading(const char* text)
{
    ImGui::NewLine();
    ImGui::Separator();
    ImGui::TextUnformatted(text);
    ImGui::Separator();
}

static bool drawGraphicsAPI(UserConfiguration& user)
{
    constexpr std::array names{"D3D12", "Vulkan", "Metal", "Automatic"};
    const bool isChanged = choose("Graphics API", user.graphicsAPI, names);
    // An API that the platform lacks can still be picked here; only the text below tells of it.
    if (!UserConfiguration::isGraphicsAPIAvailable(user.graphicsAPI))
        ImGui::TextUnformatted("This API is not available on this platform!");
    else if (UserConfiguration::resolveGraphicsAPI(user.graphicsAPI) != UserConfiguration::GraphicsAPI::Vulkan)
        ImGui::TextUnformatted("You must restart the application for this change to be applied.");
    return isChanged;
}

static bool drawAntialiasing(UserConfiguration& user, const InspectedRenderer& renderer)
{
    // The enum's value is the index into these names, so both must keep the same order.
    constexpr std::array names{"None", "MSAA 2X", "MSAA 4X", "MSAA 8X"};
    const rhi::RenderDevice& device = renderer.resources.device;
    // Colour and depth are sampled together, so only counts that both formats allow are left.
    const u32 counts =
        device.sampleCounts(colorBufferFormat(renderer.resources.library.usesHDR)) & device.sampleCounts(depthBufferFormat);
    bool isChanged = false;
    ImGui::BeginDisabled(!device.capabilities().habits.hasSamplePositions);
    if (ImGui::BeginCombo("Antialiasing", names[std::size_t(user.antialiasing)])) {
        for (std::size_t i = 0; i < names.size(); ++i) {
            // Bit i stands for 1 << i samples, and the shift binds before the &. With counts at 5,
            // bits 0 and 2 are set, so "None" and "MSAA 4X" are offered. The others aren't drawn
            // at all, because Selectable is never reached.
            if (!(counts & 1u << i) || !ImGui::Selectable(names[i], user.antialiasing == UserConfiguration::Antialiasing(i)))
                continue;
            user.antialiasing = UserConfiguration::Antialiasing(i);
            isChanged = true;
        }
        ImGui::EndCombo();
    }
    ImGui::EndDisabled();
    return isChanged;
}

static bool drawPicture(UserConfiguration& user)
{
    constexpr std::array resolutions{"Original", "Window Integer Scale", "Manual"};
    bool isChanged = choose("Resolution Mode", user.resolution, resolutions);
    // The number is shown only in this mode, from the very frame in which the mode is picked. In
    // other modes it keeps its value.
    if (user.resolution == UserConfiguration::Resolution::Manual)
        isChanged |= ImGui::InputDouble("Resolution Multiplier", &user.resolutionMultiplier);
    // With || in place of |, the second widget would be skipped, and vanish for a frame, whenever
    // something before it had changed.
    return isChanged | ImGui::InputInt("Downsample Multiplier", &user.downsampleMultiplier);
}

// The same pair of mode and number twice: once for the usual aspect ratio, once for the extended
// GBI. Each has its own target, so one can be manual while the other isn't.
static bool drawShape(UserConfiguration& user)
{
    constexpr std::array ratios{"Original", "Expand", "Manual"};
    bool isChanged = choose("Aspect Ratio Mode", user.aspectRatio, ratios);
    if (user.aspectRatio == UserConfiguration::AspectRatio::Manual)
        isChanged |= ImGui::InputDouble("Aspect Ratio", &user.aspectTarget);
    isChanged |= choose("Extended GBI Aspect Ratio Mode", user.extAspectRatio, ratios);
    if (user.extAspectRatio == UserConfiguration::AspectRatio::Manual)
        isChanged |= ImGui::InputDouble("Extended GBI Aspect Ratio", &user.extAspectTarget);
    return isChanged;
}

static bool drawRates(UserConfiguration& user)
{
    constexpr std::array rates{"Original", "Display", "Manual"};
    bool isChanged = choose("Refresh Rate Mode", user.refreshRate, rates);
    if (user.refreshRate == UserConfiguration::RefreshRate::Manual)
        isChanged |= ImGui::InputInt("Refresh Rate Target", &user.refreshRateTarget);
    return isChanged;
}

// Each result is joined with |= and not with ||, so all widgets are drawn in each frame, whichever
// of them changed.
static bool drawUserConfiguration(UserConfiguration& user, const InspectedRenderer& renderer)
{
    constexpr std::array filters{"Nearest", "Linear", "Pixel Scaling"};
    constexpr std::array upscaling{"Original", "Scaled Only", "All"};
    constexpr std::array formats{"Standard", "High", "Automatic"};
    constexpr std::array resolves{"Disabled", "Enabled", "Automatic"};
    bool isChanged = drawGraphicsAPI(user);
    isChanged |= drawPicture(user);
    isChanged |= drawAntialiasing(user, renderer);
    isChanged |= choose("Filtering", user.filtering, filters);
    isChanged |= drawShape(user);
    isChanged |= choose("Upscale 2D Mode", user.upscale2D, upscaling);
    isChanged |= drawRates(user);
    isChanged |= choose("Color Format", user.internalColorFormat, formats);
    isChanged |= choose("Hardware Resolve", user.hardwareResolve, resolves);
    isChanged |= ImGui::Checkbox("Three-Point Filtering", &user.threePointFiltering);
    return isChanged | ImGui::Checkbox("High Performance State", &user.idleWorkActive);
}

static bool drawEmulatorConfiguration(EmulatorConfiguration& emulator)
{
    bool isChanged = false;
    group("Dither", [&] {
        isChanged |= ImGui::Checkbox("Post Blend Noise", &emulator.postBlendNoise);
        isChanged |= ImGui::Checkbox("Post Blend Noise Negative", &emulator.postBlendNoiseNegative);
    });
    group("Framebuffer", [&] {
        isChanged |= ImGui::Checkbox("Render to RAM", &emulator.renderToRam);
        isChanged |= ImGui::Checkbox("Copy with GPU", &emulator.copyWithGpu);
    });
    return isChanged;
}

// Takes the whole Configuration, because presentationMode and removeBlackBorders lie beside the
// enhancement part and not in it.
static bool drawEnhancementConfiguration(Configuration& choice)
{
    constexpr std::array modes{"Console", "Skip Buffering", "Present Early"};
    EnhancementConfiguration& enhancement = choice.enhancement;
    bool isChanged = false;
    const auto box = [&](const char* label, bool& value) { isChanged |= ImGui::Checkbox(label, &value); };
    group("Framebuffer", [&] { box("Reinterpretation Fix ULS", enhancement.reinterpretationFixUls); });
    group("Presentation", [&] {
        // ImGui hides what follows ## but makes it part of the ID, so the label reads "Mode".
        isChanged |= choose("Mode##Presentation", choice.presentationMode, modes);
        box("Remove Black Borders", choice.removeBlackBorders);
    });
    group("Rect", [&] { box("Fix LR with Scissor", enhancement.rectFixLrWithScissor); });
    group("F3DEX", [&] { box("Force Branch", enhancement.f3dexForceBranch); });
    group("S2DEX", [&] {
        box("Fix Bilerp Mismatch", enhancement.s2dexFixBilerpMismatch);
        box("Framebuffer Fast Path", enhancement.framebufferFastPath);
    });
    group("Textures", [&] { box("Scale LOD", enhancement.textureScaleLod); });
    return isChanged;
}

void drawConfigurationTab(InspectorFrame& frame)
{
    // A copy for this frame only. An edit is lost with it unless it is pushed as an errand, and
    // the widgets show the new value once the renderer's configuration holds it.
    Configuration choice = frame.renderer.configuration;
    ImGui::PushItemWidth(ImGui::GetContentRegionAvail().x * 0.5f);
    drawHeading("User Configuration (persistent)");
    if (drawUserConfiguration(choice.user, frame.renderer)) {
        // Done before the capture, so that the errand carries the values as validate leaves them.
        choice.user.validate();
        // The settings are captured by value, since choice is gone by the time the errand runs.
        frame.errands.push_back([user = choice.user](Application& application) { application.configure(user); });
    }
    drawHeading("Emulator Configuration (not persistent)");
    const bool changesEmulator = drawEmulatorConfiguration(choice.emulator);
    drawHeading("Enhancement Configuration (not persistent)");
    const bool changesEnhancement = drawEnhancementConfiguration(choice);
    // Both results were stored first, so neither group of widgets is skipped and one errand serves
    // for both.
    if (changesEmulator || changesEnhancement)
        frame.errands.push_back([choice](Application& application) {
            // Copies just these four parts. choice.user is left out, because it has its own
            // errand, and copying all of choice could put older settings back over newer ones.
            application.change([&](Configuration& changed) {
                changed.emulator = choice.emulator;
                changed.enhancement = choice.enhancement;
                changed.presentationMode = choice.presentationMode;
                changed.removeBlackBorders = choice.removeBlackBorders;
            });
        });
    ImGui::PopItemWidth();
}

}
