#include "cartridge/image.h"

#include "cartridge/contents.h"
#include "tests/console.h"
#include "tests/folder.h"
#include "tests/output_of.h"

#include <fstream>

using namespace cartridge;

// What the test's own subjects do; nothing in the image that is shipped.
static void (*resident)() = [] {};
static void (*front_end)() = [] {};
static void (*battle)() = [] {};
static const Subject one("test", [] { resident(); });
static const Subject two("front end test", Section::FrontEnd, [] { front_end(); });
static const Subject three("battle test", Section::Battle, [] { battle(); });

struct Element {
    f32 depth;
    Small<s16> x, y;
};

// Among the code, and with the files of tracks that the demonstration lacks: no other subject puts anything there.
constexpr Global<Element> element{0x80087000};
constexpr Global<u8[3]> colours{0x80087009};
constexpr Global<f64> ratio{0x80020000};
constexpr Global<s16> title{0x803A8002}, map{0x8038B000};

class Cartridge : public Console {
protected:
    void TearDown() override
    {
        resident = front_end = battle = [] {};
        Console::TearDown();
    }
};

static void add_everything()
{
    resident = [] {
        Element& filled = *room(element);
        filled.depth = 1.5f;
        filled.y = -2;
        put(colours, 1, 2, 3);
        put(ratio, 0.5);
        put<Ptr<u8>>(0x8008700C, free_text("text"));
        put_resource(110, File().add<u16>(0x1234).add_text("AB", 3));
        put_resource(111, File().add<u16>(0x1234).add_text("AB", 3), Bank::Models);
    };
    front_end = [] { put(title, 7); };
    battle = [] {
        put(map, 9);
        put_resource(112, File().add<f32>(1.0f));
    };
}

TEST_F(Cartridge, DataLiesWhereTheGameFindsIt)
{
    add_everything();
    write_to_memory(Section::Battle);
    EXPECT_TRUE(element->depth == 1.5f && element->x == 0 && element->y == -2);
    EXPECT_EQ(*Ptr<u32>(0x80087008), 0x00010203u);
    EXPECT_EQ(ratio, 0.5);
    EXPECT_EQ(**Ptr<Ptr<u32>>(0x8008700C), 0x74657874u);
    EXPECT_TRUE(map == 9 && title == 0);
    write_to_memory(Section::FrontEnd);
    EXPECT_TRUE(map == 0 && title == 7);
}

// Python's zlib knows nothing of this builder.
TEST_F(Cartridge, ImageHoldsTheSameData)
{
    add_everything();
    const std::vector<u8> image = build_image();
    EXPECT_TRUE(image == build_image());

    const TestFolder folder;
    const base::Path path = folder.path / "image";
    std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(image.data()), std::streamsize(image.size()));
    std::string found;
    std::getline(output_of("/usr/bin/python3 tests/cartridge/read_image.py " + path.string()), found);
    EXPECT_EQ(found, "Dravik 3fc000000000fffe00010203 3fe0000000000000 0007 0009 1234414200 1234414200 3f800000 1");
}

TEST_F(Cartridge, FaultsNameTheirSubjects)
{
    const struct {
        void (*put)();
        const char* message;
    } faults[] = {
        {[] { put<u32>(0x8002B024, 1); }, "both frame and test put something at 0x8002B024"},
        {[] { put<u32>(0x80150000, 1); }, "test puts something at 0x80150000, which no block of its section fills"},
        {[] { put(title, 1); }, "test puts something at 0x803A8002, which no block"},
        {[] { find_room(0x10000); }, "no free room in the main block for test"},
        {[] { put_on_cartridge(0xB0CB00, File().add<u32>(1, 2, 3, 4, 5)); }, "test puts a file at 0xB0CB00 into the main"},
        {[] {
             u32 noise = 1;
             const Ptr<u32> code = room<u32>(0x8009E000, 0x60000 / 4);
             for (s32 i = 0; i < 0x60000 / 4; ++i) code[i] = noise = noise * 1664525 + 1013904223;
         },
         "the main block takes .* and has room for 326180.*\n  test: 393216 bytes"},
    };
    for (const auto& fault : faults) {
        resident = fault.put;
        EXPECT_EXIT(build_image(), testing::ExitedWithCode(1), fault.message);
    }
}
