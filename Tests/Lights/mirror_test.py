"""Floors that mirror the scene."""
import math
import unittest

from rays import Box, Card, Light, Scene
from stage import HEIGHT, UNCHANGING_EFFECT, WIDTH, Stage

EYE = dict(eye=(1, 2.5, 7), center=(0, 0.3, 0))
THINGS = [Box((0, -0.5, 0), (12, 1, 12), mirror=True, castshadow=False),
          Box((-2.2, 0.9, 0), (1, 1.2, 1), (1, 0.5, 0.2)),
          Card((-0.5, 1, 0), (1, 1.4), (0, 0.8, 0), top=(1, 1, 0), lit=False),
          Card((1, 1, 0), (1, 1.4), (0.9, 0.3, 0.9), top=(1, 1, 1), turn=0.4, effects=UNCHANGING_EFFECT),
          Box((2.6, 0.9, 0), (1, 1.2, 1), (0.2, 0.5, 1), reflected=False)]
LAMP = [Light("lpoint", (0, 3, 4), radius=20)]


class Mirror(Stage):
    def assert_mirrors(self, picture, scene):
        self.assert_shows(picture, scene, blur=1.2)
        self.assertEqual([scene.seen[thing, True] > 20 for thing in range(5)], [False, True, True, True, False])

    def test_it_shows_models_and_layers_but_not_what_is_left_out(self):
        scene = Scene(THINGS, LAMP, **EYE)
        for samples in 0, 4:
            self.assert_mirrors(self.play(scene, samples=samples), scene)

    def test_it_leaves_out_the_same_where_layers_are_sorted(self):
        scene = Scene([*THINGS[:4], Card((2.6, 0.9, 0), (1, 1.2), (0.2, 0.5, 1), lit=False, reflected=False)], LAMP, **EYE,
                      general={"transparentsorting": True})
        self.assert_mirrors(self.play(scene), scene)

    def test_what_a_layer_blends_with_is_seen_in_it(self):
        nothing = {"id": 90, "image": "models/util/solidlayer.json", "size": "5 2", "color": "0 0 0", "colorBlendMode": 9,
                   "origin": "0 1.1 1"}
        self.assert_mirrors(self.play(Scene(THINGS, LAMP, **EYE, objects=[nothing])), Scene(THINGS, LAMP, **EYE))

    def test_a_layer_that_a_script_hides_is_not_in_it_though_another_one_shows_its_picture(self):
        hidden = {"id": 90, "image": "models/util/solidlayer.json", "size": "2 2", "origin": "0 1 2",
                  "visible": {"value": False, "script": "export function update() { return false; }"}}
        copy = {"id": 91, "image": "models/copy.json", "origin": "0 0 50"}
        files = {"models/copy.json": {"material": "materials/copy.json", "width": 2, "height": 2}, "materials/copy.json": {
            "passes": [{"shader": "genericimage2", "textures": ["_rt_imageLayerComposite_90_a"]}]}}
        picture = self.play(Scene(THINGS, LAMP, **EYE, files=files, objects=[hidden, copy]))
        self.assert_mirrors(picture, Scene(THINGS, LAMP, **EYE))

    def test_it_follows_the_camera(self):
        def lanes(*places): return {f"c{axis}": [{"frame": 8 * i, "value": place[axis]} for i, place in enumerate(places)]
                                    for axis in range(3)}
        end = (-2, 1.8, 6.5)
        path = {"options": {"fps": 30, "length": 100000, "mode": "single"}, "eye": lanes(EYE["eye"], end),
                "center": lanes(EYE["center"]), "up": lanes((0, 1, 0))}
        self.play(Scene(THINGS, LAMP, **EYE, files={"path.json": {"paths": [path]}},
                        objects=[{"id": 99, "camera": "default", "path": "path.json", "fov": 50}]))
        moved = Scene(THINGS, LAMP, eye=end, center=EYE["center"])
        self.assert_mirrors(self.until(lambda picture: not moved.wrong_pixels(picture, blur=1.2, step=4)), moved)

    def test_it_stays_in_place_when_the_picture_is_cropped(self):
        # A flat scene is mirrored at the foot of its canvas.
        scene = Scene([Box((80, 60, -50), (140, 100, 2), mirror=True), Box((40, -35, 0), (30, 24, 10), (1, 0.5, 0.2)),
                       Card((80, -30, 0), (30, 30), (0, 0.8, 0), top=(1, 1, 0), lit=False),
                       Card((120, -40, 0), (30, 30), (0.9, 0.3, 0.9), top=(1, 1, 1), effects=UNCHANGING_EFFECT),
                       Box((60, -52, 0), (8, 8, 8), reflected=False)], [Light("lpoint", (80, -30, 60), radius=300)])
        scene.middle_height = 30
        self.assert_mirrors(self.play(scene, size=(160, 60), scaling=3, pan=1), scene)

    def test_without_reflection_it_shows_the_clear_colour(self):
        picture = self.play(Scene(THINGS, LAMP, **EYE), reflection=False)
        self.assertEqual({picture[x, y] for x, y in picture.places() if y > 75}, {(0, 0, 51)})

    def test_lights_keep_their_own_shadows_in_it(self):
        # Along the real view the high lamp is the nearer one, along the mirrored view the low one.
        lamps = [Light("lpoint", (-1.5, 4, 3), colour=(1, 0, 0), radius=25, shadow=True),
                 Light("lpoint", (1.5, 1, 3), colour=(0, 1, 0), radius=25, shadow=True)]
        scene = Scene([THINGS[0], Box((0, 2, -1), (8, 3.9, 0.2)), Box((0, 1.6, 0.5), (1, 1, 0.3))], lamps, eye=(0, 4, 8),
                      center=(0, 0, 0))
        self.assert_shows(self.play(scene), scene, blur=1.2)
        self.assertGreater(scene.seen[1, True], 300)

    def test_parallax_moves_a_thing_its_mirror_image_and_its_shadow_together(self):
        def scene(place, **how):
            still = dict(parallaxDepth=(0, 0))
            return Scene([Box((0, -0.5, 0), (12, 1, 12), mirror=True, castshadow=False, **still),
                          Box((0, 2, -1), (8, 3.9, 0.2), **still), Box(place, (1, 1, 0.3), (1, 0.6, 0.4))],
                         [Light("lpoint", (-1, 3, 4), radius=25, shadow=True)], eye=(0, 4, 8), center=(0, 0, 0), **how)
        # At half the amount, things stand half as far again from the eye's place. The pointer at the right edge pulls them
        # to the left by a quarter of what the picture shows at their distance, halved as well.
        parallax = {"cameraparallax": True, "cameraparallaxamount": 0.5, "cameraparallaxdelay": 0,
                    "cameraparallaxmouseinfluence": 0.5}
        self.play(scene((0.6, 2.2, 0.8), general=parallax))
        pulled = 0.25 * math.dist((0.6, 2.2, 0.8), (0, 4, 8)) * 2 * math.tan(math.radians(25)) * WIDTH / HEIGHT
        for pointer, x in (0.5, 0.9), (1, 0.9 - pulled / 2):
            self.ask(pointer=[pointer, 0.5])
            moved = scene((x, 1.3, 0.8))
            self.until(lambda picture: not moved.wrong_pixels(picture, blur=1.2))
            self.assertGreater(moved.seen[2, True], 20)
            self.assertGreater(sum(moved.shadowed.values()), 60)


if __name__ == "__main__":
    unittest.main()
