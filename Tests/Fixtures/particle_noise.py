#!/usr/bin/env python3
"""particle_noise.py TABLE: the particles' noises at some points, with every operation rounded to 32 bits.

TABLE is the permutation as hexadecimal digits. Each line has the bits of x, y and z, a seed, a number of octaves, and the
bits of the six noises there.
"""
import math
import random
import struct
import sys
from fractions import Fraction

P = bytes.fromhex(sys.argv[1])
GRADIENTS = [(1, 1, 0), (-1, 1, 0), (1, -1, 0), (-1, -1, 0), (1, 0, 1), (-1, 0, 1), (1, 0, -1), (-1, 0, -1),
             (0, 1, 1), (0, -1, 1), (0, 1, -1), (0, -1, -1)]


class F(float):
    """A double has room to round one operation on two such numbers correctly."""
    def __new__(cls, value):
        return super().__new__(cls, struct.unpack("f", struct.pack("f", value))[0])

    def __neg__(self):
        return F(-float(self))


for name in "add", "sub", "mul", "truediv", "radd", "rsub", "rmul":
    setattr(F, f"__{name}__", lambda a, b, op=getattr(float, f"__{name}__"): F(op(a, F(b))))


def fma(a, b, c):
    return F(float(Fraction(a) * Fraction(b) + Fraction(c)))


def fourth(v):
    return (v * v) * (v * v)


def simplex1(x):
    i = math.floor(x)
    slope = lambda h, d: d * ((h & 7) + 1) * (-1 if h & 8 else 1)
    x0 = x - i
    x1 = x0 - 1
    return fma(fourth(1 - x0 * x0), slope(P[i & 255], x0), fourth(1 - x1 * x1) * slope(P[i + 1 & 255], x1)) * 0.395


def simplex2(x, y):
    s = (x + y) * 0.3660254
    i, j = math.floor(x + s), math.floor(y + s)
    t = F(i + j) * 0.21132487
    x0, y0 = x - (i - t), y - (j - t)
    total = F(0)
    for a, b, back in (0, 0, 0), (int(x0 > y0), int(x0 <= y0), 0.21132487), (1, 1, 0.42264974):
        dx, dy, h = x0 - a + back, y0 - b + back, P[i + a + P[j + b & 255] & 255]
        u, v = (dy, dx) if h & 0x3C else (dx, dy)
        weight = fma(-dy, dy, fma(-dx, dx, 0.5))
        if weight >= 0:
            total += fourth(weight) * ((-u if h & 1 else u) + v * (-2 if h & 2 else 2))
    return total * 45.23065


def simplex3(*point):
    s = (point[0] + point[1] + point[2]) * 0.33333334
    cell = [math.floor(p + s) for p in point]
    t = F(sum(cell)) * 0.16666667
    first = [p - (c - t) for p, c in zip(point, cell)]
    order = sorted(range(3), key=lambda axis: -first[axis])
    total = F(0)
    for corner, back in enumerate((0, 0.16666667, 0.33333334, 0.5)):
        i, j, k = (c + (axis in order[:corner]) for axis, c in enumerate(cell))
        dx, dy, dz = (d - int(axis in order[:corner]) + back for axis, d in enumerate(first))
        gx, gy, gz = GRADIENTS[P[P[P[k & 255] + j & 255] + i & 255] % 12]
        weight = 0.6 - dx * dx - dy * dy - dz * dz
        if weight >= 0:
            total += fourth(weight) * (dx * gx + dy * gy + dz * gz)
    return total * 32


def seeded(seed, x, y):
    s = (x + y) * 0.3660254
    i, j = math.floor(x + s), math.floor(y + s)
    t = F(i + j) * 0.21132487
    x0, y0 = x - i + t, y - j + t

    def corner(a, b, dx, dy):
        h = ((i + a) * 501125321 ^ (j + b) * 1136930381 ^ seed) * 668265261
        h ^= h >> 15
        u, v = -dx if h & 1 else dx, -dy if h & 2 else dy
        return fourth(F(max(0.5 - dx * dx - dy * dy, 0))) * (u + v * 2.4142137 if h & 4 else v + u * 2.4142137)

    a, b = (1, 0) if y0 < x0 else (0, 1)
    middle = corner(a, b, x0 - a + 0.21132487, y0 - b + 0.21132487)
    return (corner(0, 0, x0, y0) + (corner(1, 1, x0 - 0.57735026, y0 - 0.57735026) + middle)) * 38.283688


chance = random.Random(1)
bits = lambda v: struct.unpack("I", struct.pack("f", v))[0]
for line in range(403):
    x, y, z = (F(chance.uniform(-1, 1) * 10 ** (line % 5)) for _ in range(3))
    seed, octaves = chance.randrange(-2 ** 31, 2 ** 31), 1 + line % 4
    norm, plain, own = 2 - 2 ** (1 - octaves), F(0), F(0)
    for k in range(octaves):
        plain = fma(0.5 ** k, simplex2(x * 2 ** k, y * 2 ** k), plain)
        own = fma(seeded(seed + k, x * 2 ** k, y * 2 ** k), F(0.5 ** k) / norm, own)
    noises = simplex1(x), simplex2(x, y), simplex3(x, y, z), plain / norm, seeded(seed, x, y), own
    print(bits(x), bits(y), bits(z), seed, octaves, *map(bits, noises))
