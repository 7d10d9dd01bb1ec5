"""A block on the screen, however it came there: the pointer hits it, effects draw under the pointer, and sparks, a
lamp's light and its children stay with it."""
import itertools
import math

from table import HEIGHT, WIDTH, Scene, Table
from stagehand import png

AIM = (40, 25)  # of the pointer: pixels from the top left, in a corner of the block
MIDDLE = (43, 28)  # of the block
PULL, STRENGTH, DEPTH = 0.2, 1, 2  # of the pointer, of parallax, and the block's own
EYE = 100  # how far it is from the canvas in a scene with depth
CENTRE = (WIDTH / 2, HEIGHT / 2)
WAYS = ("parallax", "anchor", "parent", "zoom", "perspective", "depth", "composition", "effect")

BLACK, WHITE, RED, GREEN, BLUE = (0, 0, 0), (255, 255, 255), (255, 0, 0), (0, 255, 0), (0, 0, 255)
PLAIN = {"blending": "normal", "cullmode": "nocull", "depthtest": "disabled", "depthwrite": "disabled"}


def plus(a, b): return tuple(x + y for x, y in zip(a, b))
def minus(a, b): return tuple(x - y for x, y in zip(a, b))
def times(a, factor): return tuple(x * factor for x in a)


def effect(name, vertex, fragment):
    return {f"effects/{name}.json": {"passes": [{"material": f"materials/effects/{name}.json"}]},
            f"materials/effects/{name}.json": {"passes": [{"shader": f"effects/{name}", **PLAIN}]},
            f"shaders/effects/{name}.vert": vertex, f"shaders/effects/{name}.frag": fragment}


COPY = """
attribute vec3 a_Position; attribute vec2 a_TexCoord; uniform mat4 g_ModelViewProjectionMatrix; varying vec2 v_TexCoord;
void main() { gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix); v_TexCoord = a_TexCoord; }"""
FILES = {
    **effect("neutral", COPY, """
uniform sampler2D g_Texture0; // {"hidden":true}
varying vec2 v_TexCoord;
void main() { gl_FragColor = texSample2D(g_Texture0, v_TexCoord); }"""),
    # A white disc under the pointer.
    **effect("spot", """
attribute vec3 a_Position; attribute vec2 a_TexCoord;
uniform mat4 g_ModelViewProjectionMatrix; uniform mat4 g_EffectTextureProjectionMatrixInverse;
uniform vec2 g_PointerPosition;
varying vec2 v_TexCoord; varying vec3 v_Pointer;
void main() {
	gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix);
	v_TexCoord = a_TexCoord;
	vec2 pointer = g_PointerPosition * vec2(2.0, -2.0) + vec2(-1.0, 1.0);
	v_Pointer = mul(vec4(pointer, 0.0, 1.0), g_EffectTextureProjectionMatrixInverse).xyw;
}""", """
uniform sampler2D g_Texture0; // {"hidden":true}
varying vec2 v_TexCoord; varying vec3 v_Pointer;
void main() {
	vec2 away = v_TexCoord - v_Pointer.xy / v_Pointer.z * vec2(0.5, -0.5) - 0.5;
	gl_FragColor = length(away) < 0.12 ? vec4(1.0, 1.0, 1.0, 1.0) : texSample2D(g_Texture0, v_TexCoord);
}"""),
    # Blue around the first light.
    "models/floor.json": {"material": "materials/floor.json", "width": WIDTH, "height": HEIGHT},
    "materials/floor.json": {"passes": [{"shader": "floor", "textures": ["util/white"], **PLAIN}]},
    "shaders/floor.vert": """
attribute vec3 a_Position; uniform mat4 g_ModelMatrix; uniform mat4 g_ModelViewProjectionMatrix; varying vec2 v_World;
void main() {
	gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix);
	v_World = mul(vec4(a_Position, 1.0), g_ModelMatrix).xy;
}""",
    "shaders/floor.frag": """
uniform vec4 g_LightsPosition[4]; varying vec2 v_World;
void main() { gl_FragColor = vec4(0.0, 0.0, length(v_World - g_LightsPosition[0].xy) < 34.0 ? 1.0 : 0.0, 1.0); }""",
    # Sparks rise from every part of a picture that has some.
    "models/card.json": {"material": "materials/card.json", "width": 24, "height": 24},
    "materials/card.json": {"passes": [{"shader": "genericimage2", "textures": ["card"], **PLAIN}]},
    "materials/card.png": png([[(1, 1, 1)] * 24] * 24),
    "materials/dot.json": {"passes": [{"shader": "genericparticle", "textures": ["util/white"], **PLAIN}]},
    "particles/pointer.json": {
        "material": "materials/dot.json", "maxcount": 50, "controlpoint": [{}, {"flags": 1}],
        "emitter": [{"name": "boxrandom", "rate": 60, "distancemax": (0, 0, 0), "controlpoint": 1}], "operator": [],
        "initializer": [{"name": "lifetimerandom", "min": 0.05, "max": 0.05},
                        {"name": "sizerandom", "min": 6, "max": 6}]},
    "particles/sparks.json": {
        "material": "materials/dot.json", "maxcount": 3000, "emitter": [{"name": "layerimage", "rate": 3000}],
        "operator": [], "initializer": [{"name": "lifetimerandom", "min": 0.5, "max": 0.5},
                                        {"name": "sizerandom", "min": 5, "max": 5},
                                        {"name": "colorrandom", "min": (255, 0, 0), "max": (255, 0, 0)}]},
}


