#!/usr/bin/env python3
"""make_evening_marsh.py [ZORVANE]: makes every file of Examples/evening-marsh; given the program, its preview too.

Needs ImageMagick and ffmpeg. Places are in the scene's units, 1920 by 1080 with y upwards, unless they are in a picture.
"""
import ast
import json
import os
import random
import shutil
import subprocess
import sys
import tempfile
import types
from array import array
from math import cos, exp, hypot, sin, tau

HERE = os.path.dirname(os.path.abspath(__file__))
EXAMPLES = os.path.normpath(f"{HERE}/../../Examples")
FOLDER = f"{EXAMPLES}/evening-marsh"
WIDE, HORIZON = 2040, 400  # wider than the scene, to leave the parallax room
LAMP = (1205, 560)


def tools_of(maker, **changed):
    """The functions and constants of another example's maker, without the steps that would make that example anew."""
    module = types.ModuleType(maker)
    module.__file__ = f"{HERE}/{maker}.py"
    with open(module.__file__) as file:
        tree = ast.parse(file.read())
    tree.body = [statement for statement in tree.body if not isinstance(statement, (ast.Expr, ast.For, ast.If))]
    exec(compile(tree, module.__file__, "exec"), vars(module))
    vars(module).update(changed)
    return module


puppets = tools_of("make_heron", FOLDER=FOLDER)
brush = tools_of("paint_campfire")
camera = tools_of("film_jellies", WIDTH=640, HEIGHT=272)
music = tools_of("compose_wind_chimes", FOLDER=f"{FOLDER}/sounds")
mix, step, noise = brush.mix, brush.step, brush.noise


def picture(name): return f"{FOLDER}/materials/{name}"
def convert(*arguments): subprocess.run(["convert", *arguments], check=True)


# Pictures.

DUSK = [(0.025, 0.055, 0.15), (0.05, 0.12, 0.26), (0.12, 0.22, 0.38), (0.33, 0.33, 0.48), (0.72, 0.45, 0.48), (1, 0.62, 0.42),
        (1, 0.76, 0.48)]
SHADES = list(puppets.curve(DUSK))


def sky(x, y):
    sun = exp(-((x - 0.36) / 0.4) ** 2)
    place = min(y ** 1.15 * (0.68 + 0.34 * sun), 0.999) * (len(SHADES) - 1)
    colour = mix(SHADES[int(place)], SHADES[int(place) + 1], place % 1)
    colour = mix(colour, (1, 0.9, 0.64), 0.8 * exp(-((x - 0.36) / 0.13) ** 2 - ((y - 0.95) / 0.15) ** 2))
    if y > 0.36:
        far = 7 / (1.45 - y) + 2.2 * x
        cloud, below = (noise(5 * x + 20, 1.7 * far + shift, 4) for shift in (0, 0.22))
        lit = mix((0.5, 0.33, 0.46), (1, 0.64, 0.48), sun * step(0.3, 0.75, y))
        shade = mix(mix(colour, (0.24, 0.2, 0.37), 0.55), lit, step(-0.07, 0.07, cloud - below))
        colour = mix(colour, shade, 0.8 * step(0.5, 0.72, cloud) * step(0.36, 0.62, y))
    return (*mix(colour, (0.7, 0.76, 0.9), 0.22 * exp(-hypot(3 * (x - 0.815), y - 0.25) / 0.085)), 1)


