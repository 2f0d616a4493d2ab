// What a screen of 500 elements costs the processor, beside cairo drawing only its boxes and letters into memory.

#include "bench/report.h"
#include "bench/time.h"
#include "ui/elements/button.h"
#include "ui/elements/document.h"
#include "ui/elements/presenter.h"

#include <cairo.h>

using namespace zarnui;

constexpr int rows = 100, columns = 4;  // of five elements each

// Passes the number of the round to the work. Round 0 runs before the measurement and takes in
// whatever only the first frame has to do; the timed rounds start at 1.
template <class Work> static double measure(const Work& work)
{
    int round = 0;
    const auto next = [&] { work(round++); };
    next();
    return program_milliseconds(next, 200);
}

// The elements are created while the scope makes this context the current one. Each of the four
// columns gets 25 rows.
static void build(ContextId context)
{
    const ContextScope scope(context);
    Element* const page = context.get_root_element();
    page->set_display(Display::Flex);
    for (int column = 0; column < columns; ++column) {
        Element* const list = page->create_child();
        // All columns grow from a width of 0 at the same rate, so they come out equally wide.
        list->set_flex(1, 1, 0);
        list->set_overflow_y(Overflow::Auto);
        for (int i = 0; i < rows / columns; ++i) {
            Element* const row = list->create_child();
            row->set_display(Display::Flex);
            row->set_align_items(AlignItems::Center);
            row->set_padding(6);
            row->set_border_radius(border_radius_small);
            row->set_background_color(ThemeColor::Elevated);
            row->create_child<Label>("Option number " + std::to_string(i))->set_flex_grow(1);
            row->create_child<Button>("Change", ButtonStyle::Primary, Button::small);
        }
    }
}

static void draw_with_cairo(cairo_t* pen)
{
    for (int i = 0; i < rows; ++i) {
        const double x = i % columns * 480, y = i / columns * 42;
        cairo_set_source_rgba(pen, 1, 1, 1, 0.1);
        cairo_rectangle(pen, x, y, 480, 42);
        cairo_rectangle(pen, x + 370, y + 6, 100, 30);
        cairo_fill(pen);
        cairo_move_to(pen, x, y + 28);
        cairo_show_text(pen, "Option number 12 Change");
    }
}

int main()
{
    Presenter presenter("InterVariable.ttf");
    const ContextId context = create_context();
    build(context);
    const auto frame = [&](int width) { presenter.update({&context, 1}, {float(width), 1080}); };
    // The width alternates between 1920 and 1921, so no frame can reuse the layout of the one
    // before.
    const double anew = measure([&](int round) { frame(1920 + round % 2); });
    // The width stays the same here. If it differs from the last one above, the untimed first
    // round absorbs the change.
    const double idle = measure([&](int) { frame(1921); });
    destroy_all_contexts();

    cairo_t* const pen = cairo_create(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, 1920, 1080));
    cairo_set_font_size(pen, 20);
    const double peer = measure([&](int) { draw_with_cairo(pen); });
    report("interface, a frame without a change", idle, "ms", at_most(0.1));
    report("interface, styled, laid out and painted anew", anew, "ms", at_most(2));
    report("its boxes and letters by cairo", peer, "ms");
}
