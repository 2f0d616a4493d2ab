#include "cartridge/data.h"
#include "game/core/data/model_file.h"
#include "game/core/data/packed_data.h"
#include "game/core/devices/controllers.h"
#include "game/core/display_list.h"
#include "game/core/race_rules.h"
#include "game/scene/upwards.h"
#include "game/text/text_bank.h"
#include "game/track/geometry.h"
#include "tests/game/loaded_game.h"

// Reached only by its address.
namespace game {

extern Routine<void(Ptr<Vertex> first, bool mirrored)> mirror_vertex_texcoords;

}

using namespace game;
using cartridge::File;

// Files on a cartridge of the test's own.
class Resources : public Game {
    std::vector<u8> image;

protected:
    void SetUp() override
    {
        Game::SetUp();
        Global<u32>(0x80000318) = 0x800000;
        init_heap_mutex(50, 10);
        create_queue(resource_reads, Ptr<Message>(0x8002F140), 8);
        create_queue(cartridge_reads, Ptr<Message>(0x8002F160), 8);
        create_lock(resource_loader_idle, Ptr<Message>(0x8002F180));
        resource_bank_count = 0;
    }
    void TearDown() override
    {
        miravon::cartridge = {};
        Game::TearDown();
    }

    void add(u32 id, File file, u8 bank_type = 0, u32 packing = 0)
    {
        file.align(32);
        Global<u32[184]>(0x8011B5BC)[id] = u32(image.size());
        Global<u32[184]>(0x8002E580)[id] = file.size();
        Global<u8[184]>(0x801234AC)[id] = bank_type;
        Global<u32[184]>(0x80123564)[id] = packing;
        image.insert(image.end(), file.bytes.begin(), file.bytes.end());
        miravon::cartridge = image;
    }

    static Resource load(u8 id, Storage storage = Storage::Fixed) { return resource_load(id, false, false, storage, nullptr); }
};

TEST_F(Resources, AreUnpacked)
{
    add(0, File().add_text("unpacked", 8));
    add(1, File().add<u8>(0xFF).add_text("unpacked", 8).add<u8>(0, 0, 0), 0, 1);
    add(2, File().add<u8>(1, 8, 0, 0xF7, 0xFF).add_text("unpacked", 8), 0, 2);
    for (u8 id = 0; id < 3; ++id) EXPECT_EQ(get(load(id)->data.as<u8>()), "unpacked") << u32(id);
}

TEST_F(Resources, AreLoadedOnceAndShared)
{
    for (u32 id = 0; id < 70; ++id) add(id, File().add<u32>(id * 11));
    const Resource five = load(5), movable = load(5, Storage::Movable);
    EXPECT_TRUE(load(5) == five && movable != five && resource_find(5, Storage::Any) == five);
    EXPECT_TRUE(*five->address().as<u32>() == 55 && *movable->address().as<u32>() == 55);
    const Resource afresh = resource_load(5, true, false, Storage::Fixed, nullptr);
    EXPECT_TRUE(afresh != five && afresh != movable);
    EXPECT_TRUE(five->size == 32 && resource_is_ready(five) && resource_bank_count == 0);

    const Resource six = load(6);
    resource_retain(five);
    resource_release(five);
    EXPECT_FALSE(five->kept);
    unload_resource_group(5);
    EXPECT_TRUE(!resource_find(5, Storage::Any) && resource_find(6, Storage::Any) == six);

    for (u8 id = 7; id < 70; ++id) load(id);
    EXPECT_EXIT(load(5), testing::ExitedWithCode(1), "No room for resource 5: 64 are loaded");
}

namespace loading {

using namespace game;
constexpr Section section = Section::Added;

// Asks for two files, whose loader waits for this thread to wait.
extern Routine<void(u32)> ask_for_files;
GAME_ROUTINE(0x80900400, void, ask_for_files)(u32)
{
    osSetThreadPri(nullptr, 1);  // the loader prepares itself
    osSetThreadPri(nullptr, 5);
    const Resource one = resource_load(1, false, true, Storage::Fixed, nullptr);
    EXPECT_FALSE(resource_is_ready(one));
    const Resource two = resource_load(2, false, true, Storage::Fixed, nullptr);
    EXPECT_TRUE(resource_is_ready(one) && !resource_is_ready(two));
    resource_unload(two);
    EXPECT_TRUE(two->ready && !two->data);
    finish();
}

}

TEST_F(Resources, CanBeLoadedLater)
{
    add(1, File().add<u32>(11));
    add(2, File().add<u32>(22));
    schedule_thread(create_thread(resource_loader_thread, 3));
    run(create_thread(loading::ask_for_files, 5));
}

