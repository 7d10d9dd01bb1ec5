// Makes the reflection of a program speak of its uniforms as the host knows them.
#pragma once

#include "documents/Reflection.h"
#include "legalize/Legalize.h"

namespace xlat::pipeline {

// The uniform block holds matrices of two rows with four, but the host writes only the declared numbers.
void correct_element_counts(reflection::Reflection& stage, const legalize::ProgramLayout& layout);

// Some names of authors are reserved in GLSL, so that the legal text has others.
void restore_uniform_names(reflection::Reflection& stage, const dialect::convert::Renames& names);

}  // namespace xlat::pipeline
