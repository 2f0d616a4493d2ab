// The renderer as a whole: takes the game's display lists, and shows what they draw in the program's window.
#pragma once

#include "renderer/present/overlay.h"
#include "renderer/present/picture_settings.h"
#include "renderer/present/present_queue.h"
#include "renderer/present/screen_updates.h"
#include "renderer/present/shared.h"
#include "renderer/present/window.h"
#include "renderer/record/state.h"

namespace Vantor {

// A graphics task: where its microcode, the microcode's data and its list begin.
struct GraphicsTask {
    u32 text, data, list;
};

// One thread makes it, calls it and destroys it.
class Application final : WorkloadSink {
    struct GpuObjects;

    const Rdram memory;
    const bool copiesFramesToRam;
    Overlay* const overlay;
    ApplicationWindow window;
    Shared<UserConfiguration> user;
    Shared<DisplaySize> display;
    ScreenUpdates updates;
    std::unique_ptr<GpuObjects> gpu;
    std::optional<Clock::time_point> deviceReplaced;
    Clock::time_point requested;  // when the game's latest wish came

    bool useDevice(std::unique_ptr<rhi::RenderDevice> device);
    void replaceDevice();
    void updateRecordSettings();
    void present(const VI& vi, std::span<const u8> ramBytes = {});

    void finish(Workload& workload, const SyncInfo& info) override;
    void drawInPlace(Workload& workload, u32 end) override;
    RamUpload uploadRam(Workload& workload, const Framebuffer& framebuffer) override;

public:
    Application(SDL_Window* window, const Rdram& memory, const UserConfiguration& user, bool copiesFramesToRam = false,
                Overlay* overlay = nullptr);
    ~Application() override;

    // What else it offers needs a GPU. Tells which part of one is missing.
    rhi::Missing setup();

    void configure(const UserConfiguration& choice);
    void runDisplayList(const GraphicsTask& task);  // returns when it has read the list
    void clearPicture(u32 address);                 // as a game without a picture would
    void updateScreen(VI vi);                       // at each retrace

    const rhi::Capabilities& capabilities() const;
    int highestAntialiasing() const;  // 0 for none, 1 for 2 samples, 2 for 4, 3 for 8
    uint32_t refreshRate() const { return display.get().refreshRate; }
    PresentStatistics getStatistics();
};

}
