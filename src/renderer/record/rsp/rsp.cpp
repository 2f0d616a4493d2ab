/*
 * Keeps the state that display lists set before they load vertices: segments, modes, viewport,
 * lights and fog. Setters write draw state through calls.change, which names the attribute
 * touched, or store a value here and raise its changed flag. Addresses pass through the segment
 * table before memory is read, and a record that memory does not hold leaves the old state in
 * place. Other modes and image addresses are handed on to the RDP.
 */
#include "renderer/record/rsp/rsp.h"

#include <cmath>

namespace Vantor {

void RSP::reset()
{
    constexpr u32 first_geometry_mode = 0x00800000, first_other_mode = 0x00080CFF;
    segments = {};
    modelView.reset();
    projection.reset();
    modelViewProj = {};
    modelViewProjChanged = modelViewProjInserted = false;
    viewport.reset({{}, no_origin, no_origin});
    clipRatios = {1, 1, -1, -1};
    savedGeometryModes.reset();
    maskGeometryBits(0, first_geometry_mode);
    otherModes.reset({0, first_other_mode});
    texture = {};
    textureScaleS = textureScaleT = 0;
    setObjectRenderMode(0);
    lights = {};
    calls.change(DrawAttribute::Lights);
    lookAt = {};
    fog = {};
    vertexColorBase = 0;
    resetExtended();
    // Raises the changed flags, so that the defaults above count as new.
    forgetRecords();
}

void RSP::resetExtended()
{
    modelViewGroups = projectionGroups = {};
    viewportAlign = {};
    viewport->leftOrigin = viewport->rightOrigin = no_origin;
    extViewMatrix = extProjMatrix = extWorldMatrix = identity;
    positionSources = {};
    forceBranch = false;
    calls.change(DrawAttribute::Extended).vertexTestIndex = 0;
}

void RSP::forgetRecords()
{
    // A matrix that the list inserted is not the product of the stacks, so it must not be computed
    // anew.
    modelViewProjChanged |= !modelViewProjInserted;
    projectionChanged = viewportChanged = lightsChanged = lookAtChanged = fogChanged = true;
    // Slots point into the former workload and hold nothing until vertices are loaded again.
    vertexIndices.fill(no_vertex);
    usedVertices.reset();
}

void RSP::setMicrocode(const GBIDescriptor& descriptor, const GBIConstants& meanings)
{
    microcode = descriptor;
    constants = meanings;
    DrawState& draw = calls.change(DrawAttribute::GeometryMode);
    draw.cullBothMask = constants.cullBoth;
    draw.shadingSmoothMask = constants.shadingSmooth;
    draw.noNearClipping = microcode.noNearClipping;
}

u32 RSP::fromSegmented(u32 address) const
{
    // Bits 24 to 27 choose the segment. With segment 6 at 0x200000, 0x06001000 becomes 0x201000.
    return rdp.isExtended(address) ? address : (address & 0xFFFFFF) + segments[address >> 24 & 15];
}

// The console fetches whole words only. Extended memory is not the console's, and is read where it is named.
u32 RSP::fromSegmentedMasked(u32 address, u32 alignment) const
{
    const u32 whole = fromSegmented(address);
    // The alignment must be a power of two: with 8, 0x1005 becomes 0x1000.
    return rdp.physical(rdp.isExtended(whole) ? whole : whole & ~(alignment - 1));
}

void RSP::maskGeometryBits(u32 keep, u32 set)
{
    u32& mode = calls.change(DrawAttribute::GeometryMode).geometryMode;
    mode = (mode & keep) | set;
}

void RSP::pushGeometryMode()
{
    // The current mode lives in the draw state, so it is copied to the top only now. A pop
    // uncovers this copy and writes it back.
    savedGeometryModes.top() = geometryMode();
    savedGeometryModes.push();
}

void RSP::popGeometryMode()
{
    if (savedGeometryModes.pop()) maskGeometryBits(0, savedGeometryModes.top());
}

void RSP::setOtherMode(const OtherMode& mode)
{
    otherModes.top() = mode;
    rdp.setOtherMode(mode);
}

static void setField(u32& word, u32 length, u32 shift, u32 data)
{
    // 64 bits allow a length or shift of 32, which would be undefined for a u32.
    const u64 ones = (u64(1) << std::min(length, 32u)) - 1;
    // The data must already stand in its place. Length 2 and shift 20 clear 0x300000, then all of
    // data is set, even bits outside the field.
    word = data | (word & ~u32(ones << std::min(shift, 32u)));
}

void RSP::setOtherModeL(u32 length, u32 shift, u32 data)
{
    setField(otherModes->low, length, shift, data);
    rdp.setOtherMode(otherModes.top());
}

void RSP::setOtherModeH(u32 length, u32 shift, u32 data)
{
    setField(otherModes->high, length, shift, data);
    rdp.setOtherMode(otherModes.top());
}

void RSP::popOtherMode()
{
    if (otherModes.pop()) rdp.setOtherMode(otherModes.top());
}

void RSP::setTexture(u32 tile, u32 levels, bool on, u16 scaleS, u16 scaleT)
{
    // The command counts the levels beyond the first, so 0 means one.
    texture = {on, u8(tile), u8(levels + 1)};
    textureScaleS = scaleS;
    textureScaleT = scaleT;
}

void RSP::setObjectRenderMode(u32 mode) { calls.change(DrawAttribute::ObjRenderMode).objRenderMode = mode; }

void RSP::setNearClipping(bool off)
{
    // Marks the geometry mode as changed only when the value differs.
    if (off != calls.setup().noNearClipping) calls.change(DrawAttribute::GeometryMode).noNearClipping = off;
}

void RSP::loadViewportAligned(u32 address, const ViewportAlign& align)
{
    const auto* const raw = find<RawViewport>(address);
    if (!raw) return;
    const auto number = [](const Small<s16>& value) { return f32(s16(value)); };
    // Origin and offsets are quarter pixels like the record, so they are added before the
    // division: 640 becomes 160 pixels.
    const s32 x = raw->translate[0] + rdp.originOffset(align.leftOrigin) + align.offsetX;
    const s32 y = raw->translate[1] + align.offsetY;
    viewport.top() = {{{number(raw->scale[0]) / 4, number(raw->scale[1]) / 4, number(raw->scale[2]) / 1024},
                       0,
                       {f32(x) / 4, f32(y) / 4, number(raw->translate[2]) / 1024},
                       0},
                      align.leftOrigin,
                      align.rightOrigin};
    viewportChanged = true;
}

void RSP::setClipRatioWord(u32 index, s16 value)
{
    if (index >= clipRatios.size()) return;
    clipRatios[index] = value;
    viewportChanged = true;
}

void RSP::setClipRatio(s16 ratio)
{
    // The first two limits are positive, the last two their negatives.
    clipRatios = {ratio, ratio, s16(-ratio), s16(-ratio)};
    viewportChanged = true;
}

void RSP::loadLight(u32 slot, u32 address)
{
    const auto* const light = find<RawLight>(address);
    if (!light || slot >= LightSet::slot_count) return;
    lights.slots[slot] = *light;
    lightsChanged = true;
}

void RSP::setLightColor(u32 slot, u32 color)
{
    if (slot >= LightSet::slot_count) return;
    // The record holds the colour twice, and both copies must agree.
    lights.slots[slot].words[0] = lights.slots[slot].words[1] = color;
    lightsChanged = true;
}

// The last slot is for the ambient light.
void RSP::setLightCount(u32 count)
{
    // The ambient light stands at slot `count`, so a count of 9 becomes 7, the last slot.
    lights.count = std::min(count & 0xFF, LightSet::slot_count - 1);
    lightsChanged = true;
}

static Float3 normalize(const Float3& vector)
{
    // A zero vector stays zero instead of becoming NaN.
    const f32 length = std::sqrt(vector[0] * vector[0] + vector[1] * vector[1] + vector[2] * vector[2]);
    return length > 0 ? Float3{vector[0] / length, vector[1] / length, vector[2] / length} : Float3{};
}

void RSP::loadLookAt(u32 which, u32 address)
{
    const auto* const light = find<RawLight>(address);
    if (!light) return;
    // Any number but 1 means the first vector.
    lookAt[which == 1] = normalize(light->direction());
    lookAtChanged = true;
}

void RSP::setLookAtVectors(const Float3& first, const Float3& second)
{
    lookAt = {first, second};
    lookAtChanged = true;
}

void RSP::setFog(s16 multiplier, s16 offset)
{
    fog = {f32(multiplier), f32(offset)};
    fogChanged = true;
}

void RSP::setColorImage(Image image)
{
    // Resolved now, so a later change of the segment does not move the image.
    image.address = fromSegmented(image.address);
    rdp.setColorImage(image);
}

void RSP::setTextureImage(Image image)
{
    image.address = fromSegmented(image.address);
    rdp.setTextureImage(image);
}

void RSP::setDepthImage(u32 address) { rdp.setDepthImage(fromSegmented(address)); }

}
