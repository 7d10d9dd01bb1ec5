#include "Scripting/Engine/Natives/ModelDataInput.h"

#include <gtest/gtest.h>

#include <cstring>
#include <memory>

namespace zadaradud {
namespace {

class ModelDataInputs : public ::testing::Test {
 protected:
  // The configuration may use "vertices", and "shape" for all that a shape needs.
  bool Read(const std::string& configuration, bool create = true, const std::function<bool()>& keepGoing = {}) {
    const std::string text =
        "{const vertices = new Float32Array(new ArrayBuffer(32, {maxByteLength: 32}), 8, 6).fill(1.5);"
        "const shape = {vertexBuffer: vertices, vertexFormat: ['position'], material: 'a.json'}; (" +
        configuration + ")}";
    const ScriptValue value(js.get(), JS_Eval(js.get(), text.c_str(), text.size(), "test", JS_EVAL_TYPE_GLOBAL));
    EXPECT_FALSE(value.IsException()) << configuration;
    return input.emplace(js.get()).Read(value.get(), create, keepGoing);
  }

  const std::unique_ptr<JSRuntime, void (*)(JSRuntime*)> runtime{JS_NewRuntime(), JS_FreeRuntime};
  const std::unique_ptr<JSContext, void (*)(JSContext*)> js{JS_NewContext(runtime.get()), JS_FreeContext};
  std::optional<ModelDataInput> input;
};

TEST_F(ModelDataInputs, ReadShapesAndBounds) {
  ASSERT_TRUE(Read(R"({boundingBoxMins: [1, 2, '3'], boundingBoxMaxs: {x: 4, y: 5, z: 6}, shapes: [
      {...shape, vertexFormat: ['uv', 'colour', 'position', 7, 'normal'], indexBuffer: new Uint16Array(3),
       isVertexBufferDynamic: true, isIndexBufferDynamic: 1},
      null, 'nothing', {vertexBuffer: [1, 2, 3], indexBuffer: null}, {indexBuffer: new Int32Array(3)}]})",
                   false));
  JS_RunGC(runtime.get());
  const auto& [shapes, low, high] = input->update();
  EXPECT_EQ(low, (Vector3f{1, 2, 3}));
  EXPECT_EQ(high, (Vector3f{4, 5, 6}));
  ASSERT_EQ(shapes.size(), 5u);

  const std::vector<float> vertices(6, 1.5f);
  ASSERT_EQ(shapes[0].vertices->size, 24u);
  EXPECT_EQ(std::memcmp(shapes[0].vertices->data, vertices.data(), 24), 0);
  EXPECT_EQ(shapes[0].indices->type, ModelDataElement::UInt16);
  EXPECT_EQ(shapes[0].vertexFormat, kModelDataPosition | kModelDataTexCoord);
  EXPECT_EQ(shapes[0].materialName, "a.json");
  EXPECT_EQ(shapes[0].vertexDynamic, true);
  EXPECT_EQ(shapes[0].indexDynamic, std::nullopt);
  EXPECT_TRUE(shapes[1].remove);
  EXPECT_FALSE(shapes[2].remove);
  EXPECT_TRUE(shapes[3].indexBufferNull && !shapes[3].vertices);
  EXPECT_TRUE(!shapes[4].indexBufferNull && !shapes[4].indices);
}

TEST_F(ModelDataInputs, SayWhatIsWrong) {
  const std::pair<const char*, const char*> cases[] = {
      {"{...shape, vertexBuffer: new Float64Array(3)}", "Vertex buffer missing"},
      {"{...shape, vertexFormat: ['colour']}", "Vertex format missing"},
      {"{...shape, material: 5}", "Material missing"},
      {"{...shape, get boundingBoxMaxs() { vertices.buffer.transfer(); }}", "Detached or resized model buffer"},
      {"{...shape, get material() { vertices.buffer.resize(28); return ''; }}", "Detached or resized model buffer"},
      {"{...shape, boundingBoxMins: [], boundingBoxMaxs: [0, 0, {valueOf() { vertices.buffer.transfer(); }}]}",
       "Detached or resized model buffer"},
      {"{...shape, get isIndexBufferDynamic() { throw 1; }}", ""},
  };
  for (const auto& [configuration, error] : cases) {
    EXPECT_FALSE(Read(configuration)) << configuration;
    EXPECT_EQ(input->error(), error) << configuration;
    EXPECT_EQ(JS_HasException(js.get()), input->error().empty()) << configuration;
    DiscardException(js.get());
  }

  EXPECT_FALSE(Read("{shapes: new Array(2 ** 32 - 1)}", true, [shapes = 0]() mutable { return ++shapes < 100; }));
  EXPECT_EQ(input->error(), "Model data operation interrupted");
}

}  // namespace
}  // namespace zadaradud
