#include "game/sections.h"

namespace game {

constexpr zarn::overlays::CodeSection sections[] = {
    {0x1000, 0x80000400, 0x279D0, Section::Resident},        {0x2D1E0, 0x8002C5E0, 0x1C, Section::Resident},
    {main_code_rom, 0x80086A50, 0x89330, Section::Resident}, {front_end_code_rom, 0x8038A400, 0x25580, Section::FrontEnd},
    {battle_code_rom, 0x8038A400, 0x9740, Section::Battle},
};

void register_sections() { zarn::overlays::register_sections(sections); }

}
