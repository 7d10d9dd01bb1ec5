"""Random stacks of effects on layers of all kinds, beside what plain arithmetic makes of their pictures."""
import random

from table import Scene, Table
from stagehand import png

SIDE, WALL = 64, (0.2, 0.6, 0.4)
PLAIN = {"blending": "normal", "cullmode": "nocull", "depthtest": "disabled", "depthwrite": "disabled"}
NOTHING = (0, 0, 0, 0)

# A picture is a function from a place, from 0 to 1 and down from the top, to a colour with its opacity.
CARDS = [[[(0.9, 0.3, 0.1), (0.1, 0.8, 0.6), (0.4, 0.2, 0.9), (1, 1, 0.5)][(x + y * 3 + x * y) % 4] for x in range(4)]
         for y in range(4)]
def card(x, y): return (*CARDS[int(y * 4)][int(x * 4)], 1)
def white(x, y): return (1, 1, 1, 1)
def coloured(picture, colour, opacity):
    return lambda x, y: tuple(a * b for a, b in zip(picture(x, y), (*colour, opacity)))


VERTICES = """
attribute vec3 a_Position; attribute vec2 a_TexCoord; uniform mat4 g_ModelViewProjectionMatrix; varying vec2 v_TexCoord;
void main() { gl_Position = mul(vec4(a_Position%s, 1.0), g_ModelViewProjectionMatrix); v_TexCoord = a_TexCoord; }"""
PIXELS = """
uniform sampler2D g_Texture0; // {"hidden":true}
uniform sampler2D g_Texture1; // {"hidden":true}
%s
varying vec2 v_TexCoord;
void main() { vec4 c = texSample2D(g_Texture0, v_TexCoord); %s }"""
OTHER = "vec4 other = texSample2D(g_Texture1, v_TexCoord); "
SHADERS = {  # what they add to the declarations, and do with the colour c
    "same": ("", "gl_FragColor = c;"),
    "inverted": ("", "gl_FragColor = vec4(1.0 - c.rgb, c.a);"),
    "turned": ("", "gl_FragColor = c.gbra;"),
    "dark": ("", "gl_FragColor = vec4(0.5 * c.rgb, c.a);"),
    "small": ("", "gl_FragColor = c;"),
    "cut": ("", "if (v_TexCoord.x < 0.25) discard; gl_FragColor = c;"),
    "clipped": ("", "clip(0.75 - v_TexCoord.y); gl_FragColor = c;"),
    "grey": ("", OTHER + "gl_FragColor = vec4(c.rrr, other.a);"),
    "mixed": ("", OTHER + "gl_FragColor = vec4(lerp(other.rgb, c.rgb, 0.25), other.a);"),
    "brighter": ("", OTHER + "gl_FragColor = max(c, 0.5 * other);"),
    "masked": ("uniform sampler2D u_Mask;", "gl_FragColor = c + texSample2D(u_Mask, v_TexCoord);"),
    "masked often": ("uniform sampler2D u_Masks[3];", "gl_FragColor = c + texSample2D(u_Masks[1], v_TexCoord);")}


def per_pixel(change): return lambda picture: lambda x, y: change(*picture(x, y))
def kept(where): return lambda picture: lambda x, y: picture(x, y) if where(x, y) else NOTHING
def smaller(picture):
    return lambda x, y: picture(2 * x - 0.5, 2 * y - 0.5) if 0.25 < x < 0.75 and 0.25 < y < 0.75 else NOTHING
def inverse(r, g, b, a): return 1 - r, 1 - g, 1 - b, a


def through(first, last, *more, **buffer):
    """An effect with a buffer, of the name that all of them use."""
    return [{"material": f"materials/{first}.json", "target": "buffer", "bind": [{"name": "previous", "index": 0}]}, *more,
            {"material": f"materials/{last}.json", "bind": [{"name": "buffer", "index": 0}, {"name": "previous", "index": 1}]}
            ], [{"name": "buffer", "format": "rgba8888", **buffer}]


def one(shader): return [{"material": f"materials/{shader}.json"}], []


# What remembers the brightest that it has shown, at half its brightness: with a picture that stands still, that is the
# picture. Only another layer's would show.
TRAIL = ([{"material": "materials/brighter.json", "target": "buffer",
           "bind": [{"name": "previous", "index": 0}, {"name": "last", "index": 1}]},
          {"command": "copy", "source": "buffer", "target": "last"},
          {"material": "materials/same.json", "bind": [{"name": "buffer", "index": 0}]}],
         [{"name": "buffer", "format": "rgba8888"}, {"name": "last", "format": "rgba8888"}])

