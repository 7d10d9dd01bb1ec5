"""What layers tell a script: the same at its top level, in its init and later, whichever setting it stands on; and a
layer that a script made from another one's configuration tells, and shows, what that one does."""
import os
import subprocess
import sys
import tempfile

sys.path.append(os.path.join(os.path.dirname(os.path.abspath(__file__)), "../Fixtures"))
from plain_mdl import Solid
from table import Scene, Table
from write_mdl import model_bytes


def passes(**members):
    return {"passes": [{"cullmode": "nocull", "depthtest": "disabled", "depthwrite": "disabled", **members}]}


def clip():
    """Half a second of one colour."""
    with tempfile.TemporaryDirectory() as folder:
        subprocess.run(["ffmpeg", "-v", "error", "-f", "lavfi", "-i", "color=orange:s=64x48:r=10:d=0.5", "-c:v", "libx264",
                        "-pix_fmt", "yuv420p", folder + "/clip.mp4"], check=True)
        with open(folder + "/clip.mp4", "rb") as file: return file.read()


def puppet():
    """A card that its animation lifts by 15 units."""
    card = {"material": "materials/card.json", "positions": [(-15, -8, 0), (15, -8, 0), (15, 8, 0), (-15, 8, 0)],
            "coordinates": [(0, 1), (1, 1), (1, 0), (0, 0)], "bones": [0, 0, 0, 0], "triangles": [(0, 1, 2), (0, 2, 3)]}
    return model_bytes({"meshes": [card], "bones": [{"name": "root"}],
                        "animations": [{"name": "lift", "tracks": [[(0, 15), (0, 15)]]}]})


