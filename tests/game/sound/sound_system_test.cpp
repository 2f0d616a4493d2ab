#include "game/library/lists.h"
#include "game/sound/system.h"
#include "tests/game/loaded_game.h"

#include <list>
#include <random>

using namespace game;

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
