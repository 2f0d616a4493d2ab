// The renderer as a whole: takes the game's display lists, and shows what they draw in the program's window.
#pragma once

#include "renderer/present/developer_tools.h"
#include "renderer/present/frames/frame_watcher.h"
#include "renderer/present/image_watch.h"
#include "renderer/present/pictures/picture_settings.h"
#include "renderer/present/queues/pipelined_sync_worker.h"
#include "renderer/present/queues/screen_updates.h"
#include "renderer/present/queues/workload_queue.h"
#include "renderer/present/queues/write_watch.h"
#include "renderer/present/shared.h"
#include "renderer/present/window.h"
#include "renderer/record/state.h"
#include "renderer/textures/pack_set.h"

namespace Vantor {

// A graphics task: where its microcode, the microcode's data and its list begin.
struct GraphicsTask {
    u32 text, data, list;
    FrameNotes notes = {};
    bool fullTask = true;  // else the list is for the rasteriser alone, and has no microcode
    u32 listEnd = 0;       // of such a list
};

// One thread makes it, calls it and destroys it.
class Application final : WorkloadSink {
public:
    // The tools only work in the developer mode.
    Application(const WindowChoice& window, const Rdram& memory, const Configuration& configuration, Overlay* overlay = nullptr,
                FrameWatcher* watcher = nullptr, DeveloperTools* tools = nullptr);
    ~Application() override;

    // What else it offers needs a GPU. Tells which part of one is missing.
    rhi::Missing setup();

    void configure(const UserConfiguration& choice);
    void change(const std::function<void(Configuration&)>& change) { configuration.change(change); }  // but not the user's
    void setPresentationMode(PresentationMode mode);
    void setSeeThroughSortDepth(u32 depth);  // 0 leaves the game's order
    void setRetraceRate(u32 rate);           // how often updateScreen is called in a second

    // The program's, unless a maker of packs edits some: these take their place until they are closed. The first edit begins
    // with the program's. All return when the pictures that are to be preloaded are there.
    void setTexturePacks(const PackSet& packs);
    void editTexturePacks(const std::function<void(PackSet&)>& change);
    void closeEditedPacks();
    void dumpTextures(const base::Path& folder);  // all that is drawn from now on; an empty path ends it

    void toggleInspector();                                    // as F1 does
    void setFullScreen(bool on) { window.setFullScreen(on); }  // for a window of its own, on the thread of the events

    // Sees the images that frames want and no pack replaces. Set before the first list, and called by the thread that finishes
    // them, so it must return at once.
    void setImageWatcher(ImageWatch::Watcher watcher) { images.watcher = std::move(watcher); }

    // Calls it for each list that ends with a full sync, when its textures are loaded. Set before the first list, and called by
    // the thread that loads them.
    void setEndOfListCallback(std::function<void()> callback) { state.endOfListCallback = std::move(callback); }

    void runDisplayList(const GraphicsTask& task);  // returns when it has read the list
    void clearPicture(u32 address);                 // as a game without a picture would
    void updateScreen(VI vi);                       // at each retrace

    const rhi::Capabilities& capabilities() const;
    u32 sampleCounts() const;  // ORed: 1 | 4 for one and four samples
    u32 refreshRate() const { return display.get().refreshRate; }
    float resolutionScale() const;                  // of a picture with the console's usual lines
    float hudWidening() const { return widening; }  // of the last list's frame: by how much of its width its HUD moves apart
    PresentStatistics getStatistics() const;

private:
    struct Device;
    struct Drawing;
    struct Remains;

    bool startDrawing();
    Remains stopDrawing();
    void resume(Remains remains);
    void replaceDevice();

    bool handleEvent(const SDL_Event& event);
    void updateRecordSettings();
    const PackSet& packs() const { return editedPacks ? *editedPacks : programPacks; }
    void usePacks();
    PresentationMode presentationMode() const;
    std::span<const u8> findUndrawn(const VI& vi) const;
    void enqueue(QueuedWorkload queued);
    void inspect(QueuedWorkload& queued);
    void repeatLast();
    void present(const VI& vi);
    void useGpu(const std::function<void()>& work);

    void noteDrawn(const Workload& workload) override;
    void finish(Workload& workload, const SyncInfo& info) override;
    void drawInPlace(Workload& workload, u32 end) override;
    RamUpload uploadRam(Workload& workload, const Framebuffer& framebuffer) override;
    bool hasReplacement(u64 hash) override;
    bool wantsTexture(u64 hash, u32 image) override;

    // What lives as long as the program.
    const Rdram memory;
    FrameWatcher* const watcher;
    DeveloperTools* const tools;           // null without developers
    const std::vector<Overlay*> overlays;  // from the lowest to the highest
    FrameTimings timings;
    Shared<Configuration> configuration;
    Shared<DisplaySize> display;
    ApplicationWindow window;
    State state;
    PackSet programPacks;
    std::optional<PackSet> editedPacks;
    ImageWatch images;
    ScreenUpdates updates;
    WriteWatch writes;
    u32 retracesAsConsole = 0;  // for so many more, pictures are shown when the console shows them
    float widening = 0;
    VI presented;
    Clock::time_point requested;  // when the game's latest wish came
    std::optional<Clock::time_point> deviceReplaced;

    std::unique_ptr<Device> device;    // until the GPU is lost
    std::unique_ptr<Drawing> drawing;  // until then, or until the targets need other samples or another precision

    // It uses all of the above, so it ends first, and whatever touches the state or the drawing waits for it.
    PipelinedSyncWorker syncWorker;
};

}
