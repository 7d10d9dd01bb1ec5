// The library is a header; its code is compiled here.
#define MINIAUDIO_IMPLEMENTATION
#include <miniaudio.h>
