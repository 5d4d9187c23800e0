// What extract_text() makes of each format: of sound files, and of those that are made to do harm.
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

#include "base/error.h"
#include "base/scrubber.h"
#include "base/text.h"
#include "documents/text/damage.h"
#include "documents/text/file_text.h"
#include "tests/documents/text/office_files.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using testing::StartsWith;
constexpr size_t kMiB = 1024 * 1024;

// Gives one string for all three results: the text, "(none)" where there is none, and "refused: "
// with the message of an error.
std::string text_of(const std::filesystem::path& file) {
  try {
    return extract_text(file, Run()).value_or("(none)");
  } catch (const Error& error) {
    return std::string("refused: ") + error.what();
  }
}

// The temporary folder lives until the end of the whole expression, so the file is still there
// while it is read.
std::string text_of(std::string_view name, std::string_view bytes) {
  return text_of(Sandbox().write(name, bytes));
}

// Flips one bit of the checksum in the last entry of the archive's directory, 16 bytes behind its
// signature. The data stays intact, so a test picks the damaged part by putting it last.
std::string with_wrong_checksum(std::string zip) {  // Of its last part.
  zip[zip.rfind("PK\1\2") + 16] ^= 1;
  return zip;
}

TEST(Docx, GivesTheTextOfItsMainPart) {
  // Broken markup, nesting too deep and an oversized tag each end the part but keep the text
  // before them. Text in CDATA and comments is left out, and an empty paragraph makes no empty
  // line.
  const std::pair<std::string, std::string> cases[] = {
      {"<w:p>123<w:noBreakHyphen/>45<w:noBreakHyphen/>6789</w:p>", "123-45-6789"},
      {"<w:p>Hello<w:br/>World<w:tab/>!</w:p><w:p/><w:p>B<w:br></w:br>C</w:p>", "Hello World !\nBC"},
      {"Smith &amp; Co &#x20AC;<![CDATA[no]]><!--no-->", "Smith & Co €"},
      {"kept<a></b>lost", "kept"},
      {"<w:p> </w:p>", "(none)"},
      {"kept" + repeated("<a>", 1000) + "too deep", "kept"},
      {"kept<a b='" + std::string(9 * kMiB, 'x') + "'/>too long", "kept"},
  };
  for (const auto& [body, text] : cases) EXPECT_EQ(text_of("a.docx", docx_of(body)), text);
  EXPECT_EQ(text_of("a.docx", zip_of({{"word/header1.xml", "<a>text</a>"}})), "(none)");
  // Entities that a document declares itself are not expanded.
  EXPECT_EQ(text_of("a.docx", zip_of({{"word/document.xml", "<!DOCTYPE a [<!ENTITY e 'ha'>]><a>&e;</a>"}})),
            "(none)");
  EXPECT_THAT(text_of("a.docx", "plain words, and no archive"),
              StartsWith("refused: not a valid Office archive: "));
  // The markup already fails behind "a", yet the wrong checksum is still noticed and outweighs the
  // text found so far.
  EXPECT_EQ(text_of("a.docx", with_wrong_checksum(docx_of("a</b>"))), "refused: CRC error");
}

TEST(Docx, HeadersAndFootersStandAroundTheLetter) {
  const auto letter = [](const std::string& references) {
    return zip_of(
        {{"word/header1.xml", "<w:hdr><w:p>Baker &amp; Co<w:instrText>PAGE</w:instrText> 1</w:p></w:hdr>"},
         {"word/header2.xml", "<w:hdr>of a deleted section</w:hdr>"},
         {"word/document.xml", "<w:document><w:p>Dear Ann</w:p>" + references + "</w:document>"},
         {"word/_rels/document.xml.rels",
          R"(<R><Relationship Id="h" Target="header1.xml"/><Relationship Id="x" Target="header2.xml"/>)"
          R"(<Relationship Id="f" Target="/word/footer1.xml"/></R>)"},
         {"word/footer1.xml", "<w:ftr><w:p>IBAN</w:p></w:ftr>"}});
  };
  // The footer is named first and the header twice, but the output has the header once and in
  // front. Targets count from word/ unless they begin with a slash; an unknown id is passed over.
  const std::string references = R"(<w:footerReference r:id="f"/><w:headerReference r:id="h"/>)"
                                 R"(<w:headerReference r:id="h"/><w:headerReference r:id="gone"/>)";
  EXPECT_EQ(text_of("a.docx", letter(references)), "Baker & Co 1\nDear Ann\nIBAN");
  // header2.xml has a relationship but no reference, so it never shows; without references
  // header1.xml goes the same way.
  EXPECT_EQ(text_of("a.docx", letter("")), "Dear Ann");
  // The footer is the last part and so the damaged one. Damage there does not cost the letter,
  // unlike damage in the main part.
  EXPECT_THAT(text_of("a.docx", with_wrong_checksum(letter(references))),
              StartsWith("Baker & Co 1\nDear Ann"));
}

