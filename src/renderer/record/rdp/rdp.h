// The console's rasteriser: its modes and colours, textures, and the rectangles and triangles that lists give it directly.
#pragma once

#include "renderer/record/rdp/draw_calls.h"

namespace Vantor {

// Anchors a coordinate to the picture's width, in 1024ths of it: 0 is its left edge.
constexpr u16 no_origin = 0x800;

// Moves a rectangle or a scissor to the edges of a picture that is wider than the console's.
struct RectAlign {
    u16 leftOrigin = no_origin, rightOrigin = no_origin;
    FixedRect offset{0, 0, 0, 0};
    // Only of a scissor.
    FixedRect bounds{std::numeric_limits<s32>::min(), std::numeric_limits<s32>::min(), std::numeric_limits<s32>::max(),
                     std::numeric_limits<s32>::max()};
};

// How a texture lies on a rectangle.
struct RectTexture {
    s16 s = 0, t = 0, dsdx = 0, dtdy = 0;
    bool flip = false;  // s runs down, t runs right
};

// Values of the setup that lists save and restore together.
template <DrawAttribute attribute, auto... members> class SavedSetup {
    template <class Value> static auto& find(auto& setup, Value DrawState::* member) { return setup.*member; }
    template <class Value> static auto& find(auto& setup, Value RDPParams::* member) { return setup.colors.*member; }

    Stack<std::tuple<std::decay_t<decltype(find(std::declval<DrawSetup&>(), members))>...>> stack;

public:
    void push(const DrawCallAssembler& calls)
    {
        stack.top() = {find(calls.setup(), members)...};
        stack.push();
    }
    void pop(DrawCallAssembler& calls)
    {
        if (stack.pop()) std::tie(find(calls.change(attribute), members)...) = stack.top();
    }
};

class RDP {
public:
    RDP(const RecordSettings& settings, const Rdram& rdram, DrawCallAssembler& calls);
    void resetExtended();  // at the start of a workload

    // Addresses. The game's own have 24 bits, those of extended memory 31.
    bool isExtended(u32 address) const { return extendedRdram && address >> 31; }
    u32 physical(u32 address) const { return address & (isExtended(address) ? 0x7FFFFFFF : 0xFFFFFF); }
    bool extendedRdram = false;

    // Modes and colours
    void setOtherMode(const OtherMode& mode);
    void setCombine(const Combiner& value);
    void setEnvColor(u32 color);
    void setFogColor(u32 color);
    void setBlendColor(u32 color);
    void setPrimColor(u32 lodFraction, u32 minimumLevel, u32 color);
    void setFillColor(u32 color);
    void setPrimDepth(u16 z, u16 dz);
    void setConvert(const std::array<s32, 6>& coefficients);
    void setKey(u32 channel, u32 center, u32 scale);
    DrawFlags& changeDrawFlags() { return calls.change(DrawAttribute::ExtendedRdpFlags).drawFlags; }

    void push(auto RDP::* saved) { (this->*saved).push(calls); }
    void pop(auto RDP::* saved) { (this->*saved).pop(calls); }
    SavedSetup<DrawAttribute::Scissor, &DrawState::scissor> scissors;
    SavedSetup<DrawAttribute::Combine, &DrawState::combine> combiners;
    SavedSetup<DrawAttribute::EnvColor, &RDPParams::envColor> envColors;
    SavedSetup<DrawAttribute::FogColor, &RDPParams::fogColor> fogColors;
    SavedSetup<DrawAttribute::BlendColor, &RDPParams::blendColor> blendColors;
    SavedSetup<DrawAttribute::FillColor, &DrawState::fillColor> fillColors;
    SavedSetup<DrawAttribute::PrimColor, &RDPParams::primColor, &RDPParams::primLOD> primColors;

    // Rectangles
    void setScissor(u8 mode, const FixedRect& rect) { setScissorAligned(mode, rect, scissorAlign); }
    void setScissorAligned(u8 mode, const FixedRect& rect, const RectAlign& align);
    void fillRect(const FixedRect& rect) { fillRectAligned(rect, rectAlign); }
    void fillRectAligned(FixedRect rect, const RectAlign& align);
    void texRect(const FixedRect& rect, u8 tile, const RectTexture& texture) { texRectAligned(rect, tile, texture, rectAlign); }
    void texRectAligned(FixedRect rect, u8 tile, RectTexture texture, const RectAlign& align);
    RectAlign rectAlign, scissorAlign;
    u8 rectFlags = 0;
    s32 originOffset(u16 origin) const;  // by how many quarter pixels an anchor moves

    void decodeTriangle(Cursor& cursor);

    // Images and tiles
    void setColorImage(Image image);
    void setDepthImage(u32 address);
    void setTextureImage(Image image);
    void setTile(u8 tile, const TileDescriptor& descriptor);  // keeps its size
    void setTileSize(u8 tile, u16 uls, u16 ult, u16 lrs, u16 lrt);
    void setTileTextureHash(u8 tile, u64 hash);  // 0: it has that of its content again
    void load(LoadOperation::Type type, u8 tile, u16 uls, u16 ult, u16 lrs, u16 lrt);

private:
    const OtherMode& otherMode() const { return calls.setup().otherMode; }
    FixedRect anchor(const FixedRect& rect, const RectAlign& align) const;
    void drawRect(FixedRect rect, const RectTexture& texture, const RectAlign& align);

    const RecordSettings& settings;
    const Rdram& rdram;
    DrawCallAssembler& calls;
};

}
