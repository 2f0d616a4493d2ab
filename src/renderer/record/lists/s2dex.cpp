/*
 * Turns the object textures and backgrounds of the sprite microcodes into loads and texture
 * rectangles. Its three handlers are called from the command tables; each reads a record from the
 * guest's memory. A background is first offered to WholePicture, which draws it in one go if a
 * replacement or a framebuffer has it. Otherwise it is cut into strips that fit into texture
 * memory, and each is loaded through tile 7 and drawn through tile 0 before the next overwrites
 * it. The image and the tiles must be set before WholePicture is made, since it copies them.
 * Strips are paid for from the cursor's budget, so a broken record cannot keep the loop busy for
 * ever.
 */
#include "renderer/record/lists/s2dex.h"

#include "renderer/record/hash.h"
#include "renderer/record/limits.h"
#include "renderer/record/machine.h"

namespace Vantor {

namespace {

// Laid directly over the guest's memory, so order and widths of the fields are fixed. Copies and
// scaled backgrounds share it, but read its last part differently.
struct BackgroundRecord {
    Small<s16> imageX;  // in 32nds of a texel
    Small<u16> imageWidth;
    Small<s16> frameX;  // like all others in quarter pixels
    Small<u16> frameWidth;
    Small<s16> imageY;
    Small<u16> imageHeight;
    Small<s16> frameY;
    Small<u16> frameHeight;
    u32 imageAddress;
    Small<u16> imageLoad;
    Small<u8> imageFormat, imageSize;
    Small<u16> imagePalette, imageFlip;
    Small<u16> scaleX, scaleY;  // in 1024ths; of a copy, the second is the height of a strip
    // In 32nds of a texel, like imageY. It tells where the grid of strips begins, so that a
    // scrolling image is cut at the same rows.
    s32 imageYOrigin;
};
static_assert(sizeof(BackgroundRecord) == 36);

constexpr u8 load_tile = 7, draw_tile = 0;

// Line and place count words of 8 bytes. Masks, shifts and corners keep their defaults, so callers
// that need others set them afterwards.
TileDescriptor makeTile(u8 fmt, u8 siz, u32 line, u32 tmem = 0, u8 palette = 0)
{
    TileDescriptor tile;
    tile.fmt = fmt;
    tile.siz = siz;
    tile.line = u16(line);
    tile.tmem = u16(tmem);
    tile.palette = palette;
    return tile;
}

// Draws a background without strips when the GPU has it whole: from a texture pack, or because it was drawn there.
class WholePicture {
    Machine& machine;
    Cursor& cursor;
    const BackgroundRecord& background;
    // Stays 0 until the bytes have been hashed, and is kept even when no replacement is found for
    // it.
    u64 picture = 0;
    LoadOperation load;

    bool isKnown()
    {
        // The source range makes sense only for a sound load, so this comes first.
        if (!load.isSound()) return false;
        const auto source = load.source();
        const auto bytes = machine.rdram.bytes(source.start, u32(source.end - source.start));
        // Hashing costs by the number of bytes. When the budget does not reach, the picture counts
        // as unknown and is drawn in strips.
        if (bytes.empty() || !cursor.spend(costOfHash(bytes.size()))) return false;
        // The same bytes look different in another format, size or palette, so these go into the
        // hash too, each in its own bits.
        const u64 kind = u64(background.imageSize) << 40 | u64(background.imageFormat) << 32 |
                         u32(background.imageLoad << 16 | background.imagePalette);
        picture = hash(std::array{hash(bytes), kind});
        return machine.sink.hasReplacement(picture);
    }

