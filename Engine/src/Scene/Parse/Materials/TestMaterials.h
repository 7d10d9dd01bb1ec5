// A scene with an empty picture and a folder of assets, for tests that load materials into it.
#pragma once

#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <string_view>
#include <utility>

#include "Runtime/LiveProperties.h"
#include "Runtime/SceneRuntimeContext.h"
#include "Scene/Parse/ParseContext.h"
#include "Scene/Parse/ParseSession.h"
#include "Scene/Parse/Textures/RuntimeImageSource.h"
#include "Scene/Parse/Textures/WPTexImageParser.h"
#include "Scene/Parse/wpscene/TestAssets.h"
#include "Scene/Parse/wpscene/WPMaterial.h"
#include "Scene/Scene.h"
#include "Scene/TargetNames.h"
#include "Utils/Json.h"

namespace zadaradud::testing {

class MaterialTest : public ::testing::Test {
 protected:
  MaterialTest() {
    ctx_.scene = std::make_shared<Scene>();
    ctx_.vfs = const_cast<fs::VFS*>(&assets_.vfs());
    ctx_.scene->imageSource = std::make_unique<RuntimeImageSource>(std::make_unique<WPTexImageParser>(&assets_.vfs()));
    ctx_.scene->renderTargets[std::string(kOutputTarget)] = {.width = 64, .height = 32};
    WriteShader("plain", "void main() { gl_FragColor = vec4(1.0); }\n");
  }

  void WriteShader(const std::string& name, std::string_view fragment) {
    assets_.Write("shaders/" + name + ".vert",
                  "uniform mat4 g_ModelViewProjectionMatrix;\nattribute vec3 a_Position;\n"
                  "void main() { gl_Position = mul(vec4(a_Position, 1.0), g_ModelViewProjectionMatrix); }\n");
    assets_.Write("shaders/" + name + ".frag", fragment);
  }

  void GiveRuntime(PropertyMap properties = {}) {
    SceneRuntimeBootstrap bootstrap;
    bootstrap.projectProperties = std::move(properties);
    ctx_.scene->runtime = std::make_unique<SceneRuntimeContext>(std::move(bootstrap));
  }

  // The members of a material's pass.
  static wpscene::WPMaterial Record(std::string_view pass) {
    nlohmann::json document;
    EXPECT_TRUE(ParseJson(R"({"passes": [{)" + std::string(pass) + "}]}", document));
    wpscene::WPMaterial record;
    EXPECT_TRUE(record.FromJson(document));
    return record;
  }

  LogCapture log_;
  TestAssets assets_;
  ParseSession session_;
  ParseContext ctx_;
};

}  // namespace zadaradud::testing
