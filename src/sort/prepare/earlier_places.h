// The folders that a sorted one has already, and what earlier sorts have put there: names of files by which a
// model sees what a folder is for. And what the last sort was to do.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "db/engine/database.h"

namespace quorva {

// "Images/2022". Not all, when there are many; none when the sorted folder is missing or can't be opened.
std::vector<std::string> folders_in(const std::string& sorted_folder);

// By folder below the sorted one: "Bills/2024". At most three names each, the newest first, and only of files
// that still lie there. Empty when History can't tell.
using EarlierPlaces = std::map<std::string, std::vector<std::string>, std::less<>>;
EarlierPlaces earlier_places(Database& db, const std::string& sorted_folder);

// What was asked for in the last sort of the folder, where the new wish speaks of it: "the same way as
// before". Else empty.
std::string earlier_wish(Database& db, const std::string& sorted_folder, std::string_view wish);

}  // namespace quorva
