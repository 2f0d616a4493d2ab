// Computes what an instruction gives for constants.
#pragma once

#include "renderer/spirv/opcodes.h"

#include <array>
#include <optional>

namespace Vantor {

// Operands and result are integers of 32 bits, or truth values as 0 and 1. Nothing for other instructions, and for divisions
// that have no result.
std::optional<u32> fold(spv::Op opcode, const std::array<u32, 3>& operands);

}
