// What keeps a wrong list from taking long or filling all memory. Every limit lies far above what any game needs.
#pragma once

#include "guest/memory.h"

namespace Vantor {

// A list may cause so much work, which is done in a fraction of a second. A command counts 1.
constexpr u32 most_work = 1 << 20;

// What takes longer than a command counts more.
constexpr u32 cost_of_vertex = 1, cost_of_strip = 1, cost_of_group_edit = 1;
constexpr u32 cost_of_draw_call = 16, cost_of_tile = 16, cost_of_framebuffer_pair = 256, cost_of_sync = 1024;
constexpr u32 cost_of_microcode = 64;
constexpr u32 cost_of_vertex_test = 1024;  // between two draws, the GPU waits for its result
constexpr u32 costOfLoad(u32 words) { return 16 + words / 16; }
constexpr u32 costOfHash(std::size_t bytes) { return u32(bytes / 512); }

// A picture that is drawn at once and copied into the console's memory keeps the list waiting for the GPU.
constexpr u64 costOfCopy(u64 bytes) { return 4096 + bytes / 32; }

constexpr u32 greatest_list_depth = 1024;

// Lists that never sync add to one workload. One of more bytes is dropped.
constexpr std::size_t largest_workload = 64 << 20;

// Of all framebuffers together: their memory is copied and hashed before a list. The oldest ones are forgotten.
constexpr u64 most_framebuffer_bytes = 32 << 20;

// Records that are searched one by one.
constexpr std::size_t most_framebuffers = 256, most_tile_copies = 4096, most_hud_parts = 4096, most_light_directions = 64;

}
