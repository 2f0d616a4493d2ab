// How developers look into the renderer and change what it draws. The room `tools` has the windows for it; the renderer knows
// no more of them than this.
#pragma once

#include "renderer/present/configuration.h"
#include "renderer/present/frames/frame_timings.h"
#include "renderer/present/overlay.h"
#include "renderer/present/pictures/picture_settings.h"
#include "renderer/record/workload.h"

#include <SDL_events.h>

namespace Vantor {

class Application;
class PackSet;
struct RenderResources;

// How developers want a workload to be drawn and shown.
struct DeveloperView {
    bool isPaused = false;  // the last workload is drawn again and again, and what the game draws is left out
    float weight = 1;       // of a workload that is drawn again: how far it lies between the one before and itself
    u32 endPair = ~0u, callLimit = ~0u;
    std::optional<u32> image;        // the address of the one to show, instead of the game's
    std::optional<Matrix> movement;  // of the cameras that draw in perspective, as each of them sees it
};

// The renderer while it looks at a workload.
struct InspectedRenderer {
    const Application& application;
    const Configuration configuration;
    const DisplaySize display;
    const VI& shown;
    const PackSet& packs;
    const bool packsAreEdited;  // so they are not the program's
    RenderResources& resources;
    FrameTimings& timings;
    const bool dumpsTextures;
};

class DeveloperTools : public Overlay {
public:
    // On the thread of the events. True: nobody else gets it.
    virtual bool handleEvent(const SDL_Event& event) = 0;

    virtual void toggle() = 0;  // on any thread

    // The rest is called by the thread that records. At each retrace, when the renderer can be changed:
    virtual void update(Application& application) = 0;

    // For each workload before it is drawn, also when it is drawn again.
    virtual void inspect(const InspectedRenderer& renderer, Workload& workload) = 0;

    virtual const DeveloperView& view() const = 0;
};

}
