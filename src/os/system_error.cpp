#include "os/system_error.h"

#include <algorithm>
#include <utility>

#include "base/meaning.h"

namespace quorva {

namespace {

constexpr std::pair<std::errc, Phrase> kKnown[] = {
    {std::errc::no_space_on_device, kDiskFull},        {std::errc::permission_denied, kNoPermission},
    {std::errc::no_such_file_or_directory, kNotFound}, {std::errc::not_a_directory, kNotAFolder},
    {std::errc::read_only_file_system, kReadOnlyDisk}, {std::errc::io_error, kDiskFailure},
    {std::errc::filename_too_long, kNameTooLong},
};

}  // namespace

Sentence sentence_of(std::error_code error) {
  const auto known = std::ranges::find_if(kKnown, [&](const auto& each) { return error == each.first; });
  if (known != std::end(kKnown)) return meaning(known->second, error.message());
  return {kSystemFailure, {{"words", error.message()}}};
}

std::vector<Phrase> system_phrases() {
  std::vector<Phrase> phrases{kSystemFailure, kNoRegularFile, kNoHomeFolder, kProgramFailed};
  for (const auto& [error, phrase] : kKnown) phrases.push_back(phrase);
  return phrases;
}

}  // namespace quorva
