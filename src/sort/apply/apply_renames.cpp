/*
 * Gives chosen files and folders new names in three stages. Each request is first checked by
 * itself and becomes either a finished outcome or a pair of paths. Then the whole list is searched
 * for repeated items and joined by companions, and at last it is carried out from the deepest item
 * up. Refusals stay in the list as outcomes, so they reach the result along with the rest.
 * change_letter_case is handed to the shared code for names that differ only in case.
 */
#include "sort/apply/apply_renames.h"

#include <algorithm>
#include <iterator>
#include <string_view>
#include <utility>

#include "base/log.h"
#include "base/paths.h"
#include "base/text.h"
#include "files/move/move.h"
#include "files/move/running_operations.h"
#include "files/paths/file_names.h"
#include "files/paths/file_paths.h"
#include "files/paths/skip_rules.h"
#include "sort/apply/base_folder.h"
#include "sort/apply/chosen_items.h"
#include "sort/apply/stay_reasons.h"
#include "sort/apply/watchers.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

constexpr ItemWords kWords{
    .command = "apply_renames",
    .label = "Rename",
    .items = "files",
    .done = "renamed",
    .not_done = kItemNotRenamed,
    .not_recorded = kRenamesNotRecorded,
    .if_link = kFileIsLink,
    .if_no_file = kItemIsNoFile,
    .if_repeated = kListedTwiceToRename,
    .if_kept = kStoppedRenamesKept,
};

// Copies kWords, so that the wording for folders differs in nothing but if_no_file, which would
// refuse an item for not being a file.
constexpr ItemWords words_for_folders() {
  ItemWords words = kWords;
  words.if_no_file = {};
  return words;
}
constexpr ItemWords kFolderWords = words_for_folders();

// Why a file can't be called that. `tidied` is what would become of the wish.
std::optional<Sentence> validate_new_name(std::string_view wish, const std::string& tidied,
                                          std::string_view current) {
  if (wish.empty()) return kNewNameEmpty;
  // A name must be the one part of the wish and equal to all of it: "a/b" has two parts, and the
  // comparison catches what splitting may drop. The backslash is looked for separately, as it is
  // no separator on every platform.
  const auto parts = path_parts(wish);
  const bool is_one_name = parts.size() == 1 && parts[0].kind == PathPart::Kind::kName &&
                           parts[0].text == wish && wish.find('\\') == std::string_view::npos;
  if (!is_one_name) return Sentence(kNewNameIsPath, {{"name", wish}});
  // "." and ".." mean the folder itself and the one above, so joined to the parent path they would
  // not name a new place in it.
  if (tidied.empty() || tidied == "." || tidied == "..") {
    return Sentence(kNewNameUnusable, {{"name", wish}});
  }
  // A leading dot hides a file on Unix. "env" can't become ".env", but ".env" may become ".env2",
  // since it is hidden already.
  if (tidied.starts_with('.') && !current.starts_with('.')) {
    return Sentence(kNewNameHides, {{"name", tidied}});
  }
  return std::nullopt;
}

// Answers an outcome when the item has to stay, else the move to try. Nothing is changed on disk
// yet.
CheckedItem rename_skip_check(const BaseFolder& base, const std::vector<Watcher>& watchers,
                              const RenameRequest& request) {
  const auto looked_up = find_chosen_item(
      request.is_folder ? kFolderWords : kWords, base, request.source_path,
      {kItemRenameFailed, {{"name", display_name(request.source_path)}, {"wish", request.new_name}}});
  if (const auto* outcome = std::get_if<ItemOutcome>(&looked_up)) return *outcome;
  // `way` is relative to the base folder. The checks below join it to base.real, and the move
  // itself to base.path. What was found decides whether this is a folder, not the flag in the
  // request.
  const auto& [way, kind] = std::get<FoundItem>(looked_up);
  const bool is_folder = kind == FileKind::kFolder;

  const std::string current = way.filename();
  const auto stays = [&](const Sentence& reason) {
    return ItemOutcome{.text = not_done(kWords, current, reason)};
  };
  if (lies_in_reserved_folder(base.real / way, base.real)) {
    return stays(kItemSetAside);
  }
  if (const auto reason = is_folder ? watched_reason(watchers, base.real / way) : std::nullopt)
    return stays(*reason);
  // The check gets the trimmed wish as well as the tidied name, because tidying could hide that
  // the wish was a path.
  const std::string_view wish = trim(request.new_name);
  const std::string name = is_folder ? tidy_file_stem(wish) : build_renamed_file_name(wish, current);
  if (const auto reason = validate_new_name(wish, name, current)) return stays(*reason);
  return ChosenItem{
      .from = base.path / way,
      .to = base.path / way.parent_path() / name,
      .if_taken = not_done(kWords, current, {kNewNameTaken, {{"name", name}}}),
      .if_failed = {kItemRenameFailed, {{"name", current}, {"wish", name}}},
  };
}

