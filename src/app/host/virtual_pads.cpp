#include "app/host/virtual_pads.h"

#include "base/log.h"

#include <deque>

#include <SDL.h>

namespace dravik {

namespace {

struct VirtualPad {
    const Script& script;
    const ScriptClock& clock;
    const std::string name;
    bool tells_rumble;  // the first time
    SDL_Joystick* joystick = nullptr;
};

}

static void update(void* user_data)
{
    const auto& pad = *static_cast<VirtualPad*>(user_data);
    const ScriptLine* const line = pad.script.active_line(pad.clock.seconds());
    const ScriptLine input = line ? *line : ScriptLine{};
    for (int button = 0; button < SDL_CONTROLLER_BUTTON_MAX; ++button)
        SDL_JoystickSetVirtualButton(pad.joystick, button, input.buttons >> button & 1);
    SDL_JoystickSetVirtualAxis(pad.joystick, SDL_CONTROLLER_AXIS_LEFTX, s16(input.stick_x * 32767));
    SDL_JoystickSetVirtualAxis(pad.joystick, SDL_CONTROLLER_AXIS_LEFTY, s16(input.stick_y * -32767));
}

static int rumble(void* user_data, Uint16 low, Uint16 high)
{
    auto& pad = *static_cast<VirtualPad*>(user_data);
    if (pad.tells_rumble && (low || high)) {
        base::log("[pad] %s: first rumble", pad.name.c_str());
        pad.tells_rumble = false;
    }
    return 0;
}

static bool attach(VirtualPad& pad)
{
    SDL_VirtualJoystickDesc description{};
    description.version = SDL_VIRTUAL_JOYSTICK_DESC_VERSION;
    description.type = SDL_JOYSTICK_TYPE_GAMECONTROLLER;
    description.naxes = SDL_CONTROLLER_AXIS_MAX;
    description.nbuttons = SDL_CONTROLLER_BUTTON_MAX;
    description.name = pad.name.c_str();
    description.userdata = &pad;
    description.Update = update;
    description.Rumble = rumble;
    const int index = SDL_JoystickAttachVirtualEx(&description);
    // Opened as a controller at once: SDL would never report what is pressed before that.
    return index >= 0 && (pad.joystick = SDL_GameControllerGetJoystick(SDL_GameControllerOpen(index)));
}

void attach_virtual_pads(const RunSettings& settings, const ScriptClock& clock)
{
    static std::deque<VirtualPad> pads;
    for (const Script& script : settings.pads) {
        const std::string name = "Dravik virtual pad " + std::to_string(pads.size() + 1);
        VirtualPad& pad = pads.emplace_back(VirtualPad{script, clock, name, settings.diagnostics.probes});
        if (!attach(pad)) base::log("--pad: can't attach %s: %s", name.c_str(), SDL_GetError());
    }
}

}
