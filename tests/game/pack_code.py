# Writes a cartridge with three packed blocks of code, and prints a checksum of each.
import random
import sys
import zlib

random.seed(1)
image = bytearray(0xB80000)
for offset, size in (0xB0CB10, 0x9DFA0), (0xB5C534, 0x2F650), (0xB6FEC4, 0xAB70):
    code = (random.randbytes(997) * 1000)[:size]
    packer = zlib.compressobj(9, zlib.DEFLATED, -15)
    packed = packer.compress(code) + packer.flush()
    image[offset:offset + len(packed)] = packed
    print(zlib.crc32(code))
open(sys.argv[1], "wb").write(image)
