#!/usr/bin/env python3
"""pictures_test.py ZORVANE: what `zorvane snapshot` makes of texts, beside ImageMagick drawing each character where
hb-shape and the font's own tables put it."""
import functools
import itertools
import json
import math
import os
import pathlib
import shutil
import struct
import subprocess
import sys
import tempfile
import unittest

sys.path.append(os.path.join(os.path.dirname(os.path.abspath(__file__)), "../Stagehand"))
from stagehand import PATIENCE

ROOT = pathlib.Path(__file__).resolve().parents[2]
PROGRAM = sys.argv.pop(1)
EM = 50  # pixels, at 12 points


def output(*command, **options):
    return subprocess.run([str(word) for word in command], check=True, stdout=subprocess.PIPE, timeout=PATIENCE, **options).stdout


def installed(family):
    return output("fc-match", "--format=%{file}", family + ":style=Regular").decode()


class Picture:
    def __init__(self, size, *arguments):
        self.width, self.height = size
        self.rgb = output("convert", *arguments, "-alpha", "off", "-depth", "8", "rgb:-")
        assert len(self.rgb) == 3 * self.width * self.height

    def at(self, x, y):
        return tuple(self.rgb[3 * (y * self.width + x):][:3])

    def ink(self, area=None, channel=0, least=128, most=255):
        left, top, right, bottom = area or (0, 0, self.width, self.height)
        rows = ((y, self.rgb[3 * (y * self.width + left) + channel:3 * (y * self.width + right):3]) for y in range(top, bottom))
        return {(x, y) for y, row in rows if max(row) >= least for x, value in enumerate(row, left) if least <= value <= most}


def box(ink):
    xs, ys = zip(*ink)
    return min(xs), min(ys), max(xs), max(ys)


def centre(ink):
    return [sum(axis) / len(ink) for axis in zip(*ink)]


class Font:
    def __init__(self, path):
        self.path = path
        data = pathlib.Path(path).read_bytes()
        tables = {data[at:at + 4]: struct.unpack_from(">I", data, at + 8)[0] for at in range(12, 12 + 16 * data[5], 16)}
        self.scale = EM / struct.unpack_from(">H", data, tables[b"head"] + 18)[0]
        ascender, descender, gap = (units * self.scale for units in struct.unpack_from(">3h", data, tables[b"hhea"] + 4))
        self.ascender, self.descender = math.ceil(ascender), math.ceil(-descender)
        self.line = (round((ascender - descender + gap) * 64) + 32) // 64  # fonts are scaled to 64ths of a pixel

    @functools.cache
    def shaped(self, text):
        return json.loads(output("hb-shape", "--output-format=json", "--show-extents", self.path, text))

    def set(self, text, spacing=0, width=None):
        """The characters with their pens, and where their ink begins and ends. With a width, blanks are widened to it."""
        def place(widening):
            pen, characters, left, right = 0, [], 0, 0
            for glyph in self.shaped(text):
                if text[glyph["cl"]] == " ":
                    pen += widening
                else:
                    characters.append((text[glyph["cl"]], pen))
                    left = min(left, pen + math.floor(glyph["xb"] * self.scale))
                    right = max(right, pen + math.ceil((glyph["xb"] + glyph["w"]) * self.scale))
                pen += math.floor(glyph["ax"] * self.scale) + spacing
            return characters, left, right
        _, left, right = natural = place(0)
        return place((width - (right - left)) / text.count(" ")) if width else natural

    def lay_out(self, lines, settings):
        """Each character with its pen and baseline, and the card, from the layer's origin and downwards."""
        spacing, leading = map(float, settings.get("spacing", "0 0").split())
        justified = settings.get("blockalign") and settings["maxwidth"]
        rows = [self.set(line, spacing, justified if line is not lines[-1] else None) for line in lines]
        step = self.line + leading
        left, right = min(row[1] for row in rows), max(row[2] for row in rows)
        widest = max(row[2] - row[1] for row in rows)
        share = {"left": 0, "center": 0.5, "right": 1}[settings.get("horizontalalign", "center")]
        last = (len(rows) - 1) * step
        first = {"top": self.ascender, "center": (self.ascender - last) / 2,
                 "bottom": -self.descender - last}[settings.get("verticalalign", "center")]
        start = -(right - left) * share
        characters = [(character, start - left + (widest - (row[2] - row[1])) * share + pen, first + i * step)
                      for i, row in enumerate(rows) for character, pen in row[0]]
        return characters, (start, first - self.ascender, start + right - left, first - self.ascender + len(rows) * step)

    def drawing(self, characters, x, y, scale=1):
        words = ["-font", self.path, "-pointsize", EM * scale]
        for character, pen, baseline in characters:
            words += ["-draw", f"text {int(x + pen * scale + 0.5)},{int(y + baseline * scale + 0.5)} '{character}'"]
        return words


