// The words on the plates of the records, and the question before a profile's are erased.
#pragma once

#include "game/frontend/profiles/labels.h"
#include "game/frontend/records/scene.h"

namespace game::frontend::records {

struct MessageSize {
    Small<s16> width, height;
};

inline constexpr Global<ElementDescriptor> panel{0x803B6504};
inline constexpr Global<profiles::LabelBounds> source_bounds{0x803B98AC};
inline constexpr Global<SlideBounds> page_bounds{0x803B9980};
inline constexpr Global<MessageSize> message_size{0x803B8AD0};

constexpr Text series_format{0x803B8AD8}, backwards_format{0x803B8AE0};

constexpr s32 title_text = 47, backwards_text = 6;
constexpr s32 question_texts[] = {143, 144}, erased_texts[] = {146, 147};  // about a profile, about all guests
constexpr s32 source_texts = 50, page_row_texts = 51, page_names = 52;
constexpr s32 erase_word = 2;  // among the texts of the source

extern Routine<UpdateElement> draw_profile_stats_panel;

}
