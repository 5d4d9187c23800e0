// A model's plan for one batch of files, read while it is written: pages see each row as soon as it is there,
// and a reply that is complete or runs away is read no further.
//
//   const Run call = run.child();
//   PlanStream stream(call, {.status = SortStatus::kBatched, ...}, feed, batch.size(), is_guarded);
//   try {
//     reply = model.stream(request, [&](std::string_view piece) { stream.take(piece); }, call);
//   } catch (const Stopped&) {
//     if (stream.end() == ReplyEnd::kOpen) throw;   // Somebody else stopped it.
//     reply = stream.salvage("ollama");
//   }
#pragma once

#include <cstddef>
#include <initializer_list>
#include <string>
#include <string_view>

#include "base/clock.h"
#include "base/task.h"
#include "sort/plan/progress.h"
#include "sort/planners/json_stream_scanner.h"

namespace quorva {

enum class ReplyEnd {
  kOpen,
  kComplete,  // Its object is closed, or was started over.
  kLooped,    // It has far more rows than the batch has files. Only its rows are worth reading.
};

class PlanStream {
 public:
  // `progress` tells about the batch; its rows go behind those that stand in the feed. Only a `guarded` reply
  // is stopped before its end, through the run of the call.
  PlanStream(Run call, SortProgress progress, PlanFeed& feed, size_t files, bool guarded);

  void take(std::string_view piece);

  ReplyEnd end() const { return end_; }
  const std::string& text() const { return text_; }
  const JsonStreamScanner& scanner() const { return scanner_; }

  // The reply that is left of one that was stopped. Tells usage events when it ran away.
  std::string salvage(std::string_view provider) const;

 private:
  void skip_thoughts(size_t new_text);
  void guard();
  bool may_be_draft() const;
  std::string_view answer() const { return std::string_view(text_).substr(answer_begin_); }
  void show_rows();
  bool show_row();
  size_t find(std::initializer_list<std::string_view> keys);

  const Run call_;
  SortProgress progress_;
  PlanFeed& feed_;
  const size_t files_;  // Of the batch.
  const bool guarded_;
  const SteadyTime begin_ = steady_now();

  std::string text_;
  size_t answer_begin_ = 0;  // Behind what the model has thought.
  const size_t rows_before_;
  JsonStreamScanner scanner_;
  ReplyEnd end_ = ReplyEnd::kOpen;
  bool in_rows_ = false;
  size_t seen_ = 0;  // So much of the text holds no new row.
};

}  // namespace quorva
