/*
 * Puts the beginnings of files together by hand and checks which type is told from their bytes.
 * Most go straight from memory to mime_type_from_signature. Old Office files whose list of streams
 * lies further back need mime_type_of_content, which gets the path as well as the first
 * kSignatureBytes. The last test turns the question round: texts that happen to begin like a
 * signature must get no type.
 */
#include "documents/facts/file_signatures.h"

#include <gtest/gtest.h>

#include <string>

#include "tests/documents/text/office_files.h"
#include "tests/sandbox.h"

namespace quorva {
namespace {

using namespace std::literals;

// A file in a zip archive.
std::string zipped(std::string_view name, std::string_view content = "", std::string_view extra = "") {
  // The header of a zip entry has 30 bytes: 4 of signature, these 22, and two lengths of 2 bytes
  // each. The sizes of the content are among the zeros, so they don't tell where the next entry
  // begins.
  std::string entry = "PK\x03\x04" + std::string(22, '\0');
  // Just the low byte of each length is filled in, so names and extras may have at most 255 bytes.
  entry += {static_cast<char>(name.size()), '\0', static_cast<char>(extra.size()), '\0'};
  return entry.append(name).append(extra).append(content);
}

// 8 bytes of signature and 504 zeros make the header of 512, so the given content begins where the
// first sector does.
std::string old_office(std::string_view first_content) {
  return "\xd0\xcf\x11\xe0\xa1\xb1\x1a\xe1" + std::string(504, '\0') + std::string(first_content);
}

// The number at 0x3c tells where the second header begins: 0x80 = 128, which is 2 + 126, right
// where `kind` is added.
std::string windows_program(std::string_view kind) {
  std::string program = "MZ" + std::string(126, '\0');
  program[0x3c] = '\x80';
  return program.append(kind);
}

TEST(FileSignaturesTest, TellsAlikeKindsApart) {
  const std::string docx = "application/vnd.openxmlformats-officedocument.wordprocessingml.document";
  // Neighbours here share their first bytes. After ca fe ba be, for example, 0x34 makes a Java
  // class and 2 a Mach-O file. Some literals are split after \x18 because f is a hex digit too and
  // would become part of the number.
  const struct {
    std::string bytes;
    std::string mime_type;
  } rows[] = {
      {zipped("[Content_Types].xml", "...") + zipped("word/document.xml"), docx},
      {zipped("[Content_Types].xml", "...", "extra") + zipped("xl/_rels/workbook.xml.rels"),
       "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet"},
      {zipped("word/notes.txt") + zipped("a.xml"), "application/zip"},
      {zipped("mimetype", "application/epub+zip"), "application/epub+zip"},
      {zipped("mimetype", "application/epub+zip", "extra"), "application/epub+zip"},
      {zipped("mimetype", "application/vnd.oasis.opendocument.text"),
       "application/vnd.oasis.opendocument.text"},
      {old_office("\xec\xa5\xc1"), "application/msword"},
      {old_office("...W\0o\0r\0k\0b\0o\0o\0k\0"s), "application/vnd.ms-excel"},
      {old_office("..."), "application/x-ole-storage"},
      {windows_program("PE\0\0"s), "application/vnd.microsoft.portable-executable"},
      {"\xca\xfe\xba\xbe\0\0\0\x34"s, "application/java"},
      {"\xca\xfe\xba\xbe\0\0\0\x02"s, "application/x-mach-binary"},
      {"II*\0\x10\0\0\0CR\x02"s, "image/x-canon-cr2"},
      {"II*\0\x08\0\0\0"s, "image/tiff"},
      {"\0\0\0\x18"
       "ftypheic"s,
       "image/heif"},
      {"\0\0\0\x18"
       "ftypisom"s,
       "video/mp4"},
      {"\0\0\0\x18"
       "ftypqt  "s,
       "video/quicktime"},
      {"\x1a\x45\xdf\xa3....webm"s, "video/webm"},
      {"RIFF....WAVE", "audio/x-wav"},
      {"\xef\xbb\xbf\n <!DOCTYPE html>", "text/html"},
      {"#!/usr/bin/env bash\n", "text/x-shellscript"},
      {"#!/bin/sh -e\n", "text/x-shellscript"},
  };
  for (const auto& row : rows) EXPECT_EQ(mime_type_from_signature(row.bytes), row.mime_type);
}

TEST(FileSignaturesTest, LooksForTheStreamsOfOldOfficeWhereverTheyAreListed) {
  const Sandbox sandbox;
  const auto type_of = [&](const std::string& bytes) {
    return mime_type_of_content(sandbox.write("a", bytes),
                                std::string_view(bytes).substr(0, kSignatureBytes));
  };
  // The list goes on behind a long stream, and the first stream begins like no document.
  const std::string long_text(20'000, 'x');
  std::string file = compound_of({{u"1Table", long_text}, {u"Data", "a"}, {u"WordDocument", "b"}});
  // The header takes 512 bytes and isn't counted, so this is the number of the sector that is
  // added at the end.
  const size_t last = file.size() / 512 - 1;
  // Sector 1, at 1024, holds four entries of 128 bytes: the root and the three streams. Its second
  // half, with Data and WordDocument, moves to the new sector.
  const std::string second_half = file.substr(1024 + 256, 256);
  file.replace(1024 + 256, 256, zeros(256));
  // The table of sectors begins at 512 with 4 bytes for each, so this is the entry of sector 1. It
  // now leads to the new sector, and whoever doesn't follow it misses WordDocument.
  file.replace(512 + 4, 4, le(last, 4));
  file += second_half + zeros(256);
  EXPECT_EQ(type_of(file), "application/msword");
  // Sector 1 now follows itself. The search has to end all the same, and without WordDocument the
  // general type is left.
  file.replace(512 + 4, 4, le(1, 4));  // The list goes on with itself.
  EXPECT_EQ(type_of(file), "application/x-ole-storage");
  // 600 bytes end within the table, before the list at 1024.
  EXPECT_EQ(type_of(file.substr(0, 600)), "application/x-ole-storage");
}

TEST(FileSignaturesTest, TakesNoTextForSomethingElse) {
  for (std::string text : {"", "MZ is short for Mainz.", "BM and I met.", "The free lunch", "MAC addresses",
                           "CWS minutes of May", "ID3 tags", "PK", "%!TEX program = xelatex", "0707 holidays",
                           "#!/usr/bin/env python3", "# Title", "d\x86"}) {
    EXPECT_EQ(mime_type_from_signature(text), std::nullopt) << text;
    // Tried again at 600 bytes, so that a text isn't passed over merely because it is too short
    // for a check.
    text.resize(600, '.');
    EXPECT_EQ(mime_type_from_signature(text), std::nullopt) << text;
  }
}

}  // namespace
}  // namespace quorva
