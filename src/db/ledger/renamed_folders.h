// Folders that runs have met, by the names that these had then. They may have others by now: the person
// renames them.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

#include "db/engine/database.h"

namespace quorva {

bool has_moved_folders(const Connection& db);
// Where the last run, or its undo, has put the folder with this identity.
std::optional<std::string> place_of_moved_folder(const Connection& db, std::string_view identity);

// The identity of each, by that name. See history/ledger/identity.h.
using RenamedFolders = std::map<std::string, std::string>;
// In place of a name, for the folder in which the run has worked. A person may rename that one, too.
inline constexpr std::string_view kSortedFolder = "";
// Before the identity of a folder from where, or to where, the run has moved something. Without it, an
// earlier run had moved that folder itself.
inline constexpr std::string_view kMet = "met ";
// Before that of a folder that a run has made, or into which an undo has put something: that may have made it
// anew.
inline constexpr std::string_view kMadeAgain = "made ";
// Before that of one that an undo has removed, also in place of its name. So nobody looks for it.
inline constexpr std::string_view kGone = "gone ";
// Before that of one that a run has met, in place of its name, and with its rights: a person may remove it
// once it is empty.
inline constexpr std::string_view kRights = "rights ";
// After the identity of one that was made, before that of the one that had been removed.
inline constexpr std::string_view kInPlaceOf = " for ";
// Before the time since which a run that went on has met that one there, or had made it. Each further one of
// that name stands in a line of its own.
inline constexpr std::string_view kSince = " since ";
std::string_view identity_in(std::string_view note);  // In one line.
RenamedFolders recorded_folders(const Connection& db, std::string_view session);
void record_renamed_folders(const Connection& db, std::string_view session, RenamedFolders folders);

}  // namespace quorva
