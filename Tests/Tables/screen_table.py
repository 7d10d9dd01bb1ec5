"""Layers over the whole screen: each picture is that of the scene without the layer, or with it drawn over that by hand."""
import math
import os
import sys

from table import *

sys.path.append(os.path.join(os.path.dirname(os.path.abspath(__file__)), "../Fixtures"))
from plain_mdl import Solid

FILL, FIT, STRETCH, OWN, BACKDROP = 3, 2, 1, 0, 4
EYE = 100  # how far it is from the canvas in the scene with depth
PLAIN = {"blending": "normal", "cullmode": "nocull", "depthtest": "disabled", "depthwrite": "disabled"}
NEUTRAL, INVERTING = [{"file": "effects/neutral.json"}], [{"file": "effects/inverting.json"}]
PAINT, STRENGTH = (0.2, 0.9, 0.6), 0.4  # of the layer that is a picture

VERTICES = """
attribute vec3 a_Position; attribute vec2 a_TexCoord; uniform mat4 g_ModelViewProjectionMatrix; varying vec2 v_TexCoord;
void main() { gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix); v_TexCoord = a_TexCoord; }"""
PIXELS = """
uniform sampler2D g_Texture0; // {"hidden":true}
varying vec2 v_TexCoord;
void main() { vec4 colour = texSample2D(g_Texture0, v_TexCoord); gl_FragColor = vec4(%s, colour.a); }"""
SOLID = """
attribute vec3 a_Position; attribute vec3 a_Normal; uniform mat4 g_ModelMatrix; uniform mat4 g_ViewProjectionMatrix;
varying vec3 v_Normal; varying vec3 v_Place; varying vec3 v_Screen;
void main() {
	v_Normal = a_Normal; v_Place = mul(vec4(a_Position, 1.0), g_ModelMatrix).xyz;
	gl_Position = mul(vec4(v_Place, 1.0), g_ViewProjectionMatrix); v_Screen = gl_Position.xyw;
}"""


def effect(name, colour):
    return {f"effects/{name}.json": {"passes": [{"material": f"materials/{name}.json"}]},
            f"materials/{name}.json": {"passes": [{"shader": name, **PLAIN}]},
            f"shaders/{name}.vert": VERTICES, f"shaders/{name}.frag": PIXELS % colour}


def model(name, solid, pixels):
    return {f"models/{name}.mdl": solid.mdl(f"materials/{name}.json"),
            f"materials/{name}.json": {"passes": [{"shader": name}]},
            f"shaders/{name}.vert": SOLID, f"shaders/{name}.frag": pixels}


FILES = {
    **effect("neutral", "colour.rgb"), **effect("inverting", "1.0 - colour.rgb"),
    "models/screen.json": {"material": "materials/util/composelayer.json", "passthrough": True, "fullscreen": True},
    "models/veil.json": {"material": "materials/util/solidlayer.json", "solidlayer": True, "fullscreen": True},
    "materials/lit.json": {
        "passes": [{"shader": "genericimage2", "combos": {"LIGHTING": 1}, "textures": ["util/white"], **PLAIN}]},
    "models/lit.json": {"material": "materials/lit.json", "solidlayer": True},
    "models/litveil.json": {"material": "materials/lit.json", "solidlayer": True, "fullscreen": True},
    **model("box", Solid().box((0, 0, 0), (30, 30, 30)), """
// [COMBO] {"combo":"FOG","default":1}
#include "util/fog.h"
varying vec3 v_Normal; varying vec3 v_Place;
void main() {
	vec3 colour = v_Normal * 0.4 + 0.5;
#if FOG_DIST || FOG_HEIGHT
	colour = InFog(colour, v_Place);
#endif
	gl_FragColor = vec4(colour, 1.0);
}"""),
    **model("mirror", Solid().box((0, -1, 0), (300, 2, 300)), """
uniform sampler2D g_Texture0; // {"default":"_rt_Reflection"}
varying vec3 v_Screen;
void main() { gl_FragColor = vec4(texSample2D(g_Texture0, v_Screen.xy / v_Screen.z * 0.5 + 0.5).rgb * 0.8, 1.0); }"""),
}


def plus(a, b): return tuple(x + y for x, y in zip(a, b))


def solid(size, colour, place, **how):
    return {"image": "models/util/solidlayer.json", "size": size, "color": colour, "origin": (*place, 0)[:3], **how}


