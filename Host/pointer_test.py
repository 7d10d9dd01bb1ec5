"""Points at wallpapers in the real window, and looks at the screen. Usage: pointer_test.py <program> <folder of examples>"""
import contextlib
import json
import os
import signal
import subprocess
import sys
import tempfile
import time

sys.path.append(os.path.join(os.path.dirname(os.path.abspath(__file__)), "../Tests/Stagehand"))
from stagehand import PATIENCE

program, examples = map(os.path.abspath, sys.argv[1:])
SCREEN = (640, 480)
WHITE, RED, GREEN, BLACK = (255, 255, 255), (255, 0, 0), (0, 255, 0), (0, 0, 0)


def run(*words):
    return subprocess.run(list(map(str, words)), check=True, stdout=subprocess.PIPE, timeout=PATIENCE).stdout


class Window:
    """Shows a canvas that fills it, cut off where their shapes differ. Places are the canvas's, with y upwards."""

    def __init__(self, wallpaper, canvas, size):
        run("xdotool", "mousemove", 0, 0)
        self.canvas, self.scale = canvas, max(side / whole for side, whole in zip(size, canvas))
        self.process = subprocess.Popen([program, wallpaper, "--size", "%dx%d" % size])

    def close(self):
        self.process.send_signal(signal.SIGINT)
        assert self.process.wait(PATIENCE) == 0

    def on_screen(self, x, y):
        return (int(SCREEN[0] / 2 + (x - self.canvas[0] / 2) * self.scale),
                int(SCREEN[1] / 2 - (y - self.canvas[1] / 2) * self.scale))

    def point(self, place, *then):
        run("xdotool", "mousemove", *self.on_screen(*place), *then)

    def expect(self, what, holds):
        """Waits until holds(colour_at) is true of the screen."""
        end = time.monotonic() + PATIENCE
        while True:
            pixels = run("import", "-silent", "-window", "root", "-depth", "8", "rgb:-")

            def colour_at(*place):
                x, y = self.on_screen(*place)
                return tuple(pixels[3 * (y * SCREEN[0] + x):][:3])

            if holds(colour_at):
                return
            assert self.process.poll() is None and time.monotonic() < end, what
            time.sleep(0.1)


# Each event that the button hears lights a lamp of its own, and puts out that of its opposite.
LAMPS = ["Enter", "Leave", "Down0", "Up0", "Click0", "Down1", "Up1", "Click1"]
BUTTON = """
const light = (name, on = true) => { thisScene.getLayer(name).color = new Vec3(on ? 1 : 0); };
export function cursorEnter() { light('Enter'); light('Leave', false); }
export function cursorLeave() { light('Leave'); light('Enter', false); }
export function cursorDown(event) { light('Down' + event.button); }
export function cursorUp(event) { light('Up' + event.button); }
export function cursorClick(event) { light('Click' + event.button); }
"""
DRAGGED = """
let grip = null;
export function cursorDown(event) { grip = thisLayer.origin.subtract(event.worldPosition); thisLayer.color = new Vec3(1, 0, 0); }
export function cursorUp() { grip = null; thisLayer.color = new Vec3(1); }
export function update(value) { return grip ? input.cursorWorldPosition.add(grip) : value; }
"""
# Lights up after a second in which each frame took as long as in a window that nobody sees.
DOZER = """
let slow = 0;
export function update() {
  slow = engine.frametime > 0.2 ? slow + 1 : 0;
  if (slow > 3) thisLayer.color = new Vec3(0, 1, 0);
}
"""
RING = "export function cursorClick() { thisLayer.color = new Vec3(1, 0, 0); }"
HOLE, RIM, DOZING = (130, 110), (130, 138), (270, 30)


def lamp_place(name):
    return 90 + 20 * LAMPS.index(name), 30


def write_panel(folder):
    def write(name, content):
        os.makedirs(os.path.dirname(f"{folder}/{name}"), exist_ok=True)
        json.dump(content, open(f"{folder}/{name}", "w"))

    def area(name, place, side, **more):
        return {"name": name, "image": "models/util/solidlayer.json", "origin": "%d %d 0" % place,
                "size": f"{side} {side}", **more}

    objects = [area(name, lamp_place(name), 16, color="0 0 0") for name in LAMPS] + [
        area("button", HOLE, 90, color="0 0 1", visible={"value": True, "script": BUTTON}),
        area("ring", HOLE, 72, image="models/ring.json", disablepropagation=True, visible={"value": True, "script": RING}),
        area("dragged", (0, 0), 16, origin={"value": "210 150 0", "script": DRAGGED}),
        area("dozer", DOZING, 16, color="0 0 0", visible={"value": True, "script": DOZER})]
    write("project.json", {"type": "scene", "file": "scene.json", "general": {"properties": {}}})
    write("scene.json", {"camera": {"center": "0 0 -1", "eye": "0 0 0", "up": "0 1 0"},
                         "general": {"orthogonalprojection": {"width": 320, "height": 180}, "bloom": False},
                         "objects": [{"id": id, **layer} for id, layer in enumerate(objects, 1)]})
    write("models/ring.json", {"material": "materials/ring.json"})
    write("materials/ring.json", {"passes": [{"shader": "genericimage2", "blending": "translucent", "textures": ["ring"]}]})
    run("convert", "-size", "72x72", "xc:none", "-fill", "none", "-stroke", "white", "-strokewidth", 16, "-draw",
        "circle 35.5,35.5 35.5,8", f"png32:{folder}/materials/ring.png")


