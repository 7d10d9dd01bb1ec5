"""What scripts do to layers that the file did not prepare for it: they show hidden ones of every kind, found in every
way, and hang, copy and resize others."""
import os
import struct
import sys

sys.path.append(os.path.join(os.path.dirname(os.path.abspath(__file__)), "../Fixtures"))
from plain_mdl import Solid
from table import Scene, Table


def passes(**members):
    return {"passes": [{"cullmode": "nocull", "depthtest": "disabled", "depthwrite": "disabled", **members}]}


CARD = "uniform mat4 g_ModelViewProjectionMatrix; attribute vec3 a_Position;"
FILES = {
    "materials/wall.json": passes(shader="genericimage2", textures=["util/white"], combos={"LIGHTING": 1}),
    "models/wall.json": {"material": "materials/wall.json"},
    "materials/dot.json": passes(shader="genericparticle", blending="translucent", textures=["util/white"]),
    "particles/dot.json": {"material": "materials/dot.json", "maxcount": 1, "operator": [],
                           "emitter": [{"name": "boxrandom", "rate": 100, "distancemax": (0, 0, 0)}],
                           "initializer": [{"name": "lifetimerandom", "min": 9999, "max": 9999},
                                           {"name": "sizerandom", "min": 40, "max": 40}]},
    "materials/plain.json": passes(shader="plain"),
    "shaders/plain.vert": CARD + "void main() { gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix); }",
    "shaders/plain.frag": "void main() { gl_FragColor = vec4(0.0, 1.0, 1.0, 1.0); }",
    "models/box.mdl": Solid().box((0, 0, 0), (50, 40, 1)).mdl("materials/plain.json"),
    "effects/swap.json": {"passes": [{"material": "materials/swap.json"}]},
    "materials/swap.json": passes(shader="swap"),
    "shaders/swap.vert": '#include "util/layer_place.h"',
    "shaders/swap.frag": "uniform sampler2D g_Texture0; varying vec2 v_TexCoord;"
                         "void main() { gl_FragColor = texSample2D(g_Texture0, v_TexCoord).bgra; }",
}
TONE = b"".join(struct.pack("<h", 9000 * (-1) ** (i // 50)) for i in range(24000))
FILES["sounds/tone.wav"] = struct.pack("<4sI8sIHHIIHH4sI", b"RIFF", 36 + len(TONE), b"WAVEfmt ", 16, 1, 1, 48000, 96000, 2,
                                       16, b"data", len(TONE)) + TONE
KINDS = {
    "picture": {"image": "models/util/solidlayer.json", "size": (50, 40), "color": (1, 1, 0)},
    "text": {"text": "HI", "pointsize": 20, "font": "systemfont_arial"},
    "particle system": {"particle": "particles/dot.json"},
    "light": {"light": "lpoint", "radius": 90, "intensity": 2, "color": (0.2, 0.4, 1)},
    "sound": {"sound": ["sounds/tone.wav"], "playbackmode": "loop"},
    "model": {"model": "models/box.mdl"},
    "composition": {"image": "models/util/composelayer.json", "size": (50, 40), "effects": [{"file": "effects/swap.json"}]},
}
WAYS = {
    "by its name": "thisScene.getLayer('th' + 'ing')",
    "by its number": "thisScene.getLayer(2)",
    "by its id": "thisScene.getLayerByID(1 + 2)",
    "among all": "thisScene.enumerateLayers().find((layer) => layer.name === 'th' + 'ing')",
    "through its parent": "thisScene.getLayer('group').getChildren()[0]",
    "through a choice": "thisScene.getLayer(engine.userProperties.choice)",
}
STEPS = {"shown": [True], "hidden": [True, False], "shown again": [True, False, True]}


def scene(thing, script=None):
    update = f"export function update(value) {{ {script}.visible = engine.userProperties.on; return value; }}"
    return Scene([{"image": "models/wall.json", "size": (160, 90), "origin": (80, 45, 0), "color": (0.8, 0.4, 0.2)},
                  {"name": "group", "origin": (80, 45, 0)},
                  {"name": "thing", "parent": 2, "origin": (5, 5, 5), **thing},
                  *([{"visible": {"value": True, "script": update}}] if script else [])],
                 general={"ambientcolor": (0.5, 0.5, 0.5), "lightconfig": {"point": 1}}, files=FILES,
                 properties={"on": {"type": "bool", "value": False}, "choice": {"type": "textinput", "value": "thing"}})


table = Table("scripts")
for kind, thing in KINDS.items():
    for way, script in WAYS.items():
        for step, states in STEPS.items():
            table.row(f"a {kind} that is found {way} is {step}", scene({**thing, "visible": False}, script),
                      does=[{"preview": {"on": on}} for on in states], like=scene({**thing, "visible": states[-1]}),
                      sounds=states[-1] if kind == "sound" else None,
                      telling=(way, step) == ("through a choice", "shown again"))


def after(deed):
    """An object whose script does something once the scene has been drawn."""
    script = f"let frames = 0; export function update(value) {{ if (++frames === 3) {{ {deed} }} return value; }}"
    return {"visible": {"value": True, "script": script}}


def stage(*objects, **how):
    wall = [{"image": "models/util/solidlayer.json", "size": (80, 90), "origin": (x, 45, 0), "color": colour}
            for x, colour in ((40, (0.2, 0.4, 0.6)), (120, (0.6, 0.4, 0.2)))]
    return Scene([*wall, *objects], files=FILES, **how)


SWAP, SHIFTED = [{"file": "effects/swap.json"}], (80, 45, 0)
group = {"name": "group", "image": "models/util/composelayer.json", "size": (100, 60), "origin": SHIFTED, "effects": SWAP}
child = {"name": "child", "image": "models/util/solidlayer.json", "size": (30, 30), "color": (1, 0.5, 0)}
picture = {"name": "picture", "image": "models/striped.json", "size": (40, 30), "origin": SHIFTED}
FILES["materials/striped.json"] = passes(shader="striped", textures=["util/white"])
FILES["models/striped.json"] = {"material": "materials/striped.json", "width": 40, "height": 30}
FILES["shaders/striped.vert"] = '#include "util/layer_place.h"'
FILES["shaders/striped.frag"] = "varying vec2 v_TexCoord; void main() { gl_FragColor = vec4(v_TexCoord, 0.5, 1.0); }"

table.row("a script shows a layer while the scene is loaded", telling=True, like=stage({**child, "origin": SHIFTED}),
          scene=stage({**child, "origin": SHIFTED, "visible": False},
                      {"visible": {"value": True, "script": "thisScene.getLayer('child').visible = true;"}}))
table.row("a layer that is hung on a composition takes its effects", telling=True, like=stage(group, {**child, "parent": 3}),
          scene=stage(group, child, after("thisScene.getLayer('child').setParent('group')")))
FILES["models/pass.json"] = {"material": "materials/util/passthrough.json", "passthrough": True}
through, faint = {**group, "image": "models/pass.json", "copybackground": False}, {**child, "alpha": 0.5}
table.row("a faint layer that is hung on one that passes on its background", telling=True,
          scene=stage(through, faint, after("thisScene.getLayer('child').setParent('group')")),
          like=stage(through, {**faint, "parent": 3}))
for before in True, False:
    table.row(f"a script sets copybackground of a composition to {not before}", telling=True,
              scene=stage({**group, "copybackground": before}, {**child, "parent": 3},
                          after(f"thisScene.getLayer('group').copybackground = {str(not before).lower()}")),
              like=stage({**group, "copybackground": not before}, {**child, "parent": 3}))
table.row("an ordinary picture knows no background", stage({**child, "origin": SHIFTED, "effects": SWAP, "copybackground": False}),
          like=stage({**child, "origin": SHIFTED, "effects": SWAP}))
for name, layer in ("composition", group), ("group", {**group, "copybackground": False}):
    resize = after("thisScene.getLayer('group').size = new Vec2(60, 80)")
    table.row(f"the size of a {name} is that of its window", stage(layer, {**child, "parent": 3}, resize), telling=True,
              like=stage({**layer, "size": (60, 80)}, {**child, "parent": 3}))

FILES["models/full.json"] = {"material": "materials/util/passthrough.json", "passthrough": True, "fullscreen": True}
full = stage({**group, "image": "models/full.json"}, {**child, "parent": 3}, after("thisScene.getLayer(2).size = new Vec2(9, 9)"))
table.row("a composition of the whole screen keeps its size", full, pixels={(5, 5): (153, 102, 51), (155, 85): (51, 102, 153)})

FILES["materials/whole.json"] = passes(shader="genericimage2", textures=["_rt_imageLayerComposite_3_a"])
FILES["models/whole.json"] = {"material": "materials/whole.json", "width": 100, "height": 80}
whole = {"image": "models/whole.json", "origin": SHIFTED}
for name, source in ("a picture", picture), ("a picture with an effect", {**picture, "effects": SWAP}), ("a composition", group):
    table.row(f"the new size of {name} shows where another layer shows it", telling=True,
              scene=stage(source, whole, after("thisScene.getLayer(2).size = new Vec2(80, 20)")),
              like=stage({**source, "size": (80, 20)}, whole))

mirrors = {"picture": {"image": "models/mirror.json"}, "model": {"model": "models/mirror.mdl"},
           "effect": {"image": "models/util/solidlayer.json", "size": (60, 40), "effects": [{"file": "effects/mirror.json"}]}}
mirrors["particle system"] = {"particle": "particles/mirror.json"}
mirrors["layer made by a script"] = after("thisScene.createLayer({image: 'models/mirror.json', origin: new Vec3(110, 45, 0)})")
FILES["particles/mirror.json"] = {**FILES["particles/dot.json"], "material": "materials/mirrordot.json"}
FILES["materials/mirrordot.json"] = passes(shader="genericparticle", textures=["_rt_imageLayerComposite_3_a"])
FILES["materials/mirror.json"] = passes(shader="mirror", textures=["_rt_imageLayerComposite_3_a"])
FILES["materials/mirrored.json"] = passes(shader="mirrored", textures=[None, "_rt_imageLayerComposite_3_a"])
FILES["effects/mirror.json"] = {"passes": [{"material": "materials/mirrored.json"}]}
FILES["models/mirror.json"] = {"material": "materials/mirror.json", "width": 60, "height": 40}
FILES["models/mirror.mdl"] = Solid().box((0, 0, 0), (60, 40, 1)).mdl("materials/mirror.json")
for shader, sampler in ("mirror", "g_Texture0"), ("mirrored", "g_Texture1"):
    FILES[f"shaders/{shader}.vert"] = CARD + """varying vec2 v_Place; void main() {
        gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix); v_Place = a_Position.xy; }"""
    FILES[f"shaders/{shader}.frag"] = f"""uniform sampler2D {sampler}; varying vec2 v_Place;
        void main() {{ gl_FragColor = texSample2D({sampler}, vec2(0.5, 0.5)); }}"""
for name, mirror in mirrors.items():
    for hidden in False, True:
        table.row(f"the picture of a {'hidden ' * hidden}layer in a {name}", telling=hidden,
                  scene=stage({**child, "origin": (20, 45, 0), "visible": not hidden}, {**mirror, "origin": (110, 45, 0)}),
                  pixels={(110, 45): (255, 128, 0)})
word = {"text": "HI", "pointsize": 20, "font": "systemfont_arial", "origin": (40, 45, 0), "alpha": 0.5}
table.row("a layer that a script makes shows a faint text", telling=True,
          scene=stage(word, after("thisScene.createLayer({image: 'models/whole.json', origin: new Vec3(80, 45, 0)})")),
          like=stage(word, whole))
level = {"text": {"value": "", "script": "export function update() { return engine.userProperties.level + ''; }"}}
table.row("a script shows a slider's number as it was chosen", stage({**word, **level}, properties={"level": {"type": "slider", "value": 21.7}}),
          telling=True, like=stage({**word, "text": "21.7"}))
LEADS = "export function update(place) { return shared.place = new Vec3(30 + engine.runtime * 50 % 100, 45, 0); }"
FOLLOWS = """let late = false; const leader = thisScene.getLayer('leader');
    export function update() { late ||= Math.abs(leader.origin.x - shared.place.x) > 0.01; return late ? new Vec3(1, 0, 0) : new Vec3(0, 1, 0); }"""
table.row("a script reads where another one has put a layer in this frame", telling=True, pixels={(80, 45): (0, 255, 0)},
          scene=stage({"name": "leader", "origin": {"value": SHIFTED, "script": LEADS}},
                      {**child, "origin": SHIFTED, "color": {"value": (1, 0, 0), "script": FOLLOWS}}))
table.row("a copy is made of settings that the user drives", telling=True,
          scene=stage({**child, "origin": {"user": {"name": "place"}, "value": (0, 0, 0)}, "alpha": {"user": "alpha", "value": 0},
                       "visible": {"user": {"name": "shown", "condition": "1"}, "value": False}},
                      after("""const settings = thisScene.getInitialLayerConfig(thisScene.getLayer('child'));
                               thisScene.createLayer(settings).scale = new Vec3(2, 2, 1)"""),
                      properties={"place": {"type": "textinput", "value": "80 45 0"}, "alpha": {"type": "slider", "value": 1},
                                  "shown": {"type": "bool", "value": True}}),
          like=stage({**child, "origin": SHIFTED}, {**child, "origin": SHIFTED, "scale": (2, 2, 1)}))
table.play()
