#!/usr/bin/env python3
"""paint_examples.py: paints the pictures of the small wallpapers in Examples/ anew."""
import math
import os
import struct
import subprocess

EXAMPLES = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../Examples")


def pixels(width, height, colour):
    """colour(x, y) gives red, green, blue and alpha from 0 to 1, for x and y from 0 to 1."""
    places = ((x / (width - 1), y / (height - 1)) for y in range(height) for x in range(width))
    return b"".join(bytes(round(255 * min(max(part, 0), 1)) for part in colour(*place)) for place in places)


def packed(width, height, data):
    return subprocess.run(["convert", "-size", f"{width}x{height}", "-depth", "8", "rgba:-", "-strip", "-define",
                           "png:compression-level=9", "png:-"], input=data, stdout=subprocess.PIPE, check=True).stdout


def png(name, width, height, colour):
    with open(f"{EXAMPLES}/{name}.png", "wb") as out:
        out.write(packed(width, height, pixels(width, height, colour)))


def tex(name, stored, shown, data, frames=()):
    """A texture whose picture may be smaller than what is stored, with (seconds, x, y, width, height) for each frame."""
    data = packed(*stored, data)
    with open(f"{EXAMPLES}/{name}.tex", "wb") as out:
        out.write(b"TEXV0005\0TEXI0001\0" + struct.pack("<7i", 0, 6 if frames else 2, *stored, *shown, 0))
        out.write(b"TEXB0003\0" + struct.pack("<8i", 1, 13, 1, *stored, 0, len(data), len(data)) + data)
        if frames:
            out.write(b"TEXS0003\0" + struct.pack("<3i", len(frames), *frames[0][3:]))
        for seconds, x, y, width, height in frames:
            out.write(struct.pack("<i7f", 0, seconds, x, y, width, 0, 0, height))


def hump(x):
    return math.sin(math.pi * x)


def inside(x, y):
    """1 in the middle of an oval, 0 at its edge, less than 0 beyond."""
    return 1 - math.hypot(2 * x - 1, 2 * y - 1)


png("postcards/materials/card", 48, 32, lambda x, y: (x, y, 0.4 + 0.4 * (x > 0.7 and y < 0.3), 1))
png("postcards/materials/leaf", 60, 44, lambda x, y: (0.9, 0.5, 0.1, hump(x) * hump(y) * (0.3 + 0.7 * x)))
png("stained-glass/materials/sunset", 320, 180, lambda x, y: (0.9 - 0.3 * y, 0.2 + 0.7 * y, x, 1))
png("stained-glass/materials/pane", 56, 40, lambda x, y: (x, 1 - x, y, 1))
png("afterglow/materials/lamp", 96, 96, lambda x, y: (hump(x) * hump(y), 0.8 * hump(x), 0.2 + 0.5 * y, 1))
png("afterglow/materials/spark", 48, 48, lambda x, y: (hump(x) * hump(y), 0.5 * hump(x), 0.3 * y, 1))
png("still-water/materials/shore", 320, 180, lambda x, y: (0.2 + 0.5 * x, 0.3 + 0.3 * y, 0.8 - 0.4 * x, 1))
png("still-water/materials/boat", 64, 48, lambda x, y: (0.8, 0.3 * y, x, y > abs(2 * x - 1)))
png("window/materials/hills", 160, 90, lambda x, y: (0.2, 0.9 - 0.4 * x, 0.9 - 0.8 * y, 1))
png("window/materials/sea", 160, 90, lambda x, y: (0.1 + 0.3 * y, 0.4, 0.5 + 0.5 * x, 1))
png("window/materials/flowers", 40, 40, lambda x, y: (1, x, y, hump(x) * hump(y)))
png("panorama/materials/coast", 640, 180, lambda x, y: (x, 0.9 - 0.6 * y, 0.4 + 0.5 * hump(x), 1))
png("lantern/materials/flame", 40, 40, lambda x, y: (0.6, 0.4, 0.2, 1))
png("sunspot/materials/sun", 160, 120, lambda x, y: (0.8 * x, 0.7 * y, 0.8 - 0.8 * x, 1))
png("wildflower/materials/meadow", 320, 180, lambda x, y: (0.5 + 0.4 * hump(x), 0.9 - 0.3 * y, 0.9 - 0.6 * y, 1))
png("wildflower/materials/masks/hill", 320, 180, lambda x, y: 3 * (min(max(6 * (y - 0.75 + 0.25 * hump(x)), 0), 1),) + (1,))
png("wildflower/materials/petal", 36, 56, lambda x, y: (1, 1 - 0.6 * y, 1 - 0.3 * y, 5 * inside(x, y)))
png("wildflower/materials/heart", 36, 36, lambda x, y: (0.9, 0.5 + 0.4 * hump(x) * hump(y), 0.1, 5 * inside(x, y)))


def beside(left, right, height):
    """Two pictures of that height in one."""
    rows = lambda picture: [picture[i:i + len(picture) // height] for i in range(0, len(picture), len(picture) // height)]
    return b"".join(a + b for a, b in zip(rows(left), rows(right)))


UNSEEN = bytes([255, 0, 255, 255])
page = beside(pixels(100, 60, lambda x, y: (x, y, 0.5, 1)), UNSEEN * 28 * 60, 60) + UNSEEN * 128 * 4
tex("flipbook/materials/page", (128, 64), (100, 60), page)
poses = beside(pixels(32, 32, lambda x, y: (y, 0.2, 0.2, 1)), pixels(32, 32, lambda x, y: (0.2, 0.2, y, 1)), 32)
tex("flipbook/materials/runner", (64, 32), (64, 32), poses, [(0.5, 0, 0, 32, 32), (0.5, 32, 0, 32, 32)])
