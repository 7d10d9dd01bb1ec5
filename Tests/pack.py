#!/usr/bin/env python3
"""pack.py FOLDER PACKAGE: packs the files of a folder into a wallpaper package."""
import os
import struct
import sys


def pack(folder, package):
    names = sorted(
        os.path.relpath(os.path.join(path, name), folder) for path, _, files in os.walk(folder) for name in files)
    sizes = [os.path.getsize(os.path.join(folder, name)) for name in names]
    with open(package, "wb") as out:
        version = b"PKGV0019"
        out.write(struct.pack("<I", len(version)) + version + struct.pack("<I", len(names)))
        offset = 0
        for name, size in zip(names, sizes):
            encoded = name.encode()
            out.write(struct.pack("<I", len(encoded)) + encoded + struct.pack("<II", offset, size))
            offset += size
        for name in names:
            with open(os.path.join(folder, name), "rb") as file:
                out.write(file.read())


if __name__ == "__main__":
    pack(sys.argv[1], sys.argv[2])
