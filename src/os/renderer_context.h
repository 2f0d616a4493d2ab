// The renderer, as the console sees it.
#pragma once

#include "os/devices.h"
#include "os/video.h"

#include <string>

namespace miravon::renderer {

enum class SetupResult : u32 { Success, NoLibraries, ApiNotSupported, ApiNotUsable, NoDevice };

std::string get_graphics_api_name(u32 api_option);

// Only the thread that created it calls it, and destroys it.
class RendererContext {
public:
    virtual ~RendererContext() = default;

    // Without success nothing else is asked of it but the interface it tried, coded like api_option.
    virtual SetupResult get_setup_result() const = 0;
    virtual u32 get_chosen_api() const = 0;

    virtual void send_dl(const OSTask& task) = 0;                 // returns when it has read the display list
    virtual void send_dummy_workload(Ptr<void> framebuffer) = 0;  // clears it, to have a picture before there is a game
    virtual void update_screen(const VideoRegisters& registers) = 0;
    virtual u32 get_display_framerate() const = 0;

    // The console needs none of these. They are for who starts a game in another way, and for who draws beside it.
    virtual void enable_instant_present() {}  // shows each picture as soon as it is drawn
    virtual f32 get_resolution_scale() const { return 1; }
    virtual void prepare_for_game() {}
};

}
