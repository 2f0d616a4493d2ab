#include "game/text/text_layer.h"

#include "game/core/devices/screen.h"
#include "game/scene/flat.h"
#include "game/text/font.h"
#include "game/text/text.h"
#include "game/text/text_style.h"

#include <algorithm>

namespace game {

namespace {

enum class Command : u32 { SetFont, SetLineSpacing, SetLetterSpacing, SetPlace, SetAlpha, SetColour, Draw };

}

const Live<u8> layer_started{0x8011474C};
const Live<u8> layer_is_drawn{0x8011473C};
const Live<s32> layer_size{0x80149DD0};
const Live<u8[800]> layer{0x80149DD8};

// How the last text of the layer was written.
const Live<u32> last_colour{0x80153F60};
const Live<f32> last_alpha{0x80153F80};
const Live<s16> last_x{0x80153FD0};
const Live<s16> last_y{0x80154180};
const Live<s8> last_font{0x80154184};
const Live<s8> last_line_spacing{0x80154194};
const Live<s8> last_letter_spacing{0x8015419C};

static void write(u32 value, s32 bytes)
{
    while (bytes-- > 0) layer[layer_size++] = value >> 8 * bytes;
}

// The terminator counts, and so does the code behind the limit.
GAME_ROUTINE(0x800B66B0, s32, text_byte_size)(Text text, s16 limit)
{
    const Codes codes(text);
    return codes.bytes(codes.length(limit) + 1);
}

// A text that no longer fits is left out.
GAME_ROUTINE(0x800B6BEC, void, queue_text)(Text text, s16 limit)
{
    const s32 bytes = text_byte_size(text, limit);
    if (text_depth >= 0.0f) return render_text_glyphs(text, bytes);

    const Lock lock(text_lock);
    if (!layer_started) {
        layer_started = 1;
        layer_size = 0;
        reset_text_state(last_colour, last_alpha, last_x, last_y, last_font, last_line_spacing, last_letter_spacing);
    }

    const struct {
        bool needed;
        Command command;
        u32 value;
        s32 bytes;
    } changes[] = {
        {current_font != last_font, Command::SetFont, u32(current_font), 1},
        {line_spacing != last_line_spacing, Command::SetLineSpacing, u32(line_spacing), 1},
        {letter_spacing != last_letter_spacing, Command::SetLetterSpacing, u32(letter_spacing), 1},
        {text_x != last_x || text_y != last_y, Command::SetPlace, u32(text_x << 16 | u16(text_y)), 4},
        {text_alpha != last_alpha, Command::SetAlpha, std::bit_cast<u32>(f32(text_alpha)), 4},
        {text_colour != last_colour, Command::SetColour, text_colour, 4},
    };
    const s32 drawn = std::min(bytes, 255);  // they are counted in a byte
    s32 size = layer_size + 2 + drawn;
    for (const auto& change : changes)
        if (change.needed) size += 1 + change.bytes;
    if (size >= s32(layer.size())) return;

    for (const auto& change : changes) {
        if (!change.needed) continue;
        write(u32(change.command), 1);
        write(change.value, change.bytes);
    }
    write(u32(Command::Draw), 1);
    write(u32(drawn), 1);
    for (s32 i = 0; i < drawn; ++i) write(text[i], 1);

    last_font = current_font;
    last_line_spacing = line_spacing;
    last_letter_spacing = letter_spacing;
    last_x = text_x;
    last_y = text_y;
    last_alpha = text_alpha;
    last_colour = text_colour;
}

static void start_texts()
{
    reset_text_state(text_colour, text_alpha, text_x, text_y, current_font, line_spacing, letter_spacing);
    select_font(current_font);
}

namespace {

// Reads the layer as it was written.
class LayerReader {
    s32 position = 0;

public:
    bool has_more() const { return position < layer_size; }

    u32 read(s32 bytes)
    {
        u32 value = 0;
        while (bytes-- > 0) value = value << 8 | layer[position++];
        return value;
    }

    Text read_text(s32 bytes)
    {
        position += bytes;
        return address_of(layer) + (position - bytes);
    }
};

}

static void run_command(LayerReader& reader)
{
    switch (Command(reader.read(1))) {
    case Command::SetFont: select_font(s8(reader.read(1))); break;
    case Command::SetLineSpacing: set_line_spacing(u8(reader.read(1))); break;
    case Command::SetLetterSpacing: set_letter_spacing(u8(reader.read(1))); break;
    case Command::SetPlace: {
        const u32 place = reader.read(4);
        set_text_position(s16(place >> 16), s16(place));
        break;
    }
    case Command::SetAlpha: set_2d_alpha(std::bit_cast<f32>(reader.read(4))); break;
    case Command::SetColour: {
        const u32 colour = reader.read(4);
        set_text_rgba(colour >> 24, colour >> 16 & 0xFF, colour >> 8 & 0xFF, colour & 0xFF);
        break;
    }
    case Command::Draw: {
        const s32 bytes = s32(reader.read(1));
        render_text_glyphs(reader.read_text(bytes), bytes);
        break;
    }
    }
}

GAME_ROUTINE(0x800ED804, void, draw_text_layer)(bool drawn)
{
    if (!layer_started) return;
    const Lock lock(text_lock);
    layer_is_drawn = drawn;
    start_texts();
    drawing_flags &= tall_picture;
    for (LayerReader reader; reader.has_more();) run_command(reader);
}

GAME_ROUTINE(0x800EDCE8, void, reset_text_layer)()
{
    const Lock lock(text_lock);
    start_texts();
    drawing_flags = picture_height > 220 ? tall_picture : 0;
    layer_started = layer_is_drawn = 0;
}

GAME_ROUTINE(0x800ED66C, void, set_2d_alpha)(f32 alpha)
{
    text_alpha = alpha;
    if (alpha >= 0 && alpha < 255) {
        drawing_flags |= draws_with_alpha;
        draw2d_apply_alpha(truncate(alpha));
    } else {
        drawing_flags &= ~draws_with_alpha;
    }
}

GAME_ROUTINE(0x800ED7B4, void, set_line_spacing)(s16 spacing)
{
    if (spacing < 0) build_glyph_table(false);
    line_spacing = spacing < 0 ? s32(font->line_spacing) : spacing;
}

GAME_ROUTINE(0x800ED764, void, set_letter_spacing)(s16 spacing)
{
    if (spacing < 0) build_glyph_table(false);
    letter_spacing = spacing < 0 ? s32(font->letter_spacing) : spacing;
}

}
