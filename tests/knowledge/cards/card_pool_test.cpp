/*
 * Checks how single requests for cards are gathered into shared model calls. Each request waits on
 * its own thread inside the pool, and the pool's callback plays the model, building its answer
 * from the prompt it is given. A clock that moves only when a test advances it decides when a
 * waiting window ends, so the number of calls shows how files were grouped.
 */
#include "knowledge/cards/card_pool.h"

#include <gmock/gmock.h>

#include <atomic>
#include <future>

#include "base/patterns.h"

namespace quorva {
namespace {

using namespace std::chrono_literals;

// Time stands still here, so no window ends by itself.
class Pool : public testing::Test {
 protected:
  // The name serves as the file's text too, so a summary shows whether a card reached the right
  // request. The crew is captured as a pointer and must outlive the future.
  std::future<CardOutcome> join(std::string name, const CardPool::Crew* crew, quorva::Run run = {}) {
    return std::async(std::launch::async, [=, this] {
      return pool_.await_card({{name, "txt", name, 1}, {}, crew, {}}, run);
    });
  }

  // Each card's summary is the text of its file.
  std::string answer(const LLMRequest& request, const quorva::Run& run) {
    // The first silent calls hand their run to the test, wait, and end as stopped. The promise
    // takes only one value, so a test can have one silent call at most.
    if (++calls_ <= silent_calls_) {
      leader_.set_value(run);
      run.wait_for(24h);
      throw Stopped();
    }
    json::Value::Array cards;
    // The two lines skipped between name and content are the type and the size. The pattern
    // depends on the prompt's layout and finds no files if that changes.
    for (const auto& file : Pattern("\nFile: (.*)\n.*\n.*\nContent:\n(.*)").find_all(request.user_prompt)) {
      cards.emplace_back(json::Value::Object{{"file", file.groups[1]}, {"summary", file.groups[2]}});
    }
    return json::to_json_string(json::Value(json::Value::Object{{"files", cards}}));
  }

  // Lets windows end until the card is there.
  std::string summary_of(std::future<CardOutcome>& waiting) {
    while (waiting.wait_for(1ms) != std::future_status::ready) clock_.advance(300ms);
    return std::get<ExtractionCard>(waiting.get()).summary;
  }

  FixedClock clock_{wall_now()};
  std::atomic<int> calls_ = 0;
  int silent_calls_ = 0;
  std::promise<quorva::Run> leader_;
  // It stands last because its callback uses the members above, which are thus built before the
  // pool and destroyed after it.
  CardPool pool_{[this](const LLMRequest& request, const quorva::Run& run) { return answer(request, run); }};
};

TEST_F(Pool, FiveFilesOrAWholeCrewShareOneCallWithoutWaiting) {
  const CardPool::Crew crew(pool_, 3);
  // Five files without a crew fill a call, and so do three when the crew has three.
  for (const auto& [files, of] : {std::pair<int, const CardPool::Crew*>(5, nullptr), {3, &crew}}) {
    calls_ = 0;
    std::vector<std::future<CardOutcome>> waiting;
    for (int i = 0; i < files; ++i) waiting.push_back(join(std::to_string(i), of));
    // The clock is not advanced here, so a pool that waited for its window would hang in get.
    for (int i = 0; i < files; ++i)
      EXPECT_EQ(std::get<ExtractionCard>(waiting[i].get()).summary, std::to_string(i));
    EXPECT_EQ(calls_, 1);
  }
}

TEST_F(Pool, FilesOfOneNameNeverShareACallAndNoneIsLeftWaiting) {
  // The names differ only in case and outer white space. Cards are matched to files by name, so
  // two of these in one call could not be told apart, and seven names need seven calls.
  const std::vector<std::string> names = {"a.txt", "A.TXT", " a.txt", "a.txt\t", "A.txt", "a.TXT", "a.Txt"};
  std::vector<std::future<CardOutcome>> waiting;
  for (const std::string& name : names) waiting.push_back(join(name, nullptr));
  for (size_t i = 0; i < names.size(); ++i) EXPECT_EQ(summary_of(waiting[i]), names[i]);
  EXPECT_EQ(calls_, 7);
}

TEST_F(Pool, ACardFindsItsFileByLettersAndDigits) {
  CardPool pool([](const LLMRequest&, const quorva::Run&) {
    return R"({"files": [{"file": "保险单(汽车).DOCX", "summary": "The car's"}]})";
  });
  // A crew of one is complete at once, so the clock need not move. The answer has other
  // parentheses and a capital extension, yet must match.
  const CardPool::Crew alone(pool, 1);
  const CardOutcome card = pool.await_card({{"保险单（汽车）.docx", "docx", "", 1}, {}, &alone, {}}, {});
  EXPECT_EQ(std::get<ExtractionCard>(card).summary, "The car's");
}

TEST(FileOfCard, IsFoundByWhatModelsMakeOfItsName) {
  const std::string names[] = {"jan.pdf", "Lease (2).docx", "scan.txt", "scan.pdf"};
  // The number is the index in names. Case, punctuation, a missing extension, a path and a copied
  // heading are forgiven, but a name with extra words in front is not, and neither is one that
  // fits two files.
  const std::pair<const char*, std::optional<size_t>> cases[] = {
      {"JAN.pdf", 0},
      {"acme-invoice-jan.pdf", std::nullopt},
      {"Lease 2", 1},
      {"FILE 2 OF 4: Lease (2).docx", 1},
      {"/home/ann/scan.pdf", 3},
      {"scan", std::nullopt},  // Which one?
  };
  for (const auto& [written, place] : cases) EXPECT_EQ(file_meant(written, names), place) << written;
}

TEST_F(Pool, WhenALeaderRunsOutOfTimeTheOthersAskAgain) {
  silent_calls_ = 1;
  const CardPool::Crew crew(pool_, 2);
  const quorva::Run runs[2];
  std::future<CardOutcome> waiting[] = {join("0", &crew, runs[0]), join("1", &crew, runs[1])};
  // Either thread may lead, so the test takes the run from the silent call instead of assuming
  // which one it is.
  const quorva::Run leader = leader_.get_future().get();
  clock_.advance(70s);
  leader.stop("time limit");

  // Copies of a run share their stop, so stopping the one from the callback shows on the original
  // in runs.
  const int led = runs[0].stopped() ? 0 : 1;
  EXPECT_EQ(std::get<CardStopped>(waiting[led].get()).stalled_batch, 0u);
  // The other request is not failed along with its leader. It asks anew, and that second call is
  // answered because only the first was silent.
  EXPECT_EQ(summary_of(waiting[1 - led]), std::to_string(1 - led));
}

}  // namespace
}  // namespace quorva
