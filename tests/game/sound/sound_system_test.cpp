#include "game/library/lists.h"
#include "game/sound/system.h"
#include "tests/game/loaded_game.h"

#include <list>
#include <random>

using namespace game;

// Variables that their file keeps to itself.
const Global<s32> voice_count{0x80110264}, handle_bits{0x801460F8}, handle_mask{0x80146104};
const Global<List> free_voices{0x80143FF8}, free_listeners{0x80146170}, free_positions{0x801461B0};

namespace models {

using namespace game;
constexpr Section section = Section::Added;
extern Routine<void(u32)> restart_sounds;
GAME_ROUTINE(0x80900E00, void, restart_sounds)(u32)
{
    const struct {
        u8 voices, slots;
        s32 listeners, positions;
        u32 created;
        s32 bits;
        u32 free_listeners, free_positions;
    } starts[] = {
        {16, 16, 5, 64, 80, 7, 5, 64},
        {16, 16, 1, 1, 80, 7, 5, 64},  // the same size goes on as it is
        {8, 0, 0, 0, 16, 4, 0, 0},
        {64, 0, 0, 1, 65, 7, 0, 0},
    };
    const u32 memory = game_heap_largest_free(nullptr);
    for (const auto& start : starts) {
        start_sound_system(32, start.voices, start.slots, start.listeners, start.positions, 1.0f, 200.0f, 0);
        EXPECT_TRUE(u32(voice_count) == start.created && free_voices->count == start.created);
        EXPECT_TRUE(handle_bits == start.bits && handle_mask == (1 << start.bits) - 1);
        EXPECT_TRUE(free_listeners->count == start.free_listeners && free_positions->count == start.free_positions);
    }
    stop_sound_system();
    EXPECT_EQ(game_heap_largest_free(nullptr), memory);
    finish();
}

}

TEST_F(LoadedGame, SoundSystemTakesAnySize) { run(create_thread(models::restart_sounds, 5)); }

TEST_F(LoadedGame, SoundOrdersWaitForTheThread)
{
    const struct {
        f32 volume, seconds, sent_volume, sent_seconds;
    } fades[] = {{0.5f, 2, 0.5f, 2}, {1.7f, -1, 1, 0}, {-0.5f, 0, 0, 0}, {NAN, 0, 0, 0}};
    for (const auto& fade : fades) {
        sound_post_volume_fade(fade.volume, fade.seconds, 1, 0);
        const auto command = try_receive(sound_thread_queue).value().as<SoundCommand>();
        EXPECT_TRUE(command->type == -1 && command->order == SoundOrder::FadeVolume && command->in_use);
        EXPECT_EQ(std::bit_cast<f32>(u32(command->values[0])), fade.sent_volume);
        EXPECT_EQ(std::bit_cast<f32>(u32(command->values[1])), fade.sent_seconds);
        EXPECT_EQ(command->values[2], 0x01000000u);
    }
    for (int i = 0; i < 200; ++i) sound_post_stop_all();  // more than there is room for
    int waiting = 0;
    while (try_receive(sound_thread_queue)) ++waiting;
    EXPECT_EQ(waiting, 128 - 4);
}

TEST_F(Game, ListsKeepTheirOrder)
{
    std::minstd_rand random;
    for (const bool indirect : {false, true})
        for (const bool doubly_linked : {false, true}) {
            List& list = *Ptr<List>(free_memory);
            clear_list(list, indirect);
            list.doubly_linked = doubly_linked;
            std::list<u32> model;
            for (int step = 0; step < 2000; ++step) {
                const u32 node = free_memory + 0x100 + u32(random()) % 30 * 16;
                *Ptr<u32>(node) = indirect ? node + 4 : u32(*Ptr<u32>(node));
                const auto found = std::ranges::find(model, node);
                if (found != model.end()) {
                    list_remove(list, Ptr<void>(node));
                    model.erase(found);
                } else {
                    const auto before = std::next(model.begin(), s64(random() % (model.size() + 1)));
                    list_insert(list, Ptr<void>(node), Ptr<void>(before == model.end() ? 0 : *before));
                    model.insert(before, node);
                }
                std::list<u32> nodes;
                for (Ptr<void> next = list.first; next; next = indirect ? **next.as<Ptr<Ptr<void>>>() : *next.as<Ptr<void>>())
                    nodes.push_back(next.address);
                ASSERT_EQ(nodes, model);
                ASSERT_TRUE(list.count == model.size() && list.last.address == (model.empty() ? 0 : model.back()));
            }
        }
}
