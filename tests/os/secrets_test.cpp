#include "os/secrets.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <set>
#include <thread>
#include <vector>

#include "os/folders.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

constexpr std::string_view kKey = "sk-Grüße-1234567890";

class SecretsTest : public testing::Test {
 protected:
  SecretsTest() { setenv("XDG_DATA_HOME", home.path().c_str(), 1); }
  ~SecretsTest() override { unsetenv("XDG_DATA_HOME"); }

  Sandbox home;
};

TEST_F(SecretsTest, AProtectedTextIsUnreadableUntilItIsTakenBack) {
  const std::string stored = protect(kKey);
  EXPECT_EQ(stored.find("sk-"), std::string::npos);
  EXPECT_NE(protect(kKey), stored);  // Nobody sees that two are equal.
  EXPECT_EQ(unprotect(stored), kKey);
  EXPECT_EQ(protect(""), "");

  for (const auto& item : std::filesystem::directory_iterator(data_folder())) {
    struct stat facts {};
    lstat(item.path().c_str(), &facts);
    EXPECT_EQ(facts.st_mode & 0777, 0600u) << item.path();
  }
}

TEST_F(SecretsTest, WhatWasNeverProtectedIsReadAsItIs) {
  for (const char* text : {"", "sk-old", "quorva"}) EXPECT_EQ(unprotect(text), text);
}

TEST_F(SecretsTest, WhatCannotBeReadAnyMoreIsMissing) {
  const std::string stored = protect(kKey);
  for (size_t i = stored.size() - 30; i < stored.size(); ++i) {
    std::string changed = stored;
    changed[i] = changed[i] == 'A' ? 'Q' : 'A';
    EXPECT_EQ(unprotect(changed), std::nullopt) << i;
  }
  EXPECT_EQ(unprotect(stored.substr(0, stored.size() / 2)), std::nullopt);

  std::filesystem::remove_all(data_folder());
  EXPECT_EQ(unprotect(stored), std::nullopt);
  EXPECT_EQ(unprotect(protect("sk-new")), "sk-new");
  EXPECT_EQ(unprotect(stored), std::nullopt);
}

TEST_F(SecretsTest, TheFirstSecretsOfSeveralThreadsShareOneKey) {
  std::vector<std::string> stored(8);
  std::vector<std::thread> threads;
  for (std::string& text : stored) threads.emplace_back([&text] { text = protect(kKey); });
  for (std::thread& thread : threads) thread.join();
  for (const std::string& text : stored) EXPECT_EQ(unprotect(text), kKey);
}

}  // namespace
}  // namespace quorva