class Stage:
    """A scene where the block is seen around MIDDLE, and the pointer is at AIM."""

    def __init__(self, ways):
        self.flat = "depth" not in ways
        self.ways, self.surface = ways, (120 if "anchor" in ways else WIDTH, HEIGHT)
        self.zoom = 1.25 if "zoom" in ways else 1
        # What has perspective in a scene with depth is seen from a distance of 1, as its camera has it unless told.
        self.unit = 1 / EYE if {"depth", "perspective"} <= {*ways} else 1
        self.pointer = tuple((at + 0.5) / side for at, side in zip(AIM, self.surface))

    def canvas(self, pixel):
        """The place on the canvas that is seen there."""
        away = minus(pixel, times(self.surface, 0.5))
        return plus(CENTRE, (away[0] / self.zoom, -away[1] / self.zoom))

    def pulled(self, place):
        """How far parallax moves what lies there."""
        if "parallax" not in self.ways: return 0, 0
        away = minus(place, CENTRE)
        canvas = (WIDTH, HEIGHT) if self.flat else times((WIDTH, HEIGHT), math.hypot(*away, EYE) / EYE)
        pull = ((0.5 - self.pointer[0]) * canvas[0] * PULL, (self.pointer[1] - 0.5) * canvas[1] * PULL)
        return times(plus(away, pull), DEPTH * STRENGTH)

    def shown(self, place, aside):
        """Where it has to lie to be seen there."""
        at = place
        for _ in range(99): at = plus(times(at, 0.7), times(minus(minus(place, self.pulled(at)), aside), 0.3))
        return at

    def scene(self, block, others=(), before=()):
        ways, objects, above, base, scale = self.ways, [*before], None, (0, 0), 1
        deep = {"parallaxDepth": (DEPTH, DEPTH)}
        first = None  # the top of the tree: the canvas moves with it

        def hang(object, place, size=None):
            nonlocal above, base, scale, first
            place_on = times(minus(place, base), 1 / scale)
            if above is None and not self.flat: place_on = times(minus(place, CENTRE), self.unit)
            object = {"id": 100 + len(objects), "origin": (*place_on, 0), **deep, **object}
            if above is None and self.unit != 1: object["scale"] = (self.unit, self.unit, 1)
            if size: object["size"] = times(size, 1 / scale)
            if above: object["parent"] = above
            objects.append(object)
            first, above, base = first or place, object["id"], place
            scale *= object.get("scale", (1,))[0] / (self.unit if len(objects) == 1 + len(before) else 1)

        aside = (0, 0)
        if "anchor" in ways:
            if self.flat: aside = (CENTRE[0] - self.surface[0] / 2 / self.zoom, 0)
            hang({"text": "i", "anchor": "left", "pointsize": 1, "color": BLACK}, (30, 40))
        if "parent" in ways: hang({"scale": (2, 2, 1)}, (60, 30))
        whole = None
        if "composition" in ways:
            whole = (70, 50)
            hang({"image": "models/util/composelayer.json", "copybackground": False,
                  "effects": [{"file": "effects/neutral.json"}]}, whole, (400, 400))
        target = self.canvas(MIDDLE)
        moves_with = first if self.flat else whole
        if moves_with: place = minus(minus(target, self.pulled(moves_with)), aside)
        else: place = self.shown(target, aside)
        block = {"id": 1, "image": "models/util/solidlayer.json", "color": (1, 0, 0), **block}
        if "perspective" in ways: block |= {"perspective": True, "angles": (0, 0.6, 0)}
        if "effect" in ways: block["effects"] = [{"file": "effects/neutral.json"}, *block.get("effects", [])]
        hang(block, place, (24, 24))
        general = {"zoom": self.zoom}
        if "parallax" in ways:
            general |= {"cameraparallax": True, "cameraparallaxamount": STRENGTH, "cameraparallaxdelay": 0,
                        "cameraparallaxmouseinfluence": PULL}
        camera = {}
        if not self.flat:
            general |= {"fov": 2 * math.degrees(math.atan(HEIGHT / 2 / EYE)), "nearz": 0.1, "farz": 1000}
            camera = {"eye": (0, 0, EYE * self.unit)}
        return Scene([*objects, *others], general, camera, files=FILES, canvas=self.flat and (WIDTH, HEIGHT) or None)


def turns_green(event):
    script = f"export function {event}() {{ thisLayer.color = new Vec3(0, 1, 0); }}"
    return {"visible": {"value": True, "script": script + "\nexport function update(shown) { return shown; }"}}


