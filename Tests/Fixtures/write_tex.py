#!/usr/bin/env python3
"""write_tex.py KIND PICTURE TEXTURE: packs a picture with its mip levels into a .tex file.

KIND is raw, lz4, png, jpeg, dxt1 or dxt5. The picture is read, scaled and encoded by ImageMagick, and compressed by lz4.
"""
import struct
import subprocess
import sys

FORMAT_CODES = {"dxt1": 7, "dxt5": 4}
PICTURE_TYPES = {"png": 13, "jpeg": 2}


def run(command, data=None):
    return subprocess.run(command, input=data, stdout=subprocess.PIPE, check=True).stdout


def lz4_block(data):
    """The one block of an lz4 file, without the frame around it. None when the data doesn't get smaller."""
    assert len(data) <= 4 << 20, "lz4 would make several blocks"
    frame = run(["lz4", "-q", "-9", "-B7", "--no-frame-crc", "-c"], data)
    size, = struct.unpack_from("<I", frame, 7)
    return frame[11:11 + size] if size < 1 << 31 else None


def level_bytes(kind, picture, width, height):
    resize = ["convert", picture, "-filter", "box", "-resize", f"{width}x{height}!", "-depth", "8", "-alpha", "set",
              "-strip"]
    if kind in FORMAT_CODES:
        header = 128
        return run(resize + ["-define", f"dds:compression={kind}", "-define", "dds:mipmaps=0", "dds:-"])[header:]
    return run(resize + [f"{'rgba' if kind in ('raw', 'lz4') else kind}:-"])


def write_tex(kind, picture, texture):
    width, height = map(int, run(["identify", "-format", "%w %h", picture]).split())
    levels = []
    side = (width, height)
    while min(side) >= 4:
        data = level_bytes(kind, picture, *side)
        block = lz4_block(data) if kind == "lz4" else None
        stored = block or data
        levels.append(struct.pack("<5i", *side, int(block is not None), len(data), len(stored)) + stored)
        side = (side[0] // 2, side[1] // 2)
    with open(texture, "wb") as out:
        out.write(b"TEXV0005\0TEXI0001\0")
        out.write(struct.pack("<7i", FORMAT_CODES.get(kind, 0), 2, width, height, width, height, 0))
        out.write(b"TEXB0003\0" + struct.pack("<3i", 1, PICTURE_TYPES.get(kind, -1), len(levels)) + b"".join(levels))


if __name__ == "__main__":
    write_tex(*sys.argv[1:])