    bool comesFromFramebuffer()
    {
        if (!load.isSound() || !machine.settings.emulator.copyWithGpu) return false;
        const auto source = load.source();
        // The draws still open may go to the very memory that is read here, so they are closed
        // before a framebuffer is looked for.
        machine.calls.endPairBeforeReading(source);
        const Framebuffer* const drawn = machine.framebuffers.findMatchingTile(source.start, source.end);
        return drawn && machine.framebuffers.tileBounds(*drawn, load);
    }

public:
    // Of the image that is set, with nothing of what lies behind it.
    WholePicture(Machine& machine, Cursor& cursor, const BackgroundRecord& background)
        : machine(machine),
          cursor(cursor),
          background(background),
          load{LoadOperation::Tile, machine.calls.setup().tiles[load_tile], machine.calls.setup().textureImage}
    {
        // The tile was copied from the current state and still has the corners of an earlier load.
        // They are replaced by those of the whole image, in quarter texels: a width of 320 gives
        // 320 * 4 - 4 = 1276. The lower bound of 1 keeps a zero width from wrapping; the height is
        // at least 4 by the callers' checks.
        load.tile.uls = load.tile.ult = 0;
        load.tile.lrs = u16(std::max<u32>(load.image.width, 1) * 4 - 4);
        load.tile.lrt = u16(background.imageHeight - 4);
    }

