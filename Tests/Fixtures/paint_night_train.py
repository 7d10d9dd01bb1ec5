#!/usr/bin/env python3
"""paint_night_train.py: paints the pictures of Examples/night-train anew. Places are counted from the top left of its
canvas, 720 x 1080; each picture is the strip of it that its layer covers."""
import math
import os
import random
import subprocess

FOLDER = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../Examples/night-train/materials")
WIDTH, RAILS, WATER = 720, 640, 880
chance = random.Random(27)


def paint(name, top, height, *words, width=WIDTH):
    """Everything is drawn twice as large, for smooth edges. A list among the words is a drawing."""
    command = ["convert", "-size", f"{2 * width}x{2 * height}", "xc:none"]
    for word in words:
        command += ["-draw", f"scale 2,2 translate 0,{-top} " + " ".join(word)] if isinstance(word, list) else [word]
    subprocess.run([*command, "-resize", "50%", "-strip", "-depth", "8", f"png32:{FOLDER}/{name}.png"], check=True)


def polygon(points):
    return "polygon " + " ".join(f"{x:.1f},{y:.1f}" for x, y in points)


def shade(top, *stops):
    """Colours what was drawn so far from top to bottom; each stop is a height and a colour."""
    places = " ".join(f"0,{2 * (y - top)} {colour}" for y, colour in stops)
    return "-channel", "RGB", "-sparse-color", "barycentric", places, "+channel"


def glow(x, y, radius, colour, strength, rings=60):
    """Discs over each other, so faint and many that no edge shows."""
    return [f"fill rgba({colour},{strength * 3 * (1 - ring / rings) ** 2 / rings:.4f}) "
            f"circle {x},{y} {x + radius * (ring + 1) / rings:.1f},{y}" for ring in range(rings)]


def ridge(corners, roughness):
    points = list(corners)
    for _ in range(5):
        middles = [((a + c) / 2, (b + d) / 2 + chance.uniform(-1, 1) * roughness * (c - a))
                   for (a, b), (c, d) in zip(points, points[1:])]
        points = [point for pair in zip(points, middles) for point in pair] + points[-1:]
    return points


def pine(x, foot, height):
    tiers = max(5, int(height / 14))
    sides = []
    for side in (-1, 1):
        sides.append([])
        for tier in range(1, tiers + 1):
            reach, y = 0.21 * height * tier / tiers * chance.uniform(0.75, 1.15), foot - height * (1 - tier / tiers)
            sides[-1] += [(x + side * reach, y + chance.uniform(0, 3)), (x + side * reach * 0.4, y - 1)]
    return polygon([(x, foot - height), *sides[0], *reversed(sides[1])])


stars = [f"fill rgba(225,232,255,{chance.uniform(0.25, 1) * (1 - y / 560):.2f}) circle {x},{y} {x + size:.2f},{y}"
         for x, y, size in ((chance.randrange(WIDTH), chance.randrange(520), chance.choice([0.4, 0.5, 0.5, 0.7, 1.2]))
                            for _ in range(520))]
paint("sky", 0, 720, "(", "-size", "1440x480", "gradient:#070b26-#16215a", "-size", "1440x420", "gradient:#16215a-#54478f",
      "-size", "1440x300", "gradient:#54478f-#e08a8a", "-size", "1440x240", "gradient:#e08a8a-#ffc994", "-append", ")",
      "-composite", stars, glow(490, 215, 330, "150,165,255", 0.8, 110),
      glow(490, 215, 130, "255,240,215", 1.6), ["fill #fff5de circle 490,215 536,215 fill rgba(190,180,185,0.22)",
      "circle 474,200 486,200 circle 505,226 514,226 circle 481,236 487,236 circle 503,193 508,193"])

far = ridge([(0, 520), (130, 430), (290, 570), (420, 590), (600, 470), (720, 530)], 0.16)
paint("peaks", 400, 480, [polygon([(0, WATER), *far, (WIDTH, WATER)])], *shade(400, (420, "#403c80"), (760, "#d495a8")))

