// A file's tags, where the desktop's file managers keep them: in the extended attribute `user.xdg.tags`, as a
// list joined by commas. Names count as they are written: "Tax" and "tax" are two tags.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

#include "base/phrase.h"

namespace quorva {

// Each once, in the stored order. None also where the file system keeps no tags, or the file is gone.
std::vector<std::string> read_file_tags(const std::filesystem::path& file);

inline constexpr Phrase kTagWithoutName{"tags.no_name", "A tag needs a name"};
inline constexpr Phrase kTagWithComma{"tags.comma", "A tag cannot hold a comma: {tag}"};
inline constexpr Phrase kDiskWithoutTags{"tags.none_on_disk", "This disk cannot keep tags"};
inline constexpr Phrase kLinkWithTags{"tags.link", "A link cannot carry tags"};

// These answer the tags that the file had before, and write nothing when nothing changes. They throw Error,
// and the file keeps its tags, for a name that is blank or holds a comma, for a symlink, and when the system
// refuses.
std::vector<std::string> add_file_tags(const std::filesystem::path& file,
                                       const std::vector<std::string>& tags);
std::vector<std::string> replace_file_tags(const std::filesystem::path& file,
                                           const std::vector<std::string>& tags);

// For a file that is being written and has none yet. A disk that keeps no tags is no error here.
void give_file_tags(int descriptor, const std::vector<std::string>& tags);

}  // namespace quorva
