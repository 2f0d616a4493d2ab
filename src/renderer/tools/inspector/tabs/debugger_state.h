// What the debugger remembers from frame to frame.
#pragma once

#include "renderer/present/developer_tools.h"
#include "renderer/tools/inspector/view/free_camera.h"

namespace Vantor {

// A draw call, by its place in a workload's lists.
struct CallPlace {
    u32 pair = 0, projection = 0, call = 0;
    friend bool operator==(const CallPlace&, const CallPlace&) = default;
};

struct DebuggerState {
    // What the tree shall open and scroll to, once.
    struct Selection {
        CallPlace place;
        std::optional<u32> load, tile;  // one of the call's, by its number in the workload
    };

    std::optional<Selection> selection;
    std::vector<CallPlace> picked;  // what lies under the last click, the nearest first

    bool isPaused = false;
    int viewedPair = -1, lastCall = -1;  // -1 for none and for all
    bool showsDepth = false;
    f32 weight = 1;
    bool showsTransformGroups = false, showsNativeSamplers = false;
    FreeCamera camera;
};

const DrawCall* findCall(const Workload& workload, const CallPlace& place);  // null when another frame has no such

// The draw call that a warning is about, with its load or tile.
std::optional<DebuggerState::Selection> findWarned(const Workload& workload, const Warning& warning);

// How the next frame is to be drawn.
DeveloperView makeView(const DebuggerState& state, const Workload& workload);

std::string nameOfPair(std::size_t pair);
std::string nameOfProjection(const Projection& projection, std::size_t number);

}
