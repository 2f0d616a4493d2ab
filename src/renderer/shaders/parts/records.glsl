// The records that the program fills and the shaders read, byte for byte. C++ and GLSL both read this file, so it holds only
// what both understand. A vec3 lies at a multiple of 16 bytes, with a number behind it.

// What a draw call takes from the console's rasteriser, apart from its modes.
struct RDPParams {
    vec4 primColor;
    vec2 primLOD;
    vec2 primDepth;
    vec4 envColor;
    vec4 fogColor;
    vec4 blendColor;
    vec3 keyCenter;
    float keyCenterPad;
    vec3 keyScale;
    float keyScalePad;
    int convertK[6];
    int convertKPad[2];
};

// What chooses a draw call's shader.
struct RenderParams {
    uint ccL, ccH;  // the colour combiner: the command's first word, then its second
    uint omL, omH;  // the other mode
    uint flags;     // renderRect and the like
};

struct RDPTile {
    int fmt, siz, stride, address, palette, masks, maskt;
    float shifts, shiftt, uls, ult, lrs, lrt;
    int cms, cmt;
    uint nativeSampler;  // the sampler that addresses texels like this tile; 0 for none
};

// Where the texels of a tile lie on the GPU.
struct GPUTile {
    vec2 ulScale, tcScale;
    uvec2 texelShift, texelMask;
    vec3 textureDimensions;
    uint textureIndex;
    uint flags;  // tileRawTmem and the like
    uint drawSlot;
    uvec2 pad;
};

struct RSPViewport {
    vec3 scale;
    float scalePad;
    vec3 translate;
    float translatePad;
};

struct RSPFog {
    float mul, offset;
};

struct RSPLight {
    vec3 posDir;  // a direction, or a position when kc is not 0
    uint kc;
    vec3 col;
    uint kl;
    vec3 colc;
    uint kq;
};

struct RSPLookAt {
    vec3 x;
    float xPad;
    vec3 y;
    float yPad;
};

// Where a draw call finds its other records.
struct RenderIndices {
    uint instanceIndex, faceIndicesStart, rdpTileIndex, rdpTileCount, highlightColor;
};

struct FrameParams {
    uint frameCount, viewUbershaders;
    float ditherNoiseStrength;
};

struct FramebufferParams {
    vec2 resolution, resolutionScale;
    float horizontalMisalignment;
};

// The push constants of a draw.
struct RasterParams {
    uint renderIndex;  // its RenderIndices
    float rectLeft, pixelWidth;  // of a rectangle, and of each of the console's pixels in it
    uint padding;
    vec2 screenScale, screenOffset;
};

// The push constants of the passes over vertices. The weights say how far between the previous frame and this one.
struct RSPProcessCB {
    uint vertexStart, vertexCount;
    float prevFrameWeight, curFrameWeight;
};

struct RSPModifyCB {
    uint modifyCount;
};

struct RSPVertexTestZCB {
    vec2 pixelScale, pixelOffset;  // from the console's pixels to those of the depth
    uint vertexIndex, srcIndexStart, dstIndexStart, indexCount;
};

// The push constants of the passes over pictures. The numbers of formats, pixel sizes and dither patterns are the console's.
struct BoxFilterCB {
    ivec2 resolution, resolutionScale, misalignment;
};

struct FbCommonCB {
    uvec2 offset, resolution;
    uint fmt, siz, ditherPattern, ditherRandomSeed, usesHDR;
};

struct FbReinterpretCB {
    uvec2 resolution;
    float sampleScale;
    uint srcSiz, srcFmt, dstSiz, dstFmt;
    uint tlutFormat;  // of the palette, + 1; 0 without one
    uint ditherPattern, ditherRandomSeed;
    uvec2 ditherOffset;
    uint usesHDR;
};

struct FbChangesDrawCommonCB {
    uvec2 resolution;
};

struct RenderTargetCopyCB {
    uint usesHDR;
};

struct TextureCopyCB {
    vec2 uvScroll, uvScale;
};

struct TextureDecodeCB {
    uvec2 resolution;
    uint fmt, siz, address, stride, tlut, palette;
};

struct VideoInterfaceCB {
    vec2 upperLeft, videoResolution, textureResolution;
    float gamma;
};
