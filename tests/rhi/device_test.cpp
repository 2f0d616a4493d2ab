#include "rhi/gpu_choice.h"
#include "tests/gpu.h"
#include "tests/rhi/compiled.h"

#include <random>
#include <thread>

using namespace rhi;

namespace {

class Device : public OnGpu {};

using Pixel = std::array<uint8_t, 4>;
constexpr Pixel black{0, 0, 0, 255}, red{255, 0, 0, 255}, green{0, 255, 0, 255};

}

static std::vector<uint32_t> multiply(RenderDevice& device, RenderCommandList& list, uint32_t count, uint32_t factor)
{
    const DescriptorSetDesc resources{{RangeType::FormattedBuffer, 1}, {RangeType::StructuredBuffer, 2}};
    const PushConstants push{8, ComputeStage};
    const auto pipeline = device.createPipeline(ComputePipelineDesc{{{resources}, push}, shaders::multiply, {{3, factor}}});
    const auto source = device.createBuffer({count * 4, Heap::Upload, Formatted});
    for (uint32_t i = 0; i < count; ++i) static_cast<uint32_t*>(source->map())[i] = i;
    const auto result = device.createBuffer({count * 4, Heap::Device, Storage});
    const auto copy = device.createBuffer({count * 4, Heap::Readback});
    const auto set = device.createDescriptorSet(resources);
    set->setBuffer(1, *source, Format::R32_UINT);
    set->setBuffer(2, *result);

    list.begin();
    list.barrier(*result, BufferAccess::Write, Compute);
    list.setPipeline(*pipeline);
    list.setDescriptorSet(0, *set);
    list.setPushConstants(std::array<uint32_t, 2>{count, 5});
    list.dispatch((count + 63) / 64);
    list.barrier(*result, BufferAccess::Read, Copy);
    list.copyBuffer(*copy, 0, *result, 0, copy->size);
    list.end();
    list.execute();
    list.wait();
    const uint32_t* const values = static_cast<const uint32_t*>(copy->map());
    return {values, values + count};
}

// All threads share the GPU's only queue.
TEST_F(Device, ComputesForSeveralThreads)
{
    std::vector<std::thread> threads;
    for (uint32_t factor = 1; factor <= 4; ++factor)
        threads.emplace_back([factor] {
            const auto own = device->createCommandList();
            for (const uint32_t count : {100u, 10000u}) {
                const std::vector<uint32_t> result = multiply(*device, *own, count, factor);
                for (uint32_t i = 0; i < count; ++i) ASSERT_EQ(result[i], i * factor + 5);
            }
        });
    for (std::thread& thread : threads) thread.join();
}

TEST_F(Device, DrawsWhereItMay)
{
    const auto target = device->createTexture({8, 4, Format::R8G8B8A8_UNORM, RenderTarget});
    const auto depth = device->createTexture({9, 6, Format::D32_FLOAT, DepthTarget});
    GraphicsPipelineDesc desc{{{}, {4, VertexStage}}, shaders::shape, shaders::shade};
    desc.slots = {{0, 8}, {1, 16}};
    desc.elements = {{0, 0, Format::R32G32_FLOAT, 0}, {1, 1, Format::R32G32B32A32_FLOAT, 0}};
    desc.colorFormat = Format::R8G8B8A8_UNORM;
    desc.depthFormat = Format::D32_FLOAT;
    desc.depthTest = desc.depthWrite = true;
    desc.depthCompare = Compare::Less;
    const auto pipeline = device->createPipeline(desc);

    // A triangle over everything, once red and once green.
    const auto positions = upload<float>({-1, -1, 3, -1, -1, 3}, Vertex);
    const auto colors = upload<float>({1, 0, 0, 1, 1, 0, 0, 1, 1, 0, 0, 1, 0, 1, 0, 1, 0, 1, 0, 1, 0, 1, 0, 1}, Vertex);
    const auto indices = upload<uint32_t>({9, 0, 1, 2}, Index);

    list->barrier(*target, TextureLayout::ColorWrite, Graphics);
    list->barrier(*depth, TextureLayout::DepthWrite, Graphics);
    list->setFramebuffer({target.get(), depth.get()});
    list->clearColor({0, 0, 0, 1});
    list->clearDepth(1);
    constexpr Rect nearer[] = {{0, 0, 1, 6}, {5, 5, 3, 3}};  // the second is empty
    list->clearDepth(0.25f, nearer);
    list->setPipeline(*pipeline);
    list->setVertexBuffer(0, *positions);
    list->setVertexBuffer(1, *colors);
    list->setIndexBuffer(*indices, 4);
    list->draw(3);  // without a viewport nothing is seen
    list->setViewport({0, 0, 8, 4});
    list->setScissor({-5, 1, 4, 100});
    list->setPushConstants(0.5f);
    list->drawIndexed(3);
    list->barrier(*target, TextureLayout::ColorWrite, Graphics);
    list->setScissor({3, 0, 8, 2});
    list->setVertexBuffer(1, *colors, 48);
    list->setPushConstants(0.6f);
    list->draw(3);  // lies behind the first triangle
    list->setScissor({4, 3, 2, 1});
    list->draw(3);

    const std::vector<Pixel> picture = download<Pixel>(*target);
    for (int y = 0; y < 4; ++y)
        for (int x = 0; x < 8; ++x) {
            const Pixel expected = x > 0 && x < 4 && y > 0 ? red : x > 2 && y < 2 ? green : black;
            EXPECT_EQ(picture[size_t(y * 8 + x)], expected) << x << ' ' << y;
        }
}

