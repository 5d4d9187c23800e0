#include "documents/commands.h"

#include <utility>

#include "documents/sortable_files.h"

namespace quorva {

void add_document_commands(CommandTable& table) {
  table.disk_task(
      "get_files_for_sorting",
      {"path", "maxDepth", "excludePatterns", "includeHidden", "sortBy", "scanMode", "fileCap"},
      [](std::string folder, std::optional<uint32_t> max_depth,
         std::optional<std::vector<std::string>> exclude_patterns, std::optional<bool> include_hidden,
         std::optional<std::string> sort_by, std::optional<ScanMode> mode, std::optional<uint64_t> file_cap) {
        return get_files_for_sorting(folder,
                                     {max_depth, std::move(exclude_patterns), include_hidden, mode, file_cap},
                                     sort_by == "mtime_desc" ? FileOrder::kNewestFirst : FileOrder::kByName);
      });
}

}  // namespace quorva
