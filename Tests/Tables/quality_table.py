"""What is for quality alone changes nothing else: glows, the user's colours, the size of the canvas and of the screen."""
import struct

from table import NEUTRAL, PLAIN, Scene, Table
from stagehand import png

BLACK, WHITE = (0, 0, 0), (255, 255, 255)
HDR = 4  # of post-processing: layers may be brighter than white
STRONG = [{"colours": (50, 70, 50, 50)}]  # contrast: 1.4 times as far from the middle


def card(x, y, width, height, **how):
    return {"image": "models/util/solidlayer.json", "origin": (x, y, 0), "size": (width, height), **how}


def moving():
    """Keeps the frames coming, and cannot be seen."""
    turn = [{"frame": 0, "value": 0}, {"frame": 60, "value": 6}]
    still = [{"frame": 0, "value": 0}]
    return card(5, 5, 4, 4, color=(0, 0, 0), angles={
        "value": (0, 0, 0), "animation": {"c0": still, "c1": still, "c2": turn,
                                          "options": {"fps": 30, "length": 60, "mode": "loop"}}})


def lit(cleared=True, **general):
    """A lamp and a grey card."""
    return Scene([card(40, 45, 20, 20), card(110, 45, 40, 40, color=(0.3, 0.3, 0.3)), moving()],
                 {"clearenabled": cleared, "bloomstrength": 1, "bloomthreshold": 0.5, **general})


# A picture of lines, each a pixel wide, which are grey from afar; and an effect that changes nothing.
LINES = {
    "materials/lines.png": png([[BLACK, (1, 1, 1)] * 400] * 450),
    "materials/lines.json": {"passes": [{"shader": "genericimage2", "textures": ["lines"], **PLAIN}]},
    "models/lines.json": {"material": "materials/lines.json", "width": 800, "height": 450},
    **NEUTRAL}


def lines(scale, canvas, effects=()):
    picture = {"image": "models/lines.json", "origin": (canvas[0] / 2, canvas[1] / 2, 0), "scale": (scale, scale, 1)}
    return Scene([{**picture, "effects": [{"file": f"effects/{name}.json"} for name in effects]}], canvas=canvas, files=LINES)


def flakes():
    """Three particles with that picture."""
    flake = {"material": "materials/flake.json", "maxcount": 3,
             "emitter": [{"name": "boxrandom", "rate": 0, "instantaneous": 1, "distancemax": 0, "origin": (x, 0, 0)} for x in (-53, 0, 53)],
             "initializer": [{"name": "lifetimerandom", "min": 1e6, "max": 1e6}, {"name": "sizerandom", "min": 50.3, "max": 50.3}]}
    material = {"passes": [{"shader": "genericparticle", "textures": ["lines"], **PLAIN}]}
    return Scene([{"particle": "particles/flake.json", "origin": (80, 45, 0)}],
                 files={**LINES, "particles/flake.json": flake, "materials/flake.json": material})


def sheet(side):
    """The middle one of three frames, which are red, green and blue, as a layer, a particle and a rope."""
    def level(side):
        texels = b"".join(bytes((*colour, 255)) * side for colour in ((255, 0, 0), (0, 255, 0), (0, 0, 255))) * side
        return struct.pack("<5i", 3 * side, side, 0, len(texels), len(texels)) + texels
    levels = [level(side >> i) for i in range(side.bit_length() - 2)]
    frames = b"".join(struct.pack("<i7f", 0, time, x * side, 0, side, 0, 0, side) for x, time in ((0, 0), (1, 1e6), (2, 1e6)))
    texture = (b"TEXV0005\0TEXI0001\0" + struct.pack("<7i", 0, 4, 3 * side, side, 3 * side, side, 0) + b"TEXB0003\0" +
               struct.pack("<3i", 1, -1, len(levels)) + b"".join(levels) + b"TEXS0003\0" + struct.pack("<3i", 3, side, side) + frames)
    def material(shader): return {"passes": [{"shader": shader, "textures": ["sheet"], "combos": {"SPRITESHEET": 1}, **PLAIN}]}
    def particles(renderer, *places):
        return {"material": "materials/particle.json", "maxcount": 2, "starttime": 5, "animationmode": "sequence", "flags": 2,
                "emitter": [{"name": "boxrandom", "rate": 0, "instantaneous": 1, "distancemax": 0, "origin": (x, 0, 0)} for x in places],
                "initializer": [{"name": "lifetimerandom", "min": 10, "max": 10}, {"name": "sizerandom", "min": 40, "max": 40}],
                "renderer": [{"name": renderer}]}
    still = {"instanceoverride": {"rate": 0}}
    return Scene([{"image": "models/sheet.json", "origin": (30, 45, 0), "scale": (40 / side, 40 / side, 1)},
                  {"particle": "particles/sprite.json", "origin": (80, 45, 0), **still},
                  {"particle": "particles/rope.json", "origin": (130, 45, 0), **still}],
                 files={"materials/sheet.tex": texture, "materials/sheet.json": material("genericimage2"),
                        "materials/particle.json": material("genericparticle"),
                        "models/sheet.json": {"material": "materials/sheet.json", "width": side, "height": side},
                        "particles/sprite.json": particles("sprite", 0), "particles/rope.json": particles("rope", -20, 20)})


