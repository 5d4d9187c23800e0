#include "db/engine/word_index.h"

#include <sqlite3.h>

#include <algorithm>
#include <exception>
#include <string_view>
#include <vector>

#include "db/engine/handle.h"
#include "db/engine/word_cut.h"

namespace quorva {
namespace {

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

// Read once for each question, as the engine would read both numbers from the disk's pages for each row.
double average_length(const Fts5ExtensionApi* api, Fts5Context* context, int& code) {
  if (const auto* known = static_cast<const double*>(api->xGetAuxdata(context, 0))) return *known;
  sqlite3_int64 rows = 0;
  sqlite3_int64 words = 0;
  code = api->xRowCount(context, &rows);
  if (code == SQLITE_OK) code = api->xColumnTotalSize(context, -1, &words);
  const double average =
      std::max(1.0, static_cast<double>(words) / static_cast<double>(std::max<int64_t>(rows, 1)));
  if (code == SQLITE_OK) {
    code = api->xSetAuxdata(context, new double(average),
                            [](void* known) { delete static_cast<double*>(known); });
  }
  return average;
}

constexpr int kHeading = 8;    // Words.
constexpr int kLongNote = 40;  // "Copy the lease, and call mum" has no heading.

// Okapi BM25 with the usual k1 = 1.2 and b = 0.75, but without the rarity of the words. What a text begins
// with is what it calls itself: "Lease" above ten pages tells more than a lease in passing.
void closeness(const Fts5ExtensionApi* api, Fts5Context* context, sqlite3_context* result, int count,
               sqlite3_value** weights) {
  int code = SQLITE_OK;
  const double average = average_length(api, context, code);
  int found = 0;
  int length = 0;
  if (code == SQLITE_OK) code = api->xInstCount(context, &found);
  if (code == SQLITE_OK) code = api->xColumnSize(context, -1, &length);
  std::vector<double> frequencies(api->xPhraseCount(context));
  std::vector<bool> in_heading(frequencies.size());
  for (int place = 0; place < found && code == SQLITE_OK; ++place) {
    int phrase = 0;
    int column = 0;
    int offset = 0;
    code = api->xInst(context, place, &phrase, &column, &offset);
    if (code != SQLITE_OK) break;
    frequencies[phrase] += column < count ? sqlite3_value_double(weights[column]) : 1;
    if (count == 0 && offset < kHeading && length > kLongNote) in_heading[phrase] = true;
  }
  if (code != SQLITE_OK) return sqlite3_result_error_code(result, code);
  double score = std::ranges::count(in_heading, true);
  for (const double frequency : frequencies)
    score += frequency / (frequency + 1.2 * (0.25 + 0.75 * length / average));
  sqlite3_result_double(result, score);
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
  if (code == SQLITE_OK) code = api->xCreateFunction(api, "stands_after", nullptr, stands_after, nullptr);
  if (code != SQLITE_OK) throw_engine_error(engine, code);
}

}  // namespace quorva
