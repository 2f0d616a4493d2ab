/*
 * Checks that drawLast moves the draw calls textured from one picture behind the others and keeps
 * the order within both groups. The workload is filled by hand, without a list: calls refer to
 * loads and tiles by index, so these must be added in the order of the drawing.
 */
#include "renderer/record/order/last_draws.h"

#include <gtest/gtest.h>

namespace Vantor {

TEST(LastDraws, AreThoseOfOnePicture)
{
    constexpr u32 picture = 0x1000, other = 0x2000;
    Workload workload;
    workload.reset(0);
    workload.addFramebufferPair({}, 0);
    workload.pair().addProjection(0, Projection::Perspective);
    const auto load = [&](u32 address, u16 place, LoadOperation::Type type = LoadOperation::Block) {
        workload.loadOperations.push_back(
            {type, {.siz = Bits16, .tmem = place, .lrs = 63}, {.address = address, .siz = Bits16}});
    };
    const auto draw = [&](char name, u32 tiles, u16 place) {
        DrawCall call;
        call.callIndex = u32(name);
        // Only the loads before this index have happened for the call: 3 for a to d, and 4 for e,
        // whose place 0 then holds the other picture.
        call.firstLoad = u32(workload.loadOperations.size());
        call.firstTile = u32(workload.drawCallTiles.size());
        call.tileCount = tiles;
        workload.drawCallTiles.emplace_back().descriptor.tmem = place;
        workload.pair().addDrawCall(call);
    };
    load(picture, 0);
    load(other, 64);
    // Goes to place 0 too, yet a palette does not count as the texture there.
    load(other, 0, LoadOperation::Palette);
    draw('a', 1, 0);
    draw('b', 0, 0);   // without a texture
    draw('c', 1, 64);  // with another one
    draw('d', 1, 0);   // as it was loaded before
    load(other, 0);
    draw('e', 1, 0);

    drawLast(workload, picture);
    std::string order;
    for (const DrawCall& call : workload.pair().projections[0].drawCalls) order += char(call.callIndex);
    EXPECT_EQ(order, "bcead");
}

}
