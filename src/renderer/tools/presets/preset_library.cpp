/*
 * Turns the presets into materials and lights for a workload. For each draw call, apply begins
 * with the attributes that its modes suggest, lays the matching materials over them and collects
 * their lights; then each view receives its lights. The materials found for a key are kept in
 * resolved as pointers into the presets. Therefore presets are changed through edit(), which
 * forgets those pointers, and a reference from it must not be used for changes after a later
 * apply.
 */
#include "renderer/tools/presets/preset_library.h"

#include "renderer/record/hash.h"
#include "renderer/tools/presets/fields.h"

namespace Vantor {

// In the order of the presets' names, so that the last one has its way.
const std::vector<const PresetMaterial*>& PresetLibrary::resolveMaterials(const DrawCallKey& key)
{
    // An empty list is kept as well, so a key that no preset matches is searched for just once.
    const auto [place, isNew] = resolved.try_emplace(hash(key));
    if (isNew)
        for (const auto& [name, preset] : presets.drawCalls) {
            if (!preset.enabled || !preset.matches(key)) continue;
            // The address of a map's entry stays the same while others come and go. A name without
            // a material is passed over.
            const auto material = presets.materials.find(preset.materialPresetName);
            if (material != presets.materials.end()) place->second.push_back(&material->second);
        }
    return place->second;
}

MaterialAttributes PresetLibrary::attributesOf(const DrawCall& call) const
{
    constexpr f32 decal_bias = 0.02f;
    constexpr u32 decal = 3 << 10;
    const OtherMode& mode = call.otherMode;
    MaterialAttributes attributes;
    if (rspLightDiffuseMixOverride) attributes.rspLightDiffuseMix = rspLightDiffuseMix;
    // Both bits have to be set: 0x800 alone is no decal. This is asked first, so a decal without
    // depth is biased and does not shine by itself.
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
    // Copies just the marked attributes: with enabledAttributes 0x84, bits 2 and 7, these are
    // reflectionFactor and specularColor. The others keep what the modes or an earlier material
    // gave.
    forEachField(material_attributes, [&](const auto& field) {
        if (field.bit < 32 && material.enabledAttributes >> field.bit & 1) attributes.*field.member = material.*field.member;
    });
}

// A light that goes where the draw call goes, in its colours as far as the material wishes.
static LightDescription place(LightDescription light, const PresetMaterial& material, const Workload& workload,
                              const DrawCall& call)
{
    const auto tint = [&](const Float4& color, f32 amount, f32 attenuation) {
        // Goes from 1, no change, to the full value: a share of 0.5 and a value of 0.2 give 1 +
        // 0.5 * -0.8 = 0.6. A negative share counts as 0.
        const auto mix = [](f32 share, f32 value) { return 1 + std::max(share, 0.0f) * (value - 1); };
        for (std::size_t i = 0; i < 3; ++i) {
            light.diffuseColor[i] *= mix(amount, color[i]);
            light.specularColor[i] *= mix(amount, color[i]);
        }
        // The colour's alpha shortens the reach: with an attenuation of 1, an alpha of 0.5 halves
        // the radius.
        light.attenuationRadius *= mix(attenuation, color[3]);
    };
    light.attenuationRadius *= material.lightScale;
    tint(call.colors.primColor, material.lightPrimColorTint, material.lightPrimAlphaAttenuation);
    tint(call.colors.envColor, material.lightEnvColorTint, material.lightEnvAlphaAttenuation);

    const bool isPlaced = call.minWorldIndex < workload.worldTransforms.size();  // a rectangle has no place in the world
    // Row 3 of a world matrix is its translation. The first matrix of the call stands for the
    // whole call.
    const Float4 origin = isPlaced ? workload.worldTransforms[call.minWorldIndex][3] : Float4{};
    // The scale applies to the distance from the draw call, not to its place: 10 with a scale of 2
    // and an origin of 100 gives 120. The call's rotation does not turn the light around it.
    for (std::size_t i = 0; i < 3; ++i) light.position[i] = light.position[i] * material.lightScale + origin[i];
    return light;
}

// The function given as place decides where the lights go: unchanged for the whole scene, or moved
// to a draw call.
static void addLights(const PresetLights& preset, const auto& place, std::vector<LightDescription>& lights)
{
    for (const auto& [name, light] : preset.lights)
        if (light.enabled) lights.push_back(place(light.description));
}

void PresetLibrary::applyTo(const Workload& workload, DrawCall& call, Effects& effects)
{
    // A reference into the vector, which must already have room for callIndex and must not grow
    // during this call.
    MaterialAttributes& attributes = effects.materials[call.callIndex] = attributesOf(call);
    for (const PresetMaterial* const material : resolveMaterials(makeDrawCallKey(workload, call))) {
        override(attributes, material->description);
        call.presetVisible = material->interpolationEnabled;
        // The lights are added for each draw call with this material: three calls and two enabled
        // lights make six. The preset's own enabled is not asked, as it is about the whole scene.
        const auto lights = presets.lights.find(material->lightPresetName);
        if (lights == presets.lights.end()) continue;
        addLights(lights->second, [&](const auto& light) { return place(light, *material, workload, call); }, effects.lights);
    }
}

void PresetLibrary::lightView(const Workload& workload, Projection& projection, const Effects& effects) const
{
    projection.lights.clear();  // a paused workload comes again
    // Other views end up without lights, even those from an earlier round.
    if (projection.type != Projection::Perspective) return;
    if (deriveProjectionLight)
        projection.addLight(workload.lightsOf(projection).dominantLight(projectionLightScale, projectionLightDistance));
    for (const LightDescription& light : effects.lights) projection.addLight(light);
}

PresetLibrary::Effects PresetLibrary::apply(Workload& workload)
{
    Effects effects;
    const auto forEachProjection = [&](const auto& action) {
        for (FramebufferPair& pair : workload.framebufferPairs)
            for (Projection& projection : pair.projections) action(projection);
    };
    // Otherwise the materials stay empty. Material presets alone do not count, since only a
    // draw-call preset can bring one in.
    if (!presets.drawCalls.empty() || !presets.lights.empty() || rspLightDiffuseMixOverride) {
        for (const auto& [name, preset] : presets.lights)
            if (preset.enabled) addLights(preset, std::identity(), effects.lights);
        // One for each draw call, before applyTo writes to them by index.
        effects.materials.resize(workload.drawCallCount);
        forEachProjection([&](Projection& projection) {
            for (DrawCall& call : projection.drawCalls) applyTo(workload, call, effects);
        });
    }
    // A second round, because a light from the last view's draw calls has to reach the first view
    // as well.
    forEachProjection([&](Projection& projection) { lightView(workload, projection, effects); });
    return effects;
}

}
