// Which function of the console's an address in translated code belongs to, for reports.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

namespace N64Zarn {

struct NamedCode {
    std::uintptr_t start, end;
    std::string name;
};

// The name holds as long as the result is kept.
[[nodiscard]] std::shared_ptr<void> name_code(NamedCode code);

// Never waits for long: whoever asks may have crashed while code was named.
std::optional<NamedCode> find_named_code(std::uintptr_t address);

}
