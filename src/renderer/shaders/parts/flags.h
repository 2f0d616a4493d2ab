// What single bits mean in the records of records.glsl. C++ and GLSL both read this file, too.

// The bits of RenderParams::flags.
const uint renderRect = 1u << 0;
const uint renderNoNearClipping = 1u << 1;
const uint renderCulling = 1u << 2;
const uint renderSmoothShading = 1u << 3;
const uint renderLinearFiltering = 1u << 4;
const uint renderDynamicTiles = 1u << 7;  // the tiles differ in addressing or format: read it from RDPTile
const uint renderRawTmem = 1u << 8;       // a tile must be sampled from the bytes of TMEM
const uint renderUsesTexel0 = 1u << 17;
const uint renderUsesTexel1 = 1u << 18;
const uint renderUpscale = 1u << 27;
const uint renderScaleLod = 1u << 28;
const uint renderHighPrecisionColor = 1u << 29;

// Where its numbers begin: two bits for an address mode or the sample count, four for a sampler.
const int renderTile0AddressS = 9;
const int renderTile0AddressT = 11;
const int renderTile1AddressS = 13;
const int renderTile1AddressT = 15;
const int renderTile0NativeSampler = 19;
const int renderTile1NativeSampler = 23;
const int renderSampleCountShift = 30;

// The address modes of a tile (cms, cmt), which may be joined.
const uint addressMirror = 1u;
const uint addressClamp = 2u;

// The bits of GPUTile::flags.
const uint tileAlphaIsCoverage = 1u << 0;  // a copy of a framebuffer whose pixels were not converted to another format
const uint tileHighResolution = 1u << 1;   // a replacement or a copy: it may have more texels than the game's texture
const uint tileRawTmem = 1u << 3;
const uint tileHasMipmaps = 1u << 4;
const uint tileHalfShift = 1u << 5;  // a replacement that lies half a texel off
