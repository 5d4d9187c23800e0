// The list of Spaces. Every change is saved at once; one that is refused or cannot be written throws Error
// and has not happened. Any thread may call, and those that only read never wait for the disk.
#pragma once

#include <filesystem>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "spaces/list/space.h"
#include "spaces/list/spaces_file.h"

namespace quorva::spaces {

// What the folder is when it must not be a Space, or leads by a symlink to one that must not.
std::optional<std::string_view> protection_of(const std::filesystem::path& folder);

class SpaceState {
 public:
  explicit SpaceState(const std::filesystem::path& data_folder);

  std::vector<Space> all() const;  // Oldest first.
  std::optional<Space> find(const std::string& id) const;
  Space get(const std::string& id) const;  // Throws "Space not found".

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
  SavedSpaceData data_;
};

}  // namespace quorva::spaces
