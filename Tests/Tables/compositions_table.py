"""Layers of each kind and blend mode, at full and half opacity: in the scene, in compositions, and shown by another layer."""
from table import HEIGHT, WIDTH, Scene, Table
from stagehand import png

WALL, PAINT = (0.8, 0.5, 0.2), (0.3, 0.4, 0.9)
SIDE, COLUMNS = 16, 10  # of the cells, one for each layer
PLAIN = {"blending": "translucent", "cullmode": "nocull", "depthtest": "disabled", "depthwrite": "disabled"}
NEUTRAL, INVERTING = [{"file": "effects/neutral.json"}], [{"file": "effects/inverting.json"}]

VERTICES = """
attribute vec3 a_Position; attribute vec2 a_TexCoord; uniform mat4 g_ModelViewProjectionMatrix; varying vec2 v_TexCoord;
void main() { gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix); v_TexCoord = a_TexCoord; }"""
PIXELS = """
uniform sampler2D g_Texture0; // {"hidden":true}
varying vec2 v_TexCoord;
void main() { vec4 colour = texSample2D(g_Texture0, v_TexCoord); gl_FragColor = vec4(%s, colour.a); }"""


def burn(b, t): return 1 - min((1 - b) / t, 1) if t else 0
def dodge(b, t): return min(b / (1 - t), 1) if t < 1 else 1
def hard(b, t): return 2 * b * t if t < 0.5 else 1 - 2 * (1 - b) * (1 - t)
def light(colour): return sum(part * weight for part, weight in zip(colour, (0.299, 0.587, 0.114)))


INVERTED = "inverted"  # no blend mode, but what the effect of a layer without a picture of its own does
MODES = {0: lambda b, t: t, 1: min, 2: lambda b, t: b * t, 3: burn, 4: lambda b, t: max(b + t - 1, 0), 6: max,
         7: lambda b, t: 1 - (1 - b) * (1 - t), 8: dodge, 9: lambda b, t: min(b + t, 1), 11: lambda b, t: hard(t, b),
         12: lambda b, t: (1 - 2 * t) * b * b + 2 * b * t, 13: hard,
         14: lambda b, t: burn(b, 2 * t) if t < 0.5 else dodge(b, 2 * t - 1), 15: lambda b, t: min(max(b + 2 * t - 1, 0), 1),
         16: lambda b, t: min(b, 2 * t) if t < 0.5 else max(b, 2 * t - 1), 17: lambda b, t: float(b + t >= 1),
         18: lambda b, t: abs(b - t), 19: lambda b, t: b + t - 2 * b * t, 20: lambda b, t: max(b - t, 0),
         INVERTED: lambda b, t: 1 - b}
WHOLE = {5: min, 10: max}  # the darker or lighter colour


def seen(mode, opacity):
    """The paint over the wall."""
    if mode == 31: return shown(b + opacity * t for b, t in zip(WALL, PAINT))
    top = WHOLE[mode](WALL, PAINT, key=light) if mode in WHOLE else [MODES[mode](b, t) for b, t in zip(WALL, PAINT)]
    return shown(b + opacity * (t - b) for b, t in zip(WALL, top))


def shown(colour): return tuple(round(255 * min(part, 1)) for part in colour)


def always(name, value): return {"name": name, "min": value, "max": value}


def solid(size, colour, **how): return {"image": "models/util/solidlayer.json", "size": size, "color": colour, **how}


def composed(size, **how): return {"image": "models/util/composelayer.json", "size": size, "effects": NEUTRAL, **how}


def effect(name, colour):
    return {f"effects/{name}.json": {"passes": [{"material": f"materials/{name}.json"}]},
            f"materials/{name}.json": {"passes": [{"shader": name, **PLAIN, "blending": "normal"}]},
            f"shaders/{name}.vert": VERTICES, f"shaders/{name}.frag": PIXELS % colour}


