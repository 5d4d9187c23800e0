/*
 * Covers three ways to read a text file: whole, shortened and redacted for a model, or the plain
 * beginning for a page. The fixture turns errors into strings that begin with "refused: ", so a
 * test compares text and failure alike. The whole reading also guesses the encoding and bounds the
 * length.
 */
#include "documents/text/file_text.h"

#include <gtest/gtest.h>

#include "base/error.h"
#include "tests/documents/bytes.h"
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
  sandbox_.write("picture.txt", "\xff\xd8\xff\xe0" + std::string(4, '\0'));
  for (const char* name : {".env", "Makefile", "a.zip"}) sandbox_.write(name, "text");

  EXPECT_EQ(extract_text(sandbox_ / "Notes.TXT", quorva::Run()), "\xef\xbb\xbf Dear Ann: 123-45-6789 ");
  EXPECT_EQ(extract_text(sandbox_ / "main.c", quorva::Run()), "int main;");
  EXPECT_EQ(extract_text(sandbox_ / "empty.md", quorva::Run()), "");
  // The extension decides, not the content: these hold plain text and still give none.
  for (const char* name : {".env", "Makefile", "a.zip"})
    EXPECT_EQ(extract_text(sandbox_ / name, quorva::Run()), std::nullopt);
  EXPECT_EQ(text("picture.txt"), "refused: stream did not contain valid UTF-8");
}

TEST_F(FileTextTest, ReadsPlainTextsOfOtherPrograms) {
  // The 22,000 plain bytes in front show that the encoding cannot be judged by the beginning
  // alone. In the last case a single bad byte does not outweigh the valid UTF-8 before it. A
  // literal is split behind \xdf because the e after it would be read as another hex digit.
  const std::pair<std::string, std::string> cases[] = {
      {"\xff\xfe" + utf16le(u"Größe 日本\n"), "Größe 日本\n"},
      {std::string("\xfe\xff\0H\0i\x53\xcb\0", 9), "Hi友"},
      {"Name;Betrag\r\nM\xfcller;3,50 \x80\r\n", "Name;Betrag\r\nMüller;3,50 €\r\n"},
      {repeated("3,50;plain\n", 2000) + "Gr\xfc\xdf"
                                        "e aus M\xfcnchen, Stra\xdf"
                                        "e 4",
       repeated("3,50;plain\n", 2000) + "Grüße aus München, Straße 4"},
      {"\xc4\xee\xe3\xee\xe2\xee\xf0 \xe0\xf0\xe5\xed\xe4\xfb \xea\xe2\xe0\xf0\xf2\xe8\xf0\xfb",
       "Договор аренды квартиры"},
      {"\xe9", "é"},
      {"Grüße, Straße, Müller, Ärger, Öl und \xfc", "Grüße, Straße, Müller, Ärger, Öl und \uFFFD"},
  };
  for (const auto& [bytes, text] : cases) {
    sandbox_.write("a.csv", bytes);
    EXPECT_EQ(extract_text(sandbox_ / "a.csv", quorva::Run()), text);
  }
}

TEST_F(FileTextTest, OfALongTextTheFirstLinesAreRead) {
  // A line has 23 bytes, so 10,000,000 falls 14 bytes into one. That part is dropped, as half a
  // card number would not be recognized as one.
  const std::string line = "4111 1111 1111 1111 é\n";
  std::string log;
  while (log.size() < 10'500'000) log += line;
  sandbox_.write("a.log", log);
  const std::string read = extract_text(sandbox_ / "a.log", quorva::Run()).value();
  EXPECT_GT(read.size(), 9'999'000u);
  EXPECT_LE(read.size(), 10'000'000u);
  EXPECT_TRUE(read.ends_with("1111 é"));
  // Behind the single "a" each é starts at an odd offset, so the limit falls inside one; with no
  // line end to go back to, the cut must still spare the letter.
  std::string accents = "a";
  while (accents.size() < 10'500'000) accents += "é";
  sandbox_.write("a.txt", accents);
  EXPECT_TRUE(extract_text(sandbox_ / "a.txt", quorva::Run()).value().ends_with("é"));
}

TEST_F(FileTextTest, AModelGetsLittleAndNoNumbers) {
  sandbox_.write("a.txt", "é 123-45-6789");
  EXPECT_EQ(text("a.txt"), "é [REDACTED:SSN]");
  // The limit counts characters and applies after redaction; the other order would let "é 123"
  // through.
  EXPECT_EQ(text("a.txt", 5), "é [RE");
  EXPECT_EQ(text("none.txt"), "refused: File does not exist: " + (sandbox_ / "none.txt").native());
  // One byte more than 50 MiB gives an empty text and no error.
  std::filesystem::resize_file(sandbox_ / "a.txt", 52'428'801);
  EXPECT_EQ(text("a.txt"), "");
}

TEST_F(FileTextTest, PagesGetTheBeginningAsItIs) {
  sandbox_.write("a", "é 123-45-6789");
  EXPECT_EQ(content("a", 0), "");
  // Here the limit counts bytes, and é has two, so one byte is half a letter.
  EXPECT_EQ(content("a", 1), "refused: File content is not valid UTF-8");
  EXPECT_EQ(content("a", 2), "é");
  EXPECT_EQ(content("a", SIZE_MAX), "é 123-45-6789");  // No more room is taken than the file needs.
  EXPECT_EQ(content("", 9), "refused: Is a directory");
  EXPECT_EQ(content("none", 9), "refused: File does not exist: " + (sandbox_ / "none").native());
}

}  // namespace
}  // namespace quorva
