/*
 * Lofts a wing between a rib at the root and one at the tip, and makes the fin that belongs on its
 * end. Both take the tip's place from tip_front(), so they still meet when the sweep is changed.
 */
#include "cartridge/cars/wings.h"

namespace cartridge {

constexpr Vec3 from_above{0, 1, 0.2f};
constexpr f32 root_chord = 3.2f, tip_chord = 1.5f;

// 0.6, -0.1 and -0.8 for the three classes, while the root's front stays at 1.6.
static f32 tip_front(s32 wing_class) { return 0.6f - 0.7f * f32(wing_class); }

Mesh wing(s32 wing_class)
{
    const auto rib = [](f32 x, f32 front, f32 chord) {
        const Colour metal = rgb(0xE8ECF0), edge = rgb(0x9098A8);
        const f32 thickest = front - 0.3f * chord, half = 0.07f * chord;
        // The front corner comes twice to close the rib. Both ribs need equally many corners in
        // the same order to be joined.
        return std::vector<Corner>{{{x, 0, front}, edge},
                                   {{x, half, thickest}, metal},
                                   {{x, 0, front - chord}, metal},
                                   {{x, -half, thickest}, metal},
                                   {{x, 0, front}, edge}};
    };
    return Mesh()
        .loft({rib(0, root_chord / 2, root_chord), rib(wing_span, tip_front(wing_class), tip_chord)})
        .bake_light(from_above, 0.6f);
}

Mesh wing_tip(s32 wing_class)
{
    constexpr Colour colours[wing_classes] = {rgb(0xE83828), rgb(0xF8B818), rgb(0x28A8F8)};
    // Reaches back from 0 by the tip's chord, so that once moved to the tip's front it covers the
    // whole tip.
    const Mesh fin = Mesh().box({0, -0.2f, -tip_chord}, {0.125f, 0.6f, 0}, colours[wing_class]);
    return Mesh()
        .add(fin, {wing_span, 0, tip_front(wing_class)}, {{1, 0, 0}, {0, 1, -0.7f}, {0, 0, 1}})
        .bake_light(from_above, 0.8f);
}

}