EFFECTS = {  # the passes and buffers, and what they make of a picture
    "inverted": (one("inverted"), per_pixel(inverse)),
    "turned": (one("turned"), per_pixel(lambda r, g, b, a: (g, b, r, a))),
    "dark": (one("dark"), per_pixel(lambda r, g, b, a: (r / 2, g / 2, b / 2, a))),
    "small": (one("small"), smaller),
    "cut": (one("cut"), kept(lambda x, y: x > 0.25)),
    "clipped": (one("clipped"), kept(lambda x, y: y < 0.75)),
    "cut-in-buffer": (through("cut", "same"), kept(lambda x, y: x > 0.25)),
    "small-in-buffer": (through("small", "same", scale=2), smaller),
    "grey": (through("same", "grey", format="r8"), per_pixel(lambda r, g, b, a: (r, r, r, a))),
    "mixed": (through("inverted", "mixed", scale=2),
              per_pixel(lambda r, g, b, a: tuple(0.75 * c + 0.25 * (1 - c) for c in (r, g, b)) + (a,))),
    "repeated": (through("turned", "same", uvs="repeat"), per_pixel(lambda r, g, b, a: (g, b, r, a))),
    "trail": (TRAIL, lambda picture: picture),
    "masked": (one("masked"), lambda picture: picture),
    "masked-often": (one("masked often"), lambda picture: picture),
    "shared": (one("util/effectpassthrough"), lambda picture: picture)}

BUFFER = [{"name": "handed on", "format": "rgba8888"}]
FROM_BUFFER = {"bind": [{"name": "handed on", "index": 0}]}

