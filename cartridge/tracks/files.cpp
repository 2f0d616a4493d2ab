// The files of each track, and the numbers by which the game searches them.

#include "game/core/data/files.h"
#include "cartridge/tracks/collision.h"
#include "cartridge/tracks/routes.h"
#include "cartridge/tracks/world.h"

namespace cartridge {

namespace file = game::file;

namespace {

struct Resource {
    u32 number;
    File file;
    Bank bank = Bank::Data;
};

}

static std::vector<Resource> generate()
{
    std::vector<Resource> all;
    const Bank world_bank = is_second_cartridge() ? Bank::Models : Bank::Data;  // they come in chunks as well
    for (const Track& track : tracks()) {
        Scenery scenery = scenery_of(track);
        add_object_models(scenery.file);
        all.push_back({file::track_models + track.number, scenery.file.write(), Bank::Models});
        all.push_back({file::track_world + track.number, world_file(track.name, scenery, pickups_of(track)), world_bank});
        all.push_back({file::track_collision + track.number, collision_file(faces_of(track))});
        all.push_back({file::track_sections + track.number, route_file(track.course, track.layout)});
        if (track.layout == Layout::Circuit)
            all.push_back({file::backward_sections + track.number, route_file(reversed(track.course), track.layout)});
    }
    return all;
}

static const Subject track_files("track files", [] {
    static const std::vector<Resource> all = generate();  // once: every test asks for a cartridge
    for (const Resource& resource : all) put_resource(resource.number, resource.file, resource.bank);
});

static const Subject track_searches("track searches", [] {
    put<f32>(0x80123BFC, 0.01);              // nearer to the middle of a tube, no wall is the nearest
    put<f32>(0x80123F70, 0.01, 0.01, 0.01);  // how far beside a polygon a point still lies on it, squared
    put<f32>(0x80123F7C, -20);               // what was further behind a wall has not come through it
    put<f32>(0x80123DF4, 1);                 // a lane's speeds are in units a second
    put<f32>(0x80123DF8, 1e9, 1e9, 1e9);     // how far from a gate or a branch a route is looked for, squared
});

}
