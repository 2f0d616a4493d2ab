#include "game/core/data/overlays.h"

#include "game/core/data/heap.h"
#include "game/core/data/packed_data.h"
#include "game/library/memory.h"

namespace game {

namespace {

struct Overlay {
    Ptr<u8> loaded;
    Ptr<u32> cartridge_address;
    Ptr<void> variables, end_of_variables;  // those that start at 0
};

}

constexpr Ptr<void> overlay_start{0x8038A400}, overlay_end{0x803BB380};
constexpr Overlay front_end{Ptr<u8>(0x8011ED00), Ptr<u32>(0x8002B020), Ptr<void>(0x803B9A50), Ptr<void>(0x803BAE20)};
constexpr Overlay battle{Ptr<u8>(0x8011ED04), Ptr<u32>(0x8002B024), Ptr<void>(0x80394F70), mode_overlay_end};

extern Routine<void(Ptr<void> start, Ptr<void> end, Ptr<void> variables, Ptr<void> end_of_variables, u8& loaded,
                    u32 cartridge_address)>
    overlay_load;

GAME_ROUTINE(0x800A11E4, void, overlay_load, s0, a2, s2, s1, s3, s4)
(Ptr<void> start, Ptr<void> end, Ptr<void> variables, Ptr<void> end_of_variables, u8& loaded, u32 cartridge_address)
{
    if (loaded) return;
    const Ptr<void> region = overlay_reserve_region(start, end.address - start.address);
    heap_block_ref(region, false);  // else it would be freed with the scene
    rom_load_inflate(cartridge_address, region);
    game_bzero(variables, s32(end_of_variables.address - variables.address));
    loaded = 1;
}

static void load(const Overlay& overlay)
{
    overlay_load(overlay_start, overlay_end, overlay.variables, overlay.end_of_variables, *overlay.loaded,
                 *overlay.cartridge_address);
}

static void unload(const Overlay& overlay)
{
    if (!*overlay.loaded) return;
    heap_free(overlay_start);
    *overlay.loaded = 0;
}

GAME_ROUTINE(0x800A133C, void, frontend_overlay_load)() { load(front_end); }
GAME_ROUTINE(0x800A12CC, void, frontend_overlay_unload)() { unload(front_end); }
GAME_ROUTINE(0x800A1244, void, mode_overlay_load)() { load(battle); }
GAME_ROUTINE(0x800A0F6C, void, mode_overlay_unload)() { unload(battle); }

}
