#include "util/screen.h"
