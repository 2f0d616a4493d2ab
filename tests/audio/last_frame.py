"""Prints the rate of a stereo WAV file, its number of frames and its last frame."""
import io
import struct
import sys
import wave

content = bytearray(open(sys.argv[1], "rb").read())
assert struct.unpack_from("<I", content, 4)[0] == len(content) - 8
is_float = content[20] == 3
content[20] = 1  # the module knows only whole numbers

with wave.open(io.BytesIO(content)) as sound:
    count = sound.getnframes()
    sound.setpos(count - 1)
    print(sound.getframerate(), count, *struct.unpack("<2f" if is_float else "<2h", sound.readframes(1)))
