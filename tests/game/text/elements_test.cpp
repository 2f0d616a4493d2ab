/*
 * Drives the pool of HUD elements through creating, updating and unlinking, and compares what is
 * left with a simple expectation. One test keeps a vector beside the pool and demands the same
 * addresses in the same order after each random step. The other builds a chain from descriptors,
 * reads its values back from the flat elements, and lets a callback cut the chain short. The
 * callback and that test share updates_left, which must be set before a group is started.
 */
#include "game/scene/flat.h"
#include "game/scene/upwards.h"
#include "game/text/element_table.h"
#include "game/text/elements.h"
#include "tests/game/loaded_game.h"

#include <algorithm>
#include <random>

using namespace game;

// Variables that their file keeps to itself.
const Global<Ptr<HudElement>[200]> element_pool{0x80149450};
const Global<s32> elements_in_use{0x80149788};

static s32 updates_left;

namespace models {

using namespace game;
constexpr Section section = Section::Added;
extern Routine<UpdateElement> stay_for_a_while;
// Only an element with detail 7 counts down, since && stops before the decrement for the others.
GAME_ROUTINE(0x80900F00, HudResult, stay_for_a_while)(HudElement& element)
{
    return element.detail == 7 && --updates_left < 0 ? HudResult::Remove : HudResult::Keep;
}

}

class Elements : public LoadedGame {
protected:
    void SetUp() override
    {
        LoadedGame::SetUp();
        use(register_2d_element);
        init_hud_element_pool();
    }

    static s64 places_in_use()
    {
        return std::count_if(&flat_elements[0], &flat_elements[0] + flat_element_count,
                             [](const FlatElement& element) { return element.state != Free; });
    }
};

TEST_F(Elements, ComeAndGoInAnyOrder)
{
    std::minstd_rand random;
    std::vector<u32> model;
    for (int step = 0; step < 5000; ++step) {
        // Chances of 60 and then 40 in 100 tend to fill all 200 places and later empty them, so
        // both ends are met. The generator keeps its default seed, so the steps are the same in
        // each run.
        if (random() % 100 < (step < 2500 ? 60 : 40)) {
            const auto element = create_hud_element(box_element, 1, 2);
            EXPECT_EQ(bool(element), model.size() < 200);
            if (element) model.push_back(element.address);
        } else if (!model.empty()) {
            const std::size_t removed = random() % model.size();
            unlink_hud_elements(Ptr<HudElement>(model[removed]));
            unlink_hud_elements(Ptr<HudElement>(removed + 1 == model.size() ? model[removed] : 0));  // nothing to do
            // The pool fills a gap with its last element, and the model does likewise: taking a
            // from a, b, c leaves c, b.
            model[removed] = model.back();
            model.pop_back();
        }
        ASSERT_EQ(elements_in_use, s32(model.size()));
        ASSERT_EQ(places_in_use(), s64(model.size()));
        for (std::size_t i = 0; i < model.size(); ++i) ASSERT_EQ(element_pool[s64(i)].address, model[i]);
    }
}

TEST_F(Elements, AreMadeInGroups)
{
    resource_load(54, false, false, Storage::Fixed, nullptr);
    const Ptr<ElementDescriptor> descriptors{free_memory};
    for (s32 i = 0; i < 4; ++i) {
        ElementDescriptor& descriptor = descriptors[i];
        descriptor.x = 10 * i;
        descriptor.width = descriptor.height = i - 1;
        // A right edge of -1 becomes the width less one: 320, taken from the image, gives 319, and
        // 2 gives 1.
        descriptor.top = descriptor.bottom = descriptor.left = descriptor.right = -1;
        descriptor.alpha = 100 + i;
        descriptor.detail = i == 2 ? 7 : 0;
        descriptor.callback = models::stay_for_a_while;
    }
    descriptors[0].image_name = put(first_text, "title");
    descriptors[1].image_name = put(second_text, "missing");

    // Starting the group already runs the callback once, so 2 becomes 1 there, 0 in the first run
    // below and -1 in the second, which removes.
    updates_left = 2;
    const ElementGroup group = start_hud_element_group(5, 6, descriptors, 4);
    std::string seen;
    for (Ptr<HudElement> element = group; element; element = element->next) {
        const FlatElement& drawn = flat_elements[element->place];
        for (const s32 value : {s32(drawn.x), s32(drawn.y), s32(drawn.width), s32(drawn.right), s32(drawn.alpha)})
            seen += std::to_string(value) + ' ';
    }
    EXPECT_EQ(seen, "5 6 320 319 100 15 6 0 -1 101 25 6 1 0 102 35 6 2 1 103 ");

    EXPECT_EQ(flat_elements[group->next->place].flags, DrawsItself) << "a missing image is no white box";

    // The third wants to go after its second update, and takes along what follows it.
    run_hud_element_callbacks();
    EXPECT_EQ(elements_in_use, 4);
    run_hud_element_callbacks();
    EXPECT_EQ(elements_in_use, 2);
    create_hud_element(box_element, 0, 0);  // somebody else's, where the third was
    // The chain now ends at its second element, so the newcomer in the reused place must survive:
    // 3 in use become 1.
    unlink_hud_elements(group);
    EXPECT_EQ(elements_in_use, 1);

    // At 0 the third element asks to go while the group is being started, which leaves two; the
    // newcomer from above makes 3.
    updates_left = 0;
    const ElementGroup short_group = start_hud_element_group(0, 0, descriptors, 4);
    EXPECT_TRUE(short_group->next && !short_group->next->next && elements_in_use == 3);
}
