#!/usr/bin/env python3
"""Writes model and puppet files.

write_mdl.py MODEL DESCRIPTION.json
    writes what the description says; `model_bytes` takes the same from other scripts. A description has "meshes", and
    for a puppet "bones", "targets", "links", "chains", "attachments", "animations" and "morphs". The functions
    `whole_*` below say what each of these may have, and what stands for a member that is left out.

write_mdl.py MODEL [unnamed]
    writes a skinned tube with everything that a model file can hold. What a reader should find in the file goes to the
    standard output, as JSON. With "unnamed" the animations have no name at all; otherwise their name is in the second
    place that files have for it.
"""
import json
import math
import struct
import sys

SIDES, RINGS, FRAMES = 4, 3, 2
# What a vertex may have, in the order of the file, and the bit that says so.
ATTRIBUTES = {"positions": 0x1, "positions4": 0x10000, "normals": 0x2, "tangents": 0x4, "blendIndices": 0x800000,
              "blendWeights": 0x1000000, "coordinates": 0x8, "coordinates4": 0x20, "colors": 0x8000}
TUBE_ATTRIBUTES = ["positions", "normals", "tangents", "blendIndices", "blendWeights", "coordinates"]
MORPH_NORMALS, MORPH_EXTRA, MORPH_WORDS, MORPH_MODIFIERS = 0x400, 0x800, 0x1000, 0x2000


def single(values):
    """The numbers as a file keeps them."""
    return [struct.unpack("f", struct.pack("f", value))[0] for value in values]


def matrix(angle, *place):
    c, s = math.cos(angle), math.sin(angle)
    return single([c, s, 0, 0, -s, c, 0, 0, 0, 0, 1, 0, *place, 1])


def u8(*values): return struct.pack(f"<{len(values)}B", *values)
def u16(*values): return struct.pack(f"<{len(values)}H", *(value & 0xFFFF for value in values))
def u32(*values): return struct.pack(f"<{len(values)}I", *(value & 0xFFFFFFFF for value in values))
def f32(*values): return struct.pack(f"<{len(values)}f", *map(float, values))  # takes "nan" too
def bits(value): return struct.unpack("<I", f32(value))[0]
def text(value): return value.encode() + b"\0"
def sized(data): return u32(len(data)) + data
def every(pack, values): return b"".join(pack(value) for value in values)
def format_of(names): return sum(bit for name, bit in ATTRIBUTES.items() if name in names)


def tube():
    vertices = {name: [] for name in TUBE_ATTRIBUTES}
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
        "material": "materials/tube.json", "flags": 0x3C06, "aux": True, "format": format_of(vertices),
        "bounds": single([-1, -1, 0, 1, 1, 1.4]), **vertices, "triangles": triangles,
        "coordinates2": [single([i / 7, -i]) for i in range(SIDES * RINGS)],
        "words2": [i * 1000 for i in range(SIDES * RINGS)],
        "parts": [[10 + i, i * 12, 12] for i in range(4)],
        "masks": [{"id": 7, "name": "masks/outer", "tag": 3, "outer": [1, 2], "inner": [0], "parent": -1},
                  {"id": 8, "name": "", "tag": -1, "outer": [3], "inner": [2, 1], "parent": 0}]}


def pack_mesh(mesh):
    names = [name for name in ATTRIBUTES if name in mesh]
    rows = zip(*(mesh[name] for name in names))
    pack = {"blendIndices": u32}
    data = b"".join(pack.get(name, f32)(*value) for row in rows for name, value in zip(names, row))
    second = b"".join(f32(*pair) + u32(word) for pair, word in zip(mesh["coordinates2"], mesh["words2"]))
    out = text(mesh["material"]) + u32(mesh["flags"]) + (u32(int(mesh["aux"])) if mesh["flags"] & 2 else b"")
    out += f32(*mesh["bounds"]) + u32(mesh["format"])
    index = u32 if names and len(mesh[names[0]]) >= 65536 else u16
    out += sized(data) + sized(every(lambda corners: index(*corners), mesh["triangles"]))
    out += u8(1, 1) + u16(0) + u8(0) + sized(second) if second else u8(0)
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
        out += text(bone["name"]) + u32(bone["flags"], bone["parent"]) + sized(f32(*bone["matrix"]))
        out += text(json.dumps(bone["settings"]) if "settings" in bone else "")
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
    def pack_curves(curves): return u8(bool(curves)) + every(lambda values: u32(0) + pack_curve(values), curves)

    out = u32(animation["id"], animation["word"]) + text("" if second_name else animation["name"])
    out += (text(animation["name"]) if second_name else b"") + text(animation["mode"]) + f32(animation["fps"])
    out += u32(animation["frameCount"], animation["flags"], len(animation["tracks"]))
    out += every(pack_track, animation["tracks"] + animation["targetTracks"])
    out += every(lambda curve: u32(curve["flags"]) + pack_curve(curve["values"]), animation["linkCurves"])
    out += u32(len(animation["channels"])) + every(lambda values: u32(0) + pack_curve(values), animation["channels"])
    out += pack_curves(animation["boneCurves"]) + u8(bool(animation["morphs"]))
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


