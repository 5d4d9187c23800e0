/*
 * Runs the window commands through a command table, as a page would, and reads from the
 * TestDesktop what they asked of it. HOME is a sandbox, so folders and the settings file that
 * names them are looked up there.
 */
#include "app/window_commands.h"

#include <gtest/gtest.h>
#include <stdlib.h>

#include "tests/app/test_desktop.h"
#include "tests/bridge/run_command.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

class WindowCommandsTest : public testing::Test {
 protected:
  WindowCommandsTest() {
    // Changes the whole process, so XDG_CONFIG_HOME has to go as well, or the user's real settings
    // would be read instead of the .config written below.
    setenv("HOME", home_.path().c_str(), 1);
    unsetenv("XDG_CONFIG_HOME");
    add_window_commands(table_, desktop_);
    table_.open();
  }

  std::string call(std::string name, std::string arguments) {
    return run_command(table_, std::move(name), std::move(arguments));
  }

  Sandbox home_;
  TestDesktop desktop_;
  CommandTable table_{desktop_};
};

TEST_F(WindowCommandsTest, APageHidesItsWindowButCannotResizeIt) {
  EXPECT_EQ(call("plugin:window|hide", R"({"window":"search"})"), "null");
  EXPECT_EQ(desktop_.notes().back(), "hide search");
  EXPECT_EQ(call("plugin:window|set_size", R"({"window":"search"})"),
            R"(refused: "Command plugin:window|set_size not found")");
}

TEST_F(WindowCommandsTest, TheUsersFoldersBearTheNamesThatTheirDesktopGaveThem) {
  // No settings file exists yet, so the folder has its usual English name.
  EXPECT_EQ(call("plugin:path|resolve_directory", R"({"directory":"documents"})"),
            "\"" + (home_ / "Documents").string() + "\"");

  // One line for each rule: a comment does not count, a path may contain blanks, $HOME is replaced
  // while backslashes keep quotes and dollar signs as they are, and a relative path is passed
  // over, which leaves "Desktop".
  home_.write(".config/user-dirs.dirs",
              "# XDG_DOWNLOAD_DIR=\"/old\"\n"
              "XDG_DOWNLOAD_DIR=\"/mnt/big disk\"\n"
              "XDG_DOCUMENTS_DIR=\"$HOME/Mes \\\"vrais\\\" \\$documents\"\n"
              "XDG_DESKTOP_DIR=\"relative\"\n");
  EXPECT_EQ(call("plugin:path|resolve_directory", R"({"directory":"downloads"})"), R"("/mnt/big disk")");
  EXPECT_EQ(call("plugin:path|resolve_directory", R"({"directory":"documents"})"),
            "\"" + home_.path().string() + R"(/Mes \"vrais\" $documents")");
  EXPECT_EQ(call("plugin:path|resolve_directory", R"({"directory":"desktop"})"),
            "\"" + (home_ / "Desktop").string() + "\"");
}

TEST_F(WindowCommandsTest, AClosedDialogIsAnsweredWithNoPaths) {
  EXPECT_EQ(call("plugin:dialog|open", R"({"title":"Choose a folder","directory":true})"), "[]");
}

TEST_F(WindowCommandsTest, AFolderIsChosenFromWhereThePersonWas) {
  const std::string home = home_.path().string();
  // The same closed dialog that gives plugin:dialog|open an empty list is a refusal here.
  EXPECT_EQ(call("select_directory", "{}"), R"(refused: "No folder selected")");
  EXPECT_EQ(desktop_.notes().back(), "ask \"Choose a folder\" from \"" + home + "\"");

  desktop_.chosen = {"/home/t/in"};
  EXPECT_EQ(call("select_directory", R"({"defaultPath":")" + home + R"(","title":"Sort"})"),
            R"("/home/t/in")");
  EXPECT_EQ(desktop_.notes().back(), "ask \"Sort\" from \"" + home + "\"");
  // This folder does not exist, so the dialog starts in the home folder.
  call("select_directory", R"({"defaultPath":")" + home + R"(/gone"})");
  EXPECT_EQ(desktop_.notes().back(), "ask \"Choose a folder\" from \"" + home + "\"");
}

}  // namespace
}  // namespace quorva
