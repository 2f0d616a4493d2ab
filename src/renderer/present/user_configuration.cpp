#include "renderer/present/user_configuration.h"

#include <algorithm>

namespace Vantor {

template <class Choice> static void limit(Choice& choice, Choice last) { choice = std::clamp(choice, Choice(0), last); }

void UserConfiguration::validate()
{
    limit(graphicsAPI, GraphicsAPI::Automatic);
    if (graphicsAPI == GraphicsAPI::Metal) graphicsAPI = GraphicsAPI::Automatic;
    limit(resolution, Resolution::Manual);
    limit(displayBuffering, DisplayBuffering::Triple);
    limit(antialiasing, Antialiasing::MSAA8X);
    limit(filtering, Filtering::AntiAliasedPixelScaling);
    limit(aspectRatio, AspectRatio::Manual);
    limit(extAspectRatio, AspectRatio::Manual);
    limit(upscale2D, Upscale2D::All);
    limit(refreshRate, RefreshRate::Manual);
    limit(internalColorFormat, InternalColorFormat::Automatic);
    limit(hardwareResolve, HardwareResolve::Automatic);
    resolutionMultiplier = std::clamp(resolutionMultiplier, 0.0, 32.0);
    downsampleMultiplier = std::clamp(downsampleMultiplier, 1, 32);
    for (double* const ratio : {&aspectTarget, &extAspectTarget}) *ratio = std::clamp(*ratio, double(0.1f), 100.0);
    refreshRateTarget = std::clamp(refreshRateTarget, 10, 1000);
}

u32 UserConfiguration::msaaSampleCount() const
{
    return antialiasing > Antialiasing::None && antialiasing <= Antialiasing::MSAA8X ? 1u << int(antialiasing) : 1;
}

}
