#include "sort/plan/reply_mentions.h"

#include <algorithm>
#include <span>
#include <unordered_set>
#include <utility>

#include "base/number_text.h"
#include "base/patterns.h"
#include "base/text.h"
#include "files/paths/file_names.h"
#include "llm/protocol/reply.h"
#include "sort/plan/reply_words.h"

namespace quorva {
namespace {

constexpr std::string_view kSourceKey = "source path";
constexpr std::string_view kStays = "=";  // In place of a title: what lies below it stays.
constexpr std::string_view kNewFolders = "new folders";
constexpr size_t kMostListings = 20;  // More say the same again and again.
constexpr size_t kMostTitles = 20;    // Of one object. Where more texts stand, they are no titles.

// Perhaps behind "```json" or a sentence. "{draft}.txt" and "[old] Letters" hold none.
constinit const FixedPattern kJson(R"([{\[]\s*["{\[][^{}\[\]]*["}\]])");

constinit const FixedPattern kMoves(
    R"(^((should|to|will|needs|is|be) )*(mov(e|ed|ing)|relocat|match|relevant|applicable|verschieb|verschoben|déplac|mover|移动|移動|이동))");

constinit const FixedPattern kNo("^(false|no|nein|non|否|不|아니요?)$");

// "The notes stay where they are", "nicht verschieben"; but neither "no clear topic" nor "unchanged", which
// may be about a plan.
constinit const FixedPattern kLeaves(
    R"(\b(leave|left|stay|remain).* (where|in place|here|alone|untouched|as is)( |$)|)"
    R"(\b(bleib|lass|blij|laten).* (wo|hier|liegen|liggen)( |$)|liegen lassen|)"
    R"(\b(laiss|rest|riman|lasci|qued|dej).* (en place|où|ici|dove|qui|donde|en su|aquí)( |$)|)"
    R"(\b(not|don t) (be )?(move|touch)|\b(nicht|pas|no|non) (anfassen|verschieb|déplac|touch|toca|mov|spost)|)"
    R"(原[位地处處]|不[动動移]|그대로)");

constinit const FixedPattern kYearWord(R"(^(year|jahr|année|año|anno|年份?|연도)$)");

constinit const FixedPattern kFileWord(
    R"(^(datei(name)?|fichier|archivo|文件|檔案|파일|document|source|from)$)");

bool holds_json(std::string_view text) {
  return text.find_first_of("{[") != text.npos && kJson->matches(text);
}

bool is_more_than_name(std::string_view text) {
  return holds_json(text) || std::ranges::any_of(kArrows, [&](std::string_view arrow) {
           return text.find(arrow) != std::string_view::npos;
         });
}

// {"newFolders": [{"name": "Letters", "files": […]}]}, {"newFolders": {"Letters": […]}}
bool holds_lists(const LooseJson& value) {
  return std::ranges::any_of(value.members, [](const LooseJson::Member& member) {
    return member.value.kind == LooseJson::kList || holds_lists(member.value);
  });
}

constexpr std::string_view kUpperLevels[] = {"main ", "top ", "haupt", "ober",
                                             "一级",  "一級", "上级",  "상위"};
constexpr std::string_view kLowerLevels[] = {"sub",  "unter", "sous ", "sotto", "子",
                                             "二级", "二級",  "下级",  "하위"};

// "category" and "subcategory", "main folder" and "sub folder", "level1" and "level2" are one clue.
void add_clue(FileMention& mention, std::string_view key, std::string text) {
  const auto take_level = [&](const auto& levels) {
    const auto level = std::ranges::find_if(levels, [&](auto begin) { return key.starts_with(begin); });
    if (level != std::end(levels)) key = trim(key.substr(level->size()));
    return level != std::end(levels);
  };
  const size_t word = key.find_last_not_of("0123456789") + 1;
  const bool has_lower_number = word < key.size() && !key.ends_with('1');
  key = key.substr(0, word);
  const bool is_lower = take_level(kLowerLevels) || has_lower_number;
  take_level(kUpperLevels);
  if (key.empty()) key = kLowerLevel;
  if (is_lower && says_it_stays(text)) text.clear();  // {"folder": "Bills", "subfolder": "none"}
  const auto known = std::ranges::find(mention.clues, key, &Clue::key);
  if (known == mention.clues.end()) {
    mention.clues.push_back({std::string(key), text, is_lower});
  } else if (known->is_lower && !is_lower) {
    *known = {known->key, with_lower_level(text, known->text)};
  } else {
    known->text = with_lower_level(known->text, text);
  }
}

// {"file": 1, "folder": "Letters"}, {"Letters": [1, 2]}, {"1": "Letters"}; but {"count": 3}.
LooseJson with_names_for_numbers(LooseJson value, const FileRefIndex& files, size_t first) {
  const auto name_for = [&](std::string& text) {
    const auto number = parse_number<size_t>(text);
    const bool is_file = number && *number >= first && *number - first < files.size();
    if (is_file) text = files.name_at(*number - first);
    return is_file;
  };
  for (auto& [key, member] : value.members) {
    const std::string word = reply_key(key);
    const bool may_be_file = key.empty() || says(word, ReplyWord::kFile) || kFileWord->matches(word);
    if (may_be_file && member.kind == LooseJson::kWord && name_for(member.text))
      member.kind = LooseJson::kText;
    name_for(key);
    member = with_names_for_numbers(std::move(member), files, first);
  }
  return value;
}

// {"file": "a.jpg", "folder": 2020}, {"a.jpg": 2020}
bool is_year(const LooseJson& value) {
  return value.kind == LooseJson::kWord && value.text.size() == 4 &&
         (value.text.starts_with("19") || value.text.starts_with("20")) &&
         std::ranges::all_of(value.text, is_ascii_digit);
}

// {"action": "keep"}, {"note": "stay where they are"}, {"move": false}, {"stays": true}
bool says_stay(const LooseJson::Member& said) {
  const std::string key = reply_key(said.key), text = reply_key(said.value.text);
  const bool is_action = says(key, ReplyWord::kAction) || key == "type";
  if (is_action || says(key, ReplyWord::kReason))
    return kLeaves->matches(text) || (is_action && says_it_stays(said.value.text));
  return (kMoves->matches(key) && kNo->matches(text)) ||
         (text == "true" && says_it_stays(key) && !says_unsure(key));
}

bool may_name_folder(const LooseJson::Member& said) {
  const std::string key = reply_key(said.key);
  constexpr ReplyWord kOthers[] = {ReplyWord::kReason, ReplyWord::kBeside, ReplyWord::kNewName,
                                   ReplyWord::kAction};
  return std::ranges::none_of(kOthers, [&](ReplyWord word) { return says(key, word); }) &&
         std::ranges::none_of(kLowerLevels, [&](auto begin) { return key.starts_with(begin); });
}

}  // namespace

std::string with_lower_level(std::string folder, std::string_view lower) {
  if (folder.empty() || lower.starts_with(folder + "/")) return std::string(lower);
  return lower.empty() || folder.ends_with(std::string("/").append(lower)) ? folder
                                                                           : folder.append("/").append(lower);
}

ReplyMentions::ReplyMentions(const std::vector<LooseJson>& values, const FileRefIndex& files)
    : files_(files) {
  for (const LooseJson& value : values) whole_.parts.push_back(read(value));
}

// "a.txt, b.txt". Empty where it isn't a list of files alone: "Paris, Rome" may be a folder.
std::vector<std::string> ReplyMentions::files_in_text(std::string_view text) const {
  std::vector<std::string> names;
  bool is_sure = false;
  while (!text.empty()) {
    const size_t end = std::min(text.find_first_of(",;\n"), text.size());
    const std::string_view name = trim(text.substr(0, end));
    const auto file = files_.named(name);
    if (!name.empty() && !file) return {};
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
  if (value.members.empty() || value.members.size() > kDeepestFolder) return std::nullopt;
  std::string text;
  for (const auto& [key, element] : value.members) {
    if (is_object && element.kind == LooseJson::kWord) continue;
    const bool is_name =
        element.is_text() && !is_more_than_name(element.text) &&
        (is_object ? text.empty() && !files_.named(key) : is_beside_file || !files_.named(element.text));
    if (!is_name) return std::nullopt;
    text.append(text.empty() ? "" : "/").append(element.text);
  }
  return text.empty() ? std::nullopt : std::optional(text);
}

ReplyMentions::Part ReplyMentions::read(const LooseJson& value) {
  if (value.is_text()) return read_text(value.text);
  if (value.kind == LooseJson::kList) return read_list(value);
  return value.kind == LooseJson::kObject ? read_object(value) : Part();
}

ReplyMentions::Part ReplyMentions::read_text(const std::string& text) {
  Part part;
  if (holds_json(text)) {
    for (const LooseJson& value : loose_values_in_reply(text)) part.parts.push_back(read(value));
    return part;
  }
  std::vector<std::string> names = files_in_text(text);
  if (const auto file = files_.named(text); file && file->is_whole && names.size() < 2) names = {text};
  for (const std::string& name : names) add(part, name, files_.named(name)->file);
  if (!names.empty()) return part;
  for (const std::string_view arrow : kArrows) {
    const size_t place = text.find(arrow);
    if (place == std::string::npos) continue;
    std::vector<std::string> moved = files_in_text(text.substr(0, place));
    if (moved.empty() && files_.named(text.substr(0, place))) moved.push_back(text.substr(0, place));
    for (const std::string& name : moved)
      add_clue(add(part, name, files_.named(name)->file), kBesideFile, text.substr(place + arrow.size()));
    return part;
  }
  return part;
}

// ["notes.txt", "Notes", "it fits"], in a list of such. A number may stand before them.
bool ReplyMentions::read_pair(const LooseJson& pair, Part& part) {
  std::span elements(pair.members);
  if (!elements.empty() && elements[0].value.kind == LooseJson::kWord) elements = elements.subspan(1);
  const bool is_pair = pair.kind == LooseJson::kList && (elements.size() == 2 || elements.size() == 3);
  if (!is_pair || !elements[0].value.is_text() || !elements[1].value.is_text()) return false;
  const std::string &written = elements[0].value.text, &folder = elements[1].value.text;
  const auto file = files_.named(written), other = files_.named(folder);
  // "Notes" is a folder, though there may be a notes.txt.
  if (!file || (other && (other->is_exact || !name_extension(folder).empty()))) return false;
  add_clue(add(part, written, file->file), kBesideFile, folder);
  return true;
}

ReplyMentions::Part ReplyMentions::read_list(const LooseJson& list) {
  Part part;
  const bool was_in_list = std::exchange(is_in_list_, true);
  for (const auto& [key, element] : list.members) {
    if (read_pair(element, part)) continue;
    Part below = read(element);
    std::ranges::copy(below.own, std::back_inserter(part.own));
    std::ranges::move(below.parts, std::back_inserter(part.parts));
  }
  is_in_list_ = was_in_list;
  return part;
}

ReplyMentions::Part ReplyMentions::read_object(const LooseJson& object) {
  Part part;
  if (read_row(object, part)) return part;

  const size_t files = std::ranges::count_if(
      object.members, [&](const LooseJson::Member& member) { return files_.named(member.key).has_value(); });
  const auto is_file = [&](const LooseJson::Member& member) {
    const auto file = files_.named(member.key);
    const bool may_be_file = member.value.kind != LooseJson::kList && !names_files(member.value);
    return file && (file->is_exact || (may_be_file && (files > 1 || files_.size() == 1)));
  };
  // "Notes" is a title, though there may be a notes.txt.
  const auto is_title = [&](const LooseJson::Member& member) {
    const std::string key = reply_key(member.key);  // {"topic": "Home", "newFolder": null}
    const bool says_none = member.value.is_null() && may_name_folder(member) && !key.starts_with("new ") &&
                           (is_in_list_ || says(key, ReplyWord::kFolder));
    const auto text = member.value.kind == LooseJson::kList ? std::nullopt : plain_text(member.value);
    const bool is_name = text && !is_more_than_name(*text) && files_in_text(*text).empty();
    return (is_name || says_none || says_stay(member)) && !is_file(member);
  };
  // {"name": "Sorted", "children": [{"name": "Letters", …}, …]}: the first name is that of no folder.
  const auto has_it_below = [&](const std::string& title) {
    return std::ranges::any_of(object.members, [&](const LooseJson::Member& member) {
      return std::ranges::any_of(member.value.members, [&](const LooseJson::Member& below) {
        return std::ranges::find(below.value.members, title, &LooseJson::Member::key) !=
               below.value.members.end();
      });
    });
  };
  std::vector<const LooseJson::Member*> titles, others;
  for (const LooseJson::Member& member : object.members) {
    if (is_title(member)) {
      titles.push_back(&member);
    } else if (is_file(member)) {
      read_below_file(member, part);
    } else if (member.value.kind != LooseJson::kWord &&
               (reply_key(member.key) != kNewFolders || holds_lists(member.value))) {
      others.push_back(&member);
    }
  }
  // {"topic": null, "note": "stay where they are", "files": […]}
  const bool has_no_name = std::ranges::none_of(titles, [](const LooseJson::Member* title) {
    return !title->value.is_null() && may_name_folder(*title);
  });
  const size_t titles_before = titles_.size(), above_before = titles_above_;
  for (const LooseJson::Member* title : titles) {
    if (titles.size() > kMostTitles) break;
    std::string key = reply_key(title->key);
    const std::string text = plain_text(title->value).value_or("");
    // {"status": "not moved yet", "plan": …} is about the reply.
    const bool stays =
        (is_in_list_ || !above_.empty()) &&
        (says_stay(*title) || (title->value.is_null() && (has_no_name || says(key, ReplyWord::kFolder))));
    const bool is_of_one = says(key, ReplyWord::kReason) || (stays && (key == "type" || says_unsure(text)));
    if ((is_of_one && others.size() > 1) || (says(key, ReplyWord::kAction) && !stays)) continue;
    // {"type": "Invoices", "files": […]}, where nothing else names the group.
    if (is_in_list_ && has_no_name && (key == "type" || key == "kind")) key = "group";
    const bool is_nearest = is_in_list_ || !has_it_below(title->key);
    titles_.push_back({stays ? std::string(kStays) : key, is_nearest ? text : ""});
    titles_above_ = above_.size();
  }
  for (const LooseJson::Member* other : others) {
    above_.push_back(other->key);
    Part below = read(other->value);
    above_.pop_back();
    if (!below.own.empty() || !below.parts.empty()) part.parts.push_back(std::move(below));
  }
  titles_.resize(titles_before);
  titles_above_ = above_before;
  return part;
}

// An object with a text that means its file.
bool ReplyMentions::read_row(const LooseJson& object, Part& part) {
  const LooseJson::Member* named = nullptr;
  std::string written;
  FileRefIndex::Named file{};
  int best = -1;
  std::unordered_set<size_t> exact, others;  // The latter may be folders: "Tasks" beside "tasks.md".
  bool has_folder = false;
  bool names_unknown = false;
  for (const LooseJson::Member& member : object.members) {
    const std::string key = reply_key(member.key);
    const auto text = plain_text(member.value);
    if (!text || is_more_than_name(*text) || key == kNewFolders || says(key, ReplyWord::kReason)) continue;
    const bool is_file_key = says(key, ReplyWord::kFile), is_folder_key = says(key, ReplyWord::kFolder);
    auto found = says(key, ReplyWord::kNewName) ? std::nullopt : files_.named(*text);
    // {"a.txt": {"to": "Notes"}} is no row about notes.txt.
    if (found && !found->is_exact && !is_file_key && (is_folder_key || !found->is_whole)) found.reset();
    has_folder |= !found && is_folder_key;
    names_unknown |= !found && is_file_key;
    if (!found) continue;
    (found->is_exact ? exact : others).insert(found->file);
    const int sureness = 4 * is_file_key + 2 * found->is_exact;
    if (sureness <= best) continue;
    best = sureness;
    named = &member;
    written = *text;
    file = *found;
  }
  if (!named || (names_unknown && !file.is_exact)) {  // "D" may be a folder, and not d.txt.
    unknown_files_ += names_unknown && has_folder;
    return false;
  }
  const bool has_file_key = says(reply_key(named->key), ReplyWord::kFile);
  // {"Letters": ["a.txt", "b.txt"], "Bills": "c.txt"}
  const bool holds_others = (file.is_exact ? exact : others).size() > 1 ||
                            std::ranges::any_of(object.members, [&](const LooseJson::Member& member) {
                              return !plain_text(member.value) && names_files(member.value);
                            });
  if (!has_file_key && !has_folder && holds_others) return false;

  // {"Letters": "a.txt"}, {"Letters": {"for": "Mum", "Dateien": "a.txt"}}
  const bool is_list_of_one = object.members.size() == 1 || (!is_in_list_ && !has_folder);
  if (!has_file_key && is_list_of_one) return false;
  add_row(add(part, written, file.file), object, named);
  return true;
}

void ReplyMentions::read_below_file(const LooseJson::Member& member, Part& part) {
  FileMention& mention = add(part, member.key, files_.named(member.key)->file);
  if (member.value.kind == LooseJson::kObject) return add_row(mention, member.value);
  add_clue(mention, kBesideFile, plain_text(member.value).value_or(""));
}

FileMention& ReplyMentions::add(Part& part, const std::string& written, size_t file) {
  part.own.push_back(all_.size());
  FileMention& mention =
      all_.emplace_back(FileMention{written, file, all_.size(), *ways_.insert(above_).first});
  // {"default": "Home", "exceptions": {"Bills": ["a.txt"]}}: the nearest name holds.
  const std::string last = titles_.empty() || above_.empty() ? "" : reply_key(above_.back());
  const bool says_files = says(last, ReplyWord::kFile) || kFileWord->matches(last);
  const bool has_nearer_name = above_.size() > titles_above_ + 1 + says_files;
  for (const Clue& title : titles_) {
    if (title.key == kStays) mention.says_stay = title.text;
    if (title.key == kStays && title.text.find(' ') != std::string::npos) mention.reason = title.text;
    if (title.key == kStays || has_nearer_name) continue;
    if (says(title.key, ReplyWord::kReason)) {
      mention.reason = title.text;
    } else {
      add_clue(mention, title.key, title.text);
    }
  }
  mention.titles = mention.clues.size();
  return mention;
}

void ReplyMentions::add_row(FileMention& mention, const LooseJson& row,
                            const LooseJson::Member* named) const {
  for (const LooseJson::Member& member : row.members) {
    const std::string key = reply_key(member.key);
    const auto text = plain_text(member.value, true);
    if (!text && member.value.kind == LooseJson::kObject) add_row(mention, member.value);
    if (says_stay(member)) mention.says_stay = member.value.text;
    if (&member == named || (!text && !member.value.is_null())) continue;
    if (is_year(member.value) && !says(key, ReplyWord::kFolder) && !kYearWord->matches(key))
      continue;  // "size": 1900
    if (key == kSourceKey) {
      if (text && !text->empty()) mention.source_path = text;
    } else if (says(key, ReplyWord::kNewName)) {
      mention.new_name = text;
    } else if (says(key, ReplyWord::kReason)) {
      mention.reason = text;
    } else {
      add_clue(mention, says(key, ReplyWord::kTitle) ? kOwnTitle : std::string_view(key), text.value_or(""));
    }
  }
}

Listing ReplyMentions::mentions_in(const Part& part) const {
  Listing mentions;
  for (const size_t i : part.own) mentions.push_back(&all_[i]);
  for (const Part& below : part.parts) std::ranges::copy(mentions_in(below), std::back_inserter(mentions));
  return mentions;
}

// The largest part first: each joins the first listing that lacks most of its files.
std::vector<Listing> ReplyMentions::listings_in(const Part& part) const {
  if (part.own.empty() && part.parts.size() == 1) return listings_in(part.parts.front());
  std::vector<std::vector<Listing>> parts;
  if (!part.own.empty()) parts.push_back({mentions_in({part.own, {}})});
  for (const Part& below : part.parts) {
    if (auto listings = listings_in(below); !listings.empty()) parts.push_back(std::move(listings));
  }
  std::ranges::stable_sort(parts, std::greater(),
                           [](const auto& listings) { return listings.front().size(); });

  struct Joined {
    std::vector<Listing> listings;
    std::unordered_set<size_t> files;
  };
  std::vector<Joined> all;
  for (std::vector<Listing>& listings : parts) {
    const Listing& files = listings.front();
    const auto lacks_most = [&](const Joined& joined) {
      const size_t known = std::ranges::count_if(
          files, [&](const FileMention* mention) { return joined.files.contains(mention->file); });
      return 2 * known <= files.size();
    };
    auto joined = std::ranges::find_if(all, lacks_most);
    if (joined == all.end() && all.size() == kMostListings) continue;
    if (joined == all.end()) joined = all.insert(all.end(), Joined());
    for (const FileMention* mention : files) joined->files.insert(mention->file);
    if (joined->listings.empty()) {
      joined->listings = std::move(listings);
    } else {
      for (Listing& listing : joined->listings) std::ranges::copy(files, std::back_inserter(listing));
    }
  }
  std::vector<Listing> found;
  for (Joined& joined : all) std::ranges::move(joined.listings, std::back_inserter(found));
  return found;
}

ReplyMentions mentions_in(const std::vector<LooseJson>& values, const FileRefIndex& files) {
  ReplyMentions plain(values, files);
  if (files.size() == 0 || !plain.all().empty()) return plain;

  // The first and the last file tell whether the model counts from 1 or from 0.
  for (const size_t first : {1, 0}) {
    std::vector<LooseJson> named = values;
    for (LooseJson& value : named) value = with_names_for_numbers(std::move(value), files, first);
    ReplyMentions numbered(named, files);
    const auto has = [&](size_t file) {
      return std::ranges::find(numbered.all(), file, &FileMention::file) != numbered.all().end();
    };
    if (has(0) && has(files.size() - 1)) return numbered;
  }
  return plain;
}

}  // namespace quorva
