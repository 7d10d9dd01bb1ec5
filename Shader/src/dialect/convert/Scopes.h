// The variables that are visible at one point of the conversion.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/TextMap.h"
#include "dialect/Ty.h"

namespace xlat::dialect::convert {

enum class VarKind : std::uint8_t {
  Local,      // and the temporaries of calls
  Param,      // of a function
  Global,     // without an interface qualifier
  Interface,  // in, out, uniform and the like, and what interface blocks declare
};

struct Var {
  std::string name;  // in the source
  std::string emit;  // in the output
  ty::Ty ty;
  VarKind kind = VarKind::Local;
  std::uint32_t id = 0;               // unique within a conversion, from 1
  bool constant = false;              // its initialiser is known when the shader is compiled
  std::optional<std::int64_t> value;  // of an integer constant
};

class Scopes {
 public:
  // Opens a scope, and closes it at the end of the C++ block.
  class Open {
   public:
    explicit Open(Scopes& scopes) : scopes_(scopes) { scopes_.starts_.push_back(scopes_.vars_.size()); }
    ~Open() {
      scopes_.end_from(scopes_.starts_.back());
      scopes_.starts_.pop_back();
    }
    Open(const Open&) = delete;
    Open& operator=(const Open&) = delete;

   private:
    Scopes& scopes_;
  };

  Scopes();
  Scopes(const Scopes&) = delete;
  Scopes& operator=(const Scopes&) = delete;

  // Declares in the innermost scope; from now on the name means this variable.
  void declare(Var&& var);

  // The innermost variable of this source name, or null. Valid until the next declaration.
  const Var* find(std::string_view name) const;

 private:
  static constexpr std::size_t kNone = static_cast<std::size_t>(-1);

  // Ends the variables from this one on.
  void end_from(std::size_t start);

  struct Entry {
    Var var;
    std::size_t* newest;   // its name's place in `newest_`
    std::size_t shadowed;  // the variable that its name meant before, or kNone
  };

  std::vector<Entry> vars_;  // outermost first
  std::vector<std::size_t> starts_ = {0};
  TextMap<std::size_t> newest_;  // per name: what it means now, or kNone
};

}  // namespace xlat::dialect::convert
