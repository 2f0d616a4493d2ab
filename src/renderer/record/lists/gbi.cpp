/*
 * Finds out which set of commands a microcode understands. Hashes of its code and data are
 * compared with known ones first; if they don't settle it, the name within its data is searched
 * for known words. What has no known name is taken for F3DEX2. Choices that did not come from a
 * hash are logged, a limited number of times.
 */
#include "renderer/record/lists/gbi.h"

#include "base/log.h"
#include "renderer/record/hash.h"

#include <algorithm>
#include <set>
#include <string>

namespace Vantor {

// Each entry has a size, the hash of so many bytes and the builds they may belong to. The first
// list is for code, the second for data. The database is made once and stays, so pointers to its
// entries remain valid.
const GBIDatabase& knownMicrocodes()
{
    constexpr GBIDescriptor f3dex{GBIFamily::F3DEX}, f3dex2{GBIFamily::F3DEX2}, s2dex2{GBIFamily::S2DEX2},
        l3dex2{GBIFamily::L3DEX2};
    constexpr GBIDescriptor pointLights{GBIFamily::F3DEX2, false, false, true};
    static const GBIDatabase database{{{0x1390, 0xCF55FAE288BFE48D, {f3dex2}},
                                       {0x1630, 0x4588323F6F7E7720, {pointLights}},
                                       {0x1430, 0xAC03DE5B7B1E710F, {f3dex}},
                                       {0x18C0, 0x7F6DEA6A33FF67BD, {s2dex2}},
                                       {0x1190, 0xA2F9906594260FD4, {l3dex2}}},
                                      {{0x420, 0x3D4CAB9C82AD3772, {f3dex2}},
                                       {0x800, 0x3828B4F75B0A0E6A, {f3dex}},
                                       {0x390, 0x507670688A6E0671, {s2dex2}},
                                       {0x3F0, 0x56A837AB6D5BB446, {l3dex2}}}};
    return database;
}

// Returns a pointer into `signatures`, which must outlive it, or null when nothing matches.
const GBISignature* matchSignature(const Rdram& rdram, u32 address, const std::vector<GBISignature>& signatures)
{
    const GBISignature* longest = nullptr;
    for (const GBISignature& signature : signatures) {
        // Signatures differ in size, so the memory is hashed anew for each of them.
        const u64 found = hash(rdram.bytes(address, signature.size));
        if (signature.hash == GBISignature::placeholder)
            base::log("HASH: 0x%016llXULL SIZE: 0x%X", static_cast<unsigned long long>(found), signature.size);
        // A short signature may match the beginning of a longer one, so the longest says most. Of
        // two with the same size, the first is kept.
        if (found == signature.hash && (!longest || signature.size > longest->size)) longest = &signature;
    }
    return longest;
}

// Microcodes carry a line of text for people who look at memory.
static std::string readName(const Rdram& rdram, u32 data)
{
    std::string text;
    // The place of the name is not known, so a whole stretch is copied and searched. Zero bytes
    // are kept in the string and don't end the search.
    for (u32 i = 0; i < 2048; ++i) text += char(rdram.byte(data + i));
    const std::size_t start = text.find("RSP");
    if (start == std::string::npos) return "";
    // Both a zero and a line feed end the name. Without the cast, letters above 127 would be
    // negative where `char` is signed, and would end it too.
    const auto isEnd = [](char letter) { return u8(letter) <= 10; };
    return {text.begin() + std::ptrdiff_t(start), std::find_if(text.begin() + std::ptrdiff_t(start), text.end(), isEnd)};
}

// Whether the name has a version like 2.08, which is not the end of another number.
static bool isSecondGeneration(const std::string& name)
{
    const auto isDigit = [](char letter) { return letter >= '0' && letter <= '9'; };
    // In "fifo 2.08" a space comes before and a digit after, so it counts. "12.0" and "1.2.0"
    // don't, because of the digit or dot before the 2. The search goes on after a miss, as a later
    // place may fit.
    for (std::size_t i = name.find("2."); i != std::string::npos; i = name.find("2.", i + 1))
        if (i && !isDigit(name[i - 1]) && name[i - 1] != '.' && i + 2 < name.size() && isDigit(name[i + 2])) return true;
    return false;
}

// Some builds do more than the others of their family. Their versions end in a letter.
static void addFeatures(GBIDescriptor& build, const std::string& name)
{
    // The family must be set before this runs, since the same version means something only within
    // its family.
    const auto isVersion = [&](const char* version) { return name.find(version) != std::string::npos; };
    if (build.family == GBIFamily::F3DEX2) build.specialRebuildsMVP = isVersion("2.04H") || isVersion("2.08H");
    if (build.family == GBIFamily::F3DZEX2) build.pointLighting = isVersion("2.08I") || isVersion("2.08J");
}

// Empty when no known word occurs. A family of `None` is still a result: it keeps the caller from
// falling back to F3DEX2.
static std::optional<GBIDescriptor> findByName(const std::string& name)
{
    constexpr struct {
        const char* name;
        GBIFamily first, second;  // generation
    } families[] = {{"2.0G, 09-30-96", GBIFamily::F3D, GBIFamily::F3D},
                    // Others without commands have the same text.
                    {"2.0D, 04-01-96", GBIFamily::None, GBIFamily::None},
                    {"2.0H, 02-12-97", GBIFamily::None, GBIFamily::None},
                    {"F3DTEX/A", GBIFamily::None, GBIFamily::None},
                    {"F3DFLX", GBIFamily::None, GBIFamily::None},
                    {"F3DAM", GBIFamily::None, GBIFamily::None},
                    {"ZSortp", GBIFamily::None, GBIFamily::None},
                    {"F3DZEX", GBIFamily::F3DZEX2, GBIFamily::F3DZEX2},
                    {"S2DEX", GBIFamily::S2DEX, GBIFamily::S2DEX2},
                    {"L3DEX", GBIFamily::None, GBIFamily::L3DEX2},
                    {"F3DEX", GBIFamily::F3DEX, GBIFamily::F3DEX2},
                    {"F3DLX", GBIFamily::F3DEX, GBIFamily::F3DEX2},
                    {"F3DLP", GBIFamily::F3DEX, GBIFamily::F3DEX2}};
    // The first entry found anywhere in the name wins, so the order counts if a name holds several
    // of them.
    for (const auto& family : families)
        if (name.find(family.name) != std::string::npos) {
            GBIDescriptor build{isSecondGeneration(name) ? family.second : family.first,
                                name.find(".NoN") != std::string::npos};
            addFeatures(build, name);
            return build;
        }
    return {};
}

// Lists may change to and fro between some in every frame.
static void reportOnce(const Rdram& rdram, u32 text, u32 data, const std::string& name, bool isNamed, bool isSupported)
{
    constexpr std::size_t most_reports = 16;
    // Kept between calls. Microcodes without a name share the empty one, so only the first of them
    // is reported.
    static std::set<std::string> reported;
    // The size is checked first, so that a full set neither grows nor reports anything more.
    if (reported.size() == most_reports || !reported.insert(name).second) return;
    if (isNamed && isSupported) {
        base::log("Vantor: microcode \"%s\" is chosen by its name", name.c_str());
    } else {
        base::log("%s", isSupported
                            ? "Vantor: a microcode is unknown and taken for F3DEX2"
                            : "Unable to find a matching GBI in the current database. This game is not supported in HLE.");
        reportUnknownUcode(rdram, data);
    }
    // The true sizes are not known here, so fixed ones are hashed. Size and hash together are what
    // a signature in the database consists of.
    constexpr u32 text_size = 0x1000, data_size = 0x400;
    base::log("Its text has 0x%X bytes 0x%016llX, its data 0x%X bytes 0x%016llX", text_size,
              static_cast<unsigned long long>(hash(rdram.bytes(text, text_size))), data_size,
              static_cast<unsigned long long>(hash(rdram.bytes(data, data_size))));
}

std::optional<GBIDescriptor> identifyMicrocode(const Rdram& rdram, u32 text, u32 data, const GBIDatabase& database)
{
    const GBISignature* const textMatch = matchSignature(rdram, text, database.text);
    const GBISignature* const dataMatch = matchSignature(rdram, data, database.data);
    if (textMatch) {
        const std::vector<GBIDescriptor>& builds = textMatch->candidates;
        // A build is certain when both code and data list it. Without a known data hash, none is
        // shared.
        const auto isShared = [&](const GBIDescriptor& build) {
            return dataMatch && std::ranges::count(dataMatch->candidates, build);
        };
        // Searched from the back, so the last shared build is preferred.
        const auto found = std::find_if(builds.rbegin(), builds.rend(), isShared);
        if (found != builds.rend()) return *found;
        // With several builds and none shared, the code alone can't decide, and the name has to.
        if (builds.size() == 1) return builds[0];  // its data is not known, but its code tells more than a name
    }

    const std::string name = readName(rdram, data);
    const auto named = findByName(name);
    const GBIDescriptor build = named.value_or(GBIDescriptor{GBIFamily::F3DEX2});  // as this game's lists are
    // A name may be known although there is no command set for its family. Then the result is
    // empty, whatever the name said.
    const bool isSupported = findGBI(build.family);
    reportOnce(rdram, text, data, name, named.has_value(), isSupported);
    return isSupported ? std::optional(build) : std::nullopt;
}

// The second generation's data says how long its code is.
void reportUnknownUcode(const Rdram& rdram, u32 data)
{
    const std::string name = readName(rdram, data);
    if (name.empty()) return;
    base::log("Detected name in data: %s", name.c_str());
    // The bytes are put together with the high one first: 0x12 and 0x34 give 0x1234.
    const auto half = [&](u32 offset) { return u32(rdram.byte(data + offset) << 8 | rdram.byte(data + offset + 1)); };
    // Six bytes are read: a 32-bit start and a 16-bit length that is one too small. 00 00 10 00 0F
    // FF gives 0x1000 + 0xFFF + 1 = 0x2000.
    const auto textSize = [&](u32 offset) { return (half(offset) << 16 | half(offset + 2)) + half(offset + 4) + 1; };
    const auto has = [&](const char* part) { return name.find(part) != std::string::npos; };
    if (has("F3DEX") && has("2.")) {
        base::log("Detected text size is 0x%X", textSize(0x410));
        base::log("Estimated data size is 0x%X", half(0x380));
    }
    if (has("S2DEX") && has("2.")) base::log("Detected text size is 0x%X", textSize(0x31C));
}

}
