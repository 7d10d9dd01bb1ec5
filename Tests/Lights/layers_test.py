"""Layers under lights and in fog."""
import subprocess
import tempfile
import unittest

from rays import Box, Card, Light, Scene, shown
from stage import UNCHANGING_EFFECT, Stage, model_bytes, png

PAINT = 0.8, 0.6, 0.4
EYE = dict(eye=(2, 3, 6), center=(0, 0, 0))
# Without effects; with one; with one and a picture that is not of the layer's size.
WAYS = {}, dict(effects=UNCHANGING_EFFECT, pixels=(64, 48)), dict(effects=UNCHANGING_EFFECT, pixels=(16, 40))


def wall(**how):
    return Card((80, 60, 0), (150, 110), PAINT, **how)


def lamp(**how):
    return Light("lpoint", (60, 50, 25), **{"radius": 90, **how})


def quarters(x, y):
    return ((1, 0, 0) if x < 0 else (0, 1, 0)) if y > 0 else ((0, 0, 1) if x < 0 else (1, 1, 0))


QUARTERS = {"materials/quarters.png": png([[quarters(x - 63.5, 63.5 - y) for x in range(128)] for y in range(128)])}


def ffmpeg_file(how, data):
    with tempfile.NamedTemporaryFile(suffix=".mp4") as file:
        subprocess.run(["ffmpeg", "-v", "error", "-y", *how.split(), file.name], input=data, check=True)
        return file.read()


def four_kinds(unit, middle):
    def at(*place): return tuple(m + unit * p for m, p in zip(middle, place))
    return [Light("lpoint", at(-2, 1, 1), colour=(1, 0.3, 0.2), intensity=2, radius=3 * unit, exponent=2),
            Light("lspot", at(2, 2, 2), (-1, -1.5, -2), (0.2, 1, 0.3), 1.5, 6 * unit, 0.7, (15, 30)),
            Light("ltube", at(-2, -1.5, 0.8), colour=(0.3, 0.4, 1), radius=2 * unit, end=(3 * unit, 0.5 * unit, 0)),
            Light("ldirectional", towards=(1, -1, -1), colour=(0.3, 0.25, 0.2))]


def fog(unit, height):
    ranges = {"fogdistance": (4 * unit, 9 * unit, 0.1, 0.8, (0.1, 0.3, 0.9)),
              "fogheight": (height + unit, height - 2 * unit, 0, 0.7, (0.9, 0.9, 0.2))}
    return {name + key: value for name, numbers in ranges.items()
            for key, value in zip(("", "start", "end", "startdensity", "enddensity", "color"), (True, *numbers))}


def maker(layer):
    """An object whose script makes a layer of these members, once the scene has been drawn."""
    return {"id": 99, "visible": {"value": True, "script": f"""let frames = 0;
        export function update(value) {{ if (++frames == 3) thisScene.createLayer({layer}); return value; }}"""}}


