/*
 * Paints boxes on the GPU, draws the expected picture with cairo and compares the two pixel by
 * pixel. A test adds boxes, traces and fills the same shapes with the pen, and then calls
 * compare(), which runs a frame, renders the draw lists into a texture and downloads it. The pen
 * keeps its picture through the whole test, so shapes have to be filled in the order in which the
 * boxes cover each other.
 */
#include "tests/gpu.h"
#include "tests/ui/layout/boxes.h"
#include "ui/layout/painting/render_interface.h"

#include <cairo-ft.h>

#include <numbers>

using namespace zarnui;

namespace {

constexpr int width = 200, height = 120;

// The same is drawn with boxes and with cairo, on black.
struct Painting : OnGpu {
    Boxes boxes;
    std::vector<const DrawList*> lists{&boxes.list};
    std::vector<uint32_t> expected = std::vector<uint32_t>(width * height, 0xFF000000);
    // Cairo writes straight into the vector, which therefore has to be declared before the surface
    // and must not be resized.
    cairo_surface_t* const surface = cairo_image_surface_create_for_data(reinterpret_cast<uint8_t*>(expected.data()),
                                                                         CAIRO_FORMAT_ARGB32, width, height, width * 4);
    cairo_t* const pen = cairo_create(surface);

    Painting() { boxes.stage.size = {width, height}; }
    ~Painting() override
    {
        cairo_destroy(pen);
        cairo_surface_destroy(surface);
    }

    // Only adds an outline to the path. Two of them, one inside the other, leave a ring when
    // fill() applies the even-odd rule, and that is how borders are drawn. A radius of 0 gives
    // sharp corners.
    void trace(double x, double y, double w, double h, double radius)
    {
        constexpr double quarter = std::numbers::pi / 2;
        cairo_new_sub_path(pen);
        cairo_arc(pen, x + w - radius, y + h - radius, radius, 0, quarter);
        cairo_arc(pen, x + radius, y + h - radius, radius, quarter, 2 * quarter);
        cairo_arc(pen, x + radius, y + radius, radius, 2 * quarter, 3 * quarter);
        cairo_arc(pen, x + w - radius, y + radius, radius, 3 * quarter, 4 * quarter);
    }

    void fill(double red, double green, double blue, double alpha = 1)
    {
        cairo_set_fill_rule(pen, CAIRO_FILL_RULE_EVEN_ODD);
        cairo_set_source_rgba(pen, red, green, blue, alpha);
        cairo_fill(pen);
    }

    std::vector<uint32_t> draw(RenderInterface& renderer)
    {
        boxes.frame();
        const auto target = device->createTexture({width, height, rhi::Format::B8G8R8A8_UNORM, rhi::RenderTarget});
        list->barrier(*target, rhi::TextureLayout::ColorWrite, rhi::Graphics);
        list->setFramebuffer({target.get()});
        // Black like the start of the expected picture, so that half transparent colours blend
        // with the same ground.
        list->clearColor({0, 0, 0, 1});
        renderer.draw(*list, {target.get()}, lists);
        return download<uint32_t>(*target);
    }

    void compare(RenderInterface& renderer, int most_error)
    {
        const std::vector<uint32_t> ours = draw(renderer);
        // Cairo may hold back drawing until the flush, and the vector is read directly below.
        cairo_surface_flush(surface);
        int worst = 0;
        double sum = 0;
        for (std::size_t i = 0; i < ours.size(); ++i)
            for (const int shift : {0, 8, 16, 24}) {
                const int error = std::abs(int(ours[i] >> shift & 255) - int(expected[i] >> shift & 255));
                worst = std::max(worst, error);
                sum += error;
            }
        // The worst error allows for edges that are smoothed differently; the mean catches a small
        // error spread over the whole picture. It is taken over the three colours, as alpha is
        // opaque on both sides.
        EXPECT_LE(worst, most_error);
        EXPECT_LT(sum / double(3 * ours.size()), 0.5);
    }

    void compare(int most_error)
    {
        RenderInterface renderer(*device);
        compare(renderer, most_error);
    }
};

}

TEST_F(Painting, SharpBoxesAreExact)
{
    // The width of 50.3 is rounded to 50 whole pixels, and 80 in hex is 128 of 255.
    boxes.add("width: 50.3px; height: 20px; background: #ffffff80");
    trace(0, 0, 50, 20, 0);
    fill(1, 1, 1, 128 / 255.);

    Node& frame = boxes.add(
        "width: 60px; height: 40px; border-width: 0 0 3px 2px; border-color: #00ff00; overflow: hidden; opacity: 0.5");
    boxes.add(frame, "width: 500px; height: 500px; background: #ff0000; opacity: 0.5");
    trace(0, 20, 60, 40, 0);
    // The border takes 2px on the left and 3px at the bottom, out of the 60 by 40, and leaves 58
    // by 37. The inner box is clipped to that, and its opacity multiplies with its parent's: 0.5 *
    // 0.5 = 0.25.
    trace(2, 20, 58, 37, 0);
    fill(0, 1, 0, 0.5);
    trace(2, 20, 58, 37, 0);
    fill(1, 0, 0, 0.25);
    compare(1);
}

