#!/usr/bin/env python3
"""make_heron.py: paints the pictures of Examples/heron, and rigs its puppets and its lantern."""
import math
import os
import random
import subprocess

from write_mdl import MORPH_WORDS, model_bytes

FOLDER = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../Examples/heron")
SHARPNESS = 1.5  # pixels for each unit of the scene
chance = random.Random(4)


def mix(a, b, t): return tuple(x + (y - x) * t for x, y in zip(a, b))
def ramp(low, high, x): return min(max((x - low) / (high - low), 0), 1)
def ease(low, high, x): return 0.5 - 0.5 * math.cos(math.pi * ramp(low, high, x))
def still(place, angle=0): return [*place, 0, 0, 0, angle]


# Painting. Places are in the scene's units, with y upwards.

def curve(points, closed=False):
    """Runs smoothly through the points, which may have any number of coordinates."""
    around = [points[-1], *points, *points[:2]] if closed else [points[0], *points, points[-1]]
    for a, b, c, d in zip(around, around[1:], around[2:], around[3:]):
        for t in (step / 12 for step in range(12)):
            yield tuple(q + t * (r - p + t * (2 * p - 5 * q + 4 * r - s + t * (3 * (q - r) + s - p))) / 2
                        for p, q, r, s in zip(a, b, c, d))
    yield points[0 if closed else -1]


def blob(*points): return list(curve(points, True))
def oval(x, y, a, b): return [(x + a * math.cos(i * math.tau / 40), y + b * math.sin(i * math.tau / 40)) for i in range(40)]


def stroke(*points, band=(-1, 1)):
    """The outline of a stroke through (x, y, half width), or of a band of it from its right side, -1, to its left."""
    line, sides = list(curve(points)), ([], [])
    for before, (x, y, half), after in zip(line[:1] + line, line, line[1:] + line[-1:]):
        angle = math.atan2(after[1] - before[1], after[0] - before[0])
        for side, share in zip(sides, band):
            side.append((x - math.sin(angle) * half * share, y + math.cos(angle) * half * share))
    return sides[0] + sides[1][::-1]


def feather(start, end, half, sag=0):
    x, y = mix(start, end, 0.45)
    return stroke((*start, half * 0.3), (x, y - sag, half), (*end, 0.3))


class Picture:
    def __init__(self, name, left, bottom, right, top):
        self.name, self.box, self.commands = name, (left, bottom, right, top), []

    def fill(self, colour, outline):
        left, _, _, top = self.box
        corners = " ".join(f"{(x - left) * SHARPNESS:.2f},{(top - y) * SHARPNESS:.2f}" for x, y in outline)
        self.commands.append(f"fill 'rgba({colour[0]:.0f},{colour[1]:.0f},{colour[2]:.0f},{(*colour, 1)[3]})' "
                             f"polygon {corners}")

    def coordinates(self, x, y):
        left, bottom, right, top = self.box
        return (x - left) / (right - left), (top - y) / (top - bottom)

    def save(self, around):
        """What is see-through gets the colour `around`, which would else darken the edges."""
        left, bottom, right, top = self.box
        size = f"{round((right - left) * SHARPNESS)}x{round((top - bottom) * SHARPNESS)}"
        draws = [argument for command in self.commands for argument in ("-draw", command)]
        subprocess.run(["convert", "-size", size, "xc:none", *draws, "-background", around, "-alpha", "background",
                        "-strip", f"PNG32:{FOLDER}/materials/{self.name}.png"], check=True)


# Rigging.

class Skeleton:
    def __init__(self):
        self.bones, self.places = [], []

    def add(self, name, place, parent=-1, **more):
        origin = self.places[parent] if parent >= 0 else (0, 0)
        self.bones.append({"name": name, "parent": parent, "at": [place[0] - origin[0], place[1] - origin[1]], **more})
        self.places.append(place)
        return len(self.bones) - 1

    def animation(self, seconds, fps, moves, **more):
        """`moves` has for some bones a function from the time to how far they are moved, x and y, and turned."""
        def frame(bone, x, y, angle): return still((bone["at"][0] + x, bone["at"][1] + y), angle)
        count = round(seconds * fps)
        return {"fps": fps, "frameCount": count, **more, "tracks": [
            [frame(bone, *moves[i](number / fps)) for number in range(count + 1)] if i in moves else []
            for i, bone in enumerate(self.bones)]}


def along(bones, position):
    """The weights of a vertex that lies so far along a row of bones."""
    first = min(int(position), len(bones) - 2)
    share = ease(0, 1, position - first)
    return [bones[first], bones[first + 1], 0, 0], [1 - share, share, 0, 0]