PICTURE, LETTER = {"image": "models/picture.json"}, {"text": "\N{FULL BLOCK}", "pointsize": 3, "color": PAINT}
# One cell for each mode and kind: the layer, and what it does with the wall.
CELLS = [(solid((SIDE, SIDE), PAINT, colorBlendMode=mode), mode) for mode in (*MODES, *WHOLE, 31) if mode != INVERTED] + [
    ({**kind, "colorBlendMode": mode}, mode) for mode in (0, 2)
    for kind in (PICTURE, {**PICTURE, "effects": NEUTRAL}, LETTER, {**LETTER, "effects": NEUTRAL},
                 *(composed((SIDE, SIDE), copybackground=False, effects=each) for each in (NEUTRAL, [])))] + [
    ({"particle": "spark.json"}, 0), (composed((SIDE, SIDE), effects=INVERTING), INVERTED),
    ({"image": "models/card.json", "effects": INVERTING}, INVERTED)]


def files(opacity):
    return {**effect("neutral", "colour.rgb"), **effect("inverting", "1.0 - colour.rgb"),
            "models/card.json": {"material": "materials/util/passthrough.json", "passthrough": True,
                                 "width": SIDE, "height": SIDE},
            "materials/paint.png": png([[PAINT] * SIDE] * SIDE),
            "materials/picture.json": {"passes": [{"shader": "genericimage2", "textures": ["paint"], **PLAIN}]},
            "models/picture.json": {"material": "materials/picture.json", "width": SIDE, "height": SIDE},
            "materials/spark.json": {"passes": [{"shader": "genericparticle", "textures": ["paint"], **PLAIN}]},
            "spark.json": {
                "material": "materials/spark.json", "maxcount": 1, "renderer": [{"name": "sprite"}],
                "emitter": [{"name": "boxrandom", "distancemax": (0, 0, 0), "rate": 0, "instantaneous": 1}],
                "initializer": [always("lifetimerandom", 1000), always("sizerandom", SIDE), always("alpharandom", opacity)]}}


def layers(opacity, middle=(0, 0)):
    """Every cell's layer with its children, around a point."""
    objects = []
    for number, (layer, _) in enumerate(CELLS):
        x, y = place(number)
        objects.append({"id": 100 + number, "origin": (x - middle[0], HEIGHT - y - middle[1], 0), "alpha": opacity, **layer})
        if "copybackground" in layer: objects.append(solid((SIDE, SIDE), PAINT, id=200 + number, parent=100 + number))
    return objects


def place(number): return SIDE * (number % COLUMNS) + SIDE // 2, SIDE * (number // COLUMNS) + SIDE // 2


def within(number, background, children, **how):
    """A composition that is larger than the canvas."""
    return [composed((WIDTH + 20, HEIGHT + 10), id=number, copybackground=background, **how),
            *({"parent": number, **child} for child in children)]


