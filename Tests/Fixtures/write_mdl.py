#!/usr/bin/env python3
"""write_mdl.py MODEL [unnamed]: writes a skinned tube with everything that a model file can hold.

What a reader should find in the file goes to the standard output, as JSON. With "unnamed" the animations have no name
at all; otherwise their name is in the second place that files have for it.
"""
import json
import math
import struct
import sys

SIDES, RINGS, FRAMES = 4, 3, 2
ATTRIBUTES = ["positions", "normals", "tangents", "blendIndices", "blendWeights", "coordinates"]
FORMAT = 0x1 | 0x2 | 0x4 | 0x800000 | 0x1000000 | 0x8


def single(values):
    """The numbers as a file keeps them."""
    return [struct.unpack("f", struct.pack("f", value))[0] for value in values]


def matrix(angle, *place):
    c, s = math.cos(angle), math.sin(angle)
    return single([c, s, 0, 0, -s, c, 0, 0, 0, 0, 1, 0, *place, 1])


def u8(*values): return struct.pack(f"<{len(values)}B", *values)
def u16(*values): return struct.pack(f"<{len(values)}H", *values)
def u32(*values): return struct.pack(f"<{len(values)}I", *(value & 0xFFFFFFFF for value in values))
def f32(*values): return struct.pack(f"<{len(values)}f", *values)
def text(value): return value.encode() + b"\0"
def sized(data): return u32(len(data)) + data
def every(pack, values): return b"".join(pack(value) for value in values)


def tube():
    vertices = {name: [] for name in ATTRIBUTES}
    for ring in range(RINGS):
        for side in range(SIDES):
            angle = math.tau * side / SIDES + 0.1
            x, y = math.cos(angle), math.sin(angle)
            vertices["positions"].append(single([x, y, ring * 0.7]))
            vertices["normals"].append(single([x, y, 0]))
            vertices["tangents"].append(single([-y, x, 0, 1]))
            vertices["blendIndices"].append([ring, max(ring - 1, 0), 0, 0])
            vertices["blendWeights"].append(single([0.7, 0.3, 0, 0]))
            vertices["coordinates"].append(single([side / SIDES, ring / 3]))
    triangles = []
    for first in range(SIDES * (RINGS - 1)):
        beside = first + 1 if (first + 1) % SIDES else first + 1 - SIDES
        triangles += [[first, beside, first + SIDES], [beside, beside + SIDES, first + SIDES]]
    return {
        "material": "materials/tube.json", "flags": 0x3C06, "aux": True, "format": FORMAT,
        "bounds": single([-1, -1, 0, 1, 1, 1.4]), **vertices, "triangles": triangles,
        "coordinates2": [single([i / 7, -i]) for i in range(SIDES * RINGS)],
        "words2": [i * 1000 for i in range(SIDES * RINGS)],
        "parts": [[10 + i, i * 12, 12] for i in range(4)],
        "masks": [{"id": 7, "name": "masks/outer", "tag": 3, "outer": [1, 2], "inner": [0], "parent": -1},
                  {"id": 8, "name": "", "tag": -1, "outer": [3], "inner": [2, 1], "parent": 0}]}


def pack_mesh(mesh):
    rows = zip(*(mesh[name] for name in ATTRIBUTES))
    pack = {"blendIndices": u32}
    data = b"".join(pack.get(name, f32)(*value) for row in rows for name, value in zip(ATTRIBUTES, row))
    second = b"".join(f32(*pair) + u32(word) for pair, word in zip(mesh["coordinates2"], mesh["words2"]))
    out = text(mesh["material"]) + u32(mesh["flags"], int(mesh["aux"])) + f32(*mesh["bounds"]) + u32(mesh["format"])
    out += sized(data) + sized(every(lambda corners: u16(*corners), mesh["triangles"]))
    out += u8(1, 1) + u16(0) + u8(0) + sized(second)
    out += u8(1) + sized(every(lambda part: u32(part[0], 0, part[1], part[2]), mesh["parts"]))
    out += u32(len(mesh["masks"]))
    for mask in mesh["masks"]:
        out += u32(mask["id"], 0) + text(mask["name"]) + u32(mask["tag"])
        out += every(lambda parts: u32(len(parts), *parts), [mask["outer"], mask["inner"]])
    return out


