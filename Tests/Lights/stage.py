"""Writes small wallpapers into a temporary folder and has the stagehand play them."""
import itertools
import os
import sys
import unittest

here = os.path.dirname(os.path.abspath(__file__))
sys.path += [os.path.join(here, "../Fixtures"), os.path.join(here, "../Stagehand")]
from plain_mdl import Solid
from stagehand import Stagehand, png, write
from write_mdl import model_bytes

WIDTH, HEIGHT = 160, 120

MODEL_VERTEX = """
#include "util/bending.h"
attribute vec3 a_Position;
attribute vec3 a_Normal;
uniform mat4 g_ModelMatrix;
uniform mat4 g_ViewProjectionMatrix;
varying vec3 v_Place;
varying vec3 v_Normal;
varying vec3 v_Screen;
void main() {
	v_Place = mul(vec4(bentPlace(a_Position), 1.0), g_ModelMatrix).xyz;
	v_Normal = mul(vec4(bentDirection(a_Normal), 0.0), g_ModelMatrix).xyz;
	gl_Position = mul(vec4(v_Place, 1.0), g_ViewProjectionMatrix);
	v_Screen = gl_Position.xyw;
}
"""
LIT = """
// [COMBO] {"combo":"LIGHTING","default":1}
#include "util/eye.h"
#include "util/lighting.h"
uniform vec3 g_Paint; // {"material":"paint"}
varying vec3 v_Place;
varying vec3 v_Normal;
void main() {
	gl_FragColor = vec4(LitSurface(v_Place, g_Paint, normalize(v_Normal), TowardsEye(v_Place), 0.7, 0.0), 1.0);
}
"""
MIRROR = """
uniform sampler2D g_Texture0; // {"default":"_rt_Reflection"}
varying vec3 v_Screen;
void main() {
	gl_FragColor = vec4(texSample2D(g_Texture0, v_Screen.xy / v_Screen.z * 0.5 + 0.5).rgb, 1.0);
}
"""
UNCHANGED = """
uniform sampler2D g_Texture0;
varying vec2 v_TexCoord;
void main() {
	gl_FragColor = texSample2D(g_Texture0, v_TexCoord);
}
"""
UNCHANGING_EFFECT = [{"file": "effects/unchanged.json"}]


class Wallpaper:
    """A scene of rays.py as files."""
    numbers = itertools.count()

    def __init__(self, scene):
        self.folder = os.path.join(stagehand.folder, f"wallpaper{next(self.numbers)}", "scene")
        for name, fragment in ("lit", LIT), ("mirror", MIRROR):
            self.write(f"shaders/{name}.vert", MODEL_VERTEX)
            self.write(f"shaders/{name}.frag", fragment)
        self.write("shaders/unchanged.vert", '#include "util/layer_place.h"')
        self.write("shaders/unchanged.frag", UNCHANGED)
        self.write("materials/unchanged.json", {"passes": [{"shader": "unchanged", "cullmode": "nocull"}]})
        self.write("effects/unchanged.json", {"passes": [{"material": "materials/unchanged.json"}]})

        kinds = {bool: "bool", tuple: "color"}
        properties = {name: {"type": kinds.get(type(value), "slider"), "value": value}
                      for name, value in scene.properties.items()}
        self.write("project.json", {"type": "scene", "file": "scene.json", "general": {"properties": properties}})
        general = {"orthogonalprojection": None if scene.eye else {"width": WIDTH, "height": HEIGHT}, "fov": scene.fov,
                   "clearcolor": scene.clear, "ambientcolor": scene.ambient, "lightconfig": scene.config, "bloom": False,
                   "camerafade": False}
        objects = [{"id": number, "name": f"thing{number}", **thing.document(self, number), **thing.more}
                   for number, thing in enumerate(scene.things + scene.lights, 1)]
        camera = {"eye": scene.eye or (0, 0, 0), "center": scene.center, "up": (0, 1, 0)}
        self.write("scene.json", {"version": 5, "camera": camera, "general": {**general, **scene.general},
                                  "objects": objects + scene.objects})
        for name, content in scene.files.items():
            self.write(name, content)

    def write(self, name, content):
        write(os.path.join(self.folder, name), content)

    def box(self, name, size, material):
        self.write(f"materials/{name}.json", {"passes": [material]})
        self.write(f"models/{name}.mdl", Solid().box((0, 0, 0), size).mdl(f"materials/{name}.json"))
        return f"models/{name}.mdl"

    def card(self, name, rows, material):
        self.write(f"materials/{name}.png", png(rows))
        self.write(f"materials/{name}.json", {"passes": [{"shader": "genericimage2", "textures": [name], **material}]})
        self.write(f"models/{name}.json", {"material": f"materials/{name}.json"})
        return f"models/{name}.json"


stagehand = Stagehand()


class Stage(unittest.TestCase):
    """Plays one scene at a time. `state` and `log` are the stagehand's."""
    state = property(lambda self: stagehand.state)
    log = property(lambda self: stagehand.log, lambda self, lines: setattr(stagehand, "log", lines))
    ask, errors, until = stagehand.ask, stagehand.errors, stagehand.until

    def play(self, scene, complains=False, size=(WIDTH, HEIGHT), **how):
        """The first picture of a scene, or of a wallpaper's folder."""
        wallpaper = scene if isinstance(scene, str) else Wallpaper(scene).folder
        stagehand.play(wallpaper + "/project.json", size, **how)
        picture = self.until(lambda picture: True)
        if not complains: self.assertEqual(self.errors(), [])
        return picture

    def preview(self, **choices):
        self.ask(preview=choices)

    def until_same(self, expected):
        self.until(lambda picture: picture.difference(expected) == 0)

    def assert_shows(self, picture, scene, **how):
        wrong = scene.wrong_pixels(picture, **how)
        if wrong: self.fail(f"{len(wrong)} pixels of {picture.keep()} differ; place, shown, expected: {wrong[:5]}")
