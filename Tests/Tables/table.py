"""Tables of small wallpapers, each beside what must be seen when it plays. A table is a file here, NAME_table.py:

    table = Table("sliders")
    table.row("a slider fades a picture", Scene([card(alpha={"user": "fade", "value": 0.5})]), like=Scene([card(alpha=0.5)]))
    table.row("a click turns it green", Scene([button()]), does=[{"pointer": (0.5, 0.5)}, {"button": True}],
              pixels={(80, 45): (0, 255, 0)}, telling=True)
    table.play()

    python3 Tests/Tables/sliders_table.py [WORD...]     # the rows with one of these words in their name; all without

ctest plays the telling rows. What a row does are commands of Stagehand.cpp."""
import itertools
import os
import sys
import time

sys.path.append(os.path.join(os.path.dirname(os.path.abspath(__file__)), "../Stagehand"))
from stagehand import PATIENCE, Stagehand, write

WIDTH, HEIGHT = 160, 90
SETTLED = 12  # frames: so many are drawn before a picture counts, in case something undoes what the first one showed

PLAIN = {"blending": "normal", "cullmode": "nocull", "depthtest": "disabled", "depthwrite": "disabled"}
# The files of "effects/neutral.json", which changes nothing.
NEUTRAL = {
    "effects/neutral.json": {"passes": [{"material": "materials/neutral.json"}]},
    "materials/neutral.json": {"passes": [{"shader": "neutral", **PLAIN}]},
    "shaders/neutral.vert": """
attribute vec3 a_Position; attribute vec2 a_TexCoord; uniform mat4 g_ModelViewProjectionMatrix; varying vec2 v_TexCoord;
void main() { gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix); v_TexCoord = a_TexCoord; }""",
    "shaders/neutral.frag": """
uniform sampler2D g_Texture0; // {"hidden":true}
varying vec2 v_TexCoord;
void main() { gl_FragColor = texSample2D(g_Texture0, v_TexCoord); }"""}


class Scene:
    """A wallpaper as files. Tuples are written as texts of numbers; `files` are more documents, texts or bytes."""

    def __init__(self, objects, general={}, camera={}, properties={}, files={}, canvas=(WIDTH, HEIGHT)):
        general = {"clearcolor": (0, 0, 0), "bloom": False, "camerafade": False,
                   "orthogonalprojection": canvas and dict(zip(("width", "height"), canvas)), **general}
        camera = {"center": (0, 0, 0), "eye": (0, 0, 1), "up": (0, 1, 0), **camera}
        numbered = [{"id": number, **each} for number, each in enumerate(objects, 1)]
        self.files = {"scene.json": {"camera": camera, "general": general, "objects": numbered},
                      "project.json": {"type": "scene", "file": "scene.json", "general": {"properties": properties}}, **files}


class Table:
    def __init__(self, name):
        self.name, self.rows, self.numbers = name, [], itertools.count()

    def row(self, name, scene, does=(), like=None, pixels={}, by=3, sounds=None, size=(WIDTH, HEIGHT), rests=False,
            telling=False, from_larger=1, likewise=False, changed=None, blurred=False, **how):
        """`like` is a scene that says so plainly, played the same way but left alone, unless it is treated `likewise`;
        `from_larger`, on a screen so many times larger, whose picture is then made smaller. `changed` makes the expected
        colours of those that it shows, and edges may be `blurred`. `sounds` says whether it is heard in the end, or how
        loud it is then, from 0 to 1. `rests` says that it must stop moving. `how` goes to Stagehand.play."""
        self.rows.append(dict(vars(), self=None))

    def play(self):
        words = [word for word in sys.argv[1:] if word != "--telling"]
        rows = [row for row in self.rows if (row["telling"] or "--telling" not in sys.argv) and
                (not words or any(word in row["name"] for word in words))]
        if not rows: sys.exit("No row has such a name.")
        self.hand, wrong = Stagehand(), 0
        for row in rows:
            complaint = self.judge(row)
            wrong += bool(complaint)
            if complaint: print(f"{row['name']}: {complaint}", flush=True)
        print(f"{len(rows) - wrong} of {len(rows)} rows of {self.name} hold")
        sys.exit(wrong > 0)

    def judge(self, row):
        """What is wrong with it, if anything."""
        try:
            larger = {**row, "size": tuple(side * row["from_larger"] for side in row["size"])}
            likewise = row["does"] if row["likewise"] else ()
            expected = row["like"] and self.settled(larger, row["like"], likewise, lambda picture: True).smaller(row["from_larger"])
            if row["changed"]: expected = expected.changed(row["changed"])

            def differs(picture):
                if expected and picture.difference(expected) > row["by"]:
                    if not row["blurred"] or picture.strays(expected, row["by"]): return f"unlike {expected.keep()}"
                for place, colour in row["pixels"].items():
                    if max(abs(a - b) for a, b in zip(picture[place], colour)) > row["by"]:
                        return f"expected {colour} at {place}, saw {picture[place]}"
            picture = self.settled(row, row["scene"], row["does"], lambda picture: not differs(picture))
            if differs(picture): return f"{differs(picture)} in {picture.keep()}"
            if row["rests"] and not self.comes_to_rest(): return "never comes to rest"
            if row["sounds"] is not None and not self.heard(row["sounds"]): return f"expected to hear {row['sounds']}"
        except AssertionError as reason:
            return str(reason)

    def settled(self, row, scene, does, wanted):
        """The first picture that is as wanted when it counts, or the one at which the wallpaper came to rest."""
        hand = self.hand
        folder = f"{hand.folder}/{next(self.numbers)}"
        for name, content in scene.files.items(): write(f"{folder}/{name}", content)
        hand.play(f"{folder}/project.json", row["size"], **row["how"])
        hand.until(lambda picture: True)
        for deed in does:
            hand.ask(**deed)
            self.frames(3)
        self.frames(SETTLED)
        rested, end = 0, time.monotonic() + PATIENCE
        while True:
            picture = hand.look()
            rested = rested + 1 if hand.state["rests"] else 0
            if wanted(picture) or rested > 5 or time.monotonic() > end: return picture

    def comes_to_rest(self):
        end = time.monotonic() + PATIENCE
        while not self.hand.state["rests"] and time.monotonic() < end: self.hand.look()
        return self.hand.state["rests"]

    def heard(self, wanted):
        """Whether it sounds as wanted before its time is over."""
        def fits(loud): return (loud > 0.001) == wanted if isinstance(wanted, bool) else abs(loud - wanted) < 0.01
        return any(fits(self.hand.hears()) for _ in range(15))

    def frames(self, count):
        """Lets so many be drawn, unless nothing moves."""
        start, rested = self.hand.state["frames"], 0
        while self.hand.state["frames"] < start + count and rested < 3:
            self.hand.look()
            rested = rested + 1 if self.hand.state["rests"] else 0