TEST_F(Device, CopiesPicturesWithPaddedRows)
{
    std::vector<uint32_t> texels(20 * 6);
    for (uint32_t i = 0; i < texels.size(); ++i) texels[i] = i;
    const auto source = upload(texels, 0);
    const auto texture = device->createTexture({.width = 16, .height = 4, .format = Format::R8G8B8A8_UNORM, .mipLevels = 2});
    const auto result = device->createBuffer({40 * 4, Heap::Readback});
    std::memset(result->map(), 0, result->size);
    list->barrier(*texture, TextureLayout::CopyDestination, Copy);
    list->copyToTexture(*texture, {*source, 20 * 4, 16, 4, 20});
    list->copyToTexture(*texture, {*source, 0, 8, 2, 20}, 1);
    list->barrier(*texture, TextureLayout::CopySource, Copy);
    list->copyToBuffer({*result, 8, 3, 2, 20}, *texture, 10, 2);
    run();
    const uint32_t* const copied = static_cast<const uint32_t*>(result->map());
    for (uint32_t i = 0; i < 40; ++i) {
        const bool inside = (i >= 2 && i < 5) || (i >= 22 && i < 25);
        EXPECT_EQ(copied[i], inside ? (i - 2) / 20 * 20 + i % 20 - 2 + 3 * 20 + 10 : 0) << i;
    }
}

