// Where shaders find their resources within a descriptor set. C++ and GLSL both read this file.

// Passes that read one picture, and perhaps write another.
const uint bindSource = 1u;
const uint bindResult = 2u;
const uint bindOutputSampler = 2u;
const uint bindReinterpretPalette = 2u;
const uint bindReinterpretResult = 3u;

// Pixels of the console's memory, on their way to the GPU and back.
const uint bindNewPixels = 1u;
const uint bindOldPixels = 2u;
const uint bindChangedCount = 3u;
const uint bindReadbackPixels = 1u;

// What has changed among them.
const uint bindChangedColors = 0u;
const uint bindChangedDepths = 1u;
const uint bindChangeMask = 2u;

// The pass over all vertices: what it reads for each of them, the records that those name, and what it writes.
const uint bindPositions = 1u;
const uint bindVelocities = 2u;
const uint bindTexcoords = 3u;
const uint bindTexcoordVelocities = 4u;
const uint bindColors = 5u;
const uint bindViewProjIndices = 7u;
const uint bindWorldIndices = 8u;
const uint bindFogIndices = 9u;
const uint bindLightIndices = 10u;
const uint bindLightCounts = 11u;
const uint bindLookAtIndices = 12u;
const uint bindViewports = 13u;
const uint bindFogs = 14u;
const uint bindLights = 15u;
const uint bindLookAts = 16u;
const uint bindViewProjTransforms = 17u;
const uint bindWorldTransforms = 18u;
const uint bindScreenPositions = 19u;
const uint bindScreenTexcoords = 20u;
const uint bindScreenColors = 21u;

// The pass that finds vertices in the world reads some of these, and has more of its own.
const uint bindPrevWorldTransforms = 22u;
const uint bindWorldPositions = 23u;
const uint bindWorldNormals = 24u;
const uint bindWorldVelocities = 25u;

// The passes that change single vertices, and that test one against the depth.
const uint bindEdits = 1u;
const uint bindEditedPositions = 2u;
const uint bindTestedPositions = 1u;
const uint bindFaces = 2u;
const uint bindTestedFaces = 3u;

// Draw calls have four sets: the workload's records, the call's textures, texture memory, and the framebuffer pair.
const uint commonSetIndex = 0u;
const uint bindFrameParams = 1u;
const uint bindRDPParams = 2u;
const uint bindRDPTiles = 3u;
const uint bindGPUTiles = 4u;
const uint bindRenderIndices = 5u;
const uint bindRenderParams = 6u;

const uint tileSetIndex = 1u;
const uint tilesPerCall = 8u;
const uint bindTileTextures = 0u;  // the first of as many as a call has tiles
const uint bindTileSamplers = bindTileTextures + tilesPerCall;

const uint tmemSetIndex = 2u;
const uint bindTmemPool = 0u;

const uint framebufferSetIndex = 3u;
const uint bindFramebufferParams = 0u;
const uint bindBackgroundDepth = 2u;

// The specialisation constants of the raster shaders' templates.
const uint constantOtherModeL = 0;
const uint constantOtherModeH = 1;
const uint constantColorCombinerL = 2;
const uint constantColorCombinerH = 3;
const uint constantFlags = 4;
