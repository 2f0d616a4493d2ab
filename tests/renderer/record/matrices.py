"""Prints random matrices as the console has them, and what numpy makes of them."""
import numpy

random = numpy.random.default_rng(1)
for _ in range(1000):
    # Not far from a rotation with a shift, so that all can be inverted.
    fixed = numpy.rint((random.uniform(-1, 1, (2, 4, 4)) + 3 * numpy.eye(4)) * 65536).astype(numpy.int64)
    a, b = fixed / 65536
    words = [*(fixed[0].ravel() >> 16), *(fixed[0].ravel() & 0xFFFF)]
    print(*words, *b.ravel(), *a.ravel(), *(a @ b).ravel(), *numpy.linalg.inv(a).ravel())
