/*
 * Keeps the saved prompts in one JSON file and a copy of them in memory, both guarded by one
 * mutex. The public calls take the lock, and the private ones count on it being held. A change
 * reads the file again, alters a copy of the map, writes that copy and only then makes it the
 * state in memory. A failed write therefore leaves memory as the last read left it.
 */
#include "sort/templates/saved_templates.h"

#include <algorithm>
#include <utility>

#include "base/bytes.h"
#include "base/clock.h"
#include "base/log.h"
#include "os/file_store.h"

namespace quorva {

const json::Record Template::record{
    "Template",
    json::field("id", &Template::id),
    json::field("name", &Template::name),
    json::field("prompt", &Template::prompt),
    json::field("dateCreated", &Template::date_created),
    json::field("lastUsed", &Template::last_used),
    json::field("analyzeContent", &Template::analyze_content),
    json::field("enableFileRenaming", &Template::enable_file_renaming).defaulted(),
};

namespace {

struct SavedTemplateData {
  // The key is the id. Each entry holds its id as well, and the key wins when the two differ.
  std::map<std::string, Template> templates;
  static const json::Record record;
};

const json::Record SavedTemplateData::record{"SavedTemplateData",
                                             json::field("templates", &SavedTemplateData::templates)};

// A clock set before 1970 gives a negative number, which would become a huge one as unsigned, so
// it counts as 0.
uint64_t now() {
  return std::max<int64_t>(unix_seconds(), 0);
}

}  // namespace

TemplateState::TemplateState(const std::filesystem::path& data_folder)
    : file_(data_folder / "templates" / "templates.json") {}

// Sorted by id, as the map is. When the file can't be parsed, load_templates_file() has logged it
// and left the map alone, so its answer isn't needed here.
std::vector<Template> TemplateState::get_templates() {
  const std::lock_guard lock(mutex_);
  try {
    load_templates_file();
  } catch (const Error& error) {
    log_error("Failed to read templates file: {}", error.what());  // Those that are known serve on.
  }
  std::vector<Template> all;
  for (const auto& [id, saved] : templates_) all.push_back(saved);
  return all;
}

Template TemplateState::save_template(Template given) {
  // The text "null" counts as no id, too.
  const bool is_new = given.id.empty() || given.id == "null";
  if (is_new) given.id = random_uuid();
  // A new template gets the present time whatever date came with it. A known one keeps the date
  // that was given, unless that is 0.
  if (is_new || given.date_created == 0) given.date_created = now();
  if (!given.last_used) given.last_used = now();

  const std::lock_guard lock(mutex_);
  Templates changed = templates_to_change();
  // An id that the file doesn't know is added, not refused as in use_template().
  changed[given.id] = given;
  save_templates_file(std::move(changed));
  log_info("Saved template: {} ({})", given.name, given.id);
  return given;
}

Template TemplateState::use_template(const std::string& id) {
  const std::lock_guard lock(mutex_);
  Templates changed = templates_to_change();
  // Has to come before the [] below, which would create an empty template for an unknown id.
  if (!changed.contains(id)) throw Error(kTemplateGone);
  changed[id].last_used = now();
  save_templates_file(std::move(changed));
  log_info("Used template: {} ({})", templates_[id].name, id);
  return templates_[id];
}

void TemplateState::delete_template(const std::string& id) {
  const std::lock_guard lock(mutex_);
  Templates changed = templates_to_change();
  if (changed.erase(id) == 0) throw Error(kTemplateGone);
  save_templates_file(std::move(changed));
  log_info("Deleted template: {}", id);
}

// A missing file is no failure and leaves the map as it was, so the next change writes the known
// templates out again.
bool TemplateState::load_templates_file() {
  const auto text = read_file(file_);
  if (!text) return true;
  try {
    // Parsing throws before anything is assigned, so a broken file doesn't cost the templates in
    // memory.
    templates_ = json::from_json<SavedTemplateData>(*text).templates;
  } catch (const json::ReadError& error) {
    log_error("Failed to parse templates file: {}", error.what());
    return false;
  }
  for (auto& [id, saved] : templates_) saved.id = id;  // Or pages would know it by an id that finds nothing.
  log_info("Loaded {} templates from disk", templates_.size());
  return true;
}

// The file is read once more, so that a change writes over nothing that somebody has put there meanwhile.
TemplateState::Templates TemplateState::templates_to_change() {
  try {
    // The broken file is put aside before the save that follows writes to its path. The change
    // then builds on what memory still holds. An Error from either call refuses the change.
    if (!load_templates_file()) keep_aside(file_);
  } catch (const Error& error) {
    throw Error(kTemplatesNotSaved, {{"cause", error.sentence()}});
  }
  return templates_;
}

void TemplateState::save_templates_file(Templates changed) {
  try {
    // Written from a copy, because the map itself is still needed for the assignment after the
    // write.
    write_file(file_, json::to_json_string_indented(SavedTemplateData{changed}));
  } catch (const Error& error) {
    throw Error(kTemplatesNotSaved, {{"cause", error.sentence()}});
  }
  templates_ = std::move(changed);
}

}  // namespace quorva