class World:
    """What a scene has besides the layer over the screen. `child` is one thing more, at a place of its own."""

    def __init__(self, objects=(), general={}, camera={}, depth=False, does=(), **how):
        self.depth, self.does, self.how = depth, does, how
        middle = (0, 0) if depth else (WIDTH / 2, HEIGHT / 2)
        self.objects = [solid((60, 30), (1, 0.8, 0), (middle[0] - 30, middle[1] + 15), **DEEP),
                        solid((34, 50), (0, 0.3, 0.9), (middle[0] + 40, middle[1] - 5), **DEEP), *objects]
        self.child = solid((24, 24), (0.9, 0, 0.5), (middle[0] + 10, middle[1] + 10), **(DEEP if depth else STILL))
        self.middle = middle
        self.general, self.camera = {"clearcolor": (0.3, 0.2, 0.1), **general}, camera
        if depth:
            self.general = {"fov": 2 * math.degrees(math.atan(HEIGHT / 2 / EYE)), "nearz": 1, "farz": 1000, **self.general}
            self.camera = {"eye": (0, 0, EYE), **camera}

    def scene(self, *more):
        return Scene([*self.objects, *more], self.general, self.camera, files=FILES,
                     canvas=None if self.depth else (WIDTH, HEIGHT))


DEEP, STILL = {"parallaxDepth": (0.5, 0.5)}, {"parallaxDepth": (0, 0)}  # in a flat scene, what hangs on a layer moves with it
BOXES = [{"model": "models/box.mdl", "origin": (-50, -15, -40)}, {"model": "models/box.mdl", "origin": (20, 30, -200)}]
HDR = {"hdr": True, "bloom": True, "bloomhdrstrength": 0}
FOG = {"fogdistance": True, "fogdistancestart": 60, "fogdistanceend": 400, "fogdistancecolor": (1, 0, 0)}
MIRROR = {"model": "models/mirror.mdl", "origin": (0, -40, 0)}
WORLDS = {
    "a flat scene": World(),
    "zoomed in": World(general={"zoom": 1.5}),
    "zoomed out": World(general={"zoom": 0.6}),
    "a camera object": World([{"camera": "default", "origin": (12, -7, 0), "zoom": 1.3}]),
    "shake": World(general={"camerashake": True, "camerashakeamplitude": 8, "camerashakespeed": 0}),
    "parallax": World(general={"cameraparallax": True, "cameraparallaxamount": 1, "cameraparallaxdelay": 0,
                               "cameraparallaxmouseinfluence": 0.3}, does=[{"pointer": (0.3, 0.8)}]),
    "depth": World(BOXES, depth=True),
    "depth and a tilted camera": World(BOXES, camera={"eye": (50, 20, 80), "center": (5, 0, 0)}, depth=True),
    "depth and a camera object": World([*BOXES, {"camera": "default", "origin": (10, 5, 130), "fov": 40}], depth=True),
    "depth and shake": World(BOXES, {"camerashake": True, "camerashakeamplitude": 40, "camerashakespeed": 0}, depth=True),
    "depth and parallax": World(BOXES, {"cameraparallax": True, "cameraparallaxamount": 1, "cameraparallaxdelay": 0,
                                        "cameraparallaxmouseinfluence": 0.2}, depth=True, does=[{"pointer": (0.3, 0.8)}]),
    "fog": World(BOXES, FOG, depth=True),
    "flat fog": World([solid((20, 70), (1, 1, 1), (30, 45, -200))], FOG),
    "a mirror": World([*BOXES, MIRROR], camera={"eye": (0, 30, EYE)}, depth=True),
    "high dynamic range": World(general=HDR, post=5),
    "high dynamic range and depth": World(BOXES, HDR, depth=True, post=5),
    **{f"{window}, {name}": World(size=size, scaling=scaling, general={"zoom": 1.2})
       for window, size in {"a wide window": (320, 90), "a high window": (160, 180)}.items()
       for name, scaling in {"filled": FILL, "fitted": FIT, "stretched": STRETCH, "in its own size": OWN,
                             "over a backdrop": BACKDROP}.items()},
}


WORLDS |= {f"{window} in high dynamic range": World(size=size, scaling=FILL, general=HDR, post=5)
           for window, size in {"a wide window": (320, 90), "a high window": (160, 180)}.items()}


def inverted(colour): return [255 - part for part in colour]
def veiled(colour): return [(1 - STRENGTH) * part + STRENGTH * 255 * paint for part, paint in zip(colour, PAINT)]


