#!/usr/bin/env python3
"""expect_pointer.py FOLDER: what the layers of layers.json hear of the pointer of track.json, as JSON.

The track has x and y in the unit square from the top left, the buttons held and whether the pointer is in the window,
for 30 frames a second. Each event is [frame, layer, name, button, x, y], measured from the layer's top left corner.
"""
import json
import math
import sys

scene = json.load(open(f"{sys.argv[1]}/layers.json"))
general, layers = scene["general"], {layer["id"]: layer for layer in scene["objects"]}
canvas = [general["orthogonalprojection"][side] for side in ("width", "height")]


def numbers(layer, key, default=""):
    return [float(word) for word in layer.get(key, default).split()]


def in_world(layer, point):
    point = [p * s for p, s in zip(point, numbers(layer, "scale", "1 1 1"))]
    for (a, b), angle in zip(((1, 2), (2, 0), (0, 1)), numbers(layer, "angles", "0 0 0")):
        point[a], point[b] = (point[a] * math.cos(angle) - point[b] * math.sin(angle),
                              point[a] * math.sin(angle) + point[b] * math.cos(angle))
    point = [p + o for p, o in zip(point, numbers(layer, "origin"))]
    return in_world(layers[layer["parent"]], point) if "parent" in layer else point


def parallax(layer, smoothed):
    while "parent" in layer:
        layer = layers[layer["parent"]]
    away = (0.5 - smoothed[0], smoothed[1] - 0.5)
    return [(numbers(layer, "origin")[i] + (away[i] * general["cameraparallaxmouseinfluence"] - 0.5) * canvas[i])
            * numbers(layer, "parallaxDepth")[i] * general["cameraparallaxamount"] for i in (0, 1)] + [0]


def minus(a, b):
    return [p - q for p, q in zip(a, b)]


def volume(a, b, c):
    return sum(a[i] * (b[(i + 1) % 3] * c[(i + 2) % 3] - b[(i + 2) % 3] * c[(i + 1) % 3]) for i in range(3))


def local(layer, pointer, smoothed):
    """Where the ray through the pointer meets the layer's plane, by Cramer's rule."""
    through, ray = [pointer[0] * canvas[0], (1 - pointer[1]) * canvas[1], 0], [0, 0, 1]
    if layer.get("perspective"):
        height = canvas[1] / 2 / math.tan(math.radians(general["perspectiveoverridefov"] / 2))
        ray = minus(through, [canvas[0] / 2, canvas[1] / 2, height])
    middle = in_world(layer, [0, 0, 0])
    right, up = (minus(in_world(layer, axis), middle) for axis in ([1, 0, 0], [0, 1, 0]))
    way = minus(minus(through, parallax(layer, smoothed)), middle)
    width, height = numbers(layer, "size")
    x = width / 2 + volume(way, up, ray) / volume(right, up, ray)
    y = height / 2 - volume(right, way, ray) / volume(right, up, ray)
    return x, y, layer.get("solid", True) and 0 <= x <= width and 0 <= y <= height


events, hovered, pressed, held, smoothed = [], set(), set(), 0, [0.5, 0.5]
for frame, (*pointer, buttons, inside) in enumerate(json.load(open(f"{sys.argv[1]}/track.json"))):
    smoothed = [at + (to - at) * (1 - general["cameraparallaxdelay"] / 3) * 10 / 30 for at, to in zip(smoothed, pointer)]
    places = {id: local(layer, pointer, smoothed) for id, layer in layers.items()}
    front = max((id for id, layer in layers.items() if layer.get("disablepropagation") and places[id][2]), default=0)
    over = {id for id in layers if inside and places[id][2] and id >= front}

    def tell(id, name, button=0):
        events.append([frame, layers[id]["name"], name, button, *places[id][:2]])

    for id in layers:
        if inside and id < front and layers[id].get("solid", True):
            continue
        if (id in over) != (id in hovered):
            hovered ^= {id}
            tell(id, "Enter" if id in over else "Leave")
        if id in over:
            tell(id, "Move")
    for button in (0, 1):
        before, now = held >> button & 1, buttons >> button & 1
        for id in layers:
            if now and not before and id in over:
                pressed.add((id, button))
                tell(id, "Down", button)
            if before and not now:
                if id in over or (id, button) in pressed:
                    tell(id, "Up", button)
                if id in over and (id, button) in pressed:
                    tell(id, "Click", button)
                pressed.discard((id, button))
    held = buttons
json.dump(events, sys.stdout)