class Sheet:
    """A mesh of grids, each a part of its own."""

    def __init__(self, picture):
        self.picture = picture
        self.mesh = {"material": f"materials/{picture.name}.json", "positions4": [], "blendIndices": [],
                     "blendWeights": [], "coordinates": [], "triangles": [], "parts": []}

    def grid(self, box, columns, rows, weights, place=lambda x, y: (x, y)):
        mesh, first, start = self.mesh, len(self.mesh["coordinates"]), 3 * len(self.mesh["triangles"])
        for row in range(rows + 1):
            for column in range(columns + 1):
                x, y = box[0] + (box[2] - box[0]) * column / columns, box[1] + (box[3] - box[1]) * row / rows
                mesh["positions4"].append([*place(x, y), 0, 0])
                mesh["coordinates"].append(self.picture.coordinates(x, y))
                for name, values in zip(("blendIndices", "blendWeights"), weights(x, y)):
                    mesh[name].append(values)
                if row and column:
                    corner = first + row * (columns + 1) + column
                    below = corner - columns - 1
                    mesh["triangles"] += [[below - 1, below, corner], [below - 1, corner, corner - 1]]
        mesh["parts"].append([len(mesh["parts"]), start, 3 * len(mesh["triangles"]) - start])
        return self


def save(name, model):
    with open(f"{FOLDER}/models/{name}.mdl", "wb") as file:
        file.write(model_bytes(model))


# The heron stands at the origin, and looks to the left.

INK, SLATE, PALE, CREAM = (27, 30, 54), (84, 98, 138), (176, 184, 212), (250, 236, 224)
NECK = [(-30, 385, 52), (-78, 450, 40), (-106, 515, 27), (-88, 585, 19), (-52, 645, 17), (-56, 698, 18), (-96, 724, 20)]


def paint_body():
    picture = Picture("heron", -300, -10, 240, 770)
    for colour, leg in (((38, 36, 58), [(52, 320, 13), (62, 235, 6), (72, 168, 7), (64, 140, 4.5), (48, 0, 4)]),
                        ((62, 52, 68), [(10, 320, 15), (14, 235, 6.5), (20, 165, 7.5), (14, 135, 4.5), (-8, 0, 4.2)])):
        picture.fill(colour, stroke(*leg))
    picture.fill((150, 156, 190), feather((8, 350), (15, 225), 19))
    for i in range(5):
        picture.fill(mix(INK, SLATE, i / 9), feather((90, 335 + 5 * i), (196 + 7 * i, 236 + 9 * i), 15))
    picture.fill(PALE, blob((-92, 420), (-52, 338), (30, 292), (150, 280), (140, 340), (60, 425), (-30, 462)))

    # The lantern and the moon light the neck from the front.
    for step in range(14):
        picture.fill(mix((150, 158, 194), CREAM, ease(0, 13, step)), stroke(*NECK, band=(-1 + step / 8, 1)))
    line = list(curve(NECK))
    for i in range(17, 50, 3):
        (x, y, half), (x2, y2, half2) = line[i], line[i + 2]
        picture.fill((*INK, 0.7), feather((x2 - half2 * 0.62, y2), (x - half * 0.62, y), 1.7))
    for i in range(16):
        x, y = -124 + 3.6 * i, 492 - 5.5 * i
        picture.fill(mix(CREAM, PALE, chance.random() * 0.7),
                     feather((x, y), (x + chance.uniform(-12, 20), y - chance.uniform(95, 135)), 4.2))

    picture.fill(SLATE, blob((-62, 420), (-30, 350), (60, 300), (190, 268), (150, 345), (70, 428), (-20, 462)))
    for row in range(5):
        for i in range(8):
            x, y = mix((66 - 29 * row, 322 + 17 * row), (104 - 32 * row, 378 + 19 * row), i / 7)
            length = 132 - 13 * row
            picture.fill(mix((58, 68, 108), (150, 162, 198), row / 7 + i / 18 + chance.uniform(0, 0.08)),
                         feather((x, y), (x + length * 0.84, y - length * (0.42 + 0.035 * i)), 11, -4 * (i / 7)))
    picture.fill(INK, feather((-64, 428), (-14, 346), 11, 8))
    for i in range(7):
        picture.fill((214, 218, 236, 0.8), feather((-24 + 11 * i, 455 - 4 * i), (92 + 14 * i, 368 - 9 * i), 2.2, -15))

    picture.fill((214, 140, 62), stroke((-136, 716, 8), (-200, 711, 5.5), (-272, 706, 0.6)))
    picture.fill((250, 190, 92), stroke((-136, 726, 8), (-200, 718, 6), (-278, 707, 0.6)))
    picture.fill(CREAM, blob((-158, 722), (-136, 706), (-92, 702), (-64, 716), (-80, 744), (-122, 746)))
    picture.fill((250, 190, 92), feather((-170, 723), (-130, 727), 4))
    picture.fill(INK, stroke((-134, 736, 0.6), (-108, 740, 6.5), (-80, 736, 7), (-60, 724, 2.5)))
    picture.save("#b0b8d4")
    return picture


