"""Reads a frame dump: `frame_dump.py FOLDER pictures` lists its pictures, `pixels` gives all of them one after the other, and
`draws` the text about what was drawn."""
import struct
import subprocess
import sys
import threading

import numpy


def unpack(blocks):
    """Gives a stream, since a minute of pictures is gigabytes."""
    unpacker = subprocess.Popen(["zstd", "-dcq"], stdin=subprocess.PIPE, stdout=subprocess.PIPE)

    def feed():
        with unpacker.stdin as packed:
            packed.writelines(blocks)

    threading.Thread(target=feed, daemon=True).start()
    return unpacker.stdout


def read_blocks(path, header, size_at):
    """Gives the header of each block, and what all of them hold. The last one may still be on its way."""
    data = memoryview(open(path, "rb").read())
    headers, blocks, place = [], [], struct.calcsize(header)
    while place <= len(data):
        fields = struct.unpack_from(header, data, place - struct.calcsize(header))
        if place + fields[size_at] > len(data):
            break
        headers.append(fields)
        blocks.append(data[place:place + fields[size_at]])
        place += fields[size_at] + struct.calcsize(header)
    return headers, unpack(blocks)


folder, wish = sys.argv[1:]
if wish == "draws":
    headers, content = read_blocks(folder + "/draws.bin", "<4sIQ", 1)
    text = content.read()
    assert all(magic == b"VNDZ" for magic, *_ in headers) and len(headers) == text.count(b"F\t", 0, 2) + text.count(b"\nF\t")
    sys.stdout.buffer.write(text)
else:
    headers, content = read_blocks(folder + "/frames.bin", "<4s5I2Q2I", 8)
    pixels = None
    for magic, *fields, size, is_delta in headers:
        assert magic == b"VNFZ"
        change = numpy.frombuffer(content.read(fields[0] * fields[1] * 3), numpy.uint8)
        pixels = pixels + change if is_delta else change
        if wish == "pixels":
            sys.stdout.buffer.write(pixels.tobytes())
        else:
            print(*fields, is_delta)
    assert not content.read()
