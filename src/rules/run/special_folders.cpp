#include "rules/run/special_folders.h"

#include "base/error.h"
#include "os/folders.h"
#include "os/user_folders.h"

namespace quorva::rules {

std::map<std::string, std::string> special_folders() {
  try {
    return {{"HOME", home_folder()},
            {"DOCUMENTS", user_folder(UserFolder::kDocuments)},
            {"DESKTOP", user_folder(UserFolder::kDesktop)},
            {"DOWNLOADS", user_folder(UserFolder::kDownloads)},
            {"PICTURES", user_folder(UserFolder::kPictures)},
            {"MUSIC", user_folder(UserFolder::kMusic)},
            {"VIDEOS", user_folder(UserFolder::kVideos)}};
  } catch (const Error&) {  // There is no home folder. An action that needs one says so.
    return {};
  }
}

}  // namespace quorva::rules
