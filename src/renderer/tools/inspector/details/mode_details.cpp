#include "renderer/tools/inspector/details/mode_details.h"

#include "renderer/record/rdp/blender_analysis.h"
#include "renderer/tools/inspector/details/combiner_text.h"
#include "renderer/tools/inspector/widgets.h"

namespace Vantor {

constexpr BitField low_fields[] = {
    {"Alpha compare", 0, 3, {"G_AC_NONE", "G_AC_THRESHOLD", "UNKNOWN", "G_AC_DITHER"}},
    {"Coverage destination", 8, 3, {"CVG_DST_CLAMP", "CVG_DST_WRAP", "CVG_DST_FULL", "CVG_DST_SAVE"}},
    {"Coverage multiply alpha", 12},
    {"Alpha coverage select", 13},
    {"Color on coverage", 7},
    {"Anti-aliasing enabled", 3},
    {"Z source", 2, 1, {"G_ZS_PIXEL", "G_ZS_PRIM"}},
    {"Z compare", 4},
    {"Z update", 5},
    {"Z mode", 10, 3, {"ZMODE_OPA", "ZMODE_INTER", "ZMODE_XLU", "ZMODE_DEC"}},
    {"Force blender", 14},
};

constexpr BitField high_fields[] = {
    {"Cycle type", 20, 3, {"G_CYC_1CYCLE", "G_CYC_2CYCLE", "G_CYC_COPY", "G_CYC_FILL"}},
    {"Texture filtering", 12, 3, {"G_TF_POINT", "Unknown", "G_TF_BILERP", "G_TF_AVERAGE"}},
    {"Texture detail", 17, 3, {"G_TD_CLAMP", "G_TD_SHARPEN", "G_TD_DETAIL", "G_TD_SHARPEN | G_TD_DETAIL"}},
    {"Texture LUT", 14, 3, {"G_TT_NONE", "Unknown", "G_TT_RGBA16", "G_TT_IA16"}},
    {"Alpha Dither", 4, 3, {"G_AD_PATTERN", "G_AD_NOTPATTERN", "G_AD_NOISE", "G_AD_DISABLE"}},
    {"RGB Dither", 6, 3, {"G_CD_MAGICSQ", "G_CD_BAYER", "G_CD_NOISE", "G_CD_DISABLE"}},
    {"Combiner key", 8, 1, {"G_CK_NONE", "G_CK_KEY"}},
    {"Texture LOD", 16, 1, {"G_TL_TILE", "G_TL_LOD"}},
    {"Texture perspective", 19, 1, {"G_TP_NONE", "G_TP_PERSP"}},
};

constexpr BitField geometry_fields[] = {
    {"Lighting", 17}, {"Point lighting", 22}, {"Texture gen", 18}, {"Texture gen linear", 19}, {"Fog", 16},
};

static void drawBlenderCycle(const OtherMode& mode, const BlenderAnalysis& analysis, u32 cycle)
{
    constexpr std::array colors{"CC_OR_BLENDER", "FRAMEBUFFER_COLOR", "BLEND_COLOR", "FOG_COLOR"};
    constexpr std::array weights{"CC_ALPHA", "FOG_ALPHA", "SHADE_ALPHA", "ZERO"};
    constexpr std::array otherWeights{"ONE_MINUS_A", "FRAMEBUFFER_ALPHA", "ONE", "ZERO"};
    const BlenderCycle inputs = mode.blender(int(cycle));
    const char *const p = colors[inputs.color], *const m = colors[inputs.otherColor], *const a = weights[inputs.weight],
                      *const b = otherWeights[inputs.otherWeight];
    ImGui::Text("P: %s", p);
    ImGui::Text("M: %s", m);
    ImGui::Text("A: %s", a);
    ImGui::Text("B: %s", b);
    ImGui::Text("Color = (%s * %s + %s * %s)", p, a, m, b);
    if (cycle + 1 == analysis.cyclesComputed) {
        ImGui::SameLine();
        ImGui::Text("/ (%s + %s)", a, b);
    }
    if (analysis.isSimple) return;
    const auto& [passesThrough, mayOverflow, usesFramebuffer] = analysis.passes[cycle];
    ImGui::Text("Passthrough: %d", passesThrough);
    ImGui::Text("Numerator can overflow: %d", mayOverflow);
    ImGui::Text("Uses framebuffer color: %d", usesFramebuffer);
}

static void drawBlender(const OtherMode& mode)
{
    const BlenderAnalysis analysis = analyzeBlender(mode);
    ImGui::Text("Blender cycles used: %u", analysis.cyclesUsed);
    ImGui::Text("Blender cycles computed: %u", analysis.cyclesComputed);
    ImGui::Text("Blender simple emulation: %d", analysis.isSimple);
    if (!analysis.isSimple) ImGui::Text("Blender approximation: %u", analysis.approximation);
    for (const u32 cycle : {0u, 1u})
        group(("Cycle #" + std::to_string(cycle) + ":").c_str(), [&] { drawBlenderCycle(mode, analysis, cycle); });
}

void drawModes(const DrawCall& call)
{
    using std::to_string;
    const auto& [low, high] = call.otherMode;
    node("Combine", "Combine: " + to_string(call.combine.w0) + " " + to_string(call.combine.w1), [&] {
        for (const u32 cycle : {0u, 1u})
            group(("Cycle #" + to_string(cycle) + ":").c_str(), [&] {
                ImGui::Text("Color: %s", combinerColorText(call.combine, cycle).c_str());
                ImGui::Text("Alpha: %s", combinerAlphaText(call.combine, cycle).c_str());
            });
    });
    node("Other mode low", "Other mode low: " + to_string(low), [&] {
        showBits(low_fields, low);
        drawBlender(call.otherMode);
    });
    node("Other mode high", "Other mode high: " + to_string(high), [&] { showBits(high_fields, high); });
    node("Geometry mode", "Geometry mode: " + to_string(call.geometryMode), [&] {
        showBits(geometry_fields, call.geometryMode);
        ImGui::Text("Cull flags: %u", call.geometryMode & call.cullBothMask);
        ImGui::Text("Shading: %u", call.geometryMode >> 2 & 1);
        ImGui::Text("Shading smooth: %d", (call.geometryMode & call.shadingSmoothMask) != 0);
    });
}

}
