#pragma once

#include "renderer/draw/render_resources.h"
#include "renderer/present/configuration.h"
#include "renderer/present/shared.h"

#include <stop_token>

namespace Vantor {

// Keeps a GPU awake between frames: one that has fallen asleep takes its time with the next.
class IdleWork {
    const ShaderLibrary& library;
    const Shared<Configuration>& configuration;
    RenderWorker worker;
    std::jthread thread;

    void run(const std::stop_token& stop);

public:
    IdleWork(RenderResources& resources, const Shared<Configuration>& configuration);
};

}
