"""Lights and casters that come and go while a scene plays."""
import json
import re
import unittest

from rays import Box, Light, Scene
from stage import Solid, Stage, png

SHOWN = {"user": "on", "value": True}
SWITCH = "export function update(value) { thisLayer.castshadow = engine.userProperties.on; return value; }"
BOX = Solid().box((0, 0, 0), (1.5, 1, 1.2)).mesh("materials/box2.json")
MAKER = f"const box = {json.dumps(BOX)};" + """
let made = false;
export function update(value) {
	if (engine.userProperties.on && !made) {
		made = true;
		const model = thisScene.createModelData({
			vertexBuffer: new Float32Array(box.positions.flatMap((place, i) => [...place, ...box.normals[i]])),
			indexBuffer: new Uint16Array(box.triangles.flat()), vertexFormat: ['position', 'normal'], material: box.material});
		thisScene.createLayer({model, origin: new Vec3(0, 1, 0)});
	}
	return value;
}
"""


def yard(box={}, lamp={}, floor={}, **how):
    return Scene([Box((0, -0.5, 0), (12, 1, 12), castshadow=False, **floor), Box((0, 1, 0), (1.5, 1, 1.2), **box)],
                 [Light("lspot", (-3, 4, -2), (3, -3, 2), radius=16, shadow=True, glow=2, **lamp),
                  Light("lpoint", (3, 2, 2), intensity=0.3)],
                 eye=(1, 5, 7), center=(0, 0, 0), **{"properties": {"on": True}, **how})


class Changes(Stage):
    def compiled(self):
        return sum(int(count) for _, line in self.log for count in re.findall(r"(\d+) compiled", line))

    def assert_follows(self, scene, on, off, glows_when_off):
        """`on` and `off` are the pictures of scenes that were loaded so."""
        self.assertGreater(on.difference(off), 30)
        for first in True, False:
            self.play(scene, choices={"on": first})
            for turn, state in enumerate((first, not first, first, not first, first)):
                if turn == 3: self.log = []
                self.preview(on=state)
                self.until_same(on if state else off)
                self.assertEqual((self.state["shadows"], self.state["volumetrics"]),
                                 (2, 2) if state else (0, 2 * glows_when_off))
            self.assertEqual((self.compiled(), self.errors()), (0, []))

    def test_the_only_caster_is_hidden_and_shown(self):
        self.assert_follows(yard(box={"visible": SHOWN}), self.play(yard()), self.play(yard(box={"visible": False})), True)

    def test_its_light_is_hidden_and_shown(self):
        self.assert_follows(yard(lamp={"visible": SHOWN}), self.play(yard()), self.play(yard(lamp={"visible": False})), False)

    def test_a_material_that_names_the_atlas_itself_outlives_the_last_caster(self):
        naming = {"material": {"shader": "naming", "textures": [None] * 3 + ["_rt_shadowAtlas"]}}
        own = """
            uniform sampler2DComparison g_Texture3;
            void main() {
            #if LIGHTS_SHADOW_MAPPING
                gl_FragColor = vec4(0.0, 0.5 + 0.1 * texSample2DCompare(g_Texture3, CAST2(0.5), 1.0), 0.0, 1.0);
            #else
                gl_FragColor = vec4(0.5, 0.0, 0.0, 1.0);
            #endif
            }"""
        files = {"shaders/naming.vert": '#include "lit.vert"', "shaders/naming.frag": own}
        self.assert_follows(yard(box={"visible": SHOWN}, floor=naming, files=files), self.play(yard(floor=naming, files=files)),
                            self.play(yard(box={"visible": False}, floor=naming, files=files)), True)

    def test_a_script_switches_the_shadow_of_a_light(self):
        scripted, plain = {"visible": {"script": SWITCH, "value": True}}, yard()
        plain.lights[0].shadow = False
        self.assert_follows(yard(lamp=scripted), self.play(yard()), self.play(plain), True)

    def test_a_light_whose_cookie_a_script_switches_off_throws_a_round_spot(self):
        def wall(**more):
            lamp = Light("lspot", (0, 0, 4), (0, 0, -1), radius=16, cookie=True, **more)
            return Scene([Box((0, 0, -1), (8, 8, 1))], [lamp], eye=(0, 0, 7), files={"materials/red.png": png([[(1, 0, 0)]])})
        round_spot, switched = self.play(wall()), wall(visible={"value": True, "script": """
            export function update(value) { thisLayer.usecookie = false; return value; }"""})
        switched.lights[0].more["cookie"] = "red"
        self.play(switched)
        self.until(lambda picture: picture.difference(round_spot) < 9)

    def test_a_script_switches_on_the_cookie_of_a_light_that_names_none(self):
        def wall(**more):
            return Scene([Box((0, 0, -1), (8, 8, 1))], [Light("lspot", (0, 0, 4), (0, 0, -1), radius=16, **more)], eye=(0, 0, 7),
                         config={"spot": 2, "spotcookie": 1})
        expected = self.play(wall(cookie=True))
        self.play(wall(visible={"value": True, "script": """
            export function update(value) { thisLayer.usecookie = true; return value; }"""}))
        self.until(lambda picture: picture.difference(expected) < 3)

    def test_a_script_makes_the_first_caster(self):
        expected = self.play(yard())
        self.play(yard(box={"visible": False}, floor={"visible": {"script": MAKER, "value": True}}), choices={"on": False})
        self.assertEqual(self.state["shadows"], 0)
        self.preview(on=True)
        self.until_same(expected)

    def test_a_still_scene_rests_and_wakes_when_a_light_changes(self):
        def hall(colour):
            scene = yard(lamp={"color": colour}, properties={"tint": (1, 1, 1)})
            scene.things.append(Box((2, 0.05, 2), (3, 0.1, 3), mirror=True, castshadow=False))
            scene.lights[1].shadow, scene.lights[1].glow = True, 1  # it has no slot for a shadow
            return scene
        red = self.play(hall((1, 0, 0)))
        for samples in 0, 4:
            if samples: red = self.play(hall((1, 0, 0)), samples=samples)
            self.play(hall({"user": "tint", "value": (1, 1, 1)}), samples=samples)
            self.until(lambda picture: self.state["rests"])
            self.preview(tint=(1, 0, 0))
            self.until_same(red)
            self.until(lambda picture: self.state["rests"])


if __name__ == "__main__":
    unittest.main()
