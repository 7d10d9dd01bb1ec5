/* A layer without a display, for tests in C. On the main thread. */
#ifndef TEST_LAYER_H
#define TEST_LAYER_H

#include <stdbool.h>
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

void* test_layer_new(uint32_t width, uint32_t height);
void test_layer_free(void* layer);
/* Does the main thread's work until the function answers true; false after a minute. */
bool test_layer_wait(bool (*holds)(void* context), void* context);

#ifdef __cplusplus
}
#endif

#endif
