"""Clips through `zorvane snapshot`, beside ffmpeg and a calculation. Usage: snapshots_test.py <program>"""
import json
import math
import os
import struct
import subprocess
import sys
import tempfile
import unittest

sys.path.append(os.path.join(os.path.dirname(os.path.abspath(__file__)), "../Stagehand"))
from stagehand import PATIENCE

PROGRAM = os.path.abspath(sys.argv.pop(1))
PACK = os.path.join(os.path.dirname(os.path.abspath(__file__)), "..", "pack.py")
H264 = "-c:v libx264 -preset ultrafast -qp 1"
VP9 = "-c:v libvpx-vp9 -lossless 1 -deadline realtime"


def ffmpeg(arguments, data=None):
    return subprocess.run(["ffmpeg", "-v", "error", "-y", *arguments.split()], input=data or b"", check=True,
                          stdout=subprocess.PIPE).stdout


def rows_of(pixels, width):
    return [[pixels[x:x + 3] for x in range(y, y + 3 * width, 3)] for y in range(0, len(pixels), 3 * width)]


class Wallpaper:
    """Its layers lie one below the other at the left edge, a pixel to a pixel."""

    def __init__(self, folder):
        self.folder = os.path.join(folder, "wallpaper")
        self.environment = dict(os.environ, XDG_CACHE_HOME=folder, XDG_STATE_HOME=folder, TMPDIR=folder)
        self.layers = []
        os.makedirs(os.path.join(self.folder, "materials"))

    def clip(self, name):
        return os.path.join(self.folder, "materials", name)

    def write(self, name, document):
        with open(os.path.join(self.folder, name), "w") as file:
            json.dump(document, file)

    def show(self, texture, width, height):
        self.layers.append((texture, width, height))

    def describe(self):
        width, height = max(layer[1] for layer in self.layers), sum(layer[2] for layer in self.layers)
        objects, top = [], height
        for texture, w, h in self.layers:
            self.write(f"materials/{texture}.json", {"passes": [{"shader": "genericimage2", "textures": [texture]}]})
            self.write(f"{texture}.json", {"material": f"materials/{texture}.json", "width": w, "height": h})
            objects.append({"id": len(objects) + 1, "name": texture, "image": f"{texture}.json",
                            "origin": f"{w / 2} {top - h / 2} 0"})
            top -= h
        self.write("scene.json", {"camera": {"center": "0 0 -1", "eye": "0 0 0", "up": "0 1 0"}, "objects": objects,
                                  "general": {"orthogonalprojection": {"width": width, "height": height},
                                              "bloom": False}})
        self.write("project.json", {"type": "scene", "file": "scene.json"})
        return width, height

    def run(self, source=None):
        self.picture = self.folder + ".png"
        width, height = self.describe()
        return subprocess.run([PROGRAM, "snapshot", source or self.folder, self.picture, "--size", f"{width}x{height}"],
                              env=self.environment, capture_output=True, text=True, timeout=PATIENCE)

    def snapshot(self, source=None):
        """The rows of each layer."""
        result = self.run(source)
        assert result.returncode == 0 and not result.stderr, result
        rows = iter(rows_of(ffmpeg(f"-i {self.picture} -f rawvideo -pix_fmt rgb24 -"), self.describe()[0]))
        return {texture: [next(rows)[:width] for _ in range(height)] for texture, width, height in self.layers}


def wrapped_in_tex(clip, width, height):
    clamped, is_clip = 2, 32
    return (b"TEXV0005\0TEXI0001\0" + struct.pack("<7i", 0, clamped | is_clip, width, height, width, height, 0) +
            b"TEXB0003\0" + struct.pack("<8i", 1, -1, 1, width, height, 0, 0, len(clip)) + clip)


def stretch_sideways(path, factor):
    with open(path, "r+b") as clip:
        clip.seek(clip.read().index(b"tkhd") + 44)
        clip.write(struct.pack(">i", factor << 16))


# What the standards say of ten-bit pictures.
M1, M2, C1, C2, C3 = 2610 / 16384, 2523 / 32, 3424 / 4096, 2413 / 128, 2392 / 128
BT2020_TO_BT709 = [(1.660491, -0.587641, -0.072850), (-0.124550, 1.132900, -0.008349), (-0.018151, -0.100579, 1.118730)]


def dot(a, b):
    return sum(x * y for x, y in zip(a, b))


def pq(nits):
    p = (nits / 10000) ** M1
    return ((C1 + C2 * p) / (1 + C3 * p)) ** M2


