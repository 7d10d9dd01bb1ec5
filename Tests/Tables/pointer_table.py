"""Whatever follows the pointer does so where it is seen, however the picture lies in the window."""
import itertools
import math

from table import *

table = Table("pointer")

FILL, FIT, STRETCH, OWN, BACKDROP = 3, 2, 1, 0, 4
TILT = 0.3  # of the camera's upward direction, to the right


def effect(name, vertex, fragment, outside=""):
    """The files of an effect. `vertex` and `fragment` are what it adds to a shader that copies its layer."""
    copy = "attribute vec3 a_Position; attribute vec2 a_TexCoord; uniform mat4 g_ModelViewProjectionMatrix;\n"
    return {f"effects/{name}.json": {"passes": [{"material": f"materials/effects/{name}.json"}]},
            f"materials/effects/{name}.json": {"passes": [{"shader": f"effects/{name}", "blending": "normal"}]},
            f"shaders/effects/{name}.vert": f"{copy}varying vec2 v_TexCoord;\n{outside}\nvoid main() {{\n"
            f"gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix); v_TexCoord = a_TexCoord; {vertex} }}\n",
            f"shaders/effects/{name}.frag": f"uniform sampler2D g_Texture0;\nvarying vec2 v_TexCoord;\n{outside}\n"
            f"void main() {{ gl_FragColor = texSample2D(g_Texture0, v_TexCoord); {fragment} }}\n"}


# Discs of 11 units at the pointer. One effect asks where the pointer is in its layer, as ripples do. The other takes the
# picture for its layer, which is right where the camera shows just the canvas.
DISC = "if (length((v_TexCoord - %s) * vec2(160.0, 90.0)) < 11.0) gl_FragColor.%s = 1.0;"
DISCS = {**effect("asks", "vec2 point = g_PointerPosition * vec2(2.0, -2.0) + vec2(-1.0, 1.0);"
                  "v_Pointer = mul(vec4(point, 0.0, 1.0), g_EffectTextureProjectionMatrixInverse).xyw;",
                  "vec2 at = v_Pointer.xy / v_Pointer.z * vec2(0.5, -0.5) + 0.5;" + DISC % ("at", "r"),
                  "uniform vec2 g_PointerPosition; uniform mat4 g_EffectTextureProjectionMatrixInverse;"
                  "varying vec3 v_Pointer;"),
         **effect("takes", "", DISC % ("g_PointerPosition", "b"), "uniform vec2 g_PointerPosition;")}


def card(size, place, colour, **more):
    return {"image": "models/util/solidlayer.json", "size": size, "origin": (*place, 0), "color": colour, **more}


def seen(place, size, scaling=FILL, part=(0.5, 0.5), mirror=False, zoom=1, tilt=0):
    """The pixel that shows a place on the canvas."""
    x, y = (zoom * (at - side / 2) for at, side in zip(place, (WIDTH, HEIGHT)))
    length = math.hypot(1, tilt)
    x, y = (x - tilt * y) / length, (tilt * x + y) / length
    shares = 0.5 + x / WIDTH, 0.5 - y / HEIGHT
    ratios = size[0] / WIDTH, size[1] / HEIGHT
    scales = {STRETCH: ratios, OWN: (1, 1), FILL: [max(ratios)] * 2}.get(scaling, [min(ratios)] * 2)
    picture = WIDTH * scales[0], HEIGHT * scales[1]
    if mirror: shares = 1 - shares[0], shares[1]
    return tuple(int(pan * (side - length) + share * length)
                 for pan, side, length, share in zip(part, size, picture, shares))


def follow(name, size, telling=False, perspective=False, whole=False, hdr=False, **how):
    """A block that turns green under the pointer, a white layer that a script keeps there, and both discs behind."""
    place, zoom, tilt = (92, 40), how.get("zoom", 1), how.get("tilt", 0)
    effects = ["asks"] if zoom != 1 or tilt else ["asks", "takes"]
    scene = Scene([
        card((WIDTH, HEIGHT), (WIDTH / 2, HEIGHT / 2), (0, 0.2, 0), effects=[{"file": f"effects/{each}.json"} for each in effects]),
        card((10, 10), place, (1, 1, 0), perspective=perspective, angles=(0, 0.5 * perspective, 0), visible={"value": True, "script":
             "export function cursorEnter() { thisLayer.color = new Vec3(0, 1, 0); }\nexport function update(shown) { return shown; }"}),
        card((4, 4), (0, 0), (1, 1, 1), origin={"value": (0, 0, 0), "script": "export function update() { return input.cursorWorldPosition; }"}),
    ], general={"zoom": zoom, "hdr": hdr, "bloom": hdr, "bloomhdrstrength": 0}, camera={"paths": ["path.json"]} if tilt else {}, files={**DISCS, "path.json": {"paths": [
        {"duration": 1000, "transforms": [{"eye": (0, 0, 1), "center": (0, 0, 0), "up": (tilt, 1, 0)}]}]}})

    def at(x, y): return seen((place[0] + x, place[1] + y), size, **how)
    pointer = at(0, 0)
    pixels = {pointer: (255, 255, 255), at(0, 3.5): (0, 255, 0)}
    pixels |= {at(x, y): (255, 51, 255 * (len(effects) - 1)) for x, y in ((8, 0), (-8, 0), (0, 8), (0, -8))}
    pixels |= {at(x, y): (0, 51, 0) for x, y in ((14, 0), (-14, 0), (0, 14), (0, -14))}
    pixels = {at: colour for at, colour in pixels.items() if 0 <= at[0] < size[0] and 0 <= at[1] < size[1]}
    does = [{"mirror": how.get("mirror", False)}, {"part": how.get("part", (0.5, 0.5))},
            {"pointer": [(at + 0.5) / side for at, side in zip(pointer, size)]}]
    table.row(name, scene, does, pixels=pixels, size=size, telling=telling, scaling=how.get("scaling", FILL), whole=whole, post=5 if hdr else 2)