SCREEN, VEIL = {"image": "models/screen.json"}, {"image": "models/veil.json", "color": PAINT, "alpha": STRENGTH}
LAYERS = {"a background passed on": (SCREEN, None), "a background passed on by an effect": ({**SCREEN, "effects": NEUTRAL}, None),
          "an inverted background": ({**SCREEN, "effects": INVERTING}, inverted),
          "a picture": (VEIL, veiled), "a picture with an effect": ({**VEIL, "effects": NEUTRAL}, veiled)}

table = Table("screen")
for beside, world in WORLDS.items():
    telling = beside in ("zoomed out", "depth and a tilted camera", "a mirror", "a wide window, over a backdrop")
    bars = world.how.get("scaling") in (FIT, OWN, BACKDROP)  # no layer covers those
    for name, (layer, changed) in LAYERS.items():
        if bars and changed: continue
        table.row(f"{name}, beside {beside}", world.scene(layer), world.does, like=world.scene(), likewise=True, changed=changed,
                  by=4, telling=telling, **world.how)
    # What hangs on such a layer stands in the world.
    for name, layer in {"what hangs on a picture": {**VEIL, "alpha": 0},
                        "what lies before an effect": {**SCREEN, "effects": NEUTRAL},
                        "what lies in a group": {**SCREEN, "copybackground": False, "effects": NEUTRAL}}.items():
        table.row(f"{name}, beside {beside}", world.scene({**layer, "id": 50}, {**world.child, "parent": 50}), world.does,
                  like=world.scene(world.child), likewise=True, by=4, telling=telling, **world.how)

# In a composition, in its place and size there.
def composed(world, background, layer):
    group = {"image": "models/util/composelayer.json", "size": (60, 50), "origin": (*plus(world.middle, (6, 4)), 0), "id": 60,
             "copybackground": background, "effects": NEUTRAL, **DEEP}
    child = {**world.child, "origin": (8, -6, 0)}
    between = [{**layer, "id": 50, "parent": 60}] if layer else []
    return world.scene(group, *between, {**child, "parent": 50 if layer else 60})


for beside in ("a flat scene", "zoomed in", "zoomed out", "parallax", "depth", "depth and a tilted camera"):
    for background, kind in {True: "a composition", False: "an empty composition"}.items():
        world = WORLDS[beside]
        for name, layer in {"a background": SCREEN, "a background passed on by an effect": {**SCREEN, "effects": NEUTRAL},
                            "two effects": {**SCREEN, "effects": 2 * INVERTING}}.items():
            table.row(f"{name} in {kind}, beside {beside}", composed(world, background, layer), world.does,
                      like=composed(world, background, None), likewise=True, by=4, blurred=True,
                      telling=beside == "zoomed out")

# A lamp shines on what is seen beside it.
LAMP = {"light": "lpoint", "radius": 45, "color": (1, 1, 1), "intensity": 1}
for beside, aside, zoom in (("zoomed in", (0, 0), 1.5), ("zoomed out", (0, 0), 0.6), ("a camera object", (12, -7), 1.3),
                            ("depth", (0, 0), 1)):
    world = WORLDS[beside]
    seen = {"size": (WIDTH / zoom, HEIGHT / zoom), "origin": (*plus(world.middle, aside), 0)}
    lamp = {**LAMP, "origin": (*plus(world.middle, (20, 10)), 12)}
    lit = World(general={**world.general, "lightconfig": {"point": 1}}, camera=world.camera, depth=world.depth)
    lit.objects = [each for each in world.objects if "camera" in each]
    for name, effects in {"": [], " with an effect": NEUTRAL}.items():
        card = {"color": (1, 0.8, 0.6), "effects": effects}
        table.row(f"a lit picture{name}, beside {beside}", lit.scene(lamp, {"image": "models/litveil.json", **card}),
                  like=lit.scene(lamp, {"image": "models/lit.json", **seen, **card}), by=4, telling=bool(name))

# It takes clicks wherever one sees it.
TURNS = {"value": True, "script": """export function cursorEnter() { thisLayer.color = new Vec3(0, 1, 0); }
         export function update(shown) { return shown; }"""}
for beside in ("zoomed in", "zoomed out", "a camera object", "shake", "depth", "depth and a tilted camera",
               "a wide window, stretched"):
    world = WORLDS[beside]
    for at in (0.02, 0.03), (0.98, 0.97):
        table.row(f"the pointer at {at}, beside {beside}", world.scene({**VEIL, "alpha": 1, "visible": TURNS}), [{"pointer": at}],
                  pixels={(80, 45): (0, 255, 0)}, telling=beside == "zoomed out", **world.how)

table.play()
