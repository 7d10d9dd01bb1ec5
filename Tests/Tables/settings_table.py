"""What gives a setting its value: every kind of layer, its effects' constants and the general settings × every member
× each way, beside a wallpaper whose file says so plainly."""
import json
import math
import os
import struct
import sys

from table import HEIGHT, WIDTH, Scene, Table

sys.path.append(os.path.join(os.path.dirname(os.path.abspath(__file__)), "../Fixtures"))
from write_mdl import model_bytes

PLAIN = {"blending": "translucent", "cullmode": "nocull", "depthtest": "disabled", "depthwrite": "disabled"}
WHITE, GREEN, MIDDLE = (1, 1, 1), (0, 1, 0), (WIDTH / 2, HEIGHT / 2, 0)


def material(**more): return {"passes": [{"textures": ["util/white"], **PLAIN, **more}]}


def wav(level, seconds=2):
    """As loud as that throughout."""
    data = struct.pack("<f", level) * (48000 * seconds)
    return struct.pack("<4sI8sIHHIIHH4sI", b"RIFF", 36 + len(data), b"WAVEfmt ", 16, 3, 1, 48000, 192000, 4, 32, b"data",
                       len(data)) + data


BAR = {"material": "materials/lamp.json", "positions": [(x, y, 0) for x in (-30, 30) for y in (-4, 4)],
       "coordinates": [[0, 0]] * 4, "triangles": [[0, 2, 1], [1, 2, 3]]}
LYING, UPRIGHT = [0, 0, 0, 0, 0, 0], [0, 0, 0, 0, 0, math.pi / 2]
ARM = {"meshes": [{**BAR, "bones": [0] * 4}], "bones": [{"place": [0, 0, 0]}],
       "animations": [{"tracks": [[LYING] * 2]}, {"tracks": [[UPRIGHT] * 2]}, {"tracks": [[LYING, UPRIGHT]], "mode": "single"}]}
DOT_FILE = {"material": "materials/dot.json", "maxcount": 99, "initializer": [
    {"name": "lifetimerandom", "min": 0.1, "max": 0.1}, {"name": "sizerandom", "min": 20, "max": 20}],
    "emitter": [{"name": "boxrandom", "rate": 200, "distancemax": "0 0 0"}], "operator": []}


FILES = {
    "materials/lit.json": material(shader="genericimage2", combos={"LIGHTING": 1}),
    "materials/lamp.json": material(shader="genericimage2"),
    "materials/dot.json": material(shader="genericparticle"),
    "models/lit.json": {"material": "materials/lit.json", "width": 120, "height": 80},
    "models/arm.json": {"material": "materials/lamp.json", "width": 60, "height": 8, "puppet": "models/arm.mdl"},
    "models/arm.mdl": model_bytes(ARM),
    "models/bar.mdl": model_bytes({"meshes": [BAR]}),
    # Always some, one upon the other: what the layer changes is seen on the next ones.
    "particles/dot.json": DOT_FILE,
    "particles/flying.json": {**DOT_FILE, "operator": [{"name": "movement"}], "initializer": [
        *DOT_FILE["initializer"], {"name": "velocityrandom", "min": "400 0 0", "max": "400 0 0"}]},
    "sounds/tone.wav": wav(0.5),
    "effects/wash.json": {"passes": [{"material": "materials/effects/wash.json"}]},
    "materials/effects/wash.json": material(shader="effects/wash"),
    "shaders/effects/wash.vert": """
attribute vec3 a_Position; attribute vec2 a_TexCoord; uniform mat4 g_ModelViewProjectionMatrix; varying vec2 v_TexCoord;
void main() { gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix); v_TexCoord = a_TexCoord; }""",
    "shaders/effects/wash.frag": """
uniform sampler2D g_Texture0; // {"hidden":true}
uniform vec3 u_Colour; // {"material":"colour","default":"1 1 1"}
uniform float u_Light; // {"material":"light","default":1}
uniform vec4 g_Color4;
varying vec2 v_TexCoord;
void main() { gl_FragColor = texSample2D(g_Texture0, v_TexCoord) * g_Color4 * vec4(u_Colour * u_Light, 1.0); }""",
}