def pack_morphs(sections, meshes):
    def pack_deltas(deltas): return sized(every(lambda delta: u16(*delta), deltas))
    out = b""
    for section, mesh in zip(sections, meshes):
        out += u16(len(section["targets"])) + (u32(section["word"], section["entries"]) if section["targets"] else b"")
        for target in section["targets"]:
            out += u32(*target["words"]) + text(target["name"]) + pack_deltas(target["positions"])
            out += pack_deltas(target["normals"]) if mesh["flags"] & MORPH_NORMALS else b""
            out += pack_deltas(target["extra"]) if mesh["flags"] & MORPH_EXTRA else b""
            out += sized(u16(*target["entryWords"])) if mesh["flags"] & MORPH_WORDS else b""
            out += u32(*target["modifier"]) if mesh["flags"] & MORPH_MODIFIERS else b""
    return out


def pack_model(meshes, puppet, played, shapes, second_name=False):
    out = b"MDLV0023\0" + u32(15, 0, len(meshes)) + every(pack_mesh, meshes)
    if not puppet:
        return out + b"\0"
    blocks = [(b"MDLS0004\0", pack_skeleton(puppet)), (b"MDAT0001\0", pack_attachments(puppet["attachments"])),
              (b"MDLA0006\0", u32(len(played)) + every(lambda each: pack_animation(each, second_name), played))]
    if shapes:
        blocks.append((b"MDMP0001\0", pack_morphs(shapes, meshes)))
    if all("extra" in bone for bone in puppet["bones"]):
        blocks.append((b"MDLE0001\0", sized(every(lambda bone: f32(*bone["extra"]), puppet["bones"]))))
    for stamp, body in blocks:
        out += stamp + u32(len(out) + 13 + len(body)) + body
    return out + b"\0"


def placed(thing):
    """Bones, targets and attachments have a "matrix", or lie "at" a place and are turned about z by an "angle"."""
    return {"name": "", "matrix": matrix(thing.get("angle", 0), *(list(thing.get("at", [])) + [0, 0, 0])[:3]), **thing}


def whole_mesh(mesh):
    """With "bones", one for each vertex, a vertex follows that bone alone. A part is [id, first index, count]."""
    if "bones" in mesh:
        mesh = {"blendIndices": [[bone, 0, 0, 0] for bone in mesh["bones"]],
                "blendWeights": [[1, 0, 0, 0]] * len(mesh["bones"]), **mesh}
    masks = [{"id": 0, "name": "", "tag": 0, **mask} for mask in mesh.get("masks", [])]
    return {"material": "", "flags": 0, "aux": False, "format": format_of(mesh), "bounds": [0] * 6, "triangles": [],
            "coordinates2": [], "words2": [], "parts": [], **mesh, "masks": masks}


def whole_chain(chain):
    """A link is a "path" of bones; the links that begin at the same bone make a segment."""
    segments = {}
    for link in chain["links"]:
        values = [link["path"][-1], link.get("flags", 0), bits(link.get("length", 0)), bits(link.get("minReach", 0))]
        segments.setdefault(link["path"][0], []).append({"values": values, "bones": link["path"]})
    return {"bone": next(iter(segments)), "targets": [],
            "segments": [{"bone": bone, "links": links} for bone, links in segments.items()], **chain}


