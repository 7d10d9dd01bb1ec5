#include "util/layer_picture.h"
