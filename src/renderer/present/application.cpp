#include "renderer/present/application.h"

#include "base/errors.h"
#include "renderer/draw/memory_renderer.h"
#include "renderer/draw/raster_pipeline.h"
#include "renderer/present/idle_work.h"
#include "renderer/present/window_screen.h"

#include <bit>

namespace Vantor {

static bool usesHighPrecision(const rhi::RenderDevice& device, const UserConfiguration& user)
{
    constexpr uint64_t much_memory = 512 << 20;
    return user.internalColorFormat == UserConfiguration::InternalColorFormat::High ||
           (user.internalColorFormat == UserConfiguration::InternalColorFormat::Automatic &&
            device.description().dedicatedMemory > much_memory);
}

static uint32_t targetSampleCounts(const rhi::RenderDevice& device, bool usesHDR)
{
    return device.sampleCounts(colorBufferFormat(usesHDR)) & device.sampleCounts(depthBufferFormat);
}

static rhi::Multisampling chooseMultisampling(const rhi::RenderDevice& device, const UserConfiguration& user)
{
    const uint32_t wanted = user.msaaSampleCount();
    const bool isPossible = targetSampleCounts(device, usesHighPrecision(device, user)) & wanted;
    return createMultisampling(isPossible ? wanted : 1, device.capabilities().samplePositions);
}

// Everything that dies with the GPU's device, in the order in which it is made.
struct Application::GpuObjects {
    std::unique_ptr<rhi::RenderDevice> device;
    RenderResources resources;
    PictureDrawer drawer;
    WindowScreen screen;
    PresentQueue presents;
    WorkloadQueue workloads;
    MemoryRenderer memoryRenderer;
    State state;
    std::optional<IdleWork> idleWork;
    std::shared_ptr<PresentProgress> progress = std::make_shared<PresentProgress>();  // of the last workload

