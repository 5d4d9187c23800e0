/*
 * Splits file names at their last dot and builds new ones from them or from free text.
 * name_extension() and name_stem() are what the rest stands on: marked_name() puts a mark between
 * the two, and number_in() and is_numbered_name() read such a mark back. build_renamed_file_name()
 * sends a text through tidy_file_stem(), gives it the old extension and cuts it to length. Lengths
 * are bytes, and cuts go through first_bytes(), so that no UTF-8 character is split.
 */
#include "files/paths/file_names.h"

#include <fmt/format.h>

#include <algorithm>
#include <array>

#include "base/characters.h"
#include "base/patterns.h"
#include "base/text.h"

namespace quorva {
namespace {

// In Chinese no blank stands before the number, and 营业执照副本 is a document of its own, but "合同 - 副本"
// a copy.
constinit const FixedPattern COPY_MARKER_RE(
    R"((?i)^(copy of|kopie von|copie de|copia de) |[ _-]copy( \d+)?$| - copy( \(\d+\))?$| \(\d+\)$|conflicted copy|的副本|[ (（]副本[)）]?( ?[(（]?\d+[)）]?)?$|\p{Han}[(（]\d{1,3}[)）]$| kopie$| copie$| \(copia\)$| 복사본|-(desktop|laptop)-[a-z0-9]{6,10}$)");

constexpr size_t kLongestName = 255;  // In bytes, on nearly every file system.
// In bytes, the dot included. A longer ending is cut like the rest of the name.
constexpr size_t kLongestKeptExtension = 16;

// Where the extension's dot stands.
size_t extension_dot(std::string_view name) {
  const size_t dot = name.rfind('.');
  return dot == 0 || dot + 1 == name.size() ? std::string_view::npos : dot;
}

bool is_control_character(unsigned char first, unsigned char second) {
  // The last case is U+0080 to U+009F, which UTF-8 writes as 0xc2 and a second byte below 0xa0.
  return first < 0x20 || first == 0x7f || (first == 0xc2 && second < 0xa0);
}

// Names that mean a device on other systems, where the disk may be read one day.
bool names_a_device(std::string_view text) {
  const size_t separator = text.find_last_of("/\\");
  const std::string_view stem =
      name_stem(separator == std::string_view::npos ? text : text.substr(separator + 1));
  constexpr std::array<std::string_view, 4> kDevices = {"con", "prn", "aux", "nul"};
  if (std::ranges::any_of(kDevices, [&](auto device) { return equal_but_ascii_case(stem, device); })) {
    return true;
  }
  return stem.size() == 4 && stem[3] >= '1' && stem[3] <= '9' &&
         (equal_but_ascii_case(stem.substr(0, 3), "com") || equal_but_ascii_case(stem.substr(0, 3), "lpt"));
}

void remove_at_end(std::string& text, std::string_view characters) {
  // When nothing else is in the text, npos + 1 wraps to 0 and all of it goes.
  text.erase(text.find_last_not_of(characters) + 1);
}

bool ends_with_but_ascii_case(std::string_view text, std::string_view end) {
  return text.size() >= end.size() && equal_but_ascii_case(text.substr(text.size() - end.size()), end);
}

// "jpeg" is one, the "1" of "Report 2.1" is none.
bool is_extension_of_its_own(std::string_view extension) {
  const auto is_letter = [](char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); };
  const auto is_digit = [](char c) { return c >= '0' && c <= '9'; };
  return !extension.empty() && extension.size() <= 8 && std::ranges::any_of(extension, is_letter) &&
         std::ranges::all_of(extension, [&](char c) { return is_letter(c) || is_digit(c); });
}

// What stands behind the last dot of "Letter of 12.03.2024" or "No. 2 of May" is a piece of the name. But
// "disk2.001" is a part of an archive.
std::string_view kept_extension(std::string_view name) {
  const auto is_digit = [](char c) { return c >= '0' && c <= '9'; };
  const std::string_view extension = name_extension(name);
  const std::string_view before = name.substr(0, name.size() - extension.size());
  // "2024" behind "12.03." is a number: it hasn't three digits, and a digit stands before its dot.
  // "001" has three and stays an extension.
  const bool is_number = extension.size() != 3 && std::ranges::all_of(extension, is_digit) &&
                         before.size() > 1 && is_digit(before[before.size() - 2]);
  return is_number || extension.find(' ') != extension.npos ? std::string_view() : extension;
}

std::string with_extension(std::string name, const std::string& dotted) {
  // The ending keeps the case it was written in, and doubled dots before it shrink: "Report..PDF"
  // with ".pdf" gives "Report.PDF".
  if (ends_with_but_ascii_case(name, dotted)) {
    std::string base = name.substr(0, name.size() - dotted.size());
    remove_at_end(base, ".");
    return base.empty() ? name : base + name.substr(name.size() - dotted.size());
  }
  // An extension in the new name wins over the old one: "Photo.png" stays so for a ".jpg", while
  // "Report 2.1" becomes "Report 2.1.jpg".
  if (is_extension_of_its_own(name_extension(name))) return name;
  remove_at_end(name, ".");
  return name + dotted;
}

std::string cut_to_longest_name(const std::string& name) {
  if (name.size() <= kLongestName) return name;
  const size_t dot = name.rfind('.');
  const bool keeps_extension =
      dot != std::string::npos && dot > 0 && name.size() - dot <= kLongestKeptExtension;
  const std::string extension = keeps_extension ? name.substr(dot) : "";
  // With ".pdf" kept, 251 bytes are left for the front. It is trimmed after the cut, which may
  // have fallen behind a blank.
  const std::string_view front = std::string_view(name).substr(0, name.size() - extension.size());
  return std::string(trim(first_bytes(front, kLongestName - extension.size()))) + extension;
}

}  // namespace

