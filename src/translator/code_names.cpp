/*
 * Keeps a map of translated code ranges under a mutex, filled by name_code, emptied when its
 * result is released, and searched by address.
 */
#include "translator/code_names.h"

#include <map>
#include <mutex>

namespace N64Zarn {

using namespace std::chrono_literals;

// Never destroyed: game threads may run until the process is gone.
static auto& mutex = *new std::timed_mutex;
static auto& by_end = *new std::map<std::uintptr_t, NamedCode>;

std::shared_ptr<void> name_code(NamedCode code)
{
    const std::lock_guard lock(mutex);
    const std::uintptr_t end = code.end;
    by_end[end] = std::move(code);
    return {nullptr, [end](void*) {
                const std::lock_guard lock(mutex);
                by_end.erase(end);
            }};
}

std::optional<NamedCode> find_named_code(std::uintptr_t address)
{
    const std::unique_lock lock(mutex, std::chrono::system_clock::now() + 100ms);
    if (!lock) return {};
    // Ranges are keyed by their end, which is exclusive: for code from 100 to 200, address 150
    // finds key 200, but 200 itself doesn't.
    const auto found = by_end.upper_bound(address);
    if (found == by_end.end() || address < found->second.start) return {};
    return found->second;
}

}
