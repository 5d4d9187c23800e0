// Small Office files for tests, put together from the rules of their formats.
#pragma once

#include <zlib.h>

#include <bit>
#include <string>
#include <utility>
#include <vector>

#include "tests/documents/bytes.h"

namespace quorva {

// A part of a zip archive, deflated. The middle is repeated without ever lying in memory, for zip bombs.
struct ZipPart {
  std::string name;
  std::string front;
  std::string middle = "";
  size_t times = 0;
  std::string back = "";
};

// After a full flush the packed bytes stand for themselves, and so can be repeated.
inline std::string deflated(std::string text, int flush) {
  // The negative window bits leave out zlib's own header and checksum, because a zip entry holds
  // the bare deflate stream.
  z_stream stream{};
  deflateInit2(&stream, 1, Z_DEFLATED, -15, 8, Z_DEFAULT_STRATEGY);
  std::string packed = zeros(deflateBound(&stream, text.size()) + 64);
  stream.next_in = reinterpret_cast<Bytef*>(text.data());
  stream.avail_in = static_cast<uInt>(text.size());
  stream.next_out = reinterpret_cast<Bytef*>(packed.data());
  stream.avail_out = static_cast<uInt>(packed.size());
  deflate(&stream, flush);
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  return packed;
}

// Joins the checksums of the pieces, so the middle is read once however often it repeats. Each
// crc32_combine adds one more `middle` by its checksum and length alone.
inline uLong checksum_of(const ZipPart& part) {
  const auto of = [](uLong before, const std::string& text) {
    return crc32_z(before, reinterpret_cast<const Bytef*>(text.data()), text.size());
  };
  uLong sum = of(0, part.front);
  const uLong middle = of(0, part.middle);
  for (size_t i = 0; i < part.times; ++i) sum = crc32_combine(sum, middle, std::ssize(part.middle));
  return of(sum, part.back);
}

inline std::string zip_of(const std::vector<ZipPart>& parts) {
  std::string file, directory;
  for (const ZipPart& part : parts) {
    // Front and middle end in a full flush, which does not close the stream; only the back does.
    // So the three join into one deflate stream, and the back is packed even when it is empty.
    const std::string data = deflated(part.front, Z_FULL_FLUSH) +
                             repeated(deflated(part.middle, Z_FULL_FLUSH), part.times) +
                             deflated(part.back, Z_FINISH);
    const size_t size = part.front.size() + part.middle.size() * part.times + part.back.size();
    const std::string facts = le(20, 2) + zeros(2) + le(8, 2) + zeros(4) + le(checksum_of(part), 4) +
                              le(data.size(), 4) + le(size, 4) + le(part.name.size(), 2) + zeros(2);
    // Must come before `file` grows, because file.size() is here the place where this part's
    // header will start.
    directory += "PK\1\2" + le(20, 2) + facts + zeros(10) + le(file.size(), 4) + part.name;
    file += "PK\3\4" + facts + part.name + data;
  }
  return file + directory + "PK\5\6" + zeros(4) + le(parts.size(), 2) + le(parts.size(), 2) +
         le(directory.size(), 4) + le(file.size(), 4) + zeros(2);
}

inline std::string docx_of(const std::string& body) {
  return zip_of({{"word/document.xml", "<w:document>" + body + "</w:document>"}});
}

// Its sheets are Q1, with these rows, and the empty Q2. The names of their parts say the opposite. Cells of
// style 1 show their numbers in that format.
inline std::string xlsx_of(const std::string& rows, ZipPart strings = {"", "<sst/>"},
                           const std::string& format = "0") {
  strings.name = "xl/strings.xml";
  // Q1 leads through b to sheet2.xml, by an absolute path with a capital S; Q2 leads through a to
  // sheet1.xml, relative to xl/. The xf under cellStyleXfs is no cell style: if it counted, style
  // 1 would get format 0 instead of 164.
  return zip_of(
      {{"xl/workbook.xml",
        R"(<x:workbook><x:sheet name="Q1" r:id="b"/><x:sheet name="Q2" r:id="a"/></x:workbook>)"},
       {"xl/_rels/workbook.xml.rels",
        R"(<R><Relationship Id="a" Target="sheet1.xml"/><Relationship Id="b" Target="/xl/Sheet2.xml"/>)"
        R"(<Relationship Id="c" Type="strict/sharedStrings" Target="../xl/strings.xml"/></R>)"},
       {"xl/styles.xml", "<s><numFmts><numFmt numFmtId='164' formatCode='" + format +
                             "'/></numFmts><cellStyleXfs><xf numFmtId='14'/></cellStyleXfs>"
                             "<cellXfs><xf numFmtId='0'/><xf numFmtId='164'/></cellXfs></s>"},
       {"xl/sheet1.xml", "<sheet/>"},
       {"xl/sheet2.xml", "<sheet>" + rows + "</sheet>"},
       strings});
}

// Sector 0 is the FAT, 1 the directory, 2 the mini FAT. Streams below 4,096 bytes lie in the mini stream.
inline std::string compound_of(const std::vector<std::pair<std::u16string, std::string>>& streams) {
  constexpr uint32_t kEnd = 0xFFFFFFFE;
  // These three chains of one sector belong to the FAT, the directory and the mini FAT, so stored
  // data starts at sector 3.
  std::string fat = repeated(le(kEnd, 4), 3), sectors, mini_fat, mini_stream, entries;
  // Appends `bytes` in whole sectors and their chain to `table`, and returns the first number.
  // 1,000 bytes in sectors of 512 after three entries get sectors 3 and 4: entry 3 says 4, entry 4
  // says kEnd. Empty bytes add nothing.
  const auto store = [](const std::string& bytes, std::string& table, std::string& into, size_t size) {
    const size_t first = table.size() / 4, count = (bytes.size() + size - 1) / size;
    for (size_t i = 1; i <= count; ++i) table += le(i == count ? kEnd : first + i, 4);
    into += bytes + zeros(count * size - bytes.size());
    return first;
  };
  // An entry has 128 bytes, so the directory sector has room for four: the root and three streams.
  // The length of the name counts its closing zero, hence the + 2.
  const auto entry = [](const std::u16string& name, int type, size_t first, size_t size) {
    return utf16le(name) + zeros(64 - 2 * name.size()) + le(2 * name.size() + 2, 2) + le(type, 1) +
           zeros(49) + le(first, 4) + le(size, 8);
  };
  for (const auto& [name, bytes] : streams) {
    const size_t first =
        bytes.size() < 4096 ? store(bytes, mini_fat, mini_stream, 64) : store(bytes, fat, sectors, 512);
    entries += entry(name, 2, first, bytes.size());
  }
  // The root's data is the mini stream, so it is stored after the loop has filled that, yet its
  // entry goes first.
  entries = entry(u"Root Entry", 5, store(mini_stream, fat, sectors, 512), mini_stream.size()) + entries;
  const std::string header = "\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1" + zeros(22) + le(9, 2) + le(6, 2) +
                             zeros(14) + le(1, 4) + zeros(4) + le(4096, 4) + le(2, 4) + zeros(4) +
                             le(kEnd, 4) + zeros(4) + le(0, 4);
  const auto sector = [](const std::string& bytes) {
    // More than 512 bytes would wrap the count around and make std::string throw, so each table
    // has to fit one sector.
    return bytes + std::string(512 - bytes.size(), '\xFF');
  };
  return sector(header) + sector(fat) + sector(entries) + sector(mini_fat) + sectors;
}

// A Word file whose text is read in the order of `pieces`, which need not be their order in
// `bytes`.
struct WordFile {
  struct Piece {
    size_t place;  // In `bytes`.
    size_t characters;
    bool is_wide = false;
  };
  std::string bytes;
  std::vector<Piece> pieces;
  int version = 193;
  int flags = 0x0200;

