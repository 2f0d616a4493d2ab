// The page of the settings that is open. What the player chooses there holds at once, but is written only when they leave the
// page, or when the program ends before that.
#pragma once

#include "base/files.h"

#include <functional>
#include <mutex>

namespace zarnui {

class OpenPage {
    std::mutex mutex;  // also held while the file is written
    std::function<base::Outcome()> write;

public:
    void open(std::function<base::Outcome()> writer)
    {
        const std::lock_guard lock(mutex);
        write = std::move(writer);
    }
    void close() { open({}); }

    base::Outcome save()
    {
        const std::lock_guard lock(mutex);
        return write ? write() : base::Outcome();
    }
};

}
