// The game's texts, which each subject words for itself.
#pragma once

#include "cartridge/data.h"

#include <map>

namespace cartridge {

// A static variable beside the subject. Each number is worded in one place only.
struct Words {
    using Texts = std::map<u32, const char*>;
    using Groups = std::map<u32, std::vector<const char*>>;
    using Options = Groups;  // the name of an extra, then its values

    explicit Words(Texts texts, Groups groups = {}, Options options = {});
};

}
