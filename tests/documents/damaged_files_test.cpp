// Every reader gets its files cut short and with bytes changed at random. It may refuse them, but never
// crash, hang or fill the memory. For a long round, best with sanitizers, also on a folder of real files:
//
//   QUORVA_ROUNDS=2000 QUORVA_SAMPLES=~/samples documents_test --gtest_filter='DamagedFiles.*'
#include <gtest/gtest.h>

#include <cstdlib>
#include <random>

#include "base/error.h"
#include "base/text.h"
#include "documents/facts/file_metadata.h"
#include "documents/facts/index_metadata.h"
#include "documents/pdf/stamped_scan.h"
#include "documents/text/file_text.h"
#include "os/file_content.h"
#include "tests/documents/facts/photo.h"
#include "tests/documents/pdf/pdf_file.h"
#include "tests/documents/text/office_files.h"

namespace quorva {
namespace {

// Cuts about one copy in four to a random length, from nothing up to the whole, then makes up to
// eleven changes. The caller's bytes stay as they are, because this works on a copy.
std::string damaged(std::string bytes, std::mt19937& random) {
  if (random() % 4 == 0) bytes.resize(random() % (bytes.size() + 1));
  for (auto changes = random() % 12; changes > 0 && !bytes.empty(); --changes) {
    // Headers and tables, which lie at a file's ends, get more than their share.
    const size_t near_end = random() % std::min<size_t>(bytes.size(), 2048);
    // For 5000 bytes these are a place among the first 2048, one among the last 2048 and one
    // anywhere. An empty text must not get here, as the remainder by its size would divide by
    // zero.
    const size_t places[] = {near_end, bytes.size() - 1 - near_end, random() % bytes.size()};
    // A random byte, a small number, four zeros, and a 32-bit number just below its limit. Read as
    // a length or an offset, the last tempts a reader to overflow or to reserve far too much.
    const std::string changed[] = {le(random(), 1), le(random() % 8, 1), zeros(4),
                                   le(UINT32_MAX - random() % 4, 4)};
    const size_t place = places[random() % 3];
    const std::string& by = changed[random() % 4];
    // Near the end there are fewer bytes to replace than come in, so the text may grow: four bytes
    // put on the last one add three.
    bytes.replace(place, by.size(), by);
  }
  return bytes;
}

// Runs all readers over what `make` returns, round after round. The generator starts from gtest's
// seed in each call, so the same seed, samples and number of rounds bring the same damage again.
void read_damaged(const std::string& name, const std::function<std::string(std::mt19937&)>& make) {
  const char* const asked = std::getenv("QUORVA_ROUNDS");
  // Without the variable that is 200 rounds, or 20 for a PDF. The division drops the rest, so 9
  // rounds asked for leave a PDF with none.
  const int rounds =
      (asked ? std::atoi(asked) : 200) / (name.ends_with(".pdf") ? 10 : 1);  // Each is a process.
  const Sandbox sandbox;
  std::mt19937 random(static_cast<unsigned>(testing::GTEST_FLAG(random_seed)));
  for (int round = 0; round < rounds; ++round) {
    const auto file = sandbox.write(name, make(random));
    try {
      const std::string text = extract_text(file, Run()).value_or("");
      // Text that the repair leaves unchanged was valid UTF-8 already. A failure ends only this
      // call: the test goes on with its next sample.
      ASSERT_TRUE(to_valid_utf8(text) == text) << name << " in round " << round;
    } catch (const Error&) {
      // A plain failure is a sound answer.
    }
    // These stand outside the try block, so here even an Error fails the test: they have to cope
    // with damage without throwing.
    read_index_metadata(file);
    read_file_info(file);
    is_stamped_scan(file, "stamp");
  }
}

// Damages the original anew in each round, so that changes don't pile up until nothing of the
// format is left.
void read_damaged(const std::string& name, const std::string& bytes) {
  read_damaged(name, [&](std::mt19937& random) { return damaged(bytes, random); });
}

TEST(DamagedFiles, Documents) {
  const std::string letter =
      R"(<w:document><w:headerReference r:id="h"/><w:headerReference r:id="f"/>Hello<w:br/>World</w:document>)";
  const std::string links =
      R"(<R><Relationship Id="h" Target="h.xml"/><Relationship Id="f" Target="f.xml"/></R>)";
  const std::string rows =
      R"(<row><c s="1"><v>45356.5</v></c><c t="s"><v>0</v></c><c><v>1.5e3</v></c><c t="str"><v>_xD83D__xDE00_</v></c></row>)";
  read_damaged("a.docx", zip_of({{"word/document.xml", letter},
                                 {"word/_rels/document.xml.rels", links},
                                 {"word/h.xml", "<w:hdr>Baker</w:hdr>"},
                                 {"word/f.xml", "<w:ftr>1</w:ftr>"}}));
  read_damaged("b.docx", compound_of({{u"EncryptionInfo", "cipher"}, {u"EncryptedPackage", "cipher"}}));
  // Single bytes above 0x7f that form no valid UTF-8. What is read from them must be valid all the
  // same.
  read_damaged("a.csv", "Name;Betrag\r\nM\xfcller;3,50 \x80\r\n\xc4\xee\xe3\xee\xe2\xee\xf0");
  read_damaged("b.csv", "\xff\xfe" + utf16le(u"Größe 日本\n"));
  read_damaged("a.pptx",
               zip_of({{"ppt/slides/slide1.xml", "<a>one</a>"}, {"docProps/app.xml", "<Words>1</Words>"}}));
  read_damaged("a.ods",
               zip_of({{"content.xml",
                        "<office:body><office:spreadsheet><table:table table:name='Q1'><table:table-row>"
                        "<text:p>1<text:s/>2</text:p></table:table-row></table:table>"
                        "</office:spreadsheet></office:body>"}}));
  read_damaged("a.xlsx", xlsx_of(rows));
  // Here the number format is damaged before it goes into the workbook, and below the rows are.
  // The file around them stays whole, so the damage reaches the code that reads formats and cells.
  read_damaged("c.xlsx", [&](std::mt19937& random) {
    return xlsx_of(rows, {"", "<sst/>"}, damaged("[$-407]dd.mm.yy \\a hh:mm", random));
  });
  read_damaged("b.xlsx", [&](std::mt19937& random) { return xlsx_of(damaged(rows, random)); });
  read_damaged("a.xls", varied_xls());
  read_damaged("a.doc", WordFile{utf16le(u"日本") + "text", {{4, 4}, {0, 2, true}}}.doc());
  // RTF writes UTF-16 units as signed numbers: -10179 is 0xD83D and -8704 is 0xDE00, two halves of
  // one character. A change to either leaves a lone half, which has no valid UTF-8.
  read_damaged(
      "a.rtf",
      R"({\ansicpg932{\fonttbl{\f1\fcharset204 a;}}\'93\'fa{\*\pict 0}\f1\'c4\u-10179?\u-8704?\par})");
  read_damaged("a.pdf", pdf_of({words_at(50, 700, "Letter")}));
}

TEST(DamagedFiles, PhotosAndVideos) {
  const Exif exif = holiday_exif();
  // All five formats go by the name a.jpg, so the name is wrong for four of them.
  for (const std::string& photo : {exif.jpeg(), exif.tiff(), exif.png(), exif.webp(), exif.heif()}) {
    read_damaged("a.jpg", photo);
  }
  // The same movie under both names, so that it is also read as what its name doesn't say.
  for (const char* name : {"a.mov", "a.heic"})
    read_damaged(name, box("ftyp", "qt  ") + upright_movie("+48.8+002.2/"));
}

TEST(DamagedFiles, RealOnes) {
  const char* const folder = std::getenv("QUORVA_SAMPLES");
  if (!folder) GTEST_SKIP() << "QUORVA_SAMPLES names no folder";
  for (const auto& entry : std::filesystem::recursive_directory_iterator(folder)) {
    // The damage is done to a copy in the sandbox, and the samples themselves are just read. The
    // copy keeps its file name, because the ending decides on the number of rounds.
    if (entry.is_regular_file()) read_damaged(entry.path().filename(), read_beginning(entry.path()));
  }
}

}  // namespace
}  // namespace quorva
