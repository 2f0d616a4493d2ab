#include "game/core/data/model_file.h"
#include "game/scene/flat.h"
#include "tests/game/recorded_picture.h"

using namespace game;

namespace flat_models {

using namespace game;
constexpr Section section = Section::Added;
extern Routine<void(Ptr<void> element)> draw_itself;
GAME_ROUTINE(0x80900B00, void, draw_itself)(Ptr<void> element) { drawn += "<itself " + std::to_string(element.address) + '>'; }

}

namespace {

class Picture : public RecordedPicture {
protected:
    // Each rectangle in the screen's list: its place, its colour, and the texels at its corners.
    std::string drawn_rectangles()
    {
        std::string result;
        for (const Vantor::DrawCall& call : record()) result += describe(call);
        return result;
    }

private:
    std::string describe(const Vantor::DrawCall& call) const
    {
        if (call.otherMode.drawsWholePixels()) return "";
        const auto& colour = call.colors.primColor;
        char text[200];
        s32 length = std::snprintf(text, sizeof text, "%d,%d-%d,%d #%.0f.%.0f.%.0f.%.0f ", call.rect.ulx / 4, call.rect.uly / 4,
                                   call.rect.lrx / 4, call.rect.lry / 4, f64(colour[0]) * 255, f64(colour[1]) * 255,
                                   f64(colour[2]) * 255, f64(colour[3]) * 255);
        for (u32 i = 0; i < call.tileCount; ++i) {
            const Vantor::DrawCallTile& tile = workload.drawCallTiles[call.firstTile + i];
            if (tile.used)
                length += std::snprintf(text + length, sizeof text - u32(length), "%d,%d-%d,%d ", tile.minS, tile.minT,
                                        tile.maxS, tile.maxT);
        }
        return text;
    }
};

}

TEST_F(Picture, HasTheElementsInTheirPlaces)
{
    const Ptr<u32> red{free_memory + 0x1000};
    *red = 0xFF0000FF;
    const Ptr<TextureHeader> images{free_memory + 0x1010};
    const auto describe_image = [&](s32 i, s32 width, s32 height, s32 format, s32 pixel_size) {
        images[i].width = width, images[i].height = height;
        images[i].format = PixelFormat(format), images[i].pixel_size = PixelSize(pixel_size);
        images[i].image = images[i].palette = Ptr<void>(free_memory + 0x2000);
        return images + i;
    };
    const auto add = [](s32 x, s32 y, s32 width, s32 height) -> FlatElement& {
        FlatElement& element = flat_elements[flat_element_count];
        flat_element_count += 1;
        element.x = x, element.y = y, element.width = width, element.height = height;
        element.right = width - 1, element.bottom = height - 1;
        element.alpha = 255;
        return element;
    };

    add(10, 20, 30, 40).colour = red;
    add(-10, 100, 30, 40).alpha = 128;
    add(100, 100, 64, 50).image = describe_image(0, 64, 50, 0, 2);  // larger than the texture memory
    FlatElement& part = add(300, 10, 64, 50);
    part.image = images;
    part.left = 8, part.top = 4, part.right = 23, part.bottom = 11;
    part.flags = 0x0C;                                            // mirrored both ways
    add(0, 0, 128, 20).image = describe_image(1, 128, 20, 2, 0);  // with a palette
    add(5, 5, 5, 5).state = 1;                                    // hidden
    FlatElement& own = add(0, 0, 0, 0);
    own.flags = 0x80;
    own.image = Ptr<void>(flat_models::draw_itself.address);
    own.colour = Ptr<void>(5u);

    drawn.clear();
    draw_frame(0);
    EXPECT_EQ(drawn, "<itself 5>");
    EXPECT_EQ(drawn_rectangles(), "10,20-40,60 #255.0.0.255 "
                                  "0,100-20,140 #255.255.255.128 "
                                  "100,100-164,132 #255.255.255.255 0,0-64,32 "
                                  "100,132-164,150 #255.255.255.255 0,0-64,18 "
                                  "300,10-316,18 #255.255.255.255 7,-1-23,7 "
                                  "0,0-128,20 #255.255.255.255 0,0-128,20 ");
}