class Texts(unittest.TestCase):
    def setUp(self):
        self.folder = pathlib.Path(self.enterContext(tempfile.TemporaryDirectory()))
        self.wallpaper = self.folder / "wallpaper"
        (self.wallpaper / "fonts").mkdir(parents=True)
        (self.wallpaper / "project.json").write_text('{"type": "scene", "file": "scene.json"}')

    def bring(self, family):
        path = installed(family)
        shutil.copy(path, self.wallpaper / "fonts/own")
        return Font(path)

    def snapshot(self, canvas, texts, size=None, packed=False, environment={}):
        """The texts are (x, y from the top, object)."""
        objects = [{"id": i + 1, "origin": f"{x} {canvas[1] - y} 0", "pointsize": 12, **text} for i, (x, y, text) in enumerate(texts)]
        general = {"clearcolor": "0 0 0", "bloom": False, "orthogonalprojection": {"width": canvas[0], "height": canvas[1]}}
        (self.wallpaper / "scene.json").write_text(json.dumps({"camera": {}, "general": general, "objects": objects}))
        source = self.folder / "scene.pkg" if packed else self.wallpaper
        if packed:
            output(sys.executable, ROOT / "Tests/pack.py", self.wallpaper, source)
        size = size or canvas
        output(PROGRAM, "snapshot", source, self.folder / "shown.png", "--size", "%dx%d" % size,
               env={**os.environ, "XDG_CACHE_HOME": str(self.folder), "XDG_STATE_HOME": str(self.folder), **environment})
        return Picture(size, self.folder / "shown.png")

    def drawn(self, size, *words):
        return Picture(size, "-size", "%dx%d" % size, "xc:black", "-fill", "white", *words)

    def assert_alike(self, shown, expected, overlap=0.85, slack=2):
        self.assertTrue(shown)
        for ours, theirs in zip(box(shown), box(expected)):
            self.assertLessEqual(abs(ours - theirs), slack, (box(shown), box(expected)))
        self.assertGreaterEqual(len(shown & expected) / len(shown | expected), overlap)

    def check_table(self, family, packed):
        font = self.bring(family)
        words = "We owe a word to them"
        # Room for three words and a little, but not for the next letter.
        narrow = {"limitwidth": True, "maxwidth": font.set("We owe a")[2] + 24}
        table = [({"text": "Type\nAV on", "horizontalalign": h, "verticalalign": v}, ["Type", "AV on"])
                 for h in ("left", "center", "right") for v in ("top", "center", "bottom")]
        table += [
            ({"text": words, **narrow}, ["We owe a", "word to", "them"]),
            ({"text": words, **narrow, "blockalign": True}, ["We owe a", "word to", "them"]),
            ({"text": "One\nTwo\nThree", "limitrows": True, "maxrows": 2}, ["One", "Two"]),
            ({"text": "One\nTwo\nThree", "limitrows": True, "maxrows": 2, "limituseellipsis": True}, ["One", "Two…"]),
            ({"text": "Wide\napart", "spacing": "12 30"}, ["Wide", "apart"]),
            ({"text": "Colour", "color": "1 0.5 0"}, ["Colour"]),
            ({"text": "Alpha", "alpha": 0.6}, ["Alpha"]),
            ({"text": "Card", "opaquebackground": True, "backgroundcolor": "0 0 1", "padding": "20 8"}, ["Card"]),
        ]
        # The canvas is wider than the screen, which shows its middle: only the anchor brings the last text into view.
        table.append(({"text": "Anchor", "anchor": "right"}, ["Anchor"]))
        cell, columns, cut = (340, 260), 6, 200
        size = (cell[0] * columns, cell[1] * 3)
        texts, drawing, places = [], [], []
        for i, (settings, lines) in enumerate(table):
            left, top = i % columns * cell[0], i // columns * cell[1]
            x = left + {"left": 20, "right": cell[0] - 20}.get(settings.get("horizontalalign"), cell[0] // 2)
            y = top + cell[1] // 2
            characters, card = font.lay_out(lines, settings)
            x, y = x - card[0] % 1, y - card[1] % 1  # ImageMagick draws on whole pixels only
            texts.append((x + cut * (2 if "anchor" in settings else 1), y, {"font": "fonts/own", **settings}))
            drawing += font.drawing(characters, x, y)
            places.append(((left, top, left + cell[0], top + cell[1]), [at + (x, y)[k % 2] for k, at in enumerate(card)]))
        shown, expected = self.snapshot((size[0] + 2 * cut, size[1]), texts, size, packed), self.drawn(size, *drawing)

        for (settings, _), (area, card) in zip(table, places):
            with self.subTest(settings):
                full = round(255 * settings.get("alpha", 1))
                ink = shown.ink(area, least=full // 2 + 1)
                self.assert_alike(ink, expected.ink(area))
                brightest = max(shown.at(*point) for point in list(ink)[:200])
                for ours, colour in zip(brightest, settings.get("color", "1 1 1").split()):
                    self.assertAlmostEqual(ours, full * float(colour), delta=2)
                if "opaquebackground" in settings:
                    for ours, edge, padding in zip(box(shown.ink(area, channel=2)), card, (-20, -8, 19, 7)):
                        self.assertAlmostEqual(ours, edge + padding, delta=2)

    def test_a_truetype_font(self):
        self.check_table("DejaVu Sans", packed=False)

    def test_a_cff_font_from_a_package(self):
        self.check_table("Comic Neue", packed=True)

    def test_distance_fields(self):
        font = self.bring("Liberation Serif")
        size, text = (480, 840), {"font": "fonts/own", "text": "Rag", "scale": "4 4 1"}
        styles = [{"msdf": True}, {"outline": True, "outlinethickness": 2, "outlinecolor": "0 1 0", "color": "1 1 0"},
                  {"dropshadow": True, "dropshadowcolor": "0 1 0", "color": "1 1 0", "dropshadowoffset": "5 3", "dropshadowsize": 1}]
        shown = self.snapshot(size, [(240, 100 + 280 * i, {**text, **style}) for i, style in enumerate(styles)])
        sharp, outlined, shadowed = ((0, 280 * i, 480, 280 * i + 280) for i in range(3))
        characters, _ = font.lay_out(["Rag"], {})
        drawing = [word for i in range(3) for word in font.drawing(characters, 240, 100 + 280 * i, 4)]
        expected = self.drawn(size, *drawing)

        # Ink boxes are whole pixels at the text's own size, and so four here.
        for area in sharp, outlined, shadowed:
            self.assert_alike(shown.ink(area), expected.ink(area), 0.9, 3)
        ink = shown.ink(sharp)
        rim = [(x, y) for x, y in ink if not {(x - 1, y), (x + 1, y), (x, y - 1), (x, y + 1)} <= ink]
        self.assertTrue(0.5 < len(shown.ink(sharp, least=8, most=247)) / len(rim) < 1.5)

        dilated = self.drawn(size, *drawing, "-threshold", "50%", "-morphology", "Dilate", "Disk:8")
        self.assert_alike(shown.ink(outlined, channel=1), dilated.ink(outlined), 0.95, 3)

        glyphs = shown.ink(shadowed)
        self.assert_alike(shown.ink(shadowed, channel=1), glyphs | {(x + 20, y + 12) for x, y in glyphs}, 0.9)

    def test_no_letter_is_covered_by_the_style_of_another(self):
        style = {"msdf": True}, {"outline": True, "outlinethickness": 8}, {"dropshadow": True, "dropshadowoffset": "-8 0"}
        words = [(200 + 400 * column, 50 + 100 * row, {"text": word, **style[column]})
                 for row, word in enumerate(("Good morning", "السلام", "a😀b😀")) for column in range(3)]
        shown = self.snapshot((1200, 300), words)
        plain, outlined, shadowed = ({(x - 400 * i, y) for x, y in shown.ink((400 * i, 0, 400 * i + 400, 300))} for i in range(3))
        for styled in outlined, shadowed:
            self.assertLess(len(styled ^ plain), len(plain) / 50)

    def test_a_page_in_many_languages_looks_like_pangos(self):
        words = ["Morning", "Grüße", "Noël", "buổi", "утро", "κόσμε", "الخير", "می‌خواهم", "טוֹב", "क्षत्रि", "শুভ", "கொடு", "శుభో", "સુપ્ર",
                 "ਸ਼ੁਭ", "ಕ್ಷಮಿ", "ക്ഷമ", "ସୁପ୍ର", "ที่นี่", "ខ្មែរ", "မင်္ဂ", "ශ්‍රී", "አማርኛ", "か\u3099く", "世界", "한국", "Om कि", "1️⃣©️❤︎", "👨‍👩‍👧🇩🇪👍🏽", "e\u0301q\u0303"]
        # On black, black outlines and shadows show only where they cover letters.
        styles = {"plain": {}, "spaced": {"spacing": "12 0"}, "cut": {"limitrows": True, "maxrows": 1, "limituseellipsis": True},
                  "outlined": {"outline": True, "outlinethickness": 4}, "shadowed": {"dropshadow": True, "dropshadowoffset": "-8 0"},
                  "half transparent": {"alpha": 0.5}}
        cell, small = (500, 150), (120, 30)

        def words_of(*pictures):
            # Their ink alone, made small: single letters may lie a pixel aside.
            ink = output("convert", *pictures, "-alpha", "off", "-trim", "+repage", "-resize", "%dx%d!" % small, "-append",
                         "-depth", "8", "gray:-")
            return [ink[at:at + small[0] * small[1]] for at in range(0, len(ink), small[0] * small[1])]

        self.snapshot((cell[0] * len(styles), cell[1] * len(words)),
                      [(cell[0] * column + 30, cell[1] * row + 30, {"text": word + "\nmore" * (name == "cut"), "pointsize": 18,
                                                                       "horizontalalign": "left", "verticalalign": "top", **style})
                       for row, word in enumerate(words) for column, (name, style) in enumerate(styles.items())])
        shown = words_of(self.folder / "shown.png", "-crop", "%dx%d" % cell, "+repage")
        drawn = {}
        for word in words:
            for style, text in ("plain", word), ("spaced", f"<span letter_spacing='{12 * 1024}'>{word}</span>"), ("cut", word + "…"):
                drawn[word, style] = self.folder / f"{len(drawn)}.png"
                output("pango-view", "-q", "--pixels", "--font=Liberation Sans 75", "--foreground=white", "--background=black", "--antialias=gray",
                       "--hinting=none", "--markup", "--text=" + text, "--output", drawn[word, style])
        expected = dict(zip(drawn, words_of(*drawn.values())))
        for (word, style), ours in zip(itertools.product(words, styles), shown):
            theirs = expected.get((word, style), expected[word, "plain"])
            if style == "half transparent": theirs = [ink / 2 for ink in theirs]
            difference = sum(abs(a - b) for a, b in zip(ours, theirs)) / sum(map(max, ours, theirs))
            with self.subTest(word=word, style=style):
                self.assertLess(difference, 0.3)

    def test_letters_keep_all_their_ink_between_pixels(self):
        ink = [sum(self.snapshot((80, 40), [(40 + aside, 20 + aside, {"text": "LE", "pointsize": 5})]).rgb)
               for aside in (0, 0.25, 0.5, 0.75)]
        self.assertLess(max(ink) - min(ink), 0.02 * max(ink))

    def test_large_letters_with_a_shadow_have_soft_edges(self):
        letter = {"text": "/", "pointsize": 60, "dropshadow": True, "dropshadowopacity": 0}
        shown = self.snapshot((200, 300), [(100, 150, letter)])
        left, top, right, bottom = box(shown.ink())
        self.assertGreater(len(shown.ink(least=20, most=235)), bottom - top)

    def test_installed_fonts(self):
        keys = ["arial", "calibri", "cambria", "comicsans", "consolas", "sansserif", "segoe", "verdana"]
        texts = [{"text": "O", "font": "systemfont_" + key} for key in keys]
        texts += [{"text": letter * 6 + "|", "font": "systemfont_consolas"} for letter in "iW"]
        texts += [{"text": "O\n中\n한\n😀", "msdf": fields, "spacing": "0 22"} for fields in (False, True)]
        places = [(20 + 60 * i, 0) for i in range(8)] + [(20, 80), (20, 160), (300, 80), (400, 80)]
        shown = self.snapshot((500, 400), [(*place, {"horizontalalign": "left", "verticalalign": "top", **text})
                                           for place, text in zip(places, texts)])

        def assert_drawn(area, channel=0):
            """Neither nothing nor a filled box."""
            ink = shown.ink(area, channel)
            left, top, right, bottom = box(ink)
            self.assertTrue(bottom - top > 25 and 0.1 < len(ink) / ((right - left) * (bottom - top)) < 0.8, area)
            return frozenset((x - left, y - top) for x, y in ink)

        self.assertGreaterEqual(len({assert_drawn((15 + 60 * i, 0, 75 + 60 * i, 80)) for i in range(8)}), 6)
        self.assertEqual(box(shown.ink((0, 80, 290, 160)))[2], box(shown.ink((0, 160, 290, 240)))[2])
        for x in 295, 395:
            rows = [(x, 78 + 80 * row, x + 90, 158 + 80 * row) for row in range(4)]
            self.assertEqual(len({assert_drawn(row) for row in rows[:3]}), 3)
            yellow = shown.ink(rows[3], 0, 200) & shown.ink(rows[3], 1, 150) - shown.ink(rows[3], 2, 110)
            self.assertGreater(len(yellow), 1000)

    def test_boxes_without_fonts(self):
        (self.folder / "fonts.conf").write_text("<fontconfig/>")
        shown = self.snapshot((200, 100), [(20, 50, {"text": "a b", "horizontalalign": "left"})],
                              environment={"FONTCONFIG_FILE": str(self.folder / "fonts.conf")})
        for area in (0, 0, 60, 100), (60, 0, 200, 100):
            left, top, right, bottom = box(shown.ink(area))
            self.assertEqual(len(shown.ink(area)), (right - left + 1) * (bottom - top + 1))
            self.assertAlmostEqual(bottom - top, 45, delta=2)


if __name__ == "__main__":
    unittest.main()
