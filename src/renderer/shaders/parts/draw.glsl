// The draw call that a shader works on. A shader that is SPECIALIZED for one state has that state as constants; the general one
// reads it from memory, and so draws everything.
#include "bindings.h"
#include "flags.h"
#include "records.glsl"

layout(push_constant) uniform Push { RasterParams push; };
layout(set = commonSetIndex, binding = bindFrameParams) uniform Frame { FrameParams frame; };
layout(set = commonSetIndex, binding = bindRDPParams, std430) readonly buffer Parameters { RDPParams parameters[]; };
layout(set = commonSetIndex, binding = bindRDPTiles, std430) readonly buffer Tiles { RDPTile tiles[]; };
layout(set = commonSetIndex, binding = bindGPUTiles, std430) readonly buffer GpuTiles { GPUTile gpuTiles[]; };
layout(set = commonSetIndex, binding = bindRenderIndices, std430) readonly buffer Indices { RenderIndices indices[]; };
layout(set = framebufferSetIndex, binding = bindFramebufferParams) uniform Framebuffer { FramebufferParams framebuffer; };

// REPEAT counts up to a number that follows from the state. The optimiser can't fold a loop, so it gets every round written out;
// the general shader would grow too large by that.
#ifdef SPECIALIZED
#extension GL_EXT_control_flow_attributes : require
#define REPEAT(round, count, most) [[unroll]] for (int round = 0; round < (most); ++round) if (round < (count))
const bool isGeneral = false;
RenderParams getRenderParams();
#else
#define REPEAT(round, count, most) for (int round = 0; round < (count); ++round)
const bool isGeneral = true;
layout(set = commonSetIndex, binding = bindRenderParams, std430) readonly buffer States { RenderParams states[]; };
RenderParams getRenderParams() { return states[indices[push.renderIndex].instanceIndex]; }
#endif

// Nobody changes what follows. GLSL has no word for that here.
RenderParams state = getRenderParams();
RDPParams rdp = parameters[indices[push.renderIndex].instanceIndex];

// The settings for video, of nine bits each.
int convertK(int number) { return bitfieldExtract(rdp.convertK[number], 0, 9); }

bool hasFlag(uint flag) { return (state.flags & flag) != 0; }
uint sampleCountShift = state.flags >> renderSampleCountShift & 3;

// The fields of the other mode.
const uint CopyCycle = 2, FillCycle = 3;
uint cycleType = state.omH >> 20 & 3;
bool hasTwoCycles = cycleType == 1;
bool hasTextureLod = (state.omH >> 16 & 1) != 0;
bool sharpensTexture = (state.omH >> 17 & 1) != 0;
bool hasDetailTexture = (state.omH >> 18 & 1) != 0;
uint textureFilter = state.omH >> 12 & 3;
bool filtersTexture = textureFilter != 0 && cycleType != CopyCycle;
bool convertsColors = (state.omH >> 9 & 7) != 6;
uint paletteFormat = state.omH & 0xC000;

bool comparesAlpha = (state.omL & 1) != 0;
bool comparesWithNoise = (state.omL & 2) != 0;
bool hasOneDepth = (state.omL & 4) != 0;
bool comparesDepth = (state.omL & 0x10) != 0;
bool accumulatesCoverage = (state.omL & 0x100) != 0;
bool isDecal = comparesDepth && (state.omL >> 10 & 3) == 3;
bool alphaIsCoverage = (state.omL & 0x2000) != 0;
bool alphaScalesCoverage = (state.omL & 0x1000) != 0;
bool forcesBlend = (state.omL & 0x4000) != 0;

// How the pixels of a draw call find their texels.
struct TileView {
    vec4 place;    // the scale and the offset from the vertices' texture coordinates
    vec4 limits;   // the last texel, and after how many the tile repeats
    uvec4 texels;  // where they lie in a copy: a mask and a shift
    uvec2 kind;    // the flags of GPUTile, and the format
    vec2 size;     // of the texture
};

uint findTile(uint number) { return indices[push.renderIndex].rdpTileIndex + number; }

TileView viewTile(uint number)
{
    const RDPTile tile = tiles[findTile(number)];
    const GPUTile gpu = gpuTiles[findTile(number)];
    const vec2 corner = vec2(tile.uls, tile.ult) / 4;
    vec2 offset = 1.0 / 1024 - corner * gpu.ulScale;  // what should be whole may have lost a little on its way here

    // What keeps the console's resolution shows each texel on a whole pixel of the console, where a replacement needs no shift.
    if (filtersTexture && hasFlag(renderUpscale) && (gpu.flags & tileHalfShift) != 0) offset += gpu.tcScale * 0.5 - 0.5;
    const vec2 last = (floor(vec2(tile.lrs, tile.lrt) / 4) - floor(corner) + 1) * gpu.tcScale - 1;
    return TileView(vec4(vec2(tile.shifts, tile.shiftt) * gpu.tcScale, offset),
                    vec4(max(last, 0), round(vec2(tile.masks, tile.maskt) * gpu.tcScale)),
                    uvec4(gpu.texelMask, gpu.texelShift), uvec2(gpu.flags, tile.fmt), gpu.textureDimensions.xy);
}
