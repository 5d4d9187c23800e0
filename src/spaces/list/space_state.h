// The list of Spaces. Every change is saved at once; one that is refused or cannot be written throws Error
// and has not happened. Any thread may call, and those that only read never wait for the disk.
#pragma once

#include <filesystem>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "base/phrase.h"
#include "spaces/list/space.h"
#include "spaces/list/spaces_file.h"

namespace quorva::spaces {

// What the folder is when it must not be a Space, or leads by a symlink to one that must not.
std::optional<Phrase> protection_of(const std::filesystem::path& folder);

inline constexpr Phrase kListUnread{
    "spaces.list_unread", "Quorva could not read your list of folders, so it was left as it is: {cause}"};
inline constexpr Phrase kSpaceGone{"spaces.gone", "This folder is no longer in your list.",
                                   Fixed("Space not found: {space}")};
inline constexpr Phrase kIsListed{"spaces.is_listed", "This folder is already in the list."};
inline constexpr Phrase kSpaceRefused{
    "spaces.refused",
    "Quorva does not watch {folder}: it is {reason}. Choose a folder such as Downloads or Documents.",
    Fixed("Cannot create a Space on {folder} — it is {reason}. Choose a regular folder like Downloads, "
          "Documents, or a project folder.")};

class SpaceState {
 public:
  // Empty for now when the disk fails.
  explicit SpaceState(const std::filesystem::path& data_folder);

  // Comes before each change. True when the disk had failed and the list is only now there. Throws
  // kListUnread.
  bool read_if_unread();

  std::vector<Space> all() const;  // Oldest first.
  std::vector<std::string> folders() const;
  std::optional<Space> find(const std::string& id) const;
  Space get(const std::string& id) const;  // Throws kSpaceGone.

  // These leave the watchers as they are: commands go through spaces/spaces.h.
  Space add(Space space);  // Gives it its id and times. Answers the Space that has this folder, if one does.
  void replace(const Space& space);
  Space set_paused(const std::string& id, bool paused);
  void remove(const std::string& id);

 private:
  const Space* space_on(const std::string& folder) const;
  void store(const Space& space);
  void save(SavedSpaceData changed);

  std::mutex changing_;  // Held through a whole change. Its holder may read `data_` without the next.
  mutable std::mutex reading_;
  SpacesFile file_;
  bool is_unread_ = true;
  SavedSpaceData data_;
};

}  // namespace quorva::spaces
