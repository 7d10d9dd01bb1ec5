"""Reads a wallpaper's files and prints the passes that must draw it. Usage: expect_graph.py <wallpaper> <assets>

A line a pass: the shader, what it samples, and its target. "screen" is the scene's picture, "own" the picture that a
layer's effects work on, "layer N" that of a hidden layer which another one shows.
"""
import json
import os
import re
import sys

folders = sys.argv[1:3]


def read(name):
    for folder in folders:
        path = os.path.join(folder, name)
        if os.path.exists(path):
            return json.load(open(path))
    raise FileNotFoundError(name)


def shown(item):
    visible = item.get("visible", True)
    return visible["value"] if isinstance(visible, dict) else visible


def sampled(name):
    layer = re.fullmatch(r"_rt_imageLayerComposite_(\d+)_a", name)
    if layer:
        return "layer " + layer[1]
    return "screen" if name in ("_rt_behind", "_rt_FullFrameBuffer", "_rt_MipMappedFrameBuffer") else name


def material(name, bound={}):
    first = read(name)["passes"][0]
    slots = dict(enumerate(map(sampled, filter(None, first.get("textures", [])))))
    slots.update(bound)
    return " ".join([first["shader"]] + [slots[slot] for slot in sorted(slots)])


def effect(used, last):
    """The passes of an effect as a layer uses it, of which the last one draws to `last`."""
    passes = read(used["file"])["passes"]
    chosen = dict(enumerate(used.get("passes", [])))
    for i, each in enumerate(passes):
        if "command" in each:
            source, target = each["source"], each["target"]
            if each["command"] == "swap":
                yield from (f"copy {source} > {target}_swap", f"copy {target} > {source}")
                source = target + "_swap"
            yield f"copy {source} > {target}"
            continue
        bound = {bind["index"]: bind["name"].replace("previous", "own") for bind in each.get("bind", [])} or {0: "own"}
        bound |= {slot: name for slot, name in enumerate(chosen.get(i, {}).get("textures", [])) if name}
        yield material(each["material"], bound) + " > " + each.get("target", last if i == len(passes) - 1 else "own")


scene = read("scene.json")
objects = {item["id"]: item for item in scene["objects"]}
for item in filter(shown, objects.values()):
    if "image" not in item:
        continue
    picture = material(read(item["image"])["material"])
    for layer in re.findall(r"layer (\d+)", picture):
        print(material(read(objects[int(layer)]["image"])["material"]), "> layer", layer)
    effects = list(filter(shown, item.get("effects", [])))
    blends = item.get("colorBlendMode", 0) not in (0, 31)  # 31 adds, which needs no look at what lies beneath
    print(picture, ">", "own" if effects or blends else "screen")
    for i, each in enumerate(effects):
        print(*effect(each, "screen" if i == len(effects) - 1 and not blends else "own"), sep="\n")
    if blends:
        print("util/effectpassthrough own screen > screen")
if scene["general"].get("bloom"):
    print("util/downsample_quarter_bloom screen > quarter")
    print("util/downsample_eighth_blur_v quarter > eighth")
    print("util/blur_h_bloom eighth > glow")
    print("util/combine_ldr screen glow > whole")
    print("copy whole > screen")
if scene["general"].get("camerafade"):
    print("util/fade > screen")
