#!/usr/bin/env python3
"""damaged_copies.py SNAPSHOTS WALLPAPER FIRST COUNT: plays copies of a wallpaper with one damaged value or file each.

SNAPSHOTS is the program of that name, best from build/asan. A copy's number decides its damage, and odd ones are packed.
Each must end in a picture or a reason, within the limits of time and memory; those that do not are printed and kept."""
import collections
import json
import os
import pathlib
import random
import select
import shutil
import struct
import subprocess
import sys
import tempfile
import time

sys.path.insert(0, str(pathlib.Path(__file__).parent.parent))
from pack import pack

SECONDS, MEGABYTES = 300, 4000
COPIES_A_PROCESS = 50  # leaks show when it ends

NUMBERS = [0, -1, 0.5, 1e-30, 255, 65536, 1e6, 2**31, -2**31 - 1, 2**64, 1e30, -1e30, 1e308]
STRANGERS = [None, True, "", "nan nan nan", "1e39 -1e39 inf", "../../../etc/passwd", "x" * 5000, "\u0000\u202e", [], [[]], {},
             {"user": "breeze"}, {"user": {"name": "clock", "condition": "?"}, "value": 1}, {"value": {"value": 1}},
             {"value": 1, "animation": {"c0": [{"frame": -1e9, "value": 1e30}], "options": {"fps": 0, "length": 0}}},
             {"value": 1, "script": "export function update() { return NaN; }"},
             {"value": 1, "script": "export function update() { thisScene.destroyLayer(thisLayer); }"}]


def places(value):
    for key in value if isinstance(value, dict) else range(len(value)) if isinstance(value, list) else ():
        yield value, key
        yield from places(value[key])


def damage_value(file, dice):
    document = json.loads(file.read_text())
    every = list(places(document))
    holder, key = dice.choice(every)
    old, throw = holder[key], dice.random()
    if throw < 0.08:
        del holder[key]
        done = "removed"
    else:
        if throw < 0.2:
            other, name = dice.choice(every)
            new = json.loads(json.dumps(other[name]))
        elif throw < 0.45:
            new = dice.choice(STRANGERS)
        elif isinstance(old, str) and old[:1] in list("-0123456789"):
            parts = old.split()
            parts[dice.randrange(len(parts))] = str(dice.choice(NUMBERS))
            new = " ".join(parts)
        else:
            new = dice.choice(NUMBERS if isinstance(old, (int, float)) else NUMBERS + STRANGERS)
        holder[key] = new
        done = "= " + json.dumps(new)[:80]
    file.write_text(json.dumps(document))
    return f"{file.name}: {key} {done}"


def damage_file(file, dice):
    content = bytearray(file.read_bytes())
    # What a reader believes stands mostly at the two ends.
    near = int(len(content) ** dice.random()) - 1
    at = dice.choice([near, near, len(content) - 1 - near, dice.randrange(len(content))])
    how = dice.choice(["removed", "cut", "cut", "word", "word", "word", "word", "bit", "bit", "noise", "gap"])
    if how == "removed":
        file.unlink()
        return f"{file.name} removed"
    if how == "cut":
        del content[at:]
    elif how == "word":
        word = dice.choice([0, 0xFFFF, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF, 0x7F800000, 0x7F7FFFFF])
        content[at:at + 4] = struct.pack(dice.choice(["<I", ">I"]), word)
    elif how == "bit":
        content[at] ^= 1 << dice.randrange(8)
    elif how == "noise":
        content[at:at + 64] = dice.randbytes(64)
    else:
        del content[at:at + dice.randint(1, 16)]
    file.write_bytes(content)
    return f"{file.name}: {how} at {at}"


def make_copy(wallpaper, number, copy):
    dice = random.Random(number)
    shutil.copytree(wallpaper, copy, ignore=shutil.ignore_patterns("preview.*"))
    files = sorted(file for file in copy.rglob("*") if file.is_file())
    documents = [file for file in files if file.suffix == ".json"]
    packed, throw = number % 2 == 1, dice.random()
    told = None
    if throw < 0.55:
        told = damage_value(dice.choices(documents, [file.stat().st_size for file in documents])[0], dice)
    elif throw < 0.93 or not packed:
        kind = dice.choice(sorted({file.suffix for file in files}))
        told = damage_file(dice.choice([file for file in files if file.suffix == kind]), dice)
    if packed:
        inside = copy.with_name(copy.name + "-inside")
        copy.rename(inside)
        copy.mkdir()
        if (inside / "project.json").exists():
            (inside / "project.json").rename(copy / "project.json")
        pack(inside, copy / "scene.pkg")
        shutil.rmtree(inside)
    return told or damage_file(copy / "scene.pkg", dice)


class Snapshots:
    def __init__(self, program, folder):
        self.picture, self.log = folder / "picture.png", tempfile.TemporaryFile()
        homes = {"XDG_CACHE_HOME": str(folder / "cache"), "XDG_STATE_HOME": str(folder / "state")}
        self.process = subprocess.Popen([program, self.picture], stdin=subprocess.PIPE, stdout=subprocess.PIPE,
                                        stderr=self.log, bufsize=0, env=os.environ | homes)

    def megabytes(self):
        return int(pathlib.Path(f"/proc/{self.process.pid}/statm").read_text().split()[1]) * 4096 / 1e6

    def play(self, copy):
        """'picture', 'reason', or what went wrong."""
        self.picture.unlink(missing_ok=True)
        self.process.stdin.write(bytes(copy) + b"\n")
        end = time.monotonic() + SECONDS
        while not select.select([self.process.stdout], [], [], 0.1)[0]:
            if time.monotonic() > end or self.megabytes() > MEGABYTES:
                self.process.kill()
                return "over its time" if time.monotonic() > end else "over its memory"
        answer = self.process.stdout.readline().strip()
        if answer == b"picture" and self.picture.exists():
            return "picture"
        return "reason" if answer.startswith(b"reason: ") else "neither picture nor reason"

    def end(self):
        """Its last words, if it ended badly."""
        self.process.stdin.close()
        if self.process.wait(SECONDS) == 0:
            return ""
        self.log.seek(0)
        return f"status {self.process.returncode}\n" + self.log.read().decode(errors="replace")[-6000:]


def main(program, wallpaper, first, count):
    folder = pathlib.Path(tempfile.mkdtemp(prefix="zorvane-damaged-"))
    outcomes, snapshots = collections.Counter(), None
    for number in range(first, first + count):
        copy = folder / str(number)
        damage = make_copy(wallpaper, number, copy)
        snapshots = snapshots or Snapshots(program, folder)
        outcome = snapshots.play(copy)
        outcomes[outcome] += 1
        sound = outcome in ("picture", "reason")
        if sound:
            shutil.rmtree(copy)
        else:
            print(f"{copy} ({damage}): {outcome}", flush=True)
        if not sound or number + 1 == first + count or (number + 1) % COPIES_A_PROCESS == 0:
            if words := snapshots.end():
                print(f"after copy {number}: {words}", flush=True)
                outcomes["bad end"] += sound
            snapshots = None
    print(dict(outcomes))
    failed = outcomes["picture"] == 0 or sum(outcomes.values()) > outcomes["picture"] + outcomes["reason"]
    if not failed:
        shutil.rmtree(folder)
    return int(failed)


if __name__ == "__main__":
    if len(sys.argv) != 5:
        sys.exit(__doc__)
    sys.exit(main(sys.argv[1], pathlib.Path(sys.argv[2]), int(sys.argv[3]), int(sys.argv[4])))
