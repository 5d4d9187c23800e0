/*
 * Reads the binary Excel format, a stream of typed records inside a compound file. A first walk
 * over the workbook's own records gathers sheet names and places, strings, number formats and the
 * code page. Each sheet is then walked from its place, and its cells are collected, put in order
 * and written out. Records are views into the stream, and cells refer to strings of the workbook,
 * so both must stay alive until the last sheet is written.
 */
#include "documents/text/xls.h"

#include <algorithm>
#include <bit>
#include <deque>
#include <utility>
#include <variant>
#include <vector>

#include "base/binary.h"
#include "base/error.h"
#include "documents/text/compound_file.h"
#include "documents/text/damage.h"
#include "documents/text/encodings.h"
#include "documents/text/number_formats.h"
#include "documents/text/shared_strings.h"

namespace quorva {
namespace {

enum RecordType : uint16_t {
  kFormula = 0x0006,
  kEnd = 0x000A,
  kDateMode = 0x0022,
  kPassword = 0x002F,
  kContinue = 0x003C,
  kCodePage = 0x0042,
  kSheet = 0x0085,
  kShortNumbers = 0x00BD,
  kRichLabel = 0x00D6,
  kStyle = 0x00E0,
  kSharedStrings = 0x00FC,
  kSharedLabel = 0x00FD,
  kNumber = 0x0203,
  kLabel = 0x0204,
  kBooleanOrError = 0x0205,
  kFormulaText = 0x0207,
  kShortNumber = 0x027E,
  kFormat = 0x041E,
  kBegin = 0x0809,
};

uint16_t word_at(std::string_view bytes, size_t place) {
  return little_endian<uint16_t>(bytes, place);
}

// One record. What doesn't fit into it goes on in the CONTINUE records at the front of `behind`.
struct BiffRecord {
  uint16_t type = 0;
  std::string_view data;
  std::string_view behind;

  // A head of 4 bytes gives type and size. Nothing comes back when the data would pass the end,
  // which is also how a walk over the stream ends: 0A 00 00 00 is a complete kEnd without data.
  static std::optional<BiffRecord> first_of(std::string_view bytes) {
    const size_t size = word_at(bytes, 2);
    if (!holds(bytes, 4, size)) return std::nullopt;
    return BiffRecord{word_at(bytes, 0), slice(bytes, 4, size), slice(bytes, 4 + size)};
  }
  std::optional<BiffRecord> next() const { return first_of(behind); }
};

// Reads a record's data from front to back, on through its continuations. Beyond their end all is 0.
class DataReader {
 public:
  // Works on a copy, so the caller's walk is not moved. It meets the continuations again as
  // records of their own and finds nothing to do with them.
  DataReader(BiffRecord record, size_t from) : record_(record) { skip(from); }

  // Moves on to the next continuation once the current data is used up. It is a loop because a
  // continuation can be empty.
  bool has_more() {
    while (record_.data.empty()) {
      const auto next = record_.next();
      if (!next || next->type != kContinue) return false;
      record_ = *next;
    }
    return true;
  }

  // Little-endian, and read byte by byte because it may straddle two records.
  uint32_t number(int bytes) {
    uint32_t number = 0;
    for (int i = 0; i < bytes && has_more(); ++i) number |= uint32_t{byte_at(take(1), 0)} << (8 * i);
    return number;
  }

  void skip(uint64_t count) {
    while (count > 0 && has_more()) count -= take(count).size();
  }

  std::string bytes(size_t count) {
    // Grows by what is really there, since `count` comes from the file and may claim far more.
    std::string taken;
    while (taken.size() < count && has_more()) taken += take(count - taken.size());
    return taken;
  }

