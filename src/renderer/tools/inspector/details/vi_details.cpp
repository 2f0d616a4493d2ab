#include "renderer/tools/inspector/details/vi_details.h"

#include "renderer/tools/inspector/widgets.h"

namespace Vantor {

constexpr BitField status_fields[] = {
    {"Type", 0, 3, {"BLANK", "RESERVED", "16_BIT", "TYPE_32_BIT"}},
    {"Gamma Dither Enable", 2},
    {"Gamma Correction Enable", 3},
    {"Divot Enable", 4},
    {"V Bus Clock Enable", 5},
    {"Serrate", 6},
    {"Test Mode", 7},
    {"Anti-Aliasing Mode", 8, 3, {"RESAMP_ALWAYS_FETCH", "RESAMP_FETCH_IF_NEEDED", "RESAMP_ONLY", "Unknown"}},
    {"Reserved", 10},
    {"Diagnostics", 11},
    {"Pixel Advance", 12, 15},
    {"Dither Filter", 16},
};
constexpr BitField burst_fields[] = {
    {"H Sync Width", 0, 255}, {"Color Width", 8, 255}, {"V Sync Width", 16, 15}, {"Color Start", 20, 1023}};

static void drawRegister(const char* caption, u32 value, std::initializer_list<BitField> fields)
{
    group(caption, [&] { showBits({fields.begin(), fields.size()}, value); });
}

void drawRegisters(const VI& vi)
{
    group("Status:", [&] { showBits(status_fields, vi.status); });
    ImGui::Text("Origin: %u / 0x%X", vi.origin, vi.origin);
    ImGui::Text("Width: %u", vi.width);
    ImGui::Text("Intr: %u", vi.vIntr);
    ImGui::Text("V Current Line: %u", vi.vCurrent);
    group("Burst:", [&] { showBits(burst_fields, vi.burst); });
    ImGui::Text("V Sync: %u", vi.vSync);
    drawRegister("H Sync:", vi.hSync, {{"H Sync", 0, 4095}, {"Leap", 16, 31}});
    drawRegister("Leap:", vi.leap, {{"Leap A", 16, 4095}, {"Leap B", 0, 4095}});
    drawRegister("H Region:", vi.hVideo, {{"H Start", 16, 1023}, {"H End", 0, 1023}});
    drawRegister("V Region:", vi.vVideo, {{"V Start", 16, 1023}, {"V End", 0, 1023}});
    group("V Burst:", [&] { showBits(burst_fields, vi.vBurst); });
    group("X Transform:", [&] { ImGui::Text("X Scale: %f X Offset: %f", vi.xScaleFactor(), vi.xScaleOffset()); });
    group("Y Transform:", [&] { ImGui::Text("Y Scale: %f Y Offset: %f", vi.yScaleFactor(), vi.yScaleOffset()); });
}

}
