"""Small scenes, and what casting rays and the formulas of Assets/README.md say that they look like."""
import math
from collections import Counter
from math import inf

from stage import HEIGHT, WIDTH


def add(a, b): return a[0] + b[0], a[1] + b[1], a[2] + b[2]
def sub(a, b): return a[0] - b[0], a[1] - b[1], a[2] - b[2]
def times(a, s): return a[0] * s, a[1] * s, a[2] * s
def dot(a, b): return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
def cross(a, b): return a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]
def length(a): return math.sqrt(dot(a, a))
def unit(a): return times(a, 1 / (length(a) or 1))
def clamp(x): return min(max(x, 0), 1)
def mix(a, b, t): return add(times(a, 1 - t), times(b, t))
def shown(colour): return tuple(round(255 * clamp(part)) for part in colour)


class Box:
    roughness, metallic, lit = 0.7, 0, True

    def __init__(self, middle, size, paint=(1, 1, 1), mirror=False, material={}, **more):
        self.middle, self.size, self.paint, self.mirror, self.material, self.more = middle, size, paint, mirror, material, more
        self.sides = [(m - s / 2, m + s / 2) for m, s in zip(middle, size)]
        self.casts = more.get("castshadow", True) is not False

    def document(self, wallpaper, number):
        material = ({"shader": "mirror", "textures": ["_rt_Reflection"]} if self.mirror else
                    {"shader": "lit", "constantshadervalues": {"paint": self.paint}})
        return {"model": wallpaper.box(f"box{number}", self.size, self.material or material), "origin": self.middle}

    def colour(self, place):
        return self.paint

    def meet(self, start, ray):
        """How far along the ray, and the normal there."""
        near, far, entered = -inf, inf, 0
        for axis, (low, high) in enumerate(self.sides):
            if ray[axis] == 0:
                if not low <= start[axis] <= high: return None
                continue
            a, b = (low - start[axis]) / ray[axis], (high - start[axis]) / ray[axis]
            if a > b: a, b = b, a
            if a > near: near, entered = a, axis
            if b < far: far = b
        if not 0 < near <= far: return None
        return near, tuple(-math.copysign(1, ray[axis]) if axis == entered else 0 for axis in range(3))


class Card:
    """An image layer, turned about its upright axis. Its upper half may have a colour of its own."""
    mirror = casts = False

    def __init__(self, middle, size, paint=(1, 1, 1), top=None, turn=0, pixels=(32, 32), lit=True, roughness=0.7,
                 metallic=0, material={}, **more):
        vars(self).update({name: value for name, value in locals().items() if name != "self"})
        self.right, self.normal = (math.cos(turn), 0, -math.sin(turn)), (math.sin(turn), 0, math.cos(turn))

    def document(self, wallpaper, number):
        width, height = self.pixels
        rows = [width * [self.top if self.top and y < height / 2 else self.paint] for y in range(height)]
        material = {"combos": {"LIGHTING": int(self.lit)}, "blending": "normal", "cullmode": "nocull",
                    "depthtest": "enabled", "depthwrite": "enabled",
                    "constantshadervalues": {"roughness": self.roughness, "metallic": self.metallic}}
        return {"image": wallpaper.card(f"card{number}", rows, {**material, **self.material}), "origin": self.middle,
                "size": (64, 48), "scale": (self.size[0] / 64, self.size[1] / 48, 1), "angles": (0, self.turn, 0)}

    def colour(self, place):
        return self.top if self.top and place[1] > self.middle[1] else self.paint

    def meet(self, start, ray):
        facing = dot(ray, self.normal)
        along = dot(sub(self.middle, start), self.normal) / facing if facing else -1
        inside = sub(add(start, times(ray, along)), self.middle)
        if along <= 0 or abs(dot(inside, self.right)) > self.size[0] / 2 or abs(inside[1]) > self.size[1] / 2: return None
        return along, times(self.normal, -math.copysign(1, facing))


