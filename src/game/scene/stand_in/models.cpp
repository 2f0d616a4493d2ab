// Finding models. Their twins only read the banks, whose headers are sorted by name.

#include "game/scene/models.h"
#include "base/log.h"
#include "game/library/memory.h"

#include <algorithm>

namespace game {

GAME_STAND_IN(0x80092D80, s32, resource_kept_bank)(Resource resource)
{
    return resource && resource->data ? s32(resource->bank_type) : 0;
}

GAME_STAND_IN(0x80092E2C, u16, find_model_by_name)(Ptr<u8> name, s8 first_bank, s8 last_bank, s32)
{
    if (!name) return 0;
    const auto order = [=](ObjectHeader& model) { return compare_names_15(name, address_of(model.name)); };
    const s32 last = last_bank < 0 || last_bank >= resource_bank_count ? resource_bank_count - 1 : last_bank;
    for (s32 i = std::max<s32>(first_bank, 0); i <= last; ++i) {
        if (!resource_table[i].ready || !resource_table[i].bank_type) continue;
        const Bank<ObjectHeader>& bank = model_object_headers[i];
        const auto found =
            std::partition_point(bank.begin(), bank.end(), [&](ObjectHeader& model) { return order(model) > 0; });
        if (found != bank.end() && order(*found) == 0) return handle_of(i, s32(found - bank.begin()));
    }
    std::string letters;
    for (s32 i = 0; i < 15 && name[i]; ++i) letters += char(name[i]);
    base::log_once("There is no model named " + letters);
    return 0;
}

}
