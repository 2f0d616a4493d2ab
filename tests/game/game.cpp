/*
 * Prepares a console for tests of the game's routines and replaces those that draw or choose fonts
 * with models that write to the string drawn. SetUp installs the models and creates the text lock;
 * a test may then remove single models with use to let the real routine work. The helpers at the
 * end lay texts and a plain font into free memory, where the routines expect their data.
 */
#include "tests/game/game.h"

#include "game/core/data/resources.h"
#include "game/text/element_table.h"
#include "game/text/elements.h"
#include "game/text/font.h"
#include "game/text/text_layer.h"
#include "game/text/text_style.h"
#include "game/vehicle/progress.h"

using namespace game;

namespace models {

using namespace game;
constexpr Section section = Section::Added;

// For example, "Hi" at 3 and -1 becomes "Hi@3,-1 ". The closing space separates it from the next
// entry, and expected strings must include it.
static void note(const std::string& text, s32 x, s32 y)
{
    drawn += text + '@' + std::to_string(x) + ',' + std::to_string(y) + ' ';
}

MODEL(0x8090000C, s32, car_is_in_play)(s32) { return 1; }
MODEL(0x80900010, void, register_2d_element)(HudElement&) { drawn += "<element>"; }
MODEL(0x80900014, s32, select_font_locked)(s32) { return 0; }
extern Routine<s32(s32 font)> model_select_font;
GAME_ROUTINE(0x80900034, s32, model_select_font, s2)(s32 font)
{
    drawn += "<font " + std::to_string(font) + '>';
    return 0;
}
MODEL(0x80900018, s32, set_font_fixed_width)(s32) { return 0; }
MODEL(0x8090001C, void, set_text_depth)(f32 depth) { text_depth = depth; }
MODEL(0x80900020, void, set_text_color)(s32 colour) { drawn += '<' + std::to_string(colour) + '>'; }
MODEL(0x80900024, void, set_text_rgba)(s32 red, s32, s32, s32) { drawn += "<red " + std::to_string(red) + '>'; }
// Leaves the format text aside and joins the first two values, so 2 and 3 give "2 of 3" whatever
// the text bank holds.
MODEL(0x80900028, void, draw_text_formatted)(s16 x, s16 y, Text, Ptr<u32> values)
{
    note(std::to_string(values[0]) + " of " + std::to_string(values[1]), x, y);
}
extern Routine<void(Text text, s32 bytes)> model_render_text_glyphs;
GAME_ROUTINE(0x8090002C, void, model_render_text_glyphs, s2, s0)(Text text, s32)
{
    const Codes codes(text);
    std::string letters;
    // The codes end at the first zero. Each is cut to one byte, which is enough for the plain
    // letters of the tests.
    for (s32 i = 0; codes[i]; ++i) letters += char(codes[i]);
    note(letters, text_x, text_y);
}
extern decltype(::game::reset_text_state) model_reset_text_state;
GAME_ROUTINE(0x80900030, void, model_reset_text_state, a0, a1, a2, a3, t0, t1, t2)
(u32& colour, f32& alpha, s16& x, s16& y, s8& font, s8& lines, s8& letters)
{
    colour = 0xE6E6E6FF, alpha = -1.0f, x = y = 0, font = lines = letters = -1;
}

}

// A function for each routine there may be; the routines take them in turn.
static RoutineBase* hooked[4096];
// A host function isn't told which routine it replaces, so every index gets a function of its own
// that looks up its routine in the table.
template <std::size_t i> static void go_on(u8*, zarn_context* cpu) { hooked[i]->run_body(*cpu); }

template <std::size_t... i> static void hook_all(std::index_sequence<i...>)
{
    static constexpr HostFunction* functions[] = {go_on<i>...};
    std::size_t count = 0;
    // The count rises for skipped routines too, so a routine, its place in hooked and its function
    // share one index.
    for (RoutineBase* routine = RoutineBase::first; routine; routine = routine->next, ++count) {
        ASSERT_LT(count, std::size(hooked));
        if (routine->origin == Origin::Cartridge || routine->instead) continue;  // a fixture may have its model there
        hooked[count] = routine;
        routine->instead = functions[count];
    }
}

void Game::SetUp()
{
    System::SetUp();
    // As between translated code and ours.
    if (std::getenv("DRAVIK_THROUGH_REGISTERS")) hook_all(std::make_index_sequence<std::size(hooked)>());

    using namespace models;
    const std::pair<const RoutineBase&, const RoutineBase&> all[] = {
        {car_is_in_play, model_car_is_in_play},
        {register_2d_element, model_register_2d_element},
        {select_font_locked, model_select_font_locked},
        {select_font, model_select_font},
        {set_font_fixed_width, model_set_font_fixed_width},
        {set_text_depth, model_set_text_depth},
        {set_text_color, model_set_text_color},
        {set_text_rgba, model_set_text_rgba},
        {draw_text_formatted, model_draw_text_formatted},
        {render_text_glyphs, model_render_text_glyphs},
        {reset_text_state, model_reset_text_state},
    };
    for (const auto& [routine, body] : all) model(routine, body);
    create_lock(text_lock, Ptr<Message>(free_memory - 4));
    // The string is shared by all tests, so whatever earlier ones drew has to go.
    drawn.clear();
}

void Game::TearDown()
{
    // Taking the models away restores the routines while the system beneath them still exists.
    models.clear();
    System::TearDown();
}

Text put(Text place, const std::string& bytes)
{
    // Runs one past the last byte to write the closing zero, so "AB" takes three bytes. Zeros
    // inside the string are copied as well.
    for (std::size_t i = 0; i <= bytes.size(); ++i) place[s64(i)] = bytes.c_str()[i];
    return place;
}

std::string pairs(const std::string& text)
{
    // "A" becomes FF 00 41 00. With the zero that put adds, the text ends in a two-byte zero.
    std::string result = "\xFF";
    for (const char letter : text) result += {'\0', letter};
    return result + '\0';
}

// The resource is movable, so the table points to a slot that points to the font. The glyphs
// follow directly behind the font's header.
void make_font()
{
    const Ptr<Ptr<Font>> slot{free_memory};
    *slot = Ptr<Font>(free_memory + 0x10);
    resource_table[0].data = slot;
    resource_table[0].storage = Storage::Movable;
    Font& made = **slot;
    made.height = 10, made.line_gap = 2, made.space_width = 6, made.letter_spacing = 1, made.glyphs = 94;
    // The 94 glyphs run from '!' to '~', codes 33 to 126. The table is built from them, so it
    // comes last.
    for (s32 i = 0; i < 94; ++i) {
        Glyph& glyph = (*slot + 1).as<Glyph>()[i];
        glyph.code = '!' + i;
        glyph.right = 4;
    }
    build_glyph_table(true);
}