    GpuObjects(std::unique_ptr<rhi::RenderDevice> usedDevice, Application& application)
        : device(std::move(usedDevice)),
          resources(*device, chooseMultisampling(*device, application.user.get()),
                    usesHighPrecision(*device, application.user.get())),
          drawer(resources, application.user, application.display),
          screen(resources, drawer, application.window, application.user, application.display, application.overlay),
          presents(screen),
          workloads(drawer, presents),
          memoryRenderer(resources, application.memory),
          state(application.memory, application)
    {
        progress->add({});
        progress->end();
        if (isReady() && !device->description().isProcessor) idleWork.emplace(resources, application.user);
    }
    bool isReady() const { return resources.isReady && screen.isReady(); }
};

Application::Application(SDL_Window* window, const Rdram& memory, const UserConfiguration& user, bool copiesFramesToRam,
                         Overlay* overlay)
    : memory(memory), copiesFramesToRam(copiesFramesToRam), overlay(overlay), window(window), user(user)
{}

Application::~Application() = default;

bool Application::useDevice(std::unique_ptr<rhi::RenderDevice> device)
{
    gpu = std::make_unique<GpuObjects>(std::move(device), *this);
    if (!gpu->isReady()) gpu.reset();
    return gpu != nullptr;
}

rhi::Missing Application::setup()
{
    rhi::Missing missing = rhi::Missing::Nothing;
    auto device = rhi::RenderDevice::create(window.handle(), &missing);
    if (!device) {
        std::fprintf(stderr, missing == rhi::Missing::Vulkan ? "Unable to initialize graphics API.\n"
                                                             : "Unable to find compatible graphics device.\n");
        return missing;
    }
    const rhi::DeviceDescription& description = device->description();
    std::printf("Device Name: %s\nDevice Vendor: 0x%X\nDriver Version: 0x%llx\n", description.name.c_str(), description.vendor,
                static_cast<unsigned long long>(description.driverVersion));
    return useDevice(std::move(device)) ? rhi::Missing::Nothing : rhi::Missing::Device;
}

[[noreturn]] static void endAfterLoss(const std::string& reason)
{
    std::fprintf(stderr, "Vantor: %s; the game ends.\n", reason.c_str());
    base::report_error("The game lost its graphics device and couldn't go on with a new one, so it has to close.\n\n"
                       "Updating the graphics driver may help, or choosing the other Graphics API in the Graphics settings.");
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
    std::fprintf(stderr, "Vantor: the graphics device was lost; starting again on a new one.\n");
    gpu.reset();
    const rhi::Missing missing = setup();
    if (missing != rhi::Missing::Nothing) {
        std::fprintf(stderr, "Vantor could not start again on a new graphics device (%d).\n", int(missing));
        endAfterLoss("no new graphics device could be set up");
    }
    deviceReplaced = Clock::now();
    std::fprintf(stderr, "Vantor: going on with the new device.\n");
}

void Application::configure(const UserConfiguration& choice)
{
    user.set(choice);
    const RenderResources& resources = gpu->resources;
    if (chooseMultisampling(*gpu->device, choice) == resources.multisampling &&
        usesHighPrecision(*gpu->device, choice) == resources.library.usesHDR)
        return;
    std::unique_ptr<rhi::RenderDevice> device = std::move(gpu->device);
    gpu.reset();
    if (!useDevice(std::move(device))) endAfterLoss("the graphics device can't draw with the new settings");
}

void Application::updateRecordSettings()
{
    const UserConfiguration choice = user.get();
    const VI& shown = updates.shown();
    const DrawSettings drawn = computeDrawSettings(choice, display.get(), shown.resolution(), shown.pixelAspect());
    RecordSettings& settings = gpu->state.settings;
    settings.developerMode = choice.developerMode;
    settings.threePointFiltering = choice.threePointFiltering;
    settings.upscale2D = RecordSettings::Upscale2D(choice.upscale2D);
    settings.aspectRatio = 4.0f / 3 * drawn.targetAspect / drawn.consoleAspect;
    settings.renderToRam = copiesFramesToRam;
    settings.forceBranch = settings.scaleLod = true;
    settings.highPrecisionColor = gpu->resources.library.usesHDR;
    settings.sampleCountShift = u32(std::countr_zero(gpu->resources.multisampling.sampleCount));
}

void Application::runDisplayList(const GraphicsTask& task)
{
    requested = Clock::now();
    updateRecordSettings();
    State& state = gpu->state;
    state.resetTask();
    state.setupUcode(task.text, task.data);
    state.runDisplayListHLE(task.list);
}

void Application::clearPicture(u32 address)
{
    constexpr OtherMode fill{0, 0x382C30};
    constexpr u16 width = 320, height = 240;
    requested = Clock::now();
    updateRecordSettings();
    RDP& rdp = gpu->state.rdp;
    rdp.setColorImage({address, RGBA, Bits16, width});
    rdp.setOtherMode(fill);
    rdp.fillRect({0, 0, width * 4, height * 4});
    gpu->state.fullSync();
}

// A picture that was on the screen before will be there again, so it is shown as soon as it is drawn.
void Application::finish(Workload& workload, const SyncInfo& info)
{
    gpu->resources.textures.add(workload);
    gpu->state.textures.removeHashes(gpu->resources.textures.evict(workload.id));
    const VI* const picture = updates.findPicture(workload, gpu->state.framebuffers);

    const VI& shown = updates.shown();
    QueuedWorkload& queued = gpu->workloads.beginWrite();
    queued.progress = gpu->progress = std::make_shared<PresentProgress>();
    queued.lastPresent = gpu->presents.lastPresent();
    queued.gameRate = info.refreshRate < 0 ? updates.gameFrameRate() : u32(info.refreshRate);
    queued.shownSize = shown.resolution();
    queued.pixelAspect = shown.pixelAspect();
    std::swap(queued.workload, workload);
    gpu->workloads.publish();
    if (picture) present(*picture);
}

void Application::drawInPlace(Workload& workload, u32 end) { gpu->memoryRenderer.drawInPlace(workload, end); }

WorkloadSink::RamUpload Application::uploadRam(Workload& workload, const Framebuffer& framebuffer)
{
    return gpu->memoryRenderer.uploadRam(workload, framebuffer);
}

void Application::present(const VI& vi, std::span<const u8> ramBytes)
{
    Present& next = gpu->presents.beginWrite();
    next.vi = vi;
    next.ramBytes.assign(ramBytes.begin(), ramBytes.end());
    next.progress = gpu->progress;
    next.requested = requested;
    gpu->presents.publish(next);
}

void Application::updateScreen(VI vi)
{
    requested = Clock::now();
    if (gpu->device->lost()) replaceDevice();
    const FramebufferManager& framebuffers = gpu->state.framebuffers;
    vi.heightLimit = framebuffers.clampedVIRect(vi).height;
    const std::span<const u8> inMemory = findInMemory(vi, framebuffers, memory);
    const bool isExposed = window.takeExposure();
    if (updates.update(vi, inMemory)) present(vi, inMemory);
    else if (isExposed) gpu->presents.repeatLast();
}

const rhi::Capabilities& Application::capabilities() const { return gpu->device->capabilities(); }

int Application::highestAntialiasing() const
{
    const uint32_t counts = capabilities().samplePositions ? targetSampleCounts(*gpu->device, false) : 1;
    int level = 0;
    while (level < 3 && counts & 2u << level) ++level;
    return level;
}

PresentStatistics Application::getStatistics() { return gpu->presents.getStatistics(); }

}
