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

sys.path.append(os.path.join(os.path.dirname(os.path.abspath(__file__)), "../Tests/Stagehand"))
from stagehand import PATIENCE

program, examples = map(os.path.abspath, sys.argv[1:])
lake = os.path.join(examples, "northern-lake")
folder = tempfile.mkdtemp()
environment = {k: v for k, v in os.environ.items() if k not in ("DISPLAY", "WAYLAND_DISPLAY")}
environment["XDG_CACHE_HOME"] = os.path.join(folder, "cache")
environment["XDG_STATE_HOME"] = os.path.join(folder, "state")


def run(*words):
    return subprocess.run([program, *words], env=environment, cwd=folder, capture_output=True, text=True, timeout=PATIENCE)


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

# Without a display the program leaves a picture where it was called. Without a name it is the marsh, which has a sound.
result = run("--size", "64x36", "--property", "volume=0.5")
assert result.returncode == 0 and "zorvane.png" in result.stdout and not result.stderr, result
assert read_png(os.path.join(folder, "zorvane.png"))[:2] == (64, 36)

# A part that cannot be shown is named; the rest is shown.
titled = os.path.join(folder, "titled")
shutil.copytree(lake, titled)
scene = json.load(open(os.path.join(titled, "scene.json")))
scene["objects"].append({"id": 900, "name": "Title", "text": "Good morning", "font": "fonts/lost.ttf", "origin": "0 0 0"})
write(os.path.join(titled, "scene.json"), scene)
result = run("snapshot", titled, "titled.png", "--size", "64x36")
assert result.returncode == 0 and result.stderr.count("\n") == 1 and "lost.ttf" in result.stderr, result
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
assert "scene.json, line 1, column 2" in refused("snapshot", broken, "x.png")
assert not os.path.exists(os.path.join(folder, "x.png"))
assert "cannot write" in refused("snapshot", lake, os.path.join(folder, "missing", "x.png"), "--size", "64x36")
refused("snapshot", lake, "x.png", "--size", "0x5")
environment["VK_DRIVER_FILES"] = environment["VK_ICD_FILENAMES"] = "/nowhere"
assert "Vulkan" in refused("snapshot", lake, "x.png")
del environment["VK_DRIVER_FILES"], environment["VK_ICD_FILENAMES"]

# Wallpapers that differ from a small one by what a case says.
sunspot = os.path.join(examples, "sunspot")
FRAGMENT = "shaders/effects/dim.frag"


def variant(name, change=None, files=None, of=sunspot, document="scene.json"):
    path = os.path.join(folder, name)
    shutil.rmtree(path, ignore_errors=True)
    shutil.copytree(of, path)
    if change:
        content = json.load(open(os.path.join(path, document)))
        change(content)
        write(os.path.join(path, document), content)
    for file, content in (files or {}).items():
        write(os.path.join(path, file), content)
    return path


def shown(wallpaper, *words):
    """The picture, and what the program said."""
    result = run("snapshot", wallpaper, "shown.png", "--size", "160x90", *words)
    assert result.returncode == 0, result
    return open(os.path.join(folder, "shown.png"), "rb").read(), result.stderr


def packed(wallpaper, package):
    subprocess.run([sys.executable, os.path.join(examples, "../Tests/pack.py"), wallpaper, package], check=True)
    return package


def with_value(wallpaper, name, value):
    change = lambda project: project["general"]["properties"][name].update(value=value)
    return variant("chosen", change, of=wallpaper, document="project.json")


# A choice gives the picture of a project file with that value.
room = os.path.join(examples, "window")
for wallpaper, choices in {
    lake: [("auroracolor", "0.25 1 0.55", "1 0 0", "1 0 0"), ("aurorastrength", "1", "0.3", 0.3),
           ("waves", "1", "2", 2), ("mist", "true", "off", False)],
    room: [("curtain", "0.8 0.2 0.1", "0 0 1", "0 0 1"), ("daylight", "0.5", "0.9", 0.9),
           ("flowers", "on", "0", False), ("view", "hills", "sea", "sea")],
}.items():
    usual = shown(wallpaper)
    assert shown(wallpaper, *[w for c in choices for w in ("--property", f"{c[0]}={c[1]}")]) == usual, wallpaper
    for name, _, typed, value in choices:
        chosen = shown(wallpaper, "--property", f"{name}={typed}")
        assert chosen == shown(with_value(wallpaper, name, value)) and chosen != usual, name

for choice, form in [("curtain=blue", "0 0.5 1"), ("curtain=#0000ff", "0 0.5 1"), ("curtain=0,0,1", "0 0.5 1"),
                     ("daylight=abc", "a number"), ("daylight=nan", "a number"), ("flowers=maybe", "on or off"),
                     ("view=moon", "hills, sea")]:
    assert form in refused("snapshot", room, "x.png", "--property", choice), choice
bare = variant("bare")
os.remove(os.path.join(bare, "project.json"))
assert "has no property sun" in shown(bare, "--property", "sun=1")[1]