def paint_sky():
    chance, drawn = random.Random(2), []
    for _ in range(420):
        x, y, size = chance.uniform(0, WIDE), chance.uniform(0, 380), 0.25 + chance.random() ** 8
        drawn += brush.shape((0.9, 0.93, 1, chance.uniform(0.2, 0.9) * (1 - y / 380)), brush.blob(x, y, size, size))
    def rim(turn, width): return (1663 + 40 * (width * sin(turn) * 0.8 + cos(turn) * 0.6),
                                  170 + 40 * (cos(turn) * 0.8 - width * sin(turn) * 0.6))
    turns = [tau * i / 60 for i in range(31)]
    drawn += brush.shape((0.7, 0.76, 0.9, 0.07), brush.blob(1663, 170, 40, 40))
    drawn += brush.shape((1, 0.96, 0.85), [rim(t, -1) for t in turns] + [rim(t, -0.55) for t in reversed(turns)])
    brush.paint(680, 227, sky, "-depth", "16", "-resize", f"{WIDE}x680!", "-seed", "1", "-attenuate", "0.06", "+noise",
                "Gaussian", *drawn, "-quality", "93", picture("sky.jpg"))


def paint_shore():
    chance, drawn, foot = random.Random(5), [], 260
    def valley(x): return 1 - 0.8 * exp(-((x - 740) / 330) ** 2)
    for colour, height, seed in ((0.52, 0.36, 0.47), 270, 3), ((0.33, 0.26, 0.41), 175, 17), ((0.2, 0.19, 0.33), 95, 30):
        ridge = [(x, foot - 8 - height * valley(x) * noise(x / 330, seed, 5)) for x in range(0, WIDE + 1, 4)]
        drawn += brush.shape(colour, ridge + [(WIDE, foot), (0, foot)])
    for colour, left, right, count, height in (((0.13, 0.14, 0.26), 620, -60, 90, 85), ((0.13, 0.14, 0.26), 980, 2100, 130, 75),
                                               ((0.06, 0.085, 0.17), 430, -60, 40, 175), ((0.06, 0.085, 0.17), 1620, 2100, 34, 190)):
        for _ in range(count):
            inland = chance.random()
            drawn += brush.shape(colour, brush.pine(left + (right - left) * inland, foot,
                                                    height * (0.2 + 0.8 * inland ** 0.7) * chance.uniform(0.6, 1.1)))
        drawn += brush.shape(colour, [(left - (right - left) * 0.08, foot), (left, foot - 5), (right, foot - 22), (right, foot)])
    convert("-size", f"{WIDE}x{foot}", "xc:none", *drawn, "-background", "#4a3c60", "-alpha", "background", "-strip",
            "png32:" + picture("shore.png"))


def paint_water():
    """The mirror image is painted once, so that a frame only has to ripple it."""
    convert(picture("sky.jpg"), picture("shore.png"), "-gravity", "south", "-composite", "-flip", "-resize", "1360x430!",
            "+gravity", "-crop", "1360x280+0+0", "+repage", "-blur", "0x0.7",
            "(", "-size", "1360x280", "gradient:#dcd8e6-#7890b0", ")", "-compose", "multiply", "-composite",
            "-strip", "-quality", "93", picture("water.jpg"))


def paint_jetty():
    """Its origin is where the lamp's post meets the water."""
    chance, jetty = random.Random(3), puppets.Picture("jetty", -230, -10, 640, 520)
    def box(left, bottom, right, top): return [(left, bottom), (right, bottom), (right, top), (left, top)]
    for x in range(-130, 640, 170):
        jetty.fill((44, 36, 44), box(x + 40, 22, x + 53, 118))
    jetty.fill((40, 30, 34), [(-160, 62), (640, 62), (640, 98), (-130, 98)])
    for x in range(-170, 640, 30):
        wood, end = mix((128, 100, 84), (176, 140, 108), chance.random()), chance.uniform(-2, 2)
        jetty.fill(wood, [(x, 72 + end), (x + 27, 72 + end), (x + 61, 102), (x + 35, 102)])
        jetty.fill(mix(wood, (20, 16, 26), 0.55), box(x, 64 + end, x + 27, 72 + end))
    jetty.fill((56, 44, 46), box(-160, 48, 640, 62))
    for x in range(-140, 640, 170):
        top = chance.uniform(104, 120)
        jetty.fill((70, 54, 54), box(x, 0, x + 18, top))
        jetty.fill((112, 88, 74), box(x, 0, x + 5, top))
        jetty.fill((170, 136, 106), puppets.oval(x + 9, top, 9, 3))
    pole = [(-62, 88, 7.5), (-52, 250, 6.5), (-60, 400, 5.5), (-96, 478, 4.5), (-155, 499, 3.5), (-200, 488, 2)]
    jetty.fill((36, 30, 36), puppets.stroke(*pole))
    jetty.fill((92, 76, 72), puppets.stroke(*pole, band=(0.2, 1)))
    jetty.save("#463636")


