// Models that scripts make out of vertices of their own, and the layers that draw them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "Utils/Linalg.h"
#include "Utils/StringMap.h"

namespace zadaradud {

class SceneNode;
class SceneRuntimeContext;
struct ModelDataResource;
struct SceneMaterial;

enum class ModelDataElement : std::uint32_t { Float = 0, UInt16 = 1, UInt32 = 2 };

// What a vertex has, in this order.
enum ModelDataVertexFormat : std::uint32_t {
  kModelDataPosition = 0x1,
  kModelDataNormal = 0x2,
  kModelDataTangent = 0x4,
  kModelDataTexCoord = 0x8,
  kModelDataColor = 0x8000,
};

struct ModelDataAttribute {
  std::uint32_t bit;
  const char* name;  // in shaders
  std::uint32_t floats;
};
inline constexpr ModelDataAttribute kModelDataAttributes[] = {{kModelDataPosition, "a_Position", 3},
                                                              {kModelDataNormal, "a_Normal", 3},
                                                              {kModelDataTangent, "a_Tangent4", 4},
                                                              {kModelDataTexCoord, "a_TexCoord", 2},
                                                              {kModelDataColor, "a_Color", 4}};

// The bytes belong to the script and are valid during the call only.
struct ModelDataBuffer {
  ModelDataElement type = ModelDataElement::Float;
  const std::byte* data = nullptr;
  std::size_t size = 0;
};

struct ModelDataShapeUpdate {
  bool remove = false;
  std::optional<ModelDataBuffer> vertices;
  std::optional<ModelDataBuffer> indices;
  bool indexBufferNull = false;  // given as null: the shape has no indices from now on
  std::optional<std::uint32_t> vertexFormat;
  std::optional<std::string> materialName;
  std::optional<bool> vertexDynamic;
  std::optional<bool> indexDynamic;
};

struct ModelDataUpdate {
  std::vector<ModelDataShapeUpdate> shapes;
  std::optional<Vector3f> boundsMin;
  std::optional<Vector3f> boundsMax;
};

struct ModelDataMaterial {
  std::shared_ptr<SceneMaterial> sceneMaterial;
  std::uint32_t requiredAttributes = 0;  // format bits that the shader reads
  // Called when a layer starts to draw the shape; may be empty.
  std::function<void(std::shared_ptr<SceneNode> node, std::uint32_t submesh)> attachNode;
  // Gives the material that draws the shape's shadow, or null. Empty in a scene without shadows.
  std::function<std::shared_ptr<ModelDataMaterial>()> shadowCaster;
};

struct ModelDataLayerOptions {
  bool perspective = false;
  bool castshadow = true;
  bool solid = true;
  bool disablepropagation = false;
  bool reflected = true;
};

class ModelData {
 public:
  // Null and a reason in the error when there is no such material.
  using MaterialFactory = std::function<std::shared_ptr<ModelDataMaterial>(
      std::string_view path, std::uint32_t vertexFormat, std::string& error)>;
  using LayerFactory =
      std::function<void(std::shared_ptr<SceneNode> node, const std::vector<std::shared_ptr<ModelDataMaterial>>& shapes,
                         const ModelDataLayerOptions& options)>;

  explicit ModelData(SceneRuntimeContext& context) : context_(context) {}

  void ConfigureModelData(MaterialFactory materials, LayerFactory layers);

  // A token, or 0 with the reason in the error.
  std::uint32_t CreateModelData(const ModelDataUpdate& update, std::string& error);
  // replace: build it anew; otherwise only the contents of buffers that were made dynamic change.
  bool UpdateModelData(std::uint32_t token, const ModelDataUpdate& update, bool replace, std::string& error);
  void DestroyModelData(std::uint32_t token);  // it stays until its last layer has gone

  // The new layer's name; empty when it can't be made.
  std::string CreateModelDataLayer(std::uint32_t token, const ModelDataLayerOptions& options, std::string_view creator);
  void ForgetModelDataLayer(std::string_view layer);
  std::optional<Vector3f> ModelDataLayerColor(std::string_view layer) const;
  bool SetModelDataLayerColor(std::string_view layer, const Vector3f& colour);

 private:
  struct ModelDataLayer {
    std::uint32_t token = 0;
    std::weak_ptr<SceneNode> node;
    Vector3f color{1, 1, 1};
    ModelDataLayerOptions options;
  };

  ModelDataResource* FindResource(std::uint32_t token) const;
  // Gives the layer the model's vertices, and tinted copies of its materials.
  void InstallModelDataLayer(const std::string& name, const ModelDataResource& resource);

  SceneRuntimeContext& context_;
  MaterialFactory materialFactory_;
  LayerFactory layerFactory_;
  std::unordered_map<std::uint32_t, std::shared_ptr<ModelDataResource>> resources_;  // by token
  StringMap<ModelDataLayer> layers_;
};

}  // namespace zadaradud
