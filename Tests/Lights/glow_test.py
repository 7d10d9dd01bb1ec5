"""The glow of lights in the air."""
import unittest

from layers_test import QUARTERS, quarters
from rays import Box, Card, Light, Scene, shown
from stage import Stage

DARK = dict(ambient=(0, 0, 0), clear=(0, 0, 0))
SIZE = 480, 360  # the glow is drawn with a quarter or an eighth of it


def black(middle, size):
    return Box(middle, size, material={"shader": "black"})


def night(things, light, eye=(0, 0, 8), center=(0, 0, 0), **how):
    files = {"shaders/black.vert": '#include "lit.vert"', **QUARTERS,
             "shaders/black.frag": "void main() { gl_FragColor = vec4(0.0, 0.0, 0.0, 1.0); }"}
    return Scene(things, [light], eye=eye, center=center, files=files, **DARK, **how)


def bulb(**how):
    return Light("lpoint", (0, 0, 0), colour=(1, 0.7, 0.4), radius=3, glow=8, **how)


def beam(**how):
    return Light("lspot", (-3, 0, 0), (1, 0, 0.1), (0.5, 0.8, 1), radius=7, cone=(20, 30), glow=20, **how)


class Glow(Stage):
    def assert_glows(self, scene, cut=True, volumetrics=4, **how):
        """Each pixel lies between what the rays around it gather, as far as the buffer and its blur reach."""
        picture = self.play(scene, volumetrics=volumetrics, **{"size": SIZE, **how})
        self.assertEqual(self.state["volumetrics"], volumetrics)
        reach, noise = (6, 7) if volumetrics > 2 else (18, 8)
        wrong, brightest = [], 0
        for x, y in picture.places(picture.width // 24):
            def gathered(steps): return [shown(scene.glow(x + dx * reach, y + dy * reach, picture, cut))
                                         for dx in steps for dy in steps]
            def fits(around): return all(min(each) - noise <= part <= max(each) + noise
                                         for part, each in zip(picture[x, y], zip(*around)))
            brightest = max(brightest, *picture[x, y])
            if not fits(gathered([0])) and not fits(gathered([-1, -0.5, 0, 0.5, 1])):
                wrong.append(((x, y), picture[x, y], gathered([0])))
        if wrong: self.fail(f"{len(wrong)} pixels of {picture.keep()} differ; place, shown, expected: {wrong[:5]}")
        self.assertGreater(brightest, 60)
        return picture

    def test_it_ends_at_the_radius_or_the_cone_at_every_quality(self):
        for quality in 1, 2, 3, 4:
            for light in bulb(), beam():
                with self.subTest(light.kind, quality=quality):
                    picture = self.assert_glows(night([], light), volumetrics=quality)
                    self.assertEqual(picture[20, 20], (0, 0, 0))
        self.assertEqual(max(self.play(night([], bulb()), volumetrics=0)[80, 60]), 0)
        self.assertEqual(self.state["volumetrics"], 0)

    def test_it_is_cut_by_what_stands_before_it_and_in_it(self):
        for samples in 0, 4:
            with self.subTest(samples=samples):
                picture = self.assert_glows(night([black((-0.7, 0, 4), (0.8, 3, 0.2)), black((1.2, 0, 0), (1.2, 5, 0.2))],
                                                  bulb()), samples=samples)
                self.assertEqual(max(self.state["samples"], 1), samples or 1)
                self.assertEqual(picture[172, 180], (0, 0, 0))

    def test_a_caster_leaves_a_shaft_of_shadow(self):
        for samples, light in (0, beam(shadow=True)), (4, beam(shadow=True)), (0, bulb(shadow=True)):
            with self.subTest(light.kind, samples=samples):
                scene = night([black((-1, 0, 0), (0.2, 0.6, 4))], light)
                picture = self.assert_glows(scene, samples=samples)
                self.assertLess(max(picture[270 if light.kind == "lspot" else 160, 180]), 12)

    def test_a_cookie_colours_it(self):
        light = beam(cookie=quarters)
        light.more["cookie"] = "quarters"
        self.assert_glows(night([], light))

    def test_it_does_not_jump_when_the_eye_moves_in_or_out(self):
        for light, eye, ahead in (
                [(bulb(), (0, 0, z), (0, 0, -1)) for z in (3.21, 3.19, 2.99, 1)] +
                [(beam(), (0, 0, z), (0, 0, -1)) for z in (2.45, 2.25, 1)] +
                # It looks out of the cone, and still sees some of it.
                [(beam(), (-2, 0, 0.62), (1, 0, 1.3))]):
            with self.subTest(light.kind, eye=eye):
                self.assert_glows(night([], light, eye, tuple(a + b for a, b in zip(eye, ahead)), fov=90))

    def test_without_its_materials_a_scene_that_glows_is_not_loaded(self):
        scene = night([], bulb())
        scene.files["materials/util/volumetrics_combine.json"] = {"passes": []}
        with self.assertRaisesRegex(AssertionError, "Volumetrics needs its utility materials"):
            self.play(scene)
        self.play(scene, volumetrics=0)

    def test_without_a_depth_buffer_nothing_cuts_it(self):
        scene = Scene([Card((60, 60, 100), (40, 100), (0, 0, 0), lit=False)],
                      [Light("lpoint", (80, 60, 0), radius=50, glow=8)], **DARK)
        picture = self.assert_glows(scene, cut=False, size=(160, 120))
        self.assertGreater(picture[70, 60][0], 100)

    def test_it_stays_in_place_when_the_picture_is_cropped(self):
        scene = Scene([], [Light("lpoint", (60, 40, 0), radius=50, glow=8)], **DARK)
        scene.middle_height = 32
        self.assert_glows(scene, size=(160, 64), scaling=3, pan=1)


if __name__ == "__main__":
    unittest.main()
