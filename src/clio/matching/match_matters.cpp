/*
 * Takes the files in batches, gathers clues and matter hits for each file from the local index,
 * and puts at most one question per batch to the model. Matching carries the results, the
 * statistics and the first failure from batch to batch. Within a batch the order counts: the clues
 * feed the search, the hits of all its files make the candidates, and these decide which clients
 * are reported as unlisted. A failed index read costs a clue, and a failed question leaves its
 * files without a match.
 */
#include "clio/matching/match_matters.h"

#include <fmt/format.h>

#include <algorithm>
#include <functional>
#include <set>
#include <span>

#include "base/log.h"
#include "base/text.h"
#include "clio/api/failures.h"
#include "clio/matching/file_content.h"
#include "llm/protocol/as_asked.h"
#include "llm/protocol/errors.h"

namespace quorva::clio {

const json::Record ClioMatchStats::record{
    "ClioMatchStats",
    json::field("files_with_candidates", &ClioMatchStats::files_with_candidates),
    json::field("files_with_folder_context", &ClioMatchStats::files_with_folder_context),
    json::field("fallback_batches", &ClioMatchStats::fallback_batches),
    json::field("batches", &ClioMatchStats::batches),
    json::field("candidates_offered", &ClioMatchStats::candidates_offered),
};

const json::Record ClioMatchResults::record{
    "ClioMatchResults",
    json::field("results", &ClioMatchResults::results),
    json::field("stats", &ClioMatchResults::stats),
    json::field("failure", &ClioMatchResults::failure).omit_empty(),
    json::phrase_field("failurePhrase", &ClioMatchResults::failure),
};

namespace {

using Matters = std::vector<ClioMatterBrief>;

constexpr size_t kBatchSize = 10;
constexpr size_t kMostHits = 30;  // Of one file.
constexpr size_t kMostCandidates = 50;

// What can't be read is a clue less. The person sees every proposal before anything is uploaded.
template <class Read>
auto or_nothing(Read read) -> decltype(read()) {
  // The result type must allow empty braces, as they are the answer after an Error. Other
  // exceptions pass through.
  try {
    return read();
  } catch (const Error& error) {
    log_warn("[clio-match] goes on without a clue: {}", error.what());
    return {};
  }
}

// Each file's best hit comes before any file's second.
Matters interleave_matter_hits(const std::vector<Matters>& hits_of_files) {
  Matters taken;
  // With hits m1, m2 for one file and m1, m3 for the next, rank 0 takes m1 once and rank 1 adds m2
  // and m3. A duplicate gives its file no extra turn. Ten files with five or more hits each, all
  // distinct, get five places each before the limit of 50 ends the loop.
  for (size_t rank = 0; rank < kMostHits; ++rank) {
    for (const Matters& hits : hits_of_files) {
      if (rank >= hits.size() || std::ranges::count(taken, hits[rank].id, &ClioMatterBrief::id) > 0) continue;
      taken.push_back(hits[rank]);
      if (taken.size() == kMostCandidates) return taken;
    }
  }
  return taken;
}

// Of clients whom the files may mean and the candidates name, those of the same family name that are not
// among the candidates. Without a word about them, the one who happened to find a place would seem to be
// meant.
std::vector<UnlistedClients> unlisted_clients(const Connection& db, const Question& question) {
  std::set<std::string> said;
  for (const FileForMatching& file : question.files) {
    for (const std::string& word : distinct_lowercase_words(matter_search_text(file))) {
      said.insert(word);
      said.insert(word.substr(first_characters(word, 1).size()));  // "OBrien"
    }
  }
  std::set<std::string> listed;
  for (const ClioMatterBrief& matter : question.candidates) listed.insert(matter.client_name);
  std::vector<UnlistedClients> unlisted;
  for (const std::string& client : listed) {
    const std::string_view name = family_name(client);
    // Erasing both tests for the name and uses it up, so two listed clients of one family name
    // yield a single entry.
    if (!said.erase(to_lower(name))) continue;
    // The name is a view into client, so the pointer difference gives its place. For "Sean
    // O'Brien" end is 12, the search for a space goes back from 7 and finds 4, and begin is 5,
    // which yields "O'Brien". Without a space, npos + 1 wraps to 0.
    const size_t end = name.data() + name.size() - client.data();
    const size_t begin =
        client.rfind(' ', end - name.size()) + 1;  // Of "O'Brien", whose name is "Brien" here.
    const auto is_listed = [&](const std::string& other) { return listed.contains(other); };
    const auto others = std::ranges::count_if(clients_called(db, name), std::not_fn(is_listed));
    if (others > 0) unlisted.push_back({client.substr(begin, end - begin), static_cast<size_t>(others)});
  }
  return unlisted;
}

// In the place of "f0" and "f1": a model that counts from one would shift each file into the next one's
// matter.
std::string uncountable_id(const FileForMatching& file) {
  // The mask keeps 24 bits, which fit the six hex digits. The id serves the question only:
  // match_batch puts the real one back by position.
  return fmt::format("f{:06x}", std::hash<std::string>()(file.file_id + file.path) & 0xffffff);
}

// For a file that shares no word with any matter, a weak match is a guess.
void demote_weak_match(ClioFileMatch& result) {
  // An absent confidence compares as less than kProbable, so such a result is reset as well. All
  // but the id, the path and the suggested name falls back to its default.
  if (result.top_confidence >= kProbable) return;
  result = {
      .file_id = result.file_id, .file_path = result.file_path, .suggested_name = result.suggested_name};
}

void log_match(const ClioFileMatch& result, size_t hits) {
  const char* const kActions[] = {"Upload", "NeedsReview", "Skip"};
  log_info("[clio-match] candidates={} conf={} action={} no_match={}", hits,
           result.top_confidence ? fmt::format("{:.2f}", *result.top_confidence) : "-",
           kActions[static_cast<int>(result.default_action)], result.no_match);
}

class Matching {
 public:
  Matching(Database& db, const AskModel& ask) : db_(db), ask_(ask) {}

