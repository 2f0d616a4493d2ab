// Brings a track's files into the game's memory, as a race does.
#pragma once

#include "cartridge/tracks/tracks.h"
#include "game/core/data/files.h"
#include "game/core/data/resources.h"
#include "game/track/queries.h"
#include "game/track/sections.h"

// For tests of a LoadedGame.
inline void load_track(u32 number, bool backwards = false)
{
    using namespace game;
    const auto load = [&](u32 first) {
        return resource_data(resource_load(first + number, false, false, Storage::Fixed, nullptr));
    };
    track_geometry_file = load(file::track_collision).as<TrackGeometry>();
    track_section_file = load(backwards ? file::backward_sections : file::track_sections).as<TrackSectionTable>();
    setup_track_data();
    load_track_sections();
    build_track_sections();
}