TEST(AnyOfficeFile, SaysThatItNeedsAPassword) {
  // A locked Office file is no zip archive but a compound file with these two streams, so it must
  // be recognized before the archive is opened.
  const std::string locked = compound_of({{u"EncryptionInfo", "cipher"}, {u"EncryptedPackage", "cipher"}});
  for (const char* name : {"a.docx", "a.pptx", "a.xlsx"})
    EXPECT_EQ(text_of(name, locked), "refused: The file is protected by a password") << name;
  EXPECT_EQ(text_of("a.xls", xls_of(biff(0x2F, "salt"), "")), "refused: The file is protected by a password");
}

TEST(Docx, AZipBombEndsEarly) {
  // The middle is repeated 300 times, which makes about 300 MiB from a small archive.
  const auto bomb = [](const std::string& middle) {
    return text_of("a.docx", zip_of({{"word/document.xml", "<a>kept", middle, 300, "beyond</a>"}}));
  };
  // Markup without any text must run into a limit too, or reading would go on to "beyond".
  EXPECT_EQ(bomb("<b" + std::string(kMiB, ' ') + "/>"), "kept");
  const size_t size = bomb(repeated("words ", kMiB / 6)).size();
  EXPECT_TRUE(size >= 999'999 && size <= 2'000'000) << size;
}

// No name repeats, so a table of the names seen would grow with each element; the part has to end
// before that takes too much memory.
TEST(Docx, MillionsOfNamesEndItsPart) {
  std::string body = "kept";
  for (int i = 0; i < 2'500'000; ++i) body += "<n" + std::to_string(i) + "/>";
  EXPECT_EQ(text_of("a.docx", docx_of(body + "beyond")), "kept");
}

TEST(Docx, AStoppedRunEndsTheReading) {
  const quorva::Run run;
  run.stop("enough");
  // Calls extract_text() directly because text_of() brings a run of its own, which nobody stops.
  EXPECT_THROW(extract_text(Sandbox().write("a.docx", docx_of("text")), run), Stopped);
}

TEST(Pptx, SlidesComeByTheirNumbersAndADamagedOneIsLeftOut) {
  const auto slide = [](std::string number, std::string text) {
    return ZipPart{"ppt/slides/slide" + number + ".xml", "<a>" + text + "</a>"};
  };
  // The order in the archive is mixed on purpose: 2 must come before 10, a slide without a number
  // goes last, and slide 3 stands at the end to receive the wrong checksum.
  const std::string file = zip_of({slide("X", "last"),
                                   slide("10", "ten"),
                                   slide("2", "two<a:br><a:rPr/></a:br>lines"),
                                   {"ppt/slideLayouts/slideLayout1.xml", "<a>layout</a>"},
                                   slide("1", "one"),
                                   slide("3", "damaged")});
  EXPECT_EQ(text_of("a.pptx", with_wrong_checksum(file)), "one\ntwo lines\nten\nlast");
}

TEST(OpenDocument, GivesTheLetterBetweenItsHeaderAndFooter) {
  // Deleted passages, remarks, number styles and the name of a table must not appear in a letter.
  // The inner line break and the wide space each become a single blank.
  const std::string content =
      "<office:document-content><office:automatic-styles><number:text>/</number:text></"
      "office:automatic-styles>"
      "<office:body><office:text><text:tracked-changes><text:p>deleted</text:p></text:tracked-changes>\n  "
      "<text:h>Hall hire</text:h><text:p>Dear<text:s text:c='2'/><text:span>Ann</text:span> &amp; Bo,"
      "<office:annotation><text:p>a remark</text:p></office:annotation><text:line-break/>thanks</text:p>"
      "<table:table table:name='Table1'><table:table-row><table:table-cell><text:p>left</text:p>"
      "</table:table-cell></table:table-row></table:table></office:text></office:body></"
      "office:document-content>";
  const ZipPart styles{
      "styles.xml",
      "<s><text:p>a sample</text:p><style:header><text:p>Baker &amp; Co</text:p></style:header>"
      "<style:footer><text:p>IBAN</text:p></style:footer></s>"};
  const std::string letter = "Hall hire\nDear Ann & Bo, thanks\nleft";
  EXPECT_EQ(text_of("a.odt", zip_of({{"content.xml", content}, styles})), "Baker & Co\n" + letter + "\nIBAN");
  // The damage is in styles.xml, which holds just header and footer, so the letter is not refused
  // for it.
  EXPECT_EQ(text_of("a.odt", with_wrong_checksum(zip_of({{"content.xml", content}, styles}))).find("refused"),
            std::string::npos);
  EXPECT_EQ(text_of("a.odt", zip_of({styles})), "(none)");
}

TEST(OpenDocument, GivesRowsAndSlides) {
  // The page header in styles.xml must not show up in sheets or slides, unlike in letters.
  const auto of = [](const std::string& body) {
    return zip_of({{"content.xml", "<office:body>" + body + "</office:body>"},
                   {"styles.xml", "<style:header><text:p>Page 1</text:p></style:header>"}});
  };
  const std::string cell = "<table:table-cell><text:p>4111</text:p></table:table-cell>";
  const std::string row = "<table:table-row>" + cell + "<table:table-cell/>" + cell + "</table:table-row>";
  // Empty cells add no tab and empty rows no line, while the name of a sheet is given here.
  EXPECT_EQ(text_of("a.ods", of("<office:spreadsheet><table:table table:name='Costs'>" + row +
                                "<table:table-row/>" + row + "</table:table></office:spreadsheet>")),
            "Costs\n4111\t4111\n4111\t4111");
  EXPECT_EQ(
      text_of("a.odp", of("<draw:page><text:p>One</text:p><presentation:notes><text:p>say hello</text:p>"
                          "</presentation:notes></draw:page><draw:page><text:p>Two</text:p></draw:page>")),
      "One\nTwo");
}

TEST(OpenDocument, DamageLocksAndBombsAreThoseOfDocx) {
  const auto open = [](const std::string& middle, size_t times) {
    return zip_of(
        {{"content.xml", "<office:body><text:p>kept", middle, times, "beyond</text:p></office:body>"}});
  };
  EXPECT_EQ(text_of("a.odt", open("<b" + std::string(kMiB, ' ') + "/>", 300)), "kept");
  EXPECT_EQ(text_of("a.odt", open("<a>", 1000)), "kept");
  const size_t size = text_of("a.ods", open(repeated("words ", kMiB / 6), 300)).size();
  EXPECT_TRUE(size >= 999'999 && size <= 2'000'000) << size;
  EXPECT_EQ(text_of("a.odt", with_wrong_checksum(open("", 0))), "refused: CRC error");
  // The manifest tells of the encryption; the content alone would look like broken markup.
  EXPECT_EQ(text_of("a.odt", zip_of({{"META-INF/manifest.xml", "<m><manifest:encryption-data/></m>"},
                                     {"content.xml", "cipher"}})),
            "refused: The file is protected by a password");
}

TEST(Xlsx, GivesTheCellsOfEverySheet) {
  // Index 0 joins its runs and leaves out the phonetic hint. The empty entry must still take index
  // 1, or later cells would show the wrong string. Escapes are decoded once: _x005F_ gives the
  // underscore of "_x0041_", which then stays as it is.
  const std::string strings =
      "<sst><si><r><t>Na</t></r> <r><t>me</t></r><rPh><t>no</t></rPh></si><si/>"
      "<si><t>a_x000D_b_x005F_x0041__xyz</t></si></sst>";
  // Index 9 does not exist and gives nothing. Numbers are written out without an exponent,
  // formulas give their stored value, and text such as 007 keeps its zeros. The last cell sits in
  // the farthest corner of a sheet, and no blanks are filled in up to it.
  const std::string rows =
      R"(<x:row><x:c t="s"><x:v>0</x:v></x:c><c t="s"><v>1</v></c><c/><c t="s"><v>2</v></c><c t="s"><v>9</v></c></x:row>)"
      R"(<row><c r="A2"/></row>)"
      R"(<row><c><v>1E-7</v></c><c><v>-3.50</v></c><c><v>1e23</v></c><c><f>A1+1</f><v>100.0</v></c></row>)"
      R"(<row><c t="b"><v>0</v></c><c t="e"><v>#N/A</v></c><c t="str"><f>B1</f><v>007</v></c>)"
      R"(<c r="XFD1048576" t="inlineStr"><is><t><![CDATA[far]]></t></is></c></row>)";
  // The content decides between the two spreadsheet formats, not the extension.
  EXPECT_EQ(
      text_of("misnamed.xls", xlsx_of(rows, {"", strings})),
      "Q1\nName\ta\rb_x0041__xyz\n0.0000001\t-3.5\t100000000000000000000000\t100\nfalse\t#N/A\t007\tfar\nQ2");
  EXPECT_THAT(text_of("a.xlsx", docx_of("text")), StartsWith("refused: spreadsheet open failed: "));
}

TEST(Xlsx, DatesAreDatesAndNoNumbers) {
  struct Case {
    const char* code;
    const char* number;
    const char* text;
  };
  // Day 60 is 29 February 1900, which never was, so 59 and 61 are neighbours. A time that rounds
  // to midnight moves to the next day. Negative numbers and days beyond the year 9999 stay
  // numbers, as do formats whose d or y is quoted or follows "_" or "*".
  for (const auto& [code, number, text] : std::initializer_list<Case>{
           {"dd/mm/yy", "45356", "2024-03-05"},
           {"[$-407]d. mmm yyyy hh:mm", "45356.604166666664", "2024-03-05 14:30"},
           {"m/d/yyyy h:mm:ss AM/PM", "45356.99999999", "2024-03-06"},
           {"yyyy", "59", "1900-02-28"},
           {"yyyy", "61", "1900-03-01"},
           {"h:mm", "0.25", "06:00"},
           {"[h]:mm", "1.5", "36:00"},
           {"h:mm", "-1", "-1"},
           {"yyyy", "2958466", "2958466"},
           {"0.00", "45356", "45356"},
           {"#,##0\\ \"days\"", "45356", "45356"},
           {"[Red]_d*y0", "45356", "45356"},
       }) {
    EXPECT_EQ(text_of("a.xlsx", xlsx_of(R"(<row><c s="1"><v>)" + std::string(number) + "</v></c></row>",
                                        {"", "<sst/>"}, code)),
              "Q1\n" + std::string(text) + "\nQ2")
        << code;
  }
}

TEST(Xlsx, SumsSideBySideAreNoCardNumber) {
  const auto cards_in = [](const std::string& row) {
    return scrub_pii(text_of("a.xlsx", xlsx_of("<row>" + row + "</row>"))).card;
  };
  // Four cells of four digits would read as 4111 1111 1111 1111 if blanks stood between them; tabs
  // keep them apart.
  EXPECT_EQ(cards_in("<c><v>4111</v></c>" + repeated("<c><v>1111</v></c>", 3)), 0u);
  EXPECT_EQ(cards_in(R"(<c t="inlineStr"><is><t>4111 1111 1111 1111</t></is></c><c><v>2027</v></c>)"), 1u);
}

TEST(Xlsx, TheTextEndsBehindARowOrAtTheLimit) {
  const ZipPart strings{"", "<sst><si><t>" + repeated("€", 10'000) + "</t></si></sst>"};
  const std::string cell = R"(<c t="s"><v>0</v></c>)";
  // A row has two cells of 30,000 bytes, a tab and a line end, 60,002 in all. Sixteen rows stay
  // below 1,000,000 bytes and the seventeenth passes it, so the text ends there, behind the 2
  // bytes of "Q1".
  EXPECT_EQ(text_of("a.xlsx", xlsx_of(repeated("<row>" + cell + cell + "</row>", 99), strings)).size(),
            2 + 17 * 60'002);

  // One row of some 480 MB never reaches its end, so the hard limit of 2,000,000 bytes cuts inside
  // it, but not inside a € of three bytes.
  const std::string text = text_of("a.xlsx", xlsx_of("<row>" + repeated(cell, 16'000) + "</row>", strings));
  EXPECT_TRUE(text.size() > 1'999'990 && text.size() <= 2'000'000) << text.size();
  EXPECT_TRUE(to_valid_utf8(text) == text);
}

TEST(Xlsx, SharedStringsBeyondTheirRoomAreEmpty) {
  // "last" has index 71, behind 70 strings of 1 MiB. They use up the room, so its cell comes out
  // empty and the sheet is still read.
  const ZipPart strings{"", "<sst><si><t>first</t></si>", "<si><t>" + std::string(kMiB, 'x') + "</t></si>",
                        70, "<si><t>last</t></si></sst>"};
  EXPECT_EQ(text_of("a.xlsx", xlsx_of(R"(<row><c t="s"><v>0</v></c><c t="s"><v>71</v></c></row>)", strings)),
            "Q1\nfirst\nQ2");
}

TEST(Xls, GivesItsCellsInOrderWithoutThoseOfCharts) {
  EXPECT_EQ(text_of("misnamed.xlsx", varied_xls()),
            "Q1\nName\tCafé日本\n0.0000001\t-3.5\t2.5\nsum\ttrue\t#DIV/"
            "0!\n2024-03-05\t2024-03-06\t2024-03-07 12:00");
  // Strings are single bytes here, in the code page the workbook names: C4 E0 is "Да" in 1251.
  EXPECT_EQ(text_of("a.xls",
                    xls_of(biff(0x42, le(1251, 2)), biff_cell(0x204, 0, 0, le(2, 2) + "\xC4\xE0"), 0x0500)),
            "Q1\nДа");
  // The second file is a sound compound file, but it holds a Word document and no workbook.
  for (const std::string& refused : {xls_of("", "", 0x0400), WordFile{"a", {}}.doc()}) {
    EXPECT_THAT(text_of("a.xls", refused), StartsWith("refused: spreadsheet open failed: "));
  }
}

TEST(UnreadableDocuments, TellWhatIsWrong) {
  // The messages differ from format to format, but the sentence for the user must be the same, so
  // its code is compared.
  const struct {
    const char* name;
    std::string bytes;
    const Phrase& phrase;
  } cases[] = {
      {"a.docx", "no archive", kDamagedDocument},
      {"b.docx", with_wrong_checksum(docx_of("text")), kDamagedDocument},
      {"a.xlsx", "no archive", kDamagedDocument},
      {"b.xlsx", docx_of("text"), kDamagedDocument},
      {"a.xls", WordFile{"a", {}}.doc(), kDamagedDocument},
      {"a.txt", std::string("\xff\xd8\0", 3), kDamagedDocument},
  };
  const Sandbox folder;
  for (const auto& [name, bytes, phrase] : cases) {
    try {
      extract_text(folder.write(name, bytes), quorva::Run());
      // Without this a file that is read without an error would pass unnoticed.
      ADD_FAILURE() << name;
    } catch (const Error& error) {
      EXPECT_EQ(error.sentence().code, phrase.code) << name;
    }
  }
}

TEST(Doc, GivesItsPiecesOrElseItsRange) {
  const std::string long_text = repeated("word ", 2000) + "end";
  // Text follows the order of the pieces, not of the bytes: the first case starts at byte 6, skips
  // a piece beyond the file and ends with the UTF-16 at 0. If the pieces hold just blanks, the
  // whole range is taken. The 300 pieces over the same 10,003 bytes give them once, not three
  // million characters.
  const std::pair<WordFile, std::string> cases[] = {
      {{utf16le(u"日本\xD800") + "\x80\x81 ", {{6, 3}, {9999, 5}, {0, 3, true}}}, "€\uFFFD 日本\uFFFD"},
      {{"a  \r\r\r\rb\7c\x1E\x1F\xA0\x13"
        "d",
        {{0, 15}}},
       "a\n\nb\nc- d"},
      {{"  range", {{0, 2}}}, "range"},
      {{"old range", {{0, 3}}, 100}, "old range"},
      {{long_text, {{0, long_text.size()}}}, long_text},
      {{"cipher", {{0, 6}}, 193, 0x0300}, "(none)"},
      {{long_text, std::vector<WordFile::Piece>(300, {0, long_text.size()})}, long_text},
  };
  for (const auto& [file, text] : cases) EXPECT_EQ(text_of("a.doc", file.doc()), text);
  // Other content under this extension gives no text, where the formats above refuse.
  EXPECT_EQ(text_of("a.doc", docx_of("text")), "(none)");
}

TEST(Xls, ALastSectorThatIsCutShortKeepsItsCells) {
  const std::string filler = biff_cell(0x204, 0, 0, le(4000, 2) + zeros(1) + std::string(4000, 'x'));
  // The two low bits of such a number are flags, and 2 marks a whole number, so 17 is stored as
  // 70.
  std::string file = xls_of("", filler + biff_cell(0x27E, 1, 0, le(17 << 2 | 2, 4)));
  // Without its trailing zeros the file stops inside its last sector, which must not be thrown
  // away for that.
  file.resize(file.find_last_not_of('\0') + 1);
  EXPECT_THAT(text_of("a.xls", file), testing::EndsWith("x\n17"));
}

TEST(Doc, ChainsThatComeBackEndThere) {
  std::string file = WordFile{"text", {{0, 4}}}.doc();
  // The header has no number, so sector n starts at 512 * (n + 1), and this is the number of the
  // sector appended next.
  const size_t last = file.size() / 512 - 1;
  file += zeros(508) + le(last, 4);  // A DIFAT sector that names the FAT 127 times, and itself as the next.
  // The header names the first DIFAT sector at offset 68; from there the chain leads back to
  // itself.
  file.replace(68, 4, le(last, 4));
  file.replace(512 + 4, 4, le(1, 4));  // The directory goes on with itself.
  EXPECT_EQ(text_of("a.doc", file), "text");
}

TEST(Rtf, GivesTextAndDecodesItByItsFont) {
  const std::pair<std::string, std::string> cases[] = {
      {R"({\rtf1{\fonttbl{\f0 Arial;}}{\*\generator Writer;}Hello\par World{\*\bkmkstart mark}})",
       "Hello\nWorldmark"},
      {R"(123\_45\_6789)", "123-45-6789"},
      {"A\\tab B\\cell C\\~\\{\\-\\}\r\n\\\nD}}\\", "A B C {}\nD"},
      {R"(\u8364?\u-3913 \u233\'e9x\u55357?y\u-10179?\u-8704?)", "€\uF0B7éxy😀"},
      {R"(\'93\'e9\'zz\'94\'e)", "“é”"},
      {R"({\ansicpg1250 \'c8l\'e1nek})", "Článek"},
      {R"({\ansicpg1250{\fonttbl{\f1\fcharset128 a;}{\f2\fcharset204 b;}}\f2\'c4{\f1\'93\'fa\'83e\u26412\'96\'7b}\'e0\plain\'e8})",
       "Д日テ本аč"},
      {R"({{\info{\title never ends)", "(none)"},
      {"caf\xC3\xA9\xFF", "café\uFFFD"},
  };
  for (const auto& [rtf, text] : cases) EXPECT_EQ(text_of("a.rtf", rtf), text) << rtf;
  EXPECT_EQ(text_of("a.rtf", std::string(3'000'000, 'a')).size(), 1'000'000);
}

TEST(AnyDocument, APipeAnswersAtOnceAndAHugeFileIsNotLoaded) {
  const Sandbox sandbox;
  for (const char* name : {"a.docx", "a.odt", "a.pptx", "a.xlsx", "a.doc", "a.rtf", "a.txt", "a.pdf"}) {
    // Opening a pipe to read waits for a writer, and none ever comes, so a reader that opens it
    // plainly would hang the test.
    ASSERT_EQ(mkfifo((sandbox / name).c_str(), 0600), 0);
    EXPECT_THAT(text_of(sandbox / name), testing::AnyOf("refused: Not a regular file", "(none)"));
  }
  for (const char* name : {"huge.rtf", "huge.log"})
    std::filesystem::resize_file(sandbox.write(name, ""), 4096 * kMiB);
  EXPECT_EQ(text_of(sandbox / "huge.rtf"), "refused: File too large");
  EXPECT_LE(text_of(sandbox / "huge.log").size(), 10'000'000u);
}

}  // namespace
}  // namespace quorva