std::string_view name_extension(std::string_view name) {
  const size_t dot = extension_dot(name);
  return dot == std::string_view::npos ? std::string_view() : name.substr(dot + 1);
}

std::string_view name_stem(std::string_view name) {
  const size_t dot = name.rfind('.');
  return dot == std::string_view::npos || dot == 0 ? name : name.substr(0, dot);
}

std::string letters_and_digits(std::string_view path) {
  if (count_characters(name_stem(path.substr(path.rfind('/') + 1)), is_letter_or_digit) == 0) return "";
  std::string letters;
  for (const std::string_view name : split(path, '/')) {
    for_each_run(name, is_letter_or_digit, [&](std::string_view word) { letters += word; });
    // The separator keeps "ab/c" and "a/bc" apart.
    letters += '/';
  }
  return letters;
}

bool is_stem_of_copy(std::string_view stem) {
  return COPY_MARKER_RE->matches(stem);
}

// Steps back while the first byte left out continues a character. Of "né", three bytes long, 2
// bytes would split the "é", so "n" is the answer.
std::string_view first_bytes(std::string_view text, size_t count) {
  if (text.size() <= count) return text;
  while (count > 0 && (static_cast<unsigned char>(text[count]) & 0xc0) == 0x80) --count;
  return text.substr(0, count);
}

std::string numbered_name(std::string_view name, int number) {
  return marked_name(name, std::to_string(number));
}

int number_in(std::string_view name) {
  // Without " (", `begin` is npos, the search from there finds nothing either, and the answer is
  // 0.
  const size_t begin = name.rfind(" ("), end = name.find(')', begin);
  // The bracket must end the name or stand before a dot: "report (2) final.pdf" has no number.
  if (end == name.npos || (end + 1 < name.size() && name[end + 1] != '.')) return 0;
  return parse_number<int>(name.substr(begin + 2, end - begin - 2)).value_or(0);
}

bool is_numbered_name(std::string_view name, std::string_view of) {
  const int number = number_in(name);
  // Building the name again and comparing covers shortened stems and ".tar.gz" as well, since both
  // sides went through marked_name().
  return number > 0 && numbered_name(of, number) == name;
}

std::string marked_name(std::string_view name, std::string_view mark) {
  std::string end = fmt::format(" ({})", mark);
  std::string_view stem = name;
  // What is longer is no extension, and would leave no room for the stem.
  if (const std::string_view extension = name_extension(name); extension.size() < kLongestName / 2) {
    stem = name_stem(name);
    // Both endings stay together: "a.tar.gz" gives "a (1).tar.gz". A name that is nothing but
    // ".tar" before its last dot keeps that as its stem.
    if (stem.size() > 4 && ends_with_but_ascii_case(stem, ".tar")) stem.remove_suffix(4);
    end += extension.empty() ? "" : name.substr(stem.size());
  }
  return std::string(first_bytes(stem, kLongestName - end.size())) + end;
}

std::string tidy_file_stem(std::string_view text) {
  std::string tidy;
  const std::string valid = to_valid_utf8(text);
  for (size_t i = 0; i < valid.size(); ++i) {
    const char c = valid[i];
    if (is_control_character(c, i + 1 < valid.size() ? valid[i + 1] : 0)) {
      // The second byte of the pair goes too, or it would be left as broken UTF-8.
      if (c == '\xc2') ++i;
    } else if (c != ' ' || !tidy.ends_with(' ')) {
      tidy += std::string_view("\"*:<>?|").find(c) == std::string_view::npos ? c : '-';
    }
  }
  tidy = trim(tidy);
  // Windows doesn't keep dots and blanks at the end of a name.
  remove_at_end(tidy, ". ");
  // Asked last, because the steps before can bring such a name about: "con." has become "con" by
  // now.
  return names_a_device(tidy) ? "_" + tidy : tidy;
}

std::string build_renamed_file_name(std::string_view text, std::string_view current_name) {
  std::string name = tidy_file_stem(text);
  const std::string_view extension = kept_extension(current_name);
  // An old extension that isn't valid UTF-8 is dropped rather than carried into the new name.
  if (name.empty() || extension.empty() || to_valid_utf8(extension) != extension) return name;
  return cut_to_longest_name(with_extension(std::move(name), "." + std::string(extension)));
}

}  // namespace quorva
