#!/usr/bin/env python3
"""make_firefly_clock.py: writes Examples/firefly-clock anew, all but its shaders and its preview.

A scene file holds its scripts as JSON texts; here they can be read.
"""
import json
import os
import subprocess

FOLDER = os.path.join(os.path.dirname(os.path.abspath(__file__)), "../../Examples/firefly-clock")
MOON = "1180 640 0"

HAND = """'use strict';

export const scriptProperties = createScriptProperties().addSlider({name: 'turnsPerDay', value: 2}).finish();

export function update(angles) {
  angles.z = -360 * (engine.timeOfDay * scriptProperties.turnsPerDay % 1);
  return angles;
}
"""

FIREFLIES = """'use strict';
import {smoothStep, clamp} from 'WEMath';

const SHY = 260;  // how near the pointer may come
const swarm = [];
let evening;

function between(low, high) {
  return low + Math.random() * (high - low);
}

function hatch() {
  const near = Math.random() ** 2;
  const home = new Vec2(between(40, 1880), between(110, 300) + Math.random() ** 3 * 420);
  const layer = thisScene.createLayer({image: 'models/firefly.json', scale: 0.3 + 0.8 * near});
  swarm.push({layer, home, at: home.copy(), speed: new Vec2(), phase: between(0, 100), pace: between(0.5, 1.3)});
}

function fly(firefly, step) {
  const time = engine.runtime * firefly.pace + firefly.phase;
  const goal = firefly.home.add(new Vec2(90 * Math.sin(time * 0.43) + 30 * Math.sin(time * 1.3), 45 * Math.sin(time * 0.71)));
  const away = firefly.at.subtract(input.cursorWorldPosition);
  const fright = input.inWindow ? smoothStep(SHY, 0, away.length()) : 0;

  const push = goal.subtract(firefly.at).multiply(0.8).add(away.multiply(2600 * fright / (away.length() + 1)));
  firefly.speed = firefly.speed.add(push.multiply(step)).multiply(Math.exp(-1.6 * step));
  firefly.at = firefly.at.add(firefly.speed.multiply(step));
  firefly.layer.origin = firefly.at;
  firefly.layer.alpha = clamp(0.2 + 0.8 * smoothStep(-0.6, 0.8, Math.sin(time * 1.7)) + fright, 0, 1);
}

export function update() {
  // Every evening that the wallpaper sees brings one more.
  evening ??= localStorage.set('evenings', (localStorage.get('evenings') ?? 0) + 1);
  const wanted = Math.min(Math.round(engine.userProperties.fireflies) + evening, 200);
  while (swarm.length < wanted) hatch();
  while (swarm.length > wanted) thisScene.destroyLayer(swarm.pop().layer);
  for (const firefly of swarm) fly(firefly, Math.min(engine.frametime, 0.1));
}
"""


def write(name, document):
    with open(f"{FOLDER}/{name}.json", "w") as out:
        print(json.dumps(document, indent="\t"), file=out)


def card(name, shader, width, height, blending="translucent", **more):
    write(f"materials/{name}", {"passes": [{"shader": shader, "blending": blending, "cullmode": "nocull",
                                            "depthtest": "disabled", "depthwrite": "disabled", **more}]})
    write(f"models/{name}", {"material": f"materials/{name}.json", "width": width, "height": height})
    return {"name": name.capitalize(), "image": f"models/{name}.json"}


def hand(name, turns_per_day, length, width, ring):
    return {**card(name, "hand", 80, 600, constantshadervalues={"length": length, "width": width, "ring": ring}),
            "origin": MOON, "angles": {"value": "0 0 0", "script": HAND, "scriptproperties": {"turnsPerDay": turns_per_day}}}


CORE, HALO = "exp(-(hypot(i - 63.5, j - 63.5) / 6)^2)", "max(0, 1 - hypot(i - 63.5, j - 63.5) / 64)^3.5"
subprocess.run(["convert", "-size", "128x128", "xc:white", "-alpha", "on", "-channel", "R", "-fx", f"0.8 + 0.2 * {CORE}",
                "-channel", "B", "-fx", f"0.25 + 0.5 * {CORE}", "-channel", "A", "-fx", f"1.2 * {CORE} + 0.55 * {HALO}",
                "+channel", "-depth", "8", "-strip", f"PNG32:{FOLDER}/materials/firefly.png"], check=True)
card("firefly", "genericimage2", 128, 128, "additive", textures=["firefly"])

objects = [
    {**card("dusk", "dusk", 1920, 1080, "normal"), "origin": "960 540 0"},
    {**card("moon", "moon", 620, 620), "origin": MOON},
    hand("hours", 2, 165, 7, 17),
    hand("minutes", 24, 240, 5, 13),
    hand("seconds", 1440, 262, 1.4, 0),
    {**card("meadow", "meadow", 1920, 400), "origin": "960 200 0", "visible": {"value": True, "script": FIREFLIES}},
]
write("scene", {"version": 1, "camera": {"center": "0 0 -1", "eye": "0 0 0", "up": "0 1 0"},
                "general": {"orthogonalprojection": {"width": 1920, "height": 1080}, "clearcolor": "0.02 0.03 0.08",
                            "bloom": False},
                "objects": [{"id": i + 1, **layer} for i, layer in enumerate(objects)]})
write("project", {"title": "Firefly clock", "type": "scene", "file": "scene.json", "preview": "preview.jpg", "general": {
    "properties": {"fireflies": {"order": 0, "text": "Fireflies on the first evening", "type": "slider", "min": 0,
                                 "max": 150, "value": 60}}}})
