#include "app/window.h"

#include "app/deadline.h"
#include "base/errors.h"
#include "base/folders.h"
#include "base/log.h"
#include "settings/settings.h"
#include "ui/layout/painting/images.h"
#include "ui/menus/errors.h"

#include <algorithm>
#include <csignal>
#include <optional>

#include <SDL_syswm.h>
#include <dlfcn.h>
#include <pthread.h>
#include <sys/prctl.h>
#include <unistd.h>

namespace dravik {

static void add_controller_mappings()
{
    // The console's own controller as it is sold for PCs, by cable and without.
    if (!SDL_GetHintBoolean(SDL_HINT_GAMECONTROLLER_USE_BUTTON_LABELS, SDL_TRUE))
        for (const std::string bus : {"03", "05"})
            SDL_GameControllerAddMapping(
                (bus +
                 "0000007e0500001920000000006800,N64 Controller,a:b1,b:b0,back:b4,dpdown:b12,dpleft:b13,dpright:b14,dpup:b11,"
                 "guide:b5,leftshoulder:b9,leftstick:b7,lefttrigger:a4,leftx:a0,lefty:a1,rightshoulder:b10,righttrigger:a5,"
                 "start:b6,x:b3,y:b2,misc1:b15,")
                    .c_str());

    const base::Path more_mappings = base::program_file("zarncontrollerdb.txt");
    std::error_code unreadable_folder;
    if (std::filesystem::exists(more_mappings, unreadable_folder) &&
        SDL_GameControllerAddMappingsFromFile(more_mappings.c_str()) < 0)
        base::log("Failed to load controller mappings: %s", SDL_GetError());
}

void start_video()
{
    static constexpr const char* hints[][2] = {
        {SDL_HINT_APP_NAME, base::program_name},
        {SDL_HINT_GAMECONTROLLER_USE_BUTTON_LABELS, "0"},
        {SDL_HINT_JOYSTICK_HIDAPI_PS4_RUMBLE, "1"},
        {SDL_HINT_JOYSTICK_HIDAPI_PS5_RUMBLE, "1"},
        {SDL_HINT_MOUSE_FOCUS_CLICKTHROUGH, "1"},
        {SDL_HINT_VIDEO_WAYLAND_EMULATE_MOUSE_WARP, "0"},  // it would lock the mouse while the cursor is hidden
    };
    for (const auto& [name, value] : hints) SDL_SetHint(name, value);
    if (SDL_Init(SDL_INIT_VIDEO | SDL_INIT_JOYSTICK | SDL_INIT_HAPTIC | SDL_INIT_GAMECONTROLLER) != 0)
        base::fail("Failed to initialize SDL2: %s", SDL_GetError());
    // A terminal that closes ends the program as usual, unless it was started by nohup.
    const auto end = [](int) {
        alarm(30);  // longer than the end may take, and the only way out when this thread hangs
        std::raise(SIGTERM);
    };
    if (std::signal(SIGHUP, end) == SIG_IGN) std::signal(SIGHUP, SIG_IGN);
    SDL_StopTextInput();  // or an input method would take the keys that steer; fields for text start it again
    const std::string driver = SDL_GetCurrentVideoDriver();
    if (driver == "offscreen" && !std::getenv("SDL_VIDEODRIVER"))  // SDL would go on in a window that nobody sees
        base::fail("Failed to initialize SDL2: there is no display");
    base::log("SDL Video Driver: %s", driver.c_str());
    add_controller_mappings();
}

// SDL shows the box in a copy of the process, which would stay when the program is ended from outside. It has nothing to save.
static thread_local bool shows_box = false;
static bool is_copy = false;
static void end_with_program()
{
    if (!shows_box) return;
    is_copy = true;
    prctl(PR_SET_PDEATHSIG, SIGKILL);
    std::signal(SIGHUP, SIG_DFL);
}

void show_error(const std::string& text, const char* title)
{
    [[maybe_unused]] static const int once = pthread_atfork(nullptr, nullptr, end_with_program);
    shows_box = true;
    // SDL needs X11's old bitmap fonts for it, or zenity, and many desktops have neither.
    if (SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, title ? title : base::program_name, text.c_str(), nullptr) != 0)
        zarnui::queue_error(title ? title : "Something went wrong.", text);
    shows_box = false;
}

