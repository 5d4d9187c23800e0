#include "sort/apply/apply_moves.h"

#include <algorithm>
#include <string_view>
#include <utility>

#include "base/paths.h"
#include "base/text.h"
#include "files/move/move.h"
#include "files/move/running_operations.h"
#include "files/paths/file_names.h"
#include "files/paths/file_paths.h"
#include "files/paths/skip_rules.h"
#include "os/file_facts.h"
#include "os/system_error.h"
#include "sort/apply/base_folder.h"
#include "sort/apply/chosen_items.h"
#include "sort/apply/stay_reasons.h"
#include "sort/apply/watchers.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

constexpr ItemWords kWords{
    .command = "apply_moves",
    .label = "Move",
    .items = "items",
    .done = "moved",
    .not_done = kItemNotMoved,
    .not_recorded = kMovesNotRecorded,
    .if_link = kItemIsLink,
    .if_no_file = {},
    .if_repeated = kListedTwiceToMove,
    .if_kept = kStoppedMovesKept,
};

// --- Target folders ---

struct TargetFolder {
  fs::path way;      // From the base folder.
  Sentence refusal;  // Or why there can be no such folder.
};

// A folder that is there keeps its name, whatever that is like.
TargetFolder normalize_target_folder(const fs::path& base, std::string_view wanted) {
  const std::string text = replace_each(wanted, '\\', '/');
  const auto parts = path_parts(trim(wanted));
  const auto not_inside = [&] { return TargetFolder{{}, {kTargetOutside, {{"folder", trim(wanted)}}}}; };
  const bool has_root = !parts.empty() && (parts.front().kind == PathPart::Kind::kPrefix ||
                                           parts.front().kind == PathPart::Kind::kRoot);
  if (has_root) return not_inside();

  fs::path way;
  for (const std::string_view written : split(text, '/')) {
    const std::string_view part = trim(written);
    if (part.empty() || part == ".") continue;
    if (part == "..") return not_inside();
    const auto there = file_facts(base / way / written);
    const bool is_there = there && there->kind == FileKind::kFolder;
    const std::string name = is_there ? std::string(written) : tidy_file_stem(part);
    if (name.empty()) return {{}, {kTargetUnusable, {{"folder", part}}}};
    if (name.starts_with('.')) return {{}, {kTargetHides, {{"folder", name}}}};
    way /= name;
  }
  if (way.empty()) return {{}, kTargetMissing};
  return {way, {}};
}

std::optional<Sentence> target_reason(const BaseFolder& base, const fs::path& target, const FoundItem& item) {
  const Sentence::Facts facts{{"folder", target.native()}};
  if (path_is_in_reserved_folder(("/" / target).native())) {
    return Sentence(kTargetSetAside, facts);
  }
  if (is_app_library_folder(base.path / target) || is_app_library_folder(base.real / target)) {
    return Sentence(kTargetInPackage, facts);
  }
  if (item.kind == FileKind::kFolder && is_within(target.native(), item.way.native())) {
    return Sentence(kTargetInItself, facts);
  }
  return std::nullopt;
}

// --- One request ---

CheckedItem validate_folder_move(const BaseFolder& base, const std::vector<Watcher>& watchers,
                                 const MoveRequest& request) {
  const auto looked_up = find_chosen_item(kWords, base, request.source_path,
                                          {kItemMoveFailed, {{"name", display_name(request.source_path)}}});
  if (const auto* outcome = std::get_if<ItemOutcome>(&looked_up)) return *outcome;
  const FoundItem& item = std::get<FoundItem>(looked_up);
  const auto stays = [&](const Sentence& reason) {
    return ItemOutcome{.text = not_done(kWords, item.way.filename().native(), reason)};
  };
  const std::string name = item.way.filename();
  if (path_is_in_reserved_folder(("/" / item.way).native())) {
    return stays(kItemSetAside);
  }
  if (const auto reason = watched_reason(watchers, base.real / item.way)) return stays(*reason);

  const auto [written, refusal] = normalize_target_folder(base.path, request.target_folder);
  if (!refusal.empty()) return stays(refusal);
  const fs::path target = way_as_spelled_there(base.path, written);
  if (const auto reason = target_reason(base, target, item)) return stays(*reason);
  return ChosenItem{
      .from = base.path / item.way,
      .to = base.path / target / name,
      .if_taken = not_done(kWords, name, {kTargetHasName, {{"folder", target.native()}, {"name", name}}}),
      .if_failed = {kItemMoveFailed, {{"name", name}}},
  };
}

// The way to the target folder leads over folders alone, so that nothing gets out of the base folder.
std::optional<ItemOutcome> find_obstacle(const fs::path& base, const ChosenItem& item) {
  const fs::path target = item.to.parent_path().lexically_relative(base);
  fs::path folder = base;
  for (const fs::path& part : target) {
    folder /= part;
    const auto facts = file_facts(folder);
    if (!facts) {
      const std::error_code error = last_error();
      if (error == std::errc::no_such_file_or_directory) return std::nullopt;
      return failed_item(item.if_failed, error, folder, "stat");
    }
    if (facts->kind == FileKind::kFolder) continue;
    const Sentence reason(facts->kind == FileKind::kLink ? kLinkOnTheWay : kFileOnTheWay,
                          {{"name", part.native()}, {"folder", target.native()}});
    return ItemOutcome{.text = not_done(kWords, item.from.filename().native(), reason), .taken_by = folder};
  }
  return std::nullopt;
}

}  // namespace

MoveResult run_apply_moves(Database& db, const WatchedFolders& spaces, const fs::path& folder,
                           const std::vector<MoveRequest>& moves, const std::optional<std::string>& prompt,
                           const Run& run) {
  const auto moving = begin_file_operation(db, FileOperationKind::kMove);
  const BaseFolder base{folder, check_base_folder(folder, kMovesRefused)};

  const std::vector<Watcher> watchers = watchers_of(db, spaces);
  std::vector<CheckedItem> items;
  for (const MoveRequest& request : moves) items.push_back(validate_folder_move(base, watchers, request));
  // Several of one name may go into one folder: the first keeps it, and the others get numbers. What lies
  // there already keeps them out, unless the request says otherwise.
  auto joint = with_companions(kWords, without_repeated(kWords, std::move(items)), [&](size_t i) {
    const bool is_file = moves[i].number_if_taken && !fs::is_directory(moves[i].source_path);
    return is_file ? WantedMove::Number::kIfTaken : WantedMove::Number::kBesideEqualNames;
  });

  std::vector<CheckedItem> ordered;
  for (size_t i : deepest_first(moves)) std::ranges::move(joint[i], std::back_inserter(ordered));
  ChosenItemsResult result = carry_out_items(
      db, kWords, folder, prompt, ordered,
      [&](const ChosenItem& item, LedgerRun&) { return find_obstacle(folder, item); }, run);
  return {
      .session_id = std::move(result.session_id),
      .moved_items = result.done,
      .skipped_items = result.skipped,
      .failed_items = result.failed,
      .errors = std::move(result.errors),
      .cancelled = result.cancelled,
  };
}

std::optional<Sentence> why_not_moved(const fs::path& folder, const MoveRequest& request) {
  const BaseFolder base{folder, check_base_folder(folder, kMovesRefused)};
  const CheckedItem item = validate_folder_move(base, {}, request);  // Nothing watches a single file.
  const auto* refused = std::get_if<ItemOutcome>(&item);
  return refused ? std::optional(refused->text) : std::nullopt;
}

}  // namespace quorva
