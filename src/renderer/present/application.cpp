#include "renderer/present/application.h"

#include "base/errors.h"
#include "base/log.h"
#include "renderer/draw/pipelines/raster_pipeline.h"
#include "renderer/draw/targets/memory_renderer.h"
#include "renderer/present/queues/idle_work.h"
#include "renderer/present/window_screen.h"

#include <bit>

namespace Vantor {

static bool usesHighPrecision(const rhi::RenderDevice& device, const UserConfiguration& user)
{
    constexpr u64 much_memory = 512 << 20;
    return user.internalColorFormat == UserConfiguration::InternalColorFormat::High ||
           (user.internalColorFormat == UserConfiguration::InternalColorFormat::Automatic &&
            device.description().dedicatedMemory > much_memory);
}

static u32 targetSampleCounts(const rhi::RenderDevice& device, bool usesHDR)
{
    return device.sampleCounts(colorBufferFormat(usesHDR)) & device.sampleCounts(depthBufferFormat);
}

static rhi::Multisampling chooseMultisampling(const rhi::RenderDevice& device, const UserConfiguration& user)
{
    const u32 wanted = user.msaaSampleCount();
    const bool isPossible = targetSampleCounts(device, usesHighPrecision(device, user)) & wanted;
    return createMultisampling(isPossible ? wanted : 1, device.capabilities().habits.hasSamplePositions);
}

static bool usesHardwareResolve(const UserConfiguration& user)
{
    return user.hardwareResolve != UserConfiguration::HardwareResolve::Disabled;
}

// A GPU with the window's pictures, and with what the overlay has made on it.
struct Application::Device {
    const std::unique_ptr<rhi::RenderDevice> gpu;
    const std::span<Overlay* const> overlays;

    Device(std::unique_ptr<rhi::RenderDevice> used, std::span<Overlay* const> overlays, bool hasOwnRate)
        : gpu(std::move(used)), overlays(overlays)
    {
        // There, pictures never tear, and waiting for the retrace of a window that is out of sight takes for ever.
        rhi::RenderSwapChain* const chain = gpu->swapChain();
        if (chain && (hasOwnRate || std::string_view(SDL_GetCurrentVideoDriver()) == "wayland")) chain->setVsync(false);
        for (Overlay* const overlay : overlays) overlay->create(*gpu);
    }
    ~Device()
    {
        for (Overlay* const overlay : overlays) overlay->destroy();
    }
};

// What draws and shows pictures, in the order in which it is made.
struct Application::Drawing {
    RenderResources resources;
    PictureDrawer drawer;
    WindowScreen screen;
    Timekeeper time;
    PresentQueue presents;
    WorkloadQueue workloads;
    MemoryRenderer memoryRenderer;
    std::optional<IdleWork> idleWork;
    std::shared_ptr<PresentProgress> progress = std::make_shared<PresentProgress>();  // of the last workload

