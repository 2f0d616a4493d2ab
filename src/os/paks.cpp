/*
 * Serves the game's controller pak routines from images in memory. load_pak_image() reads and
 * repairs a file once; after that the routines work on the image, and change() alters it under the
 * lock and has save() queue it for the disk. osPfsInitPak writes an identity into the game's
 * OSPfs, by which pak_of() finds the same pak again in later calls, even when pak_folder has
 * changed. Data from the game's memory is copied before change() is called, so that the lock is
 * never held meanwhile.
 */
#include "os/paks.h"

#include "base/errors.h"
#include "base/log.h"
#include "base/save_writer.h"
#include "os/pak_image.h"

#include <algorithm>
#include <cstring>
#include <map>
#include <mutex>

namespace miravon {

using Identity = std::array<u8, 32>;

namespace {

// Path, port and identity stay as they were at loading, so an OSPfs that was filled in earlier
// still matches after resize() has put in another image.
struct Pak {
    const base::Path path;
    const s32 port;
    const Identity identity;
    PakImage image;
    bool is_copied = false;  // as it was before the game first deleted something
};

}

// Only game threads come here, one at a time. Paks stay when the folder changes: the disk may not have their last state yet.
static auto& paks = *new std::map<base::Path, Pak>;

// Held while an image changes, and while the thread that saves it takes a copy. Never while the game's memory is touched: a
// bad address ends the program there, which must still be able to save.
static std::mutex& images_mutex = *new std::mutex;

static bool has_slot(s32 port) { return ports_with_paks >> port & 1; }

static s32 banks_of(s32 port)
{
    // 0 passes through and stands for another accessory. A negative answer counts as 1, and 70
    // becomes 62.
    const s32 banks = pak_banks(port);
    return banks < 0 ? 1 : std::min(banks, s32(PakImage::max_banks));
}

static void save(Pak& pak)
{
    // The lambda refers to the pak and copies its image only when it is run, so it saves the state
    // of that moment. This needs paks to stay in the map, whose elements don't move.
    base::save_later(pak.path, [&pak] {
        const std::lock_guard lock(images_mutex);
        return pak.image.bytes();
    });
}

static std::optional<PakImage> read_image(const base::Path& path)
{
    const auto bytes = base::read_file(path);
    return bytes ? PakImage::read(*bytes) : std::nullopt;
}

static void change(Pak& pak, const auto& how)
{
    {
        // Given up before save(), whose lambda takes the same mutex.
        const std::lock_guard lock(images_mutex);
        how(pak.image);
    }
    save(pak);
}

static base::Path path_of(s32 port) { return pak_folder / ("controllerpak_" + std::to_string(port + 1) + ".mpk"); }

// What the game tells paks apart by. A file that was copied to another folder is another pak, one of another size is not.
static Identity identity_of(const PakImage& image, const base::Path& path)
{
    constexpr std::size_t serial_number_size = 24;
    Identity identity;
    std::copy_n(image.label() + 32, identity.size(), identity.begin());
    // The hash replaces the last 8 of the 32 bytes, where the image has its bank count and sums.
    // That is why the size makes no difference.
    const u64 folder = hash_value(path.parent_path());
    std::memcpy(&identity[serial_number_size], &folder, sizeof folder);
    return identity;
}

static Pak& load_pak_image(s32 port)
{
    const base::Path path = path_of(port);
    if (const auto loaded = paks.find(path); loaded != paks.end()) return loaded->second;

    // A player who deletes the file wants an empty pak, not its backup.
    std::error_code error;
    auto image = read_image(path);
    // A missing file isn't damage. It leads to an empty pak, which isn't saved here.
    bool is_damaged = !image && std::filesystem::exists(path, error);
    if (is_damaged) image = read_image(base::backup_of(path));
    const bool is_found = image.has_value();
    if (image) is_damaged |= !image->repair();
    else image.emplace(u32(port), u32(std::max(banks_of(port), 1)));

    // Braces evaluate from left to right, so identity_of() reads the image before it is moved
    // away.
    Pak& pak = paks.emplace(path, Pak{path, port, identity_of(*image, path), *std::move(image)}).first->second;
    if (is_damaged) {
        // Comes before save(), which writes to the same path.
        const base::Path kept = base::put_aside(path);
        save(pak);
        base::report_error(path.string() + " is damaged. " +
                           (is_found ? "What can be read of its files is used." : "An empty controller pak takes its place.") +
                           " The damaged file is kept as " + kept.string());
    }
    return pak;
}

// The one that was initialised, also after another has taken its place: what the game still writes is meant for it.
static Pak& pak_of(const OSPfs& pfs)
{
    // The number comes from the game's memory; the mask keeps it within the four ports.
    const s32 port = pfs.channel & 3;
    for (auto& [path, pak] : paks)
        if (pak.port == port && std::ranges::equal(pak.identity, pfs.identity)) return pak;
    return load_pak_image(port);
}

bool was_slot_exchanged(s32 port)
{
    static base::Path slots[4];
    // The first call compares with an empty path, so it gives true for a port with a pak. Going
    // from 1 bank to 2 leaves the path as it is and doesn't count.
    const base::Path file = banks_of(port) ? path_of(port) : base::Path();  // none for another accessory
    return std::exchange(slots[port], file) != file;
}

// Gives a pak the size that the player wants, if its files fit.
static void resize(Pak& pak, s32 port, s32 banks)
{
    const s32 old = s32(pak.image.banks());
    if (old == banks) return;
    PakImage resized{u32(port), u32(banks)};
    // A failure halfway spoils only the new image, and the pak keeps its own. From 2 banks to 1,
    // the files must fit in 123 pages instead of 248.
    if (!resized.take_files(pak.image)) {
        base::log("[pak] port %d: its files don't fit in %d bank(s), keeping %d", port + 1, banks, old);
        return;
    }
    base::log("[pak] port %d: %d bank(s) -> %d", port + 1, old, banks);
    change(pak, [&](PakImage& image) { image = std::move(resized); });
}

static PakImage::Name name_of(u16 company_code, u32 game_code, Ptr<u8> game_name, Ptr<u8> extension)
{
    PakImage::Name name{game_code, company_code};
    for (std::size_t i = 0; i < name.extension.size(); ++i) name.extension[i] = extension[s64(i)];
    for (std::size_t i = 0; i < name.game_name.size(); ++i) name.game_name[i] = game_name[s64(i)];
    return name;
}

s32 is_pak_present(const OSPfs& pak) { return has_slot(pak.channel & 3) ? PakOk : PakMissing; }

GAME_ROUTINE(0x80009C10, s32, osPfsInitPak)(Ptr<MessageQueue> queue, OSPfs& pfs, s32 channel)
{
    if (channel < 0 || channel > 3 || !has_slot(channel)) return PakMissing;
    pfs.status = 0;
    pfs.queue = queue;
    pfs.channel = channel;
    const s32 wanted_banks = banks_of(channel);
    if (wanted_banks == 0) return PakWrongDevice;

    Pak& pak = load_pak_image(channel);
    resize(pak, channel, wanted_banks);
    // Asked of the image, as resize() may have kept the old size.
    const s32 banks = s32(pak.image.banks());
    std::ranges::copy(pak.identity, pfs.identity);
    std::copy_n(pak.image.label(), 32, pfs.label);
    pfs.status = 1;
    pfs.version = pak.image.label()[59];
    pfs.file_count = PakImage::max_files;
    // A page is 8 blocks. One bank gives 8, 16 and 24, with data from page 5; two banks give 8, 24
    // and 40, with data from page 7.
    pfs.page_table = 8;
    pfs.page_table_copy = 8 + 8 * banks;
    pfs.file_list = 8 + 16 * banks;
    pfs.first_data_page = s32(pak.image.first_data_page());
    pfs.banks = banks;
    pfs.active_bank = 0;
    return PakOk;
}

GAME_ROUTINE(0x8000B240, s32, osPfsFreeBlocks)(OSPfs& pfs, s32& bytes)
{
    if (is_pak_present(pfs) != PakOk) return PakMissing;
    Pak& pak = pak_of(pfs);
    bytes = s32(pak.image.free_pages().size() * PakImage::page_size);
    return PakOk;
}

static bool has_file(const Pak& pak, s32 file)
{
    // The range is tested first, since name() takes any number and would read beyond the list.
    return file >= 0 && file < s32(PakImage::max_files) && pak.image.name(u32(file));
}

GAME_ROUTINE(0x8000A520, s32, osPfsFileState)(OSPfs& pfs, s32 file, OSPfsState& state)
{
    if (is_pak_present(pfs) != PakOk) return PakMissing;
    Pak& pak = pak_of(pfs);
    if (!has_file(pak, file)) return PakInvalid;
    const PakImage::Name name = pak.image.name(u32(file));
    // Counts whole pages, so a file allocated with 300 bytes shows 512.
    state.file_size = u32(pak.image.pages(u32(file)).size() * PakImage::page_size);
    state.game_code = name.game_code;
    state.company_code = name.company_code;
    for (std::size_t i = 0; i < name.extension.size(); ++i) state.extension[i] = name.extension[i];
    for (std::size_t i = 0; i < name.game_name.size(); ++i) state.game_name[i] = name.game_name[i];
    return PakOk;
}

GAME_ROUTINE(0x8000A350, s32, osPfsFindFile)
(OSPfs& pfs, u16 company_code, u32 game_code, Ptr<u8> game_name, Ptr<u8> extension, s32& file)
{
    if (is_pak_present(pfs) != PakOk) return PakMissing;
    Pak& pak = pak_of(pfs);
    const auto found = pak.image.find(name_of(company_code, game_code, game_name, extension));
    if (!found) return PakInvalid;
    file = s32(*found);
    return PakOk;
}

GAME_ROUTINE(0x8000A970, s32, osPfsAllocateFile)
(OSPfs& pfs, u16 company_code, u32 game_code, Ptr<u8> game_name, Ptr<u8> extension, s32 size, s32& file)
{
    if (is_pak_present(pfs) != PakOk) return PakMissing;
    Pak& pak = pak_of(pfs);
    const PakImage::Name name = name_of(company_code, game_code, game_name, extension);
    if (!name || size < 1) return PakInvalid;
    if (pak.image.find(name)) return PakFileExists;
    const auto room = pak.image.find_room();
    if (!room) return PakListFull;
    // Rounds up: 256 bytes take 1 page, 257 take 2. The largest s32 plus 255 still fits in u32.
    const u32 pages = (u32(size) + PakImage::page_size - 1) / PakImage::page_size;
    // With this and the test of size, create() can't fail below, so its result isn't looked at.
    if (pages > pak.image.free_pages().size()) return PakFull;
    change(pak, [&](PakImage& image) { image.create(*room, name, pages); });
    file = s32(*room);
    return PakOk;
}

GAME_ROUTINE(0x8000A700, s32, osPfsDeleteFile)
(OSPfs& pfs, u16 company_code, u32 game_code, Ptr<u8> game_name, Ptr<u8> extension)
{
    if (is_pak_present(pfs) != PakOk) return PakMissing;
    Pak& pak = pak_of(pfs);
    const auto file = pak.image.find(name_of(company_code, game_code, game_name, extension));
    if (!file) return PakInvalid;
    // The game deletes files that it takes for damaged without asking.
    if (!std::exchange(pak.is_copied, true))
        base::save_later(base::with_suffix(pak.path, ".old"), [copy = pak.image.bytes()] { return copy; });
    // The copy for the .old file was taken before this and is held by value, so it has the deleted
    // file however late it is written.
    change(pak, [&](PakImage& image) { image.remove(*file); });
    return PakOk;
}

GAME_ROUTINE(0x8000AEC4, s32, osPfsReadWriteFile)(OSPfs& pfs, s32 file, u8 flag, s32 offset, s32 size, Ptr<u8> data)
{
    if (is_pak_present(pfs) != PakOk) return PakMissing;
    Pak& pak = pak_of(pfs);
    if (!has_file(pak, file) || offset < 0 || size < 0 || offset % 32 || size % 32) return PakInvalid;
    const std::vector<u16> pages = pak.image.pages(u32(file));
    // Added as s64, because two large s32 numbers would overflow.
    if (s64(offset) + size > s64(pages.size() * PakImage::page_size)) return PakInvalid;

    // A file's pages needn't lie side by side. With offset 480 and i 40, place is 520, which is
    // byte 8 of the file's third page.
    const auto byte = [&](PakImage& image, u32 i) -> u8& {
        const u32 place = u32(offset) + i;
        return image.page(pages[place / PakImage::page_size])[place % PakImage::page_size];
    };
    if (flag != pak_write) {
        for (u32 i = 0; i < u32(size); ++i) data[i] = byte(pak.image, i);
        return PakOk;
    }
    // Copied before change() takes the lock, as a bad address in data ends the program.
    std::vector<u8> written(u32(size), 0);
    for (u32 i = 0; i < u32(size); ++i) written[i] = data[i];
    change(pak, [&](PakImage& image) {
        for (u32 i = 0; i < u32(size); ++i) byte(image, i) = written[i];
    });
    return PakOk;
}

}
