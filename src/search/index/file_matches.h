// The search of files by the words of their names, folders and texts, in the order in which a person expects
// them:
//   1. the file whose name is what was typed, with or without its ending;
//   2. all words in the name: as typed; with the last one unfinished; in other forms or unfinished. Then the
//      same without words that many queries have, as in "where is my invoice";
//   3. the same in name, folder and text together;
//   4. words that are parts of those in a name: "vertrag" in "Mietvertrag.pdf";
//   5. only when no file has all words, the same without those that tell when it was, as in "from last year";
//      else all that any file has, also as other languages call it: "dentist bill" is a "fattura";
//   6. then those with some of the words: the rare ones tell most, and more in a name than in a long text. A
//      word that only begins another one tells less, and a date alone nearly nothing. Papers
//      with some follow also on others with all: a mail that names a paper may have more of them than that.
//      However many mails and notes there are, the best such paper comes third at the latest.
// Among equals the closest comes first (BM25), then the newest; with a month of any year the newest first.
// What has "1,412.60" comes behind all others for "412.60", since the index can't tell the two apart.
// A note or a list comes behind the paper that it names, unless somebody looks for a note.
//
// Where a model names words that the file may have, 6 follows at once on 2, with these words among the typed
// ones: a typed word may stand in another file by chance.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "knowledge/graph/records.h"
#include "search/index/query_words.h"

namespace quorva::search {

struct FileMatches {
  std::vector<GraphFileHit> hits;  // Only files that exist, each once; `score` tells no more than the order.
  struct Match {
    uint64_t words = 0;                    // Which it has, as bits. All are set where it has all.
    double strength = 0;                   // From 0 to 1, beside the best one.
    bool is_then = false;                  // It has the date that was typed, if there was one.
    bool has_only_greater_amount = false;  // See query_words.h.
  };
  std::vector<Match> matches;                   // For each hit.
  Match match_of(std::string_view path) const;  // An empty one for a file that wasn't found.
  size_t by_name = 0;                           // So many were found by 1 or 2. They come first.
  bool has_all_words = false;                   // Else no file has.
  std::vector<SearchWord> words;                // Of the query, those that tell something.
};

// Fast enough for every keystroke. Not to be called with the database's lock: a disk can be slow. Throws
// Error when the index cannot be asked.
FileMatches match_files(Database& database, std::string_view query, uint64_t limit,
                        const std::vector<std::string>& models_words = {});

inline std::vector<GraphFileHit> typeahead_files(Database& database, std::string_view query, uint64_t limit) {
  return match_files(database, query, limit).hits;
}

}  // namespace quorva::search
