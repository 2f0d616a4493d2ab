#include "renderer/record/rdp/draw_calls.h"
#include "renderer/tools/presets/fields.h"
#include "renderer/tools/presets/preset_library.h"
#include "renderer/tools/presets/presets_file.h"
#include "tests/folder.h"
#include "tests/renderer/match/made_up.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>

namespace Vantor {

using testing::ElementsAre;

constexpr u64 bitOf(DrawAttribute attribute) { return u64(1) << u32(attribute); }

static std::optional<Presets> load(const std::string& text)
{
    const TestFolder folder;
    std::ofstream(folder.path / "presets.json") << text;
    return loadPresets(folder.path / "presets.json");
}

static void expectEqual(const auto& fields, const auto& a, const auto& b)
{
    forEachField(fields, [&](const auto& field) { EXPECT_EQ(a.*field.member, b.*field.member) << field.name; });
}

TEST(Presets, ComeBackFromTheirFileAsTheyWere)
{
    const f32 third = 1 / 3.0f;
    Presets presets;
    presets.scenes["scène"] = {.enabled = false, .ambientBaseColor = {third, -1, 1e30f}, .lumaUpdateTime = third};
    presets.drawCalls["road"] = {
        .key = {{~u64(0), 0, 1}, 1, 2, 3, 4, ~0u}, .mask = {5, 6, 7, ~u64(0)}, .materialPresetName = "wet"};
    presets.materials["wet"] = {
        .description = {.specularColor = {third, 0, 1}, .lightGroupMaskBits = 1u << 31, .enabledAttributes = ~0u},
        .lightPresetName = "lamps",
        .lightScale = std::numeric_limits<f32>::infinity(),
        .interpolationEnabled = false};
    presets.lights["lamps"].lights["left"] = {{.direction = {third, 0, 0}, .groupBits = ~0u}, false};
    presets.lights["none"].enabled = false;

    const TestFolder folder;
    const base::Path path = folder.path / "presets.json";
    ASSERT_TRUE(savePresets(path, presets));
    const Presets loaded = loadPresets(path).value();
    expectEqual(scene_fields, loaded.scenes.at("scène"), presets.scenes["scène"]);
    EXPECT_EQ(loaded.drawCalls.at("road"), presets.drawCalls["road"]);
    expectEqual(material_fields, loaded.materials.at("wet"), presets.materials["wet"]);
    expectEqual(material_attributes, loaded.materials.at("wet").description, presets.materials["wet"].description);
    EXPECT_EQ(loaded.materials.at("wet").lightPresetName, "lamps");
    const PresetLights::Entry& light = loaded.lights.at("lamps").lights.at("left");
    expectEqual(light_fields, light.description, presets.lights["lamps"].lights["left"].description);
    EXPECT_FALSE(light.enabled);
    EXPECT_FALSE(loaded.lights.at("none").enabled);

    EXPECT_FALSE(savePresets(folder.path / "missing" / "presets.json", presets));
}

TEST(Presets, TakeWhatAFileLeavesOut)
{
    const Presets presets =
        load(R"({"scenes": {"a": {"tonemapExposure": true, "tonemapWhite": 2, "ambientBaseColor": [1, 2, 3, 4]}},
                                     "materials": {"a": {"description": {}}}})")
            .value();
    const PresetScene& scene = presets.scenes.at("a");
    EXPECT_EQ(std::tuple(scene.enabled, scene.estimateAmbientLight, scene.ambientLightIntensity, scene.giDiffuseStrength),
              std::tuple(false, true, 0.03f, 0.0f));
    EXPECT_EQ(std::tuple(scene.tonemapExposure, scene.tonemapWhite, scene.ambientBaseColor),
              std::tuple(1.0f, 2.0f, Float3{1, 2, 3}));
    const MaterialAttributes& material = presets.materials.at("a").description;
    EXPECT_EQ(std::tuple(material.specularColor, material.specularExponent, material.uvDetailScale),
              std::tuple(Float3{1, 1, 1}, 1.0f, 0.0f));
}

TEST(Presets, ReadOlderDrawCalls)
{
    const Presets presets = load(R"({"drawCalls": {
        "a": {"filter": {"textureHashes": [1], "enabledAttributes": 256, "combine": 4294967298}, "key": 5},
        "b": {"filter": {"enabledAttributes": -1}},
        "c": {"key": {"tmemHashes": [1, 2.0, 3, 4, 5, 6, 7, 8, 9]}}}})")
                                .value();
    const PresetDrawCall& a = presets.drawCalls.at("a");
    EXPECT_THAT(a.key.tmemHashes, testing::Each(~u64(0)));
    EXPECT_EQ(std::pair(a.key.combineL, a.key.combineH), std::pair(2u, 1u));
    EXPECT_EQ(std::tuple(a.mask.otherModeL, a.mask.geometryMode, a.mask.attribute), std::tuple(~0u, ~0u, 256u));
    EXPECT_EQ(presets.drawCalls.at("b").mask.attribute, ~u64(0));
    EXPECT_THAT(presets.drawCalls.at("c").key.tmemHashes, ElementsAre(1, 2, 3, 4, 5, 6, 7, 8));
}

