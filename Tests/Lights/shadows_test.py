"""Where shadows fall."""
import math
import unittest

from layers_test import QUARTERS, quarters
from rays import Box, Card, Light, Scene
from stage import UNCHANGING_EFFECT, Solid, Stage, model_bytes, png

EYE = dict(eye=(1, 5, 7), center=(0, 0, 0))
SUN = dict(towards=(0.6, -1, 0.35), shadow=True)


def floor(size=12):
    return Box((0, -0.5, 0), (size, 1, size))


def yard(*lights, **how):
    return Scene([floor(), Box((0, 1, 0), (1.5, 1, 1.2), (1, 0.6, 0.4))], list(lights), **EYE, **how)


def canvas(light, **how):
    """A flat scene: a box before an image layer."""
    return Scene([Card((80, 60, 0), (160, 120), **how), Box((70, 65, 20), (30, 24, 10), (1, 0.6, 0.4))], [light])


def room():
    """A point light among eight boxes, whose shadows lie across the edges of its faces."""
    walls = [Box((0, -2.5, 0), (9, 1, 9)), Box((0, 2.5, 0), (9, 1, 9)), Box((-2.5, 0, 0), (1, 9, 9)),
             Box((2.5, 0, 0), (1, 9, 9)), Box((0, 0, -2.5), (9, 9, 1)), Box((0, 0, 3.5), (9, 9, 1))]
    boxes = [Box((0.5 * x, 0.5 * y, 0.5 * z), (0.3, 0.3, 0.3)) for x in (-1, 1) for y in (-1, 1) for z in (-1, 1)]
    return walls + boxes, [Light("lpoint", (0.03, 0.05, 0), radius=12, shadow=True)]


def avenue():
    posts = [Box((x, 0.5 * size, z), (0.6 * size, size, 0.6 * size))
             for x, z, size in ((-0.6, 5, 0.6), (0.8, -1, 1.5), (-5, -12, 5))]
    return Scene([floor(60)] + posts, [Light("ldirectional", cascades=(5, 16, 60), **SUN)], eye=(0, 2.2, 8),
                 center=(0, 0, 1))


