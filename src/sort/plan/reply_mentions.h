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
  std::string key = {};   // By reply_key(). kBesideFile where it has none.
  std::string text = {};  // Names on the way down are joined: "Finance/Bills".
  bool is_lower = false;  // The upper ones may follow.
  bool is_title = false;  // Of the list that the file stands in.
};
inline constexpr std::string_view kBesideFile = "→";  // {"a.txt": "Letters"}, "a.txt → Letters"
inline constexpr std::string_view kFurtherBeside = "⇥";
inline constexpr std::string_view kOwnTitle = "↓";    // Of a row, and not of the list over it.
inline constexpr std::string_view kKindOfList = "≡";  // {"type": "Invoices", "files": […]}

// "Home" and "Bills", or "Home/Bills", are Home/Bills.
std::string with_lower_level(std::string folder, std::string_view lower);

struct FileMention {
  std::string written;
  size_t file;                     // See FileRefIndex::named.
  size_t number;                   // In the order of the reply.
  std::vector<std::string> above;  // The keys on the way down to it, as they are written.
  std::vector<Clue> clues = {};
  std::optional<std::string> new_name = {}, reason = {}, source_path = {};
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
  const std::vector<Listing>& listings() const { return listings_; }

 private:
  // A text that stands beside lists of files.
  struct Title {
    const LooseJson::Member* said;
    size_t depth;     // So many keys stood above it.
    bool is_in_list;  // One of several alike.
    bool is_root;     // Others of its key stand below.
  };

  std::optional<std::string> plain_text(const LooseJson& value, bool is_beside_file = false) const;
  std::vector<std::string> files_in_text(std::string_view text) const;
  bool names_files(const LooseJson& value) const;
  const LooseJson::Member* file_of_row(const LooseJson& object);

  // These answer the listings below a value.
  std::vector<Listing> read(const LooseJson& value);
  bool read_pair(const LooseJson& list, Listing& own);
  std::vector<Listing> read_text(const std::string& text);
  std::vector<Listing> read_object(const LooseJson& object);
  FileMention& add(Listing& listing, const std::string& written);
  bool is_title_near() const;
  void say(FileMention& mention, const LooseJson::Member& said, const Title* title = nullptr) const;

  const FileRefIndex& files_;
  std::deque<FileMention> all_;
  size_t unknown_files_ = 0;
  std::set<std::string> file_keys_;  // Of the reply's own: {"αρχείο": "a.txt"} is a row like others.
  std::vector<std::string> above_;   // What is read just now.
  std::vector<Title> titles_;
  bool is_in_list_ = false;
  std::vector<Listing> listings_;
};

// Of all values of a reply. Where no file is named, numbers may stand for them, as the question had them.
ReplyMentions mentions_in(const std::vector<LooseJson>& values, const FileRefIndex& files);

}  // namespace quorva
