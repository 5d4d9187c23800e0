// Moves that a person chose one by one: files and folders into other folders, or files to new names. All are
// checked before the first one moves. Then they go in order; one whose place is taken by another of them
// waits for that one, and two can swap. What can't be done is told, and the rest goes on.
//
// apply_moves.h and apply_renames.h say what is allowed, and in which words it is told.
#pragma once

#include <algorithm>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <numeric>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_set>
#include <variant>
#include <vector>

#include "base/paths.h"
#include "base/task.h"
#include "db/engine/database.h"
#include "files/move/file_groups.h"
#include "history/ledger/ledger_run.h"
#include "os/file_facts.h"
#include "sort/apply/apply_error.h"

namespace quorva {

// A sentence that waits for its `cause`.
struct IfFailed {
  Phrase phrase;
  Sentence::Facts facts;
  Sentence because(const Sentence& cause) const;
};

struct ChosenItem {
  std::filesystem::path from;
  std::filesystem::path to;
  // What the person is told:
  Sentence if_taken;   // "\"a\" was not moved: \"Docs\" already has an item named \"a\"."
  IfFailed if_failed;  // "\"a\" could not be moved: {cause}"

  std::filesystem::path with = {};  // The file to which it belongs. It moves only behind that one.
  bool is_asked_for = true;         // Or it only goes along, and nobody misses it if it stays.
};

// What became of an item.
struct ItemOutcome {
  enum class Kind { kDone, kSkipped, kFailed };
  Kind kind = Kind::kSkipped;
  Sentence text = {};                     // Some need none.
  std::filesystem::path taken_by = {};    // Skipped only because of this, which may still move away.
  std::optional<ApplyError> denied = {};  // Failed because the system refuses such things.
};
ItemOutcome failed_item(const IfFailed& if_failed, std::error_code error, const std::filesystem::path& place,
                        std::string operation);
ItemOutcome outcome_of(const ChosenItem& item, const LedgerMove& move, const LedgerMoveResult& result);

using CheckedItem = std::variant<ChosenItem, ItemOutcome>;

// The words in which a command speaks.
struct ItemWords {
  std::string_view command;  // "apply_moves"
  std::string_view label;    // "Move"
  std::string_view items;    // "items"
  std::string_view done;     // "moved", for the log.
  Phrase not_done;           // Has the `name` and the `cause`.
  Phrase not_recorded;
  Phrase if_link;                    // Why a link stays.
  std::optional<Phrase> if_no_file;  // Why anything else but a file stays, if it must.
  Phrase if_repeated;
  Phrase if_kept;  // Of what a stop could not put back.
};
Sentence not_done(const ItemWords& words, const std::string& name, const Sentence& cause);

// --- Before anything moves ---

struct BaseFolder {
  std::filesystem::path path;  // As the page names it. History keeps it so.
  std::filesystem::path real;
};

struct FoundItem {
  std::filesystem::path way;  // From the base folder, without links.
  FileKind kind = FileKind::kFile;
};
// Or why the item may not move: it is gone or a link, lies elsewhere or belongs to an app.
std::variant<FoundItem, ItemOutcome> find_chosen_item(const ItemWords& words, const BaseFolder& base,
                                                      const std::string& path, const IfFailed& if_failed);
std::string display_name(const std::string& path);

// What lies in a folder goes before that folder. Answers the order of the requests.
template <class Request>
std::vector<size_t> deepest_first(const std::vector<Request>& requests) {
  std::vector<size_t> order(requests.size());
  std::iota(order.begin(), order.end(), 0);
  std::ranges::stable_sort(order, std::ranges::greater{},
                           [&](size_t i) { return path_parts(requests[i].source_path).size(); });
  return order;
}

// An item that two requests name goes by the first.
std::vector<CheckedItem> without_repeated(const ItemWords& words, std::vector<CheckedItem> items);

// What belongs to a file goes along, and gets its name. Answers what becomes of each item, with its
// companions behind it.
std::vector<std::vector<CheckedItem>> with_companions(
    const ItemWords& words, std::vector<CheckedItem> items,
    const std::function<WantedMove::Number(size_t item)>& may_get_number);

// --- The moves ---

struct ChosenItemsResult {
  std::optional<std::string> session_id;
  uint32_t done = 0;  // After a stop: what could not be put back.
  uint32_t skipped = 0;
  uint32_t failed = 0;
  std::vector<Sentence> errors;
  bool cancelled = false;
};

// Asked for each item when its turn comes. Answers why it can't move, or that it went in another way.
using TryFirst = std::function<std::optional<ItemOutcome>(const ChosenItem& item, LedgerRun& ledger)>;

// Throws an ApplyError when nothing was moved because the system or History refuses it.
ChosenItemsResult carry_out_items(Database& db, const ItemWords& words, const std::filesystem::path& folder,
                                  const std::optional<std::string>& prompt,
                                  const std::vector<CheckedItem>& items, const TryFirst& try_first,
                                  const Run& run);

}  // namespace quorva
