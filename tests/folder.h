// An empty folder for each test.
#pragma once

#include "base/files.h"

#include <cstdlib>
#include <optional>

class TestFolder {
    std::string name = std::filesystem::temp_directory_path() / "test-XXXXXX";

public:
    const base::Path path = mkdtemp(name.data());

    TestFolder() = default;
    TestFolder(const TestFolder&) = delete;
    ~TestFolder() { std::filesystem::remove_all(path); }
};

// One for a test whose death tests use it too, in processes of their own.
class SharedFolder {
    static constexpr const char* variable = "DRAVIK_TEST_FOLDER";
    std::optional<TestFolder> own;

public:
    const base::Path path = std::getenv(variable) ? std::getenv(variable) : own.emplace().path;

    SharedFolder() { setenv(variable, path.c_str(), 1); }
    ~SharedFolder()
    {
        if (own) unsetenv(variable);
    }
};
