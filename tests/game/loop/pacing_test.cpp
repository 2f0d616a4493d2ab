// How many pictures the screen shows, and how long each is on its way.
#include "game/core/devices/scheduler.h"
#include "game/hooks.h"
#include "tests/game/played.h"

using namespace game;

namespace {

class PictureWay : public Played {
    std::vector<u32> beginnings;  // by picture, at which retrace its logic began
    std::atomic<s32> drawn;
    s32 shown;

protected:
    static inline bool lag_is_reduced;

    void SetUp() override
    {
        Played::SetUp();
        beginnings.clear();
        drawn = shown = 0;
        host.draw = [this](const OSTask&) { ++drawn; };
        lag_is_reduced = false;
        dravik::reduced_input_lag_hook = [] { return lag_is_reduced; };
    }

    void TearDown() override
    {
        dravik::reduced_input_lag_hook = [] { return false; };
        Played::TearDown();
    }

    // In retraces, if another picture has come to the screen.
    std::optional<s32> watch(s32 retraces_at_once = 1)
    {
        if (beginnings.empty()) beginnings.assign(drawn + gfx_tasks_in_flight + 1, pacing->retraces_at_frame_start);
        const s32 next = drawn - (waiting_picture ? 1 : 0);
        pass_retraces_at_once(retraces_at_once);
        if (beginnings.back() != pacing->retraces_at_frame_start) beginnings.push_back(pacing->retraces_at_frame_start);
        if (std::exchange(shown, next) == next) return {};
        return s32(pacing->retraces - beginnings[next]);
    }

    struct Pictures {
        s32 count = 0, longest_way = 0;
    };
    Pictures watch_for(s32 retraces)
    {
        Pictures pictures;
        for (s32 i = 0; i < retraces; ++i)
            if (const auto way = watch()) pictures = {pictures.count + 1, std::max(pictures.longest_way, *way)};
        return pictures;
    }
};

}

// At 30, a picture that is drawn at once may come to the screen a retrace sooner.
TEST_F(PictureWay, IsAsShortAsTheRateAllowsAlsoAfterAnotherOneAndAfterAPause)
{
    constexpr struct {
        u32 rate;
        bool reduced;
        s32 pictures, most_retraces;
    } cases[] = {{30, false, 50, 2}, {60, false, 100, 2},  {30, false, 50, 2},  {60, true, 100, 1},
                 {30, true, 50, 2},  {120, false, 100, 2}, {120, true, 100, 1}, {30, false, 50, 2}};
    play([&] {
        watch_for(600);
        for (const auto& expected : cases) {
            set_frame_rate(expected.rate);
            lag_is_reduced = expected.reduced;
            for (const s32 retraces_at_once : {1, 5}) {
                watch(retraces_at_once);
                watch_for(10);
                const Pictures pictures = watch_for(100);
                EXPECT_EQ(pictures.count, expected.pictures) << expected.rate;
                EXPECT_LE(pictures.longest_way, expected.most_retraces) << expected.rate << ' ' << expected.reduced;
            }
        }
    });
}
