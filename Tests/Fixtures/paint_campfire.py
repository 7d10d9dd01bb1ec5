#!/usr/bin/env python3
"""paint_campfire.py: paints the pictures of Examples/campfire anew, with ImageMagick."""
import math
import os
import random
import struct
import subprocess

os.chdir(os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../Examples/campfire/materials"))
chance = random.Random(7)
LATTICE = [chance.random() for _ in range(4096)]


def noise(x, y, octaves=3):
    """Smooth, from 0 to 1."""
    total = 0
    for octave in range(octaves):
        i, j = math.floor(x), math.floor(y)
        u, v = (t * t * (3 - 2 * t) for t in (x - i, y - j))
        corner = lambda a, b: LATTICE[(i + a) % 64 + (j + b) % 64 * 64]
        row = lambda b: corner(0, b) * (1 - u) + corner(1, b) * u
        total += (row(0) * (1 - v) + row(1) * v) / 2 ** octave
        x, y = 2 * x + 11, 2 * y + 5
    return total / (2 - 2 ** (1 - octaves))


def step(low, high, x):
    t = min(max((x - low) / (high - low), 0), 1)
    return t * t * (3 - 2 * t)


def mix(a, b, share):
    return tuple(p + (q - p) * share for p, q in zip(a, b))


def paint(width, height, colour, *arguments):
    """colour(x, y) gives red, green, blue and alpha, for x and y from 0 to 1; ImageMagick goes on from there."""
    places = (((x + 0.5) / width, (y + 0.5) / height) for y in range(height) for x in range(width))
    data = bytes(round(255 * min(max(part, 0), 1)) for place in places for part in colour(*place))
    return subprocess.run(["convert", "-size", f"{width}x{height}", "-depth", "8", "rgba:-", "-strip", *arguments],
                          input=data, stdout=subprocess.PIPE, check=True).stdout


def shape(colour, points):
    return ["-fill", "rgba(%f,%f,%f,%f)" % (*(255 * part for part in colour[:3]), (*colour, 1)[3]),
            "-draw", "polygon " + " ".join("%.1f,%.1f" % point for point in points)]


def blob(x, y, width, height, rough=0.0):
    seed = chance.random() * 50
    reach = lambda a: 1 + rough * (noise(seed + math.cos(a), seed + math.sin(a), 2) - 0.5)
    return [(x + width * reach(a) * math.cos(a), y + height * reach(a) * math.sin(a))
            for a in (math.tau * i / 28 for i in range(28))]


def pine(x, foot, height):
    side = []
    for i in range(1, 30):
        reach = height * 0.2 * (i / 30) ** 0.9 * (1 if i % 2 else 0.45) * chance.uniform(0.8, 1.15)
        side.append((reach, foot - height + height * (i + 1.2 * (i % 2)) / 31))
    side.append((height * 0.012, foot))
    return [(x, foot - height)] + [(x + r, y) for r, y in side] + [
        (x - r * chance.uniform(0.8, 1.2), y) for r, y in reversed(side)]


def sky(x, y):
    colour = mix((0.012, 0.018, 0.06), (0.09, 0.17, 0.27), step(0, 0.75, y) ** 1.5)
    band = math.exp(-((y - 0.62 + 0.62 * x) / 0.11) ** 2) * noise(9 * x, 6 * y, 4) ** 2
    return (*mix(colour, (0.42, 0.4, 0.58), 0.5 * band), 1)


def ground(x, y):
    depth = step(0.66, 1, y)
    lit = 1 / (1 + (((x - 0.5) / 0.13) ** 2 + ((y - 0.82) / 0.06) ** 2)) ** 1.2
    grain = 0.55 + 0.9 * noise(40 * (x - 0.5) / (0.4 + depth), 130 * y, 3)
    colour = mix((0.008, 0.014, 0.022), (0.62 * grain, 0.27 * grain, 0.08 * grain), lit)
    return (*colour, step(0, 0.012, y - 0.69 - 0.02 * noise(5 * x, 3)))


def night():
    drawn = []
    for _ in range(700):
        x, y, size = chance.uniform(0, 1920), chance.uniform(0, 700), 0.3 + chance.random() ** 7
        drawn += shape((0.85, 0.9, 1, chance.uniform(0.2, 0.9) * (1 - y / 800)), blob(x, y, size, size))
    ridge = [(x, 690 - 230 * noise(x / 420, 9, 5)) for x in range(0, 1921, 6)]
    drawn += shape((0.04, 0.075, 0.135), ridge + [(1920, 1080), (0, 1080)])
    for colour, foot, count, height in ((0.022, 0.045, 0.08), 735, 150, 120), ((0.012, 0.024, 0.044), 775, 60, 210):
        for _ in range(count):
            drawn += shape(colour, pine(chance.uniform(0, 1920), foot, height * chance.uniform(0.6, 1.1)))
        drawn += shape(colour, [(0, foot - 20), (1920, foot - 20), (1920, 1080), (0, 1080)])
    paint(960, 540, ground, "-resize", "200%", "ground.miff")
    drawn += ["ground.miff", "-composite"]
    for x, foot, height in (40, 960, 940), (235, 880, 690), (400, 815, 430), (1530, 820, 470), (1700, 890, 760), (1890, 980, 990):
        drawn += shape((0.006, 0.01, 0.016), pine(x, foot, height))
    paint(480, 270, sky, "-depth", "16", "-resize", "400%", *drawn, "-quality", "92", "night.jpg")
    os.remove("ground.miff")


def hearth():
    drawn = []

    def stones(angles):
        for angle in angles:
            x, y, size = 256 + 188 * math.cos(angle), 165 + 48 * math.sin(angle), chance.uniform(27, 37)
            lit = 0.62 - 0.34 * math.sin(angle)
            for k in range(10):
                t = k / 9
                colour = mix((0.03, 0.02, 0.025), (0.85 * lit, 0.42 * lit, 0.18 * lit), t ** 1.5)
                drawn.extend(shape(colour, blob(x - 11 * t * math.cos(angle), y - 11 * t, size * (1 - 0.5 * t),
                                                0.68 * size * (1 - 0.62 * t), 0.3)))

    stones(math.pi + math.pi * (i + 0.5) / 9 for i in range(9))
    for k in range(12):
        drawn += shape(mix((0.12, 0.03, 0.01), (1, 0.45, 0.08), (k / 11) ** 2), blob(256, 168, 160 - 8 * k, 36 - 2 * k, 0.4))
    for foot, top in ((150, 160), (268, 62)), ((368, 162), (240, 58)), ((135, 188), (290, 96)), ((378, 190), (222, 98)), ((240, 205), (262, 84)):
        length = math.dist(foot, top)
        across = ((top[1] - foot[1]) / length, (foot[0] - top[0]) / length)
        along = lambda t, side: tuple(p + a * side for p, a in zip(mix(foot, top, t), across))
        for colour, half in ((0.5, 0.17, 0.04), 16), ((0.13, 0.055, 0.03), 14), ((0.06, 0.03, 0.02), 8):
            drawn += shape(colour, [along(0, -half), along(-0.04, 0), along(0, half), along(1, 0.7 * half), along(1, -0.7 * half)])
        for _ in range(26):
            t, side = chance.uniform(0.15, 0.92), chance.uniform(-10, 10)
            drawn += shape((1, 0.4, 0.06, 0.7 * t), [along(t, side), along(t + 0.03, side + 0.6), along(t + 0.07, side)])
    stones(math.pi * (i + 0.5) / 8 for i in range(8))
    paint(512, 256, lambda x, y: (0, 0, 0, 0), *drawn, "-blur", "0x0.6", "-depth", "8", "hearth.png")


def tongue(x, y, age):
    """A flame that stretches, tears and goes out."""
    height = 1 - y
    sway = (noise(2.5 * x + 3, 2.5 * y + 2.5 * age) - 0.5) * (0.15 + 0.6 * height)
    width = 0.3 * math.sin(math.pi * min(height / 0.94, 1) ** 0.55) + 1e-3
    body = 1 - abs(x - 0.5 + sway) / width
    heat = step(0, 0.9, body - (0.25 + 0.75 * age) * noise(6 * x, 4 * y + 4 * age)) * step(0.02, 0.2, height)
    return (1, 0.55 + 0.45 * heat, 0.3 + 0.7 * heat, heat * step(0, 0.08, min(x, 1 - x, y)))


def flames(side=512, across=4):
    sheet = paint(side, side, lambda x, y: tongue(x * across % 1, y * across % 1,
                                                  (int(y * across) * across + int(x * across)) / across ** 2), "png32:-")
    cell = side // across
    frames = b"".join(struct.pack("<i7f", 0, 0.05, i % across * cell, i // across * cell, cell, 0, 0, cell)
                      for i in range(across ** 2))
    with open("flames.tex", "wb") as out:
        out.write(b"TEXV0005\0TEXI0001\0" + struct.pack("<7i", 0, 6, side, side, side, side, 0) + b"TEXB0003\0" +
                  struct.pack("<8i", 1, 13, 1, side, side, 0, len(sheet), len(sheet)) + sheet +
                  b"TEXS0003\0" + struct.pack("<3i", across ** 2, cell, cell) + frames)


def away(x, y):
    return math.hypot(2 * x - 1, 2 * y - 1)


night()
hearth()
flames()
paint(128, 128, lambda x, y: (1, 1, 1, step(1, 0.1, away(x, y)) * step(0.2, 0.9, noise(5 * x, 5 * y, 4))), "png32:smoke.png")
paint(128, 128, lambda x, y: (1, 1, 1, step(1, 0, away(x, y)) / (1 + 14 * away(x, y) ** 2)), "png32:glow.png")
paint(16, 64, lambda x, y: (1, 1, 1, step(1, 0, abs(2 * x - 1) / (1 - 0.7 * y)) * (1 - y) ** 1.5), "png32:streak.png")
