/*
 * Checks when a change of the video registers gives something new to show, and which picture of a
 * recorded display list will reach the screen. The fixture records lists, which leaves
 * framebuffers in the recorder's state, and update passes registers on as one retrace would.
 * ScreenUpdates remembers what it was given, so the expectations in a test depend on the calls
 * before them.
 */
#include "renderer/present/queues/screen_updates.h"

#include "tests/renderer/present/console_screen.h"
#include "tests/renderer/record/recorder.h"

namespace Vantor {

class Updates : public Recorder {
protected:
    // A picture of 320 by 240 at 16 bits takes 0x25800 bytes, so these do not overlap.
    static constexpr u32 first = picture, second = picture + 0x40000, elsewhere = picture + 0x80000;
    ScreenUpdates updates;

    PresentationMode mode = PresentationMode::PresentEarly;

    // Passes the pixels in memory only if no framebuffer was recorded at that address; an empty
    // span stands for a picture the GPU has drawn. The result is empty when there is nothing new
    // to show.
    std::optional<VI> update(const VI& vi)
    {
        const bool isDrawn = state.framebuffers.contains(vi.fbAddress());
        return updates.update(vi, isDrawn ? std::span<const u8>() : findInMemory(vi, state.rdram), mode);
    }

    // The address of the picture that will be on the screen; 0 for none.
    u32 findPicture(const List& commands)
    {
        const std::optional<VI> vi = updates.findPicture(record(commands), state.framebuffers);
        return vi ? vi->fbAddress() : 0;
    }
    static List draw(u32 address) { return {list::colorImage(address), list::fill_cycle, list::fillRect(0, 0, 319, 239)}; }
};

TEST_F(Updates, KnowWhatWillBeShown)
{
    EXPECT_EQ(findPicture(draw(first)), 0) << "nothing was on the screen yet";
    update(showOnScreen(first));
    update(showOnScreen(second));
    // elsewhere has not been on the screen yet, so drawing it announces nothing.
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
    // The first byte of row 100, at 640 bytes a row: one changed byte is enough.
    writeByte(elsewhere + 640 * 100, 1);
    EXPECT_TRUE(update(showOnScreen(elsewhere)));
    record(draw(first));
    EXPECT_FALSE(update(showOnScreen(first))) << "it was shown when it was drawn";
    update({});
    EXPECT_TRUE(update(showOnScreen(first))) << "after black";
}

TEST_F(Updates, ShowBlackForRegistersWithoutAPicture)
{
    for (u32 VI::* const field : {&VI::width, &VI::vVideo, &VI::yScale}) {
        update(showOnScreen(first));
        VI empty = showOnScreen(first);
        empty.*field = 0;
        EXPECT_TRUE(update(empty));
        EXPECT_EQ(findPicture(draw(first)), 0) << "and it stays black";
    }
}

TEST_F(Updates, WaitForTheRetraceUnlessTheyPresentEarly)
{
    record(draw(first) + draw(second));
    for (const auto& [tried, shown] :
         {std::pair{PresentationMode::Console, first}, {PresentationMode::SkipBuffering, second}}) {
        mode = tried;
        update(showOnScreen(first));
        update(showOnScreen(second));
        // Called for its effect: it tells updates that the second picture is drawn before the
        // registers change.
        findPicture(draw(second));
        EXPECT_EQ(update(showOnScreen(first)).value().fbAddress(), shown);
        EXPECT_FALSE(update(showOnScreen(first))) << "nothing has changed";
        findPicture(draw(first));
        EXPECT_TRUE(update(showOnScreen(first))) << "the game draws on the screen";
    }
}

TEST_F(Updates, KnowWhenTheGameStands)
{
    record(draw(first));
    for (const VI& vi : {VI{}, showOnScreen(first)}) {
        update(vi);
        u32 retraces = 0;
        // The limit only ends the loop if the game is never found to stand.
        for (; retraces < 1000 && !updates.isStanding(); ++retraces) update(vi);
        // About a quarter of a second at 60 retraces, for a black screen and a picture alike.
        EXPECT_NEAR(retraces, 15, 1);
    }
    EXPECT_EQ(findPicture(draw(first)), first);
    EXPECT_FALSE(updates.isStanding());
}

TEST_F(Updates, MeasureTheGame)
{
    // The picture changes at every third retrace, so 60 a second make 20 frames, and 144 below
    // make 48.
    for (u32 retrace = 0; retrace < 12; ++retrace) update(showOnScreen(retrace / 3 % 2 ? first : second));
    EXPECT_EQ(updates.gameFrameRate(), 20);
    updates.retraceRate = 144;
    EXPECT_EQ(updates.gameFrameRate(), 48);
    updates.retraceRate = console_retrace_rate;
    update(showOnScreen(elsewhere));
    update(showOnScreen(first));
    EXPECT_EQ(updates.gameFrameRate(), 0) << "while it changes";
    for (u32 retrace = 0; retrace < 10; ++retrace) {
        // Nothing is recorded at this address, so the pixels are compared; they change at every
        // second retrace, which makes 30.
        writeByte(first, u8(retrace / 2));
        update(showOnScreen(first));
    }
    EXPECT_EQ(updates.gameFrameRate(), 30) << "of one that draws with its own code";
}

}