# What goes wrong with one thing is said, and the rest is shown.
sun = shown(sunspot)[0]
photo = variant("photo", lambda material: material["passes"][0].update(usertextures=["photo"]),
                {"project.json": {"type": "scene", "general": {"properties": {"photo": {"value": ""}}}}},
                document="materials/sun.json")
picture, said = shown(photo, "--property", "photo=/nowhere/me.png")
assert picture == sun and said.count("\n") == 1 and "/nowhere/me.png" in said, said
assert shown(variant(os.fsdecode(b"caf\xe9"))) == (sun, "")

doubling = "float f0(float x) { return sin(x); }\n"
doubling += "".join(f"float f{i + 1}(float x) {{ return f{i}(x) + f{i}(x + 1.0); }}\n" for i in range(30))
doubling += "void main() { gl_FragColor = vec4(f30(gl_FragCoord.x), 0.0, 0.0, 1.0); }"
assert "calls are unfolded" in shown(variant("doubling", files={FRAGMENT: doubling}))[1]

huge = variant("huge")
chunk = lambda body: struct.pack(">I", len(body) - 4) + body + struct.pack(">I", zlib.crc32(body))
open(os.path.join(huge, "materials/sun.png"), "wb").write(
    b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR" + struct.pack(">IIBBBBB", 23000, 23000, 1, 0, 0, 0, 0))
    + chunk(b"IDAT" + zlib.compress(bytes(2876 * 23000))) + chunk(b"IEND"))
assert "23000 x 23000 pixels, and the limit is 16384" in shown(huge)[1]

escapes = {"id": 2, "name": "\x1b]0;x\x07\x9b2J", "image": "models/\x1b[2J.json"}
said = shown(variant("escapes", lambda scene: scene["objects"].append(escapes)))[1]
assert "?[2J" in said and all(c == "\n" or c.isprintable() for c in said), said

# A refusal names what it is about.
BONES = "uniform mat4x3 g_Bones[2];\nattribute vec3 a_Position;\n"
BONES += "void main() { gl_Position = vec4(mul(vec4(a_Position, 1.0), g_Bones[1]), 1.0); }"
twins = [{"id": 5, "image": "models/sun.json"}] * 2 + [{"id": 6, "image": "models/sun.json", "dependencies": [5]}]
for change, files, words in [
    (None, {"scene.json": '{"objects":[{"id":1,,}]}'}, "scene.json, line 1, column 21: unexpected ','"),
    (lambda scene: scene["objects"][0].update(dependencies=[77]), None, "not exist: id 77, named by object 1"),
    (lambda scene: scene["objects"].extend(twins), None, "not unique: id 5, named by object 6"),
    (lambda scene: scene["general"].update(orthogonalprojection={"width": 20000, "height": 100}), None, "20000 x 100"),
    (None, {"shaders/bones.vert": BONES, "shaders/bones.frag": "void main() { gl_FragColor = vec4(1.0, 1.0, 1.0, 1.0); }",
            "materials/sun.json": {"passes": [{"shader": "bones", "textures": ["sun"]}]}}, 'the layer "Sun"'),
]:
    said = refused("snapshot", variant("refused", change, files), "x.png")
    assert words in said, said
assert "name of a picture" in refused("snapshot", sunspot, "")

two = variant("two")
assert "other.json" in refused("snapshot", packed(room, os.path.join(two, "other.pkg")), "x.png")
os.truncate(packed(sunspot, os.path.join(two, "scene.pkg")), 100)
os.remove(os.path.join(two, "scene.json"))
assert 'scene.pkg" rejected: ' in refused("snapshot", two, "x.png")

os.chmod(folder, 0o755)
for closed, words in [("scene.json", "Permission denied"), ("", "may not be read")]:
    locked = variant("locked" + closed)
    os.chmod(os.path.join(locked, closed), 0)
    with open(program) as file:  # the administrator may read everything, and nobody may find the program by its path
        result = subprocess.run([f"/proc/self/fd/{file.fileno()}", "snapshot", locked, "x.png", "--assets", locked],
                                env={**environment, "ASAN_OPTIONS": "detect_leaks=0"}, cwd=folder, capture_output=True,
                                text=True, timeout=PATIENCE, pass_fds=[file.fileno()], user=None if os.getuid() else 65534)
    os.chmod(os.path.join(locked, closed), 0o755)
    assert result.returncode == 1 and words in result.stderr, result

# A load that hangs: its project file is a pipe that nobody writes to.
hanging = variant("hanging")
pipe = os.path.join(hanging, "project.json")
os.remove(pipe)
os.mkfifo(pipe)


def ends_while_hanging(signal_number, *words):
    process = subprocess.Popen([program, *words], env=environment, cwd=folder, stderr=subprocess.DEVNULL)
    with open(pipe, "w"):  # opens once the load reads
        process.send_signal(signal_number)
        return process.wait(PATIENCE)


assert ends_while_hanging(signal.SIGTERM, "snapshot", pipe, "x.png") == 1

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
        assert window.wait(PATIENCE) == 0
        assert ends_while_hanging(signal.SIGINT, pipe, "--size", "320x180") == 0
    finally:
        display.terminate()
        display.wait()

shutil.rmtree(folder)