TELLING = {("hit", "parallax"), ("hit", "depth", "parallax"), ("hit", "anchor"), ("hit", "perspective", "parallax"),
           ("hit", "composition", "depth", "parallax"), ("spot", "composition", "depth", "parallax"),
           ("spot", "parallax"), ("spot", "perspective"), ("spot", "zoom"),
           ("spot", "depth", "parallax"), ("sparks", "parallax"), ("sparks", "anchor"), ("lamp", "parallax"),
           ("lamp", "composition", "parallax"), ("lamp", "anchor"), ("child", "anchor"), ("particles", "parallax"), ("particles", "parent", "parallax")}
SPOT = {"effects": [{"file": "effects/spot.json"}]}
table = Table("places")


def row(asks, ways, stage, scene, pixels):
    table.row(f"{asks}: {' and '.join(ways) or 'plain'}", scene, does=[{"pointer": [*stage.pointer]}], pixels=pixels,
              size=stage.surface, scaling=3, telling=any({asks, *ways} == set(each) for each in TELLING))


PAIRS = itertools.chain.from_iterable(itertools.combinations(WAYS, count) for count in (0, 1, 2))
for ways in itertools.chain(PAIRS, (("parallax", "depth", way) for way in ("parent", "composition", "effect"))):
    if {"depth", "anchor"} <= {*ways} or {"depth", "zoom"} <= {*ways}: continue  # of flat scenes alone
    stage = Stage(ways)
    row("hit", ways, stage, stage.scene(turns_green("cursorEnter")), {AIM: GREEN})
    row("spot", ways, stage, stage.scene(SPOT), {AIM: WHITE, plus(MIDDLE, (4, 4)): RED})
    alone = {"scale": (stage.unit, stage.unit, 1), "origin": (*(CENTRE if stage.flat else (0, 0)), 0)}
    sparks = {"particle": "particles/sparks.json", **alone,
              "dependencies": [{"id": 1, "index": 0, "type": "emitterimage"}]}
    row("sparks", ways, stage, stage.scene({"image": "models/card.json", "color": (1, 1, 1)}, [sparks]),
        {AIM: RED, MIDDLE: RED, (100, 70): BLACK})
    at_pointer = {"particle": "particles/pointer.json", **alone}
    row("particles", ways, stage, stage.scene({"color": (0, 1, 0)}, [at_pointer]), {AIM: WHITE})
    if stage.flat:
        child = {"image": "models/util/solidlayer.json", "size": (6, 6), "color": (0, 0, 1), "parent": 1,
                 "origin": (0, -16 / (2 if "parent" in ways else 1), 0)}
        row("child", ways, stage, stage.scene({}, [child]), {plus(MIDDLE, (0, round(16 * stage.zoom))): BLUE})
    if stage.unit == 1:
        floor = {"id": 50, "image": "models/floor.json", **alone, "parallaxDepth": (0, 0)}
        lamp = {"light": "point", "origin": (0, 0, 0), "parent": 1, "radius": 10}
        row("lamp", ways, stage, stage.scene({}, [lamp], [floor]),
            {plus(MIDDLE, (0, 18)): BLUE, plus(MIDDLE, (-28, 0)): BLUE, plus(MIDDLE, (50, 0)): BLACK})
    script = "export function update(place) { return input.cursorWorldPosition; }"
    follower = {"image": "models/util/solidlayer.json", "size": (6, 6), **alone, "parallaxDepth": (0, 0),
                "origin": {"value": "0 0 0", "script": script}}
    row("layer", ways, stage, stage.scene({}, [follower]), {AIM: WHITE})

# Layers that do not lie around their origin, or have another size than when they were loaded.
for name, layer in {
        "a text": {"text": "MMMM", "pointsize": 4, "horizontalalign": "left", "origin": (30, 60, 0), "color": BLACK},
        "a layer that a script has resized": {
            "image": "models/util/solidlayer.json", "size": (8, 8), "origin": (50, 60, 0), "color": BLACK,
            "visible": {"value": True, "script": "export function init() { thisLayer.size = new Vec2(60, 40); }"}},
}.items():
    table.row(f"spot: {name}", Scene([{**layer, **SPOT}], files=FILES), telling=True,
              does=[{"pointer": [60.5 / WIDTH, 30.5 / HEIGHT]}],
              pixels={(60, 30): WHITE, (45, 30): BLACK, (75, 30): BLACK})

# What lies behind a composition is seen there, wherever the pointer moves both.
for flat in (True, False):
    stage = Stage(("parallax",) if flat else ("parallax", "depth"))
    origin = (*plus(CENTRE if flat else (0, 0), (-20, 10)), 0)
    behind = {"image": "models/util/composelayer.json", "size": (90, 70), "parallaxDepth": (1, 1), "origin": origin,
              "effects": [{"file": "effects/neutral.json"}]}
    table.row(f"behind a composition in a {'flat scene' if flat else 'scene with depth'}", stage.scene({}, [behind]),
              does=[{"pointer": [*stage.pointer]}], pixels={MIDDLE: RED, AIM: RED, plus(MIDDLE, (20, 0)): BLACK},
              telling=not flat)
table.play()
