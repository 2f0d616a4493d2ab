#include "cartridge/finer.h"

namespace cartridge {

static std::vector<const FinerPack*>& packs()
{
    static std::vector<const FinerPack*> all;
    return all;
}

FinerPack::FinerPack(const char* name, std::vector<FinerImage> (*make)()) : name(name), make(make) { packs().push_back(this); }

const std::vector<const FinerPack*>& finer_packs() { return packs(); }

}
