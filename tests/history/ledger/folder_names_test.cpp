/*
 * Checks that one folder reached through several symbolic links gets a single spelling, also
 * within the paths of files below it.
 */
#include "history/ledger/folder_names.h"

#include <gtest/gtest.h>

#include "tests/sandbox.h"

namespace quorva {
namespace {

TEST(FolderNames, AFolderBehindLinksHasOneName) {
  const Sandbox home;
  const auto in_home = [&](std::string_view name) { return (home / name).native(); };
  std::filesystem::create_directories(home / "disk/Documents/Taxes");
  for (const char* link : {"Documents", "The same documents"})
    std::filesystem::create_directory_symlink("disk/Documents", home / link);
  const FolderNames names({in_home("The same documents/Taxes"), in_home("Documents/"),
                           in_home("disk/Documents"), in_home("The same documents"), in_home("gone"), ""});
  for (const char* name : {"Documents", "The same documents", "disk/Documents"}) {
    EXPECT_EQ(names.one_for_all(in_home(name) + "/Taxes/a.pdf"), in_home("Documents/Taxes/a.pdf"));
  }
  // The name begins with the letters of a listed folder yet is another one, so a match has to end
  // at a slash or at the end.
  EXPECT_EQ(names.one_for_all(in_home("disk/Documents 2/a.pdf")), in_home("disk/Documents 2/a.pdf"));
}

}  // namespace
}  // namespace quorva