def skeleton():
    return {
        "bones": [{"name": f"bone {i}", "flags": 2 if i else 0, "parent": i - 1, "matrix": matrix(i, 0, 0, 0.7),
                   "reference": matrix(-i, 1, i, 0), "hitBoxSize": single([0.1, i, 2]),
                   "hitBox": matrix(0.5, i, i, i), "extra": matrix(2, 0, i, 0)} for i in range(RINGS)],
        "remap": [2, 0, 1],
        "targets": [{"name": "hand", "bone": 2, "flags": 5, "matrix": matrix(1, 1, 2, 3),
                     "reference": matrix(2, 3, 2, 1)}],
        "links": [[1, 77, 0, 0, 0, 0], [2, 78, 1, 2, 9, 0.5]],
        "neighbourWeights": single([0.1, 0.2]),
        "neighbours": [[[0, 1, 2, 3]], [[1, 4, 5, 6], [2, 7, 8, 9]]],
        "chains": [{"bone": 1, "targets": [0],
                    "segments": [{"bone": 2, "links": [{"values": [1, 2, 3, 4], "bones": [0, 2]}]}]}],
        "attachments": [{"bone": 2, "name": "hat", "matrix": matrix(0.25, 0, 1, 0)}]}


def pack_skeleton(puppet):
    bones, targets = puppet["bones"], puppet["targets"]
    out = u16(len(bones), 0)
    for bone in bones:
        out += text(bone["name"]) + u32(bone["flags"], bone["parent"]) + sized(f32(*bone["matrix"])) + text("")
    out += u16(len(targets))
    for target in targets:
        out += text(target["name"]) + u32(target["bone"], target["flags"]) + f32(*target["matrix"])
    out += u8(1) + every(lambda posed: f32(*posed["reference"]), bones + targets)
    out += u32(len(puppet["links"]))
    for link in puppet["links"]:
        out += u32(*link[:4]) + (u32(link[4]) + f32(link[5]) if link[3] & 2 else b"")
    out += u16(len(puppet["neighbours"])) + f32(*puppet["neighbourWeights"])
    for neighbours in puppet["neighbours"]:
        out += u16(len(neighbours)) + every(lambda each: u32(each[0]) + f32(*each[1:]), neighbours)
    out += u16(len(puppet["chains"]))
    for chain in puppet["chains"]:
        out += u32(chain["bone"], len(chain["targets"]), *chain["targets"]) + u16(len(chain["segments"]))
        for segment in chain["segments"]:
            out += u32(segment["bone"]) + u16(len(segment["links"]))
            for link in segment["links"]:
                out += u32(*link["values"]) + u16(len(link["bones"])) + u32(*link["bones"])
    out += u8(1) + every(lambda bone: f32(*bone["hitBoxSize"], *bone["hitBox"]), bones)
    return out + u8(1) + u32(*puppet["remap"]) + u8(1) + u32(*[0] * len(bones))


def pack_attachments(attachments):
    return u16(len(attachments)) + every(
        lambda each: u16(each["bone"]) + text(each["name"]) + f32(*each["matrix"]), attachments)


def animations(name):
    def track(seed):
        return {"flags": 0, "frames": [single([seed, frame, 0.1, 0, 0, frame / 9, 1, 1, 1])
                                       for frame in range(FRAMES + 1)]}

    def curve(start): return single([start + frame / 3 for frame in range(FRAMES + 1)])

    def animation(number, mode, flags):
        return {"id": number, "word": 4, "name": name, "mode": mode, "fps": 30, "frameCount": FRAMES, "flags": flags,
                "tracks": [track(number + bone) for bone in range(RINGS)], "targetTracks": [track(9)],
                "linkCurves": [{"flags": 1, "values": curve(0)}, {"flags": 0, "values": []}],
                "channels": [curve(1)], "boneCurves": [curve(bone) for bone in range(RINGS)],
                "morphs": [{"flags": 1, "value": 0.5, "tracks": [{"morph": 1, "values": curve(2)}]}],
                "extraWords": [1, 2, 3, 4, 5, -6], "boneCurves2": [curve(3), [], curve(4)],
                "clip": [0, 1, 2, -3, 1] if flags & 1 else None, "events": [{"frame": 1, "name": "step"}]}

    return [animation(1, "mirror", 0), animation(2, "single", 1)]


