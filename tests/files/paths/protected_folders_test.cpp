#include "files/paths/protected_folders.h"

#include <gtest/gtest.h>

namespace quorva {
namespace {

constexpr const char* kFree = "";
constexpr const char* kRoot = "the filesystem root";
constexpr const char* kHome = "your home folder";
constexpr const char* kHolder = "a system folder";
constexpr const char* kSystem = "a protected system folder";
constexpr const char* kOnVolume = "a system folder on a mounted volume";
constexpr const char* kAppData = "your personal app-data folder";

struct Case {
  const char* folder;
  const char* reason;
};

void expect_reasons(const char* home, const std::vector<Case>& cases) {
  for (const auto& [folder, reason] : cases) {
    EXPECT_EQ(classify_protected_folder(folder, home).value_or(kFree), reason) << folder;
  }
}

TEST(ProtectedFoldersTest, OnThisSystem) {
  expect_reasons("/home/ann", {{"", kFree},
                               {"/", kRoot},
                               {"//", kRoot},
                               {"/home/ann", kHome},
                               {"/home//ann/", kHome},
                               {"/home", kHolder},
                               {"/home/ben", kFree},
                               {"/home/ann/Documents", kFree},
                               {"/home/ann/.config/app", kAppData},
                               {"/home/ann/.local", kAppData},
                               {"/home/ann/.cache", kAppData},
                               {"/home/ann/.cached", kFree},
                               {"/usr/local", kSystem},
                               {"/usrdata", kFree},
                               {"/home/ann/../../etc", kSystem},
                               {"/home/ann/./Documents/..", kHome},
                               {R"(/home/ann\.config)", kFree},
                               {"/mnt/disk", kFree},
                               {"/mnt/disk/Windows/Temp", kOnVolume},
                               {"/media/disk/photos", kFree},
                               {"/media/disk/Windows", kOnVolume},
                               {"/media/ann", kSystem},
                               {"/media/ann/disk", kFree},
                               {"/media/ann/disk/photos", kFree},
                               {"/media/ann/disk/Program Files/App", kOnVolume},
                               {"/run/media/ann", kSystem},
                               {"/run/media/ann/disk", kFree},
                               {"/run/media/ann/disk/etc", kOnVolume},
                               {"/run/media/ann/disk/photos", kFree}});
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
  expect_reasons("/Users/me", {{"/Users/me/Library/Mobile Documents", kAppData},
                               {"/Users/me/Library/Mobile Documents/com~apple~CloudDocs/Taxes", kFree},
                               {"/Users/me/Library/Mobile Documents/notes/Documents/a", kFree},
                               {"/Users/me/Library/Mobile Documents/notes/Data", kAppData}});
}

TEST(ProtectedFoldersTest, WithoutAHomeFolderTheSystemIsStillProtected) {
  expect_reasons("", {{"/etc", kSystem}, {"/home/ann/.config", kFree}});
  expect_reasons("/", {{"/etc", kSystem}, {"/.config", kFree}});
}

TEST(ProtectedFoldersTest, AsksWhereTheHomeFolderIs) {
  setenv("HOME", "/tmp/ann", 1);
  EXPECT_EQ(classify_protected_folder("/tmp/ann"), kHome);
}

}  // namespace
}  // namespace quorva
