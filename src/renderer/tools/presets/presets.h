// What a developer changes about the game's draw calls without changing the game. A draw-call preset picks them out and names a
// material; the material may name lights. They are plain values: `PresetLibrary` applies them, `fields.h` lists their members.
#pragma once

#include "renderer/record/workload.h"

namespace Vantor {

// Of the whole scene. Nothing draws with these yet: they are kept for files that have them.
struct PresetScene {
    bool enabled = true;
    bool estimateAmbientLight = true;
    f32 ambientLightIntensity = 0.03f;
    Float3 ambientBaseColor{0.03f, 0.03f, 0.03f}, ambientNoGIColor = ambientBaseColor;
    Float3 eyeLightDiffuseColor{0.008f, 0.008f, 0.008f}, eyeLightSpecularColor{0.004f, 0.004f, 0.004f};
    f32 giDiffuseStrength = 1.5f, giBackgroundStrength = 0.5f;
    f32 tonemapExposure = 0.35f, tonemapWhite = 1.05f, tonemapBlack = 0;
    f32 minLuminance = 0.3f, luminanceRange = 0, lumaUpdateTime = 1.1f;
};

// By what a draw call is recognised. It is hashed, so it has no gaps.
struct DrawCallKey {
    std::array<u64, 8> tmemHashes{};  // of its textures; 0 for a tile that has none or samples what was drawn
    u32 combineL = 0, combineH = 0;
    u32 otherModeL = 0, otherModeH = 0;
    u32 geometryMode = 0;
    u32 unused = 0;

    bool texturesFoundIn(const DrawCallKey& other) const;
    friend bool operator==(const DrawCallKey&, const DrawCallKey&) = default;
};
static_assert(sizeof(DrawCallKey) == 88);
DrawCallKey makeDrawCallKey(const Workload& workload, const DrawCall& call);

// Which parts of a key must be equal.
struct DrawCallMask {
    u32 otherModeL = 0, otherModeH = 0, geometryMode = 0;  // their bits
    u64 attribute = 0;                                     // a bit for each DrawAttribute
    friend bool operator==(const DrawCallMask&, const DrawCallMask&) = default;
};

struct PresetDrawCall {
    bool enabled = true;
    DrawCallKey key = {};
    DrawCallMask mask = {};
    std::string materialPresetName = {};

    bool matches(const DrawCallKey& call) const;
    friend bool operator==(const PresetDrawCall&, const PresetDrawCall&) = default;
};

// How a draw call looks in the light. A new one is that of a call without presets.
struct MaterialAttributes {
    f32 rspLightDiffuseMix = 0, ignoreNormalFactor = 0, uvDetailScale = 1;
    f32 reflectionFactor = 0, reflectionFresnelFactor = 1, roughnessFactor = 0, refractionFactor = 0, shadowCatcherFactor = 0;
    Float3 specularColor{0.5f, 0.5f, 0.5f};
    f32 specularExponent = 5, solidAlphaMultiplier = 1, shadowAlphaMultiplier = 1;
    f32 depthOrderBias = 0, depthDecalBias = 0, shadowRayBias = 1;
    Float3 selfLight{};
    u32 lightGroupMaskBits = ~0u;
    Float4 diffuseColorMix{};
    u32 enabledAttributes = 0;  // which of them a material changes: see the bits in fields.h
};

struct PresetMaterial {
    bool enabled = true;
    MaterialAttributes description = {};
    std::string lightPresetName = {};
    f32 lightPrimColorTint = 0, lightPrimAlphaAttenuation = 0, lightEnvColorTint = 0, lightEnvAlphaAttenuation = 0;
    f32 lightScale = 1;
    bool interpolationEnabled = true;  // else its draw calls stand still in frames between the game's
};

struct PresetLights {
    struct Entry {
        LightDescription description;
        bool enabled = true;
    };
    bool enabled = true;  // for the whole scene; a material may name it all the same
    std::map<std::string, Entry> lights = {};
};

// All of them, by their names.
struct Presets {
    std::map<std::string, PresetScene> scenes;
    std::map<std::string, PresetDrawCall> drawCalls;
    std::map<std::string, PresetMaterial> materials;
    std::map<std::string, PresetLights> lights;
};

}