def mirrors(opacity):
    """Layers that show the others, which the wall hides. Particles have the whole canvas for a picture."""
    objects, more = layers(opacity) + [WALLPAPER], {}
    for number, (layer, mode) in enumerate(CELLS):
        if mode == INVERTED: continue
        whole = "particle" in layer
        x, y = (WIDTH // 2, HEIGHT // 2) if whole else place(number)
        objects.append({"image": f"models/mirror{number}.json", "origin": (x, HEIGHT - y, 0)})
        more[f"models/mirror{number}.json"] = {"material": f"materials/mirror{number}.json",
                                               "width": WIDTH if whole else SIDE, "height": HEIGHT if whole else SIDE}
        more[f"materials/mirror{number}.json"] = {
            "passes": [{"shader": "genericimage2", "textures": [f"_rt_imageLayerComposite_{100 + number}_a"], **PLAIN}]}
    return objects, more


MIDDLE = (WIDTH / 2 + 4, HEIGHT / 2 - 3)
WALLPAPER = solid((WIDTH, HEIGHT), WALL, origin=(WIDTH / 2, HEIGHT / 2, 0))
KINDS = {True: "a composition", False: "an empty composition"}

table = Table("compositions")
for opacity in 1, 0.5:
    def row(name, objects, sees, more={}):
        """`sees`: the wall lies behind the layers, for them to blend with."""
        table.row(f"{name}, at opacity {opacity}", Scene(objects, files={**files(opacity), **more}), telling=opacity != 1,
                  pixels={place(number): seen(mode if sees or mode == INVERTED else 0, opacity)
                          for number, (_, mode) in enumerate(CELLS) if not more or mode != INVERTED})

    row("in the scene", [WALLPAPER, *layers(opacity)], True)
    shown_elsewhere, more = mirrors(opacity)
    row("shown by other layers", shown_elsewhere, False, more)
    for background, kind in KINDS.items():
        alone = within(50, background, layers(opacity, MIDDLE), origin=(*MIDDLE, 0))
        row(f"in {kind}", [WALLPAPER, *alone], background)
        for outer, around in KINDS.items():
            nested = within(51, outer, [{**alone[0], "origin": (0, 0, 0)}, *alone[1:]], origin=(*MIDDLE, 0))
            row(f"in {kind} in {around}", [WALLPAPER, *nested], background)
# `nested` is empty now, and nothing there blends with the wall: as if each layer had no mode.
table.row("on a screen that shows a part of the canvas", Scene([WALLPAPER, *nested], files=files(opacity)),
          like=Scene([WALLPAPER, *({**layer, "colorBlendMode": 0} for layer in layers(opacity))], files=files(opacity)),
          size=(WIDTH, HEIGHT - 30), telling=True)

TINTING = [{"file": "effects/tinting.json"}]  # with a shader that takes the layer's colour and opacity into account itself
MIRROR = {"image": "models/mirror.json", "origin": (*MIDDLE, 0)}  # shows layer 1
MORE = {**files(1), "models/mirror.json": {"material": "materials/mirror.json", "width": 80, "height": 60},
        "materials/mirror.json": {"passes": [{"shader": "genericimage2", "textures": ["_rt_imageLayerComposite_1_a"], **PLAIN}]},
        "effects/tinting.json": {"passes": [{"material": "materials/util/effectpassthrough.json"}]}}


def faded(alpha, **how):
    group = composed((80, 60), id=1, origin=(*MIDDLE, 0), alpha=alpha, copybackground=False)
    return [{**group, "color": (1, 0.5, 1), **how}, solid((80, 60), PAINT, parent=1)]


def half(name, alpha, **how):
    """A group whose opacity becomes one half. On black, its colour is the paint's, in the group's."""
    table.row(name, Scene(faded(alpha, **how.pop("group", {})), files=MORE, properties=how.pop("properties", {})), telling=True,
              pixels={(WIDTH // 2, HEIGHT // 2): shown(part * tint / 2 for part, tint in zip(PAINT, (1, 0.5, 1)))}, **how)


half("a group of half opacity", 0.5)
table.row("two white halves in a group, on black", Scene(
    [faded(1, color=(1, 1, 1))[0], *2 * [solid((80, 60), (1, 1, 1), parent=1, alpha=0.5)]], files=MORE),
          pixels={(WIDTH // 2, HEIGHT // 2): (191, 191, 191)}, telling=True)
half("a group whose effect fades it", 0.5, group={"effects": TINTING})
half("a group that a slider fades", {"user": "fade", "value": 1}, does=[{"preview": {"fade": 0.5}}],
     properties={"fade": {"type": "slider", "value": 1, "min": 0, "max": 1}})
half("a group that a script fades", {"value": 1, "script": """let frames = 0;
     export function update(value) { return ++frames > 5 ? 0.5 : 1; }"""})
table.row("a hidden group that another layer shows", Scene([*faded(1, visible=False, color=(1, 1, 1)), MIRROR], files=MORE),
          pixels={(WIDTH // 2, HEIGHT // 2): shown(PAINT)}, telling=True)

# Two halves of a wall, and a picture over the right one. It blends with that before its effects begin.
HALVES = [solid((WIDTH // 2, HEIGHT), colour, origin=(x * WIDTH / 4, HEIGHT / 2, 0)) for x, colour in ((1, (0, 1, 0)), (3, WALL))]
RIGHT = (WIDTH * 3 // 4, HEIGHT // 2)
BLENDING = {**files(1), "materials/picture.json": {
    "passes": [{"shader": "genericimage2", "textures": ["paint"], "combos": {"BLENDMODE": 2}, **PLAIN}]}}
for name, effects in {"no effect": [], "an effect": NEUTRAL}.items():
    blending = {**PICTURE, "effects": effects, "origin": (*RIGHT, 0)}
    table.row(f"a picture whose own material blends, with {name}", Scene([*HALVES, blending], files=BLENDING), telling=True,
              pixels={RIGHT: seen(2, 1), (RIGHT[0] - 6, RIGHT[1] + 6): seen(2, 1), (RIGHT[0] - 12, RIGHT[1]): shown(WALL)})
    table.row(f"a picture whose own material blends, with {name}, in a composition", Scene(
        [*HALVES, *within(50, True, [{**blending, "origin": (RIGHT[0] - MIDDLE[0], RIGHT[1] - MIDDLE[1], 0)}],
                          origin=(*MIDDLE, 0))], files=BLENDING), pixels={RIGHT: seen(2, 1)})

# The same in its place on the screen: moved by parallax, seen in perspective, in a composition that is no canvas.
SLOPE = {"image": "models/slope.json", "origin": (WIDTH / 2, HEIGHT / 2, 0), "parallaxDepth": (0, 0)}
SLOPING = {**BLENDING, "materials/slope.png": png([[(0.5, y / HEIGHT, x / WIDTH) for x in range(WIDTH)] for y in range(HEIGHT)]),
           "materials/slope.json": {"passes": [{"shader": "genericimage2", "textures": ["slope"], **PLAIN}]},
           "models/slope.json": {"material": "materials/slope.json", "width": WIDTH, "height": HEIGHT}}
MOVING = {"cameraparallax": True, "cameraparallaxamount": 1, "cameraparallaxdelay": 0, "cameraparallaxmouseinfluence": 0.5}
ASIDE = {"origin": (110, 35, 0), "parallaxDepth": (0.5, 0.5)}  # of the middle, so that it moves


def with_and_without(general, size=(48, 32), groups=(), **how):
    """Of effects: a picture, in two scenes."""
    last = {"origin": (6, 4, 0), "parent": 50} if groups else ASIDE
    return (Scene([SLOPE, *groups, {**PICTURE, "size": size, **last, **how, "effects": effects}], general, files=SLOPING)
            for effects in ([], NEUTRAL))


for name, (plain, changed) in {
        "moved by parallax": with_and_without(MOVING),
        "in perspective": with_and_without({}, perspective=True, angles=(0, 0.7, 0)),
        "in a small composition": with_and_without({}, (30, 30), [composed((60, 40), id=50, **ASIDE)]),
        "in a small composition that parallax moves": with_and_without(MOVING, (30, 30), [composed((60, 40), id=50, **ASIDE)])}.items():
    table.row(f"a picture whose own material blends, with an effect, {name}", changed, like=plain, telling=True)

# The picture of a text begins with the colours behind it, for effects that blur it. This one shows them.
OPAQUE = {**SLOPING, **effect("opaque", "colour.rgb"), "shaders/opaque.frag": (PIXELS % "colour.rgb").replace("colour.a", "1.0")}
table.row("what lies behind a text that parallax moves", Scene(
    [SLOPE, {**LETTER, **ASIDE, "pointsize": 8, "text": "I", "effects": [{"file": "effects/opaque.json"}]}], MOVING, files=OPAQUE),
          pixels={(x, y): shown((0.5, y / HEIGHT, x / WIDTH)) for x in (100, 145) for y in (20, 70)}, telling=True)

# A wallpaper's own material that shows the screen behind its layer, which is inverted then.
OWN = {**files(1), "materials/own.json": {"passes": [{"shader": "composelayer", "textures": ["_rt_FullFrameBuffer"], **PLAIN}]},
       "models/own.json": {"material": "materials/own.json", "passthrough": True, "width": SIDE, "height": SIDE}}
LENS = {"image": "models/own.json", "effects": INVERTING}
for name, objects in {"": [{**LENS, "origin": (*RIGHT, 0)}], ", in a composition": within(
        50, True, [{**LENS, "origin": (RIGHT[0] - MIDDLE[0], RIGHT[1] - MIDDLE[1], 0)}], origin=(*MIDDLE, 0))}.items():
    table.row(f"a lens of the wallpaper's own{name}", Scene([*HALVES, *objects], files=OWN), telling=bool(name),
              pixels={RIGHT: seen(INVERTED, 1), (RIGHT[0] - 6, RIGHT[1] + 6): seen(INVERTED, 1)})

# Lines, points that are scaled up, and sizes with fractions: each as a plain area that is so large on the screen.
SLIGHT = {(80, 15): ((100, 1), 1), (40, 45): ((1, 1), 30), (110, 45): ((1.9, 0.7), 20), (80, 75): ((9.5, 2), 4)}


def slight(dress):
    return [WALLPAPER] + [layer for number, (at, (size, scale)) in enumerate(SLIGHT.items()) for layer in dress(
        100 + number, {"size": size, "scale": (scale, scale, 1), "origin": spot(at, size, scale)})]


def spot(at, size, scale): return at[0], HEIGHT - at[1] + size[1] * scale % 2 / 2, 0


def grouped(number, place):
    return [composed(id=number, copybackground=False, **place), solid(place["size"], PAINT, parent=number)]


def mirrored(number, place):
    return [solid(colour=PAINT, id=number, visible=False, **place), {"image": f"models/mirror{number}.json", **place}]


MIRRORS = {f"models/mirror{number}.json": {"material": f"materials/mirror{number}.json"} for number in range(100, 104)} | {
    f"materials/mirror{number}.json": {
        "passes": [{"shader": "genericimage2", "textures": [f"_rt_imageLayerComposite_{number}_a"], **PLAIN}]}
    for number in range(100, 104)}
for name, dress, mode in (("plain areas", lambda _, place: [solid(colour=PAINT, **place)], 0),
                          ("areas with an effect", lambda _, place: [solid(colour=PAINT, effects=NEUTRAL, **place)], 0),
                          ("areas with a blend mode", lambda _, place: [solid(colour=PAINT, colorBlendMode=2, **place)], 2),
                          ("pictures with an effect", lambda _, place: [{**PICTURE, "effects": NEUTRAL, **place}], 0),
                          ("groups", grouped, 0), ("areas that another layer shows", mirrored, 0)):
    table.row(f"slight {name}", Scene(slight(dress), files={**files(1), **MIRRORS}), telling=True, like=Scene(
        [WALLPAPER, *(solid((size[0] * scale, size[1] * scale), tuple(part / 255 for part in seen(mode, 1)),
                            origin=spot(at, size, scale)) for at, (size, scale) in SLIGHT.items())]))

# The layer that the mirror shows stands at the left, once it is switched on.
SWITCH, SOURCE = {"user": "on", "value": False}, solid((20, 20), PAINT, id=1, name="source", origin=(20, 45, 0))
table.row("a hidden group of half opacity rests beside a layer that one below it shows", Scene(
    [{**faded(0.5, visible=SWITCH)[0], "id": 9}, solid((80, 60), PAINT, parent=9), MIRROR, SOURCE],
    files=MORE, properties={"on": {"type": "bool", "value": False}}), rests=True, telling=True)
SCRIPT = """let frames = 0;
     export function update(value) { if (++frames == 5) thisScene.getLayer('source').visible = true; return value; }"""
for name, objects in {"a slider": [{**SOURCE, "visible": SWITCH}],
                      "its group": [{"id": 9, "name": "group", "visible": SWITCH}, {**SOURCE, "parent": 9}],
                      "a script": [{**SOURCE, "visible": False},
                                   {"id": 9, "name": "script", "visible": {"value": True, "script": SCRIPT}}]}.items():
    table.row(f"a hidden layer that another one shows, switched on by {name}", Scene([*objects, MIRROR], files=MORE, properties={
        "on": {"type": "bool", "value": False}}), does=[{"preview": {"on": True}}], telling=True,
        pixels={(20, 45): shown(PAINT), (WIDTH // 2, HEIGHT // 2): shown(PAINT)})
table.row("a layer in a group that is switched off shows in another layer alone", Scene(
    [composed((36, 36), id=9, origin=(20, 45, 0)), {**SOURCE, "parent": 9, "origin": (0, 0, 0), "visible": {**SWITCH, "value": True}},
     MIRROR], files=MORE, properties={"on": {"type": "bool", "value": True}}), does=[{"preview": {"on": False}}], telling=True,
          pixels={(20, 45): (0, 0, 0), (WIDTH // 2, HEIGHT // 2): shown(PAINT)})

# A composition whose picture another layer shows at the right. In its own place it looks as if nobody did that, and there
# as if it had an effect that changes nothing.
INSIDE = [solid((30, 20), PAINT, origin=(-8, 6, 0)), solid((30, 12), (1, 1, 0), origin=(24, -14, 0)),  # beyond its edge
          solid((16, 30), (0.5, 1, 0.5), origin=(4, 0, 0), colorBlendMode=2),
          solid((10, 10), (1, 0, 0), origin=(-18, -14, 0), effects=INVERTING),
          {**LETTER, "origin": (-4, -14, 0), "alpha": 0.5}, composed((14, 14), origin=(14, 12, 0), effects=INVERTING)]


def held(number, layer, **how):
    # What the last one inverts is that of its place, also elsewhere: there, other colours may lie behind it.
    inside = INSIDE if layer["copybackground"] or layer["image"] == GROUP["image"] else INSIDE[:-1]
    return [{**layer, "id": number, "origin": (50, 45, 0), **how}, *({**each, "parent": number} for each in inside)]


GROUP = composed((50, 50))
SIZED = {"width": 50, "height": 50}
READER = {**files(1), "models/passing.json": {"material": "materials/util/passthrough.json", "passthrough": True, **SIZED}} | {
    f"models/mirror{number}.json": {"material": f"materials/mirror{number}.json", **SIZED} for number in (81, 82)} | {
    f"materials/mirror{number}.json": {
        "passes": [{"shader": "genericimage2", "textures": [f"_rt_imageLayerComposite_{number}_a"], **PLAIN}]} for number in (81, 82)}
HIDDEN, ON = {**NEUTRAL[0], "visible": False}, {"on": {"type": "bool", "value": True}}
for background, kind in KINDS.items():
    for passing, layer in {"": GROUP, " that passes on what it holds": {"image": "models/passing.json"}}.items():
        for name, effects in {"no effect": [], "a hidden effect": [HIDDEN], "an effect": NEUTRAL, "an effect that is switched off": [
                {**HIDDEN, "visible": {"user": "on", "value": True}}]}.items():
            group = {**layer, "copybackground": background, "effects": effects}
            reads, compared = ({"image": f"models/mirror{number}.json", "origin": (125, 45, 0)} for number in (81, 82))
            hidden = held(82, {**group, "effects": NEUTRAL}, visible=False)
            table.row(f"{kind}{passing} with {name}, shown elsewhere", Scene(
                [*HALVES, *held(81, group), reads], files=READER, properties=ON), does=[{"preview": {"on": False}}], likewise=True,
                      like=Scene([*HALVES, *hidden, *held(81, group), compared], files=READER, properties=ON), telling=not passing)

# While scripts hide the effects of a composition, it looks as if it had none.
OFF = {**NEUTRAL[0], "visible": {"value": True, "script": "let frames = 0; export function update() { return ++frames < 5; }"}}
for background, kind in KINDS.items():
    plain, changed = (Scene([*HALVES, *held(81, {**GROUP, "copybackground": background, "effects": effects}, alpha=0.5,
                                            color=(1, 0.5, 1))], files=READER) for effects in ([], [OFF]))
    table.row(f"{kind} whose effect a script switches off", changed, like=plain, telling=True)
table.play()