# By kind: the layer, how a script reaches the part that has the members, and each member's value before and after.
CARD = {"image": "models/util/solidlayer.json", "size": (60, 40), "origin": MIDDLE}
PLACES = {"origin": (MIDDLE, (60, 30, 0)), "scale": ((1, 1, 1), (0.5, 2, 1)), "angles": ((0, 0, 0), (0, 0, 0.5)),
          "visible": (True, False)}
TINT = {"alpha": (1, 0.3), "color": (WHITE, GREEN)}
WORD = {"text": "Word", "pointsize": 12, "origin": MIDDLE}
LINES = {**WORD, "text": "One two three four five six", "pointsize": 9, "maxwidth": 60, "limitwidth": True, "maxrows": 2,
         "limitrows": True, "opaquebackground": True, "backgroundcolor": (0, 0, 1), "padding": (4, 4)}
SLANTED = {**CARD, "perspective": True, "angles": (0.7, 0.5, 0)}
DOT = {"particle": "particles/dot.json", "origin": MIDDLE}
LAMP = {"light": "lpoint", "origin": (*MIDDLE[:2], 20), "radius": 60, "intensity": 1, "color": WHITE, "exponent": 1}


# What the kinds of scenes have beside the setting. What shakes, or blows in the wind, never shows the same picture twice.
GENERAL = {"scene in fog": {"fogdistance": True, "fogdistancestart": 0, "fogdistanceend": 1000,
                            "fogdistancestartdensity": 0, "fogdistanceenddensity": 1, "fogdistancecolor": WHITE},
           "scene with depth": {"orthogonalprojection": None},
           "scene with parallax": {"cameraparallax": True, "cameraparallaxamount": 0.5, "cameraparallaxdelay": 0,
                                   "cameraparallaxmouseinfluence": 0.5}}


def wash(**constants):
    return [{"file": "effects/wash.json", "passes": [{"constantshadervalues": constants}]}]