TEST(Presets, OfADamagedFileAreLeftOut)
{
    for (const char* const text :
         {"", "[]", "{", R"({"scenes": []})", R"({"scenes": {"a": 1}})", R"({"scenes": {"a": {"enabled": 1}}})",
          R"({"scenes": {"a": {"ambientBaseColor": 5}}})", R"({"scenes": {"a": {"ambientBaseColor": [1, 2]}}})",
          R"({"drawCalls": {"a": {"key": 5}}})", R"({"drawCalls": {"a": {"materialPresetName": 5}}})",
          R"({"drawCalls": {"a": {"key": {"tmemHashes": ["1"]}}}})", R"({"materials": {"a": {}}})",
          R"({"lights": {"a": {"lights": [{"name": "b", "description": {}}]}}})"}) {
        testing::internal::CaptureStderr();
        EXPECT_FALSE(load(text)) << text;
        EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr("presets.json are damaged")) << text;
    }
}

TEST(PresetDrawCall, MatchesByWhatItCompares)
{
    constexpr u64 texture = bitOf(DrawAttribute::Texture), combine = bitOf(DrawAttribute::Combine),
                  otherMode = bitOf(DrawAttribute::OtherMode), geometry = bitOf(DrawAttribute::GeometryMode);
    const struct {
        DrawCallMask mask;
        DrawCallKey key, call;
        bool matches;
    } cases[] = {
        {{}, {{1}, 1, 1, 1, 1, 1}, {{2}, 2, 2, 2, 2, 2}, true},
        {{.attribute = texture}, {{1, 2}}, {{2, 1}}, true},
        {{.attribute = texture}, {{1, 2}}, {{1, 2, 3}}, false},
        {{.attribute = texture}, {{1, 0, 2}}, {{1, 2}}, false},  // what follows a gap is not found
        {{.attribute = texture}, {}, {{1}}, false},
        {{.attribute = texture}, {}, {{}, 1, 1, 1, 1, 1}, true},
        {{.attribute = combine}, {{}, 1, 2}, {{}, 3, 2}, true},  // one word is enough
        {{.attribute = combine}, {{}, 1, 2}, {{}, 2, 1}, false},
        {{.otherModeL = 0xF0, .attribute = otherMode}, {{}, 0, 0, 0x1F, 1}, {{}, 0, 0, 0x10, 2}, true},
        {{.otherModeL = 0xF0, .otherModeH = 1, .attribute = otherMode}, {{}, 0, 0, 0x1F, 1}, {{}, 0, 0, 0x10, 2}, false},
        {{.geometryMode = 2, .attribute = geometry}, {{}, 0, 0, 0, 0, 3}, {{}, 0, 0, 0, 0, 1}, false},
    };
    for (const auto& [mask, key, call, matches] : cases)
        EXPECT_EQ((PresetDrawCall{.key = key, .mask = mask}.matches(call)), matches) << &mask - &cases[0].mask;
}

// Two objects on the road, one of them drawn with a texture, and a flat picture.
class PresetLibraryTest : public testing::Test {
protected:
    PresetLibrary library;
    Workload workload = makeUp({{.objects = {{.world = Matrix4::translation(10, 0, 0), .tile = RDPTile{}},
                                             {.world = Matrix4::translation(20, 0, 0)}}}});

    PresetLibraryTest()
    {
        constexpr u32 compare_and_update_depth = 0x30;
        for (DrawCall& call : workload.pair().projections[0].drawCalls) call.otherMode.low = compare_and_update_depth;
        DrawCall flat;
        flat.callIndex = workload.drawCallCount++;
        workload.pair().addProjection(0, Projection::Rectangle);
        workload.pair().addDrawCall(flat);
        workload.drawCallTiles[0].hash = 7;
        workload.pair().projections[0].drawCalls[0].colors.primColor = {0.5f, 1, 0, 0.5f};
    }
    const DrawCall& call(u32 index) { return workload.pair().projections[0].drawCalls[index]; }
};

TEST_F(PresetLibraryTest, ChangesNothingWithoutPresets)
{
    EXPECT_TRUE(library.apply(workload).materials.empty());
    EXPECT_TRUE(call(0).presetVisible);

    library.rspLightDiffuseMixOverride = true;
    EXPECT_EQ(library.apply(workload).materials.at(0).rspLightDiffuseMix, 1) << "unless a developer wants it";
}

