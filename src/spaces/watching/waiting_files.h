// The new files of Spaces that are not filed yet, kept in the settings so that they outlive the program. The
// list may be some seconds old, should that have been killed. One that can't be read or stored is logged: its
// files stay where they are.
//
// Another list has those that came while nobody watched, or whose new folder was away, perhaps with its
// drive. Only the person sends the rules to them.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "db/engine/database.h"

namespace quorva::spaces {

using WaitingFiles = std::map<std::string, std::vector<std::string>>;  // By the ids of their Spaces.

inline constexpr const char* kWaitingFiles = "files_waiting_in_spaces";
inline constexpr const char* kMissedFiles = "files_missed_in_spaces";

WaitingFiles read_waiting_files(Database& db, const char* list = kWaitingFiles);
void store_waiting_files(Database& db, const WaitingFiles& files, const char* list = kWaitingFiles);
void add_waiting_files(Database& db, const std::string& space_id, const std::vector<std::string>& paths,
                       const char* list);
void follow_moved_folder(WaitingFiles& files, const std::string& from, const std::string& to);

}  // namespace quorva::spaces
