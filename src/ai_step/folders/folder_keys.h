// How the AI step compares folders. People and models spell one folder in many ways, so letter case and the
// composition of accents (NFC) don't count. Nothing here touches the disk.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace quorva::ai_step {

// --- Whole paths, in which only "/" separates ---

bool same_path(std::string_view one, std::string_view other);
bool is_inside_any_folder(std::string_view path, const std::vector<std::string>& folders);  // Not: is one.
// In the spelling of `path`. Empty for the root itself, nothing for what lies elsewhere.
std::optional<std::string> relative_path_under(std::string_view root, std::string_view path);

// --- Folders below a Space, as somebody wrote them: "\" separates, too ---

// Plain names with "/" between them: no drive, root, "." or "..". May be empty.
std::string normalize_folder(std::string_view folder);
bool folder_is_within(std::string_view folder, std::string_view outer);  // Or is that folder.

// The model was told to answer the rule's folder or one inside it; this makes sure that it has.
std::string clamp_to_rule_folder(std::string_view answer, const std::string& rule_folder,
                                 std::string_view fallback_folder);

}  // namespace quorva::ai_step