def padded():
    """Green pictures of 5 by 5 texels in textures of 8 by 8, which are red and transparent beyond: as plain texels and in
    blocks. The last one fills its texture, whose far side is red, and which begins again where it ends; below the first, a
    particle shows it as well."""
    def numbers(bits, column, row):
        chosen = [int(column * 4 + x > 4 or row * 4 + y > 4) for y in range(4) for x in range(4)]
        return sum(each << bits * place for place, each in enumerate(chosen)).to_bytes(2 * bits, "little")
    blocks = [(0, 0), (1, 0), (0, 1), (1, 1)]
    colours = [struct.pack("<2H", 0x7e0, 0xf800) + numbers(2, *block) for block in blocks]
    texels = b"".join(b"\0\xff\0\xff" if x < 5 > y else b"\xff\0\0\0" for y in range(8) for x in range(8))
    ends = b"".join(b"\0\xff\0\xff" if x < 3 > y else b"\xff\0\0\xff" for y in range(4) for x in range(4))
    files, objects = {}, []
    for number, (code, flags, side, picture, data) in enumerate((
            (0, 2, 8, 5, texels), (7, 2, 8, 5, b"".join(colours)),
            (6, 2, 8, 5, b"".join((0xffffffffffffffff ^ 15 * int.from_bytes(numbers(4, *block), "little")).to_bytes(8, "little") + colour
                                  for block, colour in zip(blocks, colours))),
            (4, 2, 8, 5, b"".join(b"\xff\0" + numbers(3, *block) + colour for block, colour in zip(blocks, colours))),
            (0, 0, 4, 4, ends))):
        files |= {f"materials/photo{number}.tex": (
                      b"TEXV0005\0TEXI0001\0" + struct.pack("<7i", code, flags, side, side, picture, picture, 0) +
                      b"TEXB0003\0" + struct.pack("<8i", 1, -1, 1, side, side, 0, len(data), len(data)) + data),
                  f"materials/photo{number}.json": {"passes": [{"shader": "genericimage2", "textures": [f"photo{number}"],
                                                                **PLAIN, "blending": "translucent"}]},
                  f"models/photo{number}.json": {"material": f"materials/photo{number}.json", "width": picture, "height": picture}}
        objects.append({"image": f"models/photo{number}.json", "origin": (16 + 32 * number, 45, 0), "scale": (30 / picture,) * 2 + (1,)})
    files |= {"materials/particle.json": {"passes": [{"shader": "genericparticle", "textures": ["photo4"], **PLAIN}]},
              "particles/photo.json": {
                  "material": "materials/particle.json", "maxcount": 1, "renderer": [{"name": "sprite"}],
                  "emitter": [{"name": "boxrandom", "rate": 0, "instantaneous": 1, "distancemax": 0}],
                  "initializer": [{"name": "lifetimerandom", "min": 1000, "max": 1000}, {"name": "sizerandom", "min": 30, "max": 30}]}}
    return Scene([*objects, {"particle": "particles/photo.json", "origin": (16, 15, 0)}], files=files)


def main():
    table = Table("quality")
    glowing, bright = {"bloom": True}, {"bloom": True, "hdr": True}
    for name, general, post, does, grey in (("bloom", glowing, 2, (), 76), ("bloom in high dynamic range", bright, HDR, (), 76),
                                            ("the user's colours", {}, 2, STRONG, 56)):
        table.row(f"a picture that is not cleared keeps out {name}", lit(False, **general), does, post=post, telling=True,
                  pixels={(110, 45): (grey,) * 3, (40, 45): WHITE, (150, 80): BLACK})

    # The dark grey of 0.3 becomes 0.22, however the scene is drawn.
    off = "let frames = 0; export function update() { if (++frames == 4) thisScene.bloom = false; }"
    switch = [{"visible": {"value": True, "script": off}}]
    for name, general, post, more in (("plainly", {}, 2, []), ("in high dynamic range", bright, HDR, []),
                                      ("in high dynamic range without bloom", bright, HDR, switch)):
        scene = lit(**{**general, "bloomhdrstrength": 0})
        scene.files["scene.json"]["objects"] += [{"id": 9, **each} for each in more]
        table.row(f"more contrast on a grey card drawn {name}", scene, STRONG, post=post, telling=True,
                  pixels={(110, 45): (56,) * 3, (40, 45): WHITE, (150, 80): BLACK})

    grey = {(x, y): (128,) * 3 for x in range(20, 140, 7) for y in (20, 45, 70)}
    for name, scene, how in (
            ("a picture", lines(0.2, (160, 90)), {}),
            ("a picture with an effect", lines(0.2, (160, 90), ["neutral"]), {}),
            ("a picture with an effect on a large canvas", lines(1, (800, 450), ["neutral"]), {"fitted": True})):
        table.row(f"fine lines of {name} are grey from afar", scene, pixels=grey, by=4, telling=True, **how)
    table.row("fine lines of particles are grey from afar", flakes(), by=4, telling=True,
              pixels={(x + aside, 45): (128,) * 3 for x in (27, 80, 133) for aside in range(-15, 16, 5)})
    for side in (4, 128):
        table.row(f"a frame of a sheet, {side} wide, shows nothing of those beside it", sheet(side), telling=True,
                  pixels={(middle + x, 45 + y): (0, 255, 0) for middle in (30, 80, 130) for x in (-20, 0, 19) for y in (-19, 0, 18)})
    table.row("a picture keeps its colour up to its edges, whatever lies beyond it in its texture", padded(), telling=True, pixels={
        (16 + 32 * number + x, 45 + y): (0, 255, 0) for number in range(5) for x in (-15, 0, 14) for y in (-15, 0, 14)
        if number < 4 or x < 14 > y} | {(16 + x, 75 + y): (0, 255, 0) for x in (-15, 0) for y in (-15, 0)})
    table.play()


main()
