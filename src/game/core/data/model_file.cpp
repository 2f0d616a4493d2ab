#include "game/core/data/model_file.h"

#include "base/errors.h"
#include "game/core/data/chunks.h"
#include "game/core/data/files.h"
#include "game/core/data/heap.h"
#include "game/core/data/resources.h"
#include "game/core/display_list.h"
#include "game/core/race_rules.h"

#include <algorithm>
#include <vector>

namespace game {

using enum gfx::Opcode;
using gfx::Opcode, gfx::place_of;

constexpr u32 jump_to_list = gfx::command(CallList, 1 << 16).high;

using Command = Ptr<GraphicsCommand>;
using VisitCommand = s32(GraphicsCommand& command);  // returns how many words to go on

// What a walk does at the places where a list leads to another.
enum Walk : u32 { EnterBranches = 1, JumpAtBranches = 2, SkipCalls = 4, ReplaceCalls = 8 };

extern Routine<void(Command list, Command called, Command instead, u32 walk, Ptr<VisitCommand> visit)> relocate_display_list;
extern Routine<VisitCommand> reverse_triangle_winding;

// These move the places that a list names. Its segments stay where the one that is given is negative.
extern Routine<void(Command list, u32 distance, s32 segment, bool mirrored, u32 conditions)> rebase_model_display_list;
extern Routine<void(Command first, Command end, u32 distance)> rebase_texture_load_list;
extern Routine<void(Ptr<Vertex> first, bool mirrored)> mirror_vertex_texcoords;

static Opcode opcode(Command command) { return Opcode(command->high >> 24); }

static void move_place(u32& word, u32 distance) { word = ((word + distance) & 0xFFFFFF) | (word & 0x0F000000); }

template <class T> static void move(Ptr<T>& pointer, u32 distance) { pointer = Ptr<T>(pointer.address + distance); }

static bool holds(const MemoryRange& range, Ptr<void> place, u64 length)
{
    return place.address >= range.start && place.address + length <= range.end;
}

namespace {

// The block in which a file lies. A damaged list must not lead out of it, nor in a circle.
class FileMemory {
    const MemoryRange range;
    std::vector<bool> walked;  // by commands

public:
    explicit FileMemory(Ptr<void> place) : range(heap_range_around(place)), walked((range.end - range.start) / 8) {}

    bool holds(Ptr<void> place, u64 length) const { return game::holds(range, place, length); }
    u32 room_at(Ptr<void> place) const { return holds(place, 0) ? range.end - place.address : 0; }

    // False at the end of a list, and for a command that does not lie here or was met before.
    bool enter(Command command)
    {
        if (!holds(command, sizeof(GraphicsCommand)) || opcode(command) == EndList) return false;
        const auto place = walked.begin() + (command.address - range.start) / 8;
        if (*place) return false;
        return *place = true;
    }
};

// A list, with those that it leads to.
struct ListWalk {
    FileMemory& room;
    const u32 walk;
    const Command called, instead;
    const Ptr<VisitCommand> visit;
    std::vector<Command> returns{};

    Command go_on(Command target, Command next, bool enter, bool jump)
    {
        if (enter && !jump) returns.push_back(next);
        return enter || jump ? target : next;
    }

    // Returns the command that comes next.
    Command pass(Command command)
    {
        const Command target = place_of(command->low).as<GraphicsCommand>();
        if (opcode(command) == CallList) {
            if (walk & ReplaceCalls && target == called) command->low = instead.address;
            return go_on(target, command + 1, !(walk & SkipCalls), command->high & 0xFF0000);
        }
        if (opcode(command) == FirstHalf) {
            const bool branch = opcode(command + 1) == BranchZ;
            return go_on(target, command + 2, branch && walk & EnterBranches, branch && walk & JumpAtBranches);
        }
        return visit ? Command(command.address + 4 * u32(visit(*command))) : command + 1;
    }

