// Microcodes: the programs that give a display list's commands their meaning. Each family has a table of handlers.
#pragma once

#include "renderer/record/lists/cursor.h"

#include <array>
#include <optional>
#include <string_view>

namespace Vantor {

class Machine;

using Handler = void (*)(Machine& machine, Cursor& cursor);
using Handlers = std::array<Handler, 256>;

struct HandlerEntry {
    u8 number;
    Handler handler;

    constexpr HandlerEntry(auto number, Handler handler) : number(u8(number)), handler(handler) {}
};

// The same table, in which some commands mean something else.
constexpr Handlers with(Handlers handlers, std::initializer_list<HandlerEntry> entries)
{
    for (const HandlerEntry& entry : entries) handlers[entry.number] = entry.handler;
    return handlers;
}

// The bits by which a family says what it means.
struct GBIConstants {
    u32 projectionMatrix = 0, loadMatrix = 0, pushMatrix = 0;  // of a matrix command
    u32 shadingSmooth = 0, cullFront = 0, cullBoth = 0;        // of the geometry mode
};

struct GBI {
    Handlers handlers{};
    GBIConstants constants;
    void (*reset)(Machine& machine) = nullptr;          // when a task starts
    void (*resetFromLoad)(Machine& machine) = nullptr;  // when a list changes to it
};

enum class GBIFamily : u8 {
    None,
    RDP,  // no microcode: the rasteriser's own commands
    F3D,
    F3DPackedTris,
    F3DPackedTrisColor,
    F3DIndexBy5,
    F3DEX,
    F3DEX2,
    F3DZEX2,
    S2DEX,
    S2DEX2,
    L3DEX2
};

// Null for those that are known but have no commands here.
const GBI* findGBI(GBIFamily family);

void runExtendedGbiCommand(Machine& machine, Cursor& cursor);

struct GBIDescriptor {
    GBIFamily family = GBIFamily::None;
    bool noNearClipping = false;
    bool specialRebuildsMVP = false;
    bool pointLighting = false;

    friend bool operator==(const GBIDescriptor&, const GBIDescriptor&) = default;
};

// Some builds share their code or their data, so only both together tell which one it is.
struct GBISignature {
    // Stands for a hash that is not known yet: the log tells what it must be.
    static constexpr u64 placeholder = ~u64(0);

    u32 size;
    u64 hash;  // of the first bytes, as the PC holds them
    std::vector<GBIDescriptor> candidates;
};
struct GBIDatabase {
    std::vector<GBISignature> text, data;
};
const GBIDatabase& knownMicrocodes();

// By its signatures; by the name in its data when they are not known; else it is taken for the one that the game is made for.
// Nothing if it is known to have no commands here, or shares its name with one that has none.
std::optional<GBIDescriptor> identifyMicrocode(const Rdram& rdram, u32 text, u32 data, const GBIDatabase& database);

// The longest signature of what lies there. Null without any.
const GBISignature* matchSignature(const Rdram& rdram, u32 address, const std::vector<GBISignature>& signatures);

// Tells the log what somebody needs who makes signatures of a microcode.
void reportUnknownUcode(const Rdram& rdram, u32 data);

}
