/*
 * Turns Rich Text Format into plain text in one pass, taking bytes off the front of a view.
 * Control words adjust the state (group depth, skipped destination, fonts) or add text. Output has
 * two stages: escaped and plain bytes wait in `bytes_` until their code page is settled, and
 * add_text() decodes them before it appends anything, which keeps everything in order. RtfFonts
 * learns from the font table which code page applies.
 */
#include "documents/text/rtf.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <utility>
#include <vector>

#include "base/number_text.h"
#include "base/text.h"
#include "documents/text/encodings.h"
#include "documents/text/limits.h"
#include "os/regular_file.h"

namespace quorva {
namespace {

// Compared with the first control word of a group. Everything nested in such a group is passed
// over with it.
constexpr std::string_view kSkippedDestinations[] = {
    "info",      "pict",       "object",       "fonttbl",           "rsidtbl",
    "colortbl",  "xmlnstbl",   "themedata",    "datastore",         "listtable",
    "generator", "stylesheet", "latentstyles", "listoverridetable", "colorschememapping",
};

// A font's \fcharset, and the code page that it stands for.
constexpr std::pair<int, int> kCharsets[] = {
    {0, 1252},   {77, 10'000}, {128, 932},  {129, 949},  {134, 936},  {136, 950},
    {161, 1253}, {162, 1254},  {163, 1258}, {177, 1255}, {178, 1256}, {186, 1257},
    {204, 1251}, {222, 874},   {238, 1250}, {254, 437},  {255, 850},
};

// Whether one character of that code page begins with this byte and has a second.
bool is_lead_byte(uint8_t byte, int code_page) {
  // In code page 932 the bytes from 0xA0 to 0xDF stand alone, hence the gap between the two
  // ranges.
  if (code_page == 932) return (byte >= 0x81 && byte <= 0x9F) || byte >= 0xE0;
  return (code_page == 936 || code_page == 949 || code_page == 950) && byte >= 0x81;
}

std::string_view letters_in_front(std::string_view text) {
  return text.substr(0, static_cast<size_t>(std::ranges::find_if_not(text, is_ascii_letter) - text.begin()));
}

// Which code page the escaped bytes are in: the current font's, else the document's.
class RtfFonts {
 public:
  // \f names the font that a following \fcharset describes: \f1\fcharset204 gives font 1 the code
  // page 1251. A charset that is not in the table leaves the font without one, and the document's
  // applies.
  void define(std::string_view word, int number) {
    if (word == "f") defined_ = number;
    if (word != "fcharset" || code_pages_.size() >= kMost) return;
    for (const auto& [charset, code_page] : kCharsets) {
      if (charset == number) code_pages_[defined_] = code_page;
    }
  }

  // Keeps a stack with at most one choice for each depth, the innermost last. A second \f in the
  // same group therefore replaces the first instead of piling up, and \plain goes back to the
  // default font.
  void choose(std::string_view word, int number, size_t depth) {
    if (word == "ansicpg" && number > 0) document_code_page_ = number;
    if (word == "deff") default_ = number;
    if (word != "f" && word != "plain") return;
    leave_group(depth);
    if (chosen_.size() < kMost) chosen_.emplace_back(depth, word == "f" ? number : default_);
  }

  // A choice holds up to the end of its group.
  void leave_group(size_t depth) {
    // A group that chose no font leaves the outer choice alone.
    if (!chosen_.empty() && chosen_.back().first == depth) chosen_.pop_back();
  }

  int code_page() const {
    const auto found = code_pages_.find(chosen_.empty() ? default_ : chosen_.back().second);
    return found == code_pages_.end() ? document_code_page_ : found->second;
  }

 private:
  static constexpr size_t kMost = 65'536;

  std::map<int, int> code_pages_;
  std::vector<std::pair<size_t, int>> chosen_;  // At which depth, and which.
  int defined_ = 0;
  int default_ = 0;
  int document_code_page_ = kWesternCodePage;
};

// Looks into the caller's bytes without a copy, so they must outlive it. run() moves the text out
// and serves once.
class RtfScan {
 public:
  explicit RtfScan(std::string_view rtf) : rest_(rtf) {}

  std::string run() {
    while (!rest_.empty() && text_.size() + bytes_.size() < kEnoughText) {
      const char next = rest_[0];
      // Raw bytes beyond ASCII are read as UTF-8, a whole character at a time, whatever the font
      // says.
      if (static_cast<uint8_t>(next) >= 0x80) {
        add_text(to_valid_utf8(take(first_characters(rest_, 1).size())));
        continue;
      }
      rest_.remove_prefix(1);
      if (next == '{') {
        open_group();
      } else if (next == '}') {
        close_group();
      } else if (next == '\\') {
        // Line breaks in the source only wrap it and are no text.
        read_control();
      } else if (next != '\r' && next != '\n') {
        add_byte(next);
      }
    }
    // Decodes the bytes that still wait.
    add_text("");
    return std::move(text_);
  }

 private:
  std::string_view take(size_t count) {
    const std::string_view taken = rest_.substr(0, count);
    rest_.remove_prefix(taken.size());
    return taken;
  }

  // Takes `expected` if it comes next, and tells whether it did. Otherwise nothing is consumed.
  bool pass(std::string_view expected) {
    return rest_.starts_with(expected) && !take(expected.size()).empty();
  }

  void open_group() {
    ++depth_;
    // Inside a skipped destination a nested one must not replace it, or skipping would end with
    // the inner group. The control word is only looked at here and still read afterwards.
    if (!skipped_.empty() || !rest_.starts_with('\\')) return;
    // Steps over the backslash, and over the \* that may stand in front: {\fonttbl has 1 such
    // character and {\*\generator has 3.
    const size_t marks = rest_.starts_with("\\*\\") ? 3 : rest_.starts_with("\\*") ? 2 : 1;
    const std::string_view word = letters_in_front(rest_.substr(marks));
    if (std::ranges::count(kSkippedDestinations, word) == 0) return;
    skipped_ = word;
    skip_depth_ = depth_;
  }

  // Compares before the depth falls. With a font table opened at depth 2, the end of a font at
  // depth 3 changes nothing, and the end at depth 2 lifts the skipping.
  void close_group() {
    if (depth_ <= skip_depth_) skipped_ = {};
    fonts_.leave_group(depth_);
    // A surplus closing brace must not wrap the unsigned depth around.
    if (depth_ > 0) --depth_;
  }

  void read_control() {
    if (const std::string_view word = letters_in_front(rest_); !word.empty())
      return read_word(take(word.size()));
    const std::string_view symbol = take(first_characters(rest_, 1).size());
    if (symbol == "\\" || symbol == "{" || symbol == "}") add_byte(symbol[0]);
    if (symbol == "~") add_text(" ");
    if (symbol == "_") add_text("-");                      // At which no line breaks.
    if (symbol == "\n" || symbol == "\r") add_text("\n");  // The same as \par.
    if (symbol != "'") return;
    if (const auto byte = take_hex_byte()) add_byte(static_cast<char>(*byte));
  }

  // Consumes its characters even when they are no hexadecimal number. The comparison with `end`
  // refuses "4g", of which only the 4 would be read.
  std::optional<uint8_t> take_hex_byte() {
    const std::string_view digits = take(first_characters(rest_, 2).size());
    const char* const end = digits.data() + digits.size();
    uint8_t byte = 0;
    const bool is_byte = digits.size() == 2 && std::from_chars(digits.data(), end, byte, 16).ptr == end;
    return is_byte ? std::optional(byte) : std::nullopt;
  }

  void read_word(std::string_view word) {
    size_t length = rest_.starts_with('-');
    while (length < rest_.size() && is_ascii_digit(rest_[length])) ++length;
    const auto number = parse_number<int32_t>(take(length));
    pass(" ");
    // Comes before the check for skipping, so that the substitute character is consumed there as
    // well. add_text() drops the character itself.
    if (word == "u") return read_unicode(number);
    // Font definitions stand inside a destination whose text is skipped, so they are read before
    // the return below.
    if (skipped_ == "fonttbl") fonts_.define(word, number.value_or(0));
    if (!skipped_.empty()) return;
    fonts_.choose(word, number.value_or(0), depth_);
    if (word == "par" || word == "line" || word == "sect" || word == "page") add_text("\n");
    if (word == "tab" || word == "cell" || word == "row") add_text(" ");
  }

  void read_unicode(std::optional<int32_t> number) {
    // The numbers are signed 16-bit: -10179 means 55357, which is 0xD83D.
    if (number && *number >= -65'536)
      add_unit(static_cast<char32_t>(*number < 0 ? *number + 65'536 : *number));
    // The character that stands behind it for readers without Unicode.
    if (pass("?") || !pass("\\'")) return;
    // A substitute of two bytes is escaped twice. The second escape is taken only if the first
    // byte announces it, since it could otherwise be text of its own.
    if (is_lead_byte(take_hex_byte().value_or(0), fonts_.code_page()) && pass("\\'")) take_hex_byte();
  }

  void add_unit(char32_t unit) {
    const char32_t high = std::exchange(high_surrogate_, is_high_surrogate(unit) ? unit : 0);
    if (high && is_low_surrogate(unit)) unit = from_surrogates(high, unit);
    if (is_high_surrogate(unit) || is_low_surrogate(unit) || unit > 0x10FFFF) return;
    std::string character;
    append_character(character, unit);
    add_text(character);
  }

  // Plain letters wait among the escaped bytes, since one may be the second half of a character.
  void add_byte(char byte) {
    if (!skipped_.empty()) return;
    // Only bytes beyond ASCII depend on the code page. Before it changes, the waiting ones are
    // decoded with the old one. Plain letters never switch it: in 932, \'83 and a following A are
    // one character.
    if (static_cast<uint8_t>(byte) >= 0x80 && fonts_.code_page() != bytes_code_page_) {
      add_text("");
      bytes_code_page_ = fonts_.code_page();
    }
    bytes_ += byte;
  }

  void add_text(std::string_view text) {
    // Happens even while skipping, since these bytes were collected before it began.
    if (!bytes_.empty()) text_ += from_code_page(bytes_, bytes_code_page_);
    bytes_.clear();
    if (skipped_.empty()) text_ += text;
  }

  std::string_view rest_;
  size_t depth_ = 0;
  std::string_view skipped_;  // The destination that is being passed over.
  size_t skip_depth_ = 0;
  RtfFonts fonts_;

  std::string text_;
  std::string bytes_;  // Behind the text, not yet decoded.
  int bytes_code_page_ = kWesternCodePage;
  char32_t high_surrogate_ = 0;
};

}  // namespace

std::optional<std::string> rtf_to_text(const std::filesystem::path& file) {
  // The file's bytes are a temporary that lives to the end of this expression, which is as long as
  // the scan needs them.
  return trimmed_text(RtfScan(read_whole(open_regular_file(file))).run());
}

}  // namespace quorva