def paint_eye():
    picture = Picture("eye", -136, 716, -112, 764)
    picture.fill(INK, oval(-124, 727, 7, 7))
    picture.fill((255, 214, 96), oval(-124, 727, 5.8, 5.8))
    picture.fill(INK, oval(-124.6, 727, 3.2, 3.2))
    picture.fill((255, 255, 255), oval(-126, 728.8, 1.1, 1.1))
    picture.fill(INK, oval(-124, 750.5, 11, 9.5))
    picture.fill((224, 210, 208), oval(-124, 752, 11, 9.5))
    picture.save("#1b1e36")
    return picture


def paint_plume():
    picture = Picture("plume", -70, 710, 90, 746)
    picture.fill(INK, stroke((-68, 729, 3.6), (0, 732, 3), (86, 733, 0.4)))
    picture.fill(INK, stroke((-68, 727, 3), (-10, 724, 2.2), (52, 718, 0.3)))
    picture.save("#1b1e36")
    return picture


def rig_heron():
    skeleton = Skeleton()
    feet = skeleton.add("feet", (0, 0))
    spine = [feet, skeleton.add("body", (20, 320), feet)]
    for i, (x, y, _) in enumerate(NECK[1:6]):
        spine.append(skeleton.add("head" if i == 4 else f"neck {i}", (x, y), spine[-1]))
    head = spine[-1]
    tip, lid = skeleton.add("tip", (-258, 708), head), skeleton.add("lid", (-124, 750), head)
    plume = [skeleton.add("plume", (-66, 728), head, flags=2)]
    for i in range(1, 6):
        plume.append(skeleton.add(f"plume {i}", (-66 + 30 * i, 728), plume[-1], flags=2))
    skeleton.bones[-1]["settings"] = {"ik": True, "ikfe": True, "ge": True, "m": 130, "tf": 22}

    heights = [250, 330, 480, 545, 610, 660, 690]
    def on_spine(x, y): return along(spine, sum(ramp(a, b, y) for a, b in zip(heights, heights[1:])))
    def on(bone): return lambda x, y: ([bone, 0, 0, 0], [1, 0, 0, 0])
    body = paint_body()
    body = Sheet(body).grid(body.box, 18, 39, on_spine).mesh
    eye = Sheet(paint_eye()).grid((-136, 716, -112, 738), 1, 1, on(head)).grid((-136, 739, -112, 764), 1, 1, on(lid)).mesh
    eye["masks"] = [{"inner": [0], "outer": [1]}]  # the lid is seen only where the eye is
    feathers = paint_plume()
    feathers = Sheet(feathers).grid(feathers.box, 20, 1, lambda x, y: along(plume, 5 * ramp(-50, 100, x))).mesh

    swell = []
    for vertex in body["positions4"]:
        x, y = vertex[0] - 10, vertex[1] - 370
        if (share := 1 - ease(70, 170, math.hypot(x * 0.8, y))) > 0:
            swell.append([x * 0.035 * share, y * 0.06 * share, 0])
            vertex[3] = len(swell)
    body["flags"] = MORPH_WORDS

    def bow(t): return ease(3, 6.5, t) - ease(9, 12, t) - 0.55 * (ease(13, 15, t) - ease(17, 20, t))
    bends = dict(zip(spine[2:], (0.13, 0.1, 0.06, -0.08, -0.1)))
    bends[tip] = -sum(bends.values())  # the lantern hangs straight
    def breath(t): return 0.5 - 0.5 * math.cos(t * math.tau / 5)
    save("heron", {
        "meshes": [body, eye, feathers], "bones": skeleton.bones,
        "chains": [{"links": [{"path": plume, "flags": 4}]}], "attachments": [{"name": "beak", "bone": tip}],
        "morphs": [{"scale": 8, "targets": [{"name": "breath", "positions": swell}]}],
        "animations": [
            skeleton.animation(20, 8, {bone: lambda t, b=bend: (0, 0, b * bow(t)) for bone, bend in bends.items()},
                               name="look"),
            skeleton.animation(5, 6, {spine[1]: lambda t: (0, 2 * breath(t), -0.008 * breath(t))}, name="breathe",
                               morphs=[[[breath(frame / 6) for frame in range(31)]]]),
            skeleton.animation(4.4, 20, {lid: lambda t: (0, -23 * (ease(2, 2.15, t) - ease(2.25, 2.5, t)), 0)},
                               name="blink")]})


