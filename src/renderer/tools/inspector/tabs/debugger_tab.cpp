#include "renderer/tools/inspector/details/call_details.h"
#include "renderer/tools/inspector/details/names.h"
#include "renderer/tools/inspector/details/texture_panel.h"
#include "renderer/tools/inspector/details/vi_details.h"
#include "renderer/tools/inspector/view/overlay_input.h"
#include "renderer/tools/inspector/view/tints.h"
#include "renderer/tools/inspector/widgets.h"

namespace Vantor {

static void drawControls(DebuggerState& state, const Workload& workload)
{
    if (ImGui::Button(state.isPaused ? "Resume (F4)" : "Pause (F4)") || ImGui::IsKeyPressed(ImGuiKey_F4))
        state.isPaused = !state.isPaused;
    const int lastPair = int(workload.framebufferPairs.size()) - 1, calls = int(workload.drawCallCount);
    ImGui::PushItemWidth(ImGui::GetContentRegionAvail().x * 0.5f);
    ImGui::SliderInt("View Framebuffer", &state.viewedPair, -1, lastPair);
    state.viewedPair = std::clamp(state.viewedPair, -1, lastPair);
    ImGui::BeginDisabled(state.viewedPair < 0);
    ImGui::Checkbox("View Depth Buffer", &state.showsDepth);
    ImGui::EndDisabled();
    ImGui::SliderInt("View Draw Call", &state.lastCall, -1, calls);
    state.lastCall = std::clamp(state.lastCall, -1, calls);
    ImGui::SliderFloat("Interpolation Weight", &state.weight, 0, 1);
    ImGui::PopItemWidth();
    ImGui::Checkbox("View Transform Groups", &state.showsTransformGroups);
    ImGui::SameLine();
    ImGui::Checkbox("View Native Samplers", &state.showsNativeSamplers);
}

static void drawStatistics(const Workload& workload)
{
    u32 triangles = 0, syncs = !workload.framebufferPairs.empty();
    for (const FramebufferPair& pair : workload.framebufferPairs) {
        syncs += &pair != &*workload.framebufferPairs.begin() && pair.needsSync;
        for (const Projection& projection : pair.projections)
            for (const DrawCall& call : projection.drawCalls) triangles += call.triangleCount;
    }
    ImGui::NewLine();
    ImGui::TextUnformatted("Frame stats");
    ImGui::Text("Draw calls: %u", workload.drawCallCount);
    ImGui::Text("Triangles: %u", triangles);
    ImGui::Text("Framebuffer Pairs: %zu", workload.framebufferPairs.size());
    ImGui::Text("RDRAM Synchronizations: %u", syncs);
    ImGui::NewLine();
}

static void drawCamera(FreeCamera& camera, const Workload& workload)
{
    if (ImGui::Checkbox("Free Camera Enabled", &camera.isOn) && camera.isOn) camera.copyFrom(workload);
    if (!camera.isOn) return;
    constexpr f32 degree = 0.0174532925f;
    ImGui::SameLine();
    ImGui::TextDisabled("(near %.1f, far %.1f, field of view %.0f)", camera.nearPlane, camera.farPlane,
                        camera.fieldOfView / degree);
    ImGui::TextDisabled("Drag with the middle button to pan, with Ctrl to move, with Alt to look around.");
}

static void drawWarnings(InspectorFrame& frame)
{
    forEachWithId(frame.workload.warnings, [&](int, const Warning& warning) {
        if (!ImGui::Selectable(warning.message.c_str())) return;
        if (const auto found = findWarned(frame.workload, warning)) frame.debugger.selection = found;
    });
}

static void drawBackgrounds(InspectorFrame& frame)
{
    const bool isOpen = ImGui::CollapsingHeader("S2D Commands");
    if (ImGui::IsItemHovered())
        for (const CallRange& range : frame.workload.callRanges) tint(frame.workload, range, hovered_tint);
    if (!isOpen) return;
    indented([&] {
        forEachWithId(frame.workload.callRanges, [&](int number, const CallRange& range) {
            const bool isUnfolded = ImGui::CollapsingHeader(("Command #" + std::to_string(number)).c_str());
            if (ImGui::IsItemHovered()) tint(frame.workload, range, hovered_tint);
            if (isUnfolded) drawTexturePanel(frame, range.tag, ReplacementShift::Auto);
        });
    });
}

static void drawRecords(const Workload& workload)
{
    const auto list = [](const char* name, const auto& records, const auto& drawRecord) {
        if (!records.empty()) header(name, [&] { forEachWithId(records, drawRecord); });
    };
    list("Fog", workload.fogs,
         [](int i, const RSPFog& fog) { ImGui::Text("Fog #%d: Mul %f Offset %f", i, fog.mul, fog.offset); });
    list("Lights", workload.lights, [](int i, const RSPLight& light) {
        const auto& [x, y, z] = light.posDir;
        const auto& [r, g, b] = light.col;
        const auto& [rc, gc, bc] = light.colc;
        ImGui::Text("Light #%d: DirPos %f %f %f COL %f %f %f COLC %f %f %f KC %u KL %u KQ %u", i, x, y, z, r, g, b, rc, gc, bc,
                    light.kc, light.kl, light.kq);
    });
    list("LookAt", workload.lookAts, [](int i, const RSPLookAt& lookAt) {
        ImGui::Text("LookAt #%d: X %f %f %f Y %f %f %f", i, lookAt.x[0], lookAt.x[1], lookAt.x[2], lookAt.y[0], lookAt.y[1],
                    lookAt.y[2]);
    });
    list("Modify", workload.modifyPositions, [](int, const std::array<u32, 2>& change) {
        const char* const kind = change[0] >> 31 ? "Line corner" : change[0] & 1 ? "Modify Z" : "Modify XY";
        ImGui::Text("%s #%u: %u (Raw value)", kind, (change[0] & 0x7FFFFFFF) >> 1, change[1]);
    });
}

static void drawImages(const FramebufferPair& pair)
{
    constexpr std::array reasons{"No valid reason provided.",
                                 "The next framebuffer pair samples from this color image.",
                                 "The next framebuffer pair samples from this depth image.",
                                 "The color image was changed.",
                                 "The depth image was changed.",
                                 "All display lists were processed."};
    ImGui::Text("Display List Address: 0x%08X", pair.displayListAddress);
    ImGui::Text("Display List Counter: %llu", static_cast<unsigned long long>(pair.displayListCount));
    showNamed("Flush Reason:", u32(pair.flushReason), reasons);
    ImGui::NewLine();
    group("Color:", [&] {
        ImGui::Text("Address: %u / 0x%X", pair.colorImage.address, pair.colorImage.address);
        showNamed("Color format:", pair.colorImage.fmt, format_names);
        showNamed("Pixel size:", pair.colorImage.siz, size_names);
        ImGui::Text("Width: %u", pair.colorImage.width);
    });
    group("Depth:", [&] {
        ImGui::Text("Address: %u / 0x%X", pair.depthImage, pair.depthImage);
        ImGui::Text("Read: %d", pair.readsDepth);
        ImGui::Text("Write: %d", pair.writesDepth);
    });
    for (const auto& [name, area] : {std::pair{"Color", pair.drawColorArea}, {"Depth", pair.drawDepthArea}})
        ImGui::Text("Draw %s Area: %d %d %d %d", name, area.ulx, area.uly, area.lrx, area.lry);
}

static void drawOperation(const RamChanges& changes)
{
    ImGui::TextUnformatted("WriteChanges");
    ImGui::Text("Address: 0x%08X", changes.address);
    ImGui::Text("Tile ID: %llu", static_cast<unsigned long long>(changes.textureId));
}

static void drawOperation(const TileCopy& copy)
{
    const TileCopyDescriptor& source = copy.source;
    ImGui::TextUnformatted("CreateTileCopy");
    ImGui::Text("Address (Operation): 0x%08X", source.address);
    ImGui::Text("Tile ID: %llu", static_cast<unsigned long long>(copy.id));
    ImGui::Text("Address (Tile): 0x%08X", source.address);
    ImGui::Text("Left: %u", source.left);
    ImGui::Text("Top: %u", source.top);
    ImGui::Text("Right: %u", source.right);
    ImGui::Text("Bottom: %u", source.bottom);
    showNamed("Pixel Size:", source.siz, size_names);
    showNamed("Pixel Format:", source.fmt, format_names);
}

static void drawOperation(const Reinterpretation& reading)
{
    ImGui::TextUnformatted("ReinterpretTile");
    ImGui::Text("Source Tile ID: %llu", static_cast<unsigned long long>(reading.sourceId));
    showNamed("Source Pixel Size:", reading.sourceSiz, size_names);
    showNamed("Source Pixel Format:", reading.sourceFmt, format_names);
    ImGui::Text("Destination Tile ID: %llu", static_cast<unsigned long long>(reading.id));
    showNamed("Destination Pixel Size:", reading.siz, size_names);
    showNamed("Destination Pixel Format:", reading.fmt, format_names);
    ImGui::Text("UL Scale S: %d", reading.scalesLeft);
    ImGui::TextUnformatted("UL Scale T: 1");  // another format has other columns, but the same rows
    ImGui::Text("Texel Shift: %u %u", reading.texelShift[0], reading.texelShift[1]);
    ImGui::Text("Texel Mask: 0x%X 0x%X", reading.texelMask[0], reading.texelMask[1]);
    ImGui::Text("TLUT Hash: 0x%016llx", static_cast<unsigned long long>(reading.paletteHash));
}

static void drawOperations(const char* name, const std::vector<FramebufferOperation>& operations)
{
    if (operations.empty()) return;
    node(name, name, [&] {
        forEachWithId(operations, [&](int number, const FramebufferOperation& operation) {
            node("Operation", "Operation #" + std::to_string(number),
                 [&] { std::visit([](const auto& known) { drawOperation(known); }, operation); });
        });
    });
}

static void drawLights(const Workload& workload, const Projection& projection)
{
    node("Lights", "Lights", [&] {
        const auto [r, g, b] = workload.lightsOf(projection).averageAmbient();
        ImGui::Text("Ambient light of the game: %f %f %f", r, g, b);
        forEachWithId(projection.lights, [](int i, const LightDescription& light) {
            node("Light", "Light #" + std::to_string(i), [&] { showFields(light_fields, light); });
        });
    });
}

static void drawView(const Workload& workload, const Projection& projection)
{
    const FixedRect& scissor = projection.scissor;
    ImGui::Text("Scissor: %d %d %d %d", scissor.ulx, scissor.uly, scissor.lrx, scissor.lry);
    if (!projection.usesIndexedVertices()) return;
    const u32 index = projection.transformsIndex;
    const auto& [scale, scalePad, translate, translatePad] = workload.viewports[index];
    const std::array<s16, 4>& ratios = workload.clipRatios[index];
    const FixedRect area = computeViewportRect(workload.viewports[index], ratios);
    ImGui::Text("Viewport Scale: %f %f %f", scale[0], scale[1], scale[2]);
    ImGui::Text("Viewport Translate: %f %f %f", translate[0], translate[1], translate[2]);
    ImGui::Text("Viewport Clip Ratios: %d %d %d %d", ratios[0], ratios[1], ratios[2], ratios[3]);
    ImGui::Text("Viewport Rect: %d %d %d %d", area.ulx, area.uly, area.lrx, area.lry);
    drawTransformGroup("Matrix group:", workload.groupOfViewProj(index));
    drawMatrix("View (estimate):", workload.viewTransforms[index]);
    drawMatrix("Projection (estimate):", workload.projTransforms[index]);
    drawMatrix("Merged projection (RSP):", workload.viewProjTransforms[index]);
    drawLights(workload, projection);
}

// One of the tree. While something is selected, only the way there is unfolded. What the mouse is over shines in the picture.
static bool drawBranch(const DebuggerState& state, const std::string& label, bool isOnWay, const auto& tintIt)
{
    if (state.selection) ImGui::SetNextItemOpen(isOnWay);
    const bool isOpen = ImGui::CollapsingHeader(label.c_str());
    if (ImGui::IsItemHovered()) tintIt();
    return isOpen;
}

static void drawProjection(InspectorFrame& frame, u32 pairNumber, u32 number)
{
    FramebufferPair& pair = frame.workload.framebufferPairs[pairNumber];
    Projection& projection = pair.projections[number];
    const auto isOnWay = [&](const CallPlace& place) {
        return frame.debugger.selection && frame.debugger.selection->place == place;
    };
    drawView(frame.workload, projection);
    forEachWithId(projection.drawCalls, [&](int i, DrawCall& call) {
        const bool isSelected = isOnWay({pairNumber, number, u32(i)});
        const bool isOpen =
            drawBranch(frame.debugger, "Call #" + std::to_string(i), isSelected, [&] { call.highlightColor = hovered_tint; });
        if (isSelected) ImGui::SetScrollHereY(0);
        if (isOpen) indented([&] { drawCallDetails(frame, {pair, projection, call, isSelected}); });
    });
}

static void drawPairs(InspectorFrame& frame)
{
    const std::optional<DebuggerState::Selection>& selection = frame.debugger.selection;
    forEachWithId(frame.workload.framebufferPairs, [&](int i, FramebufferPair& pair) {
        const bool isOnWay = selection && selection->place.pair == u32(i);
        if (!drawBranch(frame.debugger, nameOfPair(std::size_t(i)), isOnWay, [&] { tint(pair, hovered_tint); })) return;
        indented([&] {
            drawImages(pair);
            drawOperations("Framebuffer Operations (Start)", pair.startOperations);
            drawOperations("Framebuffer Operations (End)", pair.endOperations);
            forEachWithId(pair.projections, [&](int k, Projection& projection) {
                if (drawBranch(frame.debugger, nameOfProjection(projection, std::size_t(k)),
                               isOnWay && selection->place.projection == u32(k), [&] { tint(projection, hovered_tint); }))
                    indented([&] { drawProjection(frame, u32(i), u32(k)); });
            });
        });
    });
}

void drawDebuggerTab(InspectorFrame& frame)
{
    const bool hadSelection = frame.debugger.selection.has_value();
    ImGui::BeginChild("##debugger");
    drawControls(frame.debugger, frame.workload);
    drawStatistics(frame.workload);
    drawCamera(frame.debugger.camera, frame.workload);
    header("VI", [&] { drawRegisters(frame.renderer.shown); });
    if (!frame.workload.warnings.empty()) header("Warnings", [&] { drawWarnings(frame); });
    if (!frame.workload.callRanges.empty()) drawBackgrounds(frame);
    drawRecords(frame.workload);
    header("Scene preset", [&] { showFields(scene_fields, frame.effects.presetScene); });
    ImGui::NewLine();
    drawPairs(frame);
    ImGui::EndChild();
    if (hadSelection) frame.debugger.selection.reset();
}

}