  // Each continuation tells anew whether its characters have one byte or two.
  std::string unicode_text(size_t length) {
    // The counts of formats and phonetic bytes stand in front of the characters, but what they
    // count comes behind them.
    const uint32_t flags = number(1);
    const uint64_t formats = flags & 0x08 ? number(2) : 0;
    const uint64_t phonetic_bytes = flags & 0x04 ? number(4) : 0;
    std::u16string units;
    // The length is only a claim of the file, so no more is reserved than this record could hold.
    units.reserve(std::min(length, record_.data.size()));
    for (bool is_wide = flags & 1; units.size() < length;) {
      // Looks at the current record alone. has_more() would step into the continuation unnoticed,
      // and its flag byte would be taken for a character.
      if (!record_.data.empty()) {
        // At most what this record still has. Of 5 characters it may give 3; the loop then reads
        // the new flag and takes the other 2 in the width that it tells.
        const std::string_view run = take((length - units.size()) * (is_wide ? 2 : 1));
        for (size_t i = 0; i < run.size(); i += is_wide ? 2 : 1)
          units += static_cast<char16_t>(is_wide ? word_at(run, i) : byte_at(run, i));
      } else if (has_more()) {
        is_wide = number(1) & 1;
      } else {
        break;
      }
    }
    // Needed even though nothing of it is shown: in the table of shared strings the next one
    // begins right behind.
    skip(4 * formats + phonetic_bytes);
    return from_utf16(units);
  }

 private:
  // Gives what the current record has, perhaps less than `count`, so callers loop.
  std::string_view take(uint64_t count) {
    const std::string_view taken = slice(record_.data, 0, count);
    record_.data.remove_prefix(taken.size());
    return taken;
  }

  BiffRecord record_;
};

// What the stream tells before its sheets.
struct Workbook {
  struct Sheet {
    std::string name;
    uint32_t place = 0;
  };

  bool has_unicode = false;  // From Excel 97 on.
  int code_page = kWesternCodePage;
  std::vector<Sheet> sheets;
  SharedStrings strings;
  NumberFormats formats;

  // `length_bytes` is the size of the length field, 1 or 2. The length counts characters in the
  // Unicode form and bytes in the older one.
  std::string text_at(const BiffRecord& record, size_t place, int length_bytes) const {
    DataReader data(record, place);
    const size_t length = data.number(length_bytes);
    return has_unicode ? data.unicode_text(length) : from_code_page(data.bytes(length), code_page);
  }
};

// Excel has some numbers of its own: 0x8000 becomes 10,000. One that is not listed passes
// unchanged, as 1251 does.
int windows_code_page(int excels) {
  constexpr int kMacRoman = 10'000;
  if (excels == 0x8000) return kMacRoman;
  return excels == 0x8001 || excels == 367 || excels == 1200 ? kWesternCodePage : excels;
}

// Walks from the opening record to the first kEnd, behind which the sheets lie. Texts are decoded
// with what is known by then, so the order of the records matters.
Workbook read_workbook(std::string_view stream) {
  constexpr uint16_t kExcel5 = 0x0500, kExcel97 = 0x0600;
  constexpr size_t kMostSheets = 65'536;
  auto record = BiffRecord::first_of(stream);
  const uint16_t version = record && record->type == kBegin ? word_at(record->data, 0) : 0;
  if (version != kExcel5 && version != kExcel97) throw damaged_document("not a workbook of Excel 5 or later");
  Workbook book;
  book.has_unicode = version == kExcel97;
  for (; record && record->type != kEnd; record = record->next()) {
    // The records behind this one are encrypted, so reading on would give nonsense.
    if (record->type == kPassword) throw Error(kNeedsPassword);
    if (record->type == kCodePage) book.code_page = windows_code_page(word_at(record->data, 0));
    if (record->type == kDateMode && word_at(record->data, 0) == 1) book.formats.count_from_1904();
    // Cells name a style by its position, so every record has to be added, in the order of the
    // stream.
    if (record->type == kStyle) book.formats.add_style(word_at(record->data, 2));
    if (record->type == kFormat) {
      book.formats.add_format(word_at(record->data, 0), book.text_at(*record, 2, book.has_unicode ? 2 : 1));
    }
    if (record->type == kSheet && book.sheets.size() < kMostSheets) {
      book.sheets.push_back({book.text_at(*record, 6, 1), little_endian<uint32_t>(record->data, 0)});
    }
    if (record->type != kSharedStrings) continue;
    // The 8 bytes in front are not used. Strings are read until the data ends or their room is
    // full, and their order gives the index that cells use.
    for (DataReader data(*record, 8); data.has_more() && !book.strings.is_full();) {
      book.strings.add(data.unicode_text(data.number(2)));
    }
  }
  return book;
}

// An "RK" number: 30 bits of a whole number or of a double, and perhaps hundredths.
double short_number(uint32_t bits) {
  const double number =
      bits & 2 ? static_cast<int32_t>(bits) >> 2 : std::bit_cast<double>(uint64_t{bits & ~3u} << 32);
  return bits & 1 ? number / 100 : number;
}

std::string_view boolean_or_error(uint8_t value, bool is_error) {
  if (!is_error) return value ? "true" : "false";
  constexpr std::pair<uint8_t, std::string_view> kErrors[] = {
      {0x00, "#NULL!"}, {0x07, "#DIV/0!"}, {0x0F, "#VALUE!"}, {0x17, "#REF!"},
      {0x1D, "#NAME?"}, {0x24, "#NUM!"},   {0x2A, "#N/A"}};
  const auto known = std::ranges::find(kErrors, value, [](const auto& error) { return error.first; });
  return known == std::end(kErrors) ? "#DATA!" : known->second;
}

// The cells of one sheet, which its records may tell in any order.
class SheetCells {
 public:
  explicit SheetCells(const Workbook& book) : book_(book) {}

