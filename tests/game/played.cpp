#include "tests/game/played.h"

#include "base/mailbox.h"
#include "game/core/data/heap.h"
#include "game/core/devices/controllers.h"
#include "game/core/devices/scheduler.h"
#include "game/core/race_rules.h"
#include "game/menus/bindings.h"
#include "game/saves/awards.h"
#include "game/scene/flat.h"
#include "game/scene/nodes.h"
#include "game/scene/quads.h"
#include "os/device_threads.h"
#include "tests/game/game.h"

#include <future>

using namespace game;
using namespace std::chrono_literals;

namespace played {

constexpr Section section = Section::Added;

constexpr Global<MessageQueue> retraces{free_memory};

static std::function<void()> script;
static std::function<void()> first_frame;
static std::optional<base::Mailbox<bool>> permits;  // for a retrace each
static std::atomic<s32> retraces_made;
static u32 frames_per_second;

// Sound follows the script's time as well: the machine's own host seems to have enough of it, and this one always wants more.
constexpr u32 enough_sound = 1 << 20;
static FakeHost listener;
static SoundClock sound;

extern Routine<void(u32)> run_script;
GAME_ROUTINE(0x808F0010, void, run_script)(u32) { script(); }

static void hold_retraces()
{
    enqueue_external_message({.queue = address_of(retraces)});
    ++retraces_made;
    retraces_made.notify_one();
    permits->pop();
}

}

using namespace played;

std::array<s64, 4> things_in_use()
{
    const auto is_node = [](const ObjectNode& node) { return node.model_handle != free_node; };
    const auto is_quad = [](const SpriteQuad& quad) { return quad.vertex_count != 0; };
    const auto is_element = [](const FlatElement& element) { return element.state != Free; };
    return {heap_free_total(nullptr), std::count_if(nodes.begin(), nodes.begin() + node_count, is_node),
            std::count_if(sprite_quads.begin(), sprite_quads.begin() + sprite_quad_count, is_quad),
            std::count_if(flat_elements.begin(), flat_elements.begin() + flat_element_count, is_element)};
}

// The threads take turns anyway, and waking one on another core costs more than its work. They inherit this one's core.
void Played::SetUp()
{
    ASSERT_EQ(sched_getaffinity(0, sizeof all_cores, &all_cores), 0);
    cpu_set_t this_core{};
    CPU_SET(std::size_t(sched_getcpu()), &this_core);
    sched_setaffinity(0, sizeof this_core, &this_core);
    Boot::SetUp();
    host.inputs[0].emplace();
}

void Played::TearDown()
{
    Boot::TearDown();
    sched_setaffinity(0, sizeof all_cores, &all_cores);
}

void Played::play(const std::function<void()>& work, u32 memory)
{
    std::promise<void> done;
    permits.emplace();
    sound = {};
    host.frames_remaining = enough_sound;
    frames_per_second = 30;
    script = [&] {
        create_queue(retraces, Ptr<Message>(free_memory + sizeof(MessageQueue)), 1);
        retraces_made = 0;
        host.after_retrace = hold_retraces;
        set_vi_refresh_rate(1'000'000);
        retraces_made.wait(0);
        receive(retraces);
        work();
        done.set_value();
    };
    first_frame = [&] { osStartThread(create_thread(run_script, 1)); };
    dravik::frame_rate_hook = [] { return frames_per_second; };
    dravik::reset_rewind_hook = [] {
        if (first_frame) std::exchange(first_frame, nullptr)();
    };
    boot(memory);
    EXPECT_EQ(done.get_future().wait_for(10min), std::future_status::ready);
    EXPECT_TRUE(stop_threads(1min));
    set_vi_refresh_rate(60);
    host.after_retrace = +[] {};
    permits->close_and_clear();
}

void Played::set_frame_rate(u32 rate) { frames_per_second = rate; }

void Played::pass_retrace() { pass_retraces_at_once(1); }

// The game's threads hear of them when this one waits, and come before it.
void Played::pass_retraces_at_once(s32 count)
{
    sound.advance(listener, count / f64(retraces_per_second()));
    const s32 wanted = retraces_made + count;
    for (s32 i = 0; i < count; ++i) permits->push(true);
    for (s32 made = retraces_made; made != wanted; made = retraces_made) retraces_made.wait(made);
    receive(retraces);
    while (scheduler->signal_task || scheduler->display_task) yield_self();
}

bool Played::pass_until(const std::function<bool()>& condition, f32 most_seconds)
{
    for (s32 left = s32(most_seconds * f32(retraces_per_second())); left > 0 && !condition(); --left) pass_retrace();
    return condition();
}

void Played::pass(f32 seconds)
{
    std::ignore = pass_until([] { return false; }, seconds);
}

bool Played::reach(u32 state, f32 most_seconds)
{
    return pass_until([=] { return state_flags == state; }, most_seconds);
}

void Played::press(u16 buttons, s32 port)
{
    host.inputs[port]->buttons |= buttons;
    pass(0.1f);
    host.inputs[port]->buttons &= ~buttons;
    pass(0.1f);
}

void Played::press_each(const std::vector<u16>& buttons, s32 port)
{
    for (const u16 button : buttons) press(button, port);
}

bool Played::walk_to(u32 state)
{
    constexpr s32 most_presses = 12;
    const auto has_arrived = [=] { return state_flags == state || (state == state_race_load && state_flags & race_stages); };
    if (state_flags & (state_start | state_boot_screen) || !state_flags) std::ignore = reach(state_start_screen, 10);
    for (s32 i = 0; i < most_presses * player_count && !has_arrived(); ++i) press(pad_start, i % player_count);
    return has_arrived();
}

std::string Played::words_on_screen()
{
    static std::map<std::pair<s16, s16>, std::string> texts;
    texts.clear();
    pass(0.3f);
    static const auto read = [](const zarn_context& call, Text text) {
        texts[{s16(call.r[reg::a0 + 1]), s16(call.r[reg::a0])}] = get(text);
    };
    {
        const Instead in_a_line(draw_text, [](u8*, zarn_context* call) { read(*call, Text(u32(call->r[reg::a0 + 2]))); });
        const Instead wrapped(draw_text_wrapped,
                              [](u8*, zarn_context* call) { read(*call, Ptr<Text>(u32(call->r[reg::sp]) + 0x18)[0]); });
        pass(0.1f);
    }
    std::string words = "|";
    for (const auto& [place, text] : texts) words += text + '|';
    return words;
}

void Played::leave_results()
{
    for (s32 i = 0; i < 5 * player_count && state_flags == state_results; ++i) press(pad_start, i % player_count);
    front_end_aborted = 1;
    EXPECT_TRUE(reach(state_start_screen, 1));
    front_end_aborted = 0;
}

void Played::connect(s32 players)
{
    for (s32 port = 0; port < players; ++port) {
        host.connected[port].connected_device = ConnectedDevice::Controller;
        host.inputs[port].emplace();
        player_inputs[port].port = port;
    }
    pass(1);  // the game looks for controllers twice a second
    player_count = players;
    for (s32 player = 0; player < players; ++player) profile_of(player_inputs[player]);
    update_award_tables();
}

bool Played::begin_race(s32 players)
{
    connect(players);
    save_race_profile(true);
    request_game_state(state_race_load);
    return reach(state_countdown, 2);
}