// Smaller in the same proportions where the screen has no room for it, with some to spare for the frame.
static SDL_Point fit_on_screen(SDL_Point size)
{
    constexpr float share = 0.9f;
    SDL_Rect room;
    if (SDL_GetDisplayUsableBounds(0, &room) != 0 || (size.x <= room.w && size.y <= room.h)) return size;
    const float scale = share * std::min(float(room.w) / float(size.x), float(room.h) / float(size.y));
    return {int(float(size.x) * scale), int(float(size.y) * scale)};
}

static void show_icon()
{
    constexpr int side = 128, bits = 32;
    const zarnui::SharedTexture picture = zarnui::Images().draw_svg("launcher/icon.svg", {side, side});
    if (!picture) return;
    std::vector<std::uint8_t> texels = picture->image.texels;
    SDL_Surface* const icon =
        SDL_CreateRGBSurfaceWithFormatFrom(texels.data(), side, side, bits, side * bits / 8, SDL_PIXELFORMAT_ARGB8888);
    SDL_SetWindowIcon(window, icon);
    SDL_FreeSurface(icon);
}

void create_window(int width, int height)
{
    const SDL_Point size = fit_on_screen({width, height});
    // Without Vulkan there is still a window, and the renderer tells what is wrong.
    for (const Uint32 vulkan : {Uint32(SDL_WINDOW_VULKAN), Uint32(0)}) {
        window = SDL_CreateWindow(base::program_name, SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, size.x, size.y,
                                  SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI | vulkan);
        if (window) return show_icon();
    }
    base::fail("Failed to create window: %s", SDL_GetError());
}

void adopt_window(const void* handle)
{
    SDL_SetHint(SDL_HINT_VIDEO_FOREIGN_WINDOW_VULKAN, "1");
    window = SDL_CreateWindowFrom(handle);
    if (!window) base::fail("Failed to use the window: %s", SDL_GetError());
}

void update_window_mode()
{
    const bool shall_fill = full_screen, fills = SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN;
    if (fills != shall_fill) SDL_SetWindowFullscreen(window, shall_fill ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0);
}

static std::optional<SDL_SysWMinfo> find_x11_window()
{
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    if (!SDL_GetWindowWMInfo(window, &info) || info.subsystem != SDL_SYSWM_X11) return {};
    return info;
}

template <class Function> static Function* find_in_xlib(const char* name)
{
    static void* const xlib = dlopen("libX11.so.6", RTLD_NOW);
    return reinterpret_cast<Function*>(dlsym(xlib, name));
}

void bring_back_window()
{
    // There SDL would wait for it, on another desktop until somebody looks there.
    if (const auto info = find_x11_window())
        find_in_xlib<decltype(XMapRaised)>("XMapRaised")(info->info.x11.display, info->info.x11.window);
    else SDL_RestoreWindow(window);
}

static std::function<void()>& save_page = *new std::function<void()>;
static Window own_window;

static int end_with_desktop(Display* /*display*/)
{
    if (is_copy) std::_Exit(0);
    constexpr Deadline::Share settings{"the settings", std::chrono::seconds(2)};
    Deadline deadline{settings};
    save_page();
    base::end_program(0);
}

// Other errors, like that of an answer to a program that is gone, do the game no harm.
static int notice_lost_window(Display* display, XErrorEvent* error)
{
    const bool is_lost = error->error_code == BadWindow && error->resourceid == own_window;
    return is_lost ? end_with_desktop(display) : 0;
}

void save_when_desktop_ends(std::function<void()> save)
{
    const auto info = find_x11_window();
    if (!info) return;
    save_page = std::move(save);
    own_window = info->info.x11.window;
    // First the window fails, then the connection. Both times Xlib would leave through exit(), under running threads.
    find_in_xlib<decltype(XSetErrorHandler)>("XSetErrorHandler")(notice_lost_window);
    find_in_xlib<decltype(XSetIOErrorHandler)>("XSetIOErrorHandler")(end_with_desktop);
}

}
