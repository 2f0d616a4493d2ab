/*
 * Points the Vulkan loader at another driver file through the process's environment, and puts the
 * earlier choice back on destruction.
 */
#pragma once

#include <cstdlib>
#include <string>

// Devices that are made meanwhile come from another driver.
class OtherDriver {
    // Must be declared before the next member, which reads it. Both are filled before the
    // constructor changes the variable.
    const bool wasChosen = std::getenv("VK_ICD_FILENAMES");
    const std::string before = wasChosen ? std::getenv("VK_ICD_FILENAMES") : "";

public:
    explicit OtherDriver(const char* file)
    {
        setenv("VK_ICD_FILENAMES", file, true);
        setenv("NODEVICE_SELECT", "1", true);
    }
    ~OtherDriver()
    {
        if (wasChosen) setenv("VK_ICD_FILENAMES", before.c_str(), true);
        else unsetenv("VK_ICD_FILENAMES");
    }
    OtherDriver(const OtherDriver&) = delete;
};
