// The console's own names for its numbers.
#pragma once

#include <array>

namespace Vantor {

inline constexpr std::array format_names{"G_IM_FMT_RGBA", static_cast<const char*>(nullptr), "G_IM_FMT_CI", "G_IM_FMT_IA",
                                         "G_IM_FMT_I"};
inline constexpr std::array size_names{"G_IM_SIZ_4b", "G_IM_SIZ_8b", "G_IM_SIZ_16b", "G_IM_SIZ_32b"};
inline constexpr std::array addressing_names{"G_TX_WRAP", "G_TX_MIRROR", "G_TX_CLAMP", "G_TX_MIRROR | G_TX_CLAMP"};

}
