#include "Scene/Parse/Shaders/StoredProgram.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <nlohmann/json.hpp>
#include <string>
#include <thread>

#include "Fs/PhysicalFs.h"
#include "Fs/VFS.h"
#include "Scene/Parse/Shaders/SealedDocument.h"
#include "Utils/Testing.h"

namespace zadaradud {
namespace {

using nlohmann::json;

constexpr const char* kPath = "/cache/scene/programs01/key.json";

StoredProgram Example() {
  StoredProgram program{"{}", "build 1", {{"a.h", "float a;"}, {"b.h", std::nullopt}}, {}};
  shader::TranslatorShaderMetalStage stage;
  stage.kind = ShaderType::Fragment;
  stage.source = "fragment";
  stage.entryPoint = "main0";
  stage.languageVersion = "2.0";
  stage.bindings = {{"g_Texture0", 0, 3, 1, 2}};
  stage.textureOriginFlipped = true;
  stage.spirv = {0x07230203, 0xFFFFFFFF};
  program.output.stages = {stage};
  program.output.metadata = R"({"combos":[{"name":"A","value":"1"}]})";
  program.output.reflection = R"({"active_texture_slots":[3]})";
  program.output.programKey = "key";
  program.output.fragmentInfo.active = {3};
  return program;
}

struct StoredProgramTest : ::testing::Test {
  StoredProgramTest() { vfs.Mount("/cache", fs::CreatePhysicalFs(folder.path().string(), true), "cache"); }

  testing::TemporaryFolder folder;
  fs::VFS vfs;
};

TEST_F(StoredProgramTest, ComesBackWhole) {
  const StoredProgram program = Example();
  ASSERT_TRUE(WriteProgramFile(vfs, kPath, StoredProgramToJson(program)));
  const auto read = ReadProgramFile(vfs, kPath);
  ASSERT_TRUE(read);
  EXPECT_EQ(read->includes, program.includes);
  EXPECT_EQ(read->output.info.combos.at("A"), "1");
  EXPECT_EQ(read->output.fragmentInfo.active, program.output.fragmentInfo.active);
  EXPECT_EQ(read->output.stages[0].spirv, program.output.stages[0].spirv);
  EXPECT_TRUE(read->output.stages[0].textureOriginFlipped);
  EXPECT_EQ(StoredProgramToJson(*read), StoredProgramToJson(program));
}

TEST_F(StoredProgramTest, HoldsWhileNothingChanged) {
  const StoredProgram program = Example();
  shader::ShaderIncludeTexts files = program.includes;
  const TranslatorCompileEnv env{.replay = &files};
  EXPECT_TRUE(StillHolds(program, "{}", "build 1", 1, env));
  EXPECT_FALSE(StillHolds(program, "{ }", "build 1", 1, env));
  EXPECT_FALSE(StillHolds(program, "{}", "build 2", 1, env));
  EXPECT_FALSE(StillHolds(program, "{}", "build 1", 2, env));
  files["b.h"] = "";  // was missing, is there now
  EXPECT_FALSE(StillHolds(program, "{}", "build 1", 1, env));
  files = {{"a.h", "float b;"}};
  EXPECT_FALSE(StillHolds(program, "{}", "build 1", 1, env));
}

TEST_F(StoredProgramTest, DamagedFilesAreNoPrograms) {
  const StoredProgram program = Example();
  const std::string whole = StoredProgramToJson(program);
  const auto is_read = [&](const std::string& text) {
    folder.Write("scene/programs01/key.json", text);
    return ReadProgramFile(vfs, kPath) != nullptr;
  };
  EXPECT_TRUE(is_read(whole));
  for (std::size_t size = 0; size < whole.size(); ++size) EXPECT_FALSE(is_read(whole.substr(0, size))) << size;
  for (std::size_t at = 0; at < whole.size(); ++at) {
    std::string damaged = whole;
    damaged[at] ^= 1;
    EXPECT_FALSE(is_read(damaged)) << at;
  }

  // Written whole, but by a build that kept programs differently.
  json entry = json::parse(whole);
  entry.erase("written_sha1");
  EXPECT_TRUE(is_read(Sealed(entry.dump())));
  for (const auto& [key, value] : entry.items()) {
    json other = entry;
    other.erase(key);
    EXPECT_FALSE(is_read(Sealed(other.dump()))) << key;
    other[key] = 7;
    EXPECT_FALSE(is_read(Sealed(other.dump()))) << key;
  }
  for (const char* key : {"kind", "source", "metal", "spirv"}) {
    json other = entry;
    other["stages"][0].erase(key);
    EXPECT_FALSE(is_read(Sealed(other.dump()))) << key;
    other["stages"][0][key] = "";
    EXPECT_FALSE(is_read(Sealed(other.dump()))) << key;
  }

  StoredProgram large = program;
  large.request.append((16 << 20) - whole.size(), ' ');
  EXPECT_TRUE(is_read(StoredProgramToJson(large)));
  large.request += ' ';
  EXPECT_FALSE(is_read(StoredProgramToJson(large)));
}

// Several processes write the same file and die at any moment. Whoever reads it finds one of them whole.
TEST_F(StoredProgramTest, KilledWritersLeaveWholePrograms) {
  StoredProgram program = Example();
  program.output.stages[0].source.assign(1 << 18, 'x');
  const std::string text = StoredProgramToJson(program);
  ASSERT_TRUE(WriteProgramFile(vfs, kPath, text));
  for (int round = 0; round < 20; ++round) {
    const pid_t writer = fork();
    ASSERT_GE(writer, 0) << "to kill nobody would kill everybody";
    if (writer == 0) {
      prctl(PR_SET_PDEATHSIG, SIGKILL);
      while (true) WriteProgramFile(vfs, kPath, text);
    }
    std::this_thread::sleep_for(std::chrono::microseconds(500 + 617 * round));
    EXPECT_TRUE(ReadProgramFile(vfs, kPath)) << round;
    kill(writer, SIGKILL);
    waitpid(writer, nullptr, 0);
    EXPECT_TRUE(ReadProgramFile(vfs, kPath)) << round;
  }
}

}  // namespace
}  // namespace zadaradud