  // Each gives two bytes of text at least, so more would never be shown.
  bool has_enough() const { return cells_.size() >= kEnoughText || own_bytes_ >= 16 * kMostOfficeText; }

  void take(const BiffRecord& record) {
    const std::string_view data = record.data;
    // Must come before the check of the size, since a short text makes a record of fewer than 8
    // bytes: "ab" takes 5.
    if (record.type == kFormulaText && formula_)
      add_own(*std::exchange(formula_, std::nullopt), book_.text_at(record, 0, 2));
    if (data.size() < 8) return;
    // Row in the upper half and column in the lower, so comparing places compares rows first: row
    // 2, column 3 is 0x00020003.
    const uint32_t place = uint32_t{word_at(data, 0)} << 16 | word_at(data, 2);
    switch (record.type) {
      case kSharedLabel:
        return add(place, book_.strings[little_endian<uint32_t>(data, 6)]);
      case kLabel:
      case kRichLabel:
        return add_own(place, book_.text_at(record, 6, 2));
      case kNumber:
        return add(place, std::bit_cast<double>(little_endian<uint64_t>(data, 6)), word_at(data, 4));
      case kShortNumber:
        return add(place, short_number(little_endian<uint32_t>(data, 6)), word_at(data, 4));
      case kShortNumbers:
        // Each number is checked together with the 2 bytes behind it, which are the next cell's
        // style or, at the end, the last column. With 24 bytes of data the starts 6, 12 and 18 fit
        // and 24 does not, which makes three cells.
        for (uint32_t i = 0; holds(data, 6 + 6 * i, 6); ++i) {
          add(place + i, short_number(little_endian<uint32_t>(data, 6 + 6 * i)), word_at(data, 4 + 6 * i));
        }
        return;
      case kBooleanOrError:
        return add(place, boolean_or_error(byte_at(data, 6), byte_at(data, 7)));
      case kFormula:
        return take_formula(place, word_at(data, 4), slice(data, 6, 8));
    }
  }

  void write_to(SheetText& text) {
    // Cells mostly come in order, and then the sorting is spared. It is stable, so two cells of
    // one place stay as the stream had them.
    if (!std::ranges::is_sorted(cells_, {}, &Cell::place)) std::ranges::stable_sort(cells_, {}, &Cell::place);
    for (size_t i = 0; i < cells_.size() && !text.has_enough(); ++i) {
      const Value& value = cells_[i].value;
      std::holds_alternative<double>(value)
          ? book_.formats.write(std::get<double>(value), cells_[i].style, text)
          : text.add_cell(std::get<std::string_view>(value));
      // The row ends when the next cell lies in another, or when there is none.
      if (i + 1 == cells_.size() || cells_[i + 1].place >> 16 != cells_[i].place >> 16) text.end_row();
    }
  }

