"""Prints a camera and a cube before it, and where numpy sees the corners on a screen of 320 x 240."""
import itertools
import numpy


def rotation(axis, angle):
    matrix = numpy.eye(4)
    i, j = [k for k in range(3) if k != axis]
    matrix[i, i] = matrix[j, j] = numpy.cos(angle)
    matrix[i, j], matrix[j, i] = numpy.sin(angle), -numpy.sin(angle)
    return matrix


near, far, height = 16, 2048, 1.2
lens = numpy.zeros((4, 4))
lens[0, 0], lens[1, 1] = height * 3 / 4, height
lens[2, 2], lens[2, 3] = (near + far) / (near - far), -1
lens[3, 2] = 2 * near * far / (near - far)
place = rotation(0, 0.4) @ rotation(1, 0.7)
place[3, :3] = 30, -20, -600

lens, place = (numpy.rint(matrix * 65536) / 65536 for matrix in (lens, place))
for corner in itertools.product((-100, 100), repeat=3):
    x, y, z, w = numpy.array([*corner, 1]) @ place @ lens
    print(*corner, 160 + 160 * x / w, 120 - 120 * y / w)
print(*lens.ravel(), *place.ravel())
