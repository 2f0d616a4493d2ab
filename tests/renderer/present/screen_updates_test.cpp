#include "renderer/present/screen_updates.h"

#include "tests/renderer/present/console_screen.h"
#include "tests/renderer/record/recorder.h"

namespace Vantor {

class Updates : public Recorder {
protected:
    static constexpr u32 first = picture, second = picture + 0x40000, elsewhere = picture + 0x80000;
    ScreenUpdates updates;

    bool update(const VI& vi) { return updates.update(vi, findInMemory(vi, state.framebuffers, state.rdram)); }

    // The address of the picture that will be on the screen; 0 for none.
    u32 findPicture(const List& commands)
    {
        const VI* const vi = updates.findPicture(record(commands), state.framebuffers);
        return vi ? vi->fbAddress() : 0;
    }
    static List draw(u32 address) { return {list::colorImage(address), list::fill_cycle, list::fillRect(0, 0, 319, 239)}; }
};

TEST_F(Updates, KnowWhatWillBeShown)
{
    EXPECT_EQ(findPicture(draw(first)), 0) << "nothing was on the screen yet";
    update(showOnScreen(first));
    update(showOnScreen(second));
    EXPECT_EQ(findPicture(draw(elsewhere) + draw(first)), first);
    EXPECT_EQ(findPicture(draw(second) + draw(first) + draw(elsewhere)), first) << "the last of both";
    EXPECT_EQ(findPicture(draw(elsewhere)), 0);
    EXPECT_EQ(findPicture({list::colorImage(first, Bits32), list::fill_cycle, list::fillRect(0, 0, 319, 239)}), 0)
        << "other pixels than the screen's";
    update({});
    EXPECT_EQ(findPicture(draw(first)), 0) << "the screen is black";
}

TEST_F(Updates, ShowWhatTheGpuHasNotDrawn)
{
    EXPECT_TRUE(update({})) << "black";
    EXPECT_FALSE(update({}));
    EXPECT_TRUE(update(showOnScreen(elsewhere))) << "the game's own code has drawn it";
    EXPECT_FALSE(update(showOnScreen(elsewhere)));
    writeByte(elsewhere + 640 * 100, 1);
    EXPECT_TRUE(update(showOnScreen(elsewhere)));
    record(draw(first));
    EXPECT_FALSE(update(showOnScreen(first))) << "it was shown when it was drawn";
    update({});
    EXPECT_TRUE(update(showOnScreen(first))) << "after black";
}

TEST_F(Updates, MeasureTheGame)
{
    for (u32 retrace = 0; retrace < 12; ++retrace) update(showOnScreen(retrace / 3 % 2 ? first : second));
    EXPECT_EQ(updates.gameFrameRate(), 20);
    update(showOnScreen(elsewhere));
    update(showOnScreen(first));
    EXPECT_EQ(updates.gameFrameRate(), 0) << "while it changes";
}

}
