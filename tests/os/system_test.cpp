#include <gtest/gtest.h>
#include <stdlib.h>
#include <sys/stat.h>

#include "base/error.h"
#include "os/file_facts.h"
#include "os/file_manager.h"
#include "os/folders.h"
#include "os/open_address.h"
#include "os/system_error.h"
#include "os/system_facts.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

namespace fs = std::filesystem;

TEST(Folders, DataLiesWhereThePersonsSystemWantsIt) {
  setenv("HOME", "/tmp/h", 1);
  setenv("XDG_DATA_HOME", "/tmp/d", 1);
  EXPECT_EQ(data_folder(), "/tmp/d/com.quorva.direct");
  EXPECT_EQ(private_folder(), "/tmp/h/.quorva");
  setenv("XDG_DATA_HOME", "relative", 1);
  EXPECT_EQ(data_folder(), "/tmp/h/.local/share/com.quorva.direct");
}

TEST(SystemError, IsSaidInPlainWords) {
  const std::pair<int, std::string_view> cases[] = {
      {EACCES, "system.no_permission"}, {EPERM, "system.no_permission"},   {EBUSY, "system.in_use"},
      {EDQUOT, "system.disk_full"},     {ENOTCONN, "system.disk_failure"}, {EILSEQ, "system.failed"},
  };
  for (const auto& [code, phrase] : cases) {
    EXPECT_EQ(sentence_of({code, std::system_category()}).code, phrase);
    EXPECT_EQ(system_error(code).what(), std::generic_category().message(code));
  }
}

TEST(SystemFacts, NamesTheVersionOfTheDistribution) {
  Sandbox system;
  const fs::path debian = system.write(
      "debian", "PRETTY_NAME=x\nNAME=\"Debian GNU/Linux\"\nVERSION=\"12 (bookworm)\"\nVERSION_ID=\"12\"\n");
  EXPECT_EQ(system_facts(debian).os, "Debian GNU/Linux");
  EXPECT_EQ(system_facts(debian).version, "12");
  EXPECT_EQ(system_facts(system.write("rolling", "ID=arch\n")).version, "");
  EXPECT_EQ(system_facts(system / "missing").os, "Linux");
}

TEST(FileFacts, OnlyAFileWithoutAnyDataIsAPlaceholder) {
  Sandbox home;
  const fs::path placeholder = home.write("placeholder", "");
  fs::resize_file(placeholder, 5'000'000);
  const fs::path with_hole = home.write("with hole", "x");
  fs::resize_file(with_hole, 5'000'000);
  mkfifo((home / "pipe").c_str(), 0600);

  EXPECT_TRUE(is_cloud_placeholder(placeholder));
  EXPECT_FALSE(is_cloud_placeholder(with_hole));
  EXPECT_FALSE(is_cloud_placeholder(home.write("empty", "")));
  EXPECT_FALSE(is_cloud_placeholder(home / "pipe"));
  EXPECT_FALSE(is_cloud_placeholder(home / "missing"));
}

TEST(OpenAddress, OnlyTheHostReachesTheLog) {
  EXPECT_EQ(loggable_address("HTTPS://Example.org/reset?token=abc"), "https://Example.org");
  EXPECT_EQ(loggable_address("https://me:secret@example.org:8080#token"), "https://example.org:8080");
  EXPECT_EQ(loggable_address("mailto:somebody@example.org"), "mailto:");
}

TEST(OpenAddress, OpensWebAndMailAddressesWithThePersonsProgram) {
  Sandbox system;
  const fs::path opener = system.write("bin/xdg-open", "#!/bin/sh\nprintf '%s' \"$1\" > \"$0.seen\"\n");
  chmod(opener.c_str(), 0700);
  setenv("PATH", ((system / "bin").string() + ":/usr/bin:/bin").c_str(), 1);

  const std::string address = "https://example.org/a?b='c' $(d)&e";
  open_url(address);
  EXPECT_EQ(system.read("bin/xdg-open.seen"), address);

  for (const char* refused : {"file:///etc/passwd", "/etc/passwd", "javascript:alert(1)", "--help", ""}) {
    EXPECT_THROW(open_url(refused), Error) << refused;
  }
  EXPECT_EQ(system.read("bin/xdg-open.seen"), address);

  system.write("bin/xdg-open", "#!/bin/sh\nexit 3\n");
  EXPECT_THROW(open_url(address), Error);
}

TEST(FileManager, ToldThatNoProgramOpensAFileAlsoAfterALongSearch) {
  Sandbox system;
  const fs::path opener = system.write("bin/xdg-open", "#!/bin/sh\nsleep 1\nexit 3\n");
  chmod(opener.c_str(), 0700);
  setenv("PATH", ((system / "bin").string() + ":/usr/bin:/bin").c_str(), 1);
  EXPECT_THROW(open_file(system.write("song.xyz", "")), Error);
}

TEST(FileManager, ShowsAFileSelectedOrAtLeastItsFolder) {
  Sandbox system;
  const auto write_program = [&](const char* name, const char* end) {
    const fs::path program =
        system.write(name, std::string("#!/bin/sh\nprintf '%s\\n' \"$@\" > \"$0.seen\"\n") + end);
    chmod(program.c_str(), 0700);
  };
  write_program("bin/dbus-send", "");
  write_program("bin/xdg-open", "");
  setenv("PATH", ((system / "bin").string() + ":/usr/bin:/bin").c_str(), 1);

  const fs::path file = system.write("a, b/50% für $(x).txt", "");
  reveal_in_file_manager(file);
  const std::string address =
      "file://" + system.path().string() + "/a%2C%20b/50%25%20f%C3%BCr%20%24%28x%29.txt";
  EXPECT_NE(system.read("bin/dbus-send.seen").find("array:string:" + address + "\n"), std::string::npos);
  EXPECT_FALSE(fs::exists(system / "bin/xdg-open.seen"));

  write_program("bin/dbus-send", "sleep 1\nexit 1\n");  // It couldn't be started.
  reveal_in_file_manager(file);
  EXPECT_EQ(system.read("bin/xdg-open.seen"), file.parent_path().string() + "\n");

  fs::remove(file);
  EXPECT_THROW(reveal_in_file_manager(file), Error);
}

}  // namespace
}  // namespace quorva
