#include "game/sound/library/data/transfers.h"

#include "game/sound/library/lock.h"

#include <deque>

namespace game::synth {

const Live<MessageQueue> list_done{0x800382B0};
const Live<Message> list_done_slot{0x800382C8};

constexpr u32 requests_in_a_list = 16;

namespace {

struct Transfers {
    Ptr<RomDmaRequest> list = {};
    u32 count = 0;

    std::deque<RomDmaRequest> requests = {};
    Ticket listed = 0, arrived = 0;
};

}

static Transfers transfers;  // outlives the library, since the threads that wait for a transfer go by its count

Ticket request_transfer(Ptr<void> destination, u32 cartridge_address, u32 size)
{
    transfers.requests.push_back({(size + transfer_unit - 1) / transfer_unit * transfer_unit, cartridge_address, destination});
    return last_ticket();
}

Ticket last_ticket() { return transfers.listed + transfers.requests.size(); }

bool has_arrived(Ticket ticket) { return ticket <= transfers.arrived; }

void start_transfers(Blocks& blocks, u32 most_added)
{
    const Ticket last = last_ticket();
    transfers = {.list = blocks.take<RomDmaRequest>(most_added + requests_in_a_list), .listed = last, .arrived = last};
    create_queue(list_done, address_of(list_done_slot), 1);
}

void finish_transfers()
{
    for (begin_transfer_list(); transfers.count; begin_transfer_list()) run_transfer_list();
}

void begin_transfer_list()
{
    transfers.count = 0;
    for (; !transfers.requests.empty() && transfers.count < requests_in_a_list; ++transfers.listed) {
        add_transfer(transfers.requests.front());
        transfers.requests.pop_front();
    }
}

void add_transfer(const RomDmaRequest& transfer) { transfers.list[transfers.count++] = transfer; }

void run_transfer_list()
{
    if (transfers.count == 0) return;
    services->start_transfers(transfers.list, transfers.count, address_of(list_done));
    receive(list_done);
    transfers.arrived = transfers.listed;
}

}

namespace game {

GAME_ROUTINE(0x80010714, void, audio_dma_request)(Ptr<void> destination, u32 cartridge_address, u32 size)
{
    synth::request_transfer(destination, cartridge_address, size);
}

GAME_ROUTINE(0x80010628, void, audio_dma_request_wait)(Ptr<void> destination, u32 cartridge_address, u32 size)
{
    const synth::Ticket ticket = synth::request_transfer(destination, cartridge_address, size);
    while (sound_library_running && !synth::has_arrived(ticket)) yield_hook();
}

}
