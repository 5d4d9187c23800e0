/*
 * Turns a name that a model suggests into one that can serve as a file name, or rejects it. The
 * suggestion is split at white space and unfit characters, joined again with single spaces, cut to
 * length, and freed of the file's own extension before that is put back. It is dropped if it says
 * nothing or differs from the present name only in case, spacing, hyphens or underscores.
 */
#include "clio/matching/names.h"

#include <fmt/format.h>

#include "base/characters.h"
#include "base/text.h"
#include "files/paths/file_names.h"
#include "llm/protocol/reply.h"

namespace quorva::clio {
namespace {

constexpr size_t kMostCharacters = 200;

// The pieces between separators and white space, with one space between each two.
std::string join_pieces(std::string_view text, bool (*is_separator)(UChar32)) {
  std::string joined;
  for_each_run(
      text, [&](UChar32 character) { return !is_white_space(character) && !is_separator(character); },
      [&](std::string_view piece) { joined.append(joined.empty() ? "" : " ").append(piece); });
  return joined;
}

bool is_unfit_for_name(UChar32 character) {
  return character == '/' || character == ':' || character == '\\' || character < 32 ||
         (character >= 127 && character <= 159);
}

std::string name_compare_key(std::string_view text) {
  return join_pieces(to_lower(text), [](UChar32 character) { return character == '-' || character == '_'; });
}

std::string_view without_extension(std::string_view name, std::string_view extension) {
  const size_t dot = name.rfind('.');
  // "Lease.PDF" loses its ending for a file with "pdf", while "Smith v. Jones" stays whole, as "
  // Jones" is not that file's extension.
  const bool has_it = dot != std::string_view::npos && to_lower(name.substr(dot + 1)) == to_lower(extension);
  return has_it ? trim(name.substr(0, dot)) : name;
}

}  // namespace

std::optional<std::string> clean_suggested_name(std::string_view suggestion, std::string_view file_name) {
  const std::string cleaned = join_pieces(suggestion, is_unfit_for_name);
  const std::string_view extension = name_extension(file_name);
  // This is a view into cleaned, which has to outlive it.
  std::string_view stem = first_characters(cleaned, kMostCharacters);
  if (!extension.empty()) stem = without_extension(stem, extension);
  // "YYYY-MM-DD Description" is how the question shows it.
  if (stem.starts_with("YYYY") || says_nothing(stem) || says_nothing(suggestion)) return std::nullopt;

  const std::string name = extension.empty() ? std::string(stem) : fmt::format("{}.{}", stem, extension);
  // "Smith Lease.pdf" for a file "smith_lease.pdf" gives "smith lease" on both sides and is
  // dropped.
  if (name_compare_key(name_stem(name)) == name_compare_key(name_stem(file_name))) return std::nullopt;
  return name;
}

std::string single_spaced(std::string_view text) {
  return join_pieces(text, [](UChar32) { return false; });
}

}  // namespace quorva::clio
