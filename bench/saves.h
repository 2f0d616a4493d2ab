// What the program has saved in a benchmark, which nobody needs afterwards.
#pragma once

#include "base/save_writer.h"

inline void delete_saves(const base::Path& folder)
{
    base::finish_saving(std::chrono::seconds(10));  // a file that came meanwhile would keep the folder from being deleted
    std::filesystem::remove_all(folder);
}
