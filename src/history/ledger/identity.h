// What a person has moved or renamed since it was moved last. The system keeps a number (inode) and the time
// of birth of each file and folder, whatever it is called.
#pragma once

#include <chrono>
#include <filesystem>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "base/clock.h"
#include "db/ledger/renamed_folders.h"
#include "os/file_facts.h"

namespace quorva {

// Nothing where the file system keeps no time of birth: there, a new one may get the number of an old one.
// Nothing on memory sticks, which number all files anew each time: those that came together would be taken
// for each other. Nothing either for a file with several names (hard links), of which each may go its own
// way.
std::optional<std::string> identity_of(const std::filesystem::path& path);
std::optional<std::string> identity_of(const std::filesystem::path& path, const FileDetails& details);

// Also of one that has several names by now.
std::optional<std::string> identity_behind(const std::filesystem::path& name);

constexpr std::chrono::milliseconds kBirthTick{50};  // By so much the system may note a birth too early.
bool was_born_before(const std::string& identity, const std::string& time);

std::optional<WallTime> folder_birth(const std::filesystem::path& folder);

struct FoundFolders {
  std::map<std::string, std::string> places = {};  // Of those that lie elsewhere by now, by their identity.
  // The identities of copies, by those of the folders that are gone. For the ledger, each copy is its folder.
  std::map<std::string, std::string> copies = {};
  // Files that had two names when a run noted them, or that an editor has saved anew since: by their rows.
  std::map<std::string, std::string> of_rows = {};
  std::set<std::string> others = {};  // Files whose places others had when a run took these away from there.

  const std::string& now(const std::string& identity) const {
    const auto copy = copies.find(identity);
    return copy == copies.end() ? identity : copy->second;
  }
};
// What lies in folders, each with the same path below it: many may be looked for there.
using FoldersBeside =
    std::map<std::pair<std::filesystem::path, std::filesystem::path>, std::map<std::string, std::string>>;
// Where that folder lies now: there, or under another name beside it. Or the folder around it has another
// name. Or where it was found before.
std::optional<std::filesystem::path> find_folder(const std::filesystem::path& place,
                                                 const std::string& identity, const FoundFolders& found,
                                                 FoldersBeside& listed);

// Those of the folders above these files that a run had moved, and that have another name by now.
RenamedFolders find_renamed_folders(const Connection& db, const std::vector<std::filesystem::path>& files);

}  // namespace quorva
