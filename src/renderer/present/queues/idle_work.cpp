/*
 * Sends the GPU one small dispatch after another, with a millisecond's sleep between them, for as
 * long as the configuration asks for it.
 */
#include "renderer/present/queues/idle_work.h"

#include "base/threads.h"

namespace Vantor {

IdleWork::IdleWork(RenderResources& resources, const Shared<Configuration>& configuration)
    : library(resources.library),
      configuration(configuration),
      worker(resources.device),
      thread([this](const std::stop_token& stop) { run(stop); })
{}

void IdleWork::run(const std::stop_token& stop)
{
    base::name_thread("Vantor Idle");
    const auto isOn = [](const Configuration& choice) { return choice.user.idleWorkActive; };
    // A missing list or a lost device ends the thread for good, even if the setting is turned on
    // again later.
    while (worker.list && configuration.waitUntil(isOn, stop) && !worker.device.lost()) {
        {
            const RenderWorkerScope scope(worker);
            worker.list->setPipeline(*library.idle);
            worker.list->dispatch(1);
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

}
