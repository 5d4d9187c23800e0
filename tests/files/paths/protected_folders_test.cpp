/*
 * Pins which reason classify_protected_folder gives for a folder, or that it gives none. Calls go
 * through what_is, which turns the optional result into plain text that tables can compare. Most
 * tests pass the home folder along; the others leave it out and set HOME first. That variable
 * belongs to the whole process and is not put back, so a test that relies on it must set its own.
 */
#include "files/paths/protected_folders.h"

#include <fmt/format.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include "tests/cases/cases.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

constexpr const char* kFree = "";
constexpr const char* kRoot = "the filesystem root";
constexpr const char* kHome = "your home folder";
constexpr const char* kHolder = "a system folder";
constexpr const char* kSystem = "a protected system folder";
constexpr const char* kOnVolume = "a system folder on a mounted volume";
constexpr const char* kAppData = "your personal app-data folder";

template <class... Places>
std::string_view what_is(const Places&... places) {
  // No phrase means the folder is free and becomes the empty kFree. The view is returned after
  // phrase is gone, so the text must live in storage that outlasts it.
  const auto phrase = classify_protected_folder(places...);
  return phrase ? phrase->fixed.text() : kFree;
}

struct Case {
  const char* folder;
  const char* reason;
};

void expect_reasons(const char* home, const std::vector<Case>& cases) {
  for (const auto& [folder, reason] : cases) {
    EXPECT_EQ(what_is(folder, home), reason) << folder;
  }
}

TEST(ProtectedFoldersTest, JudgesAsThePagesDo) {
  for (const json::Value& row : cases("protected_folders", "classify_protected_folder")) {
    const std::string folder = text(row, "folder");
    EXPECT_EQ(what_is(folder, text(row, "home")), text(row, "is")) << folder;
  }
}

// The chat is stricter with these.
TEST(ProtectedFoldersTest, LeavesOtherHiddenFoldersAndTheEmptyPathFree) {
  expect_reasons("/home/ann", {{"/home/ann/.cached", kFree}, {"", kFree}});
}

TEST(ProtectedFoldersTest, OnOtherSystems) {
  expect_reasons(R"(C:\Users\me)", {{R"(C:\)", kRoot},
                                    {"c:", kRoot},
                                    {"D:/", kRoot},
                                    {R"(C:\Users\me)", kHome},
                                    {"c:/USERS/ME/", kHome},
                                    {R"(C:\Users)", kHolder},
                                    {R"(C:\Users\other)", kFree},
                                    {R"(C:\\Windows\\)", kSystem},
                                    {R"(D:\Windows\System32)", kSystem},
                                    {R"(C:\Program Files (x86)\App)", kSystem},
                                    {R"(C:\$Recycle.Bin)", kSystem},
                                    {R"(C:\usr)", kSystem},
                                    {R"(C:\usrdata)", kFree},
                                    {R"(C:\Users\me\AppData\Roaming\x)", kAppData},
                                    {R"(C:\Users\me\AppDataX)", kFree},
                                    {R"(C:\Users\me\Library\CloudStorage)", kAppData},
                                    {R"(C:\Users\me\Library\CloudStorage\Drive)", kFree},
                                    {"/Volumes/Disk", kFree},
                                    {"/Volumes/Disk/Windows", kOnVolume}});
}

TEST(ProtectedFoldersTest, AsksWhereTheHomeFolderIs) {
  setenv("HOME", "/tmp/ann", 1);
  EXPECT_EQ(what_is("/tmp/ann"), kHome);
}

TEST(ProtectedFoldersTest, AHomeFolderBehindALinkHasTwoPaths) {
  const std::string real = fmt::format("/var/tmp/quorva-test-{}", getpid());  // As "/var/home/ann".
  const Sandbox box;
  std::filesystem::create_directory(real);
  std::filesystem::create_directory_symlink(real, box / "ann");
  setenv("HOME", (box / "ann").c_str(), 1);
  // Both spellings must count as home. real lies below /var, so unless the link in HOME is
  // resolved, its Downloads would be judged a system folder.
  for (const std::string& home : {real, (box / "ann").native()}) {
    EXPECT_EQ(what_is(home), kHome);
    EXPECT_EQ(what_is(home + "/Downloads"), kFree);
    EXPECT_EQ(what_is(home + "/.config/x"), kAppData);
  }
  // By its text this is /var/tmp/ann, which lies beside the home folder and not in it, so the
  // system rule applies.
  EXPECT_EQ(what_is(real + "/../ann"), kSystem);
  std::filesystem::remove(real);
}

}  // namespace
}  // namespace quorva
