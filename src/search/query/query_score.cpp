/*
 * Judges a found file by a structured query: meets_hard_constraints() says whether it may stay,
 * and weigh_preferences() multiplies its score for each wish met or missed and notes the reasons.
 * Both read the facts that the index keeps of the file. A fact that is not known mostly changes
 * nothing, so a file is seldom punished for what nobody has read from it. Date wishes pass through
 * date_bounds(), which makes one range of two texts.
 */
#include "search/query/query_score.h"

#include <fmt/format.h>

#include <algorithm>
#include <limits>
#include <string>
#include <utility>

#include "base/meaning.h"
#include "base/paths.h"
#include "base/text.h"
#include "db/index/file_index.h"
#include "db/index/file_mentions.h"
#include "documents/facts/mime_types.h"
#include "search/index/extensions.h"
#include "search/index/query_words.h"
#include "search/query/reasons.h"

namespace quorva::search {
namespace {

// Less than 365 days, because a range ends a second before the next day: the year 2025 spans
// 31,535,999 seconds, and this is 31,104,000.
constexpr int64_t kNearlyYear = 360 * 24 * 60 * 60;  // Seconds.
// Factors of the score. One wish met and one missed give 1.8 * 0.45 = 0.81, a little less than no
// wish at all.
constexpr double kMet = 1.8;
constexpr double kMissed = 0.45;

using Text = std::optional<std::string>;

// "Léo" for "leo".
bool names(std::string_view text, std::string_view part) {
  // The part may stand anywhere, even within a word. That does for cameras, authors and hosts, but
  // not for names of people; see entities().
  return without_accents(to_lower(text)).find(without_accents(to_lower(part))) != std::string::npos;
}

bool has_listed_extension(const FileQuery& query, const std::string& path) {
  return std::ranges::count(query.ext, extension_of(path), plain_extension) > 0;
}

IndexedFileFacts facts_of(Database& database, const std::string& path) {
  // For a path without a row the optional facts are all absent, and the steps that need them are
  // skipped.
  return file_metadata_row(database, path).value_or(IndexedFileFacts{});
}

// The order of the steps is the order of the reasons.
class Weighing {
 public:
  Weighing(Database& database, const FileQuery& query, FileQueryHit& hit, bool has_typed_year)
      : database_(database),
        query_(query),
        hit_(hit),
        file_(facts_of(database, hit.path)),
        has_typed_year_(has_typed_year) {}

  // The score is only multiplied, so the order of the steps matters to the reasons alone.
  void run() {
    time(date_bounds(query_.modified_after, query_.modified_before), file_.mtime_epoch, kModifiedThen);
    time(date_bounds(query_.created_after, query_.created_before), file_.btime_epoch, kCreatedThen);
    document_dates();
    size_and_format();
    authored();
    text(query_.camera, file_.camera, kTakenWith);
    // Only true is a wish; false asks for nothing. Here a missing place counts as missed, not as
    // unknown.
    if (query_.has_location == true) weigh(file_.gps_lat && file_.gps_lon, kHasPlace);
    text(query_.author, file_.doc_author, kIsBy);
    count(query_.min_pages, query_.max_pages, file_.page_count, kHasPages, "pages");
    count(query_.min_words, query_.max_words, file_.word_count, kHasWords, "words");
    entities();
    // Absent flags mean that it is not known, 0 that nothing was found, and only the latter lowers
    // the score.
    if (query_.has_sensitive == true && file_.sensitive_flags)
      weigh(*file_.sensitive_flags != 0, kIsSensitive);
    if (query_.is_scanned == true && file_.has_text_layer) weigh(!*file_.has_text_layer, kIsScanned);
    text(query_.download_host, file_.download_host, kIsFrom);
    dimensions();
    if (names_wrong_version(search_name(hit_.path), query_.exclude_terms)) hit_.score *= kWrongVersion;
  }

 private:
  void weigh(bool is_met, Sentence reason = {}, double factor = kMet) {
    // The factor is for a wish that is met. A missed one costs the same whatever the factor, and
    // leaves no reason.
    hit_.score *= is_met ? factor : kMissed;
    if (is_met && !reason.empty()) hit_.reasons.push_back(std::move(reason));
  }

  void time(std::optional<DateRange> wanted, std::optional<int64_t> known, const Phrase& reason,
            double factor = kMet) {
    if (wanted && known) weigh(wanted->contains(*known), reason, factor);
  }

  void text(const Text& wanted, const Text& known, const Phrase& reason) {
    // The reason shows the name as the file has it, not as it was asked for.
    if (wanted && known) weigh(names(*known, *wanted), {reason, {{"name", *known}}});
  }

  void count(std::optional<int64_t> least, std::optional<int64_t> most, std::optional<int64_t> known,
             const Phrase& reason, std::string_view unit) {
    // Each bound weighs by itself. For 5 to 20 pages, a file of 10 gets 1.8 * 1.8 = 3.24 and one
    // of 3 gets 0.45 * 1.8 = 0.81. Only the lower bound gives a reason, so the count is not told
    // twice.
    if (least && known)
      weigh(*known >= *least, meaning({reason, {{"count", *known}}}, fmt::format("{} {}", *known, unit)));
    if (most && known) weigh(*known <= *most);
  }

  void document_dates() {
    const auto wanted = date_bounds(query_.content_date_after, query_.content_date_before);
    if (!wanted) return;
    // Of "summer 2025" a typed year says too little.
    if (has_typed_year_ && wanted->end - wanted->start >= kNearlyYear) return weigh(true, kBearsDate);
    const std::vector<std::string> dates = date_values_of_file(database_, hit_.path);
    if (dates.empty()) return;
    const auto is_wanted = [&](const std::string& date) {
      const auto range = parse_date_words(date);
      // Touching the wanted time is enough: a document of "July 2025" meets a wish for 10 to 20
      // July. A date that cannot be read meets none.
      return range && range->overlaps(*wanted);
    };
    weigh(std::ranges::any_of(dates, is_wanted), kBearsDate);
  }

