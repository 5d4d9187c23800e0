#include "spaces/spaces.h"

#include <utility>

namespace quorva::spaces {

Spaces::Spaces(const std::filesystem::path& data_folder, Database& db) : db_(db), list_(data_folder) {}

Space Spaces::create_space(Space wanted) {
  return list_.add(std::move(wanted));
}

void Spaces::update_space(const Space& space) {
  list_.replace(space);
}

void Spaces::set_paused(const std::string& id, bool paused) {
  list_.set_paused(id, paused);
}

void Spaces::delete_space(const std::string& id) {
  list_.remove(id);
}

}  // namespace quorva::spaces