    // Returns true when drawRects has drawn everything. After false nothing is drawn yet, and the
    // caller must do it in strips.
    bool draw(const auto& drawRects)
    {
        // No call range is begun in this case, though both callers end one afterwards.
        if (!machine.settings.enhancement.framebufferFastPath) return false;
        // A replacement goes first; the framebuffers are asked only without one.
        const bool whole = isKnown() || comesFromFramebuffer();
        // Begun before the decision, so the strips that the caller draws after a false also belong
        // to this picture.
        machine.calls.beginCallRange(picture);
        if (!whole) return false;
        machine.rdp.setTileTextureHash(draw_tile, picture);
        machine.rdp.setTileSize(draw_tile, 0, 0, u16(background.imageWidth - 4), load.tile.lrt);
        // This may be more than the 4 KB that texture memory holds, which is why it is kept for
        // pictures that the GPU has whole.
        machine.rdp.load(LoadOperation::Tile, load_tile, 0, 0, load.tile.lrs, load.tile.lrt);
        drawRects();
        // Later draws through the same tile must not get this picture.
        machine.rdp.setTileTextureHash(draw_tile, 0);
        return true;
    }
};

constexpr s16 one_texel = 1024, four_texels = 4096;  // steps for each pixel; copies are told four times as much

}

void loadObjectTexture(Machine& machine, Cursor& cursor)
{
    // The low six bits of the rasteriser's own load commands: 0xF0, 0xF3 and 0xF4.
    enum Type : u32 { Palette = 0x30, Block = 0x33, Tile = 0x34 };
    struct Record {
        u32 type, image;
        Small<u16> tmem, size, line, id;
        u32 flag, mask;
    };
    static_assert(sizeof(Record) == 24);

    auto& [status, record] = machine.objectTextures;
    // The field is the length less one: 23 stands for 24 bytes, or six words. 255 wraps to 0 and
    // copies nothing. Then, or when the address is not found, the record copied before is used
    // again.
    const u32 length = (cursor->p0(0, 8) + 1) & 0xFF;
    const auto* const source = machine.rsp.find<u32>(cursor->w1, length / 4);
    if (source) std::copy_n(source, length / 4, record.begin());

    const Record& texture = reinterpret_cast<const Record&>(record);
    // The id is a byte offset into words of status, so 8 means slot 2.
    const u32 slot = texture.id >> 2;
    // The masked status equal to the flag means that this texture is loaded already. With status
    // 0, a full mask and flag 5 it is loaded once; the next time the status is 5 and it returns
    // here.
    if (slot >= status.size() || (status[slot] & texture.mask) == texture.flag) return;
    status[slot] = (texture.flag & texture.mask) | (status[slot] & ~texture.mask);

    const u32 size = texture.size, line = texture.line;
    // Bits 16 to 23 of the type are a signed mask for the width, which puts a line length above
    // the nine bits of the place. With 0xFC and a size of 31, 32 & -4 = 32 and 32 << 7 is 8 << 9:
    // eight words for 32 texels of 16 bits. A zero byte adds nothing.
    const u32 tmem = texture.tmem | ((size + 1) & u32(s8(texture.type >> 16))) << 7;
    const u32 kind = (texture.type >> 8 & 0xFF) << 16 | tmem;
    machine.rdp.setTextureImage({machine.rsp.fromSegmented(texture.image), RGBA, Bits16, u16(size + 1)});
    // Takes the joined value apart like the first word of a tile command. A second type byte of
    // 0x10 gives format 0 and size 2.
    machine.rdp.setTile(load_tile, makeTile(u8(kind >> 21 & 7), u8(kind >> 19 & 3), kind >> 9 & 0x1FF, tmem & 0x1FF));

    const u16 right = u16((size * 4 & 0xFFF) | line >> 12), bottom = line & 0xFFF;
    switch (texture.type & 0x3F) {
    case Palette: machine.rdp.load(LoadOperation::Palette, load_tile, 0, 0, right, 0); break;
    case Block: machine.rdp.load(LoadOperation::Block, load_tile, 0, 0, right, bottom); break;
    case Tile: machine.rdp.load(LoadOperation::Tile, load_tile, 0, 0, right, bottom); break;
    }
}

void drawBackgroundCopy(Machine& machine, Cursor& cursor)
{
    const auto* const found = machine.rsp.find<BackgroundRecord>(cursor->w1);
    if (!found) return;
    const BackgroundRecord& background = *found;
    const u32 texels = background.imageWidth >> 2;
    // Without a texel or a full row, the subtractions of 4 below would wrap.
    if (texels == 0 || background.imageHeight < 4) return;
    const u8 fmt = background.imageFormat, siz = background.imageSize & 3;
    // Bytes of a row, rounded up to words: 320 texels of 16 bits are 640 bytes and 80 words. Those
    // of 32 bits count as 16, since texture memory splits them over its two halves.
    const u32 line = (((texels << std::min<u32>(siz, Bits16)) >> 1) + 7) / 8;
    machine.rsp.setTextureImage({background.imageAddress, fmt, siz, u16(texels)});
    for (const u8 tile : {load_tile, draw_tile})
        machine.rdp.setTile(tile, makeTile(fmt, siz, line, 0, background.imagePalette & 15));

    const s32 x = background.frameX, y = background.frameY;
    // The end is the last pixel itself and not the one behind it, as copies include it: 320 pixels
    // from 0 end at 1276 quarters.
    const s32 right = x + background.frameWidth - 4;
    const u16 lastColumn = u16(background.imageWidth - 4);
    const RectTexture texture{0, 0, four_texels, one_texel, false};
    if (!WholePicture(machine, cursor, background).draw([&] {
            machine.rdp.texRect({x, y, right, y + background.frameHeight - 4}, draw_tile, texture);
        })) {
        // Palettes take the upper half of texture memory, so a strip with colour indices may be
        // half as high.
        const s32 height = fmt == ColorIndex ? background.scaleY >> 1 : background.scaleY;
        machine.rdp.setTileSize(draw_tile, 0, 0, lastColumn, u16(height - 4));
        // A height below one row would not move the loop on. Strips are drawn while they fit whole
        // into the image: 240 rows in strips of 6 make 40.
        for (s32 top = 0; height >= 4 && top + height <= background.imageHeight && cursor.spend(cost_of_strip); top += height) {
            const s32 bottom = top + height - 4;
            // Each strip goes to the start of texture memory, so the rectangle can begin at t 0
            // whatever row it shows.
            machine.rdp.load(LoadOperation::Tile, load_tile, 0, u16(top), lastColumn, u16(bottom));
            machine.rdp.texRect({x, y + top, right, y + bottom}, draw_tile, texture);
        }
    }
    machine.calls.endCallRange();
}

namespace {

// What is seen of a background in one direction, and what the scissor cuts off.
struct Visible {
    s32 start, size, cutBefore, cutAfter;

