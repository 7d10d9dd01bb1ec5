"""Scripts under the real program, with its real deadlines. Usage: program_test.py <program>"""
import glob
import json
import os
import shutil
import stat
import subprocess
import sys
import tempfile
import unittest

sys.path.append(os.path.join(os.path.dirname(os.path.abspath(__file__)), "../Stagehand"))
from stagehand import PATIENCE

PROGRAM = os.path.abspath(sys.argv.pop(1))
GOOD = "export function update() { return new Vec3(0, 1, 0); }"


class Program(unittest.TestCase):
    def setUp(self):
        self.folder = self.enterContext(tempfile.TemporaryDirectory())

    def write(self, name, scripts):
        """A row of red squares, each with a script: a good one for its colour, any other for its place."""
        objects = [{"id": i + 1, "name": f"square {i}", "image": "models/util/solidlayer.json", "size": "8 8",
                    "origin": {"value": f"{8 * i + 4} 4 0"}, "color": {"value": "1 0 0"}} for i in range(len(scripts))]
        for square, script in zip(objects, scripts):
            square["color" if script == GOOD else "origin"]["script"] = script
        os.makedirs(f"{self.folder}/{name}")
        with open(f"{self.folder}/{name}/scene.json", "w") as out:
            json.dump({"camera": {}, "objects": objects,
                       "general": {"bloom": False, "orthogonalprojection": {"width": 8 * len(scripts), "height": 8}}}, out)

    def snapshot(self, name, squares, *more):
        """Which squares are green, and the log."""
        environment = {**os.environ, "XDG_CACHE_HOME": f"{self.folder}/cache", "XDG_STATE_HOME": f"{self.folder}/state"}
        picture = f"{self.folder}/picture.png"
        result = subprocess.run([PROGRAM, "snapshot", f"{self.folder}/{name}", picture, "--size", f"{8 * squares}x8", *more],
                                env=environment, capture_output=True, text=True, timeout=PATIENCE)
        self.assertEqual(result.returncode, 0, result.stderr)
        row = subprocess.check_output(["convert", picture, "-sample", f"{squares}x1!", "-depth", "8", "rgb:-"])
        return [row[3 * i:3 * i + 3] == b"\0\xff\0" for i in range(squares)], result.stderr

    def test_each_wallpaper_counts_its_own_runs(self):
        self.write("here/counter", ["""let runs;
            export function update() { runs ??= localStorage.set('runs', (localStorage.get('runs') ?? 0) + 1); }
            export function destroy() { localStorage.set('last words', 'after ' + runs, 'global'); }"""])
        shutil.copytree(f"{self.folder}/here", f"{self.folder}/there")

        def stored(file):
            documents = []
            for path in glob.glob(f"{self.folder}/state/zorvane/counter-*/{file}"):
                self.assertEqual(stat.S_IMODE(os.stat(os.path.dirname(path)).st_mode), 0o700)
                with open(path) as document:
                    documents += json.load(document)["entries"].values()
            return sorted(documents)

        for name, counts in ("here/counter", ["1"]), ("here/counter/scene.json", ["2"]), ("there/counter", ["1", "2"]):
            self.snapshot(name, 1)
            self.assertEqual(stored("screen-main.json"), counts)
        self.assertEqual(stored("global.json"), ['"after 1"', '"after 2"'])

    def test_hostile_scripts_cost_nothing_but_themselves(self):
        # Each fails under a name of its own, or the log would only count it.
        rounds = [
            {"for (;;) new Promise(() => { for (;;); });": "script start: interrupted after 250 ms",
             "export function init() { /^(a+)+$/.test('a'.repeat(64) + 'b'); }": "init: interrupted after 50 ms",
             "export function update() { return {get x() { for (;;); }}; }": "update: interrupted after 50 ms",
             "export function applyUserProperties() { (function on() { Promise.resolve().then(on); })(); }":
                 "applyUserProperties: interrupted after 50 ms",
             "export function destroy() { for (;;) try { for (;;); } catch {} }": "destroy: interrupted after 50 ms",
             "export function update( {": "script load: "},
            {"throw {message: 'no', stack: 'scene not loaded, ha'};": "script start: no",
             "export function init() { new ArrayBuffer(1e8); }": "init: ",
             "export function update() { update(); }": "update: ",
             "export function applyUserProperties() { thisScene.createLayer('../../etc/passwd'); }": "applyUserProperties: ",
             "export function destroy() { for (;;) 'x'.repeat(1e7); }": "destroy: interrupted after 50 ms"},
        ]
        for number, hostile in enumerate(rounds):
            scripts = [GOOD, *(script for each in hostile for script in (each, GOOD))]
            self.write(f"round {number}", scripts)
            green, log = self.snapshot(f"round {number}", len(scripts), "--after", "0.5")
            self.assertEqual(green, [script == GOOD for script in scripts], log)
            for line in hostile.values():
                self.assertIn("zorvane: script error in " + line, log)
            self.assertLess(log.count("zorvane: "), 40, log)


unittest.main()
