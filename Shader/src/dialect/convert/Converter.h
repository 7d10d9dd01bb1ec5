// One conversion of a stage, from the dialect's syntax tree to one that prints as GLSL 450. Convert.h makes one, calls
// walk.module() once, and drops it. It runs on the thread of its caller.
//
// The members below are one concern each. They call each other in a circle (a function holds expressions, an expression
// holds calls, a call may need a copy of a function), so each holds a reference to this object, and all of them work on
// the one `state`. Its rules:
//
// - Unconverted trees hold source names, converted ones printed names. State::scopes is searched with source names;
//   for a converted identifier there is State::find_emitted. Convert a tree once: a second time would shape it twice.
// - A T is always converted. Whoever takes an ast::Expr says whether it is; those called expr, stmt, init or args in
//   Expressions, Statements, Operators and Calls are not.
// - Convert in source order. Declarations, diagnostics, signatures and temporaries are numbered as they are met.
// - Nothing stops a conversion. Refuse with State::error, then go on with the best expression there is, typed
//   Ty::Unknown when in doubt. Broken promises of the converter itself throw error::InternalFault.
// - Pointers and references into scopes, functions, structs and specials die with the next declaration of that kind.
//   Converting anything may declare, so take copies first, and look records up again by their index afterwards.
// - A new name starts with names.prefix(), or comes from names.reserve().
// - Statements that `main` must run first go to State::pending, items that the current item needs to extra_items,
//   locals that a function needs at its start to fn_temps.
// - Nothing in the output may depend on the order of a hash map: the text is part of the key of the program cache.
#pragma once

#include <utility>

#include "dialect/convert/BuiltinCalls.h"
#include "dialect/convert/CallTemporaries.h"
#include "dialect/convert/Calls.h"
#include "dialect/convert/Coerce.h"
#include "dialect/convert/Expressions.h"
#include "dialect/convert/Functions.h"
#include "dialect/convert/ModuleWalk.h"
#include "dialect/convert/Operators.h"
#include "dialect/convert/Specialisation.h"
#include "dialect/convert/State.h"
#include "dialect/convert/Statements.h"
#include "dialect/convert/TextureCalls.h"
#include "dialect/convert/UserCalls.h"

namespace xlat::dialect::convert {

class Converter {
 public:
  Converter(Settings settings, Identifiers identifiers) : state(settings, std::move(identifiers)) {}
  Converter(const Converter&) = delete;
  Converter& operator=(const Converter&) = delete;

  State state;

  ModuleWalk walk{*this};
  Functions functions{*this};
  Statements statements{*this};
  Expressions expressions{*this};
  Operators operators{*this};

  Calls calls{*this};
  BuiltinCalls builtin_calls{*this};
  TextureCalls texture_calls{state};
  UserCalls user_calls{*this};
  Specialisation specialisation{*this};
  CallTemporaries temporaries{state};
};

}  // namespace xlat::dialect::convert
