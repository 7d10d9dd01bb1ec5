"""Models, put together from boxes and turned shapes."""
import math

from write_mdl import model_bytes


class Solid:
    def __init__(self):
        self.vertices, self.corners = [], []

    def quad(self, places, normals):
        """Counter-clockwise as seen from outside."""
        first = len(self.vertices)
        self.vertices += [(*place, *normal) for place, normal in zip(places, normals)]
        self.corners += [first + corner for corner in (0, 1, 2, 0, 2, 3)]
        return self

    def box(self, middle, size):
        for axis in range(3):
            for side in -1, 1:
                def turned(a, b, c): return [(a, b, c), (c, a, b), (b, c, a)][axis]
                corners = [turned(side, side * b, c) for b, c in ((-1, -1), (1, -1), (1, 1), (-1, 1))]
                self.quad([[m + s * c / 2 for m, s, c in zip(middle, size, corner)] for corner in corners],
                          4 * [turned(side, 0, 0)])
        return self

    def turned(self, foot, profile, sides):
        """Around an upright axis; the profile is radius and height, from the bottom up."""
        for (r0, y0), (r1, y1) in zip(profile, profile[1:]):
            length = math.hypot(r1 - r0, y1 - y0)
            out, up = (y1 - y0) / length, (r0 - r1) / length
            for side in range(sides):
                ring = [(math.tau * (side + step) / sides, r, y)
                        for step, r, y in ((0, r0, y0), (1, r0, y0), (1, r1, y1), (0, r1, y1))]
                self.quad([(foot[0] + r * math.sin(a), foot[1] + y, foot[2] + r * math.cos(a)) for a, r, y in ring],
                          [(out * math.sin(a), up, out * math.cos(a)) for a, _, _ in ring])
        return self

    def mesh(self, material):
        """As write_mdl.py describes one."""
        numbers = {}
        corners = [numbers.setdefault(self.vertices[corner], len(numbers)) for corner in self.corners]
        return {"material": material, "positions": [vertex[:3] for vertex in numbers],
                "normals": [vertex[3:] for vertex in numbers], "coordinates": len(numbers) * [[0, 0]],
                "triangles": [corners[i:i + 3] for i in range(0, len(corners), 3)]}

    def mdl(self, material):
        return model_bytes({"meshes": [self.mesh(material)]})
