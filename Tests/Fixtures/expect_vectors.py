#!/usr/bin/env python3
"""expect_vectors.py: prints, as JSON, operations on random vectors and matrices with what they must give.

Each case is [name, receiver, arguments, result]. A vector or matrix is {"Vec3": [...]} or {"Mat4": [column after column]};
a receiver that is a text names the class of a static method. The results come by other roads than the library takes:
complex numbers, quaternions, elimination, and matrices kept by rows.
"""
import cmath
import json
import math
import random

random.seed(20)


def numbers(count, low=-5.0, high=5.0):
    return [random.uniform(low, high) for _ in range(count)]


def vec(v):
    return {f"Vec{len(v)}": list(v)}


def mat(rows):
    return {f"Mat{len(rows)}": [element for column in zip(*rows) for element in column]}


def dot(a, b):
    return math.fsum(x * y for x, y in zip(a, b))


def unit(v):
    return [x / math.hypot(*v) for x in v]


def cross(a, b):
    return [a[(i + 1) % 3] * b[(i + 2) % 3] - a[(i + 2) % 3] * b[(i + 1) % 3] for i in range(3)]


def times(*matrices):
    result = matrices[0]
    for b in matrices[1:]:
        result = [[dot(row, column) for column in zip(*b)] for row in result]
    return result


def diagonal(v):
    return [[x if i == j else 0 for j in range(len(v))] for i, x in enumerate(v)]


def shift(v):
    return [row[:-1] + [x] for row, x in zip(diagonal([1] * (len(v) + 1)), [*v, 1])]


def affine(columns):
    return [[*row, 0] for row in zip(*columns)] + [[0] * len(columns) + [1]]


def eliminate(rows):
    """The determinant and the inverse."""
    size, determinant = len(rows), 1
    both = [list(row) + one for row, one in zip(rows, diagonal([1] * size))]
    for i in range(size):
        pivot = max(range(i, size), key=lambda r: abs(both[r][i]))
        both[i], both[pivot] = both[pivot], both[i]
        determinant *= both[i][i] * (1 if pivot == i else -1)
        both[i] = [x / both[i][i] for x in both[i]]
        both = [row if r == i else [x - row[i] * y for x, y in zip(row, both[i])] for r, row in enumerate(both)]
    return determinant, [row[size:] for row in both]


def turn(degrees, axis):
    half = math.radians(degrees) / 2
    w, q = math.cos(half), [math.sin(half) * x for x in unit(axis)]
    turned = lambda v: [x + 2 * w * a + 2 * b for x, a, b in zip(v, cross(q, v), cross(q, cross(q, v)))]
    return affine([turned(v) for v in diagonal([1, 1, 1])])


def flat_turn(degrees):
    return [row[:3] for row in turn(degrees, [0, 0, 1])[:3]]


def euler(x, y, z):
    return times(turn(z, [0, 0, 1]), turn(y, [0, 1, 0]), turn(x, [1, 0, 0]))


def smooth(x, low, high):
    t = min(max((x - low) / (high - low), 0), 1)
    return 3 * t**2 - 2 * t**3


def vector_cases(size):
    a, b, c, k = numbers(size), numbers(size), numbers(size), random.uniform(-2, 2)
    for name, f in {"add": lambda x, y: x + y, "subtract": lambda x, y: x - y, "multiply": lambda x, y: x * y,
                    "divide": lambda x, y: x / y, "mod": lambda x, y: x % y, "min": min, "max": max,
                    "step": lambda x, y: int(x >= y)}.items():
        yield name, vec(a), [vec(b)], vec([f(x, y) for x, y in zip(a, b)])
        yield name, vec(a), [k], vec([f(x, k) for x in a])
    for name, f in {"negate": lambda x: -x, "abs": abs, "sign": lambda x: math.copysign(1, x), "round": round,
                    "floor": math.floor, "ceil": math.ceil, "fract": lambda x: x % 1, "clone": float}.items():
        yield name, vec(a), [], vec([f(x) for x in a])
    yield "length", vec(a), [], math.hypot(*a)
    yield "distance", vec(a), [vec(b)], math.dist(a, b)
    yield "dot", vec(a), [vec(b)], dot(a, b)
    yield "normalize", vec(a), [], vec(unit(a))
    yield "reflect", vec(a), [vec(b)], vec([x - 2 * dot(a, b) * y for x, y in zip(a, b)])
    yield "project", vec(a), [vec(b)], vec([dot(a, unit(b)) * y for y in unit(b)])
    yield "mix", vec(a), [vec(b), vec(c)], vec([x * (1 - t) + y * t for x, y, t in zip(a, b, c)])
    yield "clamp", vec(a), [k, vec(c)], vec([max(k, min(high, x)) for x, high in zip(a, c)])
    yield "smoothStep", vec(a), [vec(b), k], vec([smooth(x, low, k) for x, low in zip(a, b)])