def whole_skeleton(model):
    """A bone's "settings" make it swing. A link is [bone, id, source bone, flags], and two more with flag 2."""
    def posed(thing): return {"flags": 0, "reference": placed(thing)["matrix"], **placed(thing)}
    bones = [{"parent": -1, "hitBoxSize": [0, 0, 0], "hitBox": matrix(0, 0, 0, 0), **posed(bone)}
             for bone in model["bones"]]
    return {"bones": bones, "remap": list(range(len(bones))), "targets": list(map(posed, model.get("targets", []))),
            "links": model.get("links", []), "neighbourWeights": [], "neighbours": [],
            "chains": list(map(whole_chain, model.get("chains", []))),
            "attachments": list(map(placed, model.get("attachments", [])))}


def whole_animation(animation, number, puppet, mesh_count):
    """A track is a list of frames: place, angles and scale, of which the last numbers may be left out. "morphs" has,
    for each mesh, a curve for each shape. A "clip" is [source, first frame, last frame, start offset, root bone]."""
    rest = [0, 0, 0, 0, 0, 0, 1, 1, 1]

    def track(frames): return {"flags": 0, "frames": [list(frame) + rest[len(frame):] for frame in frames]}
    def padded(name, count): return (animation.get(name, []) + [[]] * count)[:count]
    def morph(curves): return {"flags": 1, "value": 0, "tracks": [
        {"morph": shape, "values": values} for shape, values in enumerate(curves) if values]}

    return {"id": number, "word": 0, "name": f"animation {number}", "mode": "loop", "fps": 1, "frameCount": 1,
            "channels": [], "extraWords": [0] * 6, "boneCurves2": [], "clip": None, "events": [], **animation,
            "flags": animation.get("flags", 0) | ("clip" in animation),
            "tracks": list(map(track, animation.get("tracks", []))),
            "targetTracks": list(map(track, padded("targetTracks", len(puppet["targets"])))),
            "linkCurves": [{"flags": 0, "values": values} for values in padded("linkCurves", len(puppet["links"]))],
            "boneCurves": padded("boneCurves", len(puppet["bones"])) if "boneCurves" in animation else [],
            "morphs": list(map(morph, padded("morphs", mesh_count))) if "morphs" in animation else []}


def whole_morphs(section):
    """The deltas of a target are in the model's units, and none is longer than the section's "scale". A "modifier" is
    [bone, rule flags, and two numbers]."""
    scale = section.get("scale", 1)

    def shares(deltas): return [[round(value / scale * 32767) for value in delta] for delta in deltas]

    def target(each):
        still = [[0, 0, 0]] * len(each["positions"])
        bone, rules, *values = each.get("modifier", [0, 0, 0, 0])
        return {"words": [0, 0], "name": each.get("name", ""), "positions": shares(each["positions"]),
                "normals": shares(each.get("normals", still)), "extra": still, "entryWords": [32767] * len(still),
                "modifier": [bone, rules, *map(bits, values)]}

    targets = list(map(target, section.get("targets", [])))
    return {"word": bits(scale), "entries": len(targets[0]["positions"]) if targets else 0, "targets": targets}


def model_bytes(model):
    meshes = list(map(whole_mesh, model["meshes"]))
    puppet = whole_skeleton(model) if "bones" in model else None
    played = [whole_animation(each, i + 1, puppet, len(meshes)) for i, each in enumerate(model.get("animations", []))]
    sections = (model["morphs"] + [{}] * len(meshes))[:len(meshes)] if "morphs" in model else []
    return pack_model(meshes, puppet, played, list(map(whole_morphs, sections)))


def write_tube(file, second_name):
    mesh, puppet = tube(), skeleton()
    played = animations("sway" if second_name else "")
    shapes = morphs()
    file.write(pack_model([mesh], puppet, played, shapes, second_name))

    # Inverse kinematics drives the last bone, and starts at the one before it.
    for animation in played:
        animation["tracks"][2]["flags"] = 3
    json.dump({"meshes": [mesh], "puppet": puppet, "animations": played, "morphs": shapes}, sys.stdout)


if __name__ == "__main__":
    with open(sys.argv[1], "wb") as output:
        if sys.argv[-1].endswith(".json"):
            with open(sys.argv[2]) as description:
                output.write(model_bytes(json.load(description)))
        else:
            write_tube(output, sys.argv[2:] != ["unnamed"])
