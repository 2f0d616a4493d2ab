#include "game/core/clock.h"
#include "game/core/profiles.h"
#include "game/core/race_rules.h"
#include "game/race/entrants.h"
#include "game/saves/ghosts.h"
#include "game/vehicle/slots.h"
#include "tests/game/loaded_game.h"

using namespace game;

namespace {

// With the words through which its parts are reached.
struct StoredGhost {
    Ptr<GhostRecord> handle;
    GhostRecord record;
    Ptr<InputStream> stream_handle;
    InputStream stream;
    Ptr<u8> samples;
    u32 is_readable, is_open;
};

constexpr u32 ticks = 320;

StoredGhost& store_ghost(s32 entrant, s32 car_type)
{
    StoredGhost& ghost = Ptr<StoredGhost>(free_memory)[entrant];
    ghost.handle = address_of(ghost.record);
    ghost.stream_handle = address_of(ghost.stream);
    ghost.samples = heap_alloc(nullptr, 3 * ticks).as<u8>();
    ghost.record.stream = address_of(ghost.stream_handle);
    ghost.record.samples = address_of(ghost.samples);
    ghost.stream.direction = 1;
    ghost.stream.car_type = car_type;
    ghost.stream.tick_seconds = tick_lengths[0];
    ghost.stream.position = 7;
    ghost.stream.length = ticks;
    ghost.is_readable = true;
    car_ghosts[entrant] = address_of(ghost.handle);
    return ghost;
}

class Entrants : public LoadedGame {
    static StoredGhost& passed(zarn_context* registers, u8 place) { return *Ptr<StoredGhost>(u32(registers->r[place])); }

    const Instead load{load_save_file, [](u8*, zarn_context* registers) {
                           StoredGhost& ghost = passed(registers, reg::s1);
                           registers->r[reg::v0] = ghost.is_open = ghost.is_readable;
                       }};
    const Instead close{close_save_file, [](u8*, zarn_context* registers) { passed(registers, reg::a0).is_open = false; }};

protected:
    static void load_race()
    {
        race_mode = RaceMode::Ghost;
        car_count = player_count = 1;
        load_race_data();
    }
};

}

TEST_F(Entrants, AGhostComesWithItsCar)
{
    StoredGhost& ghost = store_ghost(1, 12);
    ghost.stream.setup.tyres = 2;
    ghost.stream.setup.colours[2] = 9;
    ghost.stream.setup.rear_wheel_size = 50;
    ghost.stream.setup.horn = car_horns[0][12] = -1;  // nobody can choose one, so each keeps the car's own
    std::ranges::fill(ghost.stream.name, 'G');
    store_ghost(3, 0);  // behind an empty place
    load_race();

    EXPECT_EQ(player_count, 2);
    EXPECT_EQ(car_count, 2);
    EXPECT_EQ(car_slots[1].type, 12);
    EXPECT_EQ(car_slots[1].colours[2], 9);
    EXPECT_EQ(car_tyres[2][12], 2);
    EXPECT_EQ(rear_wheel_sizes[2][12], 1.25f);
    EXPECT_EQ(cars[1].tick_seconds, 1.0f / 50);
    EXPECT_EQ(get(address_of((*player_inputs[1].save_profile)->name)), std::string(longest_name, 'G'));
    EXPECT_TRUE(is_ghost(1) && ghost.stream.samples == ghost.samples && ghost.stream.position == 0);

    const InputStream& recording = *input_stream_of(0);
    EXPECT_FALSE(is_ghost(0));
    EXPECT_EQ(recording.length, 310u * 60);
    EXPECT_GE(heap_block_size(recording.samples), 3 * recording.length);
}

TEST_F(Entrants, AGhostThatCannotBeDrivenLeavesItsPlaceToTheNext)
{
    for (const auto spoil : {
             +[](StoredGhost& ghost) { ghost.is_readable = false; },
             +[](StoredGhost& ghost) { ghost.stream.car_type = car_types; },
             +[](StoredGhost& ghost) { ghost.stream.transmission = 8; },
             +[](StoredGhost& ghost) { ghost.stream.setup.engine = 9; },
             +[](StoredGhost& ghost) { ghost.stream.setup.flight_class = -1; },
             +[](StoredGhost& ghost) { ghost.stream.setup.rims = 21; },
             +[](StoredGhost& ghost) { ghost.stream.setup.horn = -1; },
             +[](StoredGhost& ghost) { ghost.stream.tick_seconds = 0; },
             +[](StoredGhost& ghost) { ghost.stream.length = ticks + 1; },
         }) {
        StoredGhost& bad = store_ghost(1, 1);
        spoil(bad);
        store_ghost(2, 2);
        store_ghost(3, 3);
        load_race();
        EXPECT_FALSE(bad.is_open);
        ASSERT_EQ(player_count, 3);
        for (const s32 car : {1, 2}) {
            EXPECT_EQ(car_slots[car].type, car + 1);
            EXPECT_EQ(input_stream_of(car)->car_type, car + 1);
        }
        EXPECT_FALSE(car_ghosts[3]);
    }
}