    Visible(s32 frame, s32 frameSize, s32 imageSize, bool flipped, s32 scissorStart, s32 scissorEnd)
    {
        // Where the image is smaller than its frame, the frame shrinks to it. A flipped image
        // keeps to the right end, so what is missing moves its start.
        const s32 missing = std::max(frameSize - imageSize, 0);
        const s32 first = frame + (flipped ? missing : 0), end = first + frameSize - missing;
        cutBefore = std::max(scissorStart - first, 0);
        cutAfter = std::max(end - scissorEnd, 0);
        start = first + cutBefore;
        // For a frame of 1280 from 0 and a scissor from 32 to 1248, both cuts are 32 and 1216
        // quarters remain. It gets negative when nothing is seen, which the caller tests.
        size = end - first - cutBefore - cutAfter;
    }
};

// Rounded down to whole pixels from just below the exact size: 1280 quarters at a scale of 1024
// give 1279 and then 1276. A scale of 0 must be kept out before.
s32 onScreen(u32 imageSize, u32 scale) { return s32(imageSize * 1024 / scale - 1) & ~3; }
// Division in C++ rounds towards zero; this rounds down for a positive b, so -5 / 3 gives -2. Rows
// above the origin need that.
s32 floorDivide(s32 a, s32 b) { return a / b - (a % b < 0); }

// Where the image begins, in 32nds of a texel. What lies right of it is its next row, what lies below it the first.
struct ImageStart {
    s32 x, y, originY;

    ImageStart(const BackgroundRecord& background, s32 cutLeft, s32 cutAbove)
        : x(background.imageX + cutLeft), y(background.imageY + cutAbove), originY(background.imageYOrigin)
    {
        const s32 width = background.imageWidth * 8, height = background.imageHeight * 8;
        // With a width of 10240, an x of 10304 becomes 64 one row further down. A negative x stays
        // as it is, and the caller gives up on it.
        const s32 rowsBeyond = std::max(x, 0) / width;
        x -= rowsBeyond * width;
        y += rowsBeyond * 32;
        // The origin moves along with y, here and below, since FirstStrip works with their
        // difference and the grid of strips must not shift.
        originY += rowsBeyond * 32;
        const s32 imagesBeyond = std::max(y, 0) / height;
        y -= imagesBeyond * height;
        originY -= imagesBeyond * height;
    }
};

// How much of the image texture memory takes at once.
struct StripSize {
    s32 lineWords, rows;
    s32 step;  // rows of the screen, in 1024ths; 0 when not even one fits

    StripSize(const BackgroundRecord& background, s32 scaleX, s32 scaleY, bool bilinear)
    {
        const u8 siz = background.imageSize & 3;
        // A word of 8 bytes holds four texels of 16 bits, so 512 >> 2 = 128.
        const s32 texelsInWord = 512 >> siz;  // in 32nds too
        const s32 imageWidth = background.imageWidth * 8;
        // Quarter pixels times 1024ths, brought to 32nds: 1280 * 1024 / 128 = 10240. The product
        // can exceed 32 bits. Filtering reads one texel beyond the edge.
        const s64 seen = s64(background.frameWidth) * scaleX / 128 + 32 * bilinear;
        const s32 width = siz == Bits32 ? 10240 : s32(std::min<s64>(seen, imageWidth));
        const s32 tmemWords = siz == Bits32 ? 480 : background.imageFormat == ColorIndex ? 256 : 512;
        // One word more than the width needs, as the image may begin in the middle of a word. For
        // 320 texels of 16 bits that makes 81 words and 512 / 81 = 6 rows, or 5 when filtering
        // needs a row below.
        lineWords = (width + texelsInWord - 1) / texelsInWord + 1;
        rows = tmemWords / lineWords - bilinear;
        // Six rows at a scale of 1024 make a step of 6144. The 0 has to be caught before
        // FirstStrip divides by it.
        step = rows > 0 ? s32(s64(rows << 20) / scaleY) : 0;
    }
};

// Strips begin at the same rows of the image wherever it stands, so the first may have begun above the screen.
struct FirstStrip {
    s32 row, rows;  // of the image, as far as they are seen
    s32 progress;   // how much of the screen it fills, like a step
    s16 t;