 private:
  using Value = std::variant<double, std::string_view>;
  struct Cell {
    uint32_t place;  // Its row above its column.
    uint16_t style;
    Value value;
  };

  void add(uint32_t place, Value value, uint16_t style = 0) { cells_.push_back({place, style, value}); }

  void add_own(uint32_t place, std::string text) {
    own_bytes_ += text.size();
    // The cell keeps a view of the string that now lies in `own_texts_`, not of the argument.
    add(place, own_texts_.emplace_back(std::move(text)));
  }

  // The result is a double, or tells in its first byte what else it is. A text follows in a record of its
  // own.
  void take_formula(uint32_t place, uint16_t style, std::string_view result) {
    // A formula whose text never came must not take the text of a later one.
    formula_.reset();
    // With 0xFFFF on top the double would be NaN, so no real result looks like this.
    if (word_at(result, 6) != 0xFFFF)
      return add(place, std::bit_cast<double>(little_endian<uint64_t>(result, 0)), style);
    const uint8_t kind = byte_at(result, 0);
    // The other kinds add no cell.
    if (kind == 0) formula_ = place;
    if (kind == 1 || kind == 2) add(place, boolean_or_error(byte_at(result, 2), kind == 2));
  }

  const Workbook& book_;
  std::vector<Cell> cells_;
  // A deque, because adding to its end leaves the strings in place. In a vector they would move as
  // it grows, and the cells' views would dangle.
  std::deque<std::string> own_texts_;
  size_t own_bytes_ = 0;
  std::optional<uint32_t> formula_;  // The cell that waits for its text.
};

// Answers how many bytes it went through. A chart inside the sheet has a beginning and an end of its own.
size_t read_sheet(const Workbook& book, BiffRecord first, SheetText& text) {
  SheetCells cells(book);
  std::string_view rest = first.behind;
  // The sheet's own beginning is already read. A chart raises this to 2 and its end brings it back
  // to 1, so its records are not taken for cells, and the sheet's own end gives 0.
  int depth = 1;
  for (auto record = first.next(); record && depth > 0 && !cells.has_enough(); record = record->next()) {
    depth += (record->type == kBegin) - (record->type == kEnd);
    if (depth == 1) cells.take(*record);
    rest = record->behind;
  }
  cells.write_to(text);
  return first.behind.size() - rest.size();
}

std::string workbook_stream(std::string_view bytes) {
  const auto compound = CompoundFile::open(bytes);
  if (!compound) throw damaged_document("the file is damaged");
  // Excel 97 and later write "Workbook", earlier ones "Book". The newer is preferred where a file
  // has both.
  for (const char* name : {"Workbook", "Book"}) {
    if (auto stream = compound->read_stream(name, CompoundFile::LetterCase::kAny)) return std::move(*stream);
  }
  // Asked last, to tell a locked document from one that holds no workbook at all.
  if (compound->read_stream("EncryptionInfo")) throw Error(kNeedsPassword);
  throw damaged_document("the file holds no workbook");
}

}  // namespace

void read_xls(std::string_view bytes, SheetText& text) {
  const std::string stream = workbook_stream(bytes);
  const Workbook book = read_workbook(stream);
  size_t walked = 0;  // Sheets may all name the same bytes.
  for (const Workbook::Sheet& sheet : book.sheets) {
    // Bounds the whole work by the stream's length plus one sheet, however many sheets are listed.
    if (text.has_enough() || walked > stream.size()) break;
    const auto first = BiffRecord::first_of(slice(stream, sheet.place));
    // A place at which no sheet begins is skipped before its name is written.
    if (!first || first->type != kBegin) continue;
    text.begin_sheet(sheet.name);
    walked += read_sheet(book, *first, text);
  }
}

}  // namespace quorva
