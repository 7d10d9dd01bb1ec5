#include "Scripting/Engine/Natives/ModelDataInput.h"

#include <string_view>
#include <utility>

#include "Scripting/Engine/ErrorReports.h"

namespace zadaradud {
namespace {

constexpr std::size_t kLongestPath = 4096;
constexpr std::pair<std::string_view, std::uint32_t> kVertexFormats[] = {{"position", kModelDataPosition},
                                                                         {"normal", kModelDataNormal},
                                                                         {"tangentSigned", kModelDataTangent},
                                                                         {"uv", kModelDataTexCoord},
                                                                         {"color", kModelDataColor}};

std::optional<bool> IfBoolean(const ScriptValue& value) {
  return JS_IsBool(value.get()) ? std::optional(JS_VALUE_GET_BOOL(value.get()) != 0) : std::nullopt;
}

}  // namespace

bool ModelDataInput::Read(JSValueConst value, bool create, const std::function<bool()>& keepGoing) {
  try {
    const ScriptValue configuration(js_, JS_DupValue(js_, value));
    Shapes(configuration, create, keepGoing);
    if (JS_IsObject(value)) Bounds(configuration);
    PointIntoBuffers();  // last: any getter may have detached or shrunk one
    return true;
  } catch (const Failure& failure) {
    error_ = failure.reason;
    return false;
  }
}

void ModelDataInput::Shapes(const ScriptValue& configuration, bool create, const std::function<bool()>& keepGoing) {
  const ScriptValue shapes = JS_IsObject(configuration.get()) ? Get(configuration, "shapes") : ScriptValue();
  if (!JS_IsArray(shapes.get())) return Shape(configuration, create);
  for (std::int64_t i = 0, count = Length(shapes); i < count; ++i) {
    if (keepGoing && !keepGoing()) throw Failure{"Model data operation interrupted"};
    Shape(Get(shapes, i), create);
  }
}

void ModelDataInput::Shape(const ScriptValue& value, bool create) {
  ModelDataShapeUpdate& shape = update_.shapes.emplace_back();
  shape.remove = JS_IsNull(value.get());
  if (!JS_IsObject(value.get())) return;

  const ScriptValue vertices = Get(value, "vertexBuffer");
  if (JS_GetTypedArrayType(vertices.get()) == JS_TYPED_ARRAY_FLOAT32)
    Capture(vertices, false, ModelDataElement::Float);
  else if (create)
    throw Failure{"Vertex buffer missing"};

  const ScriptValue indices = Get(value, "indexBuffer");
  const int indexType = JS_GetTypedArrayType(indices.get());
  if (indexType == JS_TYPED_ARRAY_UINT16) Capture(indices, true, ModelDataElement::UInt16);
  if (indexType == JS_TYPED_ARRAY_UINT32) Capture(indices, true, ModelDataElement::UInt32);
  shape.indexBufferNull = JS_IsNull(indices.get());

  if (const std::uint32_t format = VertexFormat(Get(value, "vertexFormat")))
    shape.vertexFormat = format;
  else if (create)
    throw Failure{"Vertex format missing"};

  if (const ScriptValue material = Get(value, "material"); JS_IsString(material.get()))
    shape.materialName = Printable(Text(material));  // paths turn up in the log
  else if (create)
    throw Failure{"Material missing"};

  shape.vertexDynamic = IfBoolean(Get(value, "isVertexBufferDynamic"));
  shape.indexDynamic = IfBoolean(Get(value, "isIndexBufferDynamic"));
}

std::uint32_t ModelDataInput::VertexFormat(const ScriptValue& names) {
  std::uint32_t format = 0;
  for (std::int64_t i = 0, count = JS_IsArray(names.get()) ? Length(names) : 0; i < count; ++i) {
    const ScriptValue element = Get(names, i);
    if (!JS_IsString(element.get())) break;
    const std::string name = Text(element);
    for (const auto& [known, bit] : kVertexFormats)
      if (name == known) format |= bit;
  }
  return format;
}

void ModelDataInput::Bounds(const ScriptValue& configuration) {
  const ScriptValue low = Get(configuration, "boundingBoxMins"), high = Get(configuration, "boundingBoxMaxs");
  if (!JS_IsObject(low.get()) || !JS_IsObject(high.get())) return;
  update_.boundsMin = Vector(low);
  update_.boundsMax = Vector(high);
}

Vector3f ModelDataInput::Vector(const ScriptValue& value) {
  constexpr const char* kNames[] = {"x", "y", "z"};
  Vector3d vector;
  for (std::int64_t i = 0; i < 3; ++i) {
    const ScriptValue component = JS_IsArray(value.get()) ? Get(value, i) : Get(value, kNames[i]);
    if (JS_ToFloat64(js_, &vector[i], component.get()) < 0) throw Failure();
  }
  return vector.Cast<float>();
}

void ModelDataInput::Capture(const ScriptValue& typedArray, bool indices, ModelDataElement type) {
  std::size_t offset = 0, size = 0;
  ScriptValue arrayBuffer(js_, JS_GetTypedArrayBuffer(js_, typedArray.get(), &offset, &size, nullptr));
  if (arrayBuffer.IsException()) throw Failure();
  buffers_.push_back({update_.shapes.size() - 1, indices, std::move(arrayBuffer), offset, size, type});
}

void ModelDataInput::PointIntoBuffers() {
  for (const Buffer& buffer : buffers_) {
    std::size_t size = 0;
    const auto* const memory =
        reinterpret_cast<const std::byte*>(JS_GetArrayBuffer(js_, &size, buffer.arrayBuffer.get()));
    const bool detached = !memory && JS_HasException(js_);
    if (detached) DiscardException(js_);
    if (detached || buffer.offset > size || buffer.size > size - buffer.offset)
      throw Failure{"Detached or resized model buffer"};
    ModelDataShapeUpdate& shape = update_.shapes[buffer.shape];
    const ModelDataBuffer bytes{buffer.type, memory ? memory + buffer.offset : nullptr, buffer.size};
    (buffer.indices ? shape.indices : shape.vertices) = bytes;
  }
}

ScriptValue ModelDataInput::Get(const ScriptValue& object, const char* name) {
  ScriptValue value = object.Member(name);
  if (value.IsException()) throw Failure();
  return value;
}

ScriptValue ModelDataInput::Get(const ScriptValue& array, std::int64_t index) {
  ScriptValue value(js_, JS_GetPropertyInt64(js_, array.get(), index));
  if (value.IsException()) throw Failure();
  return value;
}

std::int64_t ModelDataInput::Length(const ScriptValue& array) {
  std::int64_t length = 0;
  if (JS_GetLength(js_, array.get(), &length) < 0) throw Failure();
  return length;
}

std::string ModelDataInput::Text(const ScriptValue& string) {
  std::optional<std::string> text = ToText(js_, string.get(), kLongestPath);
  if (!text) throw Failure{"out of memory"};
  return std::move(*text);
}

}  // namespace zadaradud