WINDOWS = {"a window of its shape": (160, 90), "a wide window": (320, 90), "a high window": (160, 180)}
WAYS = [{"fitted": {"scaling": FIT}, "stretched": {"scaling": STRETCH}, "in its own size": {"scaling": OWN},
         "over a backdrop": {"scaling": BACKDROP}},
        {"moved": {"part": (0.6, 0.7)}}, {"mirrored": {"mirror": True}},
        {"enlarged": {"zoom": 1.25}, "from afar": {"zoom": 0.8}}, {"tilted": {"tilt": TILT}},
        {"with perspective": {"perspective": True}}, {"drawn whole": {"whole": True}, "in high dynamic range": {"hdr": True}}]
TELLING = {("moved", "mirrored"), ("fitted",), ("enlarged", "tilted"), ("from afar", "drawn whole")}

for window, size in WINDOWS.items():
    follow(window, size, telling=size == (320, 90))
    for count in (1, 2):
        for ways in itertools.combinations(WAYS, count):
            for names in itertools.product(*ways):
                if names == ("tilted", "with perspective"): continue  # that camera stands upright
                how = {key: value for way, name in zip(ways, names) for key, value in way[name].items()}
                follow(f"{window}, {' and '.join(names)}", size, telling=size == (320, 90) and names in TELLING, **how)

# A layer's own shader asks the matrix that it is drawn with.
OWN_SHADER = {"models/own.json": {"material": "materials/own.json"},
              "materials/own.json": {"passes": [{"shader": "own", "blending": "normal"}]},
              "shaders/own.vert": """attribute vec3 a_Position; uniform vec2 g_PointerPosition; varying vec2 v_Off;
                  uniform mat4 g_ModelViewProjectionMatrix; uniform mat4 g_ModelViewProjectionMatrixInverse;
                  void main() {
                    vec4 point = vec4(g_PointerPosition * vec2(2.0, -2.0) + vec2(-1.0, 1.0), 0.0, 1.0);
                    v_Off = a_Position.xy - mul(point, g_ModelViewProjectionMatrixInverse).xy;
                    gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix); }""",
              "shaders/own.frag": "varying vec2 v_Off; void main() { gl_FragColor = length(v_Off) < 5.0 ? CAST4(1.0) : vec4(0.2, 0.4, 0.6, 1.0); }"}
for window, size in WINDOWS.items():
    for name, how in {"": {}, ", mirrored": {"mirror": True}, ", drawn whole": {"whole": True}, ", in high dynamic range": {"post": 5}}.items():
        deeds = {"mirror": how.pop("mirror", False), "pointer": (0.6, 0.7)}
        place = int(0.6 * size[0]), int(0.7 * size[1])
        table.row(f"a layer's own shader, {window}{name}", Scene(
            [{"image": "models/own.json", "size": (WIDTH, HEIGHT), "origin": (WIDTH / 2, HEIGHT / 2, 0)}], files=OWN_SHADER,
            general={"hdr": "post" in how, "bloom": "post" in how, "bloomhdrstrength": 0}), [deeds],
            pixels={place: (255, 255, 255), **{(place[0] + x, place[1] + y): (51, 102, 153) for x, y in ((14, 0), (-14, 0), (0, 14), (0, -14))}},
            size=size, scaling=FILL, **how)

# A text that keeps to a corner lies there in the part of the picture that shows.
for window, size in WINDOWS.items():
    for name, scaling in {"filled": FILL, "fitted": FIT, "in its own size": OWN, "over a backdrop": BACKDROP}.items():
        for zoom in (1, 0.5):
            def corner(**text): return Scene([card((WIDTH, HEIGHT), (WIDTH / 2, HEIGHT / 2), (0.2, 0.4, 0.2)),
                                              {"text": "O", "pointsize": 8, **text}], general={"zoom": zoom})
            ratio = {FILL: max, OWN: lambda *_: 1}.get(scaling, min)(size[0] / WIDTH, size[1] / HEIGHT) * zoom
            right, top = (canvas / 2 + min(side / ratio, canvas / zoom) / 2 - canvas for side, canvas in zip(size, (WIDTH, HEIGHT)))
            table.row(f"a text in the corner, {window}, {name}, zoom {zoom}", corner(origin=(145, 75, 0), anchor="topright"),
                      like=corner(origin=(145 + right, 75 + top, 0)), size=size, scaling=scaling,
                      telling=(size[0], scaling, zoom) in ((320, FIT, 1), (320, FILL, 0.5)))

# What only the last frame of a movement shows does not stay.
MOVES = effect("moves", "", "if (g_PointerPosition != g_PointerPositionLast || g_PointerState.z > 0.5) gl_FragColor = vec4(1.0, 1.0, 1.0, 1.0);",
               "uniform vec2 g_PointerPosition; uniform vec2 g_PointerPositionLast; uniform vec4 g_PointerState;")
RESTING = Scene([card((WIDTH, HEIGHT), (WIDTH / 2, HEIGHT / 2), (0.2, 0.4, 0.6), effects=[{"file": "effects/moves.json"}])], files=MOVES)
for name, deed in {"the pointer stopped": {"pointer": (0.3, 0.6)}, "a button was pressed": {"button": True}}.items():
    table.row(f"at rest after {name}", RESTING, [{"pointer": (0.5, 0.5)}, deed], pixels={(80, 45): (51, 102, 153)}, telling=True)

table.play()