def paint_sprites():
    brush.paint(64, 64, lambda x, y: (1, 1, 1, step(1, 0, brush.away(x, y)) / (1 + 30 * brush.away(x, y) ** 2)),
                "png32:" + picture("firefly.png"))
    brush.paint(256, 28, lambda x, y: (1, 1, 1, step(1, 0, brush.away(x, y)) * step(0.1, 0.8, noise(5 * x, 3 * y))),
                "png32:" + picture("mist.png"))


def rig_puppets():
    puppets.rig_heron()
    puppets.rig_reeds()
    puppets.rig_lantern()


# The clip and the sound.

def film_starlings(frames=288):
    """A sheet of birds that folds and unfolds, white on black. It repeats after twelve seconds."""
    chance = random.Random(9)
    birds = [(chance.gauss(0, 0.42), chance.gauss(0, 0.4), chance.gauss(0, 0.1), chance.uniform(0, tau)) for _ in range(1100)]
    film = bytearray()
    for frame in range(frames):
        time, plane = tau * frame / frames, array("f", bytes(4 * camera.WIDTH * camera.HEIGHT))
        for along, across, stray, own in birds:
            along, twist = max(min(along, 1.15), -1.15) + 0.03 * sin(2 * time + own), 2.3 * along + time
            x = 320 + 45 * sin(time) + 170 * along + 42 * sin(2.6 * along - time) + 34 * across * sin(twist)
            y = 136 + 34 * sin(2.9 * along + time + 1) + 12 * sin(5 * along - 2 * time) + 46 * across * cos(twist) + 30 * stray
            camera.shine([plane], x, y, [1], 2.2)
        film += array("B", [int(255 * value) if value else 0 for value in plane]).tobytes()
    subprocess.run(["ffmpeg", "-v", "error", "-y", "-f", "rawvideo", "-pix_fmt", "gray", "-s", f"{camera.WIDTH}x{camera.HEIGHT}",
                    "-r", "24", "-i", "-", "-pix_fmt", "yuv420p", "-c:v", "libx264", "-threads", "1", "-crf", "33",
                    "-colorspace", "bt709", "-bitexact", "-movflags", "faststart", picture("starlings.mp4")], input=film, check=True)


def compose_evening():
    def side(seed, pan):
        heard = [0.5 * sample for sample in music.wind(seed)]
        for i, sample in enumerate(music.chime([(0, 440), (0.9, 329.6), (2.1, 392)], pan), 5 * music.RATE):
            heard[i] += 0.3 * sample
        return heard
    music.write("evening.ogg", side(1, -1), side(2, 1))


# Shaders and documents.

