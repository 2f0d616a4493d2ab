// Which of the game's images are drawn from finer copies: its lettering, and the title.
#pragma once

#include "renderer/record/textures/wanted_images.h"

#include <memory>

namespace dravik {

enum HiresGroup { HiresFont, HiresTitle, hires_group_count };

// Those that are loaded now, as far as the player wants them finer. Null when there are none.
std::shared_ptr<const Vantor::WantedImages> find_hires_images();

}
