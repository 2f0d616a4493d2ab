// The files of each track, and the numbers by which the game searches them.

#include "game/core/files.h"
#include "cartridge/tracks/collision.h"
#include "cartridge/tracks/routes.h"

namespace cartridge {

using namespace game;

static const Subject track_files("track files", [] {
    for (const Track& track : tracks()) {
        put_resource(file::track_collision + track.number, collision_file(faces_of(track)));
        put_resource(file::track_sections + track.number, route_file(track.course, track.layout));
        if (track.layout == Layout::Circuit)
            put_resource(file::backward_sections + track.number, route_file(reversed(track.course), track.layout));
    }
});

static const Subject track_searches("track searches", [] {
    put<f32>(0x80123BFC, 0.01);              // nearer to the middle of a tube, no wall is the nearest
    put<f32>(0x80123F70, 0.01, 0.01, 0.01);  // how far beside a polygon a point still lies on it, squared
    put<f32>(0x80123F7C, -20);               // what was further behind a wall has not come through it
    put<f32>(0x80123DF4, 1);                 // a lane's speeds are in units a second
    put<f32>(0x80123DF8, 1e9, 1e9, 1e9);     // how far from a gate or a branch a route is looked for, squared
});

}