TEST_F(Device, MeasuresTime)
{
    const auto queries = device->createQueryPool(3);
    list->resetQueryPool(*queries);
    list->writeTimestamp(*queries, 0);
    list->writeTimestamp(*queries, 1);
    run();
    const std::vector<uint64_t> times = queries->results();
    EXPECT_GT(times[0], 0);
    EXPECT_GE(times[1], times[0]);
    EXPECT_LT(times[1] - times[0], 1'000'000'000);
    EXPECT_EQ(times[2], 0) << "never written";
}

// Whatever lives at the same time has memory of its own.
TEST_F(Device, SharesItsMemoryOut)
{
    std::mt19937 random(1);
    std::vector<std::pair<std::unique_ptr<RenderBuffer>, uint8_t>> buffers(40);
    const auto is_sound = [](const auto& buffer) {
        const uint8_t* const bytes = static_cast<const uint8_t*>(buffer.first->map());
        return std::all_of(bytes, bytes + buffer.first->size, [&](uint8_t byte) { return byte == buffer.second; });
    };
    for (int round = 0; round < 1000; ++round) {
        auto& buffer = buffers[random() % buffers.size()];
        EXPECT_TRUE(!buffer.first || is_sound(buffer));
        const uint64_t size = round % 200 == 0 ? 20 << 20 : 1 + random() % 50000;
        buffer = {device->createBuffer({size, Heap::Upload}), uint8_t(round)};
        std::memset(buffer.first->map(), buffer.second, size);
    }
    for (const auto& buffer : buffers) EXPECT_TRUE(!buffer.first || is_sound(buffer));
}

TEST_F(Device, RefusesWhatItCannotMake)
{
    const uint32_t most = device->capabilities().maxTextureSize;
    EXPECT_FALSE(device->createTexture({most + 1, 1, Format::R8G8B8A8_UNORM}));
    EXPECT_FALSE(device->createTexture({0, 1, Format::R8G8B8A8_UNORM}));
    EXPECT_FALSE(device->createTexture({8, 8, Format::R8G8B8A8_UNORM, RenderTarget, 1, {64}}));
    EXPECT_FALSE(device->createBuffer({0}));
    EXPECT_FALSE(device->createBuffer({~0ull / 2}));

    const Instead full(vkAllocateMemory, PFN_vkAllocateMemory([](auto...) { return VK_ERROR_OUT_OF_DEVICE_MEMORY; }));
    EXPECT_FALSE(device->createBuffer({100 << 20}));
    EXPECT_FALSE(device->createTexture({8192, 8192, Format::R8G8B8A8_UNORM}));
}

// Drivers set memory aside for each pool.
TEST_F(Device, TakesDescriptorSetsFromFewPools)
{
    static int pools;
    static const auto create = vkCreateDescriptorPool;
    const Instead counted(vkCreateDescriptorPool,
                          PFN_vkCreateDescriptorPool([](auto... given) { return ++pools, create(given...); }));
    for (int frame = 0; frame < 10; ++frame) {
        std::vector<std::unique_ptr<RenderDescriptorSet>> sets(200);
        for (auto& set : sets)
            ASSERT_TRUE(set = device->createDescriptorSet({{RangeType::Texture, 5}, {RangeType::Texture, 6}}));
    }
    EXPECT_LE(pools, 4);
}

TEST_F(Device, WaitsOnlyForWhatStillRunsOnceItIsLost)
{
    auto running = device->createCommandList();
    auto filled = device->createBuffer({64 << 20, Heap::Readback});
    running->begin();
    running->fillBuffer(*filled, 7);
    running->end();
    running->execute();
    list->end();
    {
        const Instead lost(vkQueueSubmit2, PFN_vkQueueSubmit2([](auto...) { return VK_ERROR_DEVICE_LOST; }));
        list->execute();
    }
    EXPECT_TRUE(device->lost());
    running->wait();
    EXPECT_EQ(static_cast<const uint32_t*>(filled->map())[filled->size / 4 - 1], 7u);
    list->wait();
    list->execute();
    list->wait();
    list.reset();
    running.reset();
    filled.reset();
    device = RenderDevice::create();
    EXPECT_FALSE(device->lost());
}

TEST(GpuChoice, PutsTheBestFirstAndTellsWhatOthersLack)
{
    const auto gpu = [](const char* name, VkPhysicalDeviceType type, uint32_t version = VK_API_VERSION_1_3) {
        VkPhysicalDeviceProperties properties{};
        properties.apiVersion = version;
        properties.deviceType = type;
        std::strcpy(properties.deviceName, name);
        return properties;
    };
    // A handle points to the properties, and all have every feature.
    static std::vector<VkPhysicalDeviceProperties> gpus;
    const Instead list(vkEnumeratePhysicalDevices, PFN_vkEnumeratePhysicalDevices([](auto, uint32_t* count, auto* found) {
                           *count = uint32_t(gpus.size());
                           for (uint32_t i = 0; found && i < *count; ++i) found[i] = VkPhysicalDevice(&gpus[i]);
                           return VK_SUCCESS;
                       }));
    const Instead properties(vkGetPhysicalDeviceProperties, PFN_vkGetPhysicalDeviceProperties([](auto handle, auto* found) {
                                 *found = *reinterpret_cast<VkPhysicalDeviceProperties*>(handle);
                             }));
    const Instead features(vkGetPhysicalDeviceFeatures2, PFN_vkGetPhysicalDeviceFeatures2([](auto, auto* found) {
                               auto& newer = *static_cast<VkPhysicalDeviceVulkan13Features*>(found->pNext);
                               newer.dynamicRendering = newer.synchronization2 = true;
                               std::memset(&found->features, true, sizeof found->features);
                           }));
    const Instead queues(vkGetPhysicalDeviceQueueFamilyProperties,
                         PFN_vkGetPhysicalDeviceQueueFamilyProperties([](auto, uint32_t* count, auto* found) {
                             *count = 1;
                             if (found) found->queueFlags = VK_QUEUE_GRAPHICS_BIT | VK_QUEUE_COMPUTE_BIT;
                         }));
    const Instead presents(vkGetPhysicalDeviceSurfaceSupportKHR,
                           PFN_vkGetPhysicalDeviceSurfaceSupportKHR([](auto, auto, auto, VkBool32* can) {
                               *can = true;
                               return VK_SUCCESS;
                           }));
    const Instead formats(vkGetPhysicalDeviceSurfaceFormatsKHR,
                          PFN_vkGetPhysicalDeviceSurfaceFormatsKHR([](auto handle, auto, uint32_t* count, auto) {
                              const auto& asked = *reinterpret_cast<VkPhysicalDeviceProperties*>(handle);
                              *count = std::string_view(asked.deviceName) != "Headless";
                              return VK_SUCCESS;
                          }));

    gpus = {
        gpu("Processor", VK_PHYSICAL_DEVICE_TYPE_CPU),         gpu("Other", VK_PHYSICAL_DEVICE_TYPE_OTHER),
        gpu("Headless", VK_PHYSICAL_DEVICE_TYPE_DISCRETE_GPU), gpu("Chip", VK_PHYSICAL_DEVICE_TYPE_INTEGRATED_GPU),
        gpu("Card", VK_PHYSICAL_DEVICE_TYPE_DISCRETE_GPU),     gpu("Old", VK_PHYSICAL_DEVICE_TYPE_OTHER, VK_API_VERSION_1_2)};
    testing::internal::CaptureStderr();
    std::vector<std::string> names;
    for (const GpuCandidate& candidate : findGpus(nullptr, VkSurfaceKHR(1))) names.push_back(candidate.name);
    EXPECT_EQ(names, (std::vector<std::string>{"Card", "Chip", "Processor", "Other"}));
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "Vulkan: Headless is passed over, since it lacks a format for the window\n"
              "Vulkan: Old is passed over, since it lacks Vulkan 1.3\n");
}