  void size_and_format() {
    // The std::cmp functions compare by value even where one side is signed and the other is not.
    if (query_.min_size_bytes) weigh(std::cmp_greater_equal(file_.file_size, *query_.min_size_bytes));
    if (query_.max_size_bytes) weigh(std::cmp_less_equal(file_.file_size, *query_.max_size_bytes));
    // The type is a hard constraint, so here it adds a reason but no weight.
    if (has_listed_extension(query_, hit_.path))
      hit_.reasons.emplace_back(kHasType, Sentence::Facts{{"type", extension_of(hit_.path)}});
  }

  // A date from the file's name or from the disk is weaker evidence than one from inside it.
  void authored() {
    const auto wanted = date_bounds(query_.authored_after, query_.authored_before);
    const auto made = file_.content_created_epoch;
    const Text& source = file_.content_created_source;
    if (source == "pdf_info") return time(wanted, made, kCreatedThen);
    if (source == "ooxml") return time(wanted, made, kAuthoredThen);
    if (source == "exif") return time(wanted, made, kTakenThen);
    if (source == "filename") return time(wanted, made, kDatedByName, 1.35);
    // Also for files whose source is not known. A match counts for little here, but a miss still
    // costs the full 0.45.
    time(wanted, made, kDatedThen, 1.1);
  }

  void entities() {
    if (query_.entities.empty()) return;
    std::vector<std::string> texts = texts_of_mentions(database_, hit_.path);
    texts.emplace_back(search_name(hit_.path));
    const auto is_mentioned = [&](const std::string& name) {  // "Clínico" has no Nico in it.
      const std::vector<SearchWord> words = typed_words(name);
      // All words of a name must be in the same text, though each may be only the beginning of a
      // word there. A name without any words is never mentioned.
      return !words.empty() && std::ranges::any_of(texts, [&](const std::string& text) {
        return has_words(text, words, true);
      });
    };
    // The first name found decides, and the score rises once however many are found.
    const auto name = std::ranges::find_if(query_.entities, is_mentioned);
    if (name != query_.entities.end()) return weigh(true, {kMentions, {{"name", *name}}});
    if (file_has_live_mentions(database_, hit_.path)) weigh(false);  // No model has read the others.
  }

  void dimensions() {
    if (!file_.img_width || !file_.img_height) return;
    // Both must be the same for this reason. No weight is given, as width and height are hard
    // constraints.
    if (query_.width == file_.img_width && query_.height == file_.img_height) {
      hit_.reasons.emplace_back(kHasSize, Sentence::Facts{{"width", std::to_string(*file_.img_width)},
                                                          {"height", std::to_string(*file_.img_height)}});
    }
    if (query_.min_width) weigh(*file_.img_width >= *query_.min_width);
    if (query_.min_height) weigh(*file_.img_height >= *query_.min_height);
  }

  Database& database_;
  const FileQuery& query_;
  FileQueryHit& hit_;
  const IndexedFileFacts file_;
  const bool has_typed_year_;
};

}  // namespace

std::optional<DateRange> date_bounds(const Text& after, const Text& before) {
  const auto first = after ? parse_date_words(*after) : std::nullopt;
  const auto last = before ? parse_date_words(*before) : std::nullopt;
  if (!first && !last) return std::nullopt;
  using Seconds = std::numeric_limits<int64_t>;
  // Both named times belong to the range: after "2024" and before "March 2025" runs from 1 January
  // 2024 to the end of 31 March 2025. A text that is no date leaves its side open, as if it were
  // not given.
  return DateRange{first ? first->start : Seconds::min(), last ? last->end : Seconds::max()};
}

bool meets_hard_constraints(Database& database, const FileQuery& query, const std::string& path) {
  if (!query.ext.empty() && !has_listed_extension(query, path)) return false;
  if (query.space && !is_indexed_in_space(database, path, *query.space)) return false;
  const IndexedFileFacts file = facts_of(database, path);
  // The type from the index goes before the one guessed from the extension. When neither is known
  // it is empty, and a wish for "image" leaves the file out.
  const std::string mime = file.mime.value_or(std::string(mime_type_for_extension(path).value_or("")));
  if (query.media_type && !to_lower(mime).starts_with(to_lower(*query.media_type))) return false;
  // An unknown size lets the file pass; only a known and different one leaves it out.
  if (query.width && file.img_width && *query.width != *file.img_width) return false;
  return !(query.height && file.img_height && *query.height != *file.img_height);
}

bool names_wrong_version(std::string_view filename, const std::vector<std::string>& excluded_terms) {
  const std::string name = to_lower(filename);
  const std::vector<std::string> tokens = distinct_lowercase_words(name);
  return std::ranges::any_of(excluded_terms, [&](const std::string& written) {
    const std::string term = to_lower(trim(written));
    // A term of several words is looked for as it stands, but a single one must be a whole word of
    // the name: "old" does not hit "golden".
    if (term.find(' ') != term.npos) return name.find(term) != name.npos;
    return std::ranges::find(tokens, term) != tokens.end();
  });
}

// The hit must already have its score, because it is only multiplied here. Calling this twice
// would weigh everything twice and repeat the reasons.
void weigh_preferences(Database& database, const FileQuery& query, FileQueryHit& hit, bool has_typed_year) {
  Weighing(database, query, hit, has_typed_year).run();
}

}  // namespace quorva::search
