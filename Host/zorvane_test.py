"""Runs the program as a person would. Usage: zorvane_test.py <program> <folder of examples>"""
import json
import os
import shutil
import signal
import struct
import subprocess
import sys
import tempfile
import time
import zlib

program, examples = map(os.path.abspath, sys.argv[1:])
lake = os.path.join(examples, "northern-lake")
folder = tempfile.mkdtemp()
environment = {k: v for k, v in os.environ.items() if k not in ("DISPLAY", "WAYLAND_DISPLAY")}
environment["XDG_CACHE_HOME"] = os.path.join(folder, "cache")


def run(*words):
    return subprocess.run([program, *words], env=environment, cwd=folder, capture_output=True, text=True, timeout=600)


def read_png(path):
    """Width, height, and how many different byte values the picture holds."""
    data = open(path, "rb").read()
    assert data[:8] == b"\x89PNG\r\n\x1a\n", path
    width, height = struct.unpack(">II", data[16:24])
    packed, at = b"", 8
    while at < len(data):
        length, kind = struct.unpack(">I4s", data[at : at + 8])
        if kind == b"IDAT":
            packed += data[at + 8 : at + 8 + length]
        at += 12 + length
    pixels = zlib.decompress(packed)
    return width, height, len(set(pixels))


def picture_of(*words):
    path = os.path.join(folder, "picture.png")
    if os.path.exists(path):
        os.remove(path)
    result = run("snapshot", *words[:1], path, "--size", "320x180", *words[1:])
    assert result.returncode == 0 and not result.stderr, result
    width, height, values = read_png(path)
    assert (width, height) == (320, 180) and values > 100, (width, height, values)
    return open(path, "rb").read()


def catches(process, signal_number):
    status = open(f"/proc/{process}/status").read()
    return int(status.split("SigCgt:")[1].split()[0], 16) >> (signal_number - 1) & 1


def refused(*words):
    result = run(*words)
    assert result.returncode == 1, (words, result)
    assert result.stderr.startswith("zorvane: ") and result.stderr.count("\n") == 1, (words, result)
    return result.stderr


def write(path, content):
    os.makedirs(os.path.dirname(path), exist_ok=True)
    open(path, "w").write(content if isinstance(content, str) else json.dumps(content))


# Every way to name a wallpaper shows it.
plain = picture_of(lake)
picture_of(os.path.join(lake, "project.json"))
picture_of(os.path.join(lake, "scene.json"))

package = os.path.join(folder, "packed", "scene.pkg")
os.makedirs(os.path.dirname(package))
subprocess.run([sys.executable, os.path.join(examples, "../Tests/pack.py"), lake, package], check=True)
picture_of(package)

# A property changes the picture.
assert picture_of(lake, "--property", "auroracolor=1 0 0") != plain
result = run("snapshot", lake, "x.png", "--size", "64x36", "--property", "auroracolour=1 0 0")
assert result.returncode == 0 and "no property auroracolour; it has auroracolor, " in result.stderr, result
os.remove(os.path.join(folder, "x.png"))

# Without a display the program leaves a picture where it was called.
result = run(lake, "--size", "64x36")
assert result.returncode == 0 and "zorvane.png" in result.stdout, result
assert read_png(os.path.join(folder, "zorvane.png"))[:2] == (64, 36)

# A part that cannot be shown yet is named; the rest is shown.
titled = os.path.join(folder, "titled")
shutil.copytree(lake, titled)
scene = json.load(open(os.path.join(titled, "scene.json")))
scene["objects"].append({"id": 900, "name": "Title", "text": {"value": "Good morning"}, "origin": "0 0 0"})
write(os.path.join(titled, "scene.json"), scene)
result = run("snapshot", titled, "titled.png", "--size", "64x36")
assert result.returncode == 0 and result.stderr.count("\n") == 1 and "(Title) is left out" in result.stderr, result
os.remove(os.path.join(titled, "models", "mist.json"))
result = run("snapshot", titled, "titled.png", "--size", "64x36")
assert result.returncode == 0 and "cannot load model file models/mist.json" in result.stderr, result

# What cannot be shown is told in one line, with the engine's reason.
assert "there is no" in refused(os.path.join(folder, "nothing"))
assert "is no wallpaper" in refused(os.path.join(lake, "preview.jpg"))
assert "--help" in refused("--colour", lake)
web = os.path.join(folder, "web", "project.json")
write(web, {"type": "web", "file": "index.html", "general": {"properties": {}}})
assert "not a scene" in refused("snapshot", web, "x.png")
broken = os.path.join(folder, "broken")
shutil.copytree(lake, broken)
write(os.path.join(broken, "scene.json"), "{")
assert "parse error at line 1" in refused("snapshot", broken, "x.png")
assert not os.path.exists(os.path.join(folder, "x.png"))
assert "cannot write" in refused("snapshot", lake, os.path.join(folder, "missing", "x.png"), "--size", "64x36")
refused("snapshot", lake, "x.png", "--size", "0x5")
environment["VK_DRIVER_FILES"] = environment["VK_ICD_FILENAMES"] = "/nowhere"
assert "Vulkan" in refused("snapshot", lake, "x.png")
del environment["VK_DRIVER_FILES"], environment["VK_ICD_FILENAMES"]

# In a window it plays until Ctrl-C, and ends as if nothing had happened.
if shutil.which("Xvfb"):
    reading, writing = os.pipe()
    display = subprocess.Popen(["Xvfb", "-displayfd", str(writing), "-screen", "0", "640x480x24"], pass_fds=[writing],
                               stderr=subprocess.DEVNULL)
    os.close(writing)  # else a display that cannot start would be awaited without end
    try:
        environment["DISPLAY"] = ":" + os.read(reading, 16).decode().strip()
        window = subprocess.Popen([program, lake, "--size", "320x180"], env=environment, cwd=folder)
        while window.poll() is None and not catches(window.pid, signal.SIGINT):
            time.sleep(0.1)
        time.sleep(3)
        assert window.poll() is None, window.returncode
        window.send_signal(signal.SIGINT)
        assert window.wait(600) == 0
    finally:
        display.terminate()
        display.wait()

shutil.rmtree(folder)