SHADERS = {"effects/ripples": """// Ripples, finer towards the horizon, that shift the mirror image and catch a little of the sky.
uniform sampler2D g_Texture0; // {"hidden":true}
uniform float g_Time;
uniform float g_Breeze; // {"material":"breeze","default":1,"range":[0,2]}

varying vec2 v_TexCoord;

void main() {
	float far = 1.0 / (v_TexCoord.y + 0.3);
	float across = (v_TexCoord.x - 0.5) * far;
	float swell = sin(far * 31.0 + across * 7.0 + g_Time * 0.7);
	float wave = sin(far * 105.0 - across * 15.0 + swell * 2.6 + g_Time * 1.2);
	vec2 shift = vec2(wave * 0.004, swell * 0.014 + wave * 0.018) * (v_TexCoord.y + 0.05) * g_Breeze;
	gl_FragColor = vec4(texSample2D(g_Texture0, v_TexCoord + shift).rgb * (1.0 + 0.025 * wave * g_Breeze), 1.0);
}
""", "starlings": """// A clip has no opacity, so its brightness stands for it.
uniform sampler2D g_Texture0; // {"hidden":true}

varying vec2 v_TexCoord;

void main() {
	gl_FragColor = vec4(0.06, 0.06, 0.14, saturate(texSample2D(g_Texture0, v_TexCoord).g * 1.3 - 0.08));
}
""", "glitter": """// The lamp's path of light on the water.
uniform float g_Time;
uniform vec4 g_Color4; // {"hidden":true,"default":"1 1 1 1"}

varying vec2 v_TexCoord;

void main() {
	vec2 place = v_TexCoord * 2.0 - 1.0;
	float far = 1.0 / (v_TexCoord.y + 1.2);
	float wave = sin(far * 270.0 + sin(far * 97.0 + place.x * 4.0 + g_Time * 0.7) * 2.6 + g_Time * 1.2);
	float aside = place.x * (2.9 - wave) + 0.4 * sin(far * 150.0 - g_Time * 0.9);
	float fade = 1.0 - place.y * place.y;
	float light = exp(-aside * aside) * fade * fade * (1.0 - place.x * place.x) * (0.55 + 0.45 * wave);
	gl_FragColor = vec4(g_Color4.rgb + 0.2 * light, light * g_Color4.a);
}
"""}

SETTINGS = {"lantern": {"text": "Lantern", "type": "color", "value": "1 0.62 0.25"},
            "breeze": {"text": "Ripples", "type": "slider", "min": 0, "max": 2, "step": 0.05, "value": 1},
            "clock": {"text": "Clock", "type": "bool", "value": True},
            "fireflies": {"text": "Fireflies", "type": "bool", "value": True},
            "volume": {"text": "Volume", "type": "slider", "min": 0, "max": 1, "step": 0.01, "value": 0}}

TIME = """export function update() {
  const now = new Date();
  return `${now.getHours()}:${String(now.getMinutes()).padStart(2, '0')}`;
}
"""
DATE = """const days = 'Sunday Monday Tuesday Wednesday Thursday Friday Saturday'.split(' ');
const months = 'January February March April May June July August September October November December'.split(' ');

export function update() {
  const now = new Date();
  return `${days[now.getDay()]}, ${now.getDate()} ${months[now.getMonth()]}`.toUpperCase();
}
"""
SWING = "export function update() {\n  return new Vec3(0, 0, 2.2 * Math.sin(engine.runtime * 1.3));\n}\n"


def setting(name): return {"user": name, "value": SETTINGS[name]["value"]}


def write(name, content):
    with open(f"{FOLDER}/{name}", "w") as file:
        file.write(content if isinstance(content, str) else json.dumps(content, indent="\t") + "\n")


def material(name, shader="genericimage2", blending="translucent", **more):
    write(f"materials/{name}.json", {"passes": [{"shader": shader, "blending": blending, "textures": [name], **more}]})


def write_looks():
    for name, source in SHADERS.items():
        write(f"shaders/{name}.frag", source)
        shutil.copy(f"{EXAMPLES}/heron/shaders/marsh.vert", f"{FOLDER}/shaders/{name}.vert")
    for name in "shaders/lantern.vert", "shaders/lantern.frag", "materials/lantern.json":
        shutil.copy(f"{EXAMPLES}/heron/{name}", f"{FOLDER}/{name}")
    write("effects/ripples.json", {"version": 1, "name": "Ripples", "passes": [{"material": "materials/effects/ripples.json"}]})
    material("effects/ripples", "effects/ripples", "normal", textures=[])
    for name in "sky", "water":
        material(name, blending="normal")
    for name in "shore", "reeds", "eye", "plume":
        material(name)
    for name in "heron", "jetty":
        material(name, combos={"LIGHTING": 1}, constantshadervalues={"roughness": 1})
    material("jetty-mirrored", textures=["jetty"])
    material("starlings", "starlings")
    material("glitter", "glitter", "additive", textures=[])
    material("firefly", "genericparticle", "additive")
    material("mist", "genericparticle")
    for name, size in {"sky": (WIDE, 680), "shore": (WIDE, 260), "water": (WIDE, HORIZON + 2), "starlings": (640, 272),
                       "glitter": (260, 300), "jetty": (870, 530), "jetty-mirrored": (870, 530), "heron": (540, 780),
                       "reeds": (600, 640)}.items():
        puppet = {"puppet": f"models/{name}.mdl"} if name in ("heron", "reeds") else {}
        write(f"models/{name}.json", {"material": f"materials/{name}.json", **puppet, "width": size[0], "height": size[1]})


