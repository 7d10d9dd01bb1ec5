"""Makes the sounds of Examples/wind-chimes. Needs ffmpeg."""
import array
import math
import os
import random
import subprocess

RATE = 32000
FOLDER = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../Examples/wind-chimes/sounds")


def write(name, left, right):
    samples = array.array("f", (sample for frame in zip(left, right) for sample in frame))
    subprocess.run(["ffmpeg", "-v", "error", "-y", "-f", "f32le", "-ar", str(RATE), "-ac", "2", "-i", "-", "-q:a", "1",
                    "-bitexact", os.path.join(FOLDER, name)], input=samples.tobytes(), check=True)


def wind(seed, seconds=16):
    """Noise through a resonance that rises with each gust. The second round begins as the first ended: it loops."""
    count = seconds * RATE
    chance = random.Random(seed)
    noise = [chance.uniform(-1, 1) for _ in range(count)]
    low = band = 0
    heard = []
    for i in range(2 * count):
        turn = 2 * math.pi * i / count
        gust = 0.55 + 0.28 * math.sin(2 * turn + 0.4 * seed) + 0.17 * math.sin(5 * turn + 1)
        pitch = 2 * math.pi * (180 + 420 * gust) / RATE
        low += pitch * band
        band += pitch * (noise[i % count] - low - 0.9 * band)
        heard.append(0.35 * gust * low)
    return heard[count:]


def chime(strikes, side, seconds=6):
    """A free tube rings at these multiples of its note; the higher ones die sooner."""
    heard = [0.0] * (seconds * RATE)
    for number, (start, note) in enumerate(strikes):
        level = 0.09 * (1 + 0.4 * side * (-1) ** number)
        for multiple, share in ((1, 1), (1.002, 0.4), (2.756, 0.35), (5.404, 0.12)):
            for i in range(int(start * RATE), len(heard)):
                t = i / RATE - start
                fade = min(1, t * 400) * math.exp(-t * 0.9 * multiple) * min(1, seconds - i / RATE)
                heard[i] += level * share * fade * math.sin(2 * math.pi * note * multiple * t)
    return heard


write("wind.ogg", wind(1), wind(2))
D, E, G, A, B = 587.3, 659.3, 784.0, 880.0, 987.8
for number, strikes in enumerate([[(0, A), (0.45, E), (1.3, B)], [(0, D), (0.8, G)], [(0, B), (0.25, G), (0.7, A), (1.6, D)]]):
    write(f"chime-{number + 1}.ogg", chime(strikes, -1), chime(strikes, 1))
