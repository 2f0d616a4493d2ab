#include "renderer/tools/inspector/tabs/debugger_state.h"

namespace Vantor {

const DrawCall* findCall(const Workload& workload, const CallPlace& place)
{
    if (place.pair >= workload.framebufferPairs.size()) return nullptr;
    const auto& projections = workload.framebufferPairs[place.pair].projections;
    if (place.projection >= projections.size()) return nullptr;
    const std::vector<DrawCall>& calls = projections[place.projection].drawCalls;
    return place.call < calls.size() ? &calls[place.call] : nullptr;
}

DeveloperView makeView(const DebuggerState& state, const Workload& workload)
{
    DeveloperView view;
    view.isPaused = state.isPaused;
    view.weight = state.weight;
    if (state.lastCall >= 0) view.callLimit = u32(state.lastCall) + 1;
    if (state.viewedPair >= 0 && std::size_t(state.viewedPair) < workload.framebufferPairs.size()) {
        const FramebufferPair& pair = workload.framebufferPairs[std::size_t(state.viewedPair)];
        view.endPair = u32(state.viewedPair) + 1;
        view.image = state.showsDepth ? pair.depthImage : pair.colorImage.address;
    }
    if (state.camera.isOn) view.movement = state.camera.movement(workload);
    return view;
}

std::string nameOfPair(std::size_t pair) { return "Framebuffers #" + std::to_string(pair); }

std::string nameOfProjection(const Projection& projection, std::size_t number)
{
    constexpr std::array names{"Unknown", "Perspective", "Orthographic", "Rectangle", "Triangle"};
    const std::size_t type = std::size_t(projection.type);
    return std::string(names[type < names.size() ? type : 0]) + " #" + std::to_string(number);
}

}