FILES = {
    "effects/swap.json": {"passes": [{"material": "materials/swap.json"}]},
    "materials/swap.json": passes(shader="swap"),
    "shaders/swap.vert": '#include "util/layer_place.h"',
    "shaders/swap.frag": """uniform sampler2D g_Texture0; uniform float g_Share; // {"material":"share","default":1}
        varying vec2 v_TexCoord; void main() { vec4 c = texSample2D(g_Texture0, v_TexCoord); gl_FragColor = mix(c, c.bgra, g_Share); }""",
    "materials/dot.json": passes(shader="genericparticle", blending="translucent", textures=["util/white"]),
    "particles/dot.json": {"material": "materials/dot.json", "maxcount": 1, "operator": [],
                           "emitter": [{"name": "boxrandom", "rate": 100, "distancemax": (0, 0, 0)}],
                           "initializer": [{"name": "lifetimerandom", "min": 9999, "max": 9999},
                                           {"name": "sizerandom", "min": 10, "max": 10}]},
    "materials/card.json": passes(shader="genericimage2", textures=["util/white"]),
    "models/box.mdl": Solid().box((0, 0, 0), (20, 10, 1)).mdl("materials/card.json"),
    "models/bird.json": {"material": "materials/card.json", "puppet": "models/bird.mdl", "width": 30, "height": 16},
    "models/bird.mdl": puppet(),
    "models/film.json": {"material": "materials/film.json", "width": 32, "height": 24},
    "materials/film.json": passes(shader="genericimage2", textures=["clip"]),
    "materials/clip.mp4": clip(),
    "sounds/still.wav": b"RIFF\x34\0\0\0WAVEfmt \x10\0\0\0\1\0\1\0\x80\xbb\0\0\0\x77\1\0\2\0\x10\0data\x10\0\0\0" + bytes(16),
}
SOLID = "models/util/solidlayer.json"
GLOW = {"id": 70, "name": "glow", "file": "effects/swap.json", "passes": [{"constantshadervalues": {"share": 0.5}}]}
LAYERS = {
    "picture": {"image": SOLID, "size": (30, 20), "color": (1, 0.5, 0.25), "alpha": 0.75, "effects": [GLOW]},
    "bar": {"image": SOLID, "size": (6, 20), "alignment": "bottom", "scale": (1, 1.5, 1), "brightness": 0.5},
    "text": {"text": "HI", "pointsize": 12, "color": (0.5, 1, 0.5), "backgroundcolor": (0, 0, 1), "brightness": 1},
    "snow": {"particle": "particles/dot.json", "instanceoverride": {"rate": 2}},
    "lamp": {"light": "lpoint", "radius": 90, "intensity": 2, "color": (0.2, 0.4, 1)},
    "music": {"sound": ["sounds/still.wav"], "playbackmode": "loop", "volume": 0.5},
    "box": {"model": "models/box.mdl"},
    "bird": {"image": "models/bird.json", "animationlayers": [{"id": 71, "animation": 1, "rate": 1, "blend": 1}]},
    "group": {"image": "models/util/composelayer.json", "size": (50, 40), "effects": [GLOW]},
    "folder": {},
}
# All that a layer has, and what its parts have, as text.
ANSWERS = """
const tell = (v) => v === null || typeof v !== 'object' ? String(v) : Array.isArray(v) ? v.map(tell).join() :
    v.toConfigString ? String(v) : Object.keys(v).map((name) => name + ' ' + tell(v[name])).join();
function answers(layer) {
  const told = {};
  for (let at = Object.getPrototypeOf(layer); at !== Object.prototype; at = Object.getPrototypeOf(at))
    for (const [name, {get}] of Object.entries(Object.getOwnPropertyDescriptors(at))) if (get) told[name] = tell(layer[name]);
  const effect = layer.getEffect(0), material = effect?.getMaterial(0), play = layer.getAnimationLayer(0);
  return Object.assign(told, {
    parent: tell(layer.getParent()?.name), children: layer.getChildren().length, matrix: tell(layer.getTransformMatrix()),
    effects: layer.getEffectCount(), effect: tell([effect?.name, effect?.visible, material?.share]),
    bones: layer.getBoneCount(), play: tell([layer.getAnimationLayerCount(), play.name, play.frameCount]),
    frames: layer.getTextureAnimation().frameCount, clip: layer.getVideoTexture().rate,
  });
}
function unlike(one, other, but = []) {
  return Object.keys(one).filter((name) => one[name] !== other[name] && !but.includes(name))
      .map((name) => `${name}: ${one[name]} | ${other[name]}`);
}
"""
WATCHES = ANSWERS + """
const all = () => thisScene.enumerateLayers().filter((layer) => layer.name !== 'verdict').map(answers);
const configured = () => thisScene.getInitialLayerConfig('picture')?.image;
const {speed} = scriptProperties, told = [[...all(), {speed, config: configured()}]];
let frames = 0;
export function init() { told.push([...all(), {speed: scriptProperties.speed, config: configured()}]); }
export function update(value) {
  if (++frames !== 4) return value;
  told.push([...all(), {speed: 7, config: 'models/util/solidlayer.json'}]);
  const wrong = told.slice(0, 2).flatMap((early) => early.flatMap((layer, i) => unlike(layer, told[2][i])));
  if (wrong.length > 0) throw new Error(wrong.join('; '));
  thisScene.getLayer('verdict').color = new Vec3(0, 1, 0);
  return value;
}"""


def watched(value):
    return {"value": value, "script": WATCHES, "scriptproperties": {"speed": 7}}


def scene(general={}, **changes):
    objects = [{"name": name, "origin": (20 + 12 * place, 45, 0), **layer, **changes.get(name, {})}
               for place, (name, layer) in enumerate(LAYERS.items())]
    return Scene([*objects, {"name": "verdict", "image": SOLID, "size": (10, 10), "origin": (5, 5, 0), "color": (1, 0, 0)}],
                 general=general, files=FILES)