    FirstStrip(const ImageStart& image, const StripSize& size, s32 scaleY)
    {
        // With 6 rows to a strip, a scale of 1024 and an image that starts 8 rows below its
        // origin, one strip is past and 2 rows of the next are hidden. So it begins at row 8, with
        // 4 rows and a progress of 4096.
        const s32 offset = (image.y - image.originY) * 32;
        const s32 screenOffset = (offset - (offset < 0 ? scaleY - 1 : 0)) / scaleY << 10;
        const s32 number = floorDivide(screenOffset, size.step), start = size.step * number;
        const s32 hidden = screenOffset - (start & ~0x3FF), texels = (hidden >> 10) * scaleY;  // both in 1024ths
        row = size.rows * number + image.originY / 32 + (texels >> 10);
        rows = size.rows - (texels >> 10);
        progress = (start & 0x3FF) + size.step - hidden;
        // The part of a texel that is left over, in 32nds.
        t = s16(texels / 32 & 0x1F);
    }
};

// An image on its way into texture memory, some rows at a time. Behind its last row comes its first.
struct Strips {
    Machine& machine;
    u8 siz;                       // of the texels that are loaded; those of 16 bits also stand for smaller ones
    u32 image, rowBytes, column;  // where each row begins, in bytes
    s32 imageRows;
    u32 lineWords;
    bool wraps;  // rows go on at the start of the next

    // Brings a row into the image from either side: with 240 rows, -1 becomes 239 and 240 becomes
    // 0.
    s32 inImage(s32 row) const { return row - floorDivide(row, imageRows) * imageRows; }

    void loadPart(s32 targetRow, u32 targetWord, u32 address, s32 rows, u32 words) const
    {
        // Texture memory swaps its odd rows, so each load must begin at an even one. What it spoils there comes later.
        if (targetRow % 2) {
            // One row is loaded too many, from one row earlier in memory, so the wanted ones still
            // land in their places. load() must then fill the row before afterwards.
            --targetRow;
            ++rows;
            address -= rowBytes;
        }
        machine.rdp.setTextureImage({address, RGBA, siz, u16(rowBytes >> (siz - 1))});
        machine.rdp.setTile(load_tile, makeTile(RGBA, siz, lineWords, u32(targetRow) * lineWords + targetWord));
        // A word holds four texels of 16 bits or two of 32, in quarters 16 or 8: 81 words end at
        // 1292.
        machine.rdp.load(LoadOperation::Tile, load_tile, 0, 0, u16(words * (siz == Bits32 ? 8 : 16) - 4), u16(rows * 4 - 4));
    }

