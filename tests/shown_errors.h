// Keeps what the player is told while a test runs.
#pragma once

#include "base/errors.h"

class ShownErrors {
public:
    inline static std::string text;

    ShownErrors()
    {
        text.clear();
        base::show_error = [](const std::string& error, const char*) { text += error; };
    }
    ~ShownErrors() { base::show_error = nullptr; }
    ShownErrors(const ShownErrors&) = delete;
};
