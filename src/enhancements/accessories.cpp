#include "enhancements/accessories.h"

#include "game/hooks.h"
#include "settings/settings.h"

namespace dravik {

void rumble_beside_paks()
{
    rumble_pak_query_hook = [](bool present) { return present || accessory_is_both; };
}

}