  std::string doc() const {
    std::string positions = le(0, 4), places;
    size_t position = 0;
    for (const auto& [place, characters, is_wide] : pieces) {
      positions += le(position += characters, 4);
      // Narrow pieces store twice their offset and a mark: place 10 gives (512 + 10) * 2 = 1,044
      // with 0x40000000 set. A wide one there stores 522 as it is.
      places += zeros(2) + le(is_wide ? 512 + place : (512 + place) * 2 | 0x40000000, 4) + zeros(2);
    }
    const std::string clx =
        "\1" + le(2, 2) + "ab\2" + le(positions.size() + places.size(), 4) + positions + places;
    // Adds up to 512 bytes, which is why the offsets of the text start at 512.
    const std::string header = zeros(2) + le(version, 2) + zeros(6) + le(flags, 2) + zeros(12) + le(512, 4) +
                               le(512 + bytes.size(), 4) + zeros(390) + le(clx.size(), 4) + zeros(86);
    return compound_of({{u"WordDocument", header + bytes}, {u"1Table", clx}});
  }
};

inline std::string biff(int type, const std::string& data = "") {
  return le(type, 2) + le(data.size(), 2) + data;
}

inline std::string biff_cell(int type, int row, int column, const std::string& value) {
  return biff(type, le(row, 2) + le(column, 2) + zeros(2) + value);
}

// With one sheet, Q1.
inline std::string xls_of(const std::string& globals, const std::string& cells, int version = 0x0600) {
  const std::string begin = biff(0x809, le(version, 2)), end = biff(0x0A);
  const std::string name = version == 0x0600 ? le(2, 2) + "Q1" : "\2Q1";
  // Where the second `begin` will start. The 10 are the sheet record's head of 4 and the 6 bytes
  // before the name. Without globals, version 0x0600 gives 6 + 0 + 10 + 4 + 4 = 24.
  const size_t place = begin.size() + globals.size() + 10 + name.size() + end.size();
  const std::string stream =
      begin + globals + biff(0x85, le(place, 4) + zeros(2) + name) + end + begin + cells + end;
  return compound_of({{version == 0x0600 ? u"WORKBOOK" : u"Book", stream}});
}

// Cells of every kind. Numbers of style 2 are dates. Its second shared string goes on in another record, and
// is wide from there on.
inline std::string varied_xls() {
  // The first string has formatting, whose one run of 4 bytes follows the text. The second claims
  // 6 characters: 4 narrow ones here, then 2 wide ones after the new width byte of the next
  // record.
  const std::string strings = biff(0xFC, zeros(8) + le(4, 2) + "\x08" + le(1, 2) + "Name" + zeros(4) +
                                             le(6, 2) + zeros(1) + "Caf\xE9") +
                              biff(0x3C, "\1" + utf16le(u"日本"));
  // The end of a formula's 8-byte result. FF FF marks it as no number; the 3 bytes put before it
  // say what it is instead.
  const std::string no_number = zeros(3) + "\xFF\xFF";
  const std::string styles = biff(0x41E, le(200, 2) + le(4, 2) + zeros(1) + "yyyy") + biff(0xE0, zeros(4)) +
                             biff(0xE0, zeros(2) + le(14, 2)) + biff(0xE0, zeros(2) + le(200, 2));
  // Cells come out of order, and row 60,000 would be negative as a signed 16-bit number. The 99
  // lies between a begin and an end of its own, so it is no cell of the sheet. In packed numbers
  // bit 1 means an integer and bit 0 hundredths: -350 * 4 | 3 is -3.5, while 0x40040000, the top
  // of a double, is 2.5.
  return xls_of(
      styles + strings,
      biff_cell(0x203, 1, 0, le(std::bit_cast<uint64_t>(1e-7), 8)) + biff_cell(0xFD, 0, 3, le(1, 4)) +
          biff_cell(0xFD, 0, 1, le(0, 4)) + biff(0x809, le(0x600, 2)) +
          biff_cell(0x27E, 0, 0, le(99 << 2 | 2, 4)) + biff(0x0A) +
          biff_cell(0xBD, 1, 1, le(-350 * 4 | 3, 4) + zeros(2) + le(0x40040000, 4) + le(2, 2)) +
          biff_cell(0x06, 60'000, 0, zeros(3) + no_number) + biff(0x207, le(3, 2) + zeros(1) + "sum") +
          biff_cell(0x06, 60'000, 1, le(0x010001, 3) + no_number) +
          biff_cell(0x205, 60'000, 255, "\x07\x01") +
          biff(0x27E, le(60'001, 2) + zeros(2) + le(2, 2) + le(45'356 << 2 | 2, 4)) +
          biff(0xBD, le(60'001, 2) + le(1, 2) + le(1, 2) + le(45'357 << 2 | 2, 4) + le(2, 2)) +
          biff(0x06, le(60'001, 2) + le(2, 2) + le(1, 2) + le(std::bit_cast<uint64_t>(45358.5), 8)));
}

}  // namespace quorva
