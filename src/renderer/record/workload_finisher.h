// What is left to do when the console's rasteriser has been told everything: the shaders' records, and the textures.
#pragma once

#include "renderer/record/settings.h"
#include "renderer/record/textures/texture_dump.h"
#include "renderer/record/workload_sink.h"

namespace Vantor {

class WorkloadFinisher {
public:
    WorkloadFinisher(const RecordSettings& settings, Workload& workload, FramebufferManager& framebuffers,
                     TextureManager& textures, TextureDump& textureDump, WorkloadSink& sink)
        : settings(settings),
          workload(workload),
          framebuffers(framebuffers),
          textures(textures),
          textureDump(textureDump),
          sink(sink)
    {}

    void finishDrawCalls();

    // Loads the textures as the console would have done it, and gives each tile the name of its picture.
    void finishTextures(const Rdram& rdram, bool inPlace);

private:
    void checkTile(u32 number);
    void finishDrawCall(const FramebufferPair& pair, const Projection& projection, const DrawCall& call);
    void loadTexture(const Rdram& rdram, const LoadOperation& load);
    void resetTextureLoads();
    void processTextureLoads(const Rdram& rdram, FramebufferPair& pair, u32& nextLoad, u32& nextTile);
    void resolveTile(const Rdram& rdram, FramebufferPair& pair, const DrawCall& call, DrawCallTile& tile);
    void noteWantedTexture(const DrawCallTile& tile);
    void reinterpret(FramebufferPair& pair, const DrawCall& call, DrawCallTile& tile);

    const RecordSettings& settings;
    Workload& workload;
    FramebufferManager& framebuffers;
    TextureManager& textures;
    TextureDump& textureDump;
    WorkloadSink& sink;
    Tmem tmem;
    std::unordered_map<u64, u32> loadIds;
};

}
