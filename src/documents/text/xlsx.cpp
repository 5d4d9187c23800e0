/*
 * Turns the XML parts of an Excel archive into rows of text cells. The package's links lead to the
 * workbook part, which names the sheets, and the workbook's own links lead to the shared strings,
 * the styles and the sheets. Strings, formats and the date system must be in place before the
 * first sheet is read, since cells refer to them and are written as soon as they end. The
 * listeners for strings and sheets share a base that gathers text piece by piece; escapes are
 * undone once that text is whole, as one may be split between pieces.
 */
#include "documents/text/xlsx.h"

#include <charconv>
#include <vector>

#include "base/number_text.h"
#include "base/text.h"
#include "documents/text/damage.h"
#include "documents/text/encodings.h"
#include "documents/text/number_formats.h"
#include "documents/text/office_parts.h"
#include "documents/text/shared_strings.h"

namespace quorva {
namespace {

// "_x000D_" stands for a UTF-16 unit that XML cannot hold.
std::optional<char16_t> escape_in_front(std::string_view text) {
  // The shape is fixed: "_x", four hex digits at 2 to 5, and "_" at 6. The digits must reach
  // exactly to that last "_", so "_x00G1_" is no escape and stays as it is. Four of them can't
  // overflow 16 bits.
  if (text.size() < 7 || !text.starts_with("_x") || text[6] != '_') return std::nullopt;
  uint16_t unit = 0;
  const char* const end = text.data() + 6;
  return std::from_chars(text.data() + 2, end, unit, 16).ptr == end ? std::optional<char16_t>(unit)
                                                                    : std::nullopt;
}

std::string without_escapes(std::string_view text) {
  std::string plain;
  for (size_t place; (place = text.find("_x")) != std::string_view::npos;) {
    plain += text.substr(0, place);
    text.remove_prefix(place);
    // Escapes in a row are joined before they are converted, as some characters take two units:
    // "_xD83D__xDE00_" is one character, and neither half is valid alone.
    std::u16string units;
    for (; const auto unit = escape_in_front(text); text.remove_prefix(7)) units += *unit;
    // An "_x" that begins no escape gives up just its "_", so that the search moves on. In
    // "_x005F_x000D_" the first seven characters become "_", the rest has no "_x" left, and the
    // result is the literal "_x000D_".
    plain += units.empty() ? "_" : from_utf16(units);
    text.remove_prefix(units.empty() ? 1 : 0);
  }
  return plain.append(text);
}

// Gathers the value of a cell or a shared string: its <v>, or the <t> of its runs. Phonetic runs are no text.
class ValueListener : public XmlListener {
 public:
  void start(std::string_view name, const XmlAttributes& attributes) final {
    name = local_name(name);
    // No other element switches this on, so the formula in <f> stays out of the value.
    if (name == "v" || name == "t") is_in_value_ = !is_phonetic_;
    if (name == "rPh") is_phonetic_ = true;
    if (name == "c") {
      type_ = attributes["t"];
      style_ = attributes["s"];
    }
    // Cleared where the owner begins and not at each <t>, so that the runs of a rich string add
    // up.
    if (name == "c" || name == "si" || name == "is") value_.clear();
  }
  void end(std::string_view name, bool) final {
    name = local_name(name);
    is_in_value_ = false;
    if (name == "rPh") is_phonetic_ = false;
    ended(name);
  }
  void text(std::string_view piece) final {
    if (is_in_value_) append_within_limit(value_, piece);
  }

 protected:
  ~ValueListener() = default;
  virtual void ended(std::string_view name) = 0;

  std::string type_;
  std::string style_;
  std::string value_;

 private:
  bool is_in_value_ = false;
  bool is_phonetic_ = false;
};

class StringsListener final : public ValueListener {
 public:
  explicit StringsListener(SharedStrings& strings) : strings_(strings) {}
  bool has_enough() const override { return strings_.is_full(); }

 private:
  void ended(std::string_view name) override {
    // An empty <si> is added, too: cells refer to strings by position, and a gap would shift all
    // behind it.
    if (name == "si") strings_.add(without_escapes(value_));
  }

  SharedStrings& strings_;
};

class SheetListener final : public ValueListener {
 public:
  SheetListener(const SharedStrings& strings, const NumberFormats& formats, SheetText& text)
      : strings_(strings), formats_(formats), text_(text) {}
  bool has_enough() const override { return text_.has_enough(); }

