#include "db/engine/word_index.h"

#include <sqlite3.h>

#include <cmath>
#include <exception>
#include <memory>
#include <numeric>
#include <string_view>
#include <vector>

#include "db/engine/handle.h"
#include "db/engine/word_cut.h"

namespace quorva {
namespace {

constexpr int64_t kMostCounted =
    5000;  // Files with a word. One that has more is frequent, and weighs little.

bool is_for_names[] = {false, true};  // Their addresses stand for the two kinds.

int create_tokenizer(void*, const char** arguments, int count, Fts5Tokenizer** made) {
  const bool names = count > 0 && std::string_view(arguments[0]) == "names";
  *made = reinterpret_cast<Fts5Tokenizer*>(&is_for_names[names]);
  return SQLITE_OK;
}

void delete_tokenizer(Fts5Tokenizer*) {}

int tokenize(Fts5Tokenizer* kind, void* context, int flags, const char* bytes, int size,
             int (*take)(void*, int, const char*, int, int, int)) {
  const std::string_view text(bytes ? bytes : "", bytes ? size : 0);
  int code = SQLITE_OK;
  // Nobody asks the index where in a text its words stand, so the places are left out.
  const auto give = [&](std::string_view word, bool beside) {
    if (code == SQLITE_OK)
      code =
          take(context, beside ? FTS5_TOKEN_COLOCATED : 0, word.data(), static_cast<int>(word.size()), 0, 0);
  };
  try {
    if (flags & FTS5_TOKENIZE_QUERY) {
      for (size_t begin = 0; begin < text.size();) {
        const size_t end = std::min(text.find(' ', begin), text.size());
        if (end > begin) give(text.substr(begin, end - begin), false);
        begin = end + 1;
      }
    } else if (*reinterpret_cast<bool*>(kind) && text.find('/') == text.npos) {
      cut_name(text, give);
    } else {
      cut_text(text, give);
    }
  } catch (const std::exception&) {
    return SQLITE_NOMEM;
  }
  return code;
}

// What is the same for all rows of one question.
struct Rarity {
  std::vector<double> phrases;
  double average_length = 1;
};

double average_length(const Fts5ExtensionApi* api, Fts5Context* context, int& code) {
  sqlite3_int64 rows = 0;
  sqlite3_int64 words = 0;
  code = api->xRowCount(context, &rows);
  if (code == SQLITE_OK) code = api->xColumnTotalSize(context, -1, &words);
  return std::max(1.0, static_cast<double>(words) / static_cast<double>(std::max<int64_t>(rows, 1)));
}

int count_row(const Fts5ExtensionApi*, Fts5Context*, void* count) {
  return ++*static_cast<int64_t*>(count) < kMostCounted ? SQLITE_OK : SQLITE_DONE;
}

Rarity* rarity_of(const Fts5ExtensionApi* api, Fts5Context* context, int& code) {
  if (void* known = api->xGetAuxdata(context, 0)) return static_cast<Rarity*>(known);
  auto rarity = std::make_unique<Rarity>();
  sqlite3_int64 rows = 0;
  rarity->average_length = average_length(api, context, code);
  if (code == SQLITE_OK) code = api->xRowCount(context, &rows);
  if (code != SQLITE_OK) return nullptr;
  for (int phrase = 0; phrase < api->xPhraseCount(context); ++phrase) {
    int64_t found = 0;
    code = api->xQueryPhrase(context, phrase, &found, count_row);
    if (code != SQLITE_OK) return nullptr;
    const double weight =
        std::log((static_cast<double>(rows - found) + 0.5) / (static_cast<double>(found) + 0.5));
    rarity->phrases.push_back(std::max(weight, 1e-6));  // So that no word counts against a file.
  }
  Rarity* kept = rarity.release();
  code = api->xSetAuxdata(context, kept, [](void* data) { delete static_cast<Rarity*>(data); });
  return code == SQLITE_OK ? kept : nullptr;
}

// How often each phrase stands in a row, and how many words that has.
struct Found {
  std::vector<double> frequencies;
  int length = 0;