class Shadows(Stage):
    def assert_shadows(self, scene, pictures, quality=2, least=12, blur=0.02, **how):
        self.assert_shows(self.play(scene, shadows=quality, **how), scene, shadows=quality, blur=blur)
        self.assertEqual(self.state["shadows"], quality)
        for picture in pictures:
            self.assertGreater(scene.shadowed[picture], least, (picture, scene.shadowed))

    def test_a_box_throws_its_shadow_at_every_quality(self):
        scenes = {
            "spot": (yard(Light("lspot", (-3, 4, -2), (3, -3, 2), radius=16, cone=(30, 40), shadow=True)), [0]),
            "point": (yard(Light("lpoint", (-1.5, 3, -1), radius=16, shadow=True)), [0, 3]),
            "sun": (avenue(), [0, 1, 2]),
            "flat spot": (canvas(Light("lspot", (30, 90, 80), (4, -3, -8), radius=400, cone=(30, 40), shadow=True)), [0]),
            "flat point": (canvas(Light("lpoint", (45, 75, 45), radius=300, shadow=True)), [0, 5]),
            "flat sun": (canvas(Light("ldirectional", towards=(1, -0.6, -1), shadow=True, cascades=(24, 44, 300))), [0, 1, 2]),
        }
        for name, (scene, pictures) in scenes.items():
            for quality in 1, 2, 3, 4:
                with self.subTest(name, quality=quality):
                    self.assert_shadows(scene, [(0, picture) for picture in pictures], quality, least=5)

    def test_a_model_throws_a_shadow_unless_its_file_says_false(self):
        def scene(castshadow, others_cast):
            things = [Box((0, -0.5, 0), (12, 1, 12), castshadow=others_cast),
                      Box((2, 0.5, 2.5), (1, 1, 1), castshadow=others_cast),
                      Box((0, 1, 0), (1.5, 1, 1.2), (1, 0.6, 0.4), castshadow=castshadow)]
            return Scene(things, [Light("lspot", (-3, 4, -2), (3, -3, 2), radius=16, cone=(30, 40), shadow=True)], **EYE)

        for others_cast in True, False:
            pictures = {}
            for casts in True, False:
                expected = scene(casts, others_cast)
                pictures[casts] = self.play(expected)
                self.assert_shows(pictures[casts], expected, shadows=2, blur=0.02)
                self.assertEqual(self.state["shadows"], 2 if casts or others_cast else 0)
            self.assertGreater(pictures[True].difference(pictures[False]), 30)
            for written, casts in ({"value": False}, False), ({"value": True}, True), (0, True):
                with self.subTest(written=written, others_cast=others_cast):
                    self.assertEqual(self.play(scene(written, others_cast)).difference(pictures[casts]), 0)

    def test_the_six_faces_of_a_point_light_meet_without_seams(self):
        for quality in 1, 3, 4:
            with self.subTest(quality=quality):
                self.assert_shadows(Scene(*room(), eye=(0.2, 0.1, 2.9), center=(0, 0, 0), fov=90),
                                    [(0, face) for face in (0, 1, 2, 3, 5)], quality)
                self.assert_shadows(Scene(*room(), eye=(0.2, 0.1, -1.9), center=(0, 0, 0), fov=90), [(0, 4)], quality)

    def test_a_shadow_falls_on_a_layer_after_its_effects(self):
        self.assert_shadows(canvas(Light("lpoint", (45, 75, 45), radius=300, shadow=True), effects=UNCHANGING_EFFECT),
                            [(0, 5)])

    def test_a_bent_model_throws_its_bent_shadow(self):
        lamp = Light("lspot", (-3, 5, -2), (3, -3, 2), radius=16, cone=(30, 40), shadow=True)
        # The second bone moves the upper box aside, and turns it on its side.
        lower, upper = ((0, 0.5, 0), (0.6, 1, 0.6)), ((0, 0, 0), (0.4, 1.6, 0.4))
        mesh = Solid().box(*lower).box(*upper).mesh("materials/box1.json")
        bent = model_bytes({"meshes": [{**mesh, "bones": 24 * [0] + 24 * [1]}], "bones": [{}, {}],
                            "animations": [{"tracks": [2 * [[]], 2 * [[1, 1.6, 0, 0, 0, math.pi / 2]]]}]})
        played = Scene([floor()], [lamp], **EYE, files={"models/bent.mdl": bent}, objects=[
            {"id": 99, "model": "models/bent.mdl", "animationlayers": [{"id": 1, "animation": 1, "visible": True}]}])
        expected = Scene([floor(), Box(*lower), Box((1, 1.6, 0), (1.6, 0.4, 0.4))], [lamp], **EYE)
        self.assert_shows(self.play(played), expected)
        self.assertGreater(expected.shadowed[0, 0], 60)

    def test_a_cookie_and_a_shadow_go_together_and_the_cookie_stays_without_shadows(self):
        projector = Light("lspot", (-3, 4, -2), (3, -3, 2), radius=16, shadow=True, cookie=quarters)
        projector.more["cookie"] = "quarters"
        scene = yard(projector, files=QUARTERS)
        self.assert_shadows(scene, [(0, 0)], blur=3)
        self.assert_shadows(scene, [], quality=0, blur=3)

    def test_eighteen_views_each_hold_their_own_shadow(self):
        def around(number, count, radius, height):
            return radius * math.cos(math.tau * number / count), height, radius * math.sin(math.tau * number / count)
        lights = []
        for number in range(9):
            place = around(number, 9, 3, 3.5)
            lights.append(Light("lpoint" if number < 3 else "lspot", place, (-place[0], -3, -place[2]), intensity=0.17,
                                radius=60, cone=(35, 45), shadow=True, cookie=number >= 6 and (lambda x, y: (1, 1, 1))))
            if number >= 6: lights[-1].more["cookie"] = "white"
        lights += [Light("ldirectional", towards=around(number + 0.5, 3, 1, -1), intensity=0.1, shadow=True,
                         cascades=(2, 4, 30)) for number in range(3)]
        scene = yard(*lights, files={"materials/white.png": png(256 * [256 * [(1, 1, 1)]])})
        self.assert_shows(self.play(scene, shadows=4), scene, shadows=4, blur=0.6, step=3)
        self.assertEqual({light for light, _ in scene.shadowed}, set(range(12)))

    def test_an_odd_light_costs_no_more_than_itself(self):
        good = Light("lpoint", (-1.5, 3, -1), radius=16, shadow=True)
        def spot(**how): return Light("lspot", (2, 3, 1), (0, -1, 0.1), **{"shadow": True, "glow": 2, "intensity": 0.3, **how})
        lost = spot(cookie=quarters)
        lost.more["cookie"] = "nowhere"
        config = {"point": 2, "pointshadow": 2, "spot": 3, "spotshadow": 1, "spotshadowcookie": 1, "tube": 1,
                  "directional": 1, "directionalshadow": 1}
        alone = self.play(yard(good, config=config))
        self.assert_shows(alone, yard(good))
        for name, lights in {
            "radius 0": [spot(radius=0), Light("lpoint", (2, 3, 1), radius=0, shadow=True, glow=2), Light("ltube", radius=0)],
            "no cone": [spot(cone=(0, 0))],
            "scaled to nothing": [spot(scale=(0, 0, 0)), Light("ldirectional", scale=(0, 0, 0), shadow=True)],
            "missing cookie": [lost],
        }.items():
            with self.subTest(name):
                picture = self.play(yard(good, *lights, config=config), complains=lights == [lost])
                self.assertLessEqual(picture.difference(alone), 1)
                self.assertEqual(any("nowhere" in line for line in self.errors()), lights == [lost])
        for name, lights in {"a cone all around": [spot(cone=(180, 180))], "a cone of half the world": [spot(cone=(0, 90))],
                             "too many": [Light("lpoint", (i, 2, -3), shadow=True, intensity=0.1) for i in range(4)]}.items():
            with self.subTest(name):
                picture = self.play(yard(good, *lights, config=config))
                self.assertGreaterEqual(min(a - b for a, b in zip(picture.data, alone.data)), -1)
                self.assertLess(picture.data.count(255), 1.5 * alone.data.count(255))


if __name__ == "__main__":
    unittest.main()
