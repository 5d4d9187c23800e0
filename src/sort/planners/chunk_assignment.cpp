/*
 * Works through a queue of questions to the model, at first one with all files of the chunk, and
 * gathers the rows and items of usable replies. Files missing from a reply go back into the queue
 * as a smaller question; when a reply is unusable, its files are split up, or counted as skipped
 * when they can't be split further. Since each new question has fewer files than the one it comes
 * from, the queue runs empty. The count of failures is shared with other chunks and can end the
 * work with an error.
 */
#include "sort/planners/chunk_assignment.h"

#include <algorithm>
#include <deque>
#include <string>
#include <unordered_set>
#include <utility>

#include "base/log.h"
#include "sort/plan/input_files.h"
#include "sort/planners/asked_form.h"
#include "sort/planners/meant_places.h"

namespace quorva {
namespace {

using Files = std::vector<InputFile>;

class ChunkRunner {
 public:
  ChunkRunner(const SortToPlan& sort, const PromptBatch& chunk, std::atomic<size_t>& in_vain,
              LLMService& models, const Run& run)
      : sort_(sort),
        chunk_(chunk),
        in_vain_(in_vain),
        models_(models),
        run_(run),
        places_(sort, chunk.files,
                chunk.folders ? std::span(chunk.folders->folders) : std::span<const std::string>()),
        asked_form_(sort,
                    [&](const LLMRequest& request) { return models.llm_generate(request, run).content; }) {
    waiting_.emplace_back(chunk.files.begin(), chunk.files.end());
  }

  PreviewRunState assign() {
    while (!waiting_.empty()) {
      const Files files = std::move(waiting_.front());
      waiting_.pop_front();
      // If ask() throws, no_plan_error must not get the reply to an earlier question.
      last_reply_.clear();
      try {
        last_reply_ = ask(files);
        take(last_reply_, files);
        // Reset also when the reply left out some of the files: a partly usable answer begins the
        // count anew.
        in_vain_ = 0;
      } catch (const UnusableReply& error) {
        if (++in_vain_ >= kMostInVain) throw no_plan_error(last_reply_, error.what());
        ask_in_parts(files, error.what());
      }
    }
    return std::move(done_);
  }

 private:
  std::string ask(const Files& files);
  void take(const std::string& reply, const Files& files);
  void ask_in_parts(const Files& files, const char* reason);

  const SortToPlan& sort_;
  const PromptBatch& chunk_;
  std::atomic<size_t>& in_vain_;
  LLMService& models_;
  const Run& run_;
  MeantPlaces places_;

  std::deque<Files> waiting_;  // Each is one question.
  PreviewRunState done_;
  std::string last_reply_;
  AskedForm asked_form_;
};

std::string ChunkRunner::ask(const Files& files) {
  PromptBatch batch = chunk_;
  batch.files = files;
  try {
    return models_.llm_generate(sort_batch_request(sort_, batch, kLongestPlan), run_).content;
  } catch (const LLMError& error) {
    // Turned into an UnusableReply, such an error leads to smaller questions, as a bad reply does;
    // other errors end the chunk.
    if (is_too_much_at_once(error, files.size())) throw UnusableReply(error.detail);
    throw;
  }
}

void ChunkRunner::take(const std::string& reply, const Files& files) {
  PlanReply plan = asked_form_.read(reply, files);
  done_.unclear.merge(plan.unclear);
  places_.tidy(plan.rows, plan.left_in_place);
  std::unordered_set<std::string> settled;  // Paths.
  for (SortingPlan& row : plan.rows) {
    // The path is copied before the row is moved from; each row and item must have one here.
    settled.insert(*row.source_path);
    done_.rows.push_back(std::move(row));
  }
  for (LeftInPlaceItem& item : plan.left_in_place) {
    settled.insert(*item.source_path);
    done_.left_in_place.push_back(std::move(item));
  }

  Files forgotten;
  std::ranges::copy_if(files, std::back_inserter(forgotten), [&](const InputFile& file) {
    const std::string path(file.path());
    // A file without a path can't be matched with a row, so it would seem forgotten after each
    // reply.
    return !path.empty() && !settled.contains(path);
  });
  if (forgotten.empty()) return;
  // This has to count as a failure: put back whole, the same question could come round without
  // end, as assign() would set in_vain_ to 0 each time.
  if (forgotten.size() == files.size()) throw UnusableReply("none of them placed");
  log_warn("planned sort: batch {} response omitted {} of {} files; re-asking for the omitted set",
           chunk_.number, forgotten.size(), files.size());
  waiting_.push_back(std::move(forgotten));
}

void ChunkRunner::ask_in_parts(const Files& files, const char* reason) {
  const size_t size = smaller_batch(files.size());
  if (size >= files.size()) {
    log_warn("planned sort: batch {} chunk of {} failed at floor ({}); skipping", chunk_.number, files.size(),
             reason);
    done_.skipped += files.size();
    return;
  }
  log_warn("planned sort: batch {} chunk of {} failed ({}); splitting to {}", chunk_.number, files.size(),
           reason, size);
  // With 10 files and a size of 4 this gives questions of 4, 4 and 2. The size must be at least 1,
  // or begin would stand still.
  for (auto begin = files.begin(); begin != files.end();) {
    const auto end = begin + std::min<ptrdiff_t>(size, files.end() - begin);
    waiting_.emplace_back(begin, end);
    begin = end;
  }
}

}  // namespace

PreviewRunState assign_chunk(const SortToPlan& sort, const PromptBatch& chunk, std::atomic<size_t>& in_vain,
                             LLMService& models, const Run& run) {
  return ChunkRunner(sort, chunk, in_vain, models, run).assign();
}

}  // namespace quorva
