// The members of presets, by the names that they have in files and in the inspector.
#pragma once

#include "renderer/tools/presets/presets.h"

#include <tuple>

namespace Vantor {

// T is deduced from the member and from the missing value, and both must agree: a u32 needs 0u, an
// f32 needs 0.0f. As each pair of Record and T is a type of its own, the lists are tuples and not
// arrays.
template <class Record, class T> struct PresetField {
    const char* name;
    // Applied as record.*field.member, so one list serves to read and to write any record of its
    // type.
    T Record::* member;
    // Often not what a new record begins with: tonemapExposure is 0.35 in a new PresetScene but 0
    // here. Whoever changes one of the two has to decide about the other as well.
    T missing;      // what it becomes when a file lacks it
    // The default means that the member has no such bit. Test for less than 32 before shifting by
    // it, since a wider shift of a u32 is undefined.
    u32 bit = ~0u;  // of MaterialAttributes::enabledAttributes
};

// A file that names only some of these does not give the scene of a new PresetScene: without
// "enabled" it is off, though a new one is on.
inline constexpr std::tuple scene_fields{
    PresetField{"enabled", &PresetScene::enabled, false},
    PresetField{"estimateAmbientLight", &PresetScene::estimateAmbientLight, true},
    PresetField{"ambientLightIntensity", &PresetScene::ambientLightIntensity, 0.03f},
    PresetField{"ambientBaseColor", &PresetScene::ambientBaseColor, Float3{}},
    PresetField{"ambientNoGIColor", &PresetScene::ambientNoGIColor, Float3{}},
    PresetField{"eyeLightDiffuseColor", &PresetScene::eyeLightDiffuseColor, Float3{}},
    PresetField{"eyeLightSpecularColor", &PresetScene::eyeLightSpecularColor, Float3{}},
    PresetField{"giDiffuseStrength", &PresetScene::giDiffuseStrength, 0.0f},
    PresetField{"giBackgroundStrength", &PresetScene::giBackgroundStrength, 0.0f},
    PresetField{"tonemapExposure", &PresetScene::tonemapExposure, 0.0f},
    PresetField{"tonemapWhite", &PresetScene::tonemapWhite, 0.0f},
    PresetField{"tonemapBlack", &PresetScene::tonemapBlack, 0.0f},
    PresetField{"minLuminance", &PresetScene::minLuminance, 0.0f},
    PresetField{"luminanceRange", &PresetScene::luminanceRange, 0.0f},
    PresetField{"lumaUpdateTime", &PresetScene::lumaUpdateTime, 0.0f},
};

// The last number is the bit and not the place in the list: specularColor has 7, so a material
// changes it when enabledAttributes contains 0x80. No two may share a bit, and a new number for an
// old attribute would change what existing masks mean. The missing values reach a draw call only
// where the bit is set. enabledAttributes itself has no bit, so it is never copied from a material
// to a draw call, and the editor shows it as the marks beside the others.
inline constexpr std::tuple material_attributes{
    PresetField{"rspLightDiffuseMix", &MaterialAttributes::rspLightDiffuseMix, 0.0f, 17},
    PresetField{"ignoreNormalFactor", &MaterialAttributes::ignoreNormalFactor, 0.0f, 0},
    PresetField{"uvDetailScale", &MaterialAttributes::uvDetailScale, 0.0f, 1},
    PresetField{"reflectionFactor", &MaterialAttributes::reflectionFactor, 0.0f, 2},
    PresetField{"reflectionFresnelFactor", &MaterialAttributes::reflectionFresnelFactor, 0.0f, 3},
    PresetField{"roughnessFactor", &MaterialAttributes::roughnessFactor, 0.0f, 4},
    PresetField{"refractionFactor", &MaterialAttributes::refractionFactor, 0.0f, 5},
    PresetField{"shadowCatcherFactor", &MaterialAttributes::shadowCatcherFactor, 0.0f, 6},
    PresetField{"specularColor", &MaterialAttributes::specularColor, Float3{1, 1, 1}, 7},
    PresetField{"specularExponent", &MaterialAttributes::specularExponent, 1.0f, 8},
    PresetField{"solidAlphaMultiplier", &MaterialAttributes::solidAlphaMultiplier, 1.0f, 9},
    PresetField{"shadowAlphaMultiplier", &MaterialAttributes::shadowAlphaMultiplier, 1.0f, 10},
    PresetField{"depthOrderBias", &MaterialAttributes::depthOrderBias, 0.0f, 11},
    PresetField{"depthDecalBias", &MaterialAttributes::depthDecalBias, 0.0f, 18},
    PresetField{"shadowRayBias", &MaterialAttributes::shadowRayBias, 0.0f, 13},
    PresetField{"selfLight", &MaterialAttributes::selfLight, Float3{}, 14},
    PresetField{"lightGroupMaskBits", &MaterialAttributes::lightGroupMaskBits, 0u, 15},
    PresetField{"diffuseColorMix", &MaterialAttributes::diffuseColorMix, Float4{}, 16},
    PresetField{"enabledAttributes", &MaterialAttributes::enabledAttributes, 0u},
};

// Without its name of a light preset, and its attributes.
inline constexpr std::tuple material_fields{
    PresetField{"enabled", &PresetMaterial::enabled, false},
    PresetField{"lightPrimColorTint", &PresetMaterial::lightPrimColorTint, 0.0f},
    PresetField{"lightPrimAlphaAttenuation", &PresetMaterial::lightPrimAlphaAttenuation, 0.0f},
    PresetField{"lightEnvColorTint", &PresetMaterial::lightEnvColorTint, 0.0f},
    PresetField{"lightEnvAlphaAttenuation", &PresetMaterial::lightEnvAlphaAttenuation, 0.0f},
    PresetField{"lightScale", &PresetMaterial::lightScale, 1.0f},
    PresetField{"interpolationEnabled", &PresetMaterial::interpolationEnabled, true},
};

// Whether a light is on is not listed, because that belongs to PresetLights::Entry and not to the
// description. A light of which only the position is given becomes a white one with a radius of
// 500.
inline constexpr std::tuple light_fields{
    PresetField{"position", &LightDescription::position, Float3{}},
    PresetField{"direction", &LightDescription::direction, Float3{0, -10, 0}},
    PresetField{"diffuseColor", &LightDescription::diffuseColor, Float3{1, 1, 1}},
    PresetField{"attenuationRadius", &LightDescription::attenuationRadius, 500.0f},
    PresetField{"pointRadius", &LightDescription::pointRadius, 5.0f},
    PresetField{"spotFalloffCosine", &LightDescription::spotFalloffCosine, 1.0f},
    PresetField{"spotMaxCosine", &LightDescription::spotMaxCosine, 1.0f},
    PresetField{"specularColor", &LightDescription::specularColor, Float3{0.5f, 0.5f, 0.5f}},
    PresetField{"shadowOffset", &LightDescription::shadowOffset, 5.0f},
    PresetField{"attenuationExponent", &LightDescription::attenuationExponent, 1.0f},
    PresetField{"flickerIntensity", &LightDescription::flickerIntensity, 0.0f},
    PresetField{"groupBits", &LightDescription::groupBits, 1u},
};

// Calls the action with each field of a list.
void forEachField(const auto& fields, const auto& action)
{
    // The comma fold calls the action in the order of the list, once for each type of field, so
    // the action has to be generic. What it returns is dropped: callers gather results in captured
    // variables, and a return inside the action skips one field, not the rest.
    std::apply([&](const auto&... field) { (action(field), ...); }, fields);
}

}