// The file has that name already, but in another letter case, on a volume that ignores it. There it takes two
// steps to change it.
std::optional<ItemOutcome> change_letter_case(const ChosenItem& item, LedgerRun& ledger) {
  if (item.from == item.to || !same_file_path(item.from, item.to)) return std::nullopt;
  const std::string current = item.from.filename();
  // Both paths mean the same file, yet the names differ by more than case, so no step is taken.
  if (to_lower(current) != to_lower(item.to.filename().native())) return ItemOutcome{};

  // No stop between the steps: the file would keep a name that nobody wants.
  const fs::path between = item.from.parent_path() / marked_name(current, "moving");
  const LedgerMove away{.from = item.from, .to = between};
  const LedgerMoveResult first = ledger.move(away);
  if (first.state != LedgerMoveResult::State::kMoved) return outcome_of(item, away, first);
  // Starts at first.place, where the file really landed, and serves the second step as well as the
  // way back. kFail keeps it from replacing what lies there.
  const auto move_on = [&](const fs::path& to) {
    return ledger.move(
        {.from = first.place, .to = to, .if_taken = LedgerMove::IfTaken::kFail, .name = current});
  };
  const LedgerMoveResult second = move_on(item.to);
  if (second.state == LedgerMoveResult::State::kMoved) return ItemOutcome{.kind = ItemOutcome::Kind::kDone};

  // The name can be taken by another program between the two steps, which gets a sentence of its
  // own.
  const Sentence reason =
      second.error == std::errc::file_exists ? Sentence(kNewNameJustTaken) : second.reason;
  if (move_on(item.from).state == LedgerMoveResult::State::kMoved) {
    return ItemOutcome{.kind = ItemOutcome::Kind::kFailed, .text = item.if_failed.because(reason)};
  }
  log_warn("apply_renames: a file keeps its name in between after a failed change of case");
  // Neither the new name nor the old one could be given, so the person is told the name under
  // which the file lies now.
  return ItemOutcome{.kind = ItemOutcome::Kind::kFailed,
                     .text = {kStuckBetweenNames,
                              {{"name", current},
                               {"wish", item.to.filename().native()},
                               {"cause", reason},
                               {"now", first.place.filename().native()}}}};
}

}  // namespace

RenameResult run_apply_renames(Database& db, const WatchedFolders& spaces, const fs::path& folder,
                               const std::vector<RenameRequest>& renames,
                               const std::optional<std::string>& prompt, const Run& run) {
  const auto renaming = begin_file_operation(db, FileOperationKind::kRename);
  const BaseFolder base{folder, check_base_folder(folder, kRenamesRefused)};
  const std::vector<Watcher> watchers = watchers_of(db, spaces);
  std::vector<CheckedItem> items;
  // Refused requests get an entry too, so that places in the list keep matching those in
  // `renames`, by which joint is read below.
  for (const RenameRequest& request : renames) items.push_back(rename_skip_check(base, watchers, request));
  auto joint = with_companions(kWords, without_repeated(kWords, std::move(items)),
                               [](size_t) { return WantedMove::Number::kNever; });
  std::vector<CheckedItem> ordered;
  // With "a" and "a/b.txt" both chosen, the file goes first. If the folder went first, the path of
  // the file would lead nowhere.
  for (size_t i : deepest_first(renames)) std::ranges::move(joint[i], std::back_inserter(ordered));
  ChosenItemsResult result = carry_out_items(db, kWords, folder, prompt, ordered, change_letter_case, run);
  return {
      .session_id = std::move(result.session_id),
      .renamed_files = result.done,
      .skipped_files = result.skipped,
      .failed_files = result.failed,
      .errors = std::move(result.errors),
      .cancelled = result.cancelled,
  };
}

}  // namespace quorva