def nits_of_pq(signal):
    p = signal ** (1 / M2)
    return 10000 * (max(p - C1, 0) / (C2 - C3 * p)) ** (1 / M1)


def nits_of_hlg(rgb):
    scene = [e * e / 3 if e <= 0.5 else (math.exp((e - 0.55991073) / 0.17883277) + 0.28466892) / 12 for e in rgb]
    return [1000 * dot(scene, (0.2627, 0.6780, 0.0593)) ** 0.2 * light for light in scene]


def rolled_off(nits, peak):
    e, white = min(pq(nits) / pq(peak), 1), pq(203) / pq(peak)
    knee = 1.5 * white - 0.5
    if e >= knee:
        t = (e - knee) / (1 - knee)
        e = (2 * t**3 - 3 * t**2 + 1) * knee + (t**3 - 2 * t**2 + t) * (1 - knee) + (3 * t**2 - 2 * t**3) * white
    return nits_of_pq(e * pq(peak))


def in_bt709(light):
    light = [dot(row, light) for row in BT2020_TO_BT709]
    y = dot(light, (0.2126, 0.7152, 0.0722))
    if min(light) < 0:
        light = [y + (channel - y) * y / (y - min(light)) if y > 0 else 0 for channel in light]
    return [max(channel / max(*light, 1), 0) for channel in light]


def shown_as(codes, transfer, peak):
    y, cb, cr = min(max((codes[0] - 64) / 876, 0), 1), (codes[1] - 512) / 896, (codes[2] - 512) / 896
    rgb = [min(max(e, 0), 1) for e in (y + 1.4746 * cr, y - 0.164553 * cb - 0.571353 * cr, y + 1.8814 * cb)]
    if transfer == "bt2020-10":
        return [255 * light ** (1 / 2.4) for light in in_bt709([e ** 2.4 for e in rgb])]
    nits = [nits_of_pq(e) for e in rgb] if transfer == "smpte2084" else nits_of_hlg(rgb)
    share = rolled_off(max(nits), peak) / max(nits) if max(nits) > 0 else 1
    return [255 * (12.92 * x if x <= 0.0031308 else 1.055 * x ** (1 / 2.4) - 0.055)
            for x in in_bt709([n * share / 203 for n in nits])]


