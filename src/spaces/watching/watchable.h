// What in a Space counts at all. What "Run Rules" would not list is never moved unasked.
#pragma once

#include <filesystem>
#include <string_view>

#include "os/watch.h"

namespace quorva::spaces {

// Not hidden files, unfinished downloads, the junk of systems, and editors' copies: "a.txt~", "#a.txt#".
bool is_watchable_name(std::string_view file_name);

// The folders that a scan enters, and the reserved ones, whose files are in the index.
TreeChoice watched_subfolders();

// A folder may have become one after its files were seen. The Space's own folder doesn't count.
bool lies_in_checkout(const std::filesystem::path& file, const std::filesystem::path& space_folder);

}  // namespace quorva::spaces
