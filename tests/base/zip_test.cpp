#include "base/zip.h"

#include "tests/folder.h"
#include "tests/output_of.h"
#include "tests/zip_writer.h"

#include <gtest/gtest.h>

#include <fstream>
#include <random>

using namespace base;
using Method = ZipEntry::Method;

namespace {

constexpr std::size_t limit = 1 << 20;
constexpr Method methods[] = {Method::Stored, Method::Deflate, Method::Zstandard};

std::string letters(std::size_t count)
{
    std::minstd_rand random;
    std::string text;
    while (text.size() < count) text += char('a' + random() % 7);
    return text;
}

std::optional<ZipArchive> open(std::string_view bytes)
{
    const TestFolder folder;
    std::ofstream(folder.path / "zip", std::ios::binary) << bytes;
    return ZipArchive::from_file(folder.path / "zip");
}

// Both ways to read must agree.
std::optional<std::string> content(const ZipArchive& archive, const ZipEntry& entry)
{
    std::string pieces;
    const bool is_sound = archive.read_in_pieces(entry, [&](Bytes piece) { return pieces += text_of(piece), true; });
    const auto whole = archive.read(entry, limit);
    EXPECT_EQ(whole.has_value(), is_sound);
    if (!whole) return {};
    EXPECT_TRUE(text_of(*whole) == pieces);
    return pieces;
}

}

TEST(ByteReader, StaysFailedAndNeverWrapsAround)
{
    ByteReader reader(bytes_of("\1\2\3\4\5\6\7"));
    EXPECT_EQ(reader.u32(), 0x04030201u);
    EXPECT_EQ(reader.u16(), 0x0605);
    EXPECT_TRUE(reader);
    EXPECT_TRUE(reader.take(~std::uint64_t(0)).empty());
    reader.seek(0);
    EXPECT_EQ(reader.u8(), 0);
    EXPECT_FALSE(reader);
}

TEST(Zip, AgreesWithUnzip)
{
    const TestFolder folder;
    const std::string there = "cd " + folder.path.string() + " && ";
    std::filesystem::create_directories(folder.path / "in/deep");
    ASSERT_TRUE(write_file_safely(folder.path / "in/deep/long.txt", letters(600'000)));
    ASSERT_TRUE(write_file_safely(folder.path / "in/empty", ""));
    for (const std::string command : {"zip -qr a.zip in", "zip -qr0 a.zip in", "zip -qr -fz a.zip in",
                                      "zip -qr - in | cat > a.zip", "echo 'a comment' | zip -qrz a.zip in"}) {
        SCOPED_TRACE(command);
        output_of(there + "rm -f a.zip; " + command);
        const auto archive = ZipArchive::from_file(folder.path / "a.zip");
        ASSERT_TRUE(archive);
        std::string names, contents;
        for (const ZipEntry& entry : archive->entries()) {
            names += std::string(entry.name) + '\n';
            contents += content(*archive, entry).value_or("broken");
        }
        EXPECT_EQ(names, output_of(there + "unzip -Z1 a.zip").str());
        EXPECT_TRUE(contents == output_of(there + "unzip -p a.zip").str());
        EXPECT_FALSE(archive->find("in/deep/"));
    }
}

TEST(Zip, FindsTheLastFileOfAName)
{
    const ZipArchive archive =
        open(zip_of({{"a", "first"}, {"a", "second", Method::Zstandard}, {"B", "", Method::Zstandard}})).value();
    EXPECT_EQ(content(archive, *archive.find("a")), "second");
    EXPECT_FALSE(archive.find("b"));
    EXPECT_EQ(content(archive, *archive.find_ignoring_case("b")), "");
}

TEST(Zip, BelievesNoSize)
{
    const std::string text = letters(300'000);
    for (const Method method : methods)
        for (const std::uint32_t claimed : {0u, 299'999u, 300'000u, 300'001u, 0xFFFFFFFFu}) {
            const ZipArchive archive = open(zip_of({{"a", text, method, claimed}})).value();
            const ZipEntry& entry = archive.entries().at(0);
            EXPECT_EQ(content(archive, entry) == text, claimed == text.size()) << int(method) << ' ' << claimed;
            EXPECT_EQ(archive.read(entry, SIZE_MAX, ZipArchive::Checksum::Ignore).has_value(), claimed == text.size());
            EXPECT_FALSE(archive.read(entry, text.size() - 1));
        }
}

TEST(Zip, NeverGivesWrongBytesWhereverItIsDamaged)
{
    const std::string text = letters(200);
    for (const Method method : methods) {
        const std::string sound = zip_of({{"a", text, method}});
        for (std::size_t place = 0; place < sound.size(); ++place) {
            EXPECT_FALSE(open(std::string_view(sound).substr(0, place)));
            std::string bytes = sound;
            bytes[place] = char(~bytes[place]);
            const auto archive = open(bytes);
            if (!archive) continue;
            for (const ZipEntry& entry : archive->entries()) EXPECT_EQ(content(*archive, entry).value_or(text), text) << place;
        }
    }
}

TEST(Zip, TellsAMissingFileFromAWrongOne)
{
    const TestFolder folder;
    ASSERT_TRUE(write_file_safely(folder.path / "empty", ""));
    ASSERT_TRUE(write_file_safely(folder.path / "text", letters(100)));
    for (const std::string name : {"missing", "empty", "text", "."}) {
        ZipError error{-1};
        EXPECT_FALSE(ZipArchive::from_file(folder.path / name, &error));
        EXPECT_EQ(error, name == "missing" ? ZipError::CannotOpen : ZipError::NotAZip) << name;
    }
}
