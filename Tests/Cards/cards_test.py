"""Plays on a machine with two graphics cards. Usage: cards_test.py <program> <layer of CardLayer.cpp> <wallpaper>"""
import contextlib
import glob
import os
import shutil
import signal
import subprocess
import sys
import tempfile
import time

sys.path.append(os.path.join(os.path.dirname(os.path.abspath(__file__)), "../Stagehand"))
from stagehand import PATIENCE, Stagehand, write

program, layer, wallpaper = map(os.path.abspath, sys.argv[1:])
LOST = "the graphics card was reset"
home = tempfile.TemporaryDirectory()
folder = home.name

# The same driver twice makes two cards.
driver = glob.glob("/usr/lib/*/libvulkan_lvp.so")[0]
os.mkdir(f"{folder}/second")
shutil.copy(driver, f"{folder}/second")
for name, library in ("first", driver), ("second", f"{folder}/second/libvulkan_lvp.so"):
    write(f"{folder}/{name}.json", {"file_format_version": "1.0.0", "ICD": {"library_path": library, "api_version": "1.3.0"}})
write(f"{folder}/layers/card.json", {"file_format_version": "1.2.0", "layer": {
    "name": "VK_LAYER_CARD", "type": "GLOBAL", "library_path": layer, "api_version": "1.3.0",
    "implementation_version": "1", "description": "Troubles of graphics cards"}})
os.environ.update(XDG_CACHE_HOME=folder, XDG_STATE_HOME=folder, VK_LAYER_PATH=f"{folder}/layers:/usr/share/vulkan/explicit_layer.d",
                  VK_INSTANCE_LAYERS="VK_LAYER_CARD")
os.environ["VK_DRIVER_FILES"] = os.environ["VK_ICD_FILENAMES"] = f"{folder}/first.json:{folder}/second.json"
os.environ.pop("WAYLAND_DISPLAY", None)


def play(card, *words):
    """What the program and the layer say until it ends, and how it ends."""
    result = subprocess.run([*words[:-1], program, *words[-1]], env={**os.environ, "CARD": card}, stderr=subprocess.PIPE,
                            text=True, timeout=PATIENCE)
    return result.stderr, result.returncode


picture = f"{folder}/picture.png"
snapshot = ["snapshot", wallpaper, picture, "--size", "64x36"]

# The system's first card is taken, whatever is faster.
assert (result := play("laptop", snapshot)) == ("card 0\n", 0), result

# A card may be lost with any piece of work; the last of these come after the picture.
for work in range(1, 8):
    said, status = play(f"lost={work}", snapshot)
    assert (status, LOST in said, said.count("zorvane: ")) in ((1, True, 1), (0, False, 0)), (work, said)
    assert status or work > 3, (work, said)

window = [wallpaper, "--size", "64x36", "--mute"]


@contextlib.contextmanager
def desktop(depth):
    reading, writing = os.pipe()
    display = subprocess.Popen(["Xvfb", "-displayfd", str(writing), "-noreset", "-screen", "0", f"320x240x{depth}"],
                               pass_fds=[writing], stderr=subprocess.DEVNULL)
    os.close(writing)
    try:
        os.environ["DISPLAY"] = ":" + os.read(reading, 16).decode().strip()
        yield
    finally:
        display.terminate()
        display.wait()


# A desktop of few colours gets no picture, but the reason.
with desktop(16):
    said, status = play("", window)
    assert status == 1 and "cannot draw into a window" in said, said

with desktop(24):
    # The first card that can draw into the window is taken.
    player = subprocess.Popen([program, *window], env={**os.environ, "CARD": "blind"}, stderr=subprocess.PIPE, text=True)
    assert player.stderr.readline() == "card 1\n"
    end = time.monotonic() + PATIENCE
    while not any(subprocess.run(["import", "-silent", "-window", "root", "-depth", "8", "rgb:-"], check=True,
                                 stdout=subprocess.PIPE).stdout):
        assert player.poll() is None and time.monotonic() < end
        time.sleep(0.1)
    player.send_signal(signal.SIGINT)
    assert player.communicate(timeout=PATIENCE) and player.returncode == 0

    said, status = play("lost=9", window)
    assert status == 1 and LOST in said and said.count("zorvane: ") == 1, said

# A host hears of it, and the next load opens a card anew, on the same surface.
os.environ.update(CARD="lost=6", VK_INSTANCE_LAYERS="VK_LAYER_KHRONOS_validation:VK_LAYER_CARD")
show = Stagehand()
try:
    show.play(f"{wallpaper}/project.json", (64, 36))
    show.until(lambda picture: False)
except AssertionError as failure:
    assert LOST in str(failure), failure
try:
    show.ask(save={"again": 1})
except AssertionError:  # it still tells of the first one
    pass
end = time.monotonic() + PATIENCE
while True:
    try:
        show.until(lambda picture: any(picture.data))
        break
    except AssertionError as failure:
        assert LOST in str(failure) and time.monotonic() < end, failure
        time.sleep(0.1)
