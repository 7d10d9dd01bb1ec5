"""Effect shaders with the habits of their authors. Each paints a layer that fills the picture."""
from table import HEIGHT, WIDTH, Scene, Table

table = Table("shaders")

VERTEX = """
attribute vec3 a_Position;
attribute vec2 a_TexCoord;
uniform mat4 g_ModelViewProjectionMatrix;
varying vec2 v_TexCoord;
void main() {
	gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix);
	v_TexCoord = a_TexCoord;
}
"""


def painted(fragment, constants={}, properties={}, headers={}):
    layer = {"image": "models/util/solidlayer.json", "size": (WIDTH, HEIGHT), "origin": (WIDTH / 2, HEIGHT / 2, 0),
             "effects": [{"file": "effects/paint.json", "passes": [{"constantshadervalues": constants}]}]}
    return Scene([layer], properties=properties, files={
        "effects/paint.json": {"passes": [{"material": "materials/paint.json"}]},
        "materials/paint.json": {"passes": [{"shader": "paint", "blending": "normal", "cullmode": "nocull",
                                             "depthtest": "disabled", "depthwrite": "disabled"}]},
        "shaders/paint.vert": VERTEX, "shaders/paint.frag": fragment,
        **{f"shaders/{name}": text for name, text in headers.items()}})


# Taps lie a quarter of the picture apart, and count where they hit its right half. A tap is worth a quarter of red, and
# with four of them there is green.
TAPS = dict(fragment="""
uniform sampler2D g_Texture0; // {"hidden":true}
varying vec2 v_TexCoord;
// [COMBO] {"material":"spread","combo":"SPREAD","default":1}
#if SPREAD
#include "taps.h"
#endif
void main() {
	float sum = 0.0;
	for (int i = 0; i < u_Taps; i++) sum += hit(v_TexCoord.x + i * u_Apart);
	gl_FragColor = vec4(sum / 4.0, u_Taps == 4 ? 1.0 : 0.0, 0.0, 1.0);
}
""", headers={"taps.h": """
uniform int u_Taps; // {"material":"taps","default":3}
uniform float u_Apart; // {"material":"apart","default":0.25}
float hit(float x) { return step(0.5, x); }
"""})
SLIDER = dict(constants={"taps": {"user": "taps", "value": 2}},
              properties={"taps": {"type": "slider", "text": "Taps", "min": 1, "max": 8, "value": 2}})

table.row("a header that is included by default brings its settings", painted(**TAPS),
          pixels={(16, 45): (64, 0, 0), (64, 45): (128, 0, 0), (128, 45): (191, 0, 0)})
table.row("a slider sets how often a loop runs", painted(**TAPS, **SLIDER), does=[{"preview": {"taps": 4}}],
          pixels={(16, 45): (128, 255, 0), (64, 45): (191, 255, 0), (128, 45): (255, 255, 0)}, telling=True)

table.play()
