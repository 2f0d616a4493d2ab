# Reads a controller pak's file and prints its files and free pages, or what is wrong with it.
import sys
from collections import namedtuple
from struct import unpack

File = namedtuple("File", "note game company extension name content")


def read_pak(path):
    image = open(path, "rb").read()
    banks = image[58]
    assert len(image) == banks * 32768, "size"
    identity = image[32:64]
    assert all(image[at:at + 32] == identity for at in (96, 128, 192)), "copies of the identity"
    words = unpack(">16H", identity)
    assert sum(words[:14]) % 65536 == words[14] and (words[14] + words[15]) % 65536 == 0xFFF2, "sum of the identity"

    followers = {}
    for bank in range(banks):
        table = image[(1 + bank) * 256:(2 + bank) * 256]
        assert table == image[(1 + banks + bank) * 256:(2 + banks + bank) * 256], "copy of a table"
        first = 1 if bank else 2 * banks + 3
        assert table[1] == sum(table[2 * first:]) % 256, "sum of a table"
        for page in range(first, 128):
            followers[bank * 256 + page] = unpack(">H", table[2 * page:2 * page + 2])[0]

    free = [page for page, follower in followers.items() if follower == 3]
    seen = set(free)
    files = []
    for note in range(16):
        at = (2 * banks + 1) * 256 + note * 32
        game, company, page, status = unpack(">4sHHB", image[at:at + 9])
        if not any(game) or not company:
            continue
        content = b""
        while page != 1:
            assert page not in seen, "a page is used twice"
            seen.add(page)
            content += image[(page >> 8) * 32768 + (page & 255) * 256:][:256]
            page = followers[page]
        files.append(File(note, game, company, image[at + 12:at + 16], image[at + 16:at + 32], content))
    assert len(seen) == len(followers), "lost pages"
    return files, len(followers), len(free)


if __name__ == "__main__":
    files, pages, free = read_pak(sys.argv[1])
    for file in files:
        print(file.note, file.game.decode(), hex(file.company), file.extension.decode(), file.name.decode(), len(file.content),
              sum(file.content))
    print(pages, "pages,", free, "free")
