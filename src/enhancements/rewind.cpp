#include "enhancements/rewind.h"

#include "base/log.h"
#include "enhancements/memory_history.h"
#include "enhancements/race_memory.h"
#include "game/core/clock.h"
#include "game/core/devices/controllers.h"
#include "game/core/game_state.h"
#include "game/core/race_rules.h"
#include "game/core/timer.h"
#include "game/hooks.h"
#include "game/race/course/objects.h"
#include "game/race/feedback.h"
#include "game/sound/effects.h"
#include "game/vehicle/drivers/recording.h"
#include "game/vehicle/simulation.h"
#include "game/vehicle/slots.h"
#include "settings/settings.h"

namespace dravik {

using namespace game;

namespace {

// What a race has outside the memory that is watched for it.
struct Moment {
    s32 tick;
    s32 timer_elapsed, timer_remaining;  // in ticks, since retrace_count never goes back
    u16 resets;                          // of the car; they stand in the controller's record
    u32 stream_positions[most_entrants];

    static Moment now();
    void restore() const;
};

class Rewind {
public:
    std::function<bool()> is_held;
    bool tick_is_under_way = false;

    void begin_frame();
    void end_frame();

private:
    struct Hold {
        s32 tick;  // to which it has gone back; the records may lie further apart
        s8 had_sounds;
    };

    void record();
    void press();
    void go_back(s32 ticks);
    void let_go();
    void forget();

    std::optional<std::vector<MemoryRange>> watched;
    std::optional<MemoryHistory> history;
    std::deque<Moment> moments;  // one for each record
    std::optional<Hold> hold;
    bool race_is_over = false;  // the game takes back its own flag in every second frame
};

}

static Ptr<InputStream> stream_of(s32 car) { return race_mode == RaceMode::Ghost ? input_stream_of(car) : nullptr; }

Moment Moment::now()
{
    Moment moment{
        race_ticks, s32(retrace_count - timer_start), s32(timer_deadline - retrace_count), player_inputs[0].resets, {}};
    for (s32 car = 0; car < most_entrants; ++car)
        if (const Ptr<InputStream> stream = stream_of(car)) moment.stream_positions[car] = stream->position;
    return moment;
}

void Moment::restore() const
{
    timer_start = retrace_count - timer_elapsed;
    timer_deadline = retrace_count + timer_remaining;
    clock_timer_seconds = seconds_per_tick * f32(timer_elapsed);
    player_inputs[0].resets = resets;
    for (s32 car = 0; car < most_entrants; ++car)
        if (const Ptr<InputStream> stream = stream_of(car)) stream->position = stream_positions[car];
}

static void for_each_object(void (*work)(SceneObject& object))
{
    for (auto object = scene_objects->active.as<SceneObject>(); object; object = object->next) work(*object);
}

// Their handles lie in the race's memory: once that is put back, nobody could end them.
static void stop_race_loops()
{
    for (s32 car = 0; car < active_car_count; ++car)
        if (cars[car].wing_sound != no_sound) stop_sound(cars[car].wing_sound);
    for_each_object([](SceneObject& object) {
        if (object.sound != no_sound) stop_sound(object.sound);
    });
}

void Rewind::record()
{
    if (history && race_ticks == moments.back().tick) return;
    if (history) history->record();
    else history.emplace(*watched, most_rewind_bytes);
    moments.push_back(Moment::now());

    while (moments.size() > history->records()) moments.pop_front();
    while (race_ticks - moments.front().tick > longest_rewind) {
        history->drop_oldest();
        moments.pop_front();
    }
}

void Rewind::press()
{
    hold = {moments.back().tick, race_sounds_enabled};
    race_sounds_enabled = 0;
    game_clock_pause();  // or the time could run out between two frames
    pause_race_feedback();
    for (const MemoryRange range : live_memory()) history->spare(range);
}

// This also undoes what the game's logic has done in this frame.
void Rewind::go_back(s32 ticks)
{
    stop_race_loops();
    hold->tick -= ticks;
    while (history->records() > 1 && moments.back().tick > hold->tick) {
        history->drop_newest();
        moments.pop_back();
    }
    history->restore();
    moments.back().restore();
}

void Rewind::let_go()
{
    base::log("[rewind] the race goes on from tick %d", s32(race_ticks));
    race_sounds_enabled = hold->had_sounds;
    hold.reset();
    for_each_object([](SceneObject& object) {
        object.sound = no_sound;
        object.sound_state = ObjectSound::Release;  // after which its loop starts
    });
    if (open_menu_number != 0) return;  // closing it sets the race going
    game_clock_resume();
    if (state_flags == state_race_runs) resume_race_feedback();
}

void Rewind::forget()
{
    watched.reset();
    history.reset();
    moments.clear();
}

void Rewind::begin_frame()
{
    if (state_flags != state_race_runs) race_is_over = false;
    const bool applies = rewind_enabled && state_flags == state_race_runs;
    if (hold && (!applies || open_menu_number != 0)) let_go();
    if (!applies) forget();
}

void Rewind::end_frame()
{
    if (hold) {
        const bool goes_on = is_held();
        go_back(goes_on ? s32(clock_frame_ticks) : 0);
        if (!goes_on) let_go();
        return;
    }
    if (state_flags != state_race_runs) return;
    race_is_over |= race_finished != 0;
    if (race_is_over) return forget();
    if (!rewind_enabled || view_count != 1) return;
    if (!watched) watched = race_memory();  // which takes locks, so a tick may begin meanwhile
    if (tick_is_under_way) return;
    record();
    if (is_held()) press();
}

void offer_rewind(std::function<bool()> is_held)
{
    static Rewind& rewind = *new Rewind;  // never destroyed: the game's threads may run until the process is gone
    rewind = {};
    rewind.is_held = std::move(is_held);
    pause_rewind_hook = [](bool paused) { rewind.tick_is_under_way = paused; };
    reset_rewind_hook = [] { rewind.begin_frame(); };
    rewind_frame_hook = [] { rewind.end_frame(); };
}

}
