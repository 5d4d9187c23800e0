/*
 * Checks that suggest_onboarding_folders offers a folder that directly holds visible files, found
 * through the user's own folder settings in a sandbox home.
 */
#include "files/read/onboarding_folders.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include "tests/sandbox.h"

namespace quorva {
namespace {

TEST(OnboardingFoldersTest, OffersFoldersThatHoldFiles) {
  const Sandbox home;
  setenv("HOME", home.path().c_str(), 1);
  // Otherwise the settings might be read from outside the sandbox home.
  unsetenv("XDG_CONFIG_HOME");
  // Whoever wants no desktop folder has the home folder in its place.
  home.write(".config/user-dirs.dirs", "XDG_DESKTOP_DIR=\"$HOME/\"\nXDG_DOWNLOAD_DIR=\"$HOME/Geladen\"\n");
  home.write("notes.txt", "");
  home.write("Geladen/a.txt", "");
  home.write("Geladen/b.txt", "");
  home.write("Geladen/.hidden", "");
  home.write("Geladen/film.mp4.part", "");
  home.write("Documents/Letters/a.txt", "");

  // Documents is missing because its file lies deeper, and the desktop because it is the home
  // folder itself. Two of Geladen's four files count.
  EXPECT_EQ(json::to_json_string(suggest_onboarding_folders()),
            R"([{"name":"Downloads","path":")" + (home / "Geladen").native() + R"(","fileCount":2}])");
}

}  // namespace
}  // namespace quorva
