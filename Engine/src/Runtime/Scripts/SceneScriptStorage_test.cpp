#include "Runtime/Scripts/SceneScriptStorage.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include "Utils/Testing.h"

namespace zadaradud {
namespace {

namespace fs = std::filesystem;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using testing::ReadFile;

constexpr bool kGlobal = true, kScreen = false;

std::string Document(const std::string& entries) { return R"({"entries":{)" + entries + R"(},"version":1})"; }

class ScriptStorage : public ::testing::Test {
 protected:
  void Open(SceneScriptStorage& opened, bool readOnly = false) { opened.Configure(folder.path(), "main", readOnly); }

  const testing::TemporaryFolder folder;
  const fs::path file = folder.path() / "global.json";
  testing::LogCapture log;
  SceneScriptStorage storage;
};

TEST_F(ScriptStorage, WritesTwoSecondsAfterATickSawAChange) {
  const fs::path own = folder.path() / "state" / "lake";
  storage.Configure(own, "left", false);
  storage.Set(kScreen, "name", "\u00e4");
  storage.FlushIfDue(10);
  storage.Set(kScreen, "best", "42");
  EXPECT_FALSE(storage.Delete(kGlobal, "best"));
  storage.FlushIfDue(11.9);
  EXPECT_FALSE(fs::exists(own));
  storage.FlushIfDue(12);
  EXPECT_EQ(ReadFile(own / "screen-left.json"), Document("\"best\":\"42\",\"name\":\"\u00e4\""));
  EXPECT_FALSE(fs::exists(own / "global.json"));
  EXPECT_EQ(fs::status(own).permissions(), fs::perms::owner_all);
}

TEST_F(ScriptStorage, TakesWhatOthersHaveWrittenSinceItWasOpened) {
  SceneScriptStorage before;
  Open(before);
  Open(storage);
  storage.Set(kScreen, "own", "1");
  before.Set(kScreen, "own", "2");
  before.Set(kScreen, "visits", "3");
  before.FlushNow();
  storage.Refresh();
  EXPECT_EQ(storage.Get(kScreen, "visits"), "3");
  EXPECT_EQ(storage.Get(kScreen, "own"), "1");
}

TEST_F(ScriptStorage, KeepsTheKeysOfOthersUnlessItIsCleared) {
  folder.Write("global.json", R"({"entries":{"a":"1","b":2,"gone":"3"},"version":7})");
  SceneScriptStorage other;
  Open(storage);
  Open(other);
  EXPECT_EQ(storage.Get(kGlobal, "a"), "1");
  EXPECT_EQ(storage.Get(kGlobal, "b"), std::nullopt);
  EXPECT_EQ(storage.Get(kScreen, "a"), std::nullopt);

  other.Set(kGlobal, "theirs", "4");
  other.FlushNow();
  storage.Set(kGlobal, "ours", "5");
  EXPECT_TRUE(storage.Delete(kGlobal, "gone"));
  storage.FlushNow();
  EXPECT_EQ(ReadFile(file), Document(R"("a":"1","ours":"5","theirs":"4")"));

  storage.Clear(kGlobal);
  storage.Set(kGlobal, "x", "6");
  storage.FlushNow();
  EXPECT_EQ(ReadFile(file), Document(R"("x":"6")"));
}

TEST_F(ScriptStorage, WritesNothingWhenItIsReadOnly) {
  Open(storage, true);
  storage.Set(kGlobal, "a", "1");
  storage.FlushNow();
  EXPECT_EQ(storage.Get(kGlobal, "a"), "1");
  Open(storage);
  storage.FlushNow();
  EXPECT_TRUE(fs::is_empty(folder.path()));
}

TEST_F(ScriptStorage, RefusesWhatIsTooLarge) {
  EXPECT_TRUE(storage.Set(kScreen, "large", std::string(99'982, 'x')));
  EXPECT_FALSE(storage.Set(kScreen, "small", "123"));
  EXPECT_TRUE(storage.Set(kScreen, "small", "12"));
  EXPECT_TRUE(storage.Set(kScreen, "small", "21"));
  EXPECT_FALSE(storage.Set(kScreen, "small", "123"));
  EXPECT_EQ(storage.Get(kScreen, "small"), "21");
  storage.Delete(kScreen, "small");
  EXPECT_TRUE(storage.Set(kScreen, "other", "12"));

  EXPECT_TRUE(storage.Set(kGlobal, std::string(4096, 'k'), ""));
  EXPECT_FALSE(storage.Set(kGlobal, std::string(4097, 'k'), ""));

  int keys = 0;
  while (keys < 50'000 && storage.Set(kGlobal, std::to_string(keys), ""))
    storage.Delete(kGlobal, std::to_string(keys++));
  EXPECT_LT(keys, 50'000) << "keys that come and go are remembered until they are written";
  storage.FlushIfDue(0);
  EXPECT_TRUE(storage.Set(kGlobal, "again", ""));
}

TEST_F(ScriptStorage, TriesAgainWhatAFullDiskRefused) {
  folder.Write("global.json", Document(R"("old":"1")"));
  Open(storage);
  storage.Set(kGlobal, "new", "2");
  for (int attempt = 0; attempt < 3; ++attempt) {
    fs::create_symlink("/dev/full", file.string() + ".tmp." + std::to_string(getpid()));
    storage.FlushNow();
    EXPECT_EQ(ReadFile(file), Document(R"("old":"1")"));
  }
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr(" cannot be written")));
  storage.FlushIfDue(1);
  storage.FlushIfDue(3);
  EXPECT_EQ(ReadFile(file), Document(R"("new":"2","old":"1")"));
}

TEST_F(ScriptStorage, WaitsWithTheWriteWhileTheFileCannotBeRead) {
  Open(storage);
  storage.Set(kGlobal, "new", "2");
  fs::create_symlink("global.json", file);
  storage.FlushNow();
  EXPECT_TRUE(fs::is_symlink(file));
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr(" cannot be read: ")));

  folder.Write("global.json", Document(R"("old":"1")"));
  storage.FlushNow();
  EXPECT_EQ(ReadFile(file), Document(R"("new":"2","old":"1")"));
}

TEST_F(ScriptStorage, MendsADamagedFileFromMemory) {
  folder.Write("global.json", Document(R"("old":"1")"));
  Open(storage);
  folder.Write("global.json", R"({"entries":[)");
  SceneScriptStorage other;
  Open(other);
  EXPECT_THAT(log.Take(), ElementsAre(HasSubstr(" cannot be read; it starts empty")));

  storage.Set(kGlobal, "bad\xFF", "2");
  storage.FlushNow();
  EXPECT_EQ(ReadFile(file), Document("\"bad\ufffd\":\"2\",\"old\":\"1\""));
}

}  // namespace
}  // namespace zadaradud