def expect_lamps(window, *lit):
    window.expect(lit, lambda at: [at(*lamp_place(name)) for name in LAMPS] == [WHITE if name in lit else BLACK for name in LAMPS])


def press_the_button(window):
    # As a window manager does it: the focus comes together with the first click.
    root, *_, own = run("xdotool", "search", "--maxdepth", 0, "--name", "").split() + run("xdotool", "search", "--name", "Zorvane").split()
    window.point(RIM, "windowfocus", "--sync", int(root))
    run("xdotool", "windowfocus", int(own), "mousedown", 1, "mouseup", 1)
    window.expect("the rim takes the first click", lambda at: at(*RIM) == RED)
    expect_lamps(window)
    window.point(HOLE, "mousedown", 1)
    expect_lamps(window, "Enter", "Down0")
    window.point(HOLE, "mouseup", 1)
    expect_lamps(window, "Enter", "Down0", "Up0", "Click0")
    window.point(HOLE, "click", 3)
    expect_lamps(window, "Enter", *LAMPS[2:])
    run("xdotool", "mousemove", 0, 0)
    expect_lamps(window, *LAMPS[1:])


def drag(window):
    window.point((213, 147), "mousedown", 1)
    window.expect("it is held", lambda at: at(210, 150) == RED)
    window.point((203, 77))
    window.expect("it follows", lambda at: at(194, 86) == at(206, 74) == RED and at(210, 150) == at(211, 80) == BLACK)
    run("xdotool", "mouseup", 1)
    window.expect("it is let go", lambda at: at(200, 80) == WHITE)


def hide(window):
    own = run("xdotool", "search", "--name", "Zorvane").split()[-1]

    def has_dozed(at):
        run("xdotool", "windowunmap", int(own))
        time.sleep(3)
        run("xdotool", "windowmap", "--sync", int(own))
        window.expect("it is back", lambda at: at(*RIM) in (WHITE, RED))
        return at(*DOZING) == GREEN

    window.expect("it hardly draws while nobody sees it", has_dozed)


def slow_the_screen():
    """To 4 pictures a second. Another mode, just large enough for the window, is a fast one."""
    for name, rate, size in ("slow", 4, SCREEN), ("fast", 60, (320, 200)):
        run("xrandr", "--newmode", name, size[0] * size[1] * rate / 1e6, *[size[0]] * 4, *[size[1]] * 4)
        run("xrandr", "--addmode", "screen", name)
    run("xrandr", "--output", "screen", "--mode", "slow")


def launch_a_lantern(window):
    def burns(at, x, y):
        red, _, blue = at(x, y + 50)
        return red > 200 and blue < 190

    window.expect("the pond is there", lambda at: sum(at(600, 720)) > 200 and not burns(at, 600, 120))
    window.point((600, 120), "mousedown", 1)
    window.expect("a lantern floats", lambda at: burns(at, 600, 120))
    window.point((850, 100))
    window.expect("it is dragged", lambda at: burns(at, 850, 100) and not burns(at, 600, 120))
    run("xdotool", "mouseup", 1)


with contextlib.ExitStack() as cleanup:
    folder = cleanup.enter_context(tempfile.TemporaryDirectory())
    reading, writing = os.pipe()
    display = subprocess.Popen(["Xvfb", "-displayfd", str(writing), "-noreset", "-screen", "0", "%dx%dx24" % SCREEN],
                               pass_fds=[writing], stderr=subprocess.DEVNULL)
    cleanup.callback(display.wait)
    cleanup.callback(display.terminate)
    os.close(writing)
    os.environ.pop("WAYLAND_DISPLAY", None)
    os.environ.update(DISPLAY=":" + os.read(reading, 16).decode().strip(), XDG_CACHE_HOME=f"{folder}/cache",
                      XDG_STATE_HOME=f"{folder}/state")

    write_panel(f"{folder}/panel")
    for size, steps in ((320, 180), (press_the_button, drag, hide)), ((360, 360), (drag,)):
        with contextlib.closing(Window(f"{folder}/panel", (320, 180), size)) as window:
            window.expect("the panel is there", lambda at: at(*RIM) == WHITE)
            for step in steps:
                step(window)
    with contextlib.closing(Window(f"{examples}/wishing-pond", (1920, 1080), (320, 180))) as window:
        launch_a_lantern(window)
    slow_the_screen()
    with contextlib.closing(Window(f"{folder}/panel", (320, 180), (320, 180))) as window:
        window.expect("it draws no more than the screen shows", lambda at: at(*DOZING) == GREEN)
