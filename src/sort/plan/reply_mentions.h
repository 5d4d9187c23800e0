// Where a model's reply names files, whatever its form: a row with a text that means one of them, a list of
// files under a title, a folder under the name of a file. Beside each stands what may say its folder.
#pragma once

#include <deque>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "llm/protocol/loose_json.h"
#include "sort/plan/file_refs.h"

namespace quorva {

inline constexpr std::string_view kArrows[] = {"->", "=>", "→", "⇒"};

struct Clue {
  std::string key;        // By reply_key(). kBesideFile where it has none.
  std::string text;       // Names on the way down are joined: "Finance/Bills".
  bool is_lower = false;  // The upper ones may follow.
};
inline constexpr std::string_view kBesideFile = "→";    // {"a.txt": "Letters"}, "a.txt → Letters"
inline constexpr std::string_view kOwnTitle = "↓";      // Of a row, and not of the list over it.
inline constexpr std::string_view kLowerLevel = "sub";  // {"folder": "Home", "sub": "Bills"}

// "Home" and "Bills", or "Home/Bills", are Home/Bills.
std::string with_lower_level(std::string folder, std::string_view lower);

struct FileMention {
  std::string written;
  size_t file;                            // See FileRefIndex::named.
  size_t number;                          // In the order of the reply.
  const std::vector<std::string>& above;  // The keys on the way down to it, as they are written.
  std::vector<Clue> clues = {};           // The titles over its list, and the other texts of its row.
  std::optional<std::string> new_name = {}, reason = {}, source_path = {};
  size_t titles = 0;                          // So many of the first clues are of its list.
  std::optional<std::string> says_stay = {};  // {"move": false}, {"action": "keep"}
};

// Lists that share the files out belong together. Lists that name the same files again say different things
// of them, and only one of these places files.
using Listing = std::vector<const FileMention*>;

class ReplyMentions {
 public:
  ReplyMentions(const std::vector<LooseJson>& values, const FileRefIndex& files);

  size_t unknown_files() const { return unknown_files_; }  // Rows for files that nobody asked about.
  const std::deque<FileMention>& all() const { return all_; }
  std::vector<Listing> listings() const { return listings_in(whole_); }

 private:
  // What lies below one place of the reply.
  struct Part {
    std::vector<size_t> own;  // Of `all_`.
    std::vector<Part> parts;
  };

  std::optional<std::string> plain_text(const LooseJson& value, bool is_beside_file = false) const;
  std::vector<std::string> files_in_text(std::string_view text) const;
  bool names_files(const LooseJson& value) const;
  Part read(const LooseJson& value);
  Part read_text(const std::string& text);
  bool read_pair(const LooseJson& pair, Part& part);
  Part read_list(const LooseJson& list);
  Part read_object(const LooseJson& object);
  bool read_row(const LooseJson& object, Part& part);
  void read_below_file(const LooseJson::Member& member, Part& part);
  FileMention& add(Part& part, const std::string& written, size_t file);
  void add_row(FileMention& mention, const LooseJson& row, const LooseJson::Member* named = nullptr) const;

  Listing mentions_in(const Part& part) const;
  std::vector<Listing> listings_in(const Part& part) const;

  const FileRefIndex& files_;
  std::deque<FileMention> all_;
  std::set<std::vector<std::string>> ways_;  // What lies above them: many have the same.
  size_t unknown_files_ = 0;
  std::vector<Clue> titles_;  // Over what is read just now,
  size_t titles_above_ = 0;   // and how many keys stood above the last of them.
  std::vector<std::string> above_;
  bool is_in_list_ = false;
  Part whole_;
};

// Of all values of a reply. Where no file is named, numbers may stand for them, as the question had them.
ReplyMentions mentions_in(const std::vector<LooseJson>& values, const FileRefIndex& files);

}  // namespace quorva
