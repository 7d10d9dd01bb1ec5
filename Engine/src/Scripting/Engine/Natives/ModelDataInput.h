// Reads the object by which a script describes a model. No vertex is copied: the update points into the script's own
// buffers, which this keeps alive. The pointers hold until script code runs again.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "Runtime/Layers/ModelData.h"
#include "Scripting/Engine/ScriptValue.h"

namespace zadaradud {

class ModelDataInput {
 public:
  explicit ModelDataInput(JSContext* js) : js_(js) {}

  // Once. create: every shape needs vertices, their format and a material. keepGoing is asked before each shape. After
  // a failure error() says why, or is empty while an exception of the script is pending.
  bool Read(JSValueConst configuration, bool create, const std::function<bool()>& keepGoing);

  const ModelDataUpdate& update() const { return update_; }
  const std::string& error() const { return error_; }

 private:
  struct Buffer {
    std::size_t shape;
    bool indices;
    ScriptValue arrayBuffer;
    std::size_t offset, size;  // in bytes
    ModelDataElement type;
  };
  struct Failure {
    const char* reason = "";  // empty for an exception of the script
  };

  // These throw a Failure.
  void Shapes(const ScriptValue& configuration, bool create, const std::function<bool()>& keepGoing);
  void Shape(const ScriptValue& value, bool create);
  void Bounds(const ScriptValue& configuration);
  Vector3f Vector(const ScriptValue& value);
  std::uint32_t VertexFormat(const ScriptValue& names);
  void Capture(const ScriptValue& typedArray, bool indices, ModelDataElement type);
  void PointIntoBuffers();
  ScriptValue Get(const ScriptValue& object, const char* name);
  ScriptValue Get(const ScriptValue& array, std::int64_t index);
  std::int64_t Length(const ScriptValue& array);
  std::string Text(const ScriptValue& string);

  JSContext* js_;
  ModelDataUpdate update_;
  std::string error_;
  std::vector<Buffer> buffers_;
};

}  // namespace zadaradud
