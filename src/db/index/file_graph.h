// The knowledge graph names files by their paths. These functions keep it true when files move or vanish.
// They are called under one hold of the database, mostly within the caller's transaction. None of them fails:
// what cannot be carried over is found again when the file is read.
//
// `now` is the time that changed entities get, in the form of time_text().
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "db/engine/database.h"

namespace quorva {

// Its row in the index is the caller's: see rename_indexed_path() in db/index/file_index.h.
void rekey_file_in_graph(const Connection& db, std::string_view old_path, std::string_view new_path,
                         std::string_view now);

// All that index and graph know of two files changes places.
void exchange_files_in_index(const Connection& db, const std::string& one, const std::string& other,
                             std::string_view now);

// All files below a folder of which anything is known. Throws DatabaseError.
std::vector<std::string> known_paths_below(const Connection& db, const std::string& folder);
bool knows_paths_below(const Connection& db, const std::string& folder);  // Whether there is any.

// Everything below a folder that moved, in the graph and in the index. Answers the number of files.
int64_t rekey_folder_in_index(const Connection& db, std::string_view old_folder, std::string_view new_folder,
                              std::string_view now);

// All that is known of a file: its names, words and facts, whom it mentions, and that it was ever read.
// Whoever forgets a file calls this: what stays behind would keep it from being read when it is back.
void forget_file_in_index(const Connection& db, std::string_view path, std::string_view now);

// Only whom it mentions, for a file that says something else by now. An entity that no file mentions any more
// goes with it, unless the person has edited it or excluded it from AI.
void forget_file_in_graph(const Connection& db, std::string_view path, std::string_view now);

// Unless a file mentions it still. Its row stays without a name, as a tombstone. One that is excluded from AI
// stays whole, or its name would come back as a new entity that assistants see.
void forget_orphaned_entity(const Connection& db, std::string_view id, std::string_view now);

// After damage to the database: files whose people and topics are lost are read again with the next folder
// run.
void reread_files_without_entities(const Connection& db);

}  // namespace quorva
