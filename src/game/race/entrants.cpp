#include "game/race/entrants.h"

#include "game/core/clock.h"
#include "game/core/data/heap.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/library/memory.h"
#include "game/saves/ghosts.h"
#include "game/saves/profiles/profile_block.h"
#include "game/saves/profiles/profile_choices.h"
#include "game/saves/profiles/profile_files.h"
#include "game/saves/records.h"
#include "game/vehicle/drivers/recording.h"
#include "game/vehicle/slots.h"

#include <algorithm>

namespace game {

// Each of these is reached through a word that holds its address, as what is loaded from a pak is.
constexpr Global<InputStream[most_entrants]> recordings{0x80142530};
constexpr Global<Ptr<InputStream>[most_entrants]> recording_handles { 0x80142500 };
constexpr Global<GhostRecord[most_entrants]> new_ghosts{0x80140B28};
constexpr Global<Ptr<GhostRecord>[most_entrants]> new_ghost_handles { 0x80140AF8 };
constexpr Global<Profile[most_entrants]> ghost_profiles{0x80140A18};  // only for their names
constexpr Global<Ptr<Profile>[most_entrants]> ghost_profile_handles { 0x801409F0 };
constexpr Global<u8> handles_are_set{0x80114734};

static void set_handles()
{
    for (s32 i = 0; i < most_entrants; ++i) {
        ghost_profile_handles[i] = address_of(ghost_profiles[i]);
        recording_handles[i] = address_of(recordings[i]);
    }
    handles_are_set = 1;
}

static void sign_recording(InputStream& stream, ProfileReference reference)
{
    const Profile& profile = **reference;
    const Ptr<u8> data = block_of(reference);
    stream.race_number = records_of(reference)->courses[selected_course()].ghost_races;
    std::ranges::copy(profile.name, stream.name);
    std::ranges::copy(profile.identity, stream.identity);
    game_memcpy(address_of(stream.setup), data + car_section(stream.car_type).data(), sizeof stream.setup);
}

static void start_recording(s32 player)
{
    new_ghost_handles[player] = address_of(new_ghosts[player]);
    car_ghosts[player] = address_of(new_ghost_handles[player]);
    new_ghosts[player].stream = address_of(recording_handles[player]);

    InputStream& stream = *recording_handles[player];
    stream.direction = -1;
    stream.track = selected_track;
    stream.variant = track_variant;
    stream.car_type = car_slots[player].type;
    stream.transmission = player_inputs[player].transmission;  // the profile may hold one that isn't earned
    if (const ProfileReference profile = profile_of(player_inputs[player]); block_of(profile)) sign_recording(stream, profile);
    stream.tick_seconds = seconds_per_tick;
    stream.position = 0;
    if (race_restart_flag) return;
    stream.length = recording_capacity(selected_track);
    stream.samples = heap_alloc(nullptr, bytes_per_tick * stream.length).as<u8>();
}

// Each of these is looked up in a table. Nobody can choose a horn, so the car's own is known whatever it is.
static bool has_known_car(const InputStream& stream)
{
    constexpr u8 transmissions = 8, tunings = 3, engines = 9, tyres = 5, chassis = 6, flight_classes = 3, rims = 21, horns = 10;
    const CarSetup& setup = stream.setup;
    if (stream.car_type >= car_types) return false;
    const bool has_known_horn = u8(setup.horn) < horns || setup.horn == car_horns[0][stream.car_type];
    return has_known_horn && u8(stream.transmission) < transmissions && u8(setup.tuning) < tunings &&
           u8(setup.engine) < engines && u8(setup.tyres) < tyres && u8(setup.chassis) < chassis &&
           u8(setup.flight_class) < flight_classes && u8(setup.rims) < rims;
}

// A ghost's file may come from anybody.
static bool can_be_driven(const GhostRecord& ghost)
{
    const InputStream& stream = **ghost.stream;
    const bool has_known_ticks = std::ranges::count(tick_lengths, stream.tick_seconds) > 0;
    return has_known_ticks && has_known_car(stream) && stream.length <= heap_block_size(*ghost.samples) / bytes_per_tick;
}

static bool load_ghost(Ptr<Ptr<GhostRecord>> ghost)
{
    if (!load_save_file(ghost, true, true)) return false;
    if (can_be_driven(**ghost)) return true;
    close_save_file(ghost);
    return false;
}

static void build_ghost_car(s32 entrant, const InputStream& stream)
{
    const CarSetup& setup = stream.setup;
    const s32 row = entrant + 1, type = stream.car_type;
    const auto size = [](s8 hundredths) { return f32(hundredths) / 100 + 0.75f; };
    car_tunings[row][type] = setup.tuning;
    car_engines[row][type] = setup.engine;
    car_tyres[row][type] = setup.tyres;
    car_chassis[row][type] = setup.chassis;
    car_flight_classes[row][type] = setup.flight_class;
    car_rims[row][type] = setup.rims;
    car_horns[row][type] = setup.horn;
    front_wheel_sizes[row][type] = size(setup.front_wheel_size);
    rear_wheel_sizes[row][type] = size(setup.rear_wheel_size);

    CarSlot& slot = car_slots[entrant];
    slot.track = stream.track;
    slot.type = type;
    std::ranges::copy(setup.colours, slot.colours);
    slot.grid_place = entrant;
    slot.flags = slot_taken;
    slot.control = Control::Player;
    cars[entrant].driver = Driver::Player;
    cars[entrant].tick_seconds = stream.tick_seconds;
}

// It counts as a player from here on.
static void admit_ghost(s32 entrant)
{
    const GhostRecord& ghost = **car_ghosts[entrant];
    InputStream& stream = **ghost.stream;
    stream.samples = *ghost.samples;
    stream.position = 0;

    Profile& profile = ghost_profiles[entrant];
    game_memset(address_of(profile), 0, sizeof profile);
    copy_player_name(address_of(profile.name), address_of(stream.name));
    PlayerInputRecord& input = player_inputs[entrant];
    game_memset(address_of(input), 0, sizeof input);
    input.save_profile = address_of(ghost_profile_handles[entrant]);
    input.car = input.port = entrant;
    input.transmission = stream.transmission;
    build_ghost_car(entrant, stream);
    car_count = entrant + 1;
}

GAME_ROUTINE(0x800F6AB8, void, load_race_data)()
{
    if (race_mode != RaceMode::Ghost) return;
    if (!handles_are_set) set_handles();
    if (race_restart_flag) car_count = player_count = 1;
    for (s32 player = 0; player < player_count; ++player) start_recording(player);

    constexpr s32 entrants_in_small_memory = 2;
    const s32 most = expansion_memory_flag ? most_entrants : entrants_in_small_memory;
    s32 count = player_count;
    while (count < most && car_ghosts[count]) {
        if (load_ghost(car_ghosts[count])) admit_ghost(count++);
        else *std::shift_left(car_ghosts.begin() + count, car_ghosts.end(), 1) = nullptr;
    }
    player_count = player_car_count = count;
}

}