  // Of Okapi BM25 with the usual k1 = 1.2 and b = 0.75; from 0 to 1.
  double share(double frequency, double average_length) const {
    return frequency / (frequency + 1.2 * (0.25 + 0.75 * length / average_length));
  }
};

Found found_in_row(const Fts5ExtensionApi* api, Fts5Context* context, int count, sqlite3_value** weights,
                   int& code) {
  Found row;
  int found = 0;
  row.frequencies.resize(api->xPhraseCount(context));
  code = api->xInstCount(context, &found);
  if (code == SQLITE_OK) code = api->xColumnSize(context, -1, &row.length);
  for (int place = 0; place < found && code == SQLITE_OK; ++place) {
    int phrase = 0;
    int column = 0;
    int offset = 0;
    code = api->xInst(context, place, &phrase, &column, &offset);
    if (code == SQLITE_OK)
      row.frequencies[phrase] += column < count ? sqlite3_value_double(weights[column]) : 1;
  }
  return row;
}

void closeness(const Fts5ExtensionApi* api, Fts5Context* context, sqlite3_context* result, int count,
               sqlite3_value** weights) {
  int code = SQLITE_OK;
  Found row;
  const Rarity* rarity = rarity_of(api, context, code);
  if (code == SQLITE_OK) row = found_in_row(api, context, count, weights, code);
  if (code != SQLITE_OK) return sqlite3_result_error_code(result, code);
  double score = 0;
  for (size_t phrase = 0; phrase < row.frequencies.size(); ++phrase)
    score += 2.2 * rarity->phrases[phrase] * row.share(row.frequencies[phrase], rarity->average_length);
  sqlite3_result_double(result, score);
}

void density(const Fts5ExtensionApi* api, Fts5Context* context, sqlite3_context* result, int count,
             sqlite3_value** weights) {
  int code = SQLITE_OK;
  Found row;
  const double average = average_length(api, context, code);
  if (code == SQLITE_OK) row = found_in_row(api, context, count, weights, code);
  if (code != SQLITE_OK) return sqlite3_result_error_code(result, code);
  sqlite3_result_double(
      result, row.share(std::accumulate(row.frequencies.begin(), row.frequencies.end(), 0.0), average));
}

void stands_after(const Fts5ExtensionApi* api, Fts5Context* context, sqlite3_context* result, int count,
                  sqlite3_value** arguments) {
  if (count != 2) return sqlite3_result_error_code(result, SQLITE_MISUSE);
  int found = 0;
  int code = api->xInstCount(context, &found);
  bool stands = false;
  for (int place = 0; place < found && code == SQLITE_OK && !stands; ++place) {
    int phrase = 0;
    int column = 0;
    int offset = 0;
    code = api->xInst(context, place, &phrase, &column, &offset);
    stands = column != sqlite3_value_int(arguments[0]) || offset >= sqlite3_value_int(arguments[1]);
  }
  if (code != SQLITE_OK) return sqlite3_result_error_code(result, code);
  sqlite3_result_int(result, stands);
}

fts5_api* full_text_search(sqlite3* engine) {
  fts5_api* api = nullptr;
  sqlite3_stmt* statement = nullptr;
  int code = sqlite3_prepare_v2(engine, "SELECT fts5(?1)", -1, &statement, nullptr);
  if (code == SQLITE_OK) {
    sqlite3_bind_pointer(statement, 1, &api, "fts5_api_ptr", nullptr);
    sqlite3_step(statement);
    code = sqlite3_finalize(statement);
  }
  if (code != SQLITE_OK || !api) throw_engine_error(engine, code);
  return api;
}

}  // namespace

void add_word_index(sqlite3* engine) {
  fts5_api* api = full_text_search(engine);
  fts5_tokenizer tokenizer{create_tokenizer, delete_tokenizer, tokenize};
  int code = api->xCreateTokenizer(api, "quorva", nullptr, &tokenizer, nullptr);
  if (code == SQLITE_OK) code = api->xCreateFunction(api, "closeness", nullptr, closeness, nullptr);
  if (code == SQLITE_OK) code = api->xCreateFunction(api, "density", nullptr, density, nullptr);
  if (code == SQLITE_OK) code = api->xCreateFunction(api, "stands_after", nullptr, stands_after, nullptr);
  if (code != SQLITE_OK) throw_engine_error(engine, code);
}

}  // namespace quorva