// As with a card whose driver is broken, beside a GPU that could draw.
TEST(GpuChoice, OpensTheNextWhenTheBestCannotBe)
{
    static std::vector<VkPhysicalDevice> present;
    static int refusals;
    const auto instance = Instance::create(nullptr);
    ASSERT_TRUE(instance);
    present = listAll<VkPhysicalDevice>(vkEnumeratePhysicalDevices, VkInstance(*instance));
    present.resize(2, present[0]);
    static const auto create = vkCreateDevice;
    const Instead two(vkEnumeratePhysicalDevices, PFN_vkEnumeratePhysicalDevices([](auto, uint32_t* count, auto* found) {
                          *count = 2;
                          if (found) std::ranges::copy(present, found);
                          return VK_SUCCESS;
                      }));
    const Instead broken(vkCreateDevice, PFN_vkCreateDevice([](auto... given) {
                             return refusals-- > 0 ? VK_ERROR_INITIALIZATION_FAILED : create(given...);
                         }));
    refusals = 1;
    EXPECT_TRUE(RenderDevice::openBest(instance, Surface()));
    refusals = 100;
    EXPECT_FALSE(RenderDevice::openBest(instance, Surface()));
}

// Many GPUs can't move their samples. The renderer wants them where they usually are, and spares processors the work.
TEST(GpuChoice, SmoothsEdgesWhereSamplesLieAsUsual)
{
    const auto instance = Instance::create(nullptr);
    ASSERT_TRUE(instance);
    const auto smooths = [&] { return RenderDevice::openBest(instance, Surface())->capabilities().habits.hasSamplePositions; };
    EXPECT_FALSE(smooths()) << "whatever its driver can do";

    setenv("VANTOR_AS_GPU", "1", true);
    static const auto read = vkGetPhysicalDeviceProperties2;
    static VkBool32 areUsual;
    const Instead properties(
        vkGetPhysicalDeviceProperties2, PFN_vkGetPhysicalDeviceProperties2([](auto gpu, auto* found) {
            read(gpu, found);
            found->properties.limits.standardSampleLocations = areUsual;
            for (auto* more = static_cast<VkBaseOutStructure*>(found->pNext); more; more = more->pNext)
                if (more->sType == VK_STRUCTURE_TYPE_PHYSICAL_DEVICE_SAMPLE_LOCATIONS_PROPERTIES_EXT)
                    reinterpret_cast<VkPhysicalDeviceSampleLocationsPropertiesEXT*>(more)->sampleLocationSampleCounts = 0;
        }));
    for (const bool usual : {true, false}) {
        areUsual = usual;
        EXPECT_EQ(smooths(), usual);
    }
    unsetenv("VANTOR_AS_GPU");
}

