#include "documents/text/file_text.h"

#include <gtest/gtest.h>

#include "base/error.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

class FileTextTest : public testing::Test {
 protected:
  template <class Read>
  static std::string answer(Read read) {
    try {
      return read();
    } catch (const Error& error) {
      return std::string("refused: ") + error.what();
    }
  }
  std::string text(std::string_view name, size_t most = 100) {
    return answer([&] { return extract_text_for_classification(sandbox_ / name, most, quorva::Run()); });
  }
  std::string content(std::string_view name, size_t most) {
    return answer([&] { return get_file_content(sandbox_ / name, most); });
  }

  Sandbox sandbox_;
};

TEST_F(FileTextTest, ReadsPlainTextsWhole) {
  sandbox_.write("Notes.TXT", "\xef\xbb\xbf Dear Ann: 123-45-6789 ");
  sandbox_.write("main.c", "int main;");
  sandbox_.write("empty.md", "");
  sandbox_.write("latin.txt", "\xe9");
  for (const char* name : {".env", "Makefile", "a.zip"}) sandbox_.write(name, "text");

  EXPECT_EQ(extract_text(sandbox_ / "Notes.TXT", quorva::Run()), "\xef\xbb\xbf Dear Ann: 123-45-6789 ");
  EXPECT_EQ(extract_text(sandbox_ / "main.c", quorva::Run()), "int main;");
  EXPECT_EQ(extract_text(sandbox_ / "empty.md", quorva::Run()), "");
  for (const char* name : {".env", "Makefile", "a.zip"})
    EXPECT_EQ(extract_text(sandbox_ / name, quorva::Run()), std::nullopt);
  EXPECT_EQ(text("latin.txt"), "refused: stream did not contain valid UTF-8");
}

TEST_F(FileTextTest, OfALongTextTheFirstLinesAreRead) {
  const std::string line = "4111 1111 1111 1111 é\n";
  std::string log;
  while (log.size() < 10'500'000) log += line;
  sandbox_.write("a.log", log);
  const std::string read = extract_text(sandbox_ / "a.log", quorva::Run()).value();
  EXPECT_GT(read.size(), 9'999'000u);
  EXPECT_LE(read.size(), 10'000'000u);
  EXPECT_TRUE(read.ends_with("1111 é"));
  std::string accents = "a";
  while (accents.size() < 10'500'000) accents += "é";
  sandbox_.write("a.txt", accents);
  EXPECT_TRUE(extract_text(sandbox_ / "a.txt", quorva::Run()).value().ends_with("é"));
}

TEST_F(FileTextTest, AModelGetsLittleAndNoNumbers) {
  sandbox_.write("a.txt", "é 123-45-6789");
  EXPECT_EQ(text("a.txt"), "é [REDACTED:SSN]");
  EXPECT_EQ(text("a.txt", 5), "é [RE");
  EXPECT_EQ(text("none.txt"), "refused: File does not exist: " + (sandbox_ / "none.txt").native());
  std::filesystem::resize_file(sandbox_ / "a.txt", 52'428'801);
  EXPECT_EQ(text("a.txt"), "");
}

TEST_F(FileTextTest, PagesGetTheBeginningAsItIs) {
  sandbox_.write("a", "é 123-45-6789");
  EXPECT_EQ(content("a", 0), "");
  EXPECT_EQ(content("a", 1), "refused: File content is not valid UTF-8");
  EXPECT_EQ(content("a", 2), "é");
  EXPECT_EQ(content("a", SIZE_MAX), "é 123-45-6789");  // No more room is taken than the file needs.
  EXPECT_EQ(content("", 9), "refused: Is a directory");
  EXPECT_EQ(content("none", 9), "refused: File does not exist: " + (sandbox_ / "none").native());
}

}  // namespace
}  // namespace quorva