def write_particles():
    def between(name, low, high): return {"name": name + "random", "min": low, "max": high}
    write("particles/fireflies.json", {
        "material": "materials/firefly.json", "maxcount": 70, "starttime": 8,
        "emitter": [{"name": "boxrandom", "rate": 6, "distancemax": "940 170 0"}],
        "initializer": [between("lifetime", 7, 11), between("size", 18, 42), between("color", "205 255 90", "255 230 120")],
        "operator": [{"name": "movement", "drag": 0.9, "gravity": "0 4 0"},
                     {"name": "turbulence", "speedmin": 40, "speedmax": 90, "scale": 0.006, "timescale": 25, "phasemax": 900},
                     {"name": "oscillatealpha", "frequencymin": 1.2, "frequencymax": 3, "scalemin": 0.2, "scalemax": 2},
                     {"name": "alphafade", "fadeintime": 0.15, "fadeouttime": 0.8}]})
    write("particles/mist.json", {
        "material": "materials/mist.json", "maxcount": 10, "starttime": 20,
        "emitter": [{"name": "boxrandom", "rate": 0.45, "distancemax": "900 18 0"}],
        "initializer": [between("lifetime", 18, 22), between("size", 700, 1000), between("alpha", 0.3, 0.45),
                        between("velocity", "6 0 0", "16 0 0"), between("color", "200 170 190", "225 185 190")],
        "operator": [{"name": "movement"}, {"name": "alphafade", "fadeintime": 0.35, "fadeouttime": 0.6}]})


