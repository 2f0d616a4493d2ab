/*
 * Fills the opponents' places of a ghost race, steps through other ghosts for the player, and
 * empties places whose record is gone. Candidates from the open save files and the console's own
 * best ones are filtered by course, sorted by time and loaded one by one until the places are
 * full. check_ghosts has to run before the rest, because it points best_ghosts_here at the current
 * course and all_ghosts reads that.
 */
#include "game/frontend/car_setup/ghosts.h"

#include "game/core/data/heap.h"
#include "game/core/profiles.h"
#include "game/library/memory.h"
#include "game/saves/ghost_files.h"
#include "game/saves/ghosts.h"
#include "game/saves/paks/paks.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <span>
#include <vector>

namespace game::frontend::car_setup {

using Ghosts = std::vector<Ghost>;

constexpr Global<Ghost> best_ghosts_here{0x803BA010};  // of those driven since the console was switched on

static std::span<Ghost> places() { return {&car_ghosts[1], most_ghosts}; }
static f32 time_of(Ghost ghost) { return (*ghost)->race_time; }

static Ghosts on_paks()
{
    Ghosts ghosts;
    for (const Ghost ghost : Nodes<GhostRecord>(open_ghosts)) ghosts.push_back(ghost);
    return ghosts;
}

static Ghosts all_ghosts()
{
    Ghosts ghosts = on_paks();
    for (s32 i = 0; i < best_ghosts_of_course; ++i) ghosts.push_back(Ghost(best_ghosts_here) + i);
    return ghosts;
}

// A record with neither note nor stream is empty. A time that is not a number is refused too,
// since it would upset the sort and the search by time.
static bool is_of_this_course(Ghost ghost)
{
    const GhostRecord& record = **ghost;
    const bool exists = record.note || record.stream;
    return exists && record.track == selected_track && record.variant == track_variant && !std::isnan(record.race_time);
}

// Its file may come from anybody.
static bool can_be_shown(Ghost ghost) { return (*ghost)->stream && (*(*ghost)->stream)->car_type < car_types; }
static bool load(Ghost ghost) { return reload_save_file(ghost) && can_be_shown(ghost); }

void check_ghosts()
{
    // Without the expansion memory there is a single set of best ghosts, number 0. With it, track
    // 3 has set 3, and its variant has set circuits + 3.
    const s32 course = expansion_memory_flag ? selected_track + (track_variant ? circuits : 0) : 0;
    best_ghosts_here = Ghost(best_ghosts) + best_ghosts_of_course * course;
    const Ghosts known = all_ghosts();
    for (Ghost& ghost : places()) {
        const bool is_known = std::ranges::count(known, ghost) > 0;
        if (ghost && (!is_known || ((*ghost)->note && !get_pak_port_result(port_of((*ghost)->note))))) ghost = nullptr;
    }
}

// The first that can be loaded. Only those are read from their paks.
static Ghosts first_of(std::size_t count, const auto& candidates)
{
    Ghosts taken;
    for (const Ghost ghost : candidates)
        if (taken.size() < count && load(ghost)) taken.push_back(ghost);
    return taken;
}

static bool is_own(Ghost ghost)
{
    Profile& profile = **profile_of(player_inputs[0]);
    return game_strncmp(address_of((*ghost)->name), address_of(profile.name), longest_name) == 0 &&
           std::ranges::equal((*ghost)->identity, profile.identity);
}

// Those next to the player's best, of whom the faster come first. Who has none yet begins with the slowest.
static Ghosts equals_of_player(Ghosts by_time)
{
    // The list is sorted, so the first own ghost that loads is the fastest. It is erased before
    // slower is found, as erasing would spoil that iterator.
    const auto own = std::ranges::find_if(by_time, [](Ghost ghost) { return is_own(ghost) && load(ghost); });
    const Ghost best = own == by_time.end() ? nullptr : *own;
    std::erase(by_time, best);
    const auto slower = best ? std::ranges::lower_bound(by_time, time_of(best), {}, time_of) : by_time.end();
    // The faster ones are tried backwards from the best, nearest first, then put back in order.
    // With three places, times of 58, 60, 62 and 66, and an own best of 64, it takes 62 and 60,
    // and the places become 60, 62, 64. Where fewer are faster, slower ones fill the rest.
    Ghosts chosen = first_of(most_ghosts - bool(best), std::ranges::subrange(by_time.begin(), slower) | std::views::reverse);
    std::ranges::reverse(chosen);
    if (best) chosen.push_back(best);
    std::ranges::copy(first_of(most_ghosts - chosen.size(), std::span(slower, by_time.end())), std::back_inserter(chosen));
    return chosen;
}

GAME_ROUTINE(0x803A0498, void, pick_ghost_opponents)()
{
    std::ranges::fill(car_ghosts, nullptr);
    std::ranges::fill(last_cars, -1);
    if (race_mode != RaceMode::Ghost) return;
    Ghosts by_time = all_ghosts();
    std::erase_if(by_time, std::not_fn(is_of_this_course));
    std::ranges::stable_sort(by_time, {}, time_of);
    std::ranges::copy(ghosts_by_time ? first_of(most_ghosts, by_time) : equals_of_player(by_time), places().begin());
    if (expansion_memory_flag) return;
    for (Ghost& ghost : places().subspan(1))
        if (ghost) close_save_file(std::exchange(ghost, nullptr));
}

static bool can_be_chosen(Ghost ghost)
{
    // The cheap tests come first, so that no pak is read for a ghost of another course or one that
    // already has a place.
    if (!is_of_this_course(ghost) || std::ranges::count(places(), ghost)) return false;
    return (!(*ghost)->note || reload_save_file(ghost)) && (*ghost)->samples && can_be_shown(ghost);
}

GAME_ROUTINE(0x8039E200, Ghost, step_ghost_choice)(Ghost ghost, s8 step)
{
    Ghosts ghosts = all_ghosts();
    if (step <= 0) std::ranges::reverse(ghosts);
    const auto now = std::ranges::find(ghosts, ghost);
    // A ghost that is not in the list, such as null, starts the search at the first one, or at the
    // last when stepping back, as the list is reversed by then.
    const auto next = std::find_if(now == ghosts.end() ? ghosts.begin() : now + 1, ghosts.end(), can_be_chosen);
    return next == ghosts.end() ? nullptr : *next;
}

// The race loads those that it needs, up to the first empty place.
void close_ghosts()
{
    for (const Ghost ghost : on_paks()) close_save_file(ghost);
    // The filled places move up, so {A, null, B} becomes {A, B, null}.
    std::ranges::fill(std::ranges::remove(places(), Ghost()), nullptr);
}

}
