// The folders that a person's desktop has for files of one kind. They bear names in the person's language,
// and can lie anywhere.
#pragma once

#include <filesystem>

namespace quorva {

enum class UserFolder { kDesktop, kDownloads, kDocuments, kPictures, kMusic, kVideos };

std::filesystem::path user_folder(UserFolder folder);  // Throws Error when there is no home folder.

}  // namespace quorva
