#!/usr/bin/env python3
"""build_hall.py: writes the models of Examples/moonlit-hall anew. The hall runs along -z, and is measured in metres."""
import math
import os

from plain_mdl import Solid

MODELS = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../Examples/moonlit-hall/models")
NAVE, AISLE = 3.4, 6.4  # from the middle to the columns, and to the wall
BAY, BAYS, FRONT = 2.8, 8, 3.0
SPRING, EAVES = 4.4, 6.2  # where the arches and the vault begin
BACK = FRONT - BAY * BAYS


def face(solid, places, normal, normals=None):
    """A quad that shows to the side of its normal."""
    u, v = ([b - a for a, b in zip(places[i], places[i + 2])] for i in (0, 1))
    turn = sum((u[i - 2] * v[i - 1] - u[i - 1] * v[i - 2]) * normal[i] for i in range(3))
    order = 1 if turn > 0 else -1
    solid.quad(places[::order], (normals or 4 * [normal])[::order])


def arch(solid, place, radius, spring, top, depth, steps=10):
    """The wall above a round opening. place(along, up, across) says where it stands."""
    def way(*vector): return [a - b for a, b in zip(place(*vector), place(0, 0, 0))]
    for step in range(steps):
        rim = [(math.cos(math.pi * i / steps), math.sin(math.pi * i / steps)) for i in (step, step + 1)]
        (a, low_a), (b, low_b) = ((radius * x, spring + radius * y) for x, y in rim)
        inward = [way(-x, -y, 0) for x, y in rim]
        face(solid, [place(a, low_a, -depth), place(b, low_b, -depth), place(b, low_b, depth), place(a, low_a, depth)],
             inward[0], inward + inward[::-1])
        for side in -depth, depth:
            face(solid, [place(a, low_a, side), place(b, low_b, side), place(b, top, side), place(a, top, side)],
                 way(0, 0, side / depth))


def hall():
    """What throws shadows is drawn seven more times a frame, so the carvings, whose shadows nobody misses, are apart."""
    stone, carvings = Solid(), Solid()
    for x in -NAVE, NAVE:
        for bay in range(BAYS + 1):
            z = FRONT - BAY * bay
            stone.box((x, 0.14, z), (1.06, 0.28, 1.06)).turned((x, 0, z), [(0.375, 0.28), (0.315, SPRING)], 12)
            carvings.turned((x, 0, z), [(0.48, 0.28), (0.48, 0.4), (0.36, 0.53)], 12)
            carvings.turned((x, 0, z), [(0.32, 3.8), (0.5, 4.2)], 12).box((x, 4.3, z), (1.1, 0.2, 1.1))
            arcade = stone if x < 0 else carvings
            arcade.box((x, (SPRING + EAVES) / 2, z), (0.8, EAVES - SPRING, 0.9))
            if bay < BAYS:
                arch(arcade, lambda a, y, c: (x + c, y, z - BAY / 2 + a), BAY / 2 - 0.45, SPRING, EAVES, 0.4, 8)
        stone.box((x, EAVES + 0.1, (FRONT + BACK) / 2), (1.1, 0.2, FRONT - BACK))
    arch(carvings, lambda a, y, c: (a, y, (FRONT + BACK) / 2 + c), NAVE - 0.4, EAVES, 10, (FRONT - BACK) / 2, 14)
    stone.box((-NAVE, 8.2, (FRONT + BACK) / 2), (0.7, 3.8, FRONT - BACK))
    stone.box((0, 10.2, (FRONT + BACK) / 2), (2 * NAVE + 1, 0.4, FRONT - BACK))
    stone.box((AISLE, 3.2, (FRONT + BACK) / 2), (0.4, 6.4, FRONT - BACK))
    stone.box(((NAVE + AISLE) / 2, EAVES + 0.3, (FRONT + BACK) / 2), (AISLE - NAVE, 0.2, FRONT - BACK))
    # The far wall, with a gate.
    arch(stone, lambda a, y, c: (a, y, BACK + c), 1.5, 4.6, 10, 0.3, 14)
    stone.box((-2.45, 5, BACK), (1.9, 10, 0.6)).box((4.05, 5, BACK), (5.1, 10, 0.6))
    return {"hall": stone, "carvings": carvings}


def lantern():
    """It hangs from its origin."""
    iron = Solid().box((0, -2.9, 0), (0.02, 5.8, 0.02))
    iron.turned((0, -6.3, 0), [(0.27, 0.26), (0.25, 0.3), (0.07, 0.46), (0, 0.58)], 6)
    iron.turned((0, -6.3, 0), [(0, 0.25), (0.27, 0.26)], 6)
    iron.turned((0, -6.3, 0), [(0, -0.4), (0.05, -0.31), (0.21, -0.26), (0.21, -0.23), (0, -0.23)], 6)
    for bar in range(6):
        iron.box((0.19 * math.sin(math.tau * bar / 6), -6.29, 0.19 * math.cos(math.tau * bar / 6)), (0.022, 0.52, 0.022))
    return iron


for name, solid in {**hall(), "lantern": lantern(),
                    "glass": Solid().turned((0, -6.3, 0), [(0.18, -0.23), (0.18, 0.25)], 6),
                    "floor": Solid().box((1.2, -0.1, (FRONT + BACK) / 2), (10.6, 0.2, FRONT - BACK + 0.8)),
                    # It stands close behind the columns, so that the moon's glow is seen in the hall and not outside.
                    "sky": Solid().box((2, 0, -8), (12.4, 30, 24.4))}.items():
    with open(f"{MODELS}/{name}.mdl", "wb") as file:
        file.write(solid.mdl(f"materials/{'hall' if name == 'carvings' else name}.json"))
