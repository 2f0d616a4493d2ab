/*
 * Finds draw calls in a workload by place or by warning, and turns the debugger's state into the
 * view that the renderer is asked for. Places are plain indices and may outlive the workload they
 * came from, so they are checked against the present one before use.
 */
#include "renderer/tools/inspector/tabs/debugger_state.h"

namespace Vantor {

// Checks from the outside in, since each list is reached through the one before. The pointer leads
// into the workload and lasts only while its lists stay unchanged.
const DrawCall* findCall(const Workload& workload, const CallPlace& place)
{
    if (place.pair >= workload.framebufferPairs.size()) return nullptr;
    const auto& projections = workload.framebufferPairs[place.pair].projections;
    if (place.projection >= projections.size()) return nullptr;
    const std::vector<DrawCall>& calls = projections[place.projection].drawCalls;
    return place.call < calls.size() ? &calls[place.call] : nullptr;
}

std::optional<DebuggerState::Selection> findWarned(const Workload& workload, const Warning& warning)
{
    const u32 number = warning.number;
    std::optional<DebuggerState::Selection> found;
    for (u32 i = 0; i < workload.framebufferPairs.size(); ++i)
        for (u32 k = 0; k < workload.framebufferPairs[i].projections.size(); ++k) {
            const std::vector<DrawCall>& calls = workload.framebufferPairs[i].projections[k].drawCalls;
            for (u32 n = 0; n < calls.size(); ++n) {
                const DrawCall& call = calls[n];
                // The unsigned difference tests both ends at once. With firstLoad 10 and loadCount
                // 3, number 12 gives 2 and fits, while 9 wraps to a huge value and doesn't. If
                // several calls fit, the last one wins.
                if (warning.kind == Warning::Load && number - call.firstLoad < call.loadCount) found = {{i, k, n}, number, {}};
                if (warning.kind == Warning::Tile && number - call.firstTile < call.tileCount) found = {{i, k, n}, {}, number};
                // What was made of the call later stands behind it.
                if (warning.kind == Warning::Blender && !found && number == call.callIndex) found = {{i, k, n}, {}, {}};
            }
        }
    return found;
}

DeveloperView makeView(const DebuggerState& state, const Workload& workload)
{
    DeveloperView view;
    view.isPaused = state.isPaused;
    view.weight = state.weight;
    // A negative lastCall sets no limit. Otherwise the index becomes a count: 4 lets five calls
    // through.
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
    // A type beyond the names is called "Unknown", so the array is never read past its end.
    return std::string(names[type < names.size() ? type : 0]) + " #" + std::to_string(number);
}

}
