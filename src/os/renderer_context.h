// The renderer, as the console sees it.
#pragma once

#include "os/devices.h"
#include "os/video.h"

#include <string>

namespace miravon::renderer {

// What the player chose. The numbers are those of the options with the same names.
struct GraphicsConfig {
    bool developer_mode = false;
    u32 res_option = 0;  // resolution: the console's, twice that, or by the window
    u32 wm_option = 0;   // 1 for the full screen
    u32 hr_option = 0;   // how far the race display spreads
    u32 api_option = 0;
    u32 ar_option = 0;  // aspect ratio; 1 fills the window
    u32 msaa_option = 0;
    u32 rr_option = 0;  // refresh rate: the game's, the display's, or the manual value
    u32 hpfb_option = 0;
    s32 rr_manual_value = 0;
    u32 ds_option = 0;  // downsampling

    bool operator==(const GraphicsConfig&) const = default;
};

// From any thread.
GraphicsConfig get_graphics_config();
void set_graphics_config(const GraphicsConfig& config);

enum class SetupResult : u32 { Success, NoLibraries, ApiNotSupported, ApiNotUsable, NoDevice };

std::string get_graphics_api_name(u32 api_option);

// Only the thread that created it calls it, and destroys it.
class RendererContext {
public:
    virtual ~RendererContext() = default;

    // Without success nothing else is asked of it but the interface it tried, coded like api_option.
    virtual SetupResult get_setup_result() const = 0;
    virtual u32 get_chosen_api() const = 0;

    virtual void update_config(const GraphicsConfig& config) = 0;  // when something in it has changed
    virtual void send_dl(const OSTask& task) = 0;                  // returns when it has read the display list
    virtual void send_dummy_workload(Ptr<void> framebuffer) = 0;   // clears it, to have a picture before there is a game
    virtual void update_screen(const VideoRegisters& registers) = 0;
    virtual u32 get_display_framerate() const = 0;
};

}
