# Writes a cartridge with three packed blocks of code, each with so many bytes of data behind it, and prints a checksum of each.
import random
import sys
import zlib

random.seed(1)
image = bytearray(0xB80000)
image[0x2BC20:0x2BC28] = bytes.fromhex("00B5C53400B6FEC4")  # where the game looks up the last two
for offset, size in (0xB0CB10, 0x89330), (0xB5C534, 0x25580), (0xB6FEC4, 0x9740):
    code = (random.randbytes(997) * 1000)[:size + int(sys.argv[2])]
    packer = zlib.compressobj(9, zlib.DEFLATED, -15)
    packed = packer.compress(code) + packer.flush()
    image[offset:offset + len(packed)] = packed
    print(zlib.crc32(code))
open(sys.argv[1], "wb").write(image)
