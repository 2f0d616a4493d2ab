// An empty folder for each test.
#pragma once

#include "base/files.h"

#include <cstdlib>

class TestFolder {
    std::string name = std::filesystem::temp_directory_path() / "test-XXXXXX";

public:
    const base::Path path = mkdtemp(name.data());

    TestFolder() = default;
    TestFolder(const TestFolder&) = delete;
    ~TestFolder() { std::filesystem::remove_all(path); }
};
