"""Has Stagehand.cpp play wallpapers, and looks at the screen. STAGEHAND names the program."""
import atexit
import json
import os
import pathlib
import struct
import subprocess
import tempfile
import time
import zlib

PATIENCE = float(os.environ.get("PATIENCE", 20))  # seconds: Utils/Testing.h says why
PROGRAM = os.environ.get("STAGEHAND") or pathlib.Path(__file__).resolve().parents[2] / "build/daily/Tests/Stagehand/stagehand"


def png(rows):
    """Of rows of colours from 0 to 1."""
    def chunk(kind, data): return struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))
    data = b"".join(b"\0" + bytes(round(255 * part) for colour in row for part in colour) for row in rows)
    return (b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", struct.pack(">II5B", len(rows[0]), len(rows), 8, 2, 0, 0, 0)) +
            chunk(b"IDAT", zlib.compress(data)) + chunk(b"IEND", b""))


def plain(value):
    """What a scene document makes of it: tuples are texts of numbers."""
    if isinstance(value, dict): return {key: plain(each) for key, each in value.items()}
    if isinstance(value, list): return [plain(each) for each in value]
    return " ".join(f"{number:.9g}" for number in value) if isinstance(value, tuple) else value


def write(path, content):
    """A file with the folders that it needs: bytes, text, or a document."""
    if isinstance(content, (dict, list)): content = json.dumps(plain(content))
    os.makedirs(os.path.dirname(path), exist_ok=True)
    with open(path, "wb") as file:
        file.write(content.encode() if isinstance(content, str) else content)


class Picture:
    def __init__(self, data, size):
        self.data, (self.width, self.height) = data, size

    def __getitem__(self, place):
        at = 4 * (place[1] * self.width + place[0])
        return self.data[at + 2], self.data[at + 1], self.data[at]

    def places(self, step=2):
        return [(x, y) for y in range(0, self.height, step) for x in range(0, self.width, step)]

    def changed(self, how):
        """With a function of each colour."""
        known = {}
        def change(colour):
            if colour not in known: known[colour] = bytes(round(part) for part in reversed(list(how(colour)))) + b"\xff"
            return known[colour]
        data = b"".join(change(self[place]) for place in self.places(1))
        return Picture(data, (self.width, self.height))

    def difference(self, other):
        return 0 if self.data == other.data else max(abs(a - b) for a, b in zip(self.data, other.data))

    def smaller(self, times):
        """Each of its pixels is the mean of a square of ours."""
        width, height, area = self.width // times, self.height // times, times * times
        def mean(x, y, part):
            corner = 4 * (y * times * self.width + x * times) + part
            return sum(sum(self.data[at:at + 4 * times:4])
                       for at in range(corner, corner + 4 * times * self.width, 4 * self.width)) // area
        return Picture(bytes(mean(x, y, part) for y in range(height) for x in range(width) for part in range(4)),
                       (width, height))

    def strays(self, other, by, reach=2):
        """Whether some colour is not between those that lie around it in the other, as where an edge was blurred."""
        def around(x, y): return zip(*(other[a, b] for a in range(max(x - reach, 0), min(x + reach + 1, self.width))
                                       for b in range(max(y - reach, 0), min(y + reach + 1, self.height))))
        return any(not min(parts) - by <= part <= max(parts) + by
                   for place in self.places(1) if self[place] != other[place] for part, parts in zip(self[place], around(*place)))

    def keep(self):
        """Writes it where a person can look at it."""
        with tempfile.NamedTemporaryFile(prefix="picture-", suffix=".png", delete=False) as file:
            file.write(png([[[part / 255 for part in self[x, y]] for x in range(self.width)] for y in range(self.height)]))
        return file.name


class Stagehand:
    """Plays one wallpaper at a time. `state` is the program's last answer, `log` what the engine has said since `play`."""

    def __init__(self):
        self.home = tempfile.TemporaryDirectory()
        self.folder, self.state, self.log, self.size = self.home.name, {}, [], (0, 0)
        self.program = subprocess.Popen([PROGRAM], stdin=subprocess.PIPE, stdout=subprocess.PIPE, text=True)
        atexit.register(self.dismiss)

    def dismiss(self):
        self.program.communicate()
        self.home.cleanup()
        if self.program.returncode: os._exit(1)  # a sanitizer has found something

    def ask(self, **command):
        order = {name: list(part) if isinstance(part, tuple) else plain(part) for name, part in command.items()}
        print(json.dumps(order), file=self.program.stdin, flush=True)
        self.state = json.loads(self.program.stdout.readline())
        self.log += self.state["log"]
        assert self.state["invalid"] == [], self.state["invalid"]
        assert self.state["failure"] == "", (self.state["failure"], self.errors())
        assert not [line for line in self.errors() if line.startswith("scene not loaded")], self.errors()

    def errors(self):
        return [line for level, line in self.log if level]

    def play(self, project, size, samples=0, shadows=2, volumetrics=2, reflection=True, post=2, scaling=1, pan=0.5,
             choices={}, whole=False, fitted=False):
        self.log, self.size = [], size
        self.ask(play=project, size=list(size), scaling=scaling, pan=pan, choices=choices,
                 quality=[samples, shadows, volumetrics, reflection, post], cache=self.folder + "/cache", whole=whole,
                 fitted=fitted)

    def look(self):
        """What the screen shows now; without data before the first picture."""
        self.ask(look=self.folder + "/picture")
        with open(self.folder + "/picture", "rb") as file: data = file.read()
        os.remove(file.name)
        return Picture(data, self.size)

    def hears(self):
        """How loud the next moment is, from 0 to 1."""
        self.ask(listen=True)
        return self.state["heard"]

    def until(self, wanted):
        """The first picture on the screen that is as wanted."""
        end, picture = time.monotonic() + PATIENCE, None
        while time.monotonic() < end:
            picture = self.look()
            if picture.data and wanted(picture): return picture
        raise AssertionError(f"waited in vain: {self.state} {self.errors()} {picture and picture.data and picture.keep()}")