def pack_animation(animation, second_name):
    def pack_track(track):
        return u32(track["flags"]) + sized(every(lambda frame: f32(*frame), track["frames"]))

    def pack_curve(values): return sized(f32(*values))
    def pack_curves(curves): return u8(1) + every(lambda values: u32(0) + pack_curve(values), curves)

    out = u32(animation["id"], animation["word"]) + text("")
    out += (text(animation["name"]) if second_name else b"") + text(animation["mode"]) + f32(animation["fps"])
    out += u32(animation["frameCount"], animation["flags"], len(animation["tracks"]))
    out += every(pack_track, animation["tracks"] + animation["targetTracks"])
    out += every(lambda curve: u32(curve["flags"]) + pack_curve(curve["values"]), animation["linkCurves"])
    out += u32(len(animation["channels"])) + every(lambda values: u32(0) + pack_curve(values), animation["channels"])
    out += pack_curves(animation["boneCurves"]) + u8(1)
    for mesh in animation["morphs"]:
        out += u32(mesh["flags"]) + f32(mesh["value"]) + u16(len(mesh["tracks"]))
        out += every(lambda track: u16(track["morph"]) + pack_curve(track["values"]), mesh["tracks"])
    out += u32(*animation["extraWords"]) + pack_curves(animation["boneCurves2"])
    if animation["clip"]:
        out += u16(animation["clip"][0]) + u32(*animation["clip"][1:])
    return out + u32(len(animation["events"])) + every(
        lambda event: u32(event["frame"]) + text(event["name"]), animation["events"])


def morphs():
    def deltas(seed): return [[seed, i, 65535 - i] for i in range(SIDES)]
    return [{"word": 6, "entries": SIDES, "targets": [
        {"words": [i, -i], "name": f"morph {i}", "positions": deltas(i), "normals": deltas(i + 10),
         "extra": deltas(i + 20), "entryWords": [5, 6, 7, 8], "modifier": [i, 1, 2, 3]} for i in range(2)]}]


def pack_morphs(sections):
    def pack_deltas(deltas): return sized(every(lambda delta: u16(*delta), deltas))
    out = b""
    for section in sections:
        out += u16(len(section["targets"])) + u32(section["word"], section["entries"])
        for target in section["targets"]:
            out += u32(*target["words"]) + text(target["name"]) + pack_deltas(target["positions"])
            out += pack_deltas(target["normals"]) + pack_deltas(target["extra"]) + sized(u16(*target["entryWords"]))
            out += u32(*target["modifier"])
    return out


def write_mdl(path, second_name):
    mesh, puppet = tube(), skeleton()
    played = animations("sway" if second_name else "")
    shapes = morphs()
    out = b"MDLV0023\0" + u32(15, 0, 1) + pack_mesh(mesh)
    for stamp, body in [
            (b"MDLS0004\0", pack_skeleton(puppet)), (b"MDAT0001\0", pack_attachments(puppet["attachments"])),
            (b"MDLA0006\0", u32(len(played)) + every(lambda each: pack_animation(each, second_name), played)),
            (b"MDMP0001\0", pack_morphs(shapes)),
            (b"MDLE0001\0", sized(every(lambda bone: f32(*bone["extra"]), puppet["bones"])))]:
        out += stamp + u32(len(out) + 13 + len(body)) + body
    with open(path, "wb") as file:
        file.write(out + b"\0")

    # Inverse kinematics drives the last bone, and starts at the one before it.
    for animation in played:
        animation["tracks"][2]["flags"] = 3
    json.dump({"meshes": [mesh], "puppet": puppet, "animations": played, "morphs": shapes}, sys.stdout)


if __name__ == "__main__":
    write_mdl(sys.argv[1], sys.argv[2:] != ["unnamed"])
