// The picture decoder's own code, compiled once.
#define STB_IMAGE_IMPLEMENTATION
#include <stb_image.h>
