// The screen on which a series is begun, looked at and taken up again.
#pragma once

#include "game/frontend/screens.h"
#include "game/saves/series_state.h"
#include "game/text/panels.h"

namespace game::frontend::series {

enum Row : s32 { Continue, Standings, NewSeries, EnterCode, row_count };

inline constexpr Global<Ptr<SeriesRecord>> record{0x803BAD90};
inline constexpr Global<s32> cursor{0x803BACF8}, new_kind{0x803BAD38};
inline constexpr Global<s16> shown_race{0x803B9A84};  // behind the last one that was run come the totals
inline constexpr Global<u8> can_continue{0x803B3424}, has_standings{0x803B3428};
inline constexpr Global<Ptr<TextPanel>> box{0x803BACF0};

// What is shown in place of the menu.
inline constexpr Global<u8> shows_trophy{0x803B342C}, entering_code{0x803B3414}, asking{0x803B3418};
inline constexpr Global<u8> answer_is_yes{0x803BADC4};

extern Routine<s32(s32 row)> series_item_enabled;

}
