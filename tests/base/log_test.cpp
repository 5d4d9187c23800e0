#include "base/log.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <sstream>

namespace quorva {
namespace {

namespace fs = std::filesystem;

class LogFileTest : public testing::Test {
 protected:
  LogFileTest() {
    char name[] = "/tmp/quorva-log-XXXXXX";
    folder = mkdtemp(name);
  }
  ~LogFileTest() override { fs::remove_all(folder); }

  static std::string contents(const fs::path& file) {
    std::ostringstream text;
    text << std::ifstream(file).rdbuf();
    return text.str();
  }

  fs::path folder;
};

TEST_F(LogFileTest, KeepsThreeFilesThatOnlyTheUserCanRead) {
  ASSERT_TRUE(start_log_file(folder / "Quorva.log"));
  log_warn("first line of {}", "all");
  EXPECT_NE(contents(folder / "Quorva.log").find("[warning] first line of all\n"), std::string::npos);

  const std::string long_line(1'000'000, 'x');
  testing::internal::CaptureStderr();
  for (int i = 0; i < 20; ++i) log_info("{}", long_line);
  log_info("last line");
  testing::internal::GetCapturedStderr();

  int files = 0;
  for (const auto& entry : fs::directory_iterator(folder)) {
    ++files;
    EXPECT_LE(entry.file_size(), 5'000'000u);
    EXPECT_EQ(entry.status().permissions(), fs::perms(0600)) << entry.path();
  }
  EXPECT_EQ(files, 3);
  EXPECT_NE(contents(folder / "Quorva.log").find("last line"), std::string::npos);
}

TEST_F(LogFileTest, SaysWhenTheFileCannotBeOpened) {
  std::ofstream(folder / "file") << "in the way";
  EXPECT_FALSE(start_log_file(folder / "file" / "Quorva.log"));
  log_info("the log goes on");
}

}  // namespace
}  // namespace quorva
