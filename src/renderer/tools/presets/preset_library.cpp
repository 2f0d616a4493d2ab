#include "renderer/tools/presets/preset_library.h"

#include "renderer/record/hash.h"
#include "renderer/tools/presets/fields.h"

namespace Vantor {

// In the order of the presets' names, so that the last one has its way.
const std::vector<const PresetMaterial*>& PresetLibrary::resolveMaterials(const DrawCallKey& key)
{
    const auto [place, isNew] = resolved.try_emplace(hash(key));
    if (isNew)
        for (const auto& [name, preset] : presets.drawCalls) {
            if (!preset.enabled || !preset.matches(key)) continue;
            const auto material = presets.materials.find(preset.materialPresetName);
            if (material != presets.materials.end()) place->second.push_back(&material->second);
        }
    return place->second;
}

static MaterialAttributes attributesOf(const DrawCall& call)
{
    constexpr f32 decal_bias = 0.02f;
    constexpr u32 decal = 3 << 10;
    const OtherMode& mode = call.otherMode;
    MaterialAttributes attributes;
    if ((mode.low & decal) == decal) {
        attributes.depthOrderBias = attributes.depthDecalBias = decal_bias;
    } else if (!mode.comparesDepth() && !mode.updatesDepth()) {  // a flat picture shines by itself
        attributes.selfLight = {1, 1, 1};
        attributes.lightGroupMaskBits = 0;
    }
    return attributes;
}

static void override(MaterialAttributes& attributes, const MaterialAttributes& material)
{
    forEachField(material_attributes, [&](const auto& field) {
        if (field.bit < 32 && material.enabledAttributes >> field.bit & 1) attributes.*field.member = material.*field.member;
    });
}

// A light that goes where the draw call goes, in its colours as far as the material wishes.
static LightDescription place(LightDescription light, const PresetMaterial& material, const Workload& workload,
                              const DrawCall& call)
{
    const auto tint = [&](const Float4& color, f32 amount, f32 attenuation) {
        const auto mix = [](f32 share, f32 value) { return 1 + std::max(share, 0.0f) * (value - 1); };
        for (std::size_t i = 0; i < 3; ++i) {
            light.diffuseColor[i] *= mix(amount, color[i]);
            light.specularColor[i] *= mix(amount, color[i]);
        }
        light.attenuationRadius *= mix(attenuation, color[3]);
    };
    light.attenuationRadius *= material.lightScale;
    tint(call.colors.primColor, material.lightPrimColorTint, material.lightPrimAlphaAttenuation);
    tint(call.colors.envColor, material.lightEnvColorTint, material.lightEnvAlphaAttenuation);

    const bool isPlaced = call.minWorldIndex < workload.worldTransforms.size();  // a rectangle has no place in the world
    const Float4 origin = isPlaced ? workload.worldTransforms[call.minWorldIndex][3] : Float4{};
    for (std::size_t i = 0; i < 3; ++i) light.position[i] = light.position[i] * material.lightScale + origin[i];
    return light;
}

PresetLibrary::Effects PresetLibrary::apply(Workload& workload)
{
    Effects effects;
    if (presets.drawCalls.empty() && presets.lights.empty()) return effects;
    const auto forEachLight = [](const PresetLights& preset, const auto& action) {
        for (const auto& [name, light] : preset.lights)
            if (light.enabled) action(light.description);
    };
    for (const auto& [name, preset] : presets.lights)
        if (preset.enabled) forEachLight(preset, [&](const auto& light) { effects.lights.push_back(light); });

    const auto applyTo = [&](DrawCall& call) {
        MaterialAttributes& attributes = effects.materials[call.callIndex] = attributesOf(call);
        for (const PresetMaterial* const material : resolveMaterials(makeDrawCallKey(workload, call))) {
            override(attributes, material->description);
            call.presetVisible = material->interpolationEnabled;
            const auto lights = presets.lights.find(material->lightPresetName);
            if (lights == presets.lights.end()) continue;
            forEachLight(lights->second,
                         [&](const auto& light) { effects.lights.push_back(place(light, *material, workload, call)); });
        }
    };
    effects.materials.resize(workload.drawCallCount);
    for (FramebufferPair& pair : workload.framebufferPairs)
        for (Projection& projection : pair.projections)
            for (DrawCall& call : projection.drawCalls) applyTo(call);
    return effects;
}

}
