/*
 * Finds the files that a reply of any form speaks of, and what it says about each. ReplyMentions
 * walks through the values by their kind: lists and objects call read again for what lies in them,
 * and texts are searched for names, arrows and JSON. On the way down above_ holds the keys passed
 * and titles_ the texts beside them, so that add can give each new mention what stands over it.
 * add_clue gathers hints at the folder, and joined merges the listings that complete each other.
 * If no name is found, mentions_in tries again with numbers as files.
 */
#include "sort/plan/reply_mentions.h"

#include <algorithm>
#include <iterator>
#include <span>
#include <unordered_set>
#include <utility>

#include "base/characters.h"
#include "base/number_text.h"
#include "base/patterns.h"
#include "base/text.h"
#include "files/paths/file_names.h"
#include "llm/protocol/reply.h"
#include "sort/plan/reply_words.h"

namespace quorva {
namespace {

// Perhaps behind "```json" or a sentence. "{draft}.txt" and "[old] Letters" hold none.
constinit const FixedPattern kJson(R"([{\[]\s*["{\[][^{}\[\]]*["}\]])");

// Words with a space behind them stand apart from what follows, as in "main folder". The others
// may grow together with it, as "haupt" and "unter" do in German.
constexpr std::string_view kUpperLevels[] = {"main ", "top ", "haupt", "ober",
                                             "一级",  "一級", "上级",  "상위"};
constexpr std::string_view kLowerLevels[] = {"sub",  "unter", "sous ", "sotto", "子",
                                             "二级", "二級",  "下级",  "하위"};

bool is_more_than_name(std::string_view text) {
  return kJson->matches(text) || std::ranges::any_of(kArrows, [&](std::string_view arrow) {
           return text.find(arrow) != std::string_view::npos;
         });
}

// {"newFolders": [{"name": "Letters", "files": […]}]}, {"newFolders": {"Letters": […]}}
bool holds_lists(const LooseJson& value) {
  return std::ranges::any_of(value.members, [](const LooseJson::Member& member) {
    return member.value.kind == LooseJson::kList || holds_lists(member.value);
  });
}

// {"name": "Sorted", "children": [{"name": "Letters", …}, …]}: the first name is that of no folder.
bool has_key_below(const LooseJson& value, const std::string& key) {
  // Searches below the members and not among them, since the key itself stands in `value`.
  return std::ranges::any_of(value.members, [&](const LooseJson::Member& member) {
    return std::ranges::find(member.value.members, key, &LooseJson::Member::key) !=
               member.value.members.end() ||
           has_key_below(member.value, key);
  });
}

// {"file": "a.jpg", "folder": 2020}, {"a.jpg": 2020}
bool is_year(const LooseJson& value) {
  // Bare numbers are counts or ids as a rule, and just those from 1900 to 2099 can pass for a
  // folder.
  return value.kind == LooseJson::kWord && value.text.size() == 4 &&
         (value.text.starts_with("19") || value.text.starts_with("20")) &&
         std::ranges::all_of(value.text, is_ascii_digit);
}

// "category" and "subcategory", "main folder" and "sub folder", "level1" and "level2" are one clue.
void add_clue(FileMention& mention, std::string_view key, Clue clue) {
  const auto take_level = [&](const auto& levels) {
    const auto level = std::ranges::find_if(levels, [&](auto begin) { return key.starts_with(begin); });
    if (level != std::end(levels)) key = trim(key.substr(level->size()));
    return level != std::end(levels);
  };
  // "level2" is split into "level" and "2" and is lower, "level1" is not. A key of digits alone
  // gives npos + 1, which is 0, so nothing is left of it and it becomes "folder" below.
  const size_t word = key.find_last_not_of("0123456789") + 1;
  clue.is_lower = word < key.size() && !key.ends_with('1');
  key = key.substr(0, word);
  // take_level also cuts the word off the key: "subcategory" becomes "category" and so meets the
  // clue of its upper level.
  clue.is_lower |= take_level(kLowerLevels);
  take_level(kUpperLevels);
  clue.key = key.empty() ? "folder" : key;
  // An empty text adds nothing in with_lower_level, so the upper folder stays as it is.
  if (clue.is_lower && says_it_stays(clue.text)) clue.text.clear();  // {"subfolder": "none"}
  const auto known = std::ranges::find_if(mention.clues, [&](const Clue& other) {
    return other.key == clue.key ||
           (other.is_lower != clue.is_lower && says(clue.key, ReplyWord::kFolder) &&
            says(other.key, ReplyWord::kFolder) && !says(other.key, ReplyWord::kBeside));
  });
  if (known == mention.clues.end()) {
    // No clue to the same thing yet, so this one stands for itself.
    mention.clues.push_back(std::move(clue));
  } else if (known->is_lower && !clue.is_lower) {
    *known = {clue.key, with_lower_level(clue.text, known->text), false, known->is_title};
  } else {
    // Two clues with the same key are joined, too: "Home" from a title and "Rent" from the row
    // give "Home/Rent". In the branch above the lower level came first, so the texts change
    // places.
    known->text = with_lower_level(known->text, clue.text);
  }
}

// {"file": 1, "folder": "Letters"}, {"Letters": [1, 2]}, {"1": "Letters"}; but {"count": 3}.
void name_numbers(LooseJson& value, const FileRefIndex& files, size_t first) {
  const auto name_for = [&](std::string& text) {
    // With `first` 1 and three files, "1" to "3" mean the files 0 to 2, while "0" and "4" stay
    // numbers. Asking for `first` before subtracting keeps the unsigned number from wrapping
    // around.
    const auto number = parse_number<size_t>(text);
    const bool is_file = number && *number >= first && *number - first < files.size();
    if (is_file) text = files.name_at(*number - first);
    return is_file;
  };
  for (auto& [key, member] : value.members) {
    // Asked before the key itself is replaced by a name. List elements have an empty key and may
    // be files, but the 3 in {"count": 3} may not.
    const bool may_be_file = key.empty() || says(reply_key(key), ReplyWord::kFile);
    if (may_be_file && member.kind == LooseJson::kWord && name_for(member.text))
      member.kind = LooseJson::kText;
    name_for(key);
    name_numbers(member, files, first);
  }
}

// The largest first: each joins the first one that lacks most of its files.
std::vector<Listing> joined(std::vector<Listing> parts) {
  constexpr size_t kMostListings = 20;  // More say the same again and again.
  if (parts.size() < 2) return parts;
  std::ranges::stable_sort(parts, std::greater(), &Listing::size);
  std::vector<Listing> all;
  std::vector<std::unordered_set<size_t>> files;
  for (const Listing& part : parts) {
    // More than half must be known. Of four files two known ones are too few, so the part is added
    // to that listing, and with three it looks at the next. From {a, b, c}, {a, b} and {d} come
    // two listings: {a, b, c, d} and {a, b}, which is another telling of the same files.
    const auto has_most = [&](const auto& known) {
      return 2 * std::ranges::count_if(part, [&](auto* mention) { return known.contains(mention->file); }) >
             std::ssize(part);
    };
    const size_t place = std::ranges::find_if_not(files, has_most) - files.begin();
    // Twenty listings exist and each has most of this part, so it is dropped.
    if (place == kMostListings) continue;
    if (place == all.size()) {
      all.emplace_back();
      files.emplace_back();
    }
    std::ranges::copy(part, std::back_inserter(all[place]));
    for (const FileMention* mention : part) files[place].insert(mention->file);
  }
  return all;
}

}  // namespace

std::string with_lower_level(std::string folder, std::string_view lower) {
  // "Home" and "Rent" give "Home/Rent", and so do "Home" and "Home/Rent", or "Home/Rent" and
  // "Rent". A level that is told twice isn't added twice.
  if (folder.empty() || lower.starts_with(folder + "/")) return std::string(lower);
  return lower.empty() || folder.ends_with(std::string("/").append(lower)) ? folder
                                                                           : folder.append("/").append(lower);
}

ReplyMentions::ReplyMentions(const std::vector<LooseJson>& values, const FileRefIndex& files)
    : files_(files) {
  for (const LooseJson& value : values) std::ranges::move(read(value), std::back_inserter(listings_));
  listings_ = joined(std::move(listings_));
}

// "a.txt, b.txt". Empty where it isn't a list of files alone: "Paris, Rome" may be a folder.
std::vector<std::string> ReplyMentions::files_in_text(std::string_view text) const {
  // Must come before the text is split, because each piece is trimmed.
  if (const auto file = files_.named(text); file && file->is_exact && trim(text) != text)
    return {std::string(text)};  // " a.txt" is no "a.txt".
  std::vector<std::string> names;
  bool is_sure = false;
  while (!text.empty()) {
    const size_t end = std::min(text.find_first_of(",;\n"), text.size());
    const std::string_view name = trim(text.substr(0, end));
    const auto file = files_.named(name);
    // One piece that is no file spoils the whole list. Empty pieces, as behind a last comma, are
    // passed over.
    if (!name.empty() && !file) return {};
    // One exact name or one with an extension vouches for the rest: "a.txt, Rome" is a list if
    // there is a rome.txt.
    is_sure |= file && (file->is_exact || !name_extension(name).empty());
    if (!name.empty()) names.emplace_back(name);
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return is_sure ? names : std::vector<std::string>();
}

// {"Music": ["music.mp3"]}: so the key is no file, though it is like the name of one.
bool ReplyMentions::names_files(const LooseJson& value) const {
  return (value.is_text() && !files_in_text(value.text).empty()) ||
         std::ranges::any_of(value.members, [&](const auto& member) { return names_files(member.value); });
}

// A file or a folder may be told as {"name": "Home", "isNew": true}, a folder as ["Home", "Rent"].
std::optional<std::string> ReplyMentions::plain_text(const LooseJson& value, bool is_beside_file) const {
  if (value.is_text() || is_year(value)) return value.text;
  const bool is_object = value.kind == LooseJson::kObject;
  constexpr size_t kDeepestFolder = 5;
  // Longer lists are hardly the levels of one folder.
  if (value.members.empty() || value.members.size() > kDeepestFolder) return std::nullopt;
  std::string text;
  for (const auto& [key, element] : value.members) {
    // {"name": "Home", "isNew": true} is still "Home". A year isn't passed over, so an object that
    // holds one is no plain text, and say goes through its members instead.
    if (is_object && element.kind == LooseJson::kWord && !is_year(element)) continue;
    const std::string word = is_object ? reply_key(key) : "";
    const bool is_named = says(word, ReplyWord::kFile) || says(word, ReplyWord::kFolder) ||
                          says(word, ReplyWord::kGroup) || says(word, ReplyWord::kTitle);
    // An object may hold one text, and under a key that can name something. The elements of a list
    // are levels, unless one is a file: ["a.txt", "b.txt"] is no folder. Beside a file that is
    // known already, the names of files are allowed as well.
    const bool is_name =
        element.is_text() && !is_more_than_name(element.text) &&
        (is_object ? text.empty() && is_named : is_beside_file || !files_.named(element.text));
    if (!is_name) return std::nullopt;
    text.append(text.empty() ? "" : "/").append(element.text);
  }
  return text.empty() ? std::nullopt : std::optional(text);
}

std::vector<Listing> ReplyMentions::read(const LooseJson& value) {
  if (value.is_text()) return read_text(value.text);
  if (value.kind == LooseJson::kObject) return read_object(value);
  Listing own;
  // Stays set for everything below this list and is put back at the end, so that the next value
  // beside it starts afresh.
  const bool was_in_list = std::exchange(is_in_list_, true);
  std::vector<Listing> parts;
  for (const auto& [key, element] : value.members) {
    if (element.kind == LooseJson::kList && read_pair(element, own)) continue;
    // What comes back as one listing, found under no further key, counts as a row of this list.
    // Keys on the way would have made `above` longer. front() relies on read returning no empty
    // listing.
    std::vector<Listing> below = read(element);
    // Its rows are one list, though one may name a file again.
    const bool is_row = below.size() == 1 && below.front().front()->above.size() == above_.size();
    if (is_row)
      std::ranges::copy(below.front(), std::back_inserter(own));
    else
      std::ranges::move(below, std::back_inserter(parts));
  }
  is_in_list_ = was_in_list;
  // Goes to the front because joined sorts stably: among listings of the same length, this list's
  // own rows come first.
  if (!own.empty()) parts.insert(parts.begin(), std::move(own));
  return joined(std::move(parts));
}

// ["notes.txt", "Notes", "it fits"], in a list of such. A number may stand before them.
bool ReplyMentions::read_pair(const LooseJson& list, Listing& own) {
  std::span elements(list.members);
  // [1, "notes.txt", "Notes"] is read from its second element on.
  if (!elements.empty() && elements[0].value.kind == LooseJson::kWord) elements = elements.subspan(1);
  if (elements.size() < 2 || elements.size() > 3 || !elements[1].value.is_text()) return false;
  const std::string &written = elements[0].value.text, &folder = elements[1].value.text;
  const auto file = files_.named(written), other = files_.named(folder);
  // "Notes" is a folder, though there may be a notes.txt.
  if (!file || (other && (other->is_exact || !name_extension(folder).empty()))) return false;
  // Nothing is added before all checks are passed. After a false the caller reads the same list
  // again, and a mention made here would stay in all_.
  FileMention& mention = add(own, written);
  add_clue(mention, kBesideFile, {.text = folder});
  // [1, "a.txt", "4 pages", "Letters"]: either may be the folder.
  const std::string further = elements.size() > 2 ? elements[2].value.text : "";
  // The third text is a clue if it has more than two letters and isn't small: "Letters" may be a
  // folder, "12 KB" may not.
  if (count_characters(further, is_letter) > 2 && !is_small(further))
    add_clue(mention, kFurtherBeside, {.text = further});
  return true;
}

std::vector<Listing> ReplyMentions::read_text(const std::string& text) {
  // Some replies carry their JSON as a text within JSON, so its values are read like those around
  // it.
  if (kJson->matches(text)) {
    std::vector<Listing> parts;
    for (const LooseJson& value : loose_values_in_reply(text))
      std::ranges::move(read(value), std::back_inserter(parts));
    return joined(std::move(parts));
  }
  // A file called "a, b.txt" falls apart in files_in_text, so the whole text is tried as a name
  // after it.
  const auto files_named = [&](const std::string& written) {
    std::vector<std::string> names = files_in_text(written);
    const auto file = files_.named(written);
    if (names.empty() && file && file->is_whole) names = {written};
    return names;
  };
  Listing own;
  for (const std::string& name : files_named(text)) add(own, name);
  // Tried when the text as a whole names no file, so an arrow within a file's name does no harm.
  // "a.txt, b.txt → Letters" gives both files the same clue.
  for (const std::string_view arrow : kArrows) {
    const size_t at = text.find(arrow);
    if (!own.empty() || at == std::string::npos) continue;
    for (const std::string& name : files_named(text.substr(0, at)))
      add_clue(add(own, name), kBesideFile, {.text = text.substr(at + arrow.size())});
  }
  if (own.empty()) return {};
  return {own};
}

// The member with the text that means its file, if it is a row.
const LooseJson::Member* ReplyMentions::file_of_row(const LooseJson& object) {
  const LooseJson::Member* best = nullptr;
  int most = -1;
  bool has_folder = false, names_unknown = false;
  std::unordered_set<size_t> named;
  for (const LooseJson::Member& member : object.members) {
    const std::string key = reply_key(member.key);
    const auto text = plain_text(member.value);
    const bool is_file_key = says(key, ReplyWord::kFile), is_folder_key = says(key, ReplyWord::kFolder);
    const bool is_beside =
        says(key, ReplyWord::kReason) || (!is_file_key && !is_folder_key && says(key, ReplyWord::kFrame));
    if (!text || is_more_than_name(*text) || is_beside) continue;
    // A new name may equal that of another file, which this row isn't about.
    auto file = says(key, ReplyWord::kNewName) ? std::nullopt : files_.named(*text);
    // {"a.txt": {"to": "Notes"}} is no row about notes.txt.
    if (file && !file->is_exact && !is_file_key && (is_folder_key || !file->is_whole)) file.reset();
    has_folder |= !file && is_folder_key;
    names_unknown |= !file && is_file_key;
    if (!file) continue;
    named.insert(file->file);
    // The key weighs more than the spelling: 6 is an exact name under a file key, 4 an inexact one
    // there, 2 an exact name elsewhere and 0 a mere likeness. Of equals the first is taken.
    const int sureness = 4 * is_file_key + 2 * file->is_exact;
    if (sureness <= most) continue;
    most = sureness;
    best = &member;
  }
  // most % 4 is 0 for the inexact names. If a file key names something unknown, they are too weak
  // to say which file is meant.
  if (!best || (names_unknown && most % 4 == 0)) {  // "D" may be a folder, and not d.txt.
    unknown_files_ += names_unknown && has_folder;
    return nullptr;
  }
  // A key that says "file" makes a row by itself, even without a folder.
  if (most >= 4) return best;
  // {"Letters": "a.txt"}, {"Letters": ["a.txt", "b.txt"], "Bills": "c.txt"}
  const bool has_lists = std::ranges::any_of(object.members, [&](const LooseJson::Member& member) {
    return !plain_text(member.value) && names_files(member.value);
  });
  const bool is_row =
      object.members.size() > 1 && (has_folder || (is_in_list_ && named.size() == 1 && !has_lists));
  // The key is remembered for the objects that are read later: after {"x": "a.txt", "folder":
  // "Letters"}, {"x": "b.txt"} counts as a row, too.
  if (is_row) file_keys_.insert(best->key);
  return is_row || file_keys_.contains(best->key) ? best : nullptr;
}

std::vector<Listing> ReplyMentions::read_object(const LooseJson& object) {
  Listing own;
  if (const LooseJson::Member* const file = file_of_row(object)) {
    // add applies the titles first, and the row's own members follow, so that its own reason or
    // new name replaces one from above.
    FileMention& mention = add(own, *plain_text(file->value));
    for (const LooseJson::Member& member : object.members)
      if (&member != file) say(mention, member);
    return {own};
  }
  // A single key that resembles a file is more likely a title, unless there is just one file to
  // speak of.
  const size_t files = std::ranges::count_if(
      object.members, [&](const LooseJson::Member& member) { return files_.named(member.key).has_value(); });
  const size_t titles_above = titles_.size();
  // Collected apart from titles_, so that they don't reach files which are keys of this same
  // object. They hold for what lies in the other members.
  std::vector<Title> titles;
  std::vector<const LooseJson::Member*> others;
  for (const LooseJson::Member& member : object.members) {
    const auto& [key, value] = member;
    const auto file = files_.named(key);
    // "Notes" is a title, though there may be a notes.txt.
    const bool may_be_file = (files > 1 || files_.size() == 1) && value.kind != LooseJson::kList;
    const auto text = value.kind == LooseJson::kList ? std::nullopt : plain_text(value);
    if (file && (file->is_exact || (may_be_file && !names_files(value))))
      say(add(own, key), {"", value});
    else if (value.kind == LooseJson::kWord ||
             (text && !is_more_than_name(*text) && files_in_text(*text).empty())) {
      titles.push_back({&member, above_.size(), is_in_list_, !is_in_list_ && has_key_below(object, key)});
    } else if (reply_key(key) != "new folders" || holds_lists(value))
      others.push_back(&member);
  }
  constexpr size_t kMostTitles = 20;  // Where more texts stand, they are no titles.
  // Has to happen before the members below are read, because add looks at titles_ when it makes a
  // mention.
  if (titles.size() <= kMostTitles) std::ranges::copy(titles, std::back_inserter(titles_));
  std::vector<Listing> parts;
  if (!own.empty()) parts.push_back(own);
  for (const LooseJson::Member* other : others) {
    above_.push_back(other->key);
    std::ranges::move(read(other->value), std::back_inserter(parts));
    above_.pop_back();
  }
  // These titles point at members of this object and don't hold beside it.
  titles_.resize(titles_above);
  return joined(std::move(parts));
}

FileMention& ReplyMentions::add(Listing& listing, const std::string& written) {
  // `written` must name a file, as the result is used unasked. Listings keep pointers to these
  // mentions, so all_ must not move them when it grows.
  FileMention& mention =
      all_.emplace_back(FileMention{written, files_.named(written)->file, all_.size(), above_});
  listing.push_back(&mention);
  for (const Title& title : titles_) say(mention, *title.said, &title);
  return mention;
}

void ReplyMentions::say(FileMention& mention, const LooseJson::Member& said, const Title* title) const {
  std::string key = reply_key(said.key);
  const auto text = title && title->is_root ? "" : plain_text(said.value, true);
  // What stands at the very top outside of lists speaks of the reply, so its "done" or its reason
  // isn't put down to a file.
  const bool is_of_reply = title && !title->is_in_list && title->depth == 0;  // {"status": "done", "plan": …}
  if (says_stay(key, said.value.text) && !is_of_reply) mention.says_stay = said.value.text;
  if (title && said.value.is_null() && says(key, ReplyWord::kFolder)) {
    // "No new folder" still allows an old one, whereas a null folder says that the files stay.
    if (!key.starts_with("new ")) mention.says_stay = "";  // {"topic": "Home", "newFolder": null}
    return;
  }
  if (!text && !said.value.is_null()) {
    // The members of an object count as said of the file itself, so the title isn't passed on.
    for (const LooseJson::Member& member : said.value.members)
      if (said.value.kind == LooseJson::kObject) say(mention, member);
  } else if (key == "source path") {
    if (text && !text->empty()) mention.source_path = text;
  } else if (says(key, ReplyWord::kNewName)) {
    mention.new_name = text;
  } else if (says(key, ReplyWord::kReason)) {
    if (!is_of_reply) mention.reason = text;
  } else if (!title || is_title_near()) {
    // The type of a list is weaker than a folder's name and gets a key of its own. So does the
    // title of a file, which isn't that of a list.
    if (title && (key == "type" || key == "kind")) key = kKindOfList;
    if (!title && says(key, ReplyWord::kTitle)) key = kOwnTitle;
    add_clue(mention, said.key.empty() ? kBesideFile : std::string_view(key),
             {.text = text.value_or(""), .is_title = title != nullptr});
  }
}

// {"default": "Home", "exceptions": {"Bills": ["a.txt"]}}: the nearest name holds.
bool ReplyMentions::is_title_near() const {
  const bool says_files = !above_.empty() && says(reply_key(above_.back()), ReplyWord::kFrame);
  // Measured from the innermost title. In the example "Home" has depth 0 and "a.txt" lies under
  // two keys: 2 is more than 0 + 1, so "Home" isn't its folder. A last key that is mere frame
  // allows one level more.
  return above_.size() <= titles_.back().depth + 1 + says_files;
}

ReplyMentions mentions_in(const std::vector<LooseJson>& values, const FileRefIndex& files) {
  ReplyMentions plain(values, files);
  // Names come before numbers: if even one file is named, the numbers in the reply are left alone.
  if (files.size() == 0 || !plain.all().empty()) return plain;

  // The first and the last file tell whether the model counts from 1 or from 0.
  for (const size_t first : {1, 0}) {
    // A copy for each try, because name_numbers writes into the values.
    std::vector<LooseJson> named = values;
    for (LooseJson& value : named) name_numbers(value, files, first);
    ReplyMentions numbered(named, files);
    const auto has = [&](size_t file) {
      return std::ranges::find(numbered.all(), file, &FileMention::file) != numbered.all().end();
    };
    // Take three files told as 0, 1 and 2. Counted from 1, they reach the first two and the last
    // is missing; counted from 0, both ends are there. If neither way fits, the numbers aren't
    // taken for files.
    if (has(0) && has(files.size() - 1)) return numbered;
  }
  return plain;
}

}  // namespace quorva
