/*
 * Turns a model's reply into rows of the feed while it still arrives, and decides when enough of
 * it has been read. Each piece is added to one text, over which two readers go separately: the
 * scanner, from which guard() judges whether the reply has ended, and a plain search for keys,
 * which finds the rows to show. A closing thought mark resets both. Once guard() has stopped the
 * call, salvage() makes a reply of what has arrived.
 */
#include "sort/planners/plan_stream.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "analytics/track.h"
#include "base/log.h"
#include "base/text.h"
#include "json/value.h"
#include "llm/protocol/provider.h"
#include "llm/protocol/thoughts.h"

namespace quorva {
namespace {

constexpr size_t npos = std::string_view::npos;
constexpr std::string_view kFile = R"("file")";
constexpr size_t kLongestKey = std::string_view(R"("target_folder")").size();
// Characters behind a plan: for a model that may still be thinking, and for one that has a last word to say.
constexpr size_t kMostBehindDraft = 4000;
constexpr size_t kMostBehindPlan = 200;

size_t most_rows(size_t files) {
  // Some rows too many are no loop yet: 8 files may get 12 rows, and 40 files 50.
  return files + std::max<size_t>(4, files / 4);
}

struct Found {
  std::string value;
  size_t end;  // Behind it.
};

// The text that belongs to the key.
std::optional<Found> value_of(std::string_view row, std::string_view key) {
  const size_t place = row.find(key);
  const size_t colon = place == npos ? npos : row.find(':', place + key.size());
  const size_t begin = colon == npos ? npos : row.find('"', colon);
  if (begin == npos) return std::nullopt;
  // A backslash takes the next character with it, so an escaped quote does not end the value. This
  // may carry `end` past the row, which then counts as unfinished.
  size_t end = begin + 1;
  while (end < row.size() && row[end] != '"') end += row[end] == '\\' ? 2 : 1;
  if (end >= row.size()) return std::nullopt;
  const std::string_view quoted = row.substr(begin, end + 1 - begin);
  const auto value = json::parse_if_json(quoted);
  const auto* text = value ? value->get<std::string>() : nullptr;
  // What can't be parsed as JSON is kept as it was written, without its quotes.
  return Found{text ? *text : std::string(quoted.substr(1, quoted.size() - 2)), end + 1};
}

}  // namespace

PlanStream::PlanStream(Run call, SortProgress progress, PlanFeed& feed, size_t files, bool guarded)
    : call_(std::move(call)),
      progress_(std::move(progress)),
      feed_(feed),
      files_(files),
      guarded_(guarded),
      rows_before_(feed.size()) {
  progress_.current_file = progress_.current_target = "";
}

void PlanStream::take(std::string_view piece) {
  if (piece == kStreamEnd || end_ != ReplyEnd::kOpen) return;
  text_ += piece;
  // Thoughts go first, because a closing mark resets what guard() and show_rows() work from. The
  // piece that ends the reply still gets its rows shown.
  skip_thoughts(text_.size() - piece.size());
  if (guarded_) guard();
  show_rows();
  // The feed also holds rows from before this batch, and a model may write more rows than there
  // are files.
  progress_.files_processed = std::min<uint64_t>(feed_.size(), progress_.total_files);
  emit_sort_progress(call_, progress_, feed_);
}

// A draft in them is no answer. Some servers swallow where they begin.
void PlanStream::skip_thoughts(size_t new_text) {
  // Steps back by the length of a mark, since one may be split between two pieces.
  const size_t from = std::max(answer_begin_, new_text - std::min(new_text, kLongestThoughtMark));
  auto mark = next_thought_mark(text_, from);
  while (mark && !mark->closes) mark = next_thought_mark(text_, mark->end);
  if (!mark) return;
  answer_begin_ = seen_ = mark->end;
  scanner_ = {};
  in_rows_ = false;
  // Rows of a draft may have been shown already. Those from before this batch stay.
  feed_.cut(rows_before_);
}

void PlanStream::guard() {
  scanner_.feed(answer());
  // More than half: 6 rows are enough for 10 files, 5 are not.
  const bool has_most_rows = 2 * scanner_.rows_done() > files_;
  if (may_be_draft()) return;
  if ((scanner_.is_closed() && has_most_rows) || scanner_.is_started_over()) {
    end_ = ReplyEnd::kComplete;
  } else if (scanner_.rows_in_list() > most_rows(files_)) {
    end_ = ReplyEnd::kLooped;
  }
  if (end_ != ReplyEnd::kOpen) call_.stop("the reply has ended");
}

// A plan that stands behind words may stand amid thoughts, whose end tells.
bool PlanStream::may_be_draft() const {
  const std::string_view said = trim(answer());
  if (const auto mark = next_thought_mark(said.substr(0, kLongestThoughtMark)); mark && mark->begin == 0)
    return true;
  if (!scanner_.is_closed()) return false;
  const bool begins_with_words = std::string_view("{[`").find(said[0]) == npos;
  // A closed plan is believed once enough text has followed it: 200 characters when the answer
  // begins like JSON or a code block, 4000 when words come first.
  const size_t behind = answer().size() - scanner_.read_so_far();
  return behind < (begins_with_words ? kMostBehindDraft : kMostBehindPlan);
}

void PlanStream::show_rows() {
  if (!in_rows_) in_rows_ = find({R"("sortingPlan")", R"("sorting_plan")"}) != npos;
  while (in_rows_ && show_row()) {
  }
}

// Behind what was looked through before, because the reply arrives in thousands of pieces.
size_t PlanStream::find(std::initializer_list<std::string_view> keys) {
  size_t place = npos;
  for (const std::string_view key : keys) place = std::min(place, text_.find(key, seen_));
  // Stays 15 characters before the end, more than the longest key that is looked for here, so that
  // a key split between pieces is still found.
  seen_ = place != npos ? place : std::max(seen_, text_.size() - std::min(text_.size(), kLongestKey));
  return place;
}

bool PlanStream::show_row() {
  const size_t begin = find({kFile});
  if (begin == npos) return false;
  const size_t next = text_.find(kFile, begin + kFile.size());
  const std::string_view row = std::string_view(text_).substr(begin, next - begin);
  const auto file = value_of(row, kFile);
  auto target = value_of(row, R"("targetFolder")");
  if (!target) target = value_of(row, R"("target_folder")");
  if (!target && next == npos) return false;  // More of it will come.

  // Goes on behind the target, or at the next row when this one has none. An incomplete row is
  // passed over, and true keeps the loop going.
  seen_ = target ? begin + target->end : next;
  if (!file || !target || file->value.empty() || target->value.empty()) return true;
  progress_.current_file = file->value;
  progress_.current_target = target->value;
  feed_.add({file->value, target->value});
  return true;
}

// Call it only when end() is no longer kOpen: an open reply would be logged as complete.
std::string PlanStream::salvage(std::string_view provider) const {
  const uint64_t batch = progress_.current_batch.value_or(1);
  const auto elapsed = std::chrono::duration_cast<std::chrono::milliseconds>(steady_now() - begin_);
  if (end_ == ReplyEnd::kLooped) {
    log_warn("Batch {}: model looped ({} rows for {} files); keeping the rows it finished", batch,
             scanner_.rows_done(), files_);
  } else {
    log_info("Batch {}: reply complete after {} rows{}; stopped reading ({:.1f}s)", batch,
             scanner_.rows_done(), scanner_.is_started_over() ? " (model started the object over)" : "",
             elapsed.count() / 1000.0);
  }
  if (end_ == ReplyEnd::kLooped || scanner_.is_started_over()) {
    analytics_track(call_, "sort_reply_runaway",
                    json::Value::Object{{"engine", "serial"},
                                        {"kind", end_ == ReplyEnd::kLooped ? "rows" : "restarted"},
                                        {"provider", provider},
                                        {"rows", scanner_.rows_done()},
                                        {"batch_files", files_},
                                        {"salvaged", true},
                                        {"elapsed_ms", elapsed.count()}});
  }
  const auto kept = end_ == ReplyEnd::kLooped ? keep_finished_rows(scanner_, answer())
                                              : salvage_reply_object(scanner_, answer());
  // When nothing could be salvaged, the whole text is handed on, thoughts included.
  return kept.value_or(text_);
}

}  // namespace quorva
