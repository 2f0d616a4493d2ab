/*
 * Fills two hooks, so that a rumble pak can count as present though none was found.
 */
#include "enhancements/accessories.h"

#include "game/hooks.h"
#include "os/paks.h"
#include "settings/settings.h"

namespace dravik {

void plug_in_accessories()
{
    miravon::pak_banks = [](s32) -> s32 { return pak_banks_for_game(); };
    rumble_pak_query_hook = [](bool present) { return present || accessory_is_both; };
}

}