FILES = {
    **{f"effects/{name}.json": {"passes": passes, "fbos": buffers} for name, ((passes, buffers), _) in EFFECTS.items()},
    "effects/leaving.json": {"fbos": BUFFER, "passes": [{"material": "materials/inverted.json", "target": "handed on"},
                                                        {"material": "materials/dark.json"}]},
    "effects/taking.json": {"fbos": BUFFER, "passes": [{"material": "materials/same.json", **FROM_BUFFER}]},
    **{f"effects/{name}{own}.json": {
        "fbos": [{"name": "handed on", "format": "rgba8888", "scale": scale, "unique": bool(own)}],
        "passes": [{"material": "materials/same.json", "target": "handed on"},
                   {"material": "materials/same.json", **FROM_BUFFER}]}
       for name, scale in (("coarse", 8), ("fine", 1)) for own in ("", "-own")},
    **{f"materials/{name}.json": {"passes": [{"shader": name, **PLAIN}]} for name in SHADERS},
    **{f"shaders/{name}.vert": VERTICES % (" * vec3(0.5, 0.5, 1.0)" if name == "small" else "") for name in SHADERS},
    **{f"shaders/{name}.frag": PIXELS % text for name, text in SHADERS.items()},
    "materials/card.png": png([[CARDS[y * 4 // SIDE][x * 4 // SIDE] for x in range(SIDE)] for y in range(SIDE)]),
    "materials/card.json": {"passes": [{"shader": "genericimage2", "textures": ["card"], **PLAIN, "blending": "translucent"}]},
    "models/card.json": {"material": "materials/card.json", "width": SIDE, "height": SIDE},
    "materials/dots.png": png(CARDS),
    "materials/dots.json": {"passes": [{"shader": "genericimage2", "textures": ["dots"], **PLAIN}]},
    "models/dots.json": {"material": "materials/dots.json", "width": 4, "height": 4}}


def stack(chance, shrinks=1):
    """Up to six effects, of which some are hidden. Pictures that shrink twice leave no pixel without a neighbour."""
    names = chance.choices(list(EFFECTS), k=chance.randint(1, 6))
    for at in [at for at, name in enumerate(names) if name.startswith("small")][shrinks:]: names[at] = "turned"
    return [(name, chance.random() < 0.85) for name in names]


def listed(effects): return [{"file": f"effects/{name}.json", "visible": shown} for name, shown in effects]


def applied(effects, picture):
    for name, shown in effects:
        if shown: picture = EFFECTS[name][1](picture)
    return picture


def layer(chance, number, middle):
    """A layer with what belongs to it, and its picture."""
    effects, colour = stack(chance), tuple(chance.choice((0.25, 0.5, 1)) for _ in range(3))
    opacity = chance.choice((1, 0.5))
    how = {"id": number, "origin": (*middle, 0), "effects": listed(effects)}
    tint = {"color": colour, "alpha": opacity}
    kind = chance.choice(("solid", "picture", "composition", "shown elsewhere"))
    if kind == "solid":
        return [{"image": "models/util/solidlayer.json", "size": (SIDE, SIDE), **tint, **how}], {}, \
            applied(effects, coloured(white, colour, opacity))
    if kind == "picture":
        return [{"image": "models/card.json", **tint, **how}], {}, applied(effects, coloured(card, colour, opacity))
    if kind == "composition":
        inner = stack(chance, shrinks=0)
        return [{"image": "models/util/composelayer.json", "size": (SIDE, SIDE), "copybackground": False, **how},
                {"image": "models/card.json", "id": number + 1, "parent": number, "color": colour, "effects": listed(inner)}
                ], {}, applied(effects, applied(inner, coloured(card, colour, 1)))
    inner, name = stack(chance, shrinks=0), f"mirror{number}"
    return [{"image": "models/card.json", "id": number + 1, **tint, "origin": (*middle, 0), "visible": False,
             "effects": listed(inner)}, {"image": f"models/{name}.json", **how}], {
        f"materials/{name}.json": {"passes": [{"shader": "genericimage2", **PLAIN, "blending": "translucent",
                                               "textures": [f"_rt_imageLayerComposite_{number + 1}_a"]}]},
        f"models/{name}.json": {"material": f"materials/{name}.json", "width": SIDE, "height": SIDE}
    }, applied(effects, applied(inner, coloured(card, colour, opacity)))


def seen(picture, x, y):
    *colour, opacity = picture(x, y)
    return tuple(round(255 * (wall + min(opacity, 1) * (part - wall))) for part, wall in zip(colour, WALL))


def behind(own):
    """A composition on its background that lets its children pass, twice: with a coarse buffer and with a fine one."""
    return Scene([{"image": "models/card.json", "origin": (SIDE / 2, SIDE / 2, 0)},
                  *({"image": "models/util/composelayer.json", "size": (SIDE, SIDE), "origin": (left + SIDE / 2, SIDE / 2, 0),
                     "config": {"passthrough": True}, "effects": [{"file": f"effects/{name}{own}.json"}]}
                    for left, name in ((SIDE, "coarse"), (0, "fine")))], files=FILES, canvas=(2 * SIDE, SIDE))


def dots(x, **how): return {"image": "models/dots.json", "origin": (x, 32, 0), "scale": (16, 16, 1), **how}
def shown(colour): return tuple(round(255 * part) for part in colour)


table = Table("effects")
table.row("an effect takes what the one before it has left in a buffer", Scene(
    [{"image": "models/card.json", "origin": (32, 32, 0), "effects": [{"file": f"effects/{name}.json"} for name in
                                                                     ("leaving", "taking")]}], files=FILES, canvas=(SIDE, SIDE)),
    size=(SIDE, SIDE), pixels={(8, 8): shown(inverse(*CARDS[0][0], 1)[:3]), (24, 8): shown(inverse(*CARDS[0][1], 1)[:3])})
table.row("buffers of two scales keep apart where children pass", behind(""), like=behind("-own"), size=(2 * SIDE, SIDE),
          telling=True)
table.row("one layer shows hard pixels, another the same picture smoothly", Scene(
    [dots(32, nointerpolation=True), dots(96), dots(160, nointerpolation=True, effects=[{"file": "effects/dark.json"}])],
    files=FILES, canvas=(192, SIDE)), size=(192, SIDE), telling=True,
    pixels={(15, 8): shown(CARDS[0][0]), (16, 8): shown(CARDS[0][1]),
            (80, 8): shown((a + b) / 2 for a, b in zip(CARDS[0][0], CARDS[0][1])),
            (143, 8): shown(part / 2 for part in CARDS[0][0]), (144, 8): shown(part / 2 for part in CARDS[0][1])}, by=10)
for seed in range(150):
    chance, objects, more, pixels = random.Random(seed), [], {}, {}
    for number in range(4):
        left, top = number % 2 * SIDE, number // 2 * SIDE
        made, files, picture = layer(chance, 10 * number + 10, (left + SIDE / 2, 2 * SIDE - top - SIDE / 2))
        objects += made
        more.update(files)
        pixels.update({(left + x, top + y): seen(picture, (x + 0.5) / SIDE, (y + 0.5) / SIDE)
                       for x in range(3, SIDE, 8) for y in range(3, SIDE, 8)})
    general = {"clearcolor": WALL, "transparentsorting": seed % 3 == 0}
    table.row(f"stacks {seed}", Scene(objects, general, files={**FILES, **more}, canvas=(2 * SIDE, 2 * SIDE)),
              size=(2 * SIDE, 2 * SIDE), pixels=pixels, by=5, telling=seed < 4)

table.play()
