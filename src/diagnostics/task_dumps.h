// Writes the game's memory and its display lists to files. That happens as a task starts: then no other game thread runs.
#pragma once

#include "diagnostics/options.h"
#include "os/devices.h"

namespace dravik {

class TaskDumps {
    const MemoryDumps memory;
    std::optional<ListDumps> lists;  // until all are written
    std::size_t next_memory = 0, next_list = 0;

    void dump_memory(f64 seconds);
    void dump_list(const miravon::OSTask& task, f64 seconds);

public:
    explicit TaskDumps(const DiagnosticOptions& options) : memory(options.memory_dumps), lists(options.list_dumps) {}

    void before_task(const miravon::OSTask& task, f64 seconds);
};

}