def direction_cases():
    p, q, degrees = complex(*numbers(2)), complex(*numbers(2)), random.uniform(-180, 180)
    flat = lambda z: vec([z.real, z.imag])
    yield "perpendicular", flat(p), [], flat(p * -1j)
    yield "angle", flat(p), [], math.degrees(cmath.phase(p))
    yield "angleBetween", flat(p), [flat(q)], math.degrees(cmath.phase(q / p))
    yield "rotate", flat(p), [degrees], flat(p * cmath.rect(1, math.radians(degrees)))

    a, b, eta = unit(numbers(3)), unit(numbers(3)), random.uniform(0.5, 1.5)
    yield "cross", vec(a), [vec(b)], vec(cross(a, b))
    yield "angleBetween", vec(a), [vec(b)], math.degrees(math.atan2(math.hypot(*cross(a, b)), dot(a, b)))
    along = [eta * x for x in cross(b, cross(a, b))]
    bent = [0] * 3 if dot(along, along) > 1 else [x - math.sqrt(1 - dot(along, along)) * y for x, y in zip(along, b)]
    yield "refract", vec(a), [vec(b), eta], vec(bent)
    spherical = [random.uniform(1, 5), random.uniform(1, 179), degrees]
    point = [row[1] * spherical[0] for row in times(turn(-degrees, [0, 1, 0]), turn(-spherical[1], [0, 0, 1]))[:3]]
    yield "fromSpherical", "Vec3", spherical, vec(point)
    yield "toSpherical", vec(point), [], vec(spherical)


def matrix_cases(side):
    a, b, v = [numbers(side) for _ in range(side)], [numbers(side) for _ in range(side)], numbers(side)
    point, (determinant, inverse) = v[:-1], eliminate(a)
    yield "add", mat(a), [mat(b)], mat([[x + y for x, y in zip(*rows)] for rows in zip(a, b)])
    yield "subtract", mat(a), [mat(b)], mat([[x - y for x, y in zip(*rows)] for rows in zip(a, b)])
    yield "multiply", mat(a), [mat(b)], mat(times(a, b))
    yield "multiply", mat(a), [vec(v)], vec([dot(row, v) for row in a])
    yield "multiply", mat(a), [v[0]], mat(times(a, diagonal([v[0]] * side)))
    yield "transpose", mat(a), [], mat(list(zip(*a)))
    yield "determinant", mat(a), [], determinant
    yield "inverse", mat(a), [], mat(inverse)
    yield "translate", mat(a), [vec(point)], mat(times(a, shift(point)))
    yield "scale", mat(a), [vec(point)], mat(times(a, diagonal([*point, 1])))
    yield "transformPoint", mat(a), [vec(point)], vec([dot(row, [*point, 1]) for row in a[:-1]])
    yield "transformDirection", mat(a), [vec(point)], vec([dot(row, point) for row in a[:-1]])
    for column, name in enumerate(["right", "up", "forward"]):
        yield name, mat(a), [], vec([row[column] for row in a[:3]])
    axes = [row[:-1] for row in b[:-1]]
    yield "fromBasis", f"Mat{side}", [vec(axis) for axis in axes], mat(affine(axes))


def placement_cases():
    at, size, axis, up = numbers(3), [random.uniform(-3, 3), *numbers(2, 0.2, 3)], numbers(3), numbers(3)
    angles = [random.uniform(-179, 179), random.uniform(-89, 89), random.uniform(-179, 179)]
    flat = times(shift(at[:2]), flat_turn(angles[2]), diagonal([*size[:2], 1]))
    yield "compose", "Mat3", [vec(at[:2]), angles[2], vec(size[:2])], mat(flat)
    yield "decompose", mat(flat), [], {"translation": vec(at[:2]), "rotation": angles[2], "scale": vec(size[:2])}
    yield "angle", mat(flat), [], math.degrees(cmath.phase(complex(-flat[1][0], flat[0][0])))

    placed = times(shift(at), euler(*angles), diagonal([*size, 1]))
    yield "compose", "Mat4", [vec(at), vec(angles), vec(size)], mat(placed)
    yield "decompose", mat(placed), [], {"translation": vec(at), "rotation": vec(angles), "scale": vec(size)}
    yield "fromEuler", "Mat4", angles, mat(euler(*angles))
    yield "rotate", mat(placed), [angles[0], vec(axis)], mat(times(placed, turn(angles[0], axis)))
    yield "normalMatrix", mat(placed), [], mat(list(zip(*eliminate([row[:3] for row in placed[:3]])[1])))
    back = unit([x - y for x, y in zip(at, axis)])
    right = unit(cross(up, back))
    camera = times(shift(at), affine([right, cross(back, right), back]))
    yield "lookAt", "Mat4", [vec(at), vec(axis), vec(up)], mat(eliminate(camera)[1])


cases = []
for i in range(1000):
    every = [*vector_cases(2), *vector_cases(3), *vector_cases(4), *direction_cases(), *matrix_cases(3), *matrix_cases(4),
             *placement_cases()]
    cases += [every[2 * i % len(every)], every[(2 * i + 1) % len(every)]]
print(json.dumps(cases))