table = Table("answers")
SETTINGS = {
    "picture": {"visible": True, "origin": (20, 45, 0), "scale": (1, 1, 1), "angles": (0, 0, 0), "alpha": 0.75,
                "color": (1, 0.5, 0.25), "brightness": 1, "parallaxDepth": (1, 1)},
    "text": {"visible": True, "text": "HI", "color": (0.5, 1, 0.5), "backgroundcolor": (0, 0, 1), "pointsize": 12},
    "snow": {"visible": True}, "lamp": {"intensity": 2, "color": (0.2, 0.4, 1)}, "music": {"volume": 0.5},
    "box": {"angles": (0, 0, 0)}, "bird": {"alpha": 1}, "group": {"visible": True}, "folder": {"origin": (128, 45, 0)},
}
for layer, settings in SETTINGS.items():
    for setting, value in settings.items():
        table.row(f"a script of the {setting} of a {layer}", scene(**{layer: {setting: watched(value)}}),
                  pixels={(5, 85): (0, 255, 0)}, telling=(layer, setting) in (("text", "text"), ("picture", "alpha")))
INNER = {
    "an effect's visible": {"picture": {"effects": [{**GLOW, "visible": watched(True)}]}},
    "a constant": {"picture": {"effects": [{**GLOW, "passes": [{"constantshadervalues": {"share": watched(0.5)}}]}]}},
    "the rate of an animation": {"bird": {"animationlayers": [{**LAYERS["bird"]["animationlayers"][0], "rate": watched(1)}]}},
    "the rate of particles": {"snow": {"instanceoverride": {"rate": watched(2)}}},
}
for setting, changes in INNER.items():
    table.row(f"a script of {setting}", scene(**changes), pixels={(5, 85): (0, 255, 0)}, telling="effect" in setting)
for setting, value in {"clearcolor": (0, 0, 0), "bloom": False, "cameraparallax": False, "camerafade": False, "fov": 50}.items():
    table.row(f"a script of the scene's {setting}", scene({setting: watched(value)}), pixels={(5, 85): (0, 255, 0)},
              telling=setting == "bloom")

# A copy stands 80 units to the right of its model. When it answers otherwise, it goes away.
COPIES = ANSWERS + """
let frames = 0, made;
export function update(shown) {
  const model = thisScene.getLayer('model');
  if (++frames === 3) made = thisScene.createLayer(thisScene.getInitialLayerConfig(model));
  if (frames === 5) {
    const wrong = unlike(answers(model), answers(made));
    if (wrong.length > 0) {
      thisScene.destroyLayer(made);
      throw new Error(wrong.join('; '));
    }
    made.origin = made.origin.add(new Vec3(80, 0, 0));
  }
  return shown;
}"""
WALL = {"image": SOLID, "size": (160, 90), "origin": (80, 45, 0), "color": (0.2, 0.4, 0.6)}
MODELS = {
    "a plain picture": {"image": SOLID, "size": (30, 20), "color": (1, 0.5, 0.25), "alpha": 0.5, "angles": (0, 0, 0.5)},
    "a bar on its foot": {**LAYERS["bar"], "angles": (0, 0, 0.3)},
    "a picture with effects": {**LAYERS["picture"], "alignment": "left"},
    "a picture that multiplies": {"image": SOLID, "size": (30, 20), "color": (1, 0.5, 0.25), "colorBlendMode": 2},
    "a puppet": LAYERS["bird"],
    "a film": {"image": "models/film.json"},
    "a text with all sorts of styles": {**LAYERS["text"], "text": "HI\nHO", "font": "systemfont_arial", "outline": True,
        "outlinecolor": (1, 0, 0), "outlinethickness": 2, "dropshadow": True, "dropshadowoffset": (3, -3), "spacing": (3, 4),
        "opaquebackground": True, "padding": 4, "horizontalalign": "right", "alpha": 0.75},
    "a text with an effect": {**LAYERS["text"], "effects": [GLOW], "colorBlendMode": 2},
}
for name, model in MODELS.items():
    for driven in False, True:
        drive = {"visible": {"value": True, "script": COPIES}} if driven else {}
        script = [] if driven else [{"visible": {"value": True, "script": COPIES}}]
        table.row(f"a copy of {name}, made by {'its own' if driven else 'another'} script", telling=not driven,
                  scene=Scene([WALL, {"name": "model", "origin": (40, 40, 0), **model, **drive}, *script], files=FILES),
                  like=Scene([WALL, {"origin": (40, 40, 0), **model}, {"origin": (120, 40, 0), **model}], files=FILES))
table.play()
