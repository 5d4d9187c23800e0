/*
 * Reads and writes the list of Spaces as one JSON text. A load parses it, gives each Space the id
 * of its map key, weeds out Spaces that share a folder and refreshes the list of paths beside it;
 * a save writes the text and refreshes that list too. A failed parse is remembered in is_damaged_,
 * so that the next save first puts the unreadable file aside.
 */
#include "spaces/list/spaces_file.h"

#include <utility>

#include "base/error.h"
#include "base/log.h"
#include "os/file_facts.h"
#include "os/file_store.h"

namespace quorva::spaces {

const json::Record SpaceLog::record{
    "SpaceLog",
    json::field("timestamp", &SpaceLog::timestamp),
    json::field("action", &SpaceLog::action),
    json::field("details", &SpaceLog::details),
    json::field("files", &SpaceLog::files),
};

const json::Record SavedSpaceData::record{
    "SavedSpaceData",
    json::field("spaces", &SavedSpaceData::spaces),
    json::field("logs", &SavedSpaceData::logs),
};

namespace {

// Answers how many went.
size_t drop_duplicates(SavedSpaceData& data) {
  // The keys are views into the Spaces in the map, so nothing may be erased while this is in use;
  // the ids are gathered first.
  std::map<std::string_view, const Space*> newest;  // By folder.
  std::vector<std::string> older;
  for (const auto& [id, space] : data.spaces) {
    const auto [kept, is_first] = newest.try_emplace(space.folder_path, &space);
    if (is_first) continue;
    // On equal dates the first one met stays, which is the smaller id. With dates 5, 9 and 7 on
    // one folder, the second ousts the first, the third goes itself, and 2 are dropped.
    const bool is_newer = space.date_created > kept->second->date_created;
    older.push_back(is_newer ? std::exchange(kept->second, &space)->id : id);
  }
  for (const std::string& id : older) {
    data.spaces.erase(id);
    data.logs.erase(id);
  }
  return older.size();
}

}  // namespace

SpacesFile::SpacesFile(const std::filesystem::path& data_folder) : file_(data_folder / "spaces.json") {}

SavedSpaceData SpacesFile::load_spaces() {
  SavedSpaceData data;
  const auto text = read_file(file_);
  if (!text) return data;
  try {
    data = json::from_json<SavedSpaceData>(*text);
  } catch (const json::ReadError& error) {
    log_error("Failed to parse spaces file: {}", error.what());
    is_damaged_ = true;
  }
  for (auto& [id, space] : data.spaces) space.id = id;  // Or pages would know it by an id that finds nothing.
  if (const size_t dropped = drop_duplicates(data)) {
    log_warn("Removing {} duplicate spaces by folder_path", dropped);
    try {
      save_spaces(data);
    } catch (const Error& error) {
      log_error("{}", error.what());  // The next start drops them again.
    }
  }
  log_info("Loaded {} spaces from disk", data.spaces.size());
  write_space_paths(data);
  return data;
}

void SpacesFile::save_spaces(const SavedSpaceData& data) {
  const std::string text = json::to_json_string_indented(data);
  try {
    // If keeping it aside fails, the flag stays set and the write is not reached, so the
    // unreadable text is not overwritten.
    if (is_damaged_ && file_facts(file_)) keep_aside(file_);
    is_damaged_ = false;
    write_file(file_, text);
  } catch (const Error& error) {
    // When only the last flush has failed, the next start finds the new list: the change has happened.
    if (!holds(text)) throw Error(kListNotSaved, {{"cause", error.sentence()}});
    log_warn("The spaces file is written, but may not be safe on the disk yet: {}", error.what());
  }
  write_space_paths(data);
}

bool SpacesFile::holds(const std::string& text) const {
  try {
    return read_file(file_) == text;
  } catch (const Error&) {
    // A file that can't be read back proves nothing, so the save counts as failed.
    return false;
  }
}

void SpacesFile::write_space_paths(const SavedSpaceData& data) const {
  std::vector<std::string> folders;
  for (const auto& [id, space] : data.spaces) folders.push_back(space.folder_path);
  try {
    write_file(file_.parent_path() / "space_paths.json", json::to_json_string_indented(folders));
  } catch (const Error& error) {
    log_error("Failed to write space_paths.json: {}", error.what());  // The program itself never reads it.
  }
}

}  // namespace quorva::spaces
