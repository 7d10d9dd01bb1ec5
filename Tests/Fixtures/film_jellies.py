#!/usr/bin/env python3
"""film_jellies.py: makes the clip of Examples/moon-jellies anew. All that moves in it repeats after four seconds.

Every animal is a cloud of points of light; ffmpeg lets them glow, and puts the water behind them.
"""
import os
import random
import subprocess
import tempfile
from array import array
from math import cos, exp, hypot, pi, sin, tau

CLIP = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../Examples/moon-jellies/materials/jellies.mp4")
WIDTH, HEIGHT, FRAMES = 1280, 720, 120
ICE, ROSE = (0.30, 0.72, 1.0), (1.0, 0.36, 0.78)

# Place, radius, lean, phase and brightness.
JELLIES = [(800, 235, 128, 0.30, 0.0, 1.0), (370, 345, 78, -0.22, 0.45, 0.75), (1120, 470, 46, 0.12, 0.7, 0.45),
           (165, 150, 32, 0.35, 0.2, 0.3), (560, 105, 22, -0.3, 0.85, 0.22)]


def bell(around, down, time):
    """A point of the bell, from its top (0) to its rim (1), in radii. The stroke runs from the top down."""
    stroke = sin(tau * time - 1.6 * down)
    angle = down * (1.62 + 0.14 * stroke)
    radius = sin(angle) * (1 - 0.13 * stroke * down) * (1 + 0.025 * down**4 * cos(16 * around))
    height = -0.68 * cos(angle) * (1 + 0.1 * stroke)
    return radius * cos(around), height - 0.24 * radius * sin(around)


def points_of_jelly(time, steps):
    """Place, colour and strength; lines have `steps` points to a radius."""
    for ring in range(1, steps):
        down = ring / steps
        count = int(4 * steps * sin(down * 1.5)) + 6
        for i in range(count):
            around = tau * (i + 0.618 * ring) / count
            canal = exp(-12 * sin(8 * around) ** 2) * down
            yield *bell(around, down, time), ICE, 0.075 + 0.2 * canal + 0.55 * down**40
    for leaf in range(4):
        for i in range(4 * steps):
            turn, way = tau * i / (4 * steps), tau * (leaf + 0.35) / 4
            x, z = 0.25 * cos(way) + 0.15 * cos(turn), 0.25 * sin(way) + 0.15 * sin(turn)
            squeeze = 1 - 0.06 * sin(tau * time - 0.5)
            yield x * squeeze, -0.36 - 0.42 * z + 0.03 * sin(7.3 * i), ROSE, 0.55
    for thread in range(26):
        around, length = tau * thread / 26, 1.7 + 1.1 * sin(2.4 * thread) ** 2
        for i in range(int(length * steps * 1.3)):
            along = i / (steps * 1.3)
            x, y = bell(around, 1, time - 0.3 * along)
            sway = 0.075 * along * sin(tau * time - 2.4 * along + 0.7 * thread)
            yield x * (0.62 + 0.38 * exp(-along)) + sway, y + along, ICE, 0.55 * (1 - along / length) ** 1.2
    for arm in range(4):
        for i in range(5 * steps):
            along = 2.3 * i / (5 * steps)
            x = (arm - 1.5) * (0.06 + 0.04 * along) + 0.1 * along * sin(tau * time - 2.2 * along + 1.7 * arm)
            frill = 0.085 * sin(pi * along / 2.3) * sin(19 * along + 2 * arm - tau * time)
            for part in (0.2, 0.4, 0.6, 0.8, 1):
                yield x + part * frill, along - 0.25 + 0.4 * part * abs(frill), ROSE, 0.27 * part * (1 - along / 2.5)


def shine(planes, x, y, colour, strength):
    if not (0 <= x < WIDTH - 1 and 0 <= y < HEIGHT - 1):
        return
    at, right, low = int(y) * WIDTH + int(x), x % 1, y % 1
    for texel, share in ((at, (1 - right) * (1 - low)), (at + 1, right * (1 - low)), (at + WIDTH, (1 - right) * low),
                         (at + WIDTH + 1, right * low)):
        for plane, part in zip(planes, colour):
            plane[texel] += (1 - plane[texel]) * min(part * strength * share, 1)


def picture(time):
    red, green, blue = planes = [array("f", bytes(4 * WIDTH * HEIGHT)) for _ in range(3)]
    for x0, y0, radius, lean, phase, brightness in JELLIES:
        rise = 0.07 * cos(tau * (time + phase))
        for x, y, colour, strength in points_of_jelly(time + phase, int(0.8 * radius)):
            x, y = radius * x, radius * (y + rise)
            shine(planes, x0 + x * cos(lean) - y * sin(lean), y0 + x * sin(lean) + y * cos(lean), colour,
                  1.8 * brightness * strength)
    motes = random.Random(7)
    for _ in range(260):
        turn = tau * (time + motes.random())
        shine(planes, motes.uniform(0, WIDTH) + 5 * cos(turn), motes.uniform(0, HEIGHT) + 3 * sin(turn), ICE,
              3 * motes.random() ** 3 * (0.65 + 0.35 * sin(turn)))
    return green.tobytes() + blue.tobytes() + red.tobytes()


def water():
    light = [exp(-2.3 * hypot(0.8 * (x / WIDTH - 0.62), y / HEIGHT + 0.1)) for y in range(HEIGHT) for x in range(WIDTH)]
    return b"".join(array("f", (deep + shallow * share for share in light)).tobytes()
                    for deep, shallow in ((0.02, 0.30), (0.08, 0.48), (0.005, 0.03)))


RAW = ["-f", "rawvideo", "-pix_fmt", "gbrpf32le", "-s", f"{WIDTH}x{HEIGHT}", "-r", "30", "-i"]
FILTERS = ("[0]gblur=0.8,split=3[sharp][a][b];[a]gblur=6:3[near];[b]gblur=34:3[far];"
           "[sharp][near]blend=all_mode=screen:all_opacity=0.7[lit];[lit][far]blend=all_mode=screen[glowing];"
           "[glowing][1]blend=all_mode=screen,format=gbrpf32le,"
           "scale=out_color_matrix=bt709:flags=accurate_rnd+bitexact,format=yuv420p")

if __name__ == "__main__":
    with tempfile.NamedTemporaryFile() as behind:
        behind.write(water())
        behind.flush()
        encoder = subprocess.Popen(
            ["ffmpeg", "-v", "error", "-y", *RAW, "-", *RAW, behind.name, "-filter_complex", FILTERS, "-c:v", "libx264",
             "-preset", "slow", "-crf", "23", "-aq-mode", "3", "-colorspace", "bt709", "-movflags", "faststart", CLIP],
            stdin=subprocess.PIPE)
        for frame in range(FRAMES):
            encoder.stdin.write(picture(frame / FRAMES))
        encoder.stdin.close()
        raise SystemExit(encoder.wait())
