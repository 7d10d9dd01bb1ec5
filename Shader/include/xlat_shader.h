/* The shader translator's plain functions: the only way into it for the engine, and for any other program.
 *
 * A program compiles a request document with `xlat_shader_compile_program`, reads the result through the accessors and
 * frees it. Every function may be called on any thread, on several at once; a compile runs wholly on its caller's
 * thread. All texts are UTF-8 and end with a NUL. */
#ifndef XLAT_SHADER_H
#define XLAT_SHADER_H

#include <stddef.h>
#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

/* A translated shader program. It belongs to the caller, and with it everything that the accessors return. Several
 * threads may read it at once. */
typedef struct XlatShaderProgram XlatShaderProgram;

/* The bytes of an included file, without a NUL at the end. No data and no length: there is no such file. */
typedef struct XlatShaderIncludeBuffer {
  const uint8_t* data;
  size_t len;
  /* Called once when the bytes are no longer needed, unless `data` or the function is null. */
  void (*release)(const uint8_t* data, size_t len, void* release_context);
  void* release_context;
} XlatShaderIncludeBuffer;

/* Reads the file that an #include names. Called during a compile, on its thread, at most twice for one name. */
typedef XlatShaderIncludeBuffer (*XlatShaderIncludeCallback)(const char* name, void* user_data);

/* Returns 0 and a new program, or 1, a null program and an error to be read with `xlat_shader_last_error`. Without a
 * callback no file can be included. */
int32_t xlat_shader_compile_program(const char* request_json, XlatShaderIncludeCallback include, void* user_data,
                                    XlatShaderProgram** out);
void xlat_shader_program_free(XlatShaderProgram* program); /* null does nothing */

/* Why this thread's last compile failed. Valid until its next one. */
const char* xlat_shader_last_error(void);

/* Names the translator's build. Programs of another one must be compiled again. Valid for the whole process. */
const char* xlat_shader_cache_identity(void);

/* A null program and an index past the last stage give the empty answer: "", "{}", "[]", 0, null, or -1 for a kind
 * and a target. */
const char* xlat_shader_program_cache_key(const XlatShaderProgram* program);
const char* xlat_shader_program_metadata_json(const XlatShaderProgram* program);
const char* xlat_shader_program_reflection_json(const XlatShaderProgram* program);
const char* xlat_shader_program_diagnostics_json(const XlatShaderProgram* program);

size_t xlat_shader_program_stage_count(const XlatShaderProgram* program);
int32_t xlat_shader_program_stage_kind(const XlatShaderProgram* program, size_t stage);   /* 0 vertex, 1 fragment */
int32_t xlat_shader_program_stage_target(const XlatShaderProgram* program, size_t stage); /* 1: Metal text */
const char* xlat_shader_program_stage_msl_source(const XlatShaderProgram* program, size_t stage);
const char* xlat_shader_program_stage_metal_json(const XlatShaderProgram* program, size_t stage);

/* The same stage as SPIR-V, ready for the GPU layer. `word_count` may be null. */
const uint32_t* xlat_shader_program_stage_spirv(const XlatShaderProgram* program, size_t stage, size_t* word_count);

#ifdef __cplusplus
}
#endif

#endif