TEST_F(Painting, ALaterScreenCoversAnEarlierOne)
{
    boxes.add("width: 50px; height: 20px; background: #ff0000");
    trace(0, 0, 50, 20, 0);
    fill(1, 0, 0);

    Boxes above;
    above.add("width: 20px; height: 50px; background: #0000ff");
    above.frame();
    // Lists are painted in their order, so the blue of the second covers the red.
    lists.push_back(&above.list);
    trace(0, 0, 20, 50, 0);
    fill(0, 0, 1);
    compare(0);
}

TEST_F(Painting, CurvedAndTurnedEdgesAreSmooth)
{
    boxes.add(
        "width: 90px; height: 50px; border-radius: 16px; background: #2040ff; border-width: 3px; border-color: #ffffffcc");
    trace(0, 0, 90, 50, 16);
    fill(0x20 / 255., 0x40 / 255., 1);
    trace(0, 0, 90, 50, 16);
    // The inner edge of the border is rounder by its width less: 16 - 3 = 13.
    trace(3, 3, 84, 44, 13);
    fill(1, 1, 1, 0.8);

    // A radius too large for the box is cut to half its side, 30, which makes a circle.
    boxes.add("width: 60px; height: 60px; border-radius: 999px; border-width: 1px; border-color: #ffffff");
    trace(0, 50, 60, 60, 30);
    trace(1, 51, 58, 58, 29);
    fill(1, 1, 1);

    boxes.add("position: absolute; left: 120px; top: 40px; width: 60px; height: 40px; background: #ffff00")
        .set(Property::Transform, Transform{{TransformStep::Rotate, {30, 0}}});
    // The box turns about its middle, (120 + 30, 40 + 20), so the pen moves there first and traces
    // the box around the origin.
    cairo_translate(pen, 150, 60);
    cairo_rotate(pen, std::numbers::pi / 6);
    trace(-30, -20, 60, 40, 0);
    fill(1, 1, 0);
    compare(64);
}

TEST_F(Painting, LettersAreAddedToAPageThatTheGpuAlreadyHas)
{
    RenderInterface renderer(*device);
    Node& label = boxes.add("font-size: 40px; line-height: 60px; padding: 10px; color: #ff8000");
    label.set_markup("other");
    // This brings the letters of "other" to the GPU. The g isn't among them and has to be added
    // afterwards, so the comparison must use the same renderer.
    draw(renderer);
    label.set_markup("g");

    FT_Library library;
    FT_Face face;
    FT_Init_FreeType(&library);
    ASSERT_EQ(FT_New_Face(library, get_asset_path("InterVariable.ttf").c_str(), 0, &face), 0);
    cairo_font_face_t* const font = cairo_ft_font_face_create_for_ft_face(face, FT_LOAD_NO_HINTING);
    cairo_set_font_face(pen, font);
    cairo_set_font_size(pen, 40);
    cairo_move_to(pen, 10, 55);
    cairo_text_path(pen, "g");
    cairo_set_source_rgb(pen, 1, 128 / 255., 0);
    cairo_fill(pen);
    cairo_font_face_destroy(font);
    compare(renderer, 64);
}

TEST_F(Painting, PicturesAreTintedAndComeBackOnAnotherDevice)
{
    // The tint multiplies each channel: yellow times magenta leaves red, and the alpha stays 128.
    // One pixel is stretched to 30 by 30.
    const uint8_t pixel[] = {255, 255, 0, 128};
    boxes.stage.images.queue_image_from_bytes_rgba32("?/pixel", pixel, 1, 1);
    boxes.add("width: 30px; image-color: #ff00ff", "img").set_source("?/pixel");
    trace(0, 0, 30, 30, 0);
    fill(1, 0, 0, 128 / 255.);

    boxes.add("height: 40px", "svg").set_source(std::filesystem::absolute("tests/ui/layout/half.svg").string());
    trace(40, 30, 40, 40, 0);
    fill(0, 0.4, 1, 0.5);
    compare(1);

    // The list goes before the device that it came from. The second comparison has a new renderer
    // on a new device, so the pictures have to be uploaded again from what the boxes still hold.
    list.reset();
    device = rhi::RenderDevice::create();
    SetUp();
    compare(1);
}

TEST_F(Painting, TheInspectorFramesWhatLiesUnderTheMouse)
{
    // The panel of the inspector covers the picture further down, so only the first ten rows are
    // compared. The frame is the magenta edge, one pixel wide, inside the box.
    constexpr int above_its_panel = 10;
    boxes.add("width: 50px; height: 8px; background: #0000ff");
    trace(0, 0, 50, 8, 0);
    fill(1, 0, 1);
    trace(1, 1, 48, 6, 0);
    fill(0, 0, 1);
    cairo_surface_flush(surface);

    boxes.stage.inspects_hovered = true;
    boxes.tree.input(boxes.stage, PointerMoved{{20, 4}});
    RenderInterface renderer(*device);
    const std::vector<uint32_t> ours = draw(renderer);
    EXPECT_TRUE(std::equal(ours.begin(), ours.begin() + width * above_its_panel, expected.begin()));
}
