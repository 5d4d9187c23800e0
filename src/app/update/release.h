// A release: a copy of Quorva that script/release has made. Only such a one updates itself; a package and a
// checkout are left to whoever installed them.
//
//   quorva/release.json    its key, and the list of its files
//   quorva/bin/quorva
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "json/record.h"

namespace quorva::update {

struct Release {
  std::filesystem::path folder;
  std::string key;  // With which its successors are signed.
  std::vector<std::string> files;
};
std::optional<Release> release_of(const std::filesystem::path& program);

enum class Hindrance {
  kNotARelease,
  kReadOnly,    // Its folder cannot be swapped for another.
  kOtherFiles,  // They would go with the old folder.
};

struct SelfUpdateCheck {
  bool viable = false;
  std::optional<Hindrance> reason;
  std::string app_path;
  static const json::Record record;
};
SelfUpdateCheck check_self_update(const std::filesystem::path& program);

}  // namespace quorva::update

template <>
inline constexpr auto quorva::json::names_of<quorva::update::Hindrance> = names<update::Hindrance>({
    {update::Hindrance::kNotARelease, "not_a_release"},
    {update::Hindrance::kReadOnly, "read_only"},
    {update::Hindrance::kOtherFiles, "other_files"},
});
