#include "renderer/tools/inspector/details/vi_details.h"

#include "renderer/tools/inspector/widgets.h"

#include <vector>

namespace Vantor {

namespace {

struct RegisterField {
    const char* name;
    u32 shift, mask = 1;
};

}

static void drawRegister(const char* caption, u32 value, const std::vector<RegisterField>& fields)
{
    group(caption, [&] {
        for (const auto& [name, shift, mask] : fields) ImGui::Text("%s: %u", name, value >> shift & mask);
    });
}

static void drawStatus(u32 status)
{
    constexpr std::array types{"BLANK", "RESERVED", "16_BIT", "TYPE_32_BIT"};
    constexpr std::array antialiasing{"RESAMP_ALWAYS_FETCH", "RESAMP_FETCH_IF_NEEDED", "RESAMP_ONLY", "Unknown"};
    drawRegister("Status:", status,
                 {{"Gamma Dither Enable", 2},
                  {"Gamma Correction Enable", 3},
                  {"Divot Enable", 4},
                  {"V Bus Clock Enable", 5},
                  {"Serrate", 6},
                  {"Test Mode", 7},
                  {"Reserved", 10},
                  {"Diagnostics", 11},
                  {"Pixel Advance", 12, 15},
                  {"Dither Filter", 16}});
    indented([&] {
        showNamed("Type:", status & 3, types);
        showNamed("Anti-Aliasing Mode:", status >> 8 & 3, antialiasing);
    });
}

void drawRegisters(const VI& vi)
{
    const std::vector<RegisterField> burst{
        {"H Sync Width", 0, 255}, {"Color Width", 8, 255}, {"V Sync Width", 16, 15}, {"Color Start", 20, 1023}};
    drawStatus(vi.status);
    ImGui::Text("Origin: %u / 0x%X", vi.origin, vi.origin);
    ImGui::Text("Width: %u", vi.width);
    ImGui::Text("Intr: %u", vi.vIntr);
    ImGui::Text("V Current Line: %u", vi.vCurrent);
    drawRegister("Burst:", vi.burst, burst);
    ImGui::Text("V Sync: %u", vi.vSync);
    drawRegister("H Sync:", vi.hSync, {{"H Sync", 0, 4095}, {"Leap", 16, 31}});
    drawRegister("Leap:", vi.leap, {{"Leap A", 16, 4095}, {"Leap B", 0, 4095}});
    drawRegister("H Region:", vi.hVideo, {{"H Start", 16, 1023}, {"H End", 0, 1023}});
    drawRegister("V Region:", vi.vVideo, {{"V Start", 16, 1023}, {"V End", 0, 1023}});
    drawRegister("V Burst:", vi.vBurst, burst);
    group("X Transform:", [&] { ImGui::Text("X Scale: %f X Offset: %f", vi.xScaleFactor(), vi.xScaleOffset()); });
    group("Y Transform:", [&] { ImGui::Text("Y Scale: %f Y Offset: %f", vi.yScaleFactor(), vi.yScaleOffset()); });
}

}
