/* Translates every example effect through the plain functions alone, from eight threads at once, and compares what the
 * threads got. Usage: translate_from_c <folder of shaders> */
#include <pthread.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>

#include "xlat_shader.h"

enum { kThreads = 8, kEffects = 7 };

static const char* const kNames[kEffects] = {"tint", "ripple", "blur", "cells", "lit", "dissolve", "spectrum"};
static const char* folder;

typedef struct {
  char* data;
  size_t size;
} Text;

static void append(Text* text, const char* bytes, size_t size) {
  text->data = realloc(text->data, text->size + size + 1);
  if (!text->data) abort();
  memcpy(text->data + text->size, bytes, size);
  text->size += size;
  text->data[text->size] = 0;
}

static Text read_file(const char* name) {
  Text text = {NULL, 0};
  char path[1024], buffer[4096];
  size_t size;
  snprintf(path, sizeof path, "%s/%s", folder, name);
  FILE* file = fopen(path, "rb");
  if (!file) return text;
  while ((size = fread(buffer, 1, sizeof buffer, file)) > 0) append(&text, buffer, size);
  fclose(file);
  return text;
}

static void release(const uint8_t* data, size_t len, void* reads) {
  (void)len;
  --*(int*)reads;
  free((void*)data);
}

/* `reads` counts the files that are not given back yet. */
static XlatShaderIncludeBuffer include(const char* name, void* reads) {
  const Text text = read_file(name);
  if (text.data) ++*(int*)reads;
  return (XlatShaderIncludeBuffer){(const uint8_t*)text.data, text.size, release, reads};
}

static void append_stage(Text* request, const char* kind, const char* name, const char* extension) {
  char file[64], head[64];
  snprintf(file, sizeof file, "%s.%s", name, extension);
  append(request, head, (size_t)snprintf(head, sizeof head, "{\"kind\":\"%s\",\"source\":\"", kind));
  const Text source = read_file(file);
  for (size_t i = 0; i < source.size; ++i) {
    const unsigned char c = (unsigned char)source.data[i];
    char escaped[8];
    const int size = c < ' ' || c == '"' || c == '\\' ? snprintf(escaped, sizeof escaped, "\\u%04x", c)
                                                      : snprintf(escaped, sizeof escaped, "%c", c);
    append(request, escaped, (size_t)size);
  }
  free(source.data);
  append(request, "\"}", 2);
}

static XlatShaderProgram* translate(const char* name) {
  Text request = {NULL, 0};
  char head[128];
  append(&request, head, (size_t)snprintf(head, sizeof head, "{\"shader_name\":\"%s\",\"stages\":[", name));
  append_stage(&request, "vertex", name, "vert");
  append(&request, ",", 1);
  append_stage(&request, "fragment", name, "frag");
  append(&request, "]}", 2);

  int reads = 0;
  XlatShaderProgram* program = NULL;
  if (xlat_shader_compile_program(request.data, include, &reads, &program) != 0)
    fprintf(stderr, "%s: %s\n", name, xlat_shader_last_error());
  free(request.data);
  if (reads != 0) {
    fprintf(stderr, "%s: %d included files were not given back\n", name, reads);
    exit(1);
  }
  return program;
}

static void* translate_all(void* programs) {
  for (int i = 0; i < kEffects; ++i) ((XlatShaderProgram**)programs)[i] = translate(kNames[i]);
  return NULL;
}

static int is_whole(const XlatShaderProgram* program) {
  if (xlat_shader_program_stage_count(program) != 2) return 0;
  for (size_t stage = 0; stage < 2; ++stage) {
    size_t words = 0;
    const uint32_t* spirv = xlat_shader_program_stage_spirv(program, stage, &words);
    if (xlat_shader_program_stage_kind(program, stage) != (int32_t)stage || words < 5 || spirv[0] != 0x07230203u ||
        !strstr(xlat_shader_program_stage_msl_source(program, stage), "main0"))
      return 0;
  }
  return 1;
}

static int is_same(const XlatShaderProgram* a, const XlatShaderProgram* b) {
  return !strcmp(xlat_shader_program_cache_key(a), xlat_shader_program_cache_key(b)) &&
         !strcmp(xlat_shader_program_reflection_json(a), xlat_shader_program_reflection_json(b)) &&
         !strcmp(xlat_shader_program_stage_msl_source(a, 1), xlat_shader_program_stage_msl_source(b, 1));
}

int main(int count, char** arguments) {
  if (count != 2) return 2;
  folder = arguments[1];

  pthread_t threads[kThreads];
  XlatShaderProgram* programs[kThreads][kEffects];
  for (int i = 0; i < kThreads; ++i)
    if (pthread_create(&threads[i], NULL, translate_all, programs[i]) != 0) return 2;
  for (int i = 0; i < kThreads; ++i) pthread_join(threads[i], NULL);

  int failures = 0;
  for (int effect = 0; effect < kEffects; ++effect) {
    for (int i = 0; i < kThreads; ++i) {
      if (is_whole(programs[i][effect]) && is_same(programs[i][effect], programs[0][effect])) continue;
      fprintf(stderr, "%s went wrong on thread %d\n", kNames[effect], i);
      ++failures;
    }
  }
  for (int i = 0; i < kThreads; ++i)
    for (int effect = 0; effect < kEffects; ++effect) xlat_shader_program_free(programs[i][effect]);
  printf("%d effects on %d threads, %d failures\n", kEffects, kThreads, failures);
  return failures != 0;
}
