"""Writes small wallpapers into a temporary folder and has Stagehand.cpp play them."""
import atexit
import itertools
import json
import os
import struct
import subprocess
import sys
import tempfile
import time
import unittest
import zlib

sys.path.insert(0, os.path.join(os.path.dirname(os.path.abspath(__file__)), "../Fixtures"))
from plain_mdl import Solid
from write_mdl import model_bytes

WIDTH, HEIGHT = 160, 120
PATIENCE = float(os.environ.get("PATIENCE", 300))  # seconds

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


def words(numbers):
    return " ".join(f"{number:.9g}" for number in numbers)


def png(rows):
    """Of rows of colours from 0 to 1."""
    def chunk(kind, data): return struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))
    data = b"".join(b"\0" + bytes(round(255 * part) for colour in row for part in colour) for row in rows)
    return (b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", struct.pack(">II5B", len(rows[0]), len(rows), 8, 2, 0, 0, 0)) +
            chunk(b"IDAT", zlib.compress(data)) + chunk(b"IEND", b""))


def plain(value):
    """What a scene document makes of it: tuples are texts of numbers."""
    if isinstance(value, dict): return {key: plain(each) for key, each in value.items()}
    if isinstance(value, list): return [plain(each) for each in value]
    return words(value) if isinstance(value, tuple) else value


class Wallpaper:
    """A scene of rays.py as files."""
    numbers = itertools.count()

    def __init__(self, scene):
        self.folder = os.path.join(folder.name, f"wallpaper{next(self.numbers)}", "scene")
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
        if isinstance(content, dict): content = json.dumps(plain(content))
        path = os.path.join(self.folder, name)
        os.makedirs(os.path.dirname(path), exist_ok=True)
        with open(path, "wb") as file:
            file.write(content.encode() if isinstance(content, str) else content)

    def box(self, name, size, material):
        self.write(f"materials/{name}.json", {"passes": [material]})
        self.write(f"models/{name}.mdl", Solid().box((0, 0, 0), size).mdl(f"materials/{name}.json"))
        return f"models/{name}.mdl"

    def card(self, name, rows, material):
        self.write(f"materials/{name}.png", png(rows))
        self.write(f"materials/{name}.json", {"passes": [{"shader": "genericimage2", "textures": [name], **material}]})
        self.write(f"models/{name}.json", {"material": f"materials/{name}.json"})
        return f"models/{name}.json"


class Picture:
    def __init__(self, data, size):
        self.data, (self.width, self.height) = data, size

    def __getitem__(self, place):
        at = 4 * (place[1] * self.width + place[0])
        return self.data[at + 2], self.data[at + 1], self.data[at]

    def places(self, step=2):
        return [(x, y) for y in range(0, self.height, step) for x in range(0, self.width, step)]

    def difference(self, other):
        return 0 if self.data == other.data else max(abs(a - b) for a, b in zip(self.data, other.data))

    def keep(self):
        """Writes it where a person can look at it."""
        with tempfile.NamedTemporaryFile(prefix="lights-", suffix=".png", delete=False) as file:
            file.write(png([[[part / 255 for part in self[x, y]] for x in range(self.width)] for y in range(self.height)]))
        return file.name


folder = tempfile.TemporaryDirectory()
stagehand = subprocess.Popen([os.environ["STAGEHAND"]], stdin=subprocess.PIPE, stdout=subprocess.PIPE, text=True)


@atexit.register
def dismiss():
    stagehand.communicate()
    folder.cleanup()
    if stagehand.returncode: os._exit(1)  # a sanitizer has found something


class Stage(unittest.TestCase):
    """Plays one scene at a time. `state` is the stagehand's last answer, `log` what the engine has said since it began."""

    def ask(self, **command):
        print(json.dumps(plain(command)), file=stagehand.stdin, flush=True)
        self.state = json.loads(stagehand.stdout.readline())
        self.log += self.state["log"]
        self.assertEqual(self.state["invalid"], [])
        self.assertEqual(self.state["failure"], "", self.errors())
        self.assertEqual([line for line in self.errors() if line.startswith("scene not loaded")], [])

    def errors(self):
        return [line for level, line in self.log if level]

    def play(self, scene, samples=0, shadows=2, volumetrics=2, reflection=True, post=2, size=(WIDTH, HEIGHT), scaling=1,
             pan=0.5, choices={}, complains=False):
        """The first picture of a scene, or of a wallpaper's folder."""
        self.log, self.size = [], size
        wallpaper = scene if isinstance(scene, str) else Wallpaper(scene).folder
        self.ask(play=wallpaper + "/project.json", size=list(size), scaling=scaling, pan=pan, choices=choices,
                 quality=[samples, shadows, volumetrics, reflection, post], cache=folder.name + "/cache")
        picture = self.until(lambda picture: True)
        if not complains: self.assertEqual(self.errors(), [])
        return picture

    def preview(self, **choices):
        self.ask(preview=choices)

    def until(self, wanted):
        """The first picture on the screen that is as wanted."""
        end, picture = time.monotonic() + PATIENCE, None
        while time.monotonic() < end:
            self.ask(look=folder.name + "/picture")
            with open(folder.name + "/picture", "rb") as file:
                picture = Picture(file.read(), self.size)
            os.remove(file.name)
            if picture.data and wanted(picture): return picture
        self.fail(f"waited in vain: {self.state} {self.errors()} {picture.data and picture.keep()}")

    def until_same(self, expected):
        self.until(lambda picture: picture.difference(expected) == 0)

    def assert_shows(self, picture, scene, **how):
        wrong = scene.wrong_pixels(picture, **how)
        if wrong: self.fail(f"{len(wrong)} pixels of {picture.keep()} differ; place, shown, expected: {wrong[:5]}")
