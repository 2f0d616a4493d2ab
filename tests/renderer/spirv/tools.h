// What spirv-as, spirv-dis and spirv-val do.
#pragma once

#include <gtest/gtest.h>
#include <spirv-tools/libspirv.hpp>

inline std::vector<uint32_t> assemble(const std::string& text)
{
    std::vector<uint32_t> module;
    EXPECT_TRUE(
        spvtools::SpirvTools(SPV_ENV_VULKAN_1_1).Assemble(text, &module, SPV_TEXT_TO_BINARY_OPTION_PRESERVE_NUMERIC_IDS))
        << text;
    return module;
}

inline std::string disassemble(const std::vector<uint32_t>& module)
{
    std::string text;
    spvtools::SpirvTools(SPV_ENV_VULKAN_1_1).Disassemble(module, &text, SPV_BINARY_TO_TEXT_OPTION_NO_HEADER);
    return text;
}

inline testing::AssertionResult isValid(const std::vector<uint32_t>& module)
{
    std::string faults;
    spvtools::SpirvTools tools(SPV_ENV_VULKAN_1_1);
    tools.SetMessageConsumer([&](auto, auto, auto, const char* message) { faults += message; });
    return tools.Validate(module) ? testing::AssertionSuccess() : testing::AssertionFailure() << faults;
}
