#include "tests/renderer/record/recorder.h"

namespace Vantor {

using Lists = Recorder;

TEST_F(Lists, DrawTriangles)
{
    const Workload& workload = record(scene() + List{list::triangle(0, 1, 2), list::triangle(1, 3, 2)});
    EXPECT_EQ(workload.faceIndices, (std::vector<u32>{0, 1, 2, 1, 3, 2}));
    EXPECT_EQ(onlyCall(workload).triangleCount, 2);
    const FramebufferPair& pair = workload.framebufferPairs[0];
    EXPECT_EQ(pair.colorImage.address, picture);
    EXPECT_EQ(pair.drawColorArea, (FixedRect{80 * 4, 60 * 4, 240 * 4, 180 * 4}));
}

}
