#include "base/log.h"

#include <gtest/gtest.h>

#include "tests/sandbox.h"

namespace quorva {
namespace {

TEST(LogFileTest, KeepsThreeFilesThatOnlyTheUserCanRead) {
  const Sandbox folder;
  ASSERT_TRUE(start_log_file(folder / "Quorva.log"));
  log_warn("first line of {}", "all");
  EXPECT_NE(folder.read("Quorva.log").find("[warning] first line of all\n"), std::string::npos);

  const std::string long_line(1'000'000, 'x');
  testing::internal::CaptureStderr();
  for (int i = 0; i < 20; ++i) log_info("{}", long_line);
  log_info("last line");
  testing::internal::GetCapturedStderr();

  int files = 0;
  for (const auto& entry : std::filesystem::directory_iterator(folder.path())) {
    ++files;
    EXPECT_LE(entry.file_size(), 5'000'000u);
    EXPECT_EQ(entry.status().permissions(), std::filesystem::perms(0600)) << entry.path();
  }
  EXPECT_EQ(files, 3);
  EXPECT_NE(folder.read("Quorva.log").find("last line"), std::string::npos);
}

TEST(LogFileTest, SaysWhenTheFileCannotBeOpened) {
  const Sandbox folder;
  folder.write("file", "in the way");
  EXPECT_FALSE(start_log_file(folder / "file" / "Quorva.log"));
  log_info("the log goes on");
}

}  // namespace
}  // namespace quorva