class Light:
    """`cookie` gives the colour for x to the right and y upwards, from -1 to 1."""

    def __init__(self, kind, place=(0, 0, 0), towards=(1, 0, 0), colour=(1, 1, 1), intensity=1, radius=10, exponent=1,
                 cone=(25, 35), shadow=False, glow=0, end=(2, 0, 0), cascades=(3, 10, 100), cookie=None, **more):
        vars(self).update({name: value for name, value in locals().items() if name != "self"})
        self.axis = x, y, z = unit(towards)
        self.angles = 0, -math.asin(z), math.atan2(y, x)
        self.up = -math.sin(self.angles[2]), math.cos(self.angles[2]), 0
        self.right = cross(self.axis, self.up)

    def document(self, wallpaper, number):
        return {"light": self.kind, "origin": self.place, "angles": self.angles, "color": self.colour,
                "intensity": self.intensity, "radius": self.radius, "exponent": self.exponent, "innercone": self.cone[0],
                "outercone": self.cone[1], "castshadow": self.shadow, "castvolumetrics": self.glow > 0,
                "density": self.glow, "volumetricsexponent": 1, "controlpoint": self.end, "usecookie": bool(self.cookie),
                **{f"cascadedistance{i}": distance for i, distance in enumerate(self.cascades)}}

    def source(self, place):
        """The point that lights the place."""
        if self.kind == "ldirectional": return sub(place, times(self.axis, 1e4))
        if self.kind != "ltube": return self.place
        return add(self.place, times(self.end, clamp(dot(sub(place, self.place), self.end) / dot(self.end, self.end))))

    def arriving(self, place, radius=None, exponent=None):
        colour = times(self.colour, self.intensity)
        if self.kind == "ldirectional": return colour
        way = sub(place, self.source(place))
        colour = times(colour, clamp(1 - length(way) / (radius or self.radius)) ** (exponent or self.exponent))
        if self.kind != "lspot": return colour
        inner, outer = map(math.radians, self.cone)
        if self.cookie:
            half = dot(way, self.axis) * math.tan(outer)
            x, y = dot(way, self.right), dot(way, self.up)
            if max(abs(x), abs(y)) >= half: return 0, 0, 0
            return tuple(a * b for a, b in zip(colour, self.cookie(x / half, y / half)))
        within = clamp((dot(unit(way), self.axis) - math.cos(outer)) / (math.cos(inner) - math.cos(outer)))
        return times(colour, within * within * (3 - 2 * within))

    def texel(self, place, scene, tile):
        """Which picture of the light holds the place, and the two steps of one texel in it there."""
        way = sub(place, self.place)
        if self.kind == "lspot":
            size = 2 * math.tan(math.radians(self.cone[1])) * dot(way, self.axis) / tile
            return 0, times(self.right, size), times(self.up, size)
        if self.kind == "lpoint":
            axis = max(range(3), key=lambda i: abs(way[i]))
            across, up = [((0, 0, 1), (0, 1, 0)), ((1, 0, 0), (0, 0, 1)), ((1, 0, 0), (0, 1, 0))][axis]
            side = 2.1 * abs(way[axis])
            return 2 * axis + (way[axis] < 0), times(across, side / (tile // 2)), times(up, side / (tile // 3))
        for cascade, extent in enumerate(self.cascades):
            ahead = sub(scene.forward, times(self.axis, dot(scene.forward, self.axis) / 2))
            middle = add(scene.eye, times(ahead, extent / 2)) if scene.eye else (
                WIDTH / 2 + ahead[0] * extent / 2, HEIGHT / 2 + ahead[1] * extent / 2, 0)
            away = sub(place, middle)
            if max(abs(dot(away, self.right)), abs(dot(away, self.up))) < extent * (0.5 - 4 / tile): break
        return cascade, times(self.right, extent / tile), times(self.up, extent / tile)


def reflected(thing, colour, normal, to_light, to_eye):
    between = unit(add(to_light, to_eye))
    facing, square = clamp(dot(normal, between)), clamp(dot(to_light, between))
    width = max(thing.roughness ** 2, 0.01)
    highlight = (width / (facing ** 2 * (width ** 2 - 1) + 1)) ** 2 / (4 * max(square ** 2, 0.1))
    mirrored = mix(mix((0.04, 0.04, 0.04), colour, thing.metallic), (1, 1, 1), (1 - square) ** 5)
    return times(add(times(colour, 1 - thing.metallic), times(mirrored, highlight)), clamp(dot(normal, to_light)))


class Scene:
    """Flat unless it has an eye. `general`, `objects` and `files` go into the wallpaper as they stand."""

    def __init__(self, things, lights=[], eye=None, center=(0, 0, -1), fov=50, ambient=(0.1, 0.1, 0.1), clear=(0, 0, 0.2),
                 config=None, general={}, properties={}, objects=[], files={}):
        vars(self).update({name: value for name, value in locals().items() if name != "self"})
        self.forward = unit(sub(center, eye)) if eye else (0, 0, -1)
        self.right = unit(cross(self.forward, (0, 1, 0)))
        self.up = cross(self.right, self.forward)
        if config is None:
            features = lambda light: "shadow" * bool(light.shadow) + "cookie" * bool(light.cookie)
            self.config = dict(Counter(light.kind[1:] + each for light in lights for each in {"", features(light)}))
        self.middle_height = HEIGHT / 2  # of the part of a flat scene that is on the screen
        self.shadowed = Counter()  # by the number of a light and of its picture: pixels that were seen to lie in its shadow
        self.seen = Counter()  # by the number of a thing and whether in the mirror

    def ray(self, x, y, picture):
        across, upwards = (x + 0.5 - picture.width / 2), (picture.height / 2 - y - 0.5)
        if not self.eye: return (WIDTH / 2 + across, self.middle_height + upwards, 5000), (0, 0, -1)
        pixel = 2 * math.tan(math.radians(self.fov / 2)) / picture.height
        return self.eye, unit(add(self.forward, add(times(self.right, across * pixel), times(self.up, upwards * pixel))))

    def meet(self, start, ray, things):
        """The thing, the place and the normal."""
        met = [(hit, thing) for thing in things if (hit := thing.meet(start, ray))]
        if not met: return None
        (along, normal), thing = min(met, key=lambda each: each[0][0])
        return thing, add(start, times(ray, along)), normal

    def blocked(self, light, place, beside=None):
        way = sub(light.source(place), place)
        return any(thing.casts and thing is not beside and (hit := thing.meet(place, way)) and hit[0] < 1
                   for thing in self.things)

    def near_edge(self, light, thing, place, normal, tile):
        """Whether a shadow's edge passes within three texels."""
        _, across, up = light.texel(place, self, tile)
        states = set()
        for x in -3, -1.5, 0, 1.5, 3:
            for y in -3, -1.5, 0, 1.5, 3:
                beside = add(place, add(times(across, x), times(up, y)))
                way = unit(sub(beside, light.source(beside)))
                on_plane = add(beside, times(way, dot(sub(place, beside), normal) / dot(way, normal)))
                states.add(self.blocked(light, on_plane, thing))
        return len(states) > 1

    def fogged(self, colour, place):
        for fog, at in ("fogheight", place[1]), ("fogdistance", length(sub(place, self.eye)) if self.eye else -place[2]):
            if not self.general.get(fog): continue
            start, end, first, last = (self.general[fog + key] for key in ("start", "end", "startdensity", "enddensity"))
            colour = mix(colour, self.general[fog + "color"], first + (last - first) * clamp((at - start) / (end - start)))
        return colour

    def look(self, start, ray, tile, edges, mirrored=False):
        """The darkest and the brightest colour that is right, the shadows on it, and what is seen."""
        things = [thing for thing in self.things if not mirrored or not thing.mirror and thing.more.get("reflected", True)]
        met = self.meet(start, ray, things)
        if not met: return self.clear, self.clear, [], None
        thing, place, normal = met
        if thing.mirror: return self.look((start[0], -start[1], start[2]), (ray[0], -ray[1], ray[2]), tile, edges, True)
        colour, shadows = thing.colour(place), []
        least = most = tuple(a * b for a, b in zip(colour, self.ambient)) if thing.lit else colour
        for number, light in enumerate(self.lights if thing.lit else []):
            share = reflected(thing, colour, normal, unit(sub(light.source(place), place)), times(ray, -1))
            gain = tuple(a * b for a, b in zip(share, light.arriving(place)))
            casts = light.shadow and tile and max(gain) > 0
            if casts and edges and self.near_edge(light, thing, place, normal, tile):
                most = add(most, gain)
            elif not casts or not self.blocked(light, place, thing):
                least, most = add(least, gain), add(most, gain)
            elif max(gain) > 0.04:
                shadows.append((number, light.texel(place, self, tile)[0]))
        return self.fogged(least, place), self.fogged(most, place), shadows, (self.things.index(thing), mirrored)

    def wrong_pixels(self, picture, shadows=2, blur=0.02, step=2):
        """Those that are more than 3 of 255 off. Pixels take their colour from within `blur` of their middle."""
        tile, wrong = [0, 256, 256, 512, 1024][shadows], []
        self.shadowed.clear()
        self.seen.clear()
        for x, y in picture.places(step):
            def fits(looks):
                bounds = [shown(colour) for look in looks for colour in look[:2]]
                return all(min(each) - 3 <= part <= max(each) + 3 for part, each in zip(picture[x, y], zip(*bounds)))
            exact = self.look(*self.ray(x, y, picture), tile, False)
            if fits([exact]):
                self.shadowed.update(exact[2])
                self.seen[exact[3]] += 1
            elif not fits([self.look(*self.ray(x + dx, y + dy, picture), tile, True) for dx, dy in
                           [(0, 0)] + [(a * far, b * far) for far in (blur / 2, blur) for a in (-1, 1) for b in (-1, 1)]]):
                wrong.append(((x, y), picture[x, y], shown(exact[0])))
        return wrong

    def glow(self, x, y, picture, cut=True, steps=60):
        """What the air adds to a pixel."""
        start, ray = self.ray(x, y, picture)
        met = cut and self.meet(start, ray, self.things)
        total = 0, 0, 0
        for light in self.lights:
            radius, nearest = 0.99 * light.radius, dot(sub(light.place, start), ray)
            first, last = max(nearest - radius, 0.1), min(nearest + radius, length(sub(met[1], start)) if met else inf)
            stride = (last - first) / steps
            for step in range(steps if stride > 0 else 0):
                place = add(start, times(ray, first + (step + 0.5) * stride))
                arriving = light.arriving(place, radius, 1)
                if max(arriving) > 0 and not (light.shadow and self.blocked(light, place)):
                    total = add(total, times(arriving, 0.1 * light.glow * stride / radius))
        return total
