// [COMBO] {"material":"Fog","combo":"FOG","type":"options","default":1}
#include "util/layer_picture.h"