TEST_F(PresetLibraryTest, LetsTheLastPresetHaveItsWay)
{
    Presets& presets = library.edit();
    const DrawCallKey key = makeDrawCallKey(workload, call(0));
    EXPECT_THAT(key.tmemHashes, ElementsAre(7, 0, 0, 0, 0, 0, 0, 0));
    for (const auto& [name, roughness] : {std::pair("a", 1.0f), std::pair("b", 2.0f)}) {
        presets.drawCalls[name] = {
            .key = key, .mask = {.attribute = bitOf(DrawAttribute::Texture)}, .materialPresetName = name};
        presets.materials[name].description = {
            .roughnessFactor = roughness, .depthDecalBias = 9, .enabledAttributes = 1 << 4 | 1 << 12};
    }
    presets.drawCalls["c"] = {.enabled = false, .materialPresetName = "c"};
    presets.materials["c"].description = {.roughnessFactor = 3, .enabledAttributes = ~0u};
    presets.drawCalls["d"].materialPresetName = "unknown";
    presets.materials["b"].interpolationEnabled = false;

    const std::vector<MaterialAttributes> materials = library.apply(workload).materials;
    ASSERT_EQ(materials.size(), 3);
    EXPECT_EQ(std::pair(materials[0].roughnessFactor, materials[0].depthDecalBias), std::pair(2.0f, 0.0f));
    EXPECT_EQ(std::pair(materials[1].roughnessFactor, materials[1].selfLight), std::pair(0.0f, Float3{}));
    EXPECT_EQ(std::pair(materials[2].selfLight, materials[2].lightGroupMaskBits), std::pair(Float3{1, 1, 1}, 0u)) << "flat";
    EXPECT_FALSE(call(0).presetVisible);
    EXPECT_TRUE(call(1).presetVisible);

    library.edit().drawCalls.erase("b");
    EXPECT_EQ(library.apply(workload).materials[0].roughnessFactor, 1) << "it was known by its key already";
}

TEST_F(PresetLibraryTest, TellsDrawCallsWithTheSameTexturesApart)
{
    Presets& presets = library.edit();
    presets.drawCalls["deep"] = {.key = makeDrawCallKey(workload, call(1)),
                                 .mask = {.otherModeL = ~0u, .attribute = bitOf(DrawAttribute::OtherMode)},
                                 .materialPresetName = "rough"};
    presets.materials["rough"].description = {.roughnessFactor = 1, .enabledAttributes = 1 << 4};
    const std::vector<MaterialAttributes> materials = library.apply(workload).materials;
    ASSERT_EQ(materials.size(), 3);
    EXPECT_EQ(materials[1].roughnessFactor, 1);
    EXPECT_EQ(materials[2].roughnessFactor, 0) << "the flat picture has no texture either";
}

TEST_F(PresetLibraryTest, LightsViewsAsTheGameDoesWhenAsked)
{
    workload.lights = {{{0, 0, 127}, 0, {1, 0, 0}, 0, {}, 0}, {{}, 0, {0, 0, 1}, 0, {}, 0}};
    workload.lightIndices.resize(workload.positions.size());
    workload.lightCounts.resize(workload.positions.size(), 2);
    library.edit().lights["lamp"].lights = {{"a", {{.position = {1, 2, 3}}}}};
    const auto lights = [&] {
        library.apply(workload);
        return workload.pair().projections[0].lights;
    };
    EXPECT_EQ(lights().size(), 1);
    library.deriveProjectionLight = true;
    for (int i = 0; i < 2; ++i) {
        const std::vector<LightDescription> found = lights();
        ASSERT_EQ(found.size(), 2) << "also when a paused workload comes again";
        EXPECT_EQ(found[0].position, (Float3{0, 0, 25000}));
        EXPECT_EQ(found[0].diffuseColor, (Float3{1.5f, 0, 0}));
        EXPECT_EQ(found[1].position, (Float3{1, 2, 3}));
    }
    EXPECT_TRUE(workload.pair().projections[1].lights.empty()) << "flat pictures have no place in the light";
}

TEST_F(PresetLibraryTest, PutsLightsWhereTheDrawCallIs)
{
    Presets& presets = library.edit();
    presets.lights["sun"].lights = {{"a", {{.position = {1, 2, 3}}}}, {"b", {{}, false}}};
    presets.lights["lamp"] = {false, {{"a", {{.position = {0, 1, 0}, .attenuationRadius = 100}}}}};
    presets.drawCalls["a"] = {.key = makeDrawCallKey(workload, call(0)),
                              .mask = {.attribute = bitOf(DrawAttribute::Texture)},
                              .materialPresetName = "a"};
    presets.materials["a"] = {
        .lightPresetName = "lamp", .lightPrimColorTint = 0.5f, .lightPrimAlphaAttenuation = 1, .lightScale = 2};

    const std::vector<LightDescription> lights = library.apply(workload).lights;
    ASSERT_EQ(lights.size(), 2);
    EXPECT_EQ(lights[0].position, (Float3{1, 2, 3}));
    EXPECT_EQ(lights[1].position, (Float3{10, 2, 0}));
    EXPECT_EQ(lights[1].diffuseColor, (Float3{0.75f, 1, 0.5f}));
    EXPECT_EQ(lights[1].attenuationRadius, 100);
}

}