constexpr u32 end_of_list = 0xDF000000;

// One object with two lists, one texture, one palette, and a texture's load commands.
static File model_file()
{
    File file;
    file.add<u32>(8, 5);
    const auto chunk = [&](const char* tag, u32 place, u32 length) { file.add_text(tag, 4).add<u32>(place, length); };
    chunk("OBHD", 0x80, 1), chunk("TXHD", 0x100, 1), chunk("PLHD", 0x140, 1), chunk("TXLD", 0x160, 8), chunk("IMAG", 0x180, 32);
    const auto at = [&](u32 place) -> File& {
        file.bytes.resize(std::max<std::size_t>(file.size(), place));
        EXPECT_EQ(file.size(), place);
        return file;
    };
    at(0x80).add_text("house", 16).align(8);
    file.add<u16>(0, 0, 0, 2).add<u32>(0, 0, 0x200, 0x10).add<u32>(0, 0, 0x240, 0x20);
    at(0x100).add<u32>(0, 0, 0, 0, 0, 0, 4);
    at(0x140).add<u32>(0, 0, 0, 0, 0, 8);
    at(0x160).add<u32>(0xFD000000, 0x06000010);
    at(0x200).add<u32>(0x01004008, 0x280, 0x05020406, 0, 0xE1000000, 0x99, 0x05000204, 0);
    file.add<u32>(0xDE000000, 0x240, 0xE0010003, 0x260, end_of_list, 0).align(0x40);
    at(0x240).add<u32>(0x06000204, 0x00060A08, 0xDE000000, 0x200, end_of_list, 0);
    at(0x260).add<u32>(0x07000204, 0x00000204, end_of_list, 0);
    at(0x280).add<u16>(0, 0, 0, 0x8020, 100, 0, 0, 0).add<u16>(0, 0, 0, 0x0020, 100, 0, 0, 0);
    return file;
}

TEST_F(Resources, VerticesOfAModAreMirroredWhereTheyLie)
{
    for (const u32 address : {0x80700000u, 0x81000100u}) {
        Vertex& vertex = *Ptr<Vertex>(address);
        vertex.flags = 0x0020;
        vertex.s = 100;
        mirror_vertex_texcoords(address_of(vertex), true);
        EXPECT_TRUE(vertex.s == 924 && vertex.flags == 0x4020) << std::hex << address;
    }
}

TEST_F(Resources, ModelsFindTheirPartsInMemory)
{
    add(101, model_file(), 1);
    player_count = 1;
    track_mirror_flag = 0;
    const Resource resource = load(101);
    const Ptr<u32> file = resource->data.as<u32>();
    const auto address = [&](u32 place) { return file.address + place; };
    const auto named = [&](u32 place) { return address(place) & 0xFFFFFF; };
    const auto word = [&](u32 place) { return u32(file[place / 4]); };

    EXPECT_TRUE(resource->ready && resource_bank_count == resource.number + 1 && path_headers->count == 0);
    const auto [objects, count] = model_object_headers[resource.number];
    EXPECT_TRUE(objects.address == address(0x80) && count == 1 && objects->slots[1].commands.address == address(0x240));
    EXPECT_EQ(model_texture_headers[resource.number].headers->image.address, address(0x184));
    EXPECT_EQ(model_palette_headers[resource.number].headers->colours.address, address(0x188));
    EXPECT_EQ(word(0x164), 0x06000000 | named(0x190));
    EXPECT_EQ(word(0x204), named(0x280));
    EXPECT_EQ(word(0x214), 0x99u) << "no branch follows";
    EXPECT_EQ(word(0x224), named(0x240));
    EXPECT_EQ(word(0x228), 0xE0010003u) << "with one player the condition holds";

    const auto triangles = [&] { return std::vector{word(0x208), word(0x218), word(0x240), word(0x244)}; };
    const std::vector<u32> plain{0x05020406, 0x05000204, 0x06000204, 0x00060A08};
    const std::vector<u32> mirrored{0x05020604, 0x05000204, 0x06000402, 0x0006080A};
    EXPECT_EQ(triangles(), plain);
    track_mirror_flag = 1;
    load(101);
    EXPECT_EQ(triangles(), mirrored) << "each once, though the lists call each other";
    load(101);
    EXPECT_EQ(triangles(), mirrored);
    track_mirror_flag = 0;
    load(101);
    EXPECT_EQ(triangles(), plain);
    resource_unload(resource);
    EXPECT_EQ(model_object_headers[resource.number].count, 0u);

    track_mirror_flag = 1;
    player_count = 2;
    track_variant = 1;
    load(101);
    EXPECT_TRUE(word(0x228) == 0xDE010000 && word(0x22C) == named(0x260));
    EXPECT_TRUE(word(0x284) == 0xC020 && word(0x288) >> 16 == 924 && word(0x294) == 0x4020 && word(0x298) >> 16 == 924);
    track_mirror_flag = track_variant = 0;
}

