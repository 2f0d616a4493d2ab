// Finding models. Their twins only read the banks, whose headers are sorted by name.

#include "game/scene/models.h"
#include "base/log.h"

namespace game {

// Finds a model's handle by name in a range of banks, with a default for an empty name and 0 where
// nothing matches.
constexpr Ptr<u8> default_model_name{0x80120E68};

GAME_STAND_IN(0x80092D80, s32, resource_kept_bank)(Resource resource)
{
    return resource && resource->data ? s32(resource->bank_type) : 0;
}

GAME_STAND_IN(0x80092E2C, u16, find_model_by_name)(Ptr<u8> name, s8 first_bank, s8 last_bank, s32)
{
    if (!name || !*name) name = default_model_name;
    if (u16 handle = 0; find_named(model_object_headers, name, handle, first_bank, last_bank, compare_names_15)) return handle;
    std::string letters;
    // A name of the full 15 letters need not end in a zero.
    for (s32 i = 0; i < 15 && name[i]; ++i) letters += char(name[i]);
    base::log_once("There is no model named " + letters);
    return 0;
}

}