    Drawing(Application& application, rhi::RenderDevice& gpu, const UserConfiguration& user)
        : resources(gpu, chooseMultisampling(gpu, user), usesHighPrecision(gpu, user), usesHardwareResolve(user)),
          drawer(resources, application.configuration, application.display, application.watcher, &application.timings),
          screen(resources, drawer, application.window, application.configuration, application.display, application.overlays,
                 application.watcher, application.timings),
          presents(screen, time),
          workloads(drawer, presents, time, &application.timings),
          memoryRenderer(resources, application.memory)
    {
        progress->add({});
        progress->end();
        if (isReady() && gpu.capabilities().habits.isKeptAwake) idleWork.emplace(resources, application.configuration);
    }
    bool isReady() const { return resources.isReady && screen.isReady(); }
    bool suits(const UserConfiguration& user) const
    {
        return chooseMultisampling(resources.device, user) == resources.multisampling &&
               usesHighPrecision(resources.device, user) == resources.library.usesHDR &&
               usesHardwareResolve(user) == resources.library.usesHardwareResolve;
    }
};

// What is needed to go on where drawing stopped, also when the game draws nothing new.
struct Application::Remains {
    std::optional<QueuedWorkload> last;
    std::vector<TextureUpload> textures;
};

static std::vector<Overlay*> existing(std::initializer_list<Overlay*> overlays)
{
    std::vector<Overlay*> found;
    std::ranges::copy_if(overlays, std::back_inserter(found), std::identity());
    return found;
}

Application::Application(const WindowChoice& window, const Rdram& memory, const Configuration& configuration, Overlay* overlay,
                         FrameWatcher* watcher, DeveloperTools* tools)
    : memory(memory),
      watcher(watcher),
      tools(configuration.user.developerMode ? tools : nullptr),
      overlays(existing({overlay, this->tools})),
      configuration(configuration),
      window(window, configuration.user.developerMode ? std::bind_front(&Application::handleEvent, this)
                                                      : ApplicationWindow::Listener()),
      state(memory, *this),
      writes(memory)
{}

Application::~Application() = default;

bool Application::startDrawing()
{
    drawing = std::make_unique<Drawing>(*this, *device->gpu, configuration.get().user);
    constexpr u64 least_limit = 512 << 20;
    ReplacementPool& replacements = drawing->resources.textures.replacements;
    replacements.setTexturePoolLimit(std::max<u64>(device->gpu->description().dedicatedMemory / 3 * 2, least_limit));
    replacements.setPacks(packs());
    return drawing->isReady();
}

Application::Remains Application::stopDrawing()
{
    Remains remains{drawing->workloads.stop(), drawing->resources.textures.sources()};
    drawing.reset();
    return remains;
}

// The recorder has told the shaders what the targets were like then.
static void adaptToTargets(Workload& workload, const RecordSettings& settings)
{
    constexpr u32 of_targets = renderHighPrecisionColor | 3u << renderSampleCountShift;
    const u32 precision = settings.highPrecisionColor ? renderHighPrecisionColor : 0;
    const u32 now = precision | settings.sampleCountShift << renderSampleCountShift;
    for (RenderParams& params : workload.renderParams) params.flags = (params.flags & ~of_targets) | now;
}

void Application::resume(Remains remains)
{
    drawing->resources.textures.add(std::move(remains.textures), remains.last ? remains.last->workload.id : 0);
    if (remains.last) {
        updateRecordSettings();
        adaptToTargets(remains.last->workload, state.settings);
        enqueue(std::move(*remains.last));
    }
    present(presented);
}

rhi::Missing Application::setup()
{
    if (window.isMissing()) return rhi::Missing::Vulkan;
    rhi::Missing missing = rhi::Missing::Nothing;
    const bool isTriple = configuration.get().user.displayBuffering == UserConfiguration::DisplayBuffering::Triple;
    auto gpu = rhi::RenderDevice::create(window.handle(), isTriple ? 3 : 2, &missing);
    if (!gpu) return missing;
    const rhi::DeviceDescription& description = gpu->description();
    base::log("Device Name: %s\nDevice Vendor: 0x%X\nDriver Version: 0x%llx", description.name.c_str(), description.vendor,
              static_cast<unsigned long long>(description.driverVersion));
    device = std::make_unique<Device>(std::move(gpu), overlays, watcher && watcher->displayRate());
    return startDrawing() ? rhi::Missing::Nothing : rhi::Missing::Device;
}

[[noreturn]] static void endAfterLoss(const std::string& reason)
{
    base::log("Vantor: %s; the game ends.", reason.c_str());
    base::report_titled_error("The game lost its graphics device and couldn't go on with a new one, so it has to close.\n\n"
                              "Updating the graphics driver may help.",
                              "Graphics device lost");
    base::end_program(1);
}

void Application::replaceDevice()
{
    using namespace std::chrono_literals;
    if (deviceReplaced && Clock::now() - *deviceReplaced < 60s) {
        const auto seconds = std::chrono::duration_cast<std::chrono::seconds>(Clock::now() - *deviceReplaced).count();
        endAfterLoss("the graphics device that replaced a lost one was lost too, " + std::to_string(seconds) +
                     " s after it was made");
    }
    base::log("Vantor: the graphics device was lost; starting again on a new one.");
    Remains remains = stopDrawing();
    device.reset();
    if (const rhi::Missing missing = setup(); missing != rhi::Missing::Nothing) {
        enum SetupResult { ApiInitFailed = 3, NoCompatibleDevice };
        base::log("Vantor could not start again on a new graphics device (%d).",
                  missing == rhi::Missing::Vulkan ? ApiInitFailed : NoCompatibleDevice);
        endAfterLoss("no new graphics device could be set up");
    }
    resume(std::move(remains));
    deviceReplaced = Clock::now();
    base::log("Vantor: going on with the new device.");
}

void Application::configure(const UserConfiguration& choice)
{
    syncWorker.wait();
    configuration.change([&](Configuration& changed) {
        const bool developerMode = changed.user.developerMode;
        changed.user = choice;
        changed.user.developerMode = developerMode;  // as the program was started
    });
    if (drawing->suits(choice) || device->gpu->lost()) return;  // a new device starts with the new choice
    Remains remains = stopDrawing();
    if (!startDrawing()) endAfterLoss("the graphics device can't draw with the new settings");
    resume(std::move(remains));
}

void Application::setPresentationMode(PresentationMode mode)
{
    configuration.change([&](Configuration& changed) { changed.presentationMode = mode; });
}

void Application::setSeeThroughSortDepth(u32 depth)
{
    configuration.change([&](Configuration& changed) { changed.enhancement.seeThroughSortDepth = depth; });
}

void Application::usePacks()
{
    syncWorker.wait();
    drawing->resources.textures.replacements.setPacks(packs());
}

void Application::setTexturePacks(const PackSet& packs)
{
    syncWorker.wait();
    programPacks = packs;
    usePacks();
}

void Application::editTexturePacks(const std::function<void(PackSet&)>& change)
{
    syncWorker.wait();
    if (!editedPacks) editedPacks = programPacks;
    change(*editedPacks);
    usePacks();
}

void Application::closeEditedPacks()
{
    syncWorker.wait();
    editedPacks.reset();
    programPacks.reload();  // the maker may have saved one of them
    usePacks();
}

void Application::dumpTextures(const base::Path& folder)
{
    syncWorker.wait();
    state.textureDump.start(folder);
}

void Application::toggleInspector()
{
    if (!configuration.get().user.developerMode)
        base::log("Inspector is not available: developer mode is not enabled in the configuration.");
    else if (tools) tools->toggle();
}

void Application::setRetraceRate(u32 rate)
{
    syncWorker.wait();
    updates.retraceRate = rate;
}

bool Application::handleEvent(const SDL_Event& event)
{
    if (tools && tools->handleEvent(event)) return true;
    if (event.type != SDL_KEYDOWN) return false;
    const SDL_Scancode key = event.key.keysym.scancode;
    bool Configuration::* const flipped = key == SDL_SCANCODE_F2   ? &Configuration::ubershadersOnly
                                          : key == SDL_SCANCODE_F3 ? &Configuration::presentFromRam
                                          : key == SDL_SCANCODE_F4 ? &Configuration::ignoresPacks
                                                                   : nullptr;
    if (flipped && !event.key.repeat) configuration.change([&](Configuration& changed) { changed.*flipped ^= true; });
    return flipped != nullptr;
}

void Application::updateRecordSettings()
{
    const Configuration choice = configuration.get();
    const VI& shown = updates.shown();
    const DrawSettings drawn =
        computeDrawSettings(choice.user, display.get(), shown.resolution(), shown.pixelAspect(), state.notes.fillsWindow);
    widening = drawn.originStrength * (drawn.targetAspect / drawn.consoleAspect - 1);
    drawing->resources.textures.replacements.setEnabled(!choice.ignoresPacks);
    RecordSettings& settings = state.settings;
    settings.emulator = choice.emulator;
    settings.enhancement = choice.enhancement;
    settings.developerMode = choice.user.developerMode;
    settings.threePointFiltering = choice.user.threePointFiltering;
    settings.upscale2D = choice.user.upscale2D;
    settings.aspectRatio = 4.0f / 3 * drawn.targetAspect / drawn.consoleAspect;
    settings.pipelinedSync = true;
    settings.highPrecisionColor = drawing->resources.library.usesHDR;
    settings.sampleCountShift = u32(std::countr_zero(drawing->resources.multisampling.sampleCount));
}

void Application::runDisplayList(const GraphicsTask& task)
{
    syncWorker.wait();
    if (tools && tools->view().isPaused) return;
    timings.log(FrameTime::DisplayListApi);
    const TimedSection section(&timings, FrameTime::DisplayListCpu);
    requested = Clock::now();
    state.notes = task.notes;
    updateRecordSettings();
    if (!task.fullTask) return state.runRDPCommands(task.list, task.listEnd);
    state.resetTask();
    state.setupUcode(task.text, task.data);
    state.runDisplayListHLE(task.list);
    if (state.isSyncPending()) syncWorker.run([this] { state.completeSync(); });
}

void Application::clearPicture(u32 address)
{
    syncWorker.wait();
    if (tools && tools->view().isPaused) return;
    requested = Clock::now();
    updateRecordSettings();
    state.clearPicture(address);
}

// A picture is not finished with its list while the game writes over it afterwards.
PresentationMode Application::presentationMode() const
{
    const Configuration choice = configuration.get();
    return retracesAsConsole || choice.presentFromRam ? PresentationMode::Console : choice.presentationMode;
}

// The bytes of a picture that the GPU doesn't have.
std::span<const u8> Application::findUndrawn(const VI& vi) const
{
    const bool isDrawn = state.framebuffers.contains(state.framebuffers.findBestVI(vi));
    return isDrawn && !configuration.get().presentFromRam ? std::span<const u8>() : findInMemory(vi, memory);
}

void Application::enqueue(QueuedWorkload queued)
{
    queued.progress = drawing->progress = std::make_shared<PresentProgress>();
    queued.lastPresent = drawing->presents.lastPresent();
    drawing->workloads.push(std::move(queued));
}

void Application::inspect(QueuedWorkload& queued)
{
    if (!tools) return;
    tools->inspect({*this, configuration.get(), display.get(), presented, packs(), editedPacks.has_value(), drawing->resources,
                    timings, state.textureDump.isOn()},
                   queued.workload);
    queued.view = tools->view();
}

void Application::repeatLast()
{
    std::optional<QueuedWorkload> last = drawing->workloads.takeLast();
    if (!last) return;
    last->isRepeated = true;
    inspect(*last);
    enqueue(std::move(*last));
    present(presented);
}

void Application::present(const VI& vi)
{
    presented = vi;
    const std::span<const u8> bytes = findUndrawn(vi);
    drawing->presents.push({vi,
                            state.framebuffers.findBestVI(vi),
                            {bytes.begin(), bytes.end()},
                            drawing->progress,
                            requested,
                            tools ? tools->view().image : std::nullopt});
}

void Application::noteDrawn(const Workload& workload) { writes.noteDrawn(workload, state.framebuffers, updates.shown()); }

void Application::finish(Workload& workload, const SyncInfo& info)
{
    images.endFrame(workload);
    TextureCache& textures = drawing->resources.textures;
    textures.add(workload);
    state.forgetTextures(textures.evict(workload.id, drawing->workloads.undrawn()));
    const VI& shown = updates.shown();
    const std::optional<VI> picture = updates.findPicture(workload, state.framebuffers);

    QueuedWorkload queued;
    queued.workload = std::exchange(workload, drawing->workloads.takeSpare());
    queued.gameRate = info.refreshRate < 0 ? updates.gameFrameRate() : u32(info.refreshRate);
    queued.shownSize = shown.resolution();
    queued.pixelAspect = shown.pixelAspect();
    if (picture) queued.shownAddress = state.framebuffers.findBestVI(*picture);
    inspect(queued);
    enqueue(std::move(queued));
    if (picture && presentationMode() == PresentationMode::PresentEarly) present(*picture);
}

// The game's memory rather keeps an old picture than that the game stops for a display.
void Application::useGpu(const std::function<void()>& work)
{
    if (capabilities().presentQueue) work();
    else drawing->presents.runBetweenPresents(work);
}

void Application::drawInPlace(Workload& workload, u32 end)
{
    useGpu([&] { drawing->memoryRenderer.drawInPlace(workload, end, state.settings.emulator); });
}

WorkloadSink::RamUpload Application::uploadRam(Workload& workload, const Framebuffer& framebuffer)
{
    RamUpload upload{};
    useGpu([&] { upload = drawing->memoryRenderer.uploadRam(workload, framebuffer); });
    return upload;
}

// The game's own picture is drawn until that of the pack has come, and if it never does.
bool Application::hasReplacement(u64 hash) { return bool(drawing->resources.textures.replacements.find(hash).texture); }

bool Application::wantsTexture(u64 hash, u32 image)
{
    return images.wants(hash, image, packs().findReplacement(hash).has_value());
}

void Application::updateScreen(VI vi)
{
    constexpr u32 one_second = 60;
    syncWorker.wait();
    requested = Clock::now();
    timings.log(FrameTime::UpdateScreenApi);
    const TimedSection section(&timings, FrameTime::UpdateScreenCpu);
    if (device->gpu->lost()) replaceDevice();
    if (tools) tools->update(*this);
    if (tools && tools->view().isPaused) return repeatLast();
    vi.heightLimit = state.framebuffers.clampedVIRect(vi).height;
    if (vi.differs(updates.shown())) timings.log(FrameTime::UpdateScreenChanged);
    std::optional<VI> picture = updates.update(vi, findUndrawn(vi), presentationMode());
    if (window.takeExposure() && !picture) picture = presented;
    if (updates.isStanding() && drawing->presents.hasDrawn(drawing->presents.lastPresent())) picture = vi;

    if (std::optional<OverwrittenPicture> written = writes.findWrites(state.framebuffers, vi)) {
        QueuedWorkload queued;
        queued.overwritten = std::move(written);
        enqueue(std::move(queued));
        picture = vi;
        retracesAsConsole = one_second;
    } else if (retracesAsConsole) {
        --retracesAsConsole;
    }
    if (picture) present(*picture);
}

const rhi::Capabilities& Application::capabilities() const { return device->gpu->capabilities(); }

u32 Application::sampleCounts() const
{
    return capabilities().habits.hasSamplePositions ? targetSampleCounts(*device->gpu, false) : 1;
}

float Application::resolutionScale() const
{
    return computeDrawSettings(configuration.get().user, display.get(), {}, 1).resolutionScale[1];
}

PresentStatistics Application::getStatistics() const { return drawing->presents.getStatistics(); }

}
