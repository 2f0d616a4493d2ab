// Finds threads that have begun since, or that outlive what started them.
#pragma once

#include <gtest/gtest.h>

#include <chrono>
#include <filesystem>
#include <thread>

class ThreadCount {
    static std::ptrdiff_t count()
    {
        return std::distance(std::filesystem::directory_iterator("/proc/self/task"), std::filesystem::directory_iterator());
    }

    // The thread sanitizer has a thread of its own, which begins with the first of the others.
    const std::ptrdiff_t before = (std::thread([] {}).join(), count());

public:
    std::ptrdiff_t more() const { return count() - before; }

    // The system lists a thread a moment longer than it runs.
    void expectNoMore() const
    {
        for (int tries = 0; tries < 500 && more() > 0; ++tries) std::this_thread::sleep_for(std::chrono::milliseconds(10));
        EXPECT_LE(more(), 0);
    }
};