    // Loads from the last part to the first, because a part that begins at an odd row spoils the
    // row before it. With 3 of 6 rows left in the image, the top of the image goes to row 3 and
    // spoils row 2, which the last load restores.
    void load(s32 row, s32 rows) const
    {
        const s32 left = imageRows - row, whole = left - wraps;
        const u32 start = image + u32(row) * rowBytes + column;
        if (rows > left) loadPart(left, 0, image + column, rows - left, lineWords);
        if (wraps && rows > whole) {
            // The last row of the image cannot run on into the memory behind it; its rest comes
            // from the first row. Earlier rows run on into their successors by themselves.
            const u32 words = std::min((rowBytes - column) / 8, lineWords);
            if (words < lineWords) loadPart(whole, words, image, 1, lineWords - words);
            loadPart(whole, 0, start + u32(whole) * rowBytes, 1, words);
        }
        if (whole > 0) loadPart(0, 0, start, std::min(rows, whole), lineWords);
    }
};

void drawStrips(Cursor& cursor, const Strips& strips, const StripSize& size, const FirstStrip& first, const FixedRect& area,
                RectTexture texture, bool bilinear)
{
    s32 row = strips.inImage(first.row), imageRows = first.rows, progress = first.progress;
    s32 top = area.uly, rowsLeft = area.floorBottom() - area.floorTop();
    while (rowsLeft > 0 && cursor.spend(cost_of_strip)) {
        // A step is seldom a whole number of rows, so the rest is carried on. Steps of 6500 draw
        // 6, 6 and then 7 rows. With less than one row nothing is drawn, but the image still moves
        // on.
        const s32 rows = std::min(progress >> 10, rowsLeft);
        if (rows > 0) {
            strips.load(row, imageRows + bilinear);
            strips.machine.rdp.texRect({area.ulx, top, area.lrx, top + rows * 4}, draw_tile, texture);
            top += rows * 4;
            rowsLeft -= rows;
        }
        row = strips.inImage(row + imageRows);
        imageRows = size.rows;
        progress = (progress & 0x3FF) + size.step;
        // Only the first strip can begin inside a texel.
        texture.t = 0;
    }
}

bool isFiltered(const DrawState& draw, const RecordSettings& settings)
{
    // The object's mode asks for filtering. With the setting on, the rasteriser must filter as
    // well, or the extra texel and row are not counted.
    constexpr u32 filters_objects = 8;
    return draw.objRenderMode & filters_objects &&
           (!settings.enhancement.s2dexFixBilerpMismatch || draw.otherMode.isBilinear());
}

void setTiles(const Strips& strips, const BackgroundRecord& background, bool whole)
{
    RDP& rdp = strips.machine.rdp;
    // For the whole picture a line is a full row of the image; for strips it is as much as one
    // load brings.
    const u32 line = whole ? strips.rowBytes / 8 : strips.lineWords;
    rdp.setTextureImage({strips.image, RGBA, strips.siz, u16(strips.rowBytes >> (strips.siz - 1))});
    rdp.setTile(load_tile, makeTile(RGBA, strips.siz, line));
    TileDescriptor tile = makeTile(background.imageFormat, background.imageSize & 3, line, 0, background.imagePalette & 15);
    // Strips are mirrored for the sake of flipped backgrounds: these start at a negative s and
    // count up, and the mirror at 0 makes that run backwards through the texels.
    tile.cms = tile.cmt = whole ? addressClamp : addressMirror;
    tile.masks = tile.maskt = whole ? 0 : 15;
    rdp.setTile(draw_tile, tile);
}

// Draws a whole image from a place in it, in 32nds of a texel. Right of it its next row begins, below it the first.
void drawParts(Machine& machine, const BackgroundRecord& background, const FixedRect& area, s32 s, s32 t, s32 scaleX,
               s32 scaleY)
{
    RDP& rdp = machine.rdp;
    const s32 fromEnd = machine.calls.setup().otherMode.isBilinear() ? 32 : 1;  // where the last texel is seen alone
    // Flipped pieces swap sides within the area: one from left to right goes to mirror - right up
    // to mirror - left.
    const s32 width = background.imageWidth * 8, height = background.imageHeight * 8, mirror = area.ulx + area.lrx;
    // Rounded up, so a piece covers the last texel even in part and is at least one pixel wide,
    // without which the loops would stand still.
    const auto pixelsUntil = [](s32 way, s32 scale) { return 4 * ((way * 32 + scale - 1) / scale); };
    for (s32 left = area.ulx, right; left < area.lrx; left = right, t += 32) {
        right = std::min(left + pixelsUntil(width - s, scaleX), area.lrx);
        // Back from quarter pixels to 32nds of a texel: 1280 at a scale of 1024 is 10240.
        const s32 seen = (right - left) * scaleX >> 7;
        for (s32 top = area.uly, row = t % height, bottom; top < area.lry; top = bottom) {
            bottom = std::min(top + pixelsUntil(height - row, scaleY), area.lry);
            if (background.imageFlip & 1)
                rdp.texRect({mirror - right, top, mirror - left, bottom}, draw_tile,
                            {s16(s + seen - fromEnd), s16(row), s16(-scaleX), s16(scaleY), false});
            else rdp.texRect({left, top, right, bottom}, draw_tile, {s16(s), s16(row), s16(scaleX), s16(scaleY), false});
            row = (row + ((bottom - top) * scaleY >> 7)) % height;
        }
        s = (s + seen) % width;
    }
}

}

void drawBackground1Cycle(Machine& machine, Cursor& cursor)
{
    const auto* const found = machine.rsp.find<BackgroundRecord>(cursor->w1);
    if (!found) return;
    const BackgroundRecord& background = *found;
    // Both are divisors later on, so 0 becomes 1.
    const s32 scaleX = std::max<u16>(background.scaleX, 1), scaleY = std::max<u16>(background.scaleY, 1);
    if (background.imageWidth == 0 || background.imageHeight < 4) return;

    const FixedRect scissor = machine.calls.setup().scissor.rect;
    const bool flipped = background.imageFlip & 1;
    const Visible horizontal(background.frameX, background.frameWidth, onScreen(background.imageWidth, u32(scaleX)), flipped,
                             scissor.ulx, scissor.lrx);
    const Visible vertical(background.frameY, background.frameHeight, onScreen(background.imageHeight, u32(scaleY)), false,
                           scissor.uly, scissor.lry);
    if (horizontal.size < 1 || vertical.size < 1) return;

    const bool bilinear = isFiltered(machine.calls.setup(), machine.settings);  // then it reads one texel more
    // The cuts are quarter pixels of the screen, and the scale turns them into 32nds of a texel.
    // In a flipped image the left edge of the texels stands at the right of the screen, so the cut
    // at the end counts.
    const ImageStart start(background, scaleX * (flipped ? horizontal.cutAfter : horizontal.cutBefore) >> 7,
                           scaleY * vertical.cutBefore >> 7);
    const StripSize size(background, scaleX, scaleY, bilinear);
    if (size.step <= 0 || start.x < 0) return;
    const FirstStrip first(start, size, scaleY);

    const u8 siz = background.imageSize & 3;
    const s32 texelsInWord = 512 >> siz, imageWidth = background.imageWidth * 8;
    // Loads begin at whole words, and the rest stays as an offset into them. With 16 bits, an x of
    // 200 gives byte column 8 and 200 & 127 = 72.
    const s32 span = scaleX * horizontal.size >> 7, inWord = start.x & (texelsInWord - 1);
    const Strips strips{machine,
                        siz == Bits32 ? Bits32 : Bits16,
                        machine.rsp.fromSegmented(background.imageAddress),
                        u32(imageWidth / texelsInWord * 8),
                        u32(start.x / texelsInWord * 8),
                        background.imageHeight >> 2,
                        u32(size.lineWords),
                        start.x + span + 32 * bilinear >= imageWidth};
    // Has to come before WholePicture, which takes the image and the load tile from the current
    // state.
    setTiles(strips, background, true);

    const s32 top = vertical.start & ~3;
    const FixedRect area{horizontal.start, top, horizontal.start + horizontal.size, top + vertical.size};
    if (!WholePicture(machine, cursor, background).draw([&] {
            drawParts(machine, background, area, start.x, strips.inImage(first.row) * 32 + first.t, scaleX, scaleY);
        })) {
        // The tiles were laid out for whole rows; strips have shorter lines.
        setTiles(strips, background, false);
        // A flipped background starts at its far end, below zero: 72 in the word and a span of
        // 10240 give -10312, and the mirror turns it round.
        const RectTexture texture{s16(flipped ? -inWord - span : inWord), first.t, s16(scaleX), s16(scaleY), false};
        machine.rdp.setTileSize(draw_tile, 0, 0, 0, 0);
        drawStrips(cursor, strips, size, first, area, texture, bilinear);
    }
    machine.calls.endCallRange();
}

}
