"""Ropes that stand still, of few and of many particles, each with its picture as often as it should be there."""
import struct

from table import HEIGHT, WIDTH, Scene, Table

BLACK, RED, BLUE = (0, 0, 0), (255, 0, 0), (0, 0, 255)
PARTICLES = (2, 3, 5, 14, 50)
LEFT, LENGTH, APART = 8, 144, 16


def texture(texels):
    """One column of colours, which repeats and is not smoothed."""
    data = b"".join(bytes((*colour, 255)) for colour in texels)
    return (b"TEXV0005\0TEXI0001\0" + struct.pack("<7i", 0, 1, 1, len(texels), 1, len(texels), 0) +
            b"TEXB0003\0" + struct.pack("<8i", 1, -1, 1, 1, len(texels), 0, len(data), len(data)) + data)


def rope(particles, height, **drawn):
    """From left to right at this height, between two control points that lie beside the layer's origin."""
    return {"material": "materials/two.json", "maxcount": 100, "operator": [],
            "emitter": [{"name": "boxrandom", "rate": 0, "instantaneous": particles, "distancemax": (0, 0, 0)}],
            "initializer": [{"name": "lifetimerandom", "min": 1e6, "max": 1e6}, {"name": "sizerandom", "min": 8, "max": 8},
                            {"name": "mapsequencebetweencontrolpoints", "count": particles}],
            "controlpoint": [{"offset": (LEFT, height, 0)}, {"offset": (LEFT + LENGTH, height, 0)}],
            "renderer": [{"name": "rope", **drawn}]}


def row(table, repeats, telling=False, **drawn):
    files = {"materials/two.tex": texture([RED, BLUE]),
             "materials/two.json": {"passes": [{"shader": "genericparticle", "textures": ["two"], "blending": "translucent",
                                                "cullmode": "nocull", "depthtest": "disabled", "depthwrite": "disabled"}]}}
    layers, pixels = [], {}
    for line, particles in enumerate(PARTICLES, 1):
        files[f"particles/{particles}.json"] = rope(particles, HEIGHT - APART * line, uvscale=repeats, **drawn)
        layers.append({"particle": f"particles/{particles}.json"})
        pixels.update({(x, APART * line - 8): BLACK for x in range(LEFT, WIDTH, 30)})
        half = LENGTH / repeats / 2  # the length of each colour
        for i in range(int(2 * repeats)):
            pixels[int(LEFT + half * (i + 0.5)), APART * line] = (RED, BLUE)[i % 2]
    table.row(f"{repeats} pictures {drawn or ''}", Scene(layers, files=files), pixels=pixels, telling=telling)


def begins_again(table):
    """A picture that fills a part of its texture and has smaller levels. It is white at both ends, so also where they meet."""
    shades = [255] * 12 + [0] * 72 + [255] * 12 + [0] * 32
    levels = [b"".join(bytes((sum(shades[row:row + (1 << i)]) >> i,) * 3 + (255,)) for row in range(0, 128, 1 << i)) for i in range(8)]
    data = b"".join(struct.pack("<5i", 1, 128 >> i, 0, len(level), len(level)) + level for i, level in enumerate(levels))
    files = {"materials/part.tex": (b"TEXV0005\0TEXI0001\0" + struct.pack("<7i", 0, 2, 1, 128, 1, 96, 0) +
                                    b"TEXB0003\0" + struct.pack("<3i", 1, -1, len(levels)) + data),
             "materials/two.json": {"passes": [{"shader": "genericparticle", "textures": ["part"], "blending": "translucent",
                                                "cullmode": "nocull", "depthtest": "disabled", "depthwrite": "disabled"}]},
             "particles/rope.json": rope(2, 45, uvscale=2.7)}
    meets = [int(LEFT + LENGTH / 2.7 * i) for i in (1, 2)]
    table.row("no line where a picture begins again", Scene([{"particle": "particles/rope.json"}], files=files), telling=True,
              pixels={(x + aside, HEIGHT - 45): (255,) * 3 for x in meets for aside in range(-2, 3)})


def bends(table, width):
    """A half transparent zigzag. Where it turns it lies there once, and is as bright as elsewhere."""
    ups = [(20 + 15 * i, 60 - 30 * (i % 2)) for i in range(9)]
    zigzag = {"material": "materials/plain.json", "maxcount": 100, "operator": [],
              "emitter": [{"name": "boxrandom", "rate": 0, "instantaneous": 1, "distancemax": (0, 0, 0), "origin": (*up, 0)} for up in ups],
              "initializer": [{"name": "lifetimerandom", "min": 1e6, "max": 1e6}, {"name": "sizerandom", "min": width, "max": width},
                              {"name": "alpharandom", "min": 0.5, "max": 0.5}],
              "renderer": [{"name": "rope"}]}
    files = {"particles/zigzag.json": zigzag,
             "materials/plain.json": {"passes": [{"shader": "genericparticle", "textures": ["util/white"], "blending": "translucent",
                                                  "cullmode": "nocull", "depthtest": "disabled", "depthwrite": "disabled"}]}}
    outwards = {30: 1, 60: -1}
    pixels = {(x + aside, HEIGHT - up + outwards[up] * out): (128, 128, 128)
              for x, up in ups[1:-1] for aside in range(-2, 3) for out in range(4)}
    table.row(f"bends of a rope {width} wide", Scene([{"particle": "particles/zigzag.json"}], files=files), pixels=pixels, telling=True)


table = Table("ropes")
for repeats in (0.5, 1, 1.5, 2, 3, 4, 5, 6.5, 8):
    row(table, repeats, telling=repeats in (1.5, 8))
    row(table, repeats, subdivision=0)
    row(table, repeats, subdivision=9)
    row(table, repeats, uvscrolling=True)
begins_again(table)
for width in (12, 18): bends(table, width)
table.play()