class Snapshots(unittest.TestCase):
    def setUp(self):
        folder = tempfile.TemporaryDirectory()
        self.addCleanup(folder.cleanup)
        self.wallpaper = Wallpaper(folder.name)
        self.expected = {}

    def add_bars(self, name, how=H264, size=(112, 64), turn=0, read_as="", matrix="bt601", levels="tv"):
        path, stem = self.wallpaper.clip(name), name.split(".")[0]
        ffmpeg(f"-f lavfi -i smptebars=s=448x256:d=0.1 -pix_fmt yuv420p -vf format=rgb24,scale={size[0]}:{size[1]}"
               f":flags=neighbor:out_color_matrix={matrix}:out_range={levels} {how} {path}")
        if turn:
            os.rename(path, path + ".upright")
            copy = f"-i {path}.upright -c copy"
            # Newer versions of ffmpeg want to hear of it before the file.
            ffmpeg(f"-display_rotation -{turn} {copy} {path}" if b"-display_rotation" in ffmpeg("-h full") else
                   f"{copy} -metadata:s:v rotate={turn} {path}")
        width, height = size[::-1] if turn % 180 else size
        self.expected[stem] = rows_of(ffmpeg(f"-i {path} -frames:v 1 -vf scale=flags=accurate_rnd+full_chroma_int"
                                             f"{read_as} -f rawvideo -pix_fmt rgb24 -"), width)
        self.wallpaper.show(stem, width, height)
        return path

    def expect_bars(self, shown):
        """Edges are left out: where chroma samples lie is a matter of taste."""
        for name, rows in self.expected.items():
            flat = [(x, y) for y in range(3, len(rows) - 3, 2) for x in range(3, len(rows[0]) - 3, 2)
                    if all(rows[y + j][x + i] == rows[y][x] for i in (-3, 3) for j in (-3, 3))]
            with self.subTest(name):
                self.assertGreaterEqual(len({rows[y][x] for x, y in flat}), 7)
                self.assertLessEqual(max(abs(a - b) for x, y in flat for a, b in zip(rows[y][x], shown[name][y][x])), 3)

    def test_eight_bits_are_the_colours_of_ffmpeg(self):
        for matrix, tag in (("bt601", "smpte170m"), ("bt709", "bt709"), ("bt2020", "bt2020nc")):
            for levels in ("tv", "pc"):
                self.add_bars(f"{matrix}-{levels}.mp4", f"{H264} -colorspace {tag} -color_range {levels}",
                              matrix=matrix, levels=levels)
        self.add_bars("quicktime.mov", f"{H264} -color_range pc -colorspace bt709 -movflags write_colr",
                      matrix="bt709", levels="pc")
        self.add_bars("untagged-small.mp4")
        self.add_bars("untagged-large.mkv", size=(1026, 32), matrix="bt709", read_as=":in_color_matrix=bt709")
        self.add_bars("odd.webm", VP9, size=(113, 65))
        for turn in (90, 180, 270):
            self.add_bars(f"turned-{turn}.mp4", turn=turn)
        self.expect_bars(self.wallpaper.snapshot())

    def test_a_clip_may_lie_in_a_texture_and_in_a_package(self):
        self.add_bars("loose.webm", VP9)
        path = self.add_bars("wrapped.mp4")
        with open(path, "rb") as clip, open(self.wallpaper.clip("wrapped.tex"), "wb") as texture:
            texture.write(wrapped_in_tex(clip.read(), 112, 64))
        os.remove(path)
        self.expect_bars(self.wallpaper.snapshot())

        package = os.path.join(os.path.dirname(self.wallpaper.folder), "scene.pkg")
        subprocess.run([sys.executable, PACK, self.wallpaper.folder, package], check=True)
        self.wallpaper.environment["ZORVANE_VIDEO_SPILL_BYTES"] = "0"
        self.expect_bars(self.wallpaper.snapshot(package))

    def test_ten_bits_are_mapped_as_the_standards_say(self):
        patches = [(y, 512, 512) for y in (64, 200, 400, 573, 721, 940)] + [
            (300, 430, 700), (500, 400, 420), (250, 700, 480), (600, 490, 540), (800, 300, 560)]
        planes = [[patch[plane] for patch in patches for _ in range(side)] * side
                  for plane, side in enumerate((16, 8, 8))]
        raw = b"".join(struct.pack(f"<{len(plane)}H", *plane) for plane in planes)
        clips = {"pq": ("smpte2084", 1000), "bright": ("smpte2084", 4000), "hlg": ("arib-std-b67", 1000),
                 "wide": ("bt2020-10", 0)}
        for name, (transfer, peak) in clips.items():
            ffmpeg(f"-f rawvideo -pix_fmt yuv420p10le -s {16 * len(patches)}x16 -i - -c:v libx265 -preset ultrafast "
                   f"-x265-params log-level=none:lossless=1:ctu=16{':max-cll=4000,400' * (peak == 4000)} -vf setparams="
                   f"color_primaries=bt2020:color_trc={transfer}:colorspace=bt2020nc {self.wallpaper.clip(name)}.mp4", raw)
            self.wallpaper.show(name, 16 * len(patches), 16)
        shown = self.wallpaper.snapshot()
        for name, (transfer, peak) in clips.items():
            for index, codes in enumerate(patches):
                for got, wanted in zip(shown[name][8][16 * index + 8], shown_as(codes, transfer, peak)):
                    self.assertAlmostEqual(got, wanted, delta=1.5, msg=(name, codes))

    def test_a_clip_that_is_not_played_is_named_with_the_reason(self):
        for name, how, refuses_the_scene, reason in (
                ("old.webm", "-c:v libvpx", False, "video codec V_VP8 is not supported"),
                ("pieces.mp4", f"{H264} -movflags empty_moov", False, "fragmented MP4 not supported"),
                ("rich.mp4", f"{H264} -pix_fmt yuv444p", True, "format not supported: 4:4:4 chroma video"),
                ("wide.mp4", H264, True, "has a side of 64000 pixels")):
            ffmpeg(f"-f lavfi -i smptebars=s=64x64:d=0.04 {how} {self.wallpaper.clip(name)}")
            if name == "wide.mp4":
                stretch_sideways(self.wallpaper.clip(name), 1000)
            self.wallpaper.layers = [(name.split(".")[0], 64, 64)]
            result = self.wallpaper.run()
            self.assertRegex(result.stderr, f'texture "{name.split(".")[0]}".*{reason}')
            self.assertEqual(result.returncode != 0, refuses_the_scene, result)


if __name__ == "__main__":
    unittest.main()
