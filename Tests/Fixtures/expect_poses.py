#!/usr/bin/env python3
"""expect_poses.py MODEL: writes a puppet of 30 bones, and works out its poses without any of the engine.

To the standard output goes, as JSON, the "animationlayers" to play, the "step" between frames in seconds, and for each
of 1,000 frames where each bone takes a "point" of the puppet at rest. No matrices are used here: the point is carried
through the bones one by one.
"""
import json
import math
import random
import sys

from write_mdl import model_bytes, single

BONES, FRAMES, STEP, POINT = 30, 1000, 0.0137, (3, -2, 5)
chance = random.Random(7)


def numbers(count, low, high): return single([chance.uniform(low, high) for _ in range(count)])
def mix(a, b, t): return [x + (y - x) * t for x, y in zip(a, b)]
def inverse(q): return [q[0], -q[1], -q[2], -q[3]]
def turned(q, v): return product(product(q, [0, *v]), inverse(q))[1:]


def product(p, q):
    a, b, c, d = p
    e, f, g, h = q
    return [a * e - b * f - c * g - d * h, a * f + b * e + c * h - d * g,
            a * g - b * h + c * e + d * f, a * h + b * g - c * f + d * e]


def quaternion(angles):
    result = [1, 0, 0, 0]
    for axis, angle in enumerate(angles):
        about = [math.cos(angle / 2), 0, 0, 0]
        about[1 + axis] = math.sin(angle / 2)
        result = product(about, result)
    return result


def between(p, q, t):
    blended = mix(p, q if sum(a * b for a, b in zip(p, q)) >= 0 else [-a for a in q], t)
    return [a / math.hypot(*blended) for a in blended]


def animation(mode, fps, count):
    # The last bones have no track, and angles go far enough for turns to lie on opposite sides.
    tracks = [[numbers(3, -9, 9) + numbers(3, -3, 3) + numbers(3, 0.8, 1.25) for _ in range(count + 1)]
              for _ in range(BONES - chance.randrange(4))]
    return {"mode": mode, "fps": fps, "frameCount": count, "tracks": tracks}


bones = [{"parent": chance.randrange(-1, i), "at": numbers(3, -9, 9), "angle": chance.uniform(-3, 3)}
         for i in range(BONES)]
animations = [animation("loop", 8, 20), animation("mirror", 5, 7), animation("loop", 4, 60),
              {"mode": "single", "fps": 4, "frameCount": 40, "clip": [2, 13, 53, 0, -1]}]
layers = [{"animation": 1, "rate": 1.3}, {"animation": 2, "additive": True, "blend": 0.6, "rate": 0.9},
          {"animation": 4, "blend": 0.8, "blendin": True, "blendout": True, "blendtime": 3}]


def moment(layer, seconds):
    """The tracks, the place in them in frames, and the layer's weight."""
    played = animations[layer["animation"] - 1]
    count, frame, weight = played["frameCount"], seconds * layer.get("rate", 1) * played["fps"], layer.get("blend", 1)
    frame = {"loop": frame % count, "mirror": count - abs(frame % (2 * count) - count), "single": min(frame, count)}[
        played["mode"]]
    if layer.get("blendin"):
        fade = layer["blendtime"] * played["fps"]
        weight *= min(frame / fade, 1) * min((count - frame) / fade, 1)
    source, first = played.get("clip", [layer["animation"] - 1, 0])[:2]
    return animations[source]["tracks"], first + frame, weight


def local_pose(index, moments):
    rest_place, rest_turn = bones[index]["at"], quaternion([0, 0, bones[index]["angle"]])
    place, turn, scale = rest_place, rest_turn, [1, 1, 1]
    for layer, (tracks, frame, weight) in zip(layers, moments):
        if index >= len(tracks):
            continue
        a, b, t = tracks[index][int(frame)], tracks[index][int(frame) + 1], frame % 1
        own, own_turn = mix(a, b, t), between(quaternion(a[3:6]), quaternion(b[3:6]), t)
        if layer.get("additive"):
            place = [p + (o - r) * weight for p, o, r in zip(place, own, rest_place)]
            scale = [s + (o - 1) * weight for s, o in zip(scale, own[6:])]
            turn = product(turn, between([1, 0, 0, 0], product(inverse(rest_turn), own_turn), weight))
        else:
            place, scale, turn = mix(place, own, weight), mix(scale, own[6:], weight), between(turn, own_turn, weight)
    return place, turn, scale


def seen_from(index):
    point = POINT if bones[index]["parent"] < 0 else seen_from(bones[index]["parent"])
    return turned(quaternion([0, 0, -bones[index]["angle"]]), [p - a for p, a in zip(point, bones[index]["at"])])


def carried(point, index, pose):
    while index >= 0:
        place, turn, scale = pose[index]
        point = [p + t for p, t in zip(place, turned(turn, [a * s for a, s in zip(point, scale)]))]
        index = bones[index]["parent"]
    return point


with open(sys.argv[1], "wb") as file:
    mesh = {"material": "materials/white.json", "positions": [POINT], "bones": [0]}
    file.write(model_bytes({"meshes": [mesh], "bones": bones, "animations": animations}))
starts, frames = [seen_from(i) for i in range(BONES)], []
for number in range(FRAMES):
    now = [moment(layer, number * STEP) for layer in layers]
    poses = [local_pose(i, now) for i in range(BONES)]
    frames.append([round(value, 5) for i in range(BONES) for value in carried(starts[i], i, poses)])
json.dump({"animationlayers": layers, "step": STEP, "point": POINT, "frames": frames}, sys.stdout)