TEST_F(Resources, MovedModelsAreFollowed)
{
    add(1, File().align(32).add_text("", 0x400));
    add(101, model_file(), 1);
    const Resource below = load(1), resource = load(101, Storage::Movable);
    const u32 before = resource->address().address;
    resource_unload(below);
    heap_block_move_down(resource->data);
    const u32 distance = before - resource->address().address;
    EXPECT_EQ(distance, 0x420u);
    resource_postprocess(resource, false);
    const auto [objects, count] = model_object_headers[resource.number];
    EXPECT_EQ(objects->slots[0].commands.address, resource->address().address + 0x200);
    EXPECT_EQ(objects->slots[0].commands->low, (resource->address().address + 0x280) & 0xFFFFFF);
    EXPECT_EQ(model_texture_headers[resource.number].headers->image.address, resource->address().address + 0x184);
}

TEST_F(Resources, DamagedModelsEndTheProgram)
{
    for (const u32 place : {0x00u, 0x04u, 0x0Cu, 0x10u, 0x1Cu}) {
        File file = model_file();
        file.set<u32>(place, 0x7FFFFFF0);
        add(101, file, 1);
        EXPECT_EXIT(load(101), testing::ExitedWithCode(1), "Resource 101 is damaged") << place;
    }
}

TEST_F(Resources, AListOfTexturesMayReachPastItsFile)
{
    for (const u32 bytes : {7u, 0x1000u, 0xFFFFFFF0u}) {
        File file = model_file();
        file.set<u32>(0x34, bytes);
        add(101, file, 1);
        const Ptr<u32> words = load(101)->data.as<u32>();
        EXPECT_EQ(words[0x164 / 4], 0x06000000 | ((words.address + 0x190) & 0xFFFFFF)) << bytes;
        unload_resource_group(101);
    }
}

static File text_file(const std::string& text)
{
    File file;
    file.add<u32>(1, 0x28).add<u32>(1).add<u16>(3).align(4);
    file.add<u32>(0).add<u32>(2).add<u16>(4, 5).add<u32>(0).add<u32>(1, 0x2A);
    return file.add_text(text, 16);
}

TEST_F(Resources, TextsFollowTheLanguage)
{
    Global<u8>(0x8002E860) = 2;
    add(0, text_file("..zero"));
    add(1, text_file("..one"));
    add(2, text_file("..two"));
    add(3, text_file("..").add_text("too long", 64));
    add(4, text_file("..model"), 1);
    Global<u8>(0x80118EE4) = 0;
    init_text_bank();
    const auto shown = [] { return get(option_texts[0]); };
    EXPECT_EQ(shown(), "zero");
    EXPECT_TRUE(text_group_first[0] == 3 && option_first_text[0] == 0 && option_group_first[1] == 5);

    // What a profile from another player's pak may ask for.
    for (const s32 wanted : {-1, 3, 4, 6, 101}) {
        text_bank_request = wanted;
        update_text_bank();
        EXPECT_EQ(shown(), "zero") << wanted;
    }
    text_bank_request = 1;
    update_text_bank();
    update_text_bank();
    EXPECT_EQ(shown(), "one");
}

TEST_F(Resources, TextsWithoutAPlaceAreEmpty)
{
    File file;
    file.add<u32>(0xABCD0003, 0xFFFFFFFF, 0x38, 0x7FFFFFFF).add<u32>(0, 0, 0, 0);
    file.add<u32>(0x10001, 0x01000000).align(0x38).add_text("here", 8);
    add(0, file);
    Global<u8>(0x80118EE4) = 0;
    init_text_bank();
    std::string shown;
    for (s32 i = 0; i < 3; ++i) shown += get(text_bank_strings[i]) + '|';
    EXPECT_EQ(shown + get(option_texts[0]), "|here||");
}

TEST_F(LoadedGame, DemonstrationTextsTellTheirNumbers)
{
    init_text_bank();
    EXPECT_EQ(get(text_bank_strings[250]), "250");
    EXPECT_EQ(get(grouped_texts[text_group_first[20] + 23]), "20.23");
    EXPECT_EQ(get(option_texts[option_first_text[3] + 2]), "On");
}
