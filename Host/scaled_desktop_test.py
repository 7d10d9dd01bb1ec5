"""Plays a wallpaper on a Wayland desktop that shows everything twice as large. Usage: scaled_desktop_test.py <program>"""
import contextlib
import json
import os
import signal
import subprocess
import sys
import tempfile
import time

sys.path.append(os.path.join(os.path.dirname(os.path.abspath(__file__)), "../Tests/Stagehand"))
from stagehand import PATIENCE, png, write

program = os.path.abspath(sys.argv[1])
SCREEN, WINDOW, CANVAS = (1024, 768), (160, 90), (320, 180)
BUTTON = "export function cursorClick() { thisLayer.color = new Vec3(1, 0, 0); }"


def write_wallpaper(folder):
    """Columns one pixel wide, which nothing coarser can show, and a white button in a corner."""
    write(f"{folder}/project.json", {"type": "scene", "file": "scene.json", "general": {"properties": {}}})
    write(f"{folder}/models/columns.json", {"material": "materials/columns.json"})
    write(f"{folder}/materials/columns.json", {"passes": [{"shader": "genericimage2", "textures": ["columns"]}]})
    write(f"{folder}/materials/columns.png", png([[(x % 2,) * 3 for x in range(CANVAS[0])]] * CANVAS[1]))
    write(f"{folder}/scene.json", {
        "camera": {"center": (0, 0, -1), "eye": (0, 0, 0), "up": (0, 1, 0)},
        "general": {"orthogonalprojection": {"width": CANVAS[0], "height": CANVAS[1]}},
        "objects": [{"id": 1, "image": "models/columns.json", "origin": (160, 90, 0)},
                    {"id": 2, "image": "models/util/solidlayer.json", "origin": (290, 30, 0), "size": (20, 20),
                     "visible": {"value": True, "script": BUTTON}}]})


def screen():
    look = ["import", "-silent", "-window", "root", "-depth", "8", "rgb:-"]
    return subprocess.run(look, check=True, stdout=subprocess.PIPE, timeout=PATIENCE).stdout


def await_true(what, answer):
    end = time.monotonic() + PATIENCE
    while not (found := answer()):
        assert time.monotonic() < end, what
        time.sleep(0.1)
    return found


def left_top():
    """Where the window's picture begins on the screen."""
    at = screen().find(bytes([0] * 3 + [255] * 3) * (CANVAS[0] // 2))
    return at >= 0 and (at // 3 % SCREEN[0], at // 3 // SCREEN[0])


with contextlib.ExitStack() as cleanup:
    folder = cleanup.enter_context(tempfile.TemporaryDirectory())

    def start(*words, **more):
        process = subprocess.Popen(words, stderr=subprocess.DEVNULL, **more)
        cleanup.callback(process.wait)
        cleanup.callback(process.terminate)
        return process

    reading, writing = os.pipe()
    start("Xvfb", "-displayfd", str(writing), "-noreset", "-screen", "0", "%dx%dx24" % SCREEN, pass_fds=[writing])
    os.close(writing)
    os.environ.update(DISPLAY=":" + os.read(reading, 16).decode().strip(), XDG_RUNTIME_DIR=folder,
                      XDG_CACHE_HOME=f"{folder}/cache", XDG_STATE_HOME=f"{folder}/state")
    write(f"{folder}/weston.ini", "[core]\nuse-pixman=true\nidle-time=0\n[shell]\npanel-position=none\n")
    start("weston", "--backend=x11-backend.so", "--width=%d" % (SCREEN[0] // 2), "--height=%d" % (SCREEN[1] // 2),
          "--scale=2", f"--config={folder}/weston.ini", "--socket=desktop", stdout=subprocess.DEVNULL)
    await_true("there is a desktop", lambda: os.path.exists(f"{folder}/desktop"))
    os.environ["WAYLAND_DISPLAY"] = "desktop"

    write_wallpaper(f"{folder}/columns")
    player = start(program, f"{folder}/columns", "--size", "%dx%d" % WINDOW)
    x, y = await_true("each pixel of the screen has its own", left_top)
    subprocess.run(["xdotool", "mousemove", str(x + 290), str(y + 150), "click", "1"], check=True, timeout=PATIENCE)
    beside_cursor = 3 * ((y + 145) * SCREEN[0] + x + 285)
    await_true("the button is hit", lambda: screen()[beside_cursor:][:3] == b"\xff\0\0")
    player.send_signal(signal.SIGINT)
    assert player.wait(PATIENCE) == 0
