/*
 * Keeps two copies of the picture's state under one mutex. The game's calls change only the next
 * copy, and the video thread takes it over whole at each retrace, turning it into registers on the
 * way. A retrace sends the registers that the retrace before it prepared, and only then takes the
 * new state. While a game runs, it afterwards posts the game's message and moves the sound on.
 * Without a game, the thread itself writes a blank picture into the next copy.
 */
#include "base/threads.h"
#include "os/device_threads.h"
#include "os/library.h"

namespace miravon {

using Clock = std::chrono::steady_clock;
using Seconds = std::chrono::duration<f64>;
using namespace std::chrono_literals;

namespace {

struct VideoState {
    std::optional<OSViMode> mode;
    u32 control = 0;
    Ptr<void> framebuffer;
    bool black = false;
    s32 right = 0, down = 0;
    Ptr<MessageQueue> queue;
    Message message;
    u32 retraces_per_message = 1;
};

// The bits of the control register that osViSetSpecialFeatures changes.
enum Control : u32 { GammaDither = 0x4, Gamma = 0x8, Divot = 0x10, AntiAliasing = 0x300, DitherFilter = 0x10000 };

}

// The game writes the next state, and each retrace makes it the current one.
static std::mutex state_mutex;
// A retrace copies next and doesn't clear it, so whatever the game leaves unset keeps its last
// value.
static VideoState current, next;

static constexpr OSViMode::Field blank_field{640, 0x400, 0x2501FF, 0xE0204, 2};
static constexpr OSViMode blank_mode{
    2, 0x311E, 320, 0x3E52239, 525, 0xC15, 0xC150C15, 0x6C02EC, 0x200, 0, {blank_field, blank_field}};
static constexpr Ptr<void> blank_framebuffers[] = {Ptr<void>(0x80700000), Ptr<void>(0x80725800)};

// The state must have a mode, which show_next_picture checks first. Only the first of the mode's
// two fields is used. The control word comes from the state, not from the mode, because
// osViSetSpecialFeatures may have changed it since. Black is made by a horizontal start of 0, and
// the framebuffer's address stays as it is.
static VideoRegisters registers_of(const VideoState& state)
{
    const OSViMode& mode = *state.mode;
    const OSViMode::Field& field = mode.fields[0];
    return {
        .status = state.control,
        .origin = virtual_to_physical(state.framebuffer.address) + field.origin,
        .width = mode.width,
        .interrupt_line = field.vertical_interrupt,
        .current_line = 0,
        .burst = mode.burst,
        .vertical_sync = mode.vertical_sync,
        .horizontal_sync = mode.horizontal_sync,
        .leap = mode.leap,
        .horizontal_start = state.black ? 0 : mode.horizontal_start,
        .vertical_start = field.vertical_start,
        .vertical_burst = field.vertical_burst,
        .x_scale = mode.x_scale,
        .y_scale = field.y_scale,
        .right = state.right,
        .down = state.down,
    };
}

VideoThread::VideoThread(Host& host, GraphicsThread& graphics) : host(host), graphics(graphics)
{
    // The state outlives a VideoThread, so it is emptied here, before the new thread can read what
    // an earlier one left.
    current = next = {};
    thread = std::thread([this] { run(); });
}

void VideoThread::stop()
{
    // Closing wakes run from its wait and makes it return. The join lasts until a retrace under
    // way is done, and a second call finds nothing to join.
    rates.close_and_clear();
    if (thread.joinable()) thread.join();
}

f64 RetraceClock::advance(TimePoint now)
{
    // The count becomes the number of the first retrace after now. At 60 a second, 0.04 seconds
    // after the start give 2.4, so 3; had it been 1, the result is 2/60 of a second. Retraces
    // missed by a late wake-up are thus not made up for, but their time is still returned.
    const u64 count_before = std::exchange(count, u64(Seconds(now - start).count() * rate) + 1);
    return f64(count - count_before) / rate;
}

void VideoThread::run()
{
    base::name_thread("VI Thread");
    std::optional<RetraceClock> clock(std::in_place, Clock::now(), 60);
    for (;;) {
        // A new rate starts the clock afresh, and a retrace follows at once. When the wait ends
        // without a rate, either the next retrace is due or the mailbox was closed.
        if (const auto new_rate = rates.pop_until(clock->next())) clock.emplace(Clock::now(), *new_rate);
        else if (rates.is_closed()) return;
        retrace(clock->advance(Clock::now()));
    }
}

void VideoThread::retrace(f64 seconds)
{
    if (!game_is_running) show_blank_picture();
    graphics.push(registers);
    // Must come after the push, which thereby sends the state taken one retrace earlier, and
    // before the message, which is posted from the state taken here.
    show_next_picture();
    if (game_is_running) {
        post_retrace_message();
        sound.advance(host, seconds);
    }
    host.vi_callback();
}

void VideoThread::show_blank_picture()
{
    const Ptr<void> framebuffer = blank_framebuffers[second_blank];
    second_blank = !second_blank;
    {
        const std::lock_guard lock(state_mutex);
        next.mode = blank_mode;
        next.control = blank_mode.control;
        next.framebuffer = framebuffer;
    }
    // The registers that name this framebuffer go out only at the next retrace, after the order to
    // fill it. The two framebuffers take turns, so the one being filled is not the one that the
    // registers pushed right after this name.
    graphics.push(GraphicsThread::BlankPicture{framebuffer});
}

void VideoThread::show_next_picture()
{
    const std::lock_guard lock(state_mutex);
    // Until a mode is set, nothing is taken over, not even a queue from osViSetEvent.
    if (!next.mode) return;
    registers = registers_of(next);
    current = next;
}

void VideoThread::post_retrace_message()
{
    const std::lock_guard lock(state_mutex);
    if (--retraces_to_message != 0) return;
    enqueue_external_message({.queue = current.queue, .message = current.message});
    // Reloaded only when it runs out, so a new number of retraces counts from the message after
    // the one already being counted down to.
    retraces_to_message = current.retraces_per_message;
}

void move_picture(s32 right, s32 down)
{
    const std::lock_guard lock(state_mutex);
    next.right = right;
    next.down = down;
}

void set_vi_refresh_rate(u32 rate) { devices().video.set_rate(rate); }

GAME_ROUTINE(0x80006D40, void, osViSetMode)(Ptr<OSViMode> mode)
{
    const std::lock_guard lock(state_mutex);
    next.mode = *mode;
    // This drops what osViSetSpecialFeatures changed before, so features have to be set after the
    // mode.
    next.control = mode->control;
}

GAME_ROUTINE(0x80006DA0, void, osViBlack)(u8 black)
{
    const std::lock_guard lock(state_mutex);
    next.black = black != 0;
}

GAME_ROUTINE(0x80007D20, void, osViSetSpecialFeatures)(u32 features)
{
    const std::lock_guard lock(state_mutex);
    // Applied from top to bottom, so where a call asks for both on and off, off wins for the first
    // three pairs. The last row takes the anti-aliasing bits back from the mode, whose own control
    // word stays unchanged: 0x311E becomes 0x1301E with feature 0x40, and 0x311E again with 0x80.
    const struct {
        u32 feature, cleared, set;
    } changes[] = {{0x01, 0, Gamma},
                   {0x02, Gamma, 0},
                   {0x04, 0, GammaDither},
                   {0x08, GammaDither, 0},
                   {0x10, 0, Divot},
                   {0x20, Divot, 0},
                   {0x40, AntiAliasing, DitherFilter},
                   {0x80, DitherFilter, next.mode ? next.mode->control & AntiAliasing : 0}};
    for (const auto& change : changes)
        if (features & change.feature) next.control = (next.control & ~change.cleared) | change.set;
}

GAME_ROUTINE(0x80006ED0, void, osViSetEvent)(Ptr<MessageQueue> queue, Message message, u32 retraces)
{
    const std::lock_guard lock(state_mutex);
    next.queue = queue;
    next.message = message;
    next.retraces_per_message = retraces;
}

GAME_ROUTINE(0x80007590, void, osViSwapBuffer)(Ptr<void> framebuffer)
{
    const std::lock_guard lock(state_mutex);
    // Of several swaps between two retraces, only the last is taken.
    next.framebuffer = framebuffer;
}

GAME_ROUTINE(0x80007790, Ptr<void>, osViGetCurrentFramebuffer)()
{
    const std::lock_guard lock(state_mutex);
    // Differs from osViGetNextFramebuffer from a swap to a different framebuffer until the retrace
    // that takes it over.
    return current.framebuffer;
}

GAME_ROUTINE(0x800077D0, Ptr<void>, osViGetNextFramebuffer)()
{
    const std::lock_guard lock(state_mutex);
    return next.framebuffer;
}

}
