# Reads the game's notes in a controller pak's file, knowing only their format. Prints each profile's note, name, laps and what
# else its player has chosen and driven, and each ghost's note, driver, time, and the first things that its driver did.
import sys
import zlib
from itertools import groupby
from pathlib import Path
from struct import unpack

sys.dont_write_bytecode = True
sys.path.insert(0, str(Path(__file__).parents[2] / "os"))
from pak import read_pak

CHARACTERS = "?" * 15 + " 0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ!\"#'*+,-./:=?@"

# Where the first checksum stands, the bytes that it covers, and how many such sections follow each other.
SECTIONS = [(0, 24, 1), (0x1C, 21, 1), (0x38, 11, 1), (0x48, 16, 1), (0x5C, 12, 1), (0x6C, 16, 1), (0x80, 8, 1), (0x8C, 92, 12),
            (0x50C, 60, 4), (0x60C, 8, 8), (0x66C, 20, 1), (0x684, 24, 4), (0x6F4, 72, 1), (0x740, 12, 13)]


def spell(characters):
    return "".join(CHARACTERS[character] for character in characters.rstrip(b"\0"))


def checksum(data):
    total = 0
    for byte in data:
        steps = [total - byte, total | byte, total & byte, total ^ byte, total * byte, total // max(byte, 1)]
        total = (steps[byte % 8] if byte % 8 < 6 else total + byte) % 2**32
    return total


def describe_profile(block):
    assert len(block) == 9 * 256 and block[12] == 16, "size and version"
    for first, size, count in SECTIONS:
        for at in range(first, first + count * (4 + size), 4 + size):
            assert int.from_bytes(block[at:at + 4], "big") == checksum(block[at + 4:at + 4 + size]), f"checksum at {at:#x}"
    name = block[13:26].split(b"\0")[0].decode()
    races = sum(int.from_bytes(block[at + 0x46:at + 0x48], "big") for at in range(0x8C, 0x50C, 96))
    facts = [f"{block[0x50]} laps", block[0x2D] != 10 and f"effects {block[0x2D]}", block[0x2F] and "mono",
             block[0x3C] == 25 and "throttle on the stick",
             races and f"races {races}", block[0x6FD] and f"of a series {block[0x6FD]}"]
    return ", ".join([name, *filter(None, facts)])


def describe_ghost(file):
    time, packed_size, size, packed_sum, plain_sum = unpack(">f4I", file[0x38:0x4C])
    assert file[4] == 0x11 and int.from_bytes(file[:4], "big") == checksum(file[4:0x44]) and not any(file[0x4C:0x58]), "head"
    packed = file[0x58:0x58 + packed_size]
    samples = zlib.decompress(packed, -15)
    assert (len(samples), checksum(packed), checksum(samples)) == (size, packed_sum, plain_sum), "samples"
    packer = zlib.compressobj(9, zlib.DEFLATED, -10, 4)
    assert packer.compress(samples) + packer.flush() == packed, "packing"
    steering, pedals = unpack(f"{size // 3}b", samples[size // 3:size // 3 * 2]), samples[size // 3 * 2:]
    moves = [f"{stick}/{pedal:02x}" for (stick, pedal), _ in groupby(zip(steering, pedals))]
    return ", ".join([file[0x16:0x23].split(b"\0")[0].decode(), f"{time:.0f} s", *moves[:4]])


for file in read_pak(sys.argv[1])[0]:
    if spell(file.extension) == "P":
        print(f"[{spell(file.name)}] {describe_profile(file.content)}")
    elif spell(file.extension) == "G":
        print(f"[{spell(file.name)}] {describe_ghost(file.content)}")
