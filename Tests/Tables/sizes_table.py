"""One page with a text, photos, a glow and more contrast looks alike on every canvas and every screen, but for its
sharpness. It is compared as a mosaic of 16 by 9 stones.

    python3 Tests/Tables/sizes_table.py            # canvases of 1280 to 7680 pixels, screens of 640 to 3840
    python3 Tests/Tables/sizes_table.py --telling  # a few small ones"""
import itertools
import math
import sys

from table import NEUTRAL, PLAIN, Scene
from stagehand import Stagehand, png, write

ACROSS, DOWN = 16, 9
MOST = 8  # that a colour may be off


def photo(x, y):
    """Hills behind a fence."""
    hill = 0.4 + 0.2 * math.sin(x / 40) > y / 270
    return (0.9, 0.9, 0.8) if x % 6 == 0 else (0.2, 0.4, 0.6) if hill else (0.3, 0.5, 0.2)


FILES = {
    "materials/photo.png": png([[photo(x, y) for x in range(480)] for y in range(270)]),
    "materials/photo.json": {"passes": [{"shader": "genericimage2", "textures": ["photo"], **PLAIN}]},
    "models/photo.json": {"material": "materials/photo.json", "width": 480, "height": 270},
    **NEUTRAL}


def page(width):
    unit = width / 640
    neutral = [{"file": "effects/neutral.json"}]

    def at(x, y): return x * unit, y * unit, 0

    def shown(x, share, **how): return {"image": "models/photo.json", "origin": at(x, 90), "scale": (share * unit,) * 2 + (1,), **how}
    lamp = {"image": "models/util/solidlayer.json", "origin": at(500, 250), "size": (60 * unit, 60 * unit)}
    text = {"text": "Sharp and steady", "origin": at(200, 270), "pointsize": 8 * unit, "font": "systemfont_arial"}
    return Scene([shown(130, 0.4), shown(420, 0.4, effects=neutral), lamp, text,
                  {**text, "origin": at(200, 220), "effects": neutral}],
                 {"clearcolor": (0.1, 0.1, 0.2), "bloom": True, "bloomstrength": 2, "bloomthreshold": 0.95},
                 files=FILES, canvas=(width, width * 9 // 16))


def mosaic(picture):
    """The mean colours of its stones."""
    stones, row, high = [], 4 * picture.width, picture.height // DOWN
    for top in range(0, DOWN * high, high):
        sums = [0] * (3 * ACROSS)
        for y in range(top, top + high):
            for stone in range(ACROSS):
                start = y * row + 4 * (stone * picture.width // ACROSS)
                end = y * row + 4 * ((stone + 1) * picture.width // ACROSS)
                for part in range(3): sums[3 * stone + part] += sum(picture.data[start + part:end:4])
        stones += [each / (high * picture.width / ACROSS) for each in sums]
    return stones


def main():
    few = "--telling" in sys.argv
    canvases, screens = ((1280, 2560), (640, 1280)) if few else ((1280, 1920, 3840, 7680), (640, 1280, 1920, 3840))
    hand, expected, wrong = Stagehand(), None, 0
    for width in canvases:
        for name, content in page(width).files.items(): write(f"{hand.folder}/{width}/{name}", content)
    for width, screen in itertools.product(canvases, screens):
        hand.play(f"{hand.folder}/{width}/project.json", (screen, screen * 9 // 16), fitted=True)
        hand.ask(colours=(50, 60, 50, 50))
        rested = 0
        while rested < 5:
            picture = hand.look()
            rested = rested + 1 if picture.data and hand.state["rests"] else 0
        stones = mosaic(picture)
        expected = expected or stones
        far = max(abs(a - b) for a, b in zip(stones, expected))
        if far > MOST or not few:
            print(f"a canvas of {width} on a screen of {screen}: a stone is off by {far:.0f}" +
                  (f" in {picture.keep()}" if far > MOST else ""), flush=True)
        wrong += far > MOST
    sys.exit(wrong > 0)


main()
