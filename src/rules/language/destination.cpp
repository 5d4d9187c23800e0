/*
 * Works out the folder that a filled destination means. with_one_separator joins the parts,
 * destination_folder refuses what can't be used, and the first part then picks the base: the root,
 * the home folder, the folder of the file or the applied one. Only text that the rule wrote, or a
 * folder variable, can lead away from the default base; a value that begins with "/" or "~" can't.
 */
#include "rules/language/destination.h"

#include "base/text.h"
#include "rules/language/folders.h"
#include "rules/language/problems.h"

namespace quorva::rules {
namespace {

using Origin = FilledTemplate::Origin;

// A "\" separates where the rule wrote it. In a value it is a character like any other.
std::string with_one_separator(const FilledTemplate& destination) {
  std::string text;
  for (const auto& [origin, part] : destination.parts) {
    text += origin == Origin::kWritten ? replace_each(part, '\\', '/') : part;
  }
  // The name of a real folder may end with a space.
  return destination.parts.empty() || destination.parts.back().origin == Origin::kFolder
             ? text
             : std::string(trim(text));
}

std::string in_home_folder(std::string_view text, const Places& places) {
  const auto home = places.special.find("HOME");
  if (home == places.special.end()) throw Error(kNoHomeFolder);
  return path_in(home->second, text);
}

std::string below(std::string_view base, std::string_view text) {
  if (text.starts_with("./")) text.remove_prefix(2);
  // The whole text is compared, without regard to ASCII case: "scans" in /data/Scans is that
  // folder itself, while "Scans/2024" goes below it.
  const bool names_base_folder = equal_but_ascii_case(text, name_of(base));
  return names_base_folder ? std::string(base) : path_in(base, text);
}

// It counts from the folder of the file.
bool is_explicitly_relative(std::string_view destination) {
  destination = trim(destination);
  const std::string_view first = destination.substr(0, destination.find_first_of("/\\"));
  return first == "." || first == "..";
}

}  // namespace

std::string destination_folder(const FilledTemplate& destination, std::string_view file,
                               const Places& places) {
  const std::string text = with_one_separator(destination);
  if (text.empty()) throw Error(kDestinationEmpty);
  if (destination.has_unresolved_variable()) throw Error(kDestinationUnfilled, {{"folder", text}});
  if (text == "/") throw Error(kDestinationIsDisk);

  // There is a first part, since a destination without parts gives an empty text, which was
  // refused above.
  const FilledTemplate::Part& first = destination.parts.front();
  const std::string_view written = first.origin == Origin::kWritten ? trim(first.text) : "";
  if (has_drive_letter(written)) throw Error(kDestinationOnDrive, {{"folder", text}});
  if (first.origin == Origin::kFolder || written.find_first_of("/\\") == 0) return normal_path(text);
  if (written.starts_with('~')) {
    // For a text of tildes alone the search gives npos, which std::min cuts to the length. So "~"
    // leaves an empty rest, and "~/Scans" leaves "/Scans".
    const size_t tildes = std::min(written.find_first_not_of('~'), written.size());
    return normal_path(in_home_folder(text.substr(tildes), places));
  }
  const bool is_beside_file = !places.applied || (!written.empty() && is_explicitly_relative(text));
  return normal_path(below(is_beside_file ? folder_of(file) : *places.applied, text));
}

}  // namespace quorva::rules
