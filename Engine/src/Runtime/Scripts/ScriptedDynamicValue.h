// A live value that a script computes, or may: many only listen to what happens. The script waits until the scene
// stands. Without a program, or with one that was switched off, the value keeps what it holds.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "Runtime/DynamicValue.h"
#include "Runtime/Scripts/CursorListener.h"
#include "Scripting/IScriptEngine.h"

namespace zadaradud {

class SceneRuntimeContext;

class ScriptedDynamicValue : public DynamicValue {
 public:
  using Properties = std::map<std::string, std::unique_ptr<DynamicValue>>;

  struct Site {
    std::string layer;  // may be empty
    PropertyScriptValueSemantic semantic = PropertyScriptValueSemantic::Plain;
    std::int32_t animationLayerIndex = -1;
    std::string effectReference;
    std::string settingAnimationReference;
  };

  // The properties are the script's own; each change of one evaluates it again. Runs nothing yet.
  ScriptedDynamicValue(SceneRuntimeContext& context, std::string_view script, Site site, Properties properties,
                       const DynamicValue& initial);
  ~ScriptedDynamicValue() override;

  const std::string& layer() const { return site_.layer; }
  std::string_view script() const { return script_; }  // as long as it waits

  bool Waits() const { return waits_; }
  void Start();  // runs the top level of the script, once
  // Takes the events that the script may handle. Null when it didn't compile or start, and as long as it waits.
  IScriptProgram* program() const { return program_.get(); }
  bool Scripted() const { return waits_ || program_; }

  bool Initialised() const;  // true without a program too: nothing is left to start
  void RunInit();            // once, and before the first evaluation; gives the value that the script starts with
  void RunUserNotices();     // tells the script the user's choices, after init
  void reevaluate();         // takes what the script's update gives, if anything; called in every frame
  void RunUpdateListeners();

  CursorListener cursor;

 private:
  class Call;

  bool HasValidProgram() const { return program_ && program_->Valid(); }

  SceneRuntimeContext& context_;
  std::weak_ptr<const void> contextToken_;
  std::string script_;
  Site site_;
  Properties properties_;
  std::unique_ptr<IScriptProgram> program_;
  bool waits_ = true;
  bool running_ = false;
};

// Whether a script may change the value in any frame.
inline bool IsScripted(const DynamicValue& value) {
  const auto* const scripted = dynamic_cast<const ScriptedDynamicValue*>(&value);
  return scripted && scripted->Scripted();
}

}  // namespace zadaradud