class Layers(Stage):
    def test_lights_follow_their_formulas_with_and_without_effects(self):
        for way in WAYS:
            for name, scene in {
                "flat": Scene([wall(**way)], four_kinds(22, (80, 60, 0))),
                "polished metal in perspective": Scene([Card((0, 0, 0), (6, 4), PAINT, turn=0.2, roughness=0.45,
                                                             metallic=0.6, **way)], four_kinds(1, (0, 0, 0)), **EYE),
            }.items():
                with self.subTest(name, way=way):
                    self.assert_shows(self.play(scene), scene)
                    self.assertGreater(scene.seen[0, False], 1000)

    def test_a_scaled_lamp_lights_what_it_lit(self):
        lamps = [lamp for lamp in four_kinds(22, (80, 60, 0)) if lamp.kind != "ltube"]  # whose other end is scaled, too
        plain = Scene([wall()], lamps)
        for each in lamps: each.more["scale"] = (0.5, 3, 2)
        self.assert_shows(self.play(plain), plain)

    def test_a_small_or_thin_layer_keeps_its_colours_with_an_effect(self):
        for place, size, view in ((0, 0, 0), (6, 4), EYE), ((81, 60, 0), (2, 60), {}):
            with self.subTest(size=size):
                card = Card(place, size, PAINT, top=(0.2, 0.3, 0.9), lit=False, effects=UNCHANGING_EFFECT)
                card.more.update(size=size, scale=(1, 1, 1))
                self.assert_shows(self.play(Scene([card], **view)), Scene([card], **view), blur=1.5)

    def test_a_mirrored_model_shows_its_outside(self):
        for kind, place, size, view in ("flat", (80, 60, 0), (40, 30, 20), {}), ("deep", (0, 0, 0), (2, 1.5, 1), EYE):
            for scale in (-1, 1, 1), (-1, -1, -1):
                with self.subTest(kind, scale=scale):
                    scene = Scene([Box(place, size, PAINT, scale=scale)], four_kinds(size[0] / 2, place), **view)
                    self.assert_shows(self.play(scene), scene)

    def test_a_composition_with_effects_shows_things_that_do_not_lie_in_its_plane(self):
        def scene(place, **how):
            return Scene([Box(place, (30, 24, 10), PAINT, **how.pop("more", {}))], [lamp()], **how)
        group = {"id": 99, "image": "models/util/composelayer.json", "size": (160, 120), "origin": (80, 60, 0),
                 "effects": UNCHANGING_EFFECT}
        self.assert_shows(self.play(scene((-10, 5, 20), more=dict(parent=99), objects=[group])), scene((70, 65, 20)))

    def test_a_puppet_is_lit_where_its_bones_have_moved_it(self):
        corners = [(x, y) for y in (-1, 1) for x in (-1, 1)]
        mesh = {"positions": [(32 * x, 24 * y, 0) for x, y in corners], "triangles": [[0, 1, 2], [2, 1, 3]], "bones": 4 * [0],
                "material": "materials/card1.json", "coordinates": [((1 + x) / 2, (1 - y) / 2) for x, y in corners]}
        files = {"models/card1.json": {"material": "materials/card1.json", "puppet": "models/moved.mdl"},
                 "models/moved.mdl": model_bytes({"meshes": [mesh], "bones": [{}],
                                                  "animations": [{"tracks": [2 * [[-30, -16, 0]]]}]})}
        for way in WAYS[:2]:
            with self.subTest(way=way):
                puppet = Card((100, 70, 0), (64, 48), PAINT, animationlayers=[{"id": 1, "animation": 1}], **way)
                self.assert_shows(self.play(Scene([puppet], [lamp()], files=files)),
                                  Scene([Card((70, 54, 0), (64, 48), PAINT)], [lamp()]))

    def test_a_scene_that_declares_no_lights_has_the_four_older_ones(self):
        scene = Scene([wall()], [Light("point", (25 + 35 * i, 30 + 20 * i, 20), colour=(i / 3, 1 - i / 3, 0.5), radius=70,
                                       exponent=2) for i in range(4)], config={})
        self.assert_shows(self.play(scene), scene)

    def test_colour_and_intensity_follow_properties_and_keyframes(self):
        scene = Scene([wall()], [lamp(color={"user": "tint", "value": (1, 1, 1)})],
                      properties={"tint": (1, 1, 1), "power": 1})
        scene.lights[0].more["intensity"] = {"user": "power", "value": 1}
        self.assert_shows(self.play(scene), scene)
        self.preview(tint=(0.2, 1, 0.5), power=1.8)
        changed = Scene([wall()], [lamp(colour=(0.2, 1, 0.5), intensity=1.8)])
        self.until(lambda picture: not changed.wrong_pixels(picture, step=8))

        keys = [{"frame": 0, "value": 0}, {"frame": 6, "value": 1.8}]
        scene = Scene([wall()], [lamp(colour=(0.2, 1, 0.5))])
        scene.lights[0].more["intensity"] = {
            "value": 0, "animation": {"c0": keys, "options": {"fps": 30, "length": 6, "mode": "single"}}}
        self.play(scene)
        self.until(lambda picture: not changed.wrong_pixels(picture, step=8))

    def test_fog_covers_a_layer_once(self):
        for way in WAYS[0], WAYS[2]:
            for lit in False, True:
                for scene in (
                        Scene([Card((0, 0, 0), (7, 4), PAINT, turn=0.9, lit=lit, **way)],
                              [Light("lpoint", (2, 0, 2), radius=6)], general=fog(1, 0), **EYE),
                        Scene([Card((80, 60, -120), (200, 110), PAINT, turn=0.8, lit=lit, **way)], [lamp(radius=300)],
                              general=fog(20, 60))):
                    with self.subTest(way=way, lit=lit, eye=scene.eye):
                        self.assert_shows(self.play(scene), scene)

    def test_fog_covers_a_plain_colour_like_a_picture(self):
        plain = {"id": 1, "image": "models/util/solidlayer.json", "size": (64, 48), "color": PAINT, "origin": (80, 60, -120)}
        self.assert_shows(self.play(Scene([], general=fog(20, 60), objects=[plain])),
                          Scene([Card((80, 60, -120), (64, 48), PAINT, lit=False)], general=fog(20, 60)))

    def test_fog_covers_particles_like_a_picture(self):
        expected = Scene([Card((80, 60, -120), (48, 48), PAINT, lit=False)], general=fog(20, 60))
        material = {"shader": "genericparticle", "blending": "translucent", "textures": ["util/white"]}
        for renderer, places in ("sprite", [0]), ("rope", [-24, 24]):
            particles = {"material": "materials/dot.json", "maxcount": 2, "renderer": [{"name": renderer}],
                         "emitter": [{"name": "boxrandom", "rate": 0, "instantaneous": 1, "distancemax": 0, "origin": (x, 0, 0)}
                                     for x in places],
                         "initializer": [{"name": name, "min": value, "max": value} for name, value in (
                             ("lifetimerandom", 99), ("sizerandom", 48), ("colorrandom", tuple(255 * part for part in PAINT)))]}
            with self.subTest(renderer):
                self.play(Scene([], general=fog(20, 60), objects=[{"id": 1, "particle": "dots.json", "origin": (80, 60, -120)}],
                                files={"materials/dot.json": {"passes": [material]}, "dots.json": particles}))
                self.until(lambda picture: not expected.wrong_pixels(picture, step=4))

    def test_fog_covers_a_layer_that_a_script_has_made(self):
        card = Card((80, 60, -120), (64, 48), PAINT, lit=False)
        # The first card is only there for its files.
        self.play(Scene([Card((0, 0, 0), (1, 1), PAINT, lit=False, visible=False)], general=fog(20, 60),
                        objects=[maker("{image: 'models/card1.json', origin: new Vec3(80, 60, -120), size: new Vec2(64, 48)}")]))
        expected = Scene([card], general=fog(20, 60))
        self.until(lambda picture: not expected.wrong_pixels(picture, step=4))

    def test_fog_covers_a_text_once_whether_loaded_or_made(self):
        text = {"id": 1, "text": "HE", "pointsize": 24, "color": PAINT, "origin": (80, 60, -120)}
        clear = self.play(Scene([], objects=[text]))
        # Well inside its strokes, and well beside them.
        around = {(x, y): {clear[x + dx, y + dy] for dx in (-2, 0, 2) for dy in (-2, 0, 2)}
                  for x in range(2, 158, 2) for y in range(2, 118, 2)}
        foggy = Scene([], general=fog(20, 60))
        ink = {(x, y): shown(foggy.fogged(PAINT, (x + 0.5, 119.5 - y, -120)))
               for (x, y), colours in around.items() if colours == {shown(PAINT)}}
        self.assertGreater(len(ink), 50)
        expected = {**{place: clear[place] for place, colours in around.items() if colours == {shown(foggy.clear)}}, **ink}
        made = maker("{text: 'HE', pointsize: 24, color: new Vec3(0.8, 0.6, 0.4), origin: new Vec3(80, 60, -120)}")
        for name, layer in ("loaded", text), ("with an effect", {**text, "effects": UNCHANGING_EFFECT}), ("made", made):
            with self.subTest(name):
                self.play(Scene([], general=foggy.general, objects=[layer]))
                picture = self.until(lambda picture: picture[min(ink)] != shown(foggy.clear))
                wrong = [(place, picture[place], colour) for place, colour in expected.items()
                         if max(abs(a - b) for a, b in zip(picture[place], colour)) > 3]
                self.assertEqual(wrong[:5], [])

    def test_fog_knows_where_a_layer_with_a_blend_mode_is_and_fades_one_that_adds_light(self):
        general = dict(fogheight=True, fogheightstart=100, fogheightend=20, fogheightstartdensity=0,
                       fogheightenddensity=0.9, fogheightcolor=(0.2, 0.4, 1))
        # Over black, the blend mode "lighten" and adding both show the layer itself.
        lighten = Scene([wall(lit=False, colorBlendMode=6)], clear=(0, 0, 0), general=general)
        self.assert_shows(self.play(lighten), lighten)
        for way in WAYS[:2]:
            for adds in dict(material={"blending": "additive"}), dict(colorBlendMode=31):
                with self.subTest(way=way, adds=adds):
                    added = wall(lit=False, **adds, **way)
                    self.assert_shows(self.play(Scene([added], clear=(0, 0, 0), general=general)),
                                      Scene([added], clear=(0, 0, 0), general={**general, "fogheightcolor": (0, 0, 0)}))

    def test_a_cookie_stands_upright_and_goes_with_its_light(self):
        projector = Light("lspot", (70, 55, 90), (0.2, 0.1, -1), radius=400, cookie=quarters,
                          visible={"user": "on", "value": True})
        projector.more["cookie"] = "quarters"
        scene = Scene([Card((80, 60, 0), (170, 130), PAINT)], [projector], files=QUARTERS, properties={"on": True})
        self.assert_shows(self.play(scene), scene, blur=1.5)
        self.preview(on=False)
        self.until(lambda picture: not Scene(scene.things).wrong_pixels(picture, step=4))

    def test_a_film_is_thrown_as_the_picture_that_it_shows(self):
        def thrown_by(cookie, files):
            projector = Light("lspot", (80, 60, 90), (0, 0, -1), radius=400, cookie=quarters)
            projector.more["cookie"] = cookie
            return Scene([Card((80, 60, 0), (170, 130), PAINT)], [projector], files=files)

        expected = self.play(thrown_by("quarters", QUARTERS))
        still = QUARTERS["materials/quarters.png"]
        film = {"materials/film.mp4": ffmpeg_file("-f png_pipe -i - -pix_fmt yuv420p -c:v libx264 -qp 1 "
                                                  "-vf scale=out_color_matrix=bt709 -colorspace bt709", still)}
        self.play(thrown_by("film", film))
        # Colours come at half the size, and must not run over the edges between the quarters.
        self.until(lambda picture: picture.difference(expected) <= 12)

    def test_a_light_without_a_cookie_of_its_own_throws_a_soft_round_spot(self):
        picture = self.play(Scene([wall()], [Light("lspot", (80, 60, 60), (0, 0, -1), radius=900, cookie=quarters)],
                                  ambient=(0, 0, 0)))
        self.assertGreater(picture[80, 60][0], 180)
        self.assertTrue(20 < picture[108, 60][0] < 160)
        self.assertEqual(picture[80 + 34, 60 + 34], (0, 0, 0))


if __name__ == "__main__":
    unittest.main()
