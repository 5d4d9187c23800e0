#include "sort/plan/reply_mentions.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "base/number_text.h"
#include "base/text.h"
#include "llm/protocol/reply.h"

namespace quorva {
namespace {

constexpr std::string_view kFileKeys[] = {"file", "fileid", "filename", "name", "path", "id"};
constexpr std::string_view kNewNameKeys[] = {"rename", "renamedfile", "newname", "newfilename"};
constexpr std::string_view kReasonKeys[] = {"reason", "why",  "grund", "razón",
                                            "raison", "原因", "理由",  "이유"};
constexpr std::string_view kSourceKey = "sourcepath";
constexpr std::string_view kNewFolders = "newfolders";
constexpr std::string_view kArrows[] = {"->", "=>", "→", "⇒"};

template <size_t N>
bool is_one_of(const std::string_view (&keys)[N], std::string_view key) {
  return std::ranges::find(keys, key) != std::end(keys);
}

bool holds_json(std::string_view text) {
  text = trim(text);
  return text.starts_with('{') || text.starts_with("[{") || text.starts_with("[\"");
}

bool is_more_than_name(std::string_view text) {
  return holds_json(text) || std::ranges::any_of(kArrows, [&](std::string_view arrow) {
           return text.find(arrow) != std::string_view::npos;
         });
}

}  // namespace

std::string reply_key(std::string_view written) {
  std::string key = to_lower(written);
  std::erase_if(key, [](char c) {
    return static_cast<unsigned char>(c) < 0x80 && !is_ascii_letter(c) && !is_ascii_digit(c);
  });
  return key;
}

ReplyMentions::ReplyMentions(const LooseJson& value, const FileRefIndex& files) : files_(files) {
  whole_ = read(value);
}

// A file or a folder may be told as {"name": "a.txt"}, a folder as ["Home", "Rent"].
std::optional<std::string> ReplyMentions::plain_text(const LooseJson& value) const {
  if (value.is_text()) return value.text;
  if (value.members.empty()) return std::nullopt;
  if (value.kind == LooseJson::kObject)
    return value.members.size() == 1 && value.members[0].value.is_text()
               ? std::optional(value.members[0].value.text)
               : std::nullopt;
  constexpr size_t kDeepestFolder = 5;
  if (value.members.size() > kDeepestFolder) return std::nullopt;
  std::string text;
  for (const auto& [key, element] : value.members) {
    if (!element.is_text() || is_more_than_name(element.text) || files_.named(element.text))
      return std::nullopt;
    text.append(text.empty() ? "" : "/").append(element.text);
  }
  return text;
}

ReplyMentions::Part ReplyMentions::read(const LooseJson& value) {
  switch (value.kind) {
    case LooseJson::kText:
      return read_text(value.text);
    case LooseJson::kList:
      return read_list(value);
    case LooseJson::kObject:
      return read_object(value);
    case LooseJson::kWord:
      break;
  }
  return {};
}

ReplyMentions::Part ReplyMentions::read_text(const std::string& text) {
  Part part;
  if (holds_json(text)) {
    for (const LooseJson& value : loose_values_in_reply(text)) part.parts.push_back(read(value));
    return part;
  }
  if (const auto file = files_.named(text)) {
    add(part, text, file->file, {});
    return part;
  }
  for (const std::string_view arrow : kArrows) {
    const size_t place = text.find(arrow);
    if (place == std::string::npos) continue;
    const std::string written = text.substr(0, place);
    if (const auto file = files_.named(written))
      add(part, written, file->file, {{std::string(kBesideFile), text.substr(place + arrow.size())}});
    break;
  }
  return part;
}

ReplyMentions::Part ReplyMentions::read_list(const LooseJson& list) {
  Part part;
  const auto& elements = list.members;
  const auto is_text = [](const LooseJson::Member& element) { return element.value.is_text(); };
  if ((elements.size() == 2 || elements.size() == 3) && std::ranges::all_of(elements, is_text)) {
    const auto file = files_.named(elements[0].value.text);
    const auto other = files_.named(elements[1].value.text);
    if (file && !(other && (other->is_exact || !file->is_exact))) {
      add(part, elements[0].value.text, file->file, {{std::string(kBesideFile), elements[1].value.text}});
      return part;
    }
  }
  for (const auto& [key, element] : elements) {
    Part below = read(element);
    std::ranges::copy(below.own, std::back_inserter(part.own));
    std::ranges::move(below.parts, std::back_inserter(part.parts));
  }
  return part;
}

ReplyMentions::Part ReplyMentions::read_object(const LooseJson& object) {
  Part part;
  // {"notes.txt": "Notes"}
  const bool has_file_keys = std::ranges::any_of(object.members, [&](const LooseJson::Member& member) {
    const auto file = files_.named(member.key);
    return file && file->is_exact && !is_one_of(kFileKeys, reply_key(member.key));
  });
  if (!has_file_keys && read_row(object, part)) return part;

  const auto named_by_key = [&](const LooseJson::Member& member) { return files_.named(member.key); };
  const size_t files = std::ranges::count_if(
      object.members, [&](const LooseJson::Member& member) { return named_by_key(member).has_value(); });
  const auto is_file = [&](const LooseJson::Member& member) {
    const auto file = named_by_key(member);
    return file && (file->is_exact || (files > 1 && 2 * files > object.members.size())) &&
           (member.value.kind != LooseJson::kList || plain_text(member.value));
  };
  // "Notes" is a title, though there may be a notes.txt.
  const auto is_title = [&](const LooseJson::Member& member) {
    if (!member.value.is_text() || is_more_than_name(member.value.text) || is_file(member)) return false;
    const auto file = files_.named(member.value.text);
    return !file || !file->is_exact;
  };
  const size_t titles_before = titles_.size();
  for (const LooseJson::Member& member : object.members)
    if (is_title(member)) titles_.push_back({reply_key(member.key), member.value.text});
  for (const LooseJson::Member& member : object.members) {
    if (reply_key(member.key) == kNewFolders || is_title(member)) continue;
    if (is_file(member)) {
      read_below_file(member, part);
      continue;
    }
    above_.push_back(member.key);
    Part below = read(member.value);
    above_.pop_back();
    if (!below.own.empty() || !below.parts.empty()) part.parts.push_back(std::move(below));
  }
  titles_.resize(titles_before);
  return part;
}

// An object with a text that means its file.
bool ReplyMentions::read_row(const LooseJson& object, Part& part) {
  const LooseJson::Member* named = nullptr;
  std::string written;
  FileRefIndex::Named file{};
  int best = -1;
  std::unordered_set<size_t> others;
  bool has_folder = false;
  bool names_unknown = false;
  for (const LooseJson::Member& member : object.members) {
    const std::string key = reply_key(member.key);
    const auto text = plain_text(member.value);
    if (!text || is_more_than_name(*text) || key == kNewFolders || is_one_of(kNewNameKeys, key) ||
        is_one_of(kReasonKeys, key))
      continue;
    has_folder |= key.find("folder") != std::string::npos;
    const bool is_path = text->find('/') != std::string::npos;
    auto found = files_.named(*text);
    if (found && !found->is_whole && !is_one_of(kFileKeys, key)) found.reset();
    names_unknown |= !found && is_one_of(kFileKeys, key);
    if (!found) continue;
    others.insert(found->file);
    const int sureness = 4 * is_one_of(kFileKeys, key) + 2 * found->is_exact + !is_path;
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
  const bool has_file_key = is_one_of(kFileKeys, reply_key(named->key));
  const auto is_list = [&](const LooseJson::Member& member) {
    return member.value.kind == LooseJson::kList && !plain_text(member.value);
  };
  // A title that is like the name of a file; or files under the names of their folders.
  if (std::ranges::any_of(object.members, is_list) && !file.is_exact) return false;
  if (!has_file_key && others.size() > 1 && others.size() == object.members.size()) return false;

  std::vector<Clue> clues;
  for (const LooseJson::Member& member : object.members) {
    const std::string key = reply_key(member.key);
    if (&member == named || is_one_of(kReasonKeys, key)) continue;
    if (const auto text = plain_text(member.value)) {
      clues.push_back({key, *text});
    } else if (member.value.is_null()) {
      clues.push_back({key, "", true});
    }
  }
  const bool is_below_folder = !has_file_key && clues.empty();  // {"Letters": "a.txt"}
  if (is_below_folder) above_.push_back(named->key);
  add(part, written, file.file, std::move(clues), &object);
  if (is_below_folder) above_.pop_back();
  return true;
}

void ReplyMentions::read_below_file(const LooseJson::Member& member, Part& part) {
  const size_t file = files_.named(member.key)->file;
  const std::string beside(kBesideFile);
  if (const auto text = plain_text(member.value); text && member.value.kind != LooseJson::kObject)
    return add(part, member.key, file, {{beside, *text}});
  if (member.value.kind != LooseJson::kObject) return add(part, member.key, file, {{beside, "", true}});
  std::vector<Clue> clues;
  for (const auto& [key, value] : member.value.members) {
    if (const auto text = plain_text(value)) clues.push_back({reply_key(key), *text, false});
    if (value.is_null()) clues.push_back({reply_key(key), "", true});
  }
  add(part, member.key, file, std::move(clues), &member.value);
}

void ReplyMentions::add(Part& part, const std::string& written, size_t file, std::vector<Clue> clues,
                        const LooseJson* row) {
  FileMention mention{written, file, {}, above_, {}, {}, {}};
  for (const std::vector<Clue>& some : {titles_, clues}) {
    for (const Clue& clue : some) {
      const auto known = std::ranges::find(mention.clues, clue.key, &Clue::key);
      if (known == mention.clues.end()) {
        mention.clues.push_back(clue);
      } else if (!clue.text.empty()) {
        known->text.append(known->text.empty() ? "" : "/").append(clue.text);
      }
    }
  }
  for (const LooseJson::Member& member : row ? row->members : std::vector<LooseJson::Member>()) {
    const std::string key = reply_key(member.key);
    if (!member.value.is_text()) continue;
    if (is_one_of(kNewNameKeys, key)) mention.new_name = member.value.text;
    if (is_one_of(kReasonKeys, key)) mention.reason = member.value.text;
    if (key == kSourceKey && !member.value.text.empty()) mention.source_path = member.value.text;
  }
  std::erase_if(mention.clues, [](const Clue& clue) {
    return is_one_of(kNewNameKeys, clue.key) || is_one_of(kReasonKeys, clue.key) || clue.key == kSourceKey;
  });
  part.own.push_back(all_.size());
  all_.push_back(std::move(mention));
}

Listing ReplyMentions::mentions_in(const Part& part) const {
  Listing mentions;
  for (const size_t i : part.own) mentions.push_back(&all_[i]);
  for (const Part& below : part.parts) std::ranges::copy(mentions_in(below), std::back_inserter(mentions));
  return mentions;
}

std::vector<Listing> ReplyMentions::listings() const {
  return listings_in(whole_);
}

// The largest part first: each joins the first listing that lacks most of its files.
std::vector<Listing> ReplyMentions::listings_in(const Part& part) const {
  if (part.own.empty() && part.parts.size() == 1) return listings_in(part.parts.front());
  std::vector<std::vector<Listing>> parts;
  if (!part.own.empty()) parts.push_back({mentions_in({part.own, {}})});
  for (const Part& below : part.parts) parts.push_back(listings_in(below));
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

}  // namespace quorva
