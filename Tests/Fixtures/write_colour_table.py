"""write_colour_table.py EDGE SLICES TEXTURE: writes a .tex file of square slices, and its pixels to the output."""
import struct
import sys

edge, slices, path = int(sys.argv[1]), int(sys.argv[2]), sys.argv[3]
HAS_SLICES = 1 << 6
pixels = bytes((r * 7 + g * 13 + b * 29 + c * 61) % 256
               for b in range(slices) for g in range(edge) for r in range(edge) for c in range(4))
with open(path, "wb") as out:
    out.write(b"TEXV0005\0TEXI0001\0" + struct.pack("<8i", 0, HAS_SLICES, edge, edge, edge, edge, slices, 0))
    out.write(b"TEXB0003\0" + struct.pack("<3i", 1, -1, 1))
    out.write(struct.pack("<6i", edge, edge, slices, 0, 0, len(pixels)) + pixels)
sys.stdout.buffer.write(pixels)