def rig_reeds():
    """Pale, so that each layer can give them a colour of its own."""
    picture, kinds = Picture("reeds", 0, 0, 600, 640), 3
    for kind in range(kinds):
        x, white = 100 + 200 * kind, (255, 255, 255)
        picture.fill(white, stroke((x, 0, 4), (x + 2, 320, 3), (x, 630, 0.7)))
        for i in range(4):
            side, y = (-1) ** (i + kind), 40 + 85 * i + chance.uniform(0, 40)
            reach = side * chance.uniform(60, 92)
            picture.fill(white, stroke((x, y, 1.5), (x + reach * 0.35, y + 110, 6), (x + reach * 0.75, y + 178, 3.5),
                                       (x + reach, y + 196 - 12 * i, 0.3)))
        if kind < 2:
            picture.fill(white, stroke((x + 1, 492, 3), (x + 1, 502, 9), (x + 1, 572, 9), (x, 582, 2)))
        for i in range(22 if kind == 2 else 0):
            y = 520 + 4.6 * i
            picture.fill(white, feather((x, y), (x + chance.uniform(-8, 46) * (1.2 - i / 24), y + chance.uniform(8, 22)), 2, -5))
    picture.save("white")

    skeleton, sheet, moves = Skeleton(), Sheet(picture), {}
    for stalk in range(13):
        foot = -260 + 40 * stalk + chance.uniform(-18, 18)
        size, middle = chance.uniform(0.6, 1.05) * (1 - abs(foot) / 800), 100 + 200 * (stalk % kinds)
        lean, bones = chance.uniform(-0.05, 0.05) - foot / 2400, []
        for joint in range(3):
            bones.append(skeleton.add("", (foot, 200 * joint * size), bones[-1] if bones else -1))
            moves[bones[-1]] = lambda t, lag=foot / 170 + joint * 0.6, lean=lean: (
                0, 0, lean * 0.7 + 0.016 * math.sin(t * math.tau / 9 - lag) + 0.007 * math.sin(t * math.tau / 3 - 3 * lag))
        sheet.grid((middle - 100, 0, middle + 100, 640), 1, 10, lambda x, y: along(bones, 2 * ramp(80, 520, y)),
                   lambda x, y: (foot + (x - middle) * size, y * size))
    save("reeds", {"meshes": [sheet.mesh], "bones": skeleton.bones,
                   "animations": [skeleton.animation(9, 4, moves, name="sway")]})


def rig_lantern():
    """It hangs on a cord from the origin, swings after it, and turns slowly."""
    paper = [(36 * math.sin(a) ** 0.7, -112 - 40 * math.cos(a), ramp(0.3, math.pi - 0.3, a))
             for a in (0.3 + (math.pi - 0.6) * i / 12 for i in range(13))]
    profile = [(0, -186, -1), (4, -184, -1), (1.2, -160, -1), (15, -157, -1), (16, -151, -0.01), *paper, (16, -73, 1.01),
               (15, -67, 2), (1.1, -64, 2), (1.1, 4, 2)]  # radius, height and coordinate, from the tassel up
    sides = 24
    mesh = {"material": "materials/lantern.json", "positions": [], "normals": [], "coordinates": [], "triangles": []}
    for ring, (below, (radius, y, v), above) in enumerate(zip(profile[:1] + profile, profile, profile[1:] + profile[-1:])):
        slope = math.atan2(below[0] - above[0], above[1] - below[1])
        for side in range(sides + 1):
            x, z = math.sin(side * math.tau / sides), math.cos(side * math.tau / sides)
            mesh["positions"].append([radius * x, y, radius * z])
            mesh["normals"].append([x * math.cos(slope), math.sin(slope), z * math.cos(slope)])
            mesh["coordinates"].append([side / sides, v])
            if ring and side:
                corner = ring * (sides + 1) + side
                mesh["triangles"] += [[corner - sides - 2, corner - sides - 1, corner], [corner - sides - 2, corner, corner - 1]]
    mesh["bones"] = [1] * len(mesh["positions"])
    swings = {"se": True, "r": True, "tp": "0 -112 0", "rs": 26, "rf": 1.2, "ri": 60, "lt": True, "ltmax": 1}
    save("lantern", {"meshes": [mesh], "bones": [{"name": "cord", "settings": swings}, {"name": "paper", "parent": 0}],
                     "attachments": [{"name": "flame", "bone": 0, "at": [0, -112]}],
                     "animations": [{"name": "turn", "fps": 0.5, "frameCount": 16, "tracks": [
                         [], [[0, 0, 0, 0, frame * math.tau / 16] for frame in range(17)]]}]})


def paint_glow():
    subprocess.run(["convert", "-size", "256x256", "xc:white", "-alpha", "set", "-channel", "A", "-fx",
                    "rr = hypot(i - 127.5, j - 127.5) / 128; max(0, 1 - rr) ^ 1.5 * exp(-3 * rr)", "-strip",
                    f"PNG32:{FOLDER}/materials/glow.png"], check=True)


rig_heron()
rig_reeds()
rig_lantern()
paint_glow()