  void match_batch(std::span<const FileForMatching> files) {
    ++all_.stats.batches;
    // The files are copied, so the added clues and substitute ids don't touch the caller's files.
    Question question{.files = {files.begin(), files.end()},
                      .candidates = {},
                      .unlisted = {},
                      .categories = or_nothing([&] { return list_clio_document_categories(db_); })};
    std::vector<Matters> hits;
    for (FileForMatching& file : question.files) {
      hits.push_back(search_for(file));
      file.file_id = uncountable_id(file);
    }
    question.candidates = choose_candidates(hits);
    question.unlisted = or_nothing([&] { return unlisted_clients(db_, question); });

    std::vector<ClioFileMatch> results = answer(question);
    // Relies on one result per file in the order of the question, since ids and hits are lined up
    // by position.
    for (size_t i = 0; i < results.size(); ++i) {
      results[i].file_id = files[i].file_id;
      // A file without hits can still be given a matter that was found for another file of the
      // batch, or a recent one.
      if (hits[i].empty()) demote_weak_match(results[i]);
      log_match(results[i], hits[i].size());
      all_.results.push_back(std::move(results[i]));
    }
  }

  ClioMatchResults results() && {
    // A batch without candidates is not put to the model and counts neither as answered nor as
    // failed. With no files at all there is no failure, and the results are empty.
    if (failure_ && answered_ == 0) throw Error(*failure_);
    if (failure_) all_.failure = failure_->sentence();
    return std::move(all_);
  }

 private:
  Matters search_for(FileForMatching& file) {
    // The comma expression gives or_nothing a bool to return, since it can't make an empty void.
    or_nothing([&] { return add_content_clues(db_, file), true; });
    Matters hits = or_nothing(
        [&] { return clio_matters_fts_query(db_, matter_search_text(file), short_names(file), kMostHits); });
    if (!hits.empty()) ++all_.stats.files_with_candidates;
    if (!folder_context_names(file).empty()) ++all_.stats.files_with_folder_context;
    return hits;
  }

  Matters choose_candidates(const std::vector<Matters>& hits) {
    Matters candidates = interleave_matter_hits(hits);
    if (candidates.empty()) {
      ++all_.stats.fallback_batches;
      // If this read fails too, the list stays empty and answer skips the model.
      candidates = or_nothing([&] { return recent_clio_matters(db_, kMostCandidates); });
    }
    all_.stats.candidates_offered += candidates.size();
    return candidates;
  }

  // A question that fails proposes nothing, unless all do.
  std::vector<ClioFileMatch> answer(const Question& question) {
    if (!question.candidates.empty()) {
      try {
        auto matches = read_answer(question);
        ++answered_;
        return matches;
      } catch (const Error& error) {
        log_warn("[clio] a question about matters failed: {}", error.what());
        if (!failure_) failure_ = error;
      }
    }
    std::vector<ClioFileMatch> no_matches;
    for (const FileForMatching& file : question.files) no_matches.push_back({file.file_id, file.path});
    return no_matches;
  }

  std::vector<ClioFileMatch> read_answer(const Question& question) const {
    try {
      return read_as_asked(
          matter_matching_request(question), [&](const LLMRequest& request) { return ask_model(request); },
          [&](const std::string& reply) { return parse_matter_match_reply(question, reply); });
    } catch (const json::ReadError& error) {
      // As an Error it is caught in answer, so an unreadable reply costs one batch and not the
      // whole run.
      throw Error(meaning({kModelUnreadable, {{"words", error.what()}}},
                          fmt::format("matter_matching response not valid JSON: {}", error.what())));
    }
  }

  std::string ask_model(const LLMRequest& request) const {
    try {
      return ask_(request);
    } catch (const Error& error) {
      throw Error(caused_by(error.sentence(), kNotMatched, "LLM matter_matching call failed"));
    }
  }

  Database& db_;
  const AskModel& ask_;
  ClioMatchResults all_;
  size_t answered_ = 0;
  std::optional<Error> failure_;  // The first.
};

}  // namespace

ClioMatchResults clio_match_matters(Database& db, const std::vector<FileForMatching>& files,
                                    const AskModel& ask) {
  Matching matching(db, ask);
  for (size_t begin = 0; begin < files.size(); begin += kBatchSize) {
    // The last batch may be short: 25 files go as 10, 10 and 5.
    matching.match_batch(std::span(files).subspan(begin, std::min(kBatchSize, files.size() - begin)));
  }
  return std::move(matching).results();
}

}  // namespace quorva::clio
