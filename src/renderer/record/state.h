// Turns display lists into workloads. Commands change the state of the console's processors; geometry takes it into draw calls.
#pragma once

#include "renderer/record/rdp.h"
#include "renderer/record/rsp.h"
#include "renderer/record/s2dex.h"
#include "renderer/record/texture_dump.h"

#include <atomic>

namespace Vantor {

// What the player's settings say about recording. They may change between display lists.
struct RecordSettings {
    enum class Upscale2D { Original, ScaledOnly, All };

    bool developerMode = false;  // notes what a list does wrong
    bool threePointFiltering = true;
    Upscale2D upscale2D = Upscale2D::ScaledOnly;
    f32 aspectRatio = 4.0f / 3;  // of the picture that is shown

    bool renderToRam = false;  // the game may read what it draws
    bool copyWithGpu = true;   // textures that come from framebuffers are copies on the GPU
    bool fixLRWithScissor = true;
    bool fixBilerpMismatch = true;
    bool framebufferFastPath = true;
    bool reinterpretationFixULS = true;
    bool forceBranch = false;
    bool scaleLod = false;

    // What the GPU's targets are like.
    bool highPrecisionColor = false;
    u32 sampleCountShift = 0;
};

// See-through draws from lists at least so deep are drawn after the solid ones. 0: never. Any thread may set it.
inline std::atomic<u32> seeThroughSortDepth = 0;

struct SyncInfo {
    bool inPlace = false;  // the pairs were drawn by drawInPlace
    s16 refreshRate = -1;  // that the game asked for; -1 for none
};

// Takes what was recorded.
class WorkloadSink {
public:
    virtual ~WorkloadSink() = default;

    // What remains of the workload afterwards is recorded over, so it can be swapped with an old one.
    virtual void finish(Workload& workload, const SyncInfo& info) = 0;

    // Only with renderToRam: draws the pairs before this one, unless they were drawn, and writes their pixels into memory.
    virtual void drawInPlace(Workload&, u32 /*end*/) {}

    // The game's processor wrote into a framebuffer. Gives how many pixels differ from what was drawn, and a texture of them.
    struct RamUpload {
        u32 changedPixels;
        u64 textureId;
    };
    virtual RamUpload uploadRam(Workload&, const Framebuffer&) { return {0, 0}; }

    // Whether a texture pack has a picture for it.
    virtual bool hasReplacement(u64 /*hash*/) { return false; }
};

class State {
public:
    State(const Rdram& rdram, WorkloadSink& sink);

    // For each graphics task, in this order. Addresses are physical.
    void resetTask();
    void setupUcode(u32 text, u32 data, bool fromTask = true);
    void runDisplayListHLE(u32 address);

    // Commands as the rasteriser itself gets them. One that is cut off waits for the next call.
    void runRDPCommands(u32 start, u32 end);

    // Ends the workload and begins the next.
    void fullSync();

    RecordSettings settings;
    GBIDatabase microcodes = knownMicrocodes();
    FramebufferManager framebuffers;
    TextureDump textureDump;

    // What follows is for the commands.
    u32 physical(u32 address, u32 alignment = 1) const;
    void markChanged(DrawAttribute attribute) { changes |= 1u << u32(attribute); }
    template <class T> void pop(Stack<T>& stack, DrawAttribute attribute)
    {
        if (stack.pop()) markChanged(attribute);
    }
    void setTexture(const TextureState& texture);
    void beginGeometry(Projection::Type type, u32 transformsIndex);
    void flush();
    void endPairBeforeReading(u64 start, u64 end);
    void beginCallRange(u64 tag);
    void endCallRange();
    void warn(Warning::Kind kind, const std::array<u32, 3>& place, std::string message);

    Rdram rdram;
    WorkloadSink& sink;
    Workload workload;
    TextureManager textures{workload.textureUploads};
    Cursor cursor{rdram};
    RSP rsp{*this};
    RDP rdp{*this};
    DrawCall call;                                        // being assembled
    std::vector<FramebufferOperation> pendingOperations;  // for the next pair
    u32 rdpHalf1 = 0, rdpHalf2 = 0;
    u8 extendedOpcode = 0;  // 0: no extended commands
    GBIDescriptor microcode;
    ObjectTextures objectTextures;

    // What extended commands ask of a workload.
    struct Requests {
        s16 refreshRate = -1;
        std::optional<bool> renderToRam;
        bool extendedRdram = false;  // addresses with the highest bit set reach all of memory
    } requests;

private:
    void startWorkload();
    void beginDisplayList(u32 address);
    void checkRam();
    void openFramebufferPair();
    void endFramebufferPair(FramebufferPair::FlushReason reason);
    bool trackFramebuffer(Framebuffer& framebuffer, u8 fmt, const FixedRect& area);
    void handOverOperations(FramebufferPair& pair);
    void updateDrawStatus();
    void addTile(u32 number);
    void checkTile(u32 number);
    void finishDrawCall(const Projection& projection, const DrawCall& call, const std::array<u32, 3>& place);
    void finishDrawCalls();
    void finishTextures(bool inPlace);
    void processTextureLoads(FramebufferPair& pair, u32& nextLoad, u32& nextTile);
    void resolveTile(FramebufferPair& pair, const DrawCall& call, DrawCallTile& tile);
    void reinterpret(FramebufferPair& pair, const DrawCall& call, DrawCallTile& tile);

    const GBI* gbi = nullptr;
    u32 textAddress = 0, dataAddress = 0;
    std::vector<DisplayListCommand> rdpCommands;  // the start of one that was cut off

    u32 changes = 0;
    u32 loadsTaken = 0;  // by draw calls
    CallRange callRange;
    bool inVertexTest = false;
    bool pairIsOpen = false;

    u64 workloadCounter = 0, displayListCount = 0;
    u32 displayListAddress = 0;
    bool checkRamOnNextList = true;
    std::vector<u32> ramUploads;  // for the next pair
    std::unordered_map<u64, u32> loadIds;
    Tmem tmem;
};

template <class T> const T* RSP::find(u32 address, u32 count) const
{
    return state.rdram.at<T>(fromSegmentedMasked(address), count);
}

}
