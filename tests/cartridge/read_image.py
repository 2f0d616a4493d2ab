# Prints what the test put into an image, read by the places that the game knows.
import struct
import sys
import zlib

image = open(sys.argv[1], "rb").read()


def word(data, offset):
    return struct.unpack_from(">I", data, offset)[0]


boot = lambda address: address - 0x7FFFF400
main = zlib.decompressobj(-15).decompress(image[0xB0CB10:])
front_end = zlib.decompressobj(-15).decompress(image[word(image, boot(0x8002B020)):])
battle = zlib.decompressobj(-15).decompress(image[word(image, boot(0x8002B024)):])
assert (len(main), len(front_end), len(battle)) == (0x9DFA0, 0x2F650, 0xAB70)
assert word(image, 0) == 0x80371240


def resource(number, size):
    place = word(main, 0x8011B5BC - 0x80086A50 + 4 * number)
    assert word(image, boot(0x8002E580 + 4 * number)) == 32
    return image[place:place + size].hex()


print(image[0x20:0x26].decode(), main[0x80087000 - 0x80086A50:][:12].hex(), image[boot(0x80020000):][:8].hex(),
      front_end[0x803A8002 - 0x8038A400:][:2].hex(), battle[0x8038B000 - 0x8038A400:][:2].hex(),
      resource(110, 5), resource(111, 5), resource(112, 4), main[0x801234AC - 0x80086A50 + 111])