 private:
  void ended(std::string_view name) override {
    if (name == "row") text_.end_row();
    if (name == "c" && !value_.empty()) add_cell();
  }

  void add_cell() {
    const std::string_view plain = trim(value_);
    // An index that can't be read becomes SIZE_MAX and not 0, which would show the first string in
    // its place.
    if (type_ == "s") return text_.add_cell(strings_[parse_number<size_t>(plain).value_or(SIZE_MAX)]);
    if (type_ == "b") return text_.add_cell(plain == "0" || plain == "false" ? "false" : "true");
    // Other types stay text even if they look like numbers: "007" of type "str" keeps its zeros. A
    // number that can't be parsed is also written as text.
    const auto number = type_.empty() || type_ == "n" ? parse_number<double>(plain) : std::nullopt;
    number ? formats_.write(*number, parse_number<size_t>(style_).value_or(0), text_)
           : text_.add_cell(without_escapes(value_));
  }

  const SharedStrings& strings_;
  const NumberFormats& formats_;
  SheetText& text_;
};

// Of the styles, only those of cells count: the file has others before them.
class StylesListener final : public XmlListener {
 public:
  explicit StylesListener(NumberFormats& formats) : formats_(formats) {}

  void start(std::string_view name, const XmlAttributes& attributes) override {
    name = local_name(name);
    const uint32_t id = parse_number<uint32_t>(attributes["numFmtId"]).value_or(0);
    if (name == "numFmt") formats_.add_format(id, attributes["formatCode"]);
    // A cell's style is a position among the <xf> of <cellXfs>. Counting those of <cellStyleXfs>
    // as well would shift every style.
    if (name == "cellXfs") is_in_cell_styles_ = true;
    if (name == "xf" && is_in_cell_styles_) formats_.add_style(id);
  }
  void end(std::string_view name, bool) override { has_all_ |= local_name(name) == "cellXfs"; }
  bool has_enough() const override { return has_all_; }

 private:
  NumberFormats& formats_;
  bool is_in_cell_styles_ = false;
  bool has_all_ = false;
};

// By the end of its type: the strict form of the format has other beginnings.
std::string part_of_type(const OfficeParts::Relationships& links, std::string_view type,
                         std::string usual_name) {
  for (const auto& [id, link] : links) {
    if (link.type.ends_with(type)) return link.part;
  }
  return usual_name;
}

}  // namespace

void read_xlsx(OfficeArchive& archive, SheetText& text) {
  OfficeParts parts(archive);
  const std::string workbook = part_of_type(parts.relationships_of(""), "/officeDocument", "xl/workbook.xml");
  std::vector<std::pair<std::string, std::string>> sheets;
  parts.parse(workbook, ElementListener("sheet", [&](const XmlAttributes& sheet) {
                sheets.emplace_back(without_escapes(sheet["name"]), sheet["id"]);
              }));
  if (sheets.empty()) throw damaged_document("the archive holds no workbook");

  const OfficeParts::Relationships links = parts.relationships_of(workbook);
  SharedStrings strings;
  // Unlike damage to the styles, a ZipError here ends the whole reading: cells of type "s" hold
  // mere indexes into this list.
  parts.parse(part_of_type(links, "/sharedStrings", "xl/sharedStrings.xml"), StringsListener(strings));

  NumberFormats formats;
  try {
    parts.parse(part_of_type(links, "/styles", "xl/styles.xml"), StylesListener(formats));
  } catch (const ZipError&) {
    // Some dates will be numbers.
  }
  // Must come before the sheets: the same stored number is a date about four years later when days
  // count from 1904.
  parts.parse(workbook, ElementListener("workbookPr", [&](const XmlAttributes& properties) {
                if (properties["date1904"] == "1" || properties["date1904"] == "true")
                  formats.count_from_1904();
              }));

  for (const auto& [name, id] : sheets) {
    const auto link = links.find(id);
    if (link == links.end() || text.has_enough()) continue;
    text.begin_sheet(name);
    try {
      if (!parts.parse(link->second.part, SheetListener(strings, formats, text))) text.drop_sheet();
      // Closes a row whose end was not seen, as when the text had enough in the middle of it.
      text.end_row();
    } catch (const ZipError&) {
      text.drop_sheet();  // The others are still worth reading.
    }
  }
}

}  // namespace quorva
