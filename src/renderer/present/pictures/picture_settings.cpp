#include "renderer/present/pictures/picture_settings.h"

#include <algorithm>

namespace Vantor {

using AspectRatio = UserConfiguration::AspectRatio;

static float computeResolution(const UserConfiguration& user, u32 windowHeight, u32 lines)
{
    switch (user.resolution) {
    case UserConfiguration::Resolution::Manual: return float(user.resolutionMultiplier);
    case UserConfiguration::Resolution::WindowIntegerScale: return std::max(float((windowHeight + lines - 1) / lines), 1.0f);
    default: return 1;
    }
}

static float computeAspect(const UserConfiguration& user, float consoleAspect, float windowAspect, float pixelAspect)
{
    switch (user.aspectRatio) {
    case AspectRatio::Manual: return float(user.aspectTarget) / pixelAspect;
    case AspectRatio::Expand: return std::max(consoleAspect, windowAspect / pixelAspect);
    default: return consoleAspect;
    }
}

// How far things follow the edges of a wider picture.
static float computeOriginStrength(const UserConfiguration& user, float consoleAspect, float targetAspect, float pixelAspect,
                                   bool fillsWindow)
{
    if (user.extAspectRatio == AspectRatio::Original) return 0;
    if (user.extAspectRatio == AspectRatio::Expand || (fillsWindow && user.aspectRatio == AspectRatio::Expand)) return 1;
    if (targetAspect <= consoleAspect) return 0;
    const float wanted = float(user.extAspectTarget) / pixelAspect - consoleAspect;
    return std::clamp(wanted / (targetAspect - consoleAspect), 0.0f, 1.0f);
}

DrawSettings computeDrawSettings(const UserConfiguration& user, const DisplaySize& display, VI::Size shown, float pixelAspect,
                                 bool fillsWindow)
{
    constexpr u32 usual_lines = 240, fewest_lines = 60;
    if (!shown.height) pixelAspect = 1;
    const float consoleAspect = shown.height ? float(shown.width) / float(shown.height) : 4.0f / 3;
    const float windowAspect = display.width && display.height ? float(display.width) / float(display.height) : 0;
    const u32 lines = shown.height ? std::max(shown.height, fewest_lines) : usual_lines;

    DrawSettings settings;
    settings.consoleAspect = consoleAspect;
    settings.targetAspect = computeAspect(user, consoleAspect, windowAspect, pixelAspect);
    settings.originStrength = computeOriginStrength(user, consoleAspect, settings.targetAspect, pixelAspect, fillsWindow);
    const float resolution = computeResolution(user, display.height, lines);
    settings.resolutionScale = {resolution * settings.targetAspect / consoleAspect, resolution};
    settings.downsampleFactor = u32(user.downsampleMultiplier);
    settings.screenHeight = shown.height;
    return settings;
}

u32 computeDisplayRate(const UserConfiguration& user, u32 refreshRate, u32 cap)
{
    const auto limited = [](u32 rate, u32 limit) { return limit ? std::min(rate, limit) : rate; };
    switch (user.refreshRate) {
    case UserConfiguration::RefreshRate::Manual: return limited(limited(u32(user.refreshRateTarget), refreshRate), cap);
    case UserConfiguration::RefreshRate::Display: return limited(refreshRate, cap);
    default: return 0;
    }
}

}