TEST(GpuChoice, CountsNoMemoryThatThePCsProcessorUsesToo)
{
    VkPhysicalDeviceMemoryProperties memory{};
    memory.memoryHeapCount = 3;
    memory.memoryHeaps[0] = {8 << 20, VK_MEMORY_HEAP_DEVICE_LOCAL_BIT};
    memory.memoryHeaps[1] = {32 << 20, 0};
    memory.memoryHeaps[2] = {1 << 20, VK_MEMORY_HEAP_DEVICE_LOCAL_BIT};
    EXPECT_EQ(countDedicatedMemory(VK_PHYSICAL_DEVICE_TYPE_DISCRETE_GPU, memory), 9 << 20);
    EXPECT_EQ(countDedicatedMemory(VK_PHYSICAL_DEVICE_TYPE_INTEGRATED_GPU, memory), 0);
    EXPECT_EQ(countDedicatedMemory(VK_PHYSICAL_DEVICE_TYPE_CPU, memory), 0);
}

TEST(GpuChoice, TakesAWindowsFormatThatLeavesColoursAsTheyAre)
{
    constexpr VkFormat srgb = VK_FORMAT_B8G8R8A8_SRGB, usual = VK_FORMAT_B8G8R8A8_UNORM,
                       tenBits = VK_FORMAT_A2R10G10B10_UNORM_PACK32;
    const std::pair<std::vector<VkFormat>, VkFormat> cases[] = {
        {{srgb, usual}, usual}, {{tenBits, usual}, usual}, {{tenBits}, tenBits}, {{srgb}, srgb}, {{}, VK_FORMAT_UNDEFINED}};
    for (const auto& [formats, chosen] : cases) {
        std::vector<VkSurfaceFormatKHR> offered;
        for (const VkFormat format : formats) offered.push_back({format, VK_COLOR_SPACE_SRGB_NONLINEAR_KHR});
        EXPECT_EQ(choosePresentFormat(offered), chosen);
    }
}

TEST(GpuChoice, TakesTheMemoryThatServesBest)
{
    constexpr uint32_t own = 1, mapped = 2 | 4, cached = 8, special = 0x40;
    const struct {
        const char* gpu;
        std::vector<uint32_t> types;
        std::array<std::vector<uint32_t>, 3> best;  // for the device, to upload, and to read back
    } cases[] = {
        {"a card", {0, own, mapped, mapped | cached, own | mapped}, {{{1, 4, 0, 2, 3}, {2, 3, 4}, {3, 2, 4}}}},
        {"one with types for special features",
         {own, own | special, mapped, mapped | special, mapped | cached},
         {{{0, 2, 4}, {2, 4}, {4, 2}}}},
        {"one that shares the PC's memory", {own | mapped, own | mapped | cached}, {{{0, 1}, {0, 1}, {1, 0}}}},
    };
    for (const auto& [gpu, types, best] : cases) {
        VkPhysicalDeviceMemoryProperties properties{};
        for (const uint32_t type : types) properties.memoryTypes[properties.memoryTypeCount++].propertyFlags = type;
        for (const Heap heap : {Heap::Device, Heap::Upload, Heap::Readback})
            EXPECT_EQ(findMemoryTypes(properties, ~0u, heap), best[std::size_t(heap)]) << gpu << ' ' << int(heap);
        EXPECT_EQ(findMemoryTypes(properties, 1, Heap::Device), std::vector{0u}) << gpu;
    }
}

TEST(WithoutVulkan, ThereIsNoDevice)
{
    const char* const before = std::getenv("VK_ICD_FILENAMES");
    const std::string kept = before ? before : "";
    setenv("VK_ICD_FILENAMES", "/nowhere.json", true);
    Missing missing{};
    EXPECT_FALSE(RenderDevice::create(nullptr, 0, &missing));
    EXPECT_EQ(missing, Missing::Vulkan);
    if (before) setenv("VK_ICD_FILENAMES", kept.c_str(), true);
    else unsetenv("VK_ICD_FILENAMES");
}
