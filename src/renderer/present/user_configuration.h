// What the player may choose about the picture.
#pragma once

#include "renderer/record/settings.h"

namespace Vantor {

struct UserConfiguration {
    enum class GraphicsAPI { D3D12, Vulkan, Metal, Automatic };
    enum class Resolution { Original, WindowIntegerScale, Manual };
    enum class DisplayBuffering { Double, Triple };
    enum class Antialiasing { None, MSAA2X, MSAA4X, MSAA8X };
    enum class Filtering { Nearest, Linear, AntiAliasedPixelScaling };
    enum class AspectRatio { Original, Expand, Manual };  // expand: as wide as the window
    using Upscale2D = RecordSettings::Upscale2D;
    enum class RefreshRate { Original, Display, Manual };
    enum class InternalColorFormat { Standard, High, Automatic };
    enum class HardwareResolve { Disabled, Enabled, Automatic };

    GraphicsAPI graphicsAPI = GraphicsAPI::Automatic;  // from the next start on
    Resolution resolution = Resolution::WindowIntegerScale;
    double resolutionMultiplier = 2;  // for the manual resolution
    s32 downsampleMultiplier = 1;     // drawn so many times larger than it is shown
    DisplayBuffering displayBuffering = DisplayBuffering::Double;
    Antialiasing antialiasing = Antialiasing::None;
    Filtering filtering = Filtering::AntiAliasedPixelScaling;
    AspectRatio aspectRatio = AspectRatio::Original, extAspectRatio = AspectRatio::Original;
    double aspectTarget = 16 / 9.0f, extAspectTarget = 16 / 9.0f;  // for the manual ratios
    Upscale2D upscale2D = Upscale2D::ScaledOnly;
    bool threePointFiltering = true;  // as the console does
    RefreshRate refreshRate = RefreshRate::Original;
    s32 refreshRateTarget = 60;  // for the manual rate
    InternalColorFormat internalColorFormat = InternalColorFormat::Automatic;
    HardwareResolve hardwareResolve = HardwareResolve::Automatic;
    bool idleWorkActive = true;  // keeps the GPU awake between frames
    bool developerMode = false;

    void validate();  // forces every value into its range
    u32 msaaSampleCount() const;
    static bool isGraphicsAPIAvailable(GraphicsAPI api) { return api == GraphicsAPI::Vulkan || api == GraphicsAPI::Automatic; }
    static GraphicsAPI resolveGraphicsAPI(GraphicsAPI) { return GraphicsAPI::Vulkan; }  // whatever is stored, the game starts
    bool operator==(const UserConfiguration&) const = default;
};

}
