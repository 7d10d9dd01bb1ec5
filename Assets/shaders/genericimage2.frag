// [COMBO] {"material":"Lighting","combo":"LIGHTING","type":"options","default":0}
// [COMBO] {"material":"Fog","combo":"FOG","type":"options","default":1}
#include "util/layer_picture.h"
