// What somebody asks to have planned: the arguments of `preview_sort`.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "json/record.h"
#include "json/value.h"

namespace quorva {

struct PreviewRequest {
  std::vector<json::Value> files;  // See sort/plan/input_file.h.
  std::string base_path = {};      // The sorted folder. When it isn't told, what all files have in common.
  std::string prompt;
  std::string own_words = {};  // What the person wrote, when somebody else has written the prompt after it.
  bool rename_files = false;
  std::optional<std::string> template_id = {};  // Where the prompt came from. It changes nothing.
  std::vector<std::string> allowed_folders;     // None: any may be used.
  std::optional<std::string> unmatched_fallback;
  bool leave_unmatched = false;         // What fits no allowed folder stays, whatever the fallback.
  bool strict_subfolder_match = false;  // No folders below the allowed ones.
  bool only_existing = false;           // Without a list: the wish wants no new folders.
  bool without_copies = false;          // Exact ones are set aside, and not among the files.
  std::map<std::string, std::string> folder_notes;
  std::string language = "English";  // Of new folders. Blank is English.
  bool without_model = false;        // By type and date, whatever model there is.
  bool start_over = false;           // What an earlier try has planned doesn't count.
  // What a model has answered while the page watched: the plan is made of it.
  std::optional<std::string> answer = {};
  bool scoped = false;         // The wish is about some of the files only.
  bool in_background = false;  // Nobody watches, and the plan is applied at once. Tells nobody how far it is.
  static const json::Record record;
};

}  // namespace quorva
