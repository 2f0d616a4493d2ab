"""Packs a picture of ImageMagick's as the console has it, and finds it in texture memory.

textures.py pack FORMAT        prints the palette's bytes, a line for them, then the picture's
textures.py find FORMAT FILE   prints how many texels differ; the file holds texture memory
"""
import subprocess
import sys
import numpy

SIZE = 32


def make_picture(colors):
    """A gradient with a circle and a transparent square."""
    command = ["convert", "-size", f"{SIZE}x{SIZE}", "gradient:red-cyan", "-fill", "yellow", "-draw", "circle 16,16 16,3",
               "+dither", "-colors", str(colors), "-alpha", "set", "-fill", "#20408000", "-draw",
               "color 16,16 replace", "-depth", "8", "rgba:-"]
    data = subprocess.run(command, stdout=subprocess.PIPE, check=True).stdout
    return numpy.frombuffer(data, numpy.uint8).reshape(SIZE, SIZE, 4).astype(int)


def to_rgba16(colors):
    r, g, b, a = numpy.moveaxis(colors, -1, 0)
    return r >> 3 << 11 | g >> 3 << 6 | b >> 3 << 1 | a >> 7


def to_bytes(values):
    return numpy.stack([values >> 8, values & 255], -1).ravel()


def pack(kind):
    picture = make_picture(12 if kind == "ci4" else 200)
    palette = numpy.zeros(0, int)
    if kind == "rgba32":
        texels = picture.ravel()
    if kind == "rgba16":
        texels = to_bytes(to_rgba16(picture))
    if kind == "ia8":
        texels = (picture[..., 1] >> 4 << 4 | picture[..., 3] >> 4).ravel()
    if kind == "ci4":
        palette, numbers = numpy.unique(to_rgba16(picture), return_inverse=True)
        texels = (numbers[::2] << 4 | numbers[1::2]).ravel()
        palette = to_bytes(numpy.pad(palette, (0, 16 - len(palette))))
    return palette, texels


def find(kind, memory):
    """Reads texture memory texel by texel, as the console would."""
    palette, texels = pack(kind)
    texels = texels.reshape(SIZE, SIZE, -1) if kind != "ci4" else texels.reshape(SIZE, SIZE // 2, 1)
    wrong = 0
    for y, x in numpy.ndindex(texels.shape[:2]):
        swap = y % 2 * 4
        if kind == "rgba32":
            place = (y * SIZE + x) * 2 ^ swap
            found = [*memory[place:place + 2], *memory[2048 + place:2048 + place + 2]]
        else:
            size = texels.shape[2]
            place = (y * texels.shape[1] + x) * size ^ swap
            found = memory[place:place + size]
        wrong += list(found) != list(texels[y, x])
    for i, byte in enumerate(palette):
        wrong += any(memory[2048 + i // 2 * 8 + i % 2 + copy] != byte for copy in (0, 2, 4, 6))
    return wrong


if sys.argv[1] == "pack":
    for part in pack(sys.argv[2]):
        print(len(part), *part)
else:
    print(find(sys.argv[2], open(sys.argv[3], "rb").read()))
