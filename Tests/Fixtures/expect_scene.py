#!/usr/bin/env python3
"""expect_scene.py WALLPAPER: what its scene should be, read from the files alone, for a flat scene.

A line each for the canvas, the fixed render targets and the cameras, then the layers as they hang in the tree, each with
its place and whether it shows.
"""
import json
import sys

folder = sys.argv[1]


def read(path):
    try:
        with open(f"{folder}/{path}") as file:
            return json.load(file)
    except FileNotFoundError:
        return None


def numbers(text, default):
    return [float(n) for n in text.split()] if isinstance(text, str) else default


def line(*parts):
    print(*(f"{p:g}" if isinstance(p, (int, float)) else p for p in parts))


scene = read("scene.json")
properties = {k: p["value"] for k, p in read("project.json")["general"]["properties"].items()}
objects = [o for o in scene["objects"] if o.get("id")]


def shows(o):
    visible = o.get("visible", True)
    if not isinstance(visible, dict):
        return visible
    user = visible.get("user")
    if isinstance(user, dict):
        return str(properties[user["name"]]) == user["condition"]
    return bool(properties[user]) if user else visible["value"]


def model(o):
    return read(o["image"]) if "image" in o else None


def broken(o):
    return "image" in o and read(model(o)["material"]) is None


objects = [o for o in objects if not broken(o)]

general = scene["general"]
projection = general["orthogonalprojection"]
width, height = projection.get("width"), projection.get("height")
if projection.get("auto"):
    sizes = [(m["width"], m["height"]) for m in map(model, filter(shows, objects)) if m]
    width, height = max(sizes, key=lambda s: s[0] * s[1])
zoom = general.get("zoom", 1)
line("canvas", width, height, *numbers(general["clearcolor"], None))
view = int(width / zoom), int(height / zoom)
for target, part in ("_rt_default", 1), ("_rt_4FrameBuffer", 4), ("_rt_8FrameBuffer", 8), ("_rt_Bloom", 8):
    line("target", target, view[0] // part, view[1] // part)
line("camera effect", 2, 2, 0, 0)
line("camera global", *view, width / 2, height / 2)
line("camera fullscreen", width, height, width / 2, height / 2)

names = [o["name"] for o in objects if "light" not in o]
by_id = {o["id"]: o for o in objects}


def circular(o):
    seen, at = set(), o
    while at and at["id"] not in seen:
        seen.add(at["id"])
        at = by_id.get(at.get("parent"))
        if at is o:
            return True
    return False


def show(parent, depth):
    for o in objects:
        own = None if circular(o) else o.get("parent")
        if own != parent:
            continue
        name = o["name"]
        if names.count(name) > ("light" not in o):
            name = f"__we_{'light' if 'light' in o else 'layer'}_{o['id']}"
        line("-" * depth, name, *numbers(o.get("origin"), [0, 0, 0]), "shown" if shows(o) else "hidden")
        show(o["id"], depth + 1)


show(None, 1)
