// What the library reads from the cartridge. Each frame sends one list, and waits for it.
#pragma once

#include "game/sound/library/service_table.h"

namespace game {

// For other threads than the library's own. The size is rounded up to a multiple of this.
constexpr u32 transfer_unit = 16;
extern Routine<void(Ptr<void> destination, u32 cartridge_address, u32 size)> audio_dma_request, audio_dma_request_wait;

}

namespace game::synth {

using Ticket = u64;
Ticket request_transfer(Ptr<void> destination, u32 cartridge_address, u32 size);
Ticket last_ticket();
bool has_arrived(Ticket ticket);

void start_transfers(Blocks& blocks, u32 most_added);
void finish_transfers();

// In each frame.
void begin_transfer_list();
void add_transfer(const RomDmaRequest& transfer);
void run_transfer_list();

}
