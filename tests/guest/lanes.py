"""Writes random values into a big-endian memory and prints them, then the bytes that lie there."""
import random
import struct

memory = bytearray(4096)
chosen = random.Random(1)
for _ in range(20000):
    width, form = chosen.choice([(1, ">B"), (2, ">H"), (4, ">I"), (8, ">Q")])
    offset = chosen.randrange(0, len(memory), width)
    value = chosen.getrandbits(8 * width)
    struct.pack_into(form, memory, offset, value)
    print(width, offset, value)
print(0, 0, 0)
print(*memory)
