#include "renderer/present/application.h"
#include "renderer/tools/inspector/frame.h"
#include "renderer/tools/inspector/plot.h"
#include "renderer/tools/inspector/widgets.h"

namespace Vantor {

static void drawFrameTimes(const InspectedRenderer& renderer, std::span<PlottedLine> lines)
{
    constexpr std::array averages{"Present (OS)",
                                  "Renderer (CPU)",
                                  "Renderer (GPU)",
                                  "Matching (CPU)",
                                  "Workload",
                                  "Display List (API)",
                                  "Display List (CPU)",
                                  "Update Screen (API)",
                                  "Update Screen (VI Changed)",
                                  "Update Screen (CPU)"};
    const FrameTimings::Histories histories = renderer.timings.get();
    drawPlot("Frametimes", lines, histories);
    ImGui::NewLine();
    for (std::size_t i = 0; i < averages.size(); ++i) {
        const double average = histories[i].average();
        ImGui::Text("Average %s: %fms (%.1f FPS)", averages[i], average, average > 0 ? 1000 / average : 0);
    }
}

static void drawPresents(const PresentStatistics& presents)
{
    ImGui::Text("Frames Shown: %llu", static_cast<unsigned long long>(presents.shown));
    ImGui::Text("Frames Left Out: %llu", static_cast<unsigned long long>(presents.leftOut));
    ImGui::Text("Average Latency: %fms", presents.latencies.average());
}

static void drawTexturePool(const ReplacementPool::Statistics& pool)
{
    constexpr double megabyte = 1 << 20;
    ImGui::Text("Texture Pool Used: %.1f MB", double(pool.used) / megabyte);
    ImGui::Text("Texture Pool Cached: %.1f MB", double(pool.cached) / megabyte);
    ImGui::Text("Texture Pool Limit: %.1f MB", double(pool.limit) / megabyte);
    ImGui::Text("Average Texture Stream: %fms", double(pool.averageLoadTime.count()) / 1000);
}

static void drawShaders(InspectorFrame& frame)
{
    ImGui::Text("Specialized Shaders: %u", frame.renderer.resources.shaders.shaderCount());
    ImGui::NewLine();
    for (const auto& [label, member] : {std::pair{"Ubershaders Only", &Configuration::ubershadersOnly},
                                        {"Ubershaders Visible", &Configuration::ubershadersVisible}}) {
        bool isOn = frame.renderer.configuration.*member;
        if (ImGui::Checkbox(label, &isOn))
            frame.errands.push_back([member, isOn](Application& application) {
                application.change([&](Configuration& changed) { changed.*member = isOn; });
            });
    }
}

static void drawDevice(const InspectedRenderer& renderer)
{
    const rhi::RenderDevice& device = renderer.resources.device;
    const rhi::Capabilities& capabilities = device.capabilities();
    ImGui::TextUnformatted("Graphics API: Vulkan");
    ImGui::Text("Device: %s", device.description().name.c_str());
    ImGui::Text("Display Refresh Rate: %u", renderer.display.refreshRate);
    ImGui::Text("Vendor ID: 0x%08x", device.description().vendor);
    ImGui::Text("Driver Version: 0x%016llx", static_cast<unsigned long long>(device.description().driverVersion));
    ImGui::Text("Raytracing: %d", capabilities.raytracing);
    ImGui::Text("Raytracing State Update: %d", capabilities.raytracingStateUpdate);
    ImGui::Text("Sample Locations: %d", capabilities.habits.hasSamplePositions);
    ImGui::Text("Descriptor Indexing: %d", capabilities.descriptorIndexing);
    ImGui::Text("Scalar Block Layout: %d", capabilities.scalarBlockLayout);
    ImGui::Text("Sampler Mirror Clamp To Edge: %d", capabilities.samplerMirrorClampToEdge);
    ImGui::Text("Present Wait: %d", capabilities.presentWait);
    ImGui::Text("Present Queue: %d", capabilities.presentQueue);
    ImGui::Text("Display Timing: %d", capabilities.displayTiming);
    ImGui::Text("HDR: %d", renderer.resources.library.usesHDR);
}

void drawRenderTab(InspectorFrame& frame)
{
    drawFrameTimes(frame.renderer, frame.plotted);
    ImGui::NewLine();
    drawPresents(frame.renderer.application.getStatistics());
    ImGui::NewLine();
    drawTexturePool(frame.renderer.resources.textures.replacements.getStatistics());
    ImGui::NewLine();
    drawShaders(frame);
    ImGui::NewLine();
    drawDevice(frame.renderer);
}

}