KINDS = {
    "picture": (CARD, "{}", {**PLACES, **TINT}),
    "picture in high dynamic range": (CARD, "{}", {"brightness": (1, 0.3)}),
    "picture with an effect": ({**CARD, "effects": wash(light=0.9)}, "{}", TINT),
    "text": (WORD, "{}", {**PLACES, **TINT, "text": ("Word", "Other")}),
    "text in high dynamic range": (WORD, "{}", {"brightness": (1, 0.3)}),
    "text on a background": ({**WORD, "opaquebackground": True, "backgroundcolor": WHITE, "color": (0, 0, 0)}, "{}",
                             {"backgroundcolor": (WHITE, GREEN), "alpha": (1, 0.3)}),
    "text with an outline": ({**WORD, "outline": True, "color": (0, 0, 1)}, "{}",
                             {"outlinecolor": (WHITE, GREEN), "outlinethickness": (1, 4)}),
    "text with a shadow": ({**WORD, "dropshadow": True, "dropshadowcolor": WHITE, "color": (0, 0, 1)}, "{}",
                           {"dropshadowcolor": (WHITE, GREEN), "dropshadowsize": (1, 6), "dropshadowopacity": (1, 0.3),
                            "dropshadowoffset": ((4, 4), (12, -8))}),
    "text at load": (LINES, "{}", {
        "pointsize": (9, 14), "outline": (False, True), "msdf": (False, True), "spacing": ((0, 0), (3, 0)),
        "horizontalalign": ("center", "left"), "padding": ((4, 4), (12, 2)),
        "maxwidth": (60, 90), "limitwidth": (True, False), "maxrows": (2, 1), "limitrows": (True, False),
        "limituseellipsis": (False, True), "opaquebackground": (True, False)}),
    "picture at load": (SLANTED, "{}", {"size": ((60, 40), (90, 20)), "alignment": ("center", "topleft"),
                                        "perspective": (True, False)}),
    "blurred text": ({**WORD, "blur": True}, "{}", {"blursize": (1, 6)}),
    "model": ({"model": "models/bar.mdl", "origin": MIDDLE}, "{}", PLACES),
    "particles": (DOT, "{}", {name: PLACES[name] for name in ("origin", "visible")}),
    "particles' changes": (DOT, "{}.instance", {"size": (1, 2), "alpha": (1, 0), "rate": (0, 1),
                                                "colorn": (WHITE, GREEN), "controlpoint0": ((0, 0, 0), (30, 0, 0))}),
    "flying particles' changes": ({**DOT, "particle": "particles/flying.json"}, "{}.instance",
                                  {name: (1, 0) for name in ("speed", "lifetime", "count")}),
    "light": (LAMP, "{}", {"intensity": (1, 0.3), "radius": (60, 30), "exponent": (1, 3), "color": (WHITE, GREEN),
                           "origin": ((80, 45, 20), (60, 30, 20)), "visible": (True, False)}),
    "light at load": ({**LAMP, "light": "lspot", "innercone": 10, "outercone": 20, "origin": (*MIDDLE[:2], 60), "radius": 200,
                       "angles": (0, math.pi / 2, 0)}, "{}", {"outercone": (20, 50)}),
    "camera with depth": ({"camera": "any"}, "{}", {"fov": (50, 90)}),
    "camera": ({"camera": "default", "zoom": 2}, "{}",
               {"zoom": (1, 2), "origin": ((0, 0, 0), (20, 10, 0)), "visible": (False, True)}),
    "puppet": ({"image": "models/arm.json", "size": (60, 8), "origin": MIDDLE}, "{}.getAnimationLayer(1)",
               {"visible": (False, True), "blend": (0, 1), "rate": (0, 1000)}),
    "effect": (CARD, "{}.getEffect(0).getMaterial(0)", {"colour": (WHITE, GREEN), "light": (1, 0.3)}),
    "sound": ({"sound": ["sounds/tone.wav"], "playbackmode": "loop"}, "{}",
              {"volume": (1, 0.4), "visible": (True, False)}),
    "scene": ({}, "thisScene",
              {"clearcolor": (WHITE, GREEN), "zoom": (1, 2), "ambientcolor": ((0.2, 0.2, 0.2), GREEN),
               "skylightcolor": ((0.2, 0.2, 0.2), GREEN)}),
    "scene in fog": ({}, "thisScene", {"fogdistancecolor": (WHITE, GREEN), "fogdistancestart": (0, 500),
                                       "fogdistanceend": (1000, 2000), "fogdistancestartdensity": (0, 0.5),
                                       "fogdistanceenddensity": (1, 0.5), "fogdistance": (True, False)}),
    "scene with depth": ({}, "thisScene", {"fov": (50, 90), "nearz": (0.1, 501), "farz": (1000, 100),
                                           "clearenabled": (True, False)}),
    "scene with parallax": ({}, "thisScene", {"cameraparallaxamount": (0.5, 1), "cameraparallaxmouseinfluence": (0, 1)}),
    "scene with bloom": ({}, "thisScene", {"bloomstrength": (0.5, 3), "bloomthreshold": (0.9, 0.2),
                                           "bloomtint": (WHITE, GREEN)}),
}
KEYFRAMED = {"origin", "scale", "angles", "alpha", "color", "intensity", "zoom", "volume", "size", "speed",
             "lifetime", "count", "rate", "colorn", "controlpoint0", "colour", "light"}


def scene(kind, name, setting, more=(), properties={}):
    """With the setting in the member's place."""
    dynamic = "dynamic" in kind
    layer, general, objects = {"name": "subject", **KINDS[kind][0]}, {"hdr": dynamic, "bloom": dynamic, **GENERAL.get(kind, {})}, []
    if KINDS[kind][1] == "thisScene": general[name] = setting
    elif kind == "effect": layer["effects"] = wash(**{name: setting})
    elif "particles' changes" in kind: layer["instanceoverride"] = {"id": 1, name: setting}
    elif kind == "puppet":
        layer["animationlayers"] = [{"animation": 1}, {"animation": 3 if name == "rate" else 2, "blend": 1, name: setting}]
    else: layer[name] = setting
    if kind in ("light", "light at load", "scene"):
        objects = [{"image": "models/lit.json", "origin": MIDDLE}]
        general = {"lightconfig": {"point": 1, "spot": 1}, "ambientcolor": (0.1, 0.1, 0.1), **general}
    if kind == "camera": objects = [CARD]
    if kind == "camera with depth": general |= GENERAL["scene with depth"]
    if kind in GENERAL or kind == "camera with depth": objects = [{**CARD, "origin": (50, 30, -500), "color": (0, 0, 1)}]
    if kind == "scene with bloom": objects, general["bloom"] = [{**CARD, "color": (0.7, 0.7, 0.7)}], True
    return Scene([*objects, *([layer] if len(layer) > 1 else []), *more], general, properties=properties, files=FILES)


