// Sort prompts that the person has saved under a name. They lie in templates/templates.json, which may also
// be edited by hand. Any thread may call. A change that cannot be written throws Error and has not happened.
#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "base/phrase.h"
#include "json/record.h"

namespace quorva {

struct Template {
  std::string id;
  std::string name;
  std::string prompt;
  uint64_t date_created = 0;  // Seconds since 1970, as the next.
  std::optional<uint64_t> last_used;
  bool analyze_content = false;
  bool enable_file_renaming = false;
  static const json::Record record;
};

inline constexpr Phrase kTemplateGone{"template.gone", "Template not found"};
inline constexpr Phrase kTemplatesNotSaved{"template.not_saved", "Failed to write templates file: {cause}"};

class TemplateState {
 public:
  explicit TemplateState(const std::filesystem::path& data_folder);

  std::vector<Template> get_templates();
  Template save_template(Template given);  // One without an id is new; any other replaces its namesake.
  Template use_template(const std::string& id);
  void delete_template(const std::string& id);

 private:
  using Templates = std::map<std::string, Template>;

  bool load_templates_file();  // False when a file is there and can't be understood. Throws when the disk
                               // fails.
  Templates templates_to_change();
  void save_templates_file(Templates changed);

  const std::filesystem::path file_;
  std::mutex mutex_;
  Templates templates_;  // As they were last read or written.
};

}  // namespace quorva
