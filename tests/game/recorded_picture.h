// What the renderer makes of the lists of a picture.
#pragma once

#include "cartridge/image.h"
#include "game/core/devices/scheduler.h"
#include "game/loop/picture.h"
#include "renderer/record/state.h"
#include "tests/game/game.h"

class RecordedPicture : public Game, public Vantor::WorkloadSink {
    const Global<miravon::MessageQueue> task_queue{0x8002E960};

    void finish(Vantor::Workload& finished, const Vantor::SyncInfo&) override { std::swap(workload, finished); }

protected:
    Vantor::Workload workload;

    void SetUp() override
    {
        Game::SetUp();
        cartridge::write_to_memory();
        create_queue(task_queue, Ptr<miravon::Message>(free_memory), 8);
        game::begin_gfx_frame();
    }

    // Ends the picture, and returns its draw calls.
    std::vector<Vantor::DrawCall> record()
    {
        game::submit_gfx_task();
        const miravon::OSTask& task = try_receive(task_queue).value().as<game::SchedulerTask>()->task;
        Vantor::State state({memory, 16 << 20}, *this);
        const auto physical = [](Ptr<void> place) { return place.address - memory_start; };
        state.resetTask();
        state.setupUcode(physical(task.microcode), physical(task.microcode_data));
        state.runDisplayListHLE(physical(task.data));

        std::vector<Vantor::DrawCall> calls;
        for (const auto& pair : workload.framebufferPairs)
            for (const auto& projection : pair.projections)
                calls.insert(calls.end(), projection.drawCalls.begin(), projection.drawCalls.end());
        return calls;
    }
};
