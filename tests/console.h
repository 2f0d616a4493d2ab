// A console for each test: empty memory, all sections that can lie in it at once, and registers for the test's own calls.
#pragma once

#include "guest/table.h"

#include <gtest/gtest.h>

#include <unistd.h>

using namespace guest;
using guest::reg::sp;

// Room for what a test makes itself: behind the game's own memory.
constexpr u32 free_memory = 0x80900000;

class Console : public testing::Test {
    static constexpr u64 stack = 0xFFFFFFFF808F0000;
    zarn_context registers{};

protected:
    void SetUp() override
    {
        using namespace zarn::overlays;
        ASSERT_TRUE(start_memory());
        // One section of each kind, as large as all of the game's, so that every routine lies in one.
        static constexpr CodeSection sections[] = {{0, memory_start, 8 << 20, Section::Resident},
                                                   {8 << 20, memory_start, 8 << 20, Section::FrontEnd},
                                                   {16 << 20, memory_start, 8 << 20, Section::Battle}};
        register_sections(sections);
        init_overlays();
        load_overlays(0, memory_start, 8 << 20);
        registers.r[sp] = stack;
        cpu = &registers;
    }

    void TearDown() override { EXPECT_EQ(registers.r[sp], stack) << "a Local outlived its scope"; }
};

// For a test of how the program ends, which only sees standard error.
inline void join_outputs() { dup2(STDERR_FILENO, STDOUT_FILENO); }

// Runs a test's model in the place of a routine, for one test.
class Instead {
    const RoutineBase& routine;
    HostFunction* const before;

public:
    Instead(const RoutineBase& routine, HostFunction* function)
        : routine(routine), before(std::exchange(routine.instead, function))
    {}
    ~Instead() { routine.instead = before; }
    Instead(const Instead&) = delete;
};
