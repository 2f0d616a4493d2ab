/*
 * Builds a small scene from coloured quads, photographs it in 40 by 40 pixels and compares single
 * pixels with the colours put in, so that a mistake in depth order, clipping or orientation shows
 * as a wrong colour.
 */
#include "cartridge/tracks/photograph.h"

#include <gtest/gtest.h>

using namespace cartridge;

// A wall with a post before it, on ground that reaches behind the camera.
TEST(Photograph, ShowsWhatIsNearestAndNothingFromBehind)
{
    const auto upright = [](f32 left, f32 right, f32 z, const Colour& colour) {
        return Mesh().quad({{left, 0, z}, colour}, {{right, 0, z}, colour}, {{right, 40, z}, colour}, {{left, 40, z}, colour});
    };
    const Colour red{1, 0, 0}, green{0, 1, 0}, blue{0, 0, 1}, white;
    Mesh ground;
    ground.quad({{-90, 0, -50}, white}, {{90, 0, -50}, white}, {{90, 0, 200}, white}, {{-90, 0, 200}, white});
    Scenery scenery;
    scenery.file.models = {{sky_name, {{upright(-900, 900, 900, blue).add(upright(-900, 900, 900, blue), {0, 900, 0})}}},
                           {"POST", {{upright(-2, 2, 50, red)}}},
                           {"WALL", {{upright(-40, 0, 100, green)}}},
                           {"GROUND", {{ground}}},
                           {"BEHIND", {{upright(-90, 90, -20, red)}}}};
    for (const char* name : {"POST", "WALL", "GROUND", "BEHIND"}) scenery.places.push_back({name});

    // The camera looks level along z from a height of 10. In column 20 the post at z 50 must hide
    // the edge of the wall at z 100. The ground starts at z -50, so it has to be cut at the camera
    // and still fill the bottom row.
    const Photograph picture(scenery, {{0, 10, 0}, {0, 10, 100}}, 40, 40);
    const auto shows = [&](s32 x, s32 y, const Colour& colour) { return picture.at(x, y).word() == colour.word(); };
    EXPECT_TRUE(shows(20, 18, red));
    EXPECT_TRUE(shows(15, 18, green));
    EXPECT_TRUE(shows(25, 19, blue));
    EXPECT_TRUE(shows(20, 39, white));
}
