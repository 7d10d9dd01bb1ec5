"""Texts of several blend modes, plain, with an effect and in fog: a stem of a letter must have the colour that sums say."""
from itertools import product

from table import HEIGHT, NEUTRAL, WIDTH, Scene, Table

WALL, INK, FOG, DENSITY = (0.2, 0.4, 0.6), (0.5, 0.3, 0.1), (0, 0, 1), 0.25
MODES = {"plain": (0, lambda b, t: t), "multiplied": (2, lambda b, t: b * t), "added": (9, lambda b, t: b + t),
         "glowing": (31, lambda b, t: b + t)}
IN_FOG = {"fogdistance": True, "fogdistancecolor": FOG, "fogdistancestart": 0, "fogdistanceend": 1000,
          "fogdistancestartdensity": DENSITY, "fogdistanceenddensity": 1}

table = Table("texts")
for (mode, (number, blend)), effect, fog in product(MODES.items(), (False, True), (False, True)):
    letter = {"text": "I", "pointsize": 40, "color": INK, "colorBlendMode": number, "origin": (WIDTH / 2 - 7, HEIGHT / 2, 0)}
    if effect: letter["effects"] = [{"file": "effects/neutral.json"}]
    # What is added to the wall is not to brighten the fog.
    ink = [part * (1 - fog * DENSITY) + fog * DENSITY * (0 if mode == "glowing" else haze) for part, haze in zip(INK, FOG)]
    colour = tuple(round(255 * min(blend(*parts), 1)) for parts in zip(WALL, ink))
    table.row(f"{mode} letter{' with an effect' * effect}{' in fog' * fog}",
              Scene([letter], general={"clearcolor": WALL, **(IN_FOG if fog else {})}, files=NEUTRAL),
              pixels={(WIDTH // 2, HEIGHT // 2): colour}, telling=effect or fog)

# On an even wall, half transparent black is an opaque grey.
for style, language in product(({}, {"blur": True, "blursize": 3}, {"outline": True, "outlinethickness": 6}),
                               {"English": "Will", "Arabic": "السلام"}.items()):
    def shown(alpha, ink, outline):
        return Scene([{"text": language[1], "pointsize": 14, "origin": (WIDTH / 2, HEIGHT / 2, 0), "color": ink,
                       "outlinecolor": outline, "alpha": alpha, **style}], general={"clearcolor": (1, 1, 1)})
    name = f"half transparent {next(iter(style), 'plain')} {language[0]}"
    if "outline" not in style:
        table.row(name, shown(0.5, (0, 0, 0), (0, 0, 0)), like=shown(1, (0.5, 0.5, 0.5), (0, 0, 0)), by=30,
                  telling=language[0] == "Arabic")
    elif language[0] == "English":  # between the last two letters, whose outlines meet there
        table.row(name, shown(0.5, (0, 0, 0), (0, 0, 1)), pixels={(115, 50): (128, 128, 255)}, rests=True,
                  telling=True)

for times in 2, 3, 6:
    words = {"text": "Illness 😀\nWill 12:34", "pointsize": 8 * times, "origin": (WIDTH * times / 2, HEIGHT * times / 2, 0)}
    scene = Scene([words], general={"clearcolor": WALL}, canvas=(WIDTH * times, HEIGHT * times))
    table.row(f"words on a screen {times} times smaller than the canvas", scene, like=scene, from_larger=times, by=45, fitted=True,
              telling=times == 3)

# Effects work on a picture as large as on the canvas. Beside a letter stands no piece of another.
words = {"text": "Will AVAV", "pointsize": 32, "origin": (WIDTH * 2, HEIGHT * 2, 0), "effects": [{"file": "effects/neutral.json"}]}
table.row("words with an effect on a small screen",
          Scene([words], general={"clearcolor": WALL}, canvas=(WIDTH * 4, HEIGHT * 4), files=NEUTRAL),
          pixels={(56, 54): tuple(round(255 * part) for part in WALL)}, fitted=True, telling=True)
table.play()
