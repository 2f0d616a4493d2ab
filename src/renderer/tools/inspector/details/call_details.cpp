/*
 * Draws the inspector's panel for one draw call with ImGui. drawCallDetails runs the sections from
 * top to bottom, and each reads the workload's shared arrays through the ranges and indices that
 * the call holds. Loads and tiles go through drawParts, which unfolds the one that is selected in
 * the debugger. Nothing here changes the workload. Buttons pass their work on to the presets or
 * the dialogs, and do it in the frame in which they are pressed.
 */
#include "renderer/tools/inspector/details/call_details.h"

#include "renderer/draw/render_resources.h"
#include "renderer/record/maths.h"
#include "renderer/record/rdp/draw_calls.h"
#include "renderer/tools/inspector/details/mode_details.h"
#include "renderer/tools/inspector/details/names.h"
#include "renderer/tools/inspector/details/texture_panel.h"
#include "renderer/tools/inspector/widgets.h"
#include "renderer/tools/presets/fields.h"

#include <numeric>

namespace Vantor {

void drawMatrix(const char* caption, const Matrix& matrix)
{
    group(caption, [&] {
        for (const auto& [x, y, z, w] : matrix.rows) ImGui::Text("%f %f %f %f", x, y, z, w);
    });
}

void drawTransformGroup(const char* caption, const TransformGroup& g)
{
    group(caption, [&] {
        ImGui::Text("0x%08X (POS %u ROT %u SCA %u SKEW %u PERSP %u VERT %u TC %u TILE %u LOOKAT %u ORDER %u ASPECT %u EDIT %u)",
                    g.matrixId, g.position, g.rotation, g.scale, g.skew, g.perspective, g.vertices, g.texcoords, g.tile,
                    g.lookAt, g.ordering, g.aspect, g.edit);
    });
}

static void drawChanges(const DrawCall& call)
{
    // Bits from 28 up are ignored, since drawAttributeName is asked for these numbers only.
    constexpr u32 attribute_count = 28;
    if (!call.changes) return;
    group("Draw Attributes Changed", [&] {
        // Bit i stands for attribute i, so a value of 5 lists the attributes 0 and 2.
        for (u32 i = 0; i < attribute_count; ++i)
            if (call.changes >> i & 1) ImGui::TextUnformatted(drawAttributeName(i));
    });
}

static void drawPlacement(const DrawCall& call)
{
    const FixedRect& rect = call.rect;
    // The rectangle is in quarters of a pixel: 642 is shown as 160.50 beside the raw number.
    const auto pixels = [](s32 quarters) { return f64(quarters) / 4; };
    ImGui::Text("Rect: %d %d %d %d (%0.2f %0.2f %0.2f %0.2f)", rect.ulx, rect.uly, rect.lrx, rect.lry, pixels(rect.ulx),
                pixels(rect.uly), pixels(rect.lrx), pixels(rect.lry));
    // The steps are in parts of 1024, so 512 is half a texel for each pixel.
    ImGui::Text("Dsdx: %d (%0.6f)", call.dsdx, f64(call.dsdx) / 1024);
    ImGui::Text("Dtdy: %d (%0.6f)", call.dtdy, f64(call.dtdy) / 1024);
}

// There may be thousands, so only those in sight are written.
static void drawLines(u32 count, const auto& drawLine)
{
    // The clipper works out what is in sight from the height of one line, so drawLine has to write
    // exactly one line of the usual height.
    ImGuiListClipper clipper;
    clipper.Begin(int(count));
    while (clipper.Step())
        for (int i = clipper.DisplayStart; i < clipper.DisplayEnd; ++i) drawLine(u32(i));
}

static void drawVertex(const Workload& workload, u32 face)
{
    // Two numbers are at work: face is the place in the index list and is shown after the #, while
    // v is the vertex found there and indexes the vertex arrays. A vertex that several triangles
    // share appears once for each use.
    const u32 v = workload.faceIndices[face];
    const auto& [x, y, z] = workload.positions[v];
    const auto& [s, t] = workload.texcoords[v];
    const auto& [r, g, b, a] = workload.colors[v];
    const auto& [cx, cy, cz, cw] = workload.transformedPositions[v];
    const auto& [sx, sy, sz, sw] = workload.screenPositions[v];
    ImGui::Text(
        "#%u: INDEX %u POS %0.2f %0.2f %0.2f TC %0.2f %0.2f NORM/COL %u %u %u %u VIEWPROJ %u WORLD %u FOG %u LIGHT %u/%u "
        "LOOKAT %u POS_TF %0.2f %0.2f %0.2f %0.2f POS_SCR %0.2f %0.2f %0.4f",
        face, v, x, y, z, s, t, r, g, b, a, workload.viewProjIndices[v], workload.worldIndices[v], workload.fogIndices[v],
        workload.lightIndices[v], workload.lightCounts[v], workload.lookAtIndices[v], cx, cy, cz, cw, sx, sy, sz);
}

// These vertices have no index list, so v is the place in the arrays itself. Three in a row make a
// triangle.
static void drawRasterisedVertex(const Workload& workload, u32 v)
{
    const auto& [x, y, z, w] = workload.rdpTriPositions[v];
    const auto& [s, t] = workload.rdpTriTexcoords[v];
    const auto& [r, g, b, a] = workload.rdpTriColors[v];
    ImGui::Text("#%u: POS %0.3f %0.3f %0.3f %0.3f TC %0.3f %0.3f COL %0.3f %0.3f %0.3f %0.3f", v, x, y, z, w, s, t, r, g, b, a);
}

// The addresses, the group and the matrix all go by the same world index. The name tells the two
// uses in a call apart.
static void drawWorldMatrix(const Workload& workload, const std::string& name, u32 index)
{
    ImGui::Text("%s matrix segmented address: 0x%08X", name.c_str(), workload.worldSegmentedAddresses[index]);
    ImGui::Text("%s matrix physical address: 0x%08X", name.c_str(), workload.worldPhysicalAddresses[index]);
    drawTransformGroup((name + " matrix group:").c_str(), workload.groupOfWorld(index));
    drawMatrix((name + " matrix:").c_str(), workload.worldTransforms[index]);
}

static void drawGeometry(const Workload& workload, const InspectedCall& inspected)
{
    const DrawCall& call = inspected.call;
    const u32 count = 3 * call.triangleCount;
    ImGui::Text("Triangle count: %u", call.triangleCount);
    // Such a call has no face indices and no world matrices, so the rest of the function doesn't
    // apply to it.
    if (!inspected.projection.usesIndexedVertices())
        return node("Triangle contents", "Triangle contents",
                    [&] { drawLines(count, [&](u32 i) { drawRasterisedVertex(workload, call.firstRdpTriVertex + i); }); });
    ImGui::Text("Face Indices Start: %u", call.firstFaceIndex);
    node("Vertex contents", "Vertex contents",
         [&] { drawLines(count, [&](u32 i) { drawVertex(workload, call.firstFaceIndex + i); }); });
    // The call's vertices may use several matrices, of which the lowest and the highest index are
    // shown. They are the same matrix when the indices are equal.
    node("Min/Max model matrix",
         "Min/Max model matrix: " + std::to_string(call.minWorldIndex) + "/" + std::to_string(call.maxWorldIndex), [&] {
             drawWorldMatrix(workload, "Min", call.minWorldIndex);
             drawWorldMatrix(workload, "Max", call.maxWorldIndex);
         });
}

static void drawFormat(u8 format, u8 size)
{
    showNamed("Color format:", format, format_names);
    showNamed("Pixel size:", size, size_names);
}

static void drawCorners(const TileDescriptor& tile, std::size_t count = 4)
{
    const std::pair<const char*, u16> corners[] = {
        {"Upper left S", tile.uls}, {"Upper left T", tile.ult}, {"Lower right S", tile.lrs}, {"Lower right T", tile.lrt}};
    // Coordinates are in quarters of a texel, so 124 is shown as 31.00. A smaller count leaves out
    // corners from the end of the list, which is why the lower right T stands last.
    for (const auto& [name, value] : std::span(corners).first(count)) ImGui::Text("%s %u (%0.2f)", name, value, f64(value) / 4);
}

static void drawTile(const TileDescriptor& tile)
{
    showNamed("Addressing S", tile.cms, addressing_names);
    showNamed("Addressing T", tile.cmt, addressing_names);
    ImGui::Text("Mask S %u", tile.masks);
    ImGui::Text("Mask T %u", tile.maskt);
    ImGui::Text("Shift S %u", tile.shifts);
    ImGui::Text("Shift T %u", tile.shiftt);
    drawCorners(tile);
    drawFormat(tile.fmt, tile.siz);
    ImGui::Text("Line %u", tile.line);
    ImGui::Text("TMEM %u", tile.tmem);
    ImGui::Text("Palette %u", tile.palette);
}

static void drawLoad(const LoadOperation& load)
{
    // In the order of the values of load.type, which picks the name.
    constexpr std::array types{"Tile", "Block", "TLUT"};
    group("Texture", [&] {
        ImGui::Text("Address: 0x%08X", load.image.address);
        drawFormat(load.image.fmt, load.image.siz);
        ImGui::Text("Width: %u", load.image.width);
    });
    group("Tile", [&] { drawTile(load.tile); });
    group("Operation", [&] {
        showNamed("Type:", load.type, types);
        ImGui::Text("Tile #%u", load.tileNumber);
        // A block load keeps its DXT in the field that holds the lower right T otherwise, so that
        // field is left out of the corners and shown by its other name.
        drawCorners(load.tile, load.type == LoadOperation::Block ? 3 : 4);
        if (load.type == LoadOperation::Block) ImGui::Text("DXT %u", load.tile.lrt);
    });
}

// Searches the operations at the start and the end of each framebuffer pair, and gives the first
// copy with this id or null. The pointer leads into the workload, so it is good only as long as
// those operations stay as they are.
static const TileCopy* findCopy(const Workload& workload, u64 id)
{
    for (const FramebufferPair& pair : workload.framebufferPairs)
        for (const auto* const operations : {&pair.startOperations, &pair.endOperations})
            for (const FramebufferOperation& operation : *operations)
                if (const auto* const copy = std::get_if<TileCopy>(&operation); copy && copy->id == id) return copy;
    return nullptr;
}

static void drawCopy(const TileCopy& copy)
{
    const TileCopyDescriptor& source = copy.source;
    node("Tile Copy", "Tile Copy ID " + std::to_string(copy.id), [&] {
        ImGui::Text("Address %u / 0x%X", source.address, source.address);
        ImGui::Text("Left %u", source.left);
        ImGui::Text("Top %u", source.top);
        // Right and bottom lie just past the copied area, so the plain difference is the size.
        ImGui::Text("Width %u", source.right - source.left);
        ImGui::Text("Height %u", source.bottom - source.top);
    });
}

static void dumpTmem(InspectorFrame& frame, u64 hash)
{
    // The workload keeps just the hash, and the texture behind it may be gone by now. The shared
    // pointer holds on to what was found until its bytes are copied for the dialog.
    const std::shared_ptr<const TextureUpload> source = frame.renderer.resources.textures.findSource(hash);
    if (!source || source->tmem.empty()) return frame.dialogs.tell("The texture isn't there any more.");
    frame.dialogs.save(hashToString(hash) + ".bin", {source->tmem.begin(), source->tmem.end()});
}

static void drawSampledTile(InspectorFrame& frame, const DrawCall& call, const DrawCallTile& tile)
{
    drawTile(tile.descriptor);
    ImGui::Text("Sample Width %u", tile.sampleWidth);
    ImGui::Text("Sample Height %u", tile.sampleHeight);
    // A range that is inside out holds no texture coordinates, so it isn't shown.
    if (tile.minS <= tile.maxS && tile.minT <= tile.maxT) {
        ImGui::Text("Min Texcoord: %d %d", tile.minS, tile.minT);
        ImGui::Text("Max Texcoord: %d %d", tile.maxS, tile.maxT);
    }
    // Such a tile takes its content from a copy of the framebuffer, so there is no texture to show
    // or dump by its hash. If the copy isn't found, just the descriptor and sizes appear.
    if (tile.usesTileCopy) {
        if (const TileCopy* const copy = findCopy(frame.workload, tile.copy.copyId)) drawCopy(*copy);
        return;
    }
    // The filter is in two bits of the high word, and zero there means none: 0x2000 gives 2, which
    // is filtered. The copy cycle doesn't filter, whatever the bits say.
    const bool isFiltered = (call.otherMode.high >> 12 & 3) != 0 && call.otherMode.cycle() != Cycle::Copy;
    drawTexturePanel(frame, tile.hash, isFiltered ? ReplacementShift::Auto : ReplacementShift::None);
    if (ImGui::Button("Dump TMEM")) dumpTmem(frame, tile.hash);
}

// A list of the call's, in which the selected one is unfolded and scrolled to.
static void drawParts(const char* name, std::span<const u32> numbers, const InspectedCall& inspected,
                      std::optional<u32> selected, const auto& drawPart)
{
    // The position counts within the call and is what the label shows. The number is the place in
    // the workload's array, by which the part is read and compared with the selection.
    forEachWithId(numbers, [&](int position, u32 number) {
        // Applies to the next node, so nothing may be drawn in between. It is set on both
        // outcomes: as long as the call counts as selected, the other parts are folded, and
        // without a selected part they all are.
        if (inspected.isSelected) ImGui::SetNextItemOpen(selected == number);
        node(name, std::string(name) + " #" + std::to_string(position) + ":", [&] {
            // Runs inside the unfolded node, which is the selected part. Zero brings it to the top
            // of the view.
            if (inspected.isSelected) ImGui::SetScrollHereY(0);
            drawPart(number);
        });
    });
}

// The numbers of a run in one of the workload's arrays: 40 and 3 give 40, 41, 42. A count of zero
// gives an empty list, for which nothing is drawn.
static std::vector<u32> numbersFrom(u32 first, u32 count)
{
    std::vector<u32> numbers(count);
    std::iota(numbers.begin(), numbers.end(), first);
    return numbers;
}

static void drawColors(const DrawCall& call, const Image& colorImage)
{
    const RDPParams& colors = call.colors;
    const auto drawColor = [](const char* name, const Float4& color) {
        // A square as high as a line of text, half of which shows the color with its transparency.
        ImGui::ColorButton(name, {color[0], color[1], color[2], color[3]}, ImGuiColorEditFlags_AlphaPreviewHalf,
                           {ImGui::GetTextLineHeight(), ImGui::GetTextLineHeight()});
        ImGui::SameLine();
        ImGui::Text("%s: %f %f %f %f", name, color[0], color[1], color[2], color[3]);
    };
    drawColor("Prim color", colors.primColor);
    ImGui::Text("Prim LOD (Frac/Min): %f %f", colors.primLOD[0], colors.primLOD[1]);
    ImGui::Text("Prim depth (Z/DZ): %f %f", colors.primDepth[0], colors.primDepth[1]);
    drawColor("Env color", colors.envColor);
    drawColor("Fog color", colors.fogColor);
    // The fill color is raw bits whose meaning depends on the pixel size of the image that is
    // drawn to, so it has to be decoded with that image at hand.
    drawColor("Fill color", decodeFillColor(call.fillColor, colorImage.siz));
    drawColor("Blend color", colors.blendColor);
    const auto& k = colors.convertK;
    ImGui::Text("Convert K: %d %d %d %d %d %d", k[0], k[1], k[2], k[3], k[4], k[5]);
    ImGui::Text("Key center: %f %f %f", colors.keyCenter[0], colors.keyCenter[1], colors.keyCenter[2]);
    ImGui::Text("Key scale: %f %f %f", colors.keyScale[0], colors.keyScale[1], colors.keyScale[2]);
    const FixedRect& scissor = call.scissor.rect;
    // Left in quarters of a pixel, unlike the placement's rectangle, which is shown both ways.
    ImGui::Text("Scissor: %d %d %d %d", scissor.ulx, scissor.uly, scissor.lrx, scissor.lry);
    ImGui::Text("Scissor Mode: %u", call.scissor.mode);
}

// As the presets want it.
static void drawMaterial(const MaterialAttributes& material)
{
    node("Material", "Material", [&] { showFields(material_attributes, material); });
}

static void drawShaderButtons(InspectorFrame& frame, const DrawCall& call)
{
    // Render parameters are stored by the call's index in the workload.
    const RenderParams& state = frame.workload.renderParams[call.callIndex];
    // The shader is generated only on a press, since this runs for each frame of the inspector.
    // Both stages are made together and one of them is kept.
    if (ImGui::Button("Dump Pixel Shader")) frame.dialogs.save("pixel.glsl", generateGlsl(state).pixel);
    ImGui::SameLine();
    if (ImGui::Button("Dump Vertex Shader")) frame.dialogs.save("vertex.glsl", generateGlsl(state).vertex);
}

void drawCallDetails(InspectorFrame& frame, const InspectedCall& inspected)
{
    const DrawCall& call = inspected.call;
    // Without a selection a default one stands in, so that its load and tile can be read below
    // without a test.
    const auto selection = frame.debugger.selection.value_or(DebuggerState::Selection{});
    if (ImGui::Button("Create draw call mod")) frame.presets.createFromDrawCall(makeDrawCallKey(frame.workload, call));
    drawChanges(call);
    // The rectangle and its texture steps say something about calls in a rectangle projection
    // only.
    if (inspected.projection.type == Projection::Rectangle) drawPlacement(call);
    drawGeometry(frame.workload, inspected);
    // A call's loads lie next to each other in the workload, as its tiles do, so a first number
    // and a count describe them.
    drawParts("Load operation", numbersFrom(call.firstLoad, call.loadCount), inspected, selection.load,
              [&](u32 number) { drawLoad(frame.workload.loadOperations[number]); });
    drawParts("Texture tile", numbersFrom(call.firstTile, call.tileCount), inspected, selection.tile,
              [&](u32 number) { drawSampledTile(frame, call, frame.workload.drawCallTiles[number]); });
    drawModes(call);
    // The image comes from the framebuffer pair, because the call itself doesn't hold the format
    // it draws to.
    drawColors(call, inspected.pair.colorImage);
    // The list may be empty, and then there is no material to show. Otherwise it needs an entry at
    // the call's index.
    if (!frame.effects.materials.empty()) drawMaterial(frame.effects.materials[call.callIndex]);
    drawShaderButtons(frame, call);
}

}
