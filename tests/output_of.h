// Runs a program and gives what it prints.
#pragma once

#include <gtest/gtest.h>

#include <cstdio>
#include <sstream>
#include <string>

inline std::istringstream output_of(const std::string& command)
{
    std::FILE* const pipe = popen(command.c_str(), "r");
    std::string text;
    char part[4096];
    while (const std::size_t size = std::fread(part, 1, sizeof part, pipe)) text.append(part, size);
    // A failing command marks the test as failed but doesn't end it, and the caller still gets
    // what was printed.
    EXPECT_EQ(pclose(pipe), 0) << command;
    return std::istringstream(text);
}
