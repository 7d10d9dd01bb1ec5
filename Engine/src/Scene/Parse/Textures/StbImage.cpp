// The picture decoder's own code, compiled once.
#include <cstdlib>

// Damaged files make it use tables and pixels that they never filled: those must not be what lay in the memory before.
#define STBI_MALLOC(size) std::calloc(1, size)
#define STBI_REALLOC(memory, size) std::realloc(memory, size)
#define STBI_FREE(memory) std::free(memory)
#define STB_IMAGE_IMPLEMENTATION
#include <stb_image.h>