near = ridge([(0, 590), (160, 660), (340, 790), (520, 700), (720, 570)], 0.1)
paint("hills", 540, 340, [polygon([(0, WATER), *near, (WIDTH, WATER)])] +
      [pine(x, y + 5, chance.uniform(12, 26)) for x, y in near], *shade(540, (570, "#272a63"), (880, "#86689f")))

ripples = [f"fill rgba({colour},{chance.uniform(0.15, 0.6):.2f}) ellipse {x:.0f},{y:.0f} {(y - 850) * chance.uniform(0.08, 0.3):.0f},0.9 0,360"
           for colour, middle, spread, count in (("255,240,220", 490, 0.2, 110), ("240,170,180", 300, 1.3, 90))
           for y in (chance.uniform(WATER + 3, 1080) for _ in range(count))
           for x in [middle + chance.gauss(0, spread * (y - 820))]]
piers = [f"fill rgba(20,20,60,{0.5 * (1 - (y - WATER) / 170):.2f}) rectangle {x + sway - 13:.1f},{y} {x + sway + 13:.1f},{y + 1.5}"
         for x in range(60, WIDTH, 120) for y in range(WATER, 1050, 2) for sway in [chance.gauss(0, 1 + (y - WATER) / 40)]]
paint("river", WATER, 200, "(", "-size", "1440x400", "gradient:#9273a6-#161a48", ")", "-composite", piers, ripples)

arches = [(-60, RAILS), (WIDTH + 60, RAILS)]
for middle in range(WIDTH, -1, -120):
    bow = [(middle + 51 * math.cos(step * math.pi / 24), RAILS + 74 - 51 * math.sin(step * math.pi / 24)) for step in range(25)]
    arches += [(middle + 46, WATER + 2), *bow, (middle - 46, WATER + 2)]
paint("viaduct", 630, 252, [polygon(arches)], *shade(630, (RAILS, "#121438"), (WATER, "#3b3570")),
      [f"fill #6f6aa8 rectangle 0,{RAILS} {WIDTH},{RAILS + 0.6} fill #2b2c5e rectangle 0,{RAILS + 11} {WIDTH},{RAILS + 12.5}"])

bank = ridge([(0, 960), (170, 1010), (330, 1075), (520, 1070), (720, 980)], 0.08)
paint("pines", 560, 520, ["fill #070920", polygon([(0, 1080), *bank, (WIDTH, 1080)])] +
      [pine(*tree) for tree in ((20, 1000, 420), (92, 1010, 280), (150, 1030, 170), (205, 1045, 95), (705, 1010, 340),
                                (640, 1035, 200), (590, 1055, 110))])

coaches = range(10, 190, 46)
windows = [f"rectangle {x + 4 + 6.4 * i:.1f},29 {x + 7.6 + 6.4 * i:.1f},33.5" for x in coaches for i in range(6)]
beam = [polygon([(230, 33), (230 + far, 33 - far / 9), (230 + far, 33 + far / 9)]) for far in range(12, 86, 3)]
paint("train", 0, 60, ["fill rgba(255,230,170,0.06)", *beam,
      "fill #ffb552 stroke #ffb552 stroke-width 3", *windows], "-channel", "RGBA", "-blur", "0x4", "+channel",
      ["fill #0d0f2c", *(f"roundrectangle {x},25 {x + 43},39 2,2" for x in coaches), "rectangle 12,36 230,39.5",
       "roundrectangle 194,23 207,39 1,1 roundrectangle 205,28 232,38 3,3 rectangle 224,21 227,30 circle 215,28 217.5,28",
       "fill #ffd98c", *windows, "rectangle 198,27 203,31"],
      glow(233, 33, 16, "255,235,190", 2, 16), ["fill white circle 233,33 234.6,33"], width=320)
