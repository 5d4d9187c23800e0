// Keeps index and graph true when files in a Space go or move. The program's own moves come here, too, when
// the index has followed them already; they change nothing. None of these fails.
#pragma once

#include <string>

#include "db/engine/database.h"
#include "knowledge/reading/ingestion.h"
#include "os/file_facts.h"
#include "spaces/list/space.h"

namespace quorva::spaces {

// Whether the path's row is about a file of this size and time.
bool is_indexed_as(const Connection& db, const std::string& path, const FileFacts& facts);

bool is_name_known(const Connection& db, const std::string& path);

void forget_file(Ingestion& ingestion, const std::string& path);
void follow_rename(Database& db, const std::string& from, const std::string& to);
void follow_folder_rename(Database& db, const std::string& from, const std::string& to);

// All that lies below its folder and in none of those that are left.
void forget_files_of_space(Database& db, const Space& gone, const std::vector<Space>& left);

}  // namespace quorva::spaces