def js(name, value):
    """As a script writes it, which has angles in degrees."""
    if not isinstance(value, tuple): return json.dumps(value)
    return f"new Vec{len(value)}({', '.join(str(math.degrees(v) if name == 'angles' else v) for v in value)})"


def keyframes(before, after, **options):
    """They are over within a frame or two."""
    ends = zip(*((value if isinstance(value, tuple) else (value,)) for value in (before, after)))
    curves = {f"c{i}": [{"frame": 0, "value": start}, {"frame": 1, "value": end}] for i, (start, end) in enumerate(ends)}
    return {**curves, "options": {"fps": 60, "length": 1, "mode": "single", **options}}


def at_frame(frame, deed): return f"let frame = 0; export function update() {{ if (++frame === {frame}) {{ {deed} }} }}"
def writer(deed, frame=2): return [{"name": "writer", "visible": {"value": True, "script": at_frame(frame, deed)}}]


def ways(kind, name, before, after):
    """What each is called, the setting, and what else the wallpaper has and does."""
    reach, value = KINDS[kind][1], js(name, after)
    scripted = (kind, name) not in (  # what is written to the member takes effect
        ("camera", "zoom"), ("camera with depth", "fov"), ("text in high dynamic range", "brightness"),
        ("scene in fog", "fogdistance"))
    write = f"{reach}.{name} = {value};"
    own, foreign = write.format("thisLayer"), write.format("thisScene.getLayer('subject')")
    setting, user = {"value": before}, {"value": before, "user": "choice"}
    form = {bool: "bool", str: "textinput", tuple: "textinput"}.get(type(after), "slider")

    def choice(value, form=form): return {"properties": {"choice": {"type": form, "value": value}}}

    yield "file", {"value": after}, {}, []
    yield "slider", user, choice(after), []
    settled = kind.endswith("at load") or kind == "scene with parallax"  # when the wallpaper is loaded
    if settled or name == "fogdistance":
        yield "slider that was moved", user, choice(before), [{"save": {"choice": after}}]
    else:
        yield "slider that moves", user, choice(before), [{"preview": {"choice": after}}]
    if settled: return
    if isinstance(after, bool):
        condition = {"name": "choice", "condition": "2" if after else "1"}
        yield "condition", {**setting, "user": condition}, choice("2", "combo"), []
    elif not isinstance(after, str):
        text = " ".join(map(str, after)) if isinstance(after, tuple) else str(after)
        yield "choice", user, choice(text, "combo"), []
    yield "script that returns it", {**setting, "script": f"export function update() {{ return {value}; }}"}, {}, []
    yield "script that starts with it", {**setting, "script": f"export function init() {{ return {value}; }}"}, {}, []
    if scripted:
        yield "script that writes it", {**setting, "script": at_frame(2, own)}, {}, []
        yield "other layer's script", setting, {"more": writer(foreign)}, []
    if name not in KEYFRAMED or (kind, name) in (("light", "color"), ("puppet", "rate")): return
    play = "export function init() { thisObject.getAnimation().play(); }"
    there, paused = keyframes(before, after), keyframes(before, after, startpaused=True)
    yield "keyframes", {**setting, "animation": there}, {}, []
    yield "keyframes that its script plays", {**setting, "animation": paused, "script": play}, {}, []
    if scripted:
        back = keyframes(after, before)
        yield "write after keyframes", {**setting, "animation": back}, {"more": writer(foreign, 6)}, []


TELLING = {("text", "alpha"), ("light", "intensity"), ("sound", "volume"), ("particles' changes", "size"),
           ("camera", "origin"), ("puppet", "visible"), ("effect", "light"), ("text at load", "limitwidth"),
           ("picture at load", "size"), ("scene in fog", "fogdistance")}
table = Table("settings")
for kind, (_, _, members) in KINDS.items():
    for name, (before, after) in members.items():
        for way, setting, more, does in ways(kind, name, before, after):
            sounds = {"volume": 0.2, "visible": False}[name] if kind == "sound" else None
            table.row(f"{kind}: {name}: {way}", scene(kind, name, setting, **more), does, sounds=sounds,
                      like=None if kind == "sound" else scene(kind, name, after), post=4 if "dynamic" in kind else 2,
                      telling=(name, way) == ("fov", "slider that moves") or (kind, name) in TELLING and way in (
                          "script that writes it", "write after keyframes", "slider that was moved"))
table.play()