    void run(Command command)
    {
        for (returns = {command}; !returns.empty();) {
            command = returns.back();
            returns.pop_back();
            while (room.enter(command)) command = pass(command);
        }
    }
};

}

GAME_ROUTINE(0x800963E8, void, relocate_display_list)
(Command list, Command called, Command instead, u32 walk, Ptr<VisitCommand> visit)
{
    FileMemory room(list);
    ListWalk{room, walk, called, instead, visit}.run(list);
}

static void swap_last_vertices(u32& word) { word = (word & 0xFFFF0000) | (word >> 8 & 0xFF) | (word & 0xFF) << 8; }

GAME_ROUTINE(0x8008AD6C, s32, reverse_triangle_winding)(GraphicsCommand& command)
{
    const Opcode drawn = opcode(address_of(command));
    if (drawn == Triangle || drawn == TwoTriangles || drawn == Quad) swap_last_vertices(command.high);
    if (drawn == TwoTriangles || drawn == Quad) swap_last_vertices(command.low);
    return 2;
}

GAME_ROUTINE(0x800965BC, void, relocate_display_list_reversed)(Resource resource)
{
    debug_noop(resource, 1, 1);
    const u8 mirrored = track_mirror_flag != 0;
    if (!resource || !resource->bank_type || !resource->ready || resource->mirrored == mirrored) return;
    resource->mirrored = mirrored;

    FileMemory room(resource->address());
    for (const ObjectHeader& object : model_object_headers[resource.number])
        for (const ObjectSlot& slot : object.slots)
            if (slot.commands) ListWalk{room, JumpAtBranches, nullptr, nullptr, reverse_triangle_winding}.run(slot.commands);
}

GAME_ROUTINE(0x800966D8, void, mirror_vertex_texcoords)(Ptr<Vertex> first, bool mirrored)
{
    const Ptr<Vertex> start(memory_start | first.address);  // mods' own lie beyond what a list can name
    const MemoryRange room = heap_range_around(start);
    bool more = true;
    for (Ptr<Vertex> vertex = start; more && holds(room, vertex, sizeof *vertex); ++vertex) {
        const u32 flags = vertex->flags, width = flags & texture_width;
        more = flags & another_follows;
        if (flags & is_prepared) continue;
        vertex->flags = flags | is_prepared;
        if (mirrored && width) vertex->s = width * 32 - vertex->s;
    }
}

static bool names_place(Command command)
{
    switch (opcode(command)) {
    case LoadVertices:
    case LoadMatrix:
    case MoveMemory:
    case LoadMicrocode:
    case CallList:
    case SetImage:
    case SetDepthImage:
    case SetColourImage: return true;
    case FirstHalf: return opcode(command + 1) == BranchZ || opcode(command + 1) == LoadMicrocode;
    default: return false;
    }
}

// Leaves the lists to which it leads to whoever holds them, and so ends at a branch.
GAME_ROUTINE(0x80096734, void, rebase_model_display_list)
(Command list, u32 distance, s32 segment, bool mirrored, u32 conditions)
{
    const MemoryRange room = heap_range_around(list);
    bool has_vertices = false;
    for (Command command = list; holds(room, command, sizeof *command); ++command) {
        if (opcode(command) == EndList || opcode(command) == BranchZ) return;
        const bool decides = opcode(command) == JumpUnless && (command->high >> 16 & 0xFF) == 1;
        if (decides && !(conditions >> (command->high & 31) & 1)) command->high = jump_to_list;
        if (!names_place(command)) continue;
        move_place(command->low, distance);
        if (segment >= 0) command->low = (command->low & 0xFFFFFF) | u32(segment & 0xF) << 24;
        if (opcode(command) != LoadVertices || std::exchange(has_vertices, true)) continue;
        if (const auto vertices = place_of(command->low).as<Vertex>(); holds(room, vertices, sizeof *vertices))
            mirror_vertex_texcoords(vertices, mirrored);
    }
}

GAME_ROUTINE(0x80096A00, void, rebase_texture_load_list)(Command first, Command end, u32 distance)
{
    for (Command command = first; command < end; ++command)
        if (opcode(command) == SetImage || (opcode(command) == FirstHalf && opcode(command + 1) == BranchZ))
            move_place(command->low, distance);
}

static u32 conditions_that_hold()
{
    const s32 players = players_at_screen();
    return (players == 1 ? 2 : players == 2 ? 4 : 0) | (track_variant ? 16 : 8);
}

namespace {

// A file that was just read, or that has moved since it was prepared.
class Preparation {
    const Resource resource;
    const bool fresh;
    const Ptr<ChunkFile> file;
    const u32 distance;  // by which its places must move
    FileMemory room;
    const Local<ChunkDirectory> directory;

