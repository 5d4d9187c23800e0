/*
 * Works out which folders count as filed from the move actions of enabled rules and from the
 * settings. A rule's destination is cut down to the part that is the same for every file and then
 * resolved to a whole path. The reserved folders are those destinations seen from the Space's
 * root; the filed folders add the allowed ones and the fallback.
 */
#include "ai_step/folders/filed_folders.h"

#include <algorithm>
#include <set>

#include "ai_step/folders/folder_keys.h"
#include "base/text.h"
#include "rules/language/actions.h"
#include "rules/language/destination.h"
#include "rules/language/folders.h"
#include "rules/run/special_folders.h"

namespace quorva::ai_step {
namespace {

using rules::TemplatePiece;

// The pieces in front of the first folder whose name depends on the file.
std::vector<TemplatePiece> fixed_part(std::vector<TemplatePiece> pieces) {
  // Placeholders that stand for a folder are fixed as well, so the search passes over them.
  const auto varying = std::ranges::find_if(pieces, [](const TemplatePiece& piece) {
    return piece.is_placeholder() && !piece.variables.front().is_folder();
  });
  if (varying == pieces.end()) return pieces;
  pieces.erase(varying, pieces.end());
  // Text in front of the varying piece may end in half a folder name: "Invoices/Year-" becomes
  // "Invoices/". Without any separator, find_last_of gives npos, npos + 1 wraps to 0, and the
  // whole text goes.
  if (!pieces.empty() && !pieces.back().is_placeholder()) {
    std::string& text = pieces.back().written;
    text.erase(text.find_last_of("/\\") + 1);
  }
  return pieces;
}

std::optional<std::string> fixed_destination(const rules::Action& action, const rules::Places& places) {
  const rules::ReadyAction move(action);
  if (move.kind != rules::ActionKind::kMove || move.problem) return std::nullopt;
  if (move.pieces.front().written.starts_with('.')) return std::nullopt;  // It counts from each file.
  // Empty metadata will do here, because fixed_part has removed the placeholders that depend on a
  // file.
  try {
    const auto filled = fill_template(fixed_part(move.pieces), *move.kind, {FileMetadata{}, {}, places});
    return destination_folder(filled, "", places);
  } catch (const Error&) {
    return std::nullopt;  // Nothing of it is fixed, or no run could move a file there.
  }
}

}  // namespace

std::vector<std::string> rule_move_destinations(const std::string& root,
                                                const std::vector<rules::Rule>& rules) {
  const rules::Places places{root, rules::special_folders()};
  std::vector<std::string> folders;
  for (const rules::Rule& rule : rules) {
    if (!rule.enabled) continue;
    for (const rules::Action& action : rule.actions) {
      // The check below asks whether the root lies under the folder, not the reverse. With the
      // root "/s/Work", the destinations "/s" and "/s/Work" are dropped, while "/s/Work/Invoices"
      // and "/s/Other" stay.
      const std::optional<std::string> folder = fixed_destination(action, places);
      // With one that holds the Space, every file would count as filed.
      if (folder && !relative_path_under(*folder, root)) folders.push_back(*folder);
    }
  }
  return folders;
}

std::vector<std::string> reserved_rule_folders(const std::string& root,
                                               const std::vector<rules::Rule>& rules) {
  std::vector<std::string> reserved;
  std::set<std::string> seen;
  for (const std::string& folder : rule_move_destinations(root, rules)) {
    // Destinations outside the Space give nothing here and are left out. Of "Invoices" and
    // "invoices" only the first is kept, in its own spelling.
    const std::optional<std::string> below = relative_path_under(root, folder);
    if (below && seen.insert(to_lower(*below)).second) reserved.push_back(*below);
  }
  return reserved;
}

std::vector<std::string> filed_folders(const std::string& root, const AiStepConfig& config,
                                       const std::vector<rules::Rule>& rules) {
  std::vector<std::string> folders = rule_move_destinations(root, rules);
  // A setting that normalizes to nothing names no folder below the root, so it is skipped.
  // Duplicates may remain in the list.
  const auto add = [&](const std::string& written) {
    const std::string folder = normalize_folder(written);
    if (!folder.empty()) folders.push_back(rules::path_in(root, folder));
  };
  std::ranges::for_each(config.allowed_folders, add);
  add(config.fallback_folder);
  return folders;
}

}  // namespace quorva::ai_step