def layers():
    """The jetty stands still; what is behind it and what is before it move against each other."""
    def layer(name, x, y, depth=0, z=0, **more):
        return {"name": name, "origin": f"{x:g} {y:g} {z}", "parallaxDepth": f"{depth} 0", **more}
    def image(name, model, *place, **more): return layer(name, *place, image=f"models/{model}.json", **more)
    def reeds(name, x, y, depth, width, height, colour, rate, **more):
        return image(name, "reeds", x, y, depth, scale=f"{width} {height} 1", color=colour,
                     animationlayers=[{"animation": 1, "rate": rate}], **more)
    def heron(name, height, **more):
        return image(name, "heron", 900, 205, scale=f"-0.52 {height} 1", **more, animationlayers=[
            {"animation": 1}, {"animation": 2, "additive": True}, {"animation": 3}])
    def text(name, x, y, script, **more):
        return layer(name, x, y, horizontalalign="left", anchor="left", text={"value": "", "script": script},
                     visible=setting("clock"), **more)
    post, foot, far = LAMP[0] + 185, 170, "0.08 0.1 0.19"
    return [
        image("Sky", "sky", 960, HORIZON + 340, -0.5),
        image("Starlings", "starlings", 620, 672, -0.4),
        image("Shore", "shore", 960, HORIZON + 130, -0.35),
        image("Water", "water", 960, HORIZON / 2, -0.35, effects=[
            {"id": 100, "file": "effects/ripples.json", "passes": [{"constantshadervalues": {"breeze": setting("breeze")}}]}]),
        layer("Mist", 900, HORIZON + 8, -0.3, particle="particles/mist.json"),
        reeds("Far reeds, mirrored", 400, 290, -0.15, 0.42, -0.2, far, 0.8, alpha=0.4),
        reeds("Far reeds", 400, 290, -0.15, 0.42, 0.3, far, 0.8),
        image("Lamplight on the water", "glitter", LAMP[0] - 20, 110, color=setting("lantern"), alpha=0.75),
        image("Jetty, mirrored", "jetty-mirrored", post + 205, foot - 255 * 0.6, scale="1 -0.6 1", color="0.1 0.12 0.22", alpha=0.55),
        heron("Heron, mirrored", -0.3, color="0.25 0.25 0.35", alpha=0.4),
        heron("Heron", 0.52),
        image("Jetty", "jetty", post + 205, foot + 255),
        layer("Lantern", LAMP[0], foot + 492, model="models/lantern.mdl", scale="0.9 0.9 0.9",
              angles={"value": "0 0 0", "script": SWING}, animationlayers=[{"animation": 1}]),
        layer("Flame", *LAMP, z=130, light="lpoint", color=setting("lantern"), intensity=3.6, radius=800, exponent=1.6),
        layer("Glow", *LAMP, light="lpoint", color=setting("lantern"), intensity=1, radius=330, exponent=2,
              castvolumetrics=True, density=15, volumetricsexponent=4),
        layer("Fireflies", 960, 270, 0.2, particle="particles/fireflies.json", visible=setting("fireflies")),
        reeds("Reeds behind", 330, -20, 0.3, -0.75, 0.6, "0.045 0.065 0.13", 0.9),
        reeds("Reeds, left", 120, -30, 0.6, 1, 1.02, "0.015 0.03 0.07", 1),
        reeds("Reeds, right", 1800, -50, 0.6, -0.95, 0.85, "0.015 0.03 0.07", 1.13),
        text("Time", 150, 915, TIME, font="systemfont_cambria", pointsize=38, color="1 0.94 0.85"),
        text("Date", 158, 812, DATE, font="systemfont_segoe", pointsize=6, spacing="7 0", color="0.98 0.8 0.7"),
        {"name": "Evening", "sound": ["sounds/evening.ogg"], "playbackmode": "loop", "volume": setting("volume")}]


def write_documents():
    write("scene.json", {
        "version": 1, "camera": {"center": "0 0 -1", "eye": "0 0 0", "up": "0 1 0"},
        "general": {"orthogonalprojection": {"width": 1920, "height": 1080}, "clearcolor": "0.03 0.06 0.15", "bloom": False,
                    "ambientcolor": "0.36 0.38 0.54", "lightconfig": {"point": 2}, "cameraparallax": True,
                    "cameraparallaxamount": 0.1, "cameraparallaxdelay": 0.5, "cameraparallaxmouseinfluence": 0.6,
                    "gravitydirection": "-0.85 -0.5 0"},
        "objects": [{"id": number, **layer} for number, layer in enumerate(layers(), 1)]})
    write("project.json", {
        "title": "Evening marsh", "type": "scene", "file": "scene.json", "preview": "preview.jpg",
        "general": {"properties": {name: {"order": order, **rest} for order, (name, rest) in enumerate(SETTINGS.items())}}})


def take_preview(program):
    with tempfile.NamedTemporaryFile(suffix=".png") as shot:
        subprocess.run([program, "snapshot", FOLDER, shot.name, "--size", "960x540", "--after", "4"], check=True)
        convert(shot.name, "-strip", "-quality", "92", f"{FOLDER}/preview.jpg")


if __name__ == "__main__":
    for folder in "effects", "materials/effects", "models", "particles", "shaders/effects", "sounds":
        os.makedirs(f"{FOLDER}/{folder}", exist_ok=True)
    for make in (paint_sky, paint_shore, paint_water, paint_jetty, paint_sprites, rig_puppets, film_starlings, compose_evening,
                 write_looks, write_particles, write_documents):
        make()
    if len(sys.argv) > 1:
        take_preview(sys.argv[1])