    void check(bool sound) const
    {
        if (!sound) base::fail("Resource %u is damaged", u32(resource->id));
    }

    template <class T> void publish(Bank<T>& bank, u32 tag) const
    {
        bank.headers = chunk_get(directory, tag, address_of(bank.count)).template as<T>();
        check(bank.count == 0 || room.holds(bank.headers, bank.count * u64(sizeof(T))));
    }

    void open() const
    {
        const Ptr<Chunk> chunks(file->chunks.address + distance);
        check(file->chunk_count <= 0 || room.holds(chunks, u64(file->chunk_count) * sizeof(Chunk)));
        if (fresh) chunk_directory_open(directory, file);
        else chunk_directory_rebase(directory, resource->prepared_at.as<ChunkFile>(), distance);
    }

    // Images are named by their distance from the first one. The list that loads them may reach past the file.
    void move_images() const
    {
        const u32 from_first = fresh ? chunk_get(directory, tag("IMAG"), nullptr).address : distance;
        for (TextureHeader& texture : model_texture_headers[resource.number]) move(texture.image, from_first);
        for (PaletteHeader& palette : model_palette_headers[resource.number]) move(palette.colours, from_first);

        const Local<u32> length;
        const Command loads = chunk_get(directory, tag("TXLD"), length).as<GraphicsCommand>();
        const u32 room_for_loads = room.room_at(loads) & ~7u;
        rebase_texture_load_list(loads, Command(loads.address + std::min<u32>(*length, room_for_loads)), from_first);
    }

    void move_objects()
    {
        for (ObjectHeader& object : model_object_headers[resource.number]) {
            for (s32 i = 0; i < std::min<s32>(object.slot_count, object_slots); ++i) {
                ObjectSlot& slot = object.slots[i];
                if (!slot.commands) continue;
                move(slot.commands, distance);
                move(slot._0c, distance);
                if (room.enter(slot.commands))
                    rebase_model_display_list(slot.commands, distance, -1, track_mirror_flag,
                                              fresh ? conditions_that_hold() : ~0u);
            }
        }
    }

    void move_paths() const
    {
        publish(*address_of(path_headers), tag("PTHD"));
        for (PathHeader& path : *address_of(path_headers)) {
            move(path._18, distance);
            move(path.points, distance);
        }
    }

public:
    Preparation(Resource resource, bool fresh)
        : resource(resource),
          fresh(fresh),
          file(resource->address().as<ChunkFile>()),
          distance(file.address - (fresh ? 0 : resource->prepared_at.address)),
          room(file)
    {}

    void run()
    {
        open();
        resource->prepared_at = *resource->data.as<Ptr<void>>();  // only who has a handle ever moves
        publish(model_object_headers[resource.number], tag("OBHD"));
        publish(model_texture_headers[resource.number], tag("TXHD"));
        publish(model_palette_headers[resource.number], tag("PLHD"));
        move_images();
        move_objects();
        if (resource->id >= file::track_models && resource->id < file::track_world) move_paths();
    }
};

}

GAME_ROUTINE(0x80096CA8, void, resource_postprocess, fp, t0)(Resource resource, bool fresh)
{
    if (resource->bank_type) {
        if (!fresh && resource->storage == Storage::Fixed) return;  // it never moves
        Preparation(resource, fresh).run();
    }
    resource->ready = 1;
    relocate_display_list_reversed(resource);
}

}
