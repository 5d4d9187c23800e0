#include "sort/plan/plan_reply.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <iterator>
#include <optional>
#include <tuple>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "base/patterns.h"
#include "base/text.h"
#include "files/paths/file_names.h"
#include "llm/protocol/reply.h"
#include "sort/plan/known_folders.h"
#include "sort/plan/reply_mentions.h"
#include "sort/plan/requirements.h"

namespace quorva {
namespace {

// Words only break ties: what is known of files and folders decides.
constexpr std::string_view kAskedKey = "targetfolder";
constexpr std::string_view kFolderWords[] = {"folder", "target",  "dest",    "directory", "categor", "ordner",
                                             "ziel",   "dossier", "carpeta", "文件夹",    "資料夾",  "폴더"};
constexpr std::string_view kFolderKeys[] = {"to",    "into", "moveto",  "nach",       "vers",
                                            "hacia", "new",  "newpath", "suggestion", "→"};
// Where something was, or what else it is like.
constexpr std::string_view kPastWords[] = {"current",     "actuel",    "before",  "oldfolder",
                                           "alterordner", "existing",  "similar", "alternat",
                                           "original",    "oldstruct", "analys",  "statisti"};
constexpr std::string_view kPastKeys[] = {"old",    "from",  "von",   "desde", "alt",
                                          "bisher", "draft", "step1", "parent"};
constexpr std::string_view kStayPhrases[] = {
    "no change",   "not move",      "not moved",  "don't move",     "nicht verschieb", "nicht verschob",
    "bleibt",      "ne pas déplac", "sin mover",  "no mover",       "sin cambio",      "inchangé",
    "unverändert", "leave alone",   "left alone", "current folder", "where it is",     "保持原位"};
// What stands over files that stay, with "files" or without.
constexpr std::string_view kStayKeys[] = {
    "leftinplace", "left",    "leftalone", "leave",      "leaveinplace", "stay",        "stays",
    "staying",     "skip",    "skipped",   "unchanged",  "untouched",    "keep",        "kept",
    "keepinplace", "remain",  "remaining", "ignore",     "ignored",      "notmoved",    "unmoved",
    "excluded",    "reste",   "restants",  "bleiben",    "belassen",     "unverändert", "übersprungen",
    "inchangés",   "ignorés", "omitidos",  "sincambios", "保留",         "不动",        "不動",
    "跳过",        "略過",    "그대로",    "유지"};
constexpr std::string_view kNoneWords[] = {
    "none",     "null",  "same",   "nochange", "unchanged", "stay",    "stays", "leftinplace", "leaveinplace",
    "nofolder", "keine", "keiner", "aucun",    "ninguno",   "ninguna", "无",    "無",          "없음"};
// Out of our own question.
constexpr std::string_view kOurWords[] = {
    "file",        "fileid",     "files", "folder", "folders", "folder1",  "root",       "sortingplan",
    "leftinplace", "rows",       "items", "result", "plan",    "data",     "newname",    "newfolders",
    "children",    "subfolders", "moves", "output", "results", "response", "whyitstays", "directory"};

bool is_one_of(std::span<const std::string_view> words, std::string_view word) {
  return std::ranges::find(words, word) != words.end();
}
bool has_one_of(std::span<const std::string_view> words, std::string_view text) {
  return std::ranges::any_of(words, [&](std::string_view word) { return text.find(word) != text.npos; });
}

bool is_past(std::string_view key) {
  return has_one_of(kPastWords, key) || is_one_of(kPastKeys, key);
}

bool says_folder(std::string_view key) {
  return !is_past(key) && (has_one_of(kFolderWords, key) || is_one_of(kFolderKeys, key));
}

constinit const FixedPattern kDate(R"(^\d{4}-\d\d-\d\d)");

bool is_sentence(std::string_view text) {
  return text.size() > 80 || text.ends_with('.') || text.ends_with("。") || text.ends_with('!') ||
         std::ranges::count(text, ' ') > 5;
}

// "**Letters**" and "📁 Letters" are Letters. Other pictures may be wished for.
std::string_view without_marks(std::string_view folder) {
  folder = trim(folder);
  for (const std::string_view mark : {"**", "*", "__", "\"", "'", "`"}) {
    if (folder.size() > 2 * mark.size() && folder.starts_with(mark) && folder.ends_with(mark))
      return without_marks(folder.substr(mark.size(), folder.size() - 2 * mark.size()));
  }
  for (const std::string_view picture : {"📁", "📂"})
    if (folder.starts_with(picture)) return without_marks(folder.substr(picture.size()));
  return folder;
}

bool is_none(std::string_view folder) {
  const std::string text = to_lower(trim(folder));
  return is_one_of(kNoneWords, reply_key(text)) || text == "n/a" || text == "(root)" ||
         has_one_of(kStayPhrases, text);
}

bool means_stay(std::string key) {
  if (has_one_of(kStayPhrases, replace_each(to_lower(key), '_', ' '))) return true;
  key = reply_key(key);
  if (key.ends_with("files")) key.resize(key.size() - 5);
  return is_one_of(kStayKeys, key);
}

class PlanReader {
 public:
  PlanReader(const FileRefIndex& files, const KnownBefore& known)
      : files_(files), wish_(folder_key(known.wish)) {
    for (const std::string& folder : known.folders) know(folder);
    for (const std::string& folder : sort_requirements(known.wish).roots) know(folder);
  }

  void know(std::string_view folder) {
    known_.insert(folder_key(folder));
    known_.insert(folder_key(folder.substr(folder.rfind('/') + 1)));
  }

  struct Placed {
    std::vector<SortingPlan> rows;
    std::vector<LeftInPlaceItem> left;
    std::vector<SortingPlan> only_names;
  };

  Placed read(const ReplyMentions& mentions) const {
    Judged best;
    Placed all;
    std::unordered_set<size_t> placed;
    const std::vector<Listing> listings = mentions.listings();
    size_t most = 0;
    for (const Listing& listing : listings) most = std::max(most, listing.size());
    for (const Listing& listing : listings) {
      if (std::ranges::all_of(listing, [](const FileMention* mention) { return lay_there(*mention); }))
        continue;
      Judged judged = judge(listing);
      judged.sureness.has_most = 2 * listing.size() > most;  // A remark is about a few.
      if (judged.says_folders() && (!best.says_folders() || judged.rank() >= best.rank()))
        best = std::move(judged);
    }
    for (const FileMention* mention : best.listing) {
      if (stays(*mention)) continue;
      if (const auto folder = best.folder_of(*this, *mention)) {
        placed.insert(mention->file);
        all.rows.push_back(row_of(*mention, *folder));
      }
    }
    for (const FileMention& mention : mentions.all()) {
      const bool is_asked = !mention.above.empty() && reply_key(mention.above.back()) == "leftinplace";
      if (!is_asked && (placed.contains(mention.file) || !stays(mention))) continue;
      all.left.push_back({mention.written, words_of(mention.reason), mention.source_path});
    }
    for (const FileMention& mention : mentions.all()) {
      if (mention.new_name && !placed.contains(mention.file) && !stays(mention))
        all.only_names.push_back(row_of(mention, ""));
    }
    return all;
  }

 private:
  // How surely a clue tells the folders. The first that differs decides.
  struct Sureness {
    bool is_asked = false;
    bool has_most = false;
    bool says_folder = false;
    bool is_known = false;
    bool is_no_sentence = false;
    bool differs = false;
    bool has_key = false;
    size_t kinds = 0;
    auto operator<=>(const Sureness&) const = default;
    bool says_enough() const { return is_asked || is_known || says_folder; }
  };

  struct Judged {
    Listing listing;
    std::string key;       // Of the clue, or empty when the keys above are the folders.
    bool is_path = false;  // With the file's own name, or its new one.
    bool is_by_keys = false;
    std::unordered_set<std::string> shared_keys;  // They stand over all.
    Sureness sureness;

    bool says_folders() const { return is_by_keys || !key.empty(); }
    std::pair<Sureness, const FileMention*> rank() const {
      return {sureness, listing.empty() ? nullptr : *std::ranges::max_element(listing)};
    }
    std::optional<std::string> folder_of(const PlanReader& reader, const FileMention& mention) const {
      if (is_by_keys) return reader.folder_above(mention, shared_keys);
      auto folder = reader.folder_beside(mention, key);
      if (folder && is_path) folder->resize(std::max<size_t>(folder->find_last_of("/\\") + 1, 1) - 1);
      return folder;
    }
  };

  bool is_known(std::string_view written) const {
    const std::string_view folder = without_marks(written);
    return known_.contains(folder_key(folder)) ||
           known_.contains(folder_key(folder.substr(folder.rfind('/') + 1)));
  }

  std::string meant(const std::string& written) const {
    const std::string_view folder = without_marks(written);
    return known_.contains(folder_key(written)) || folder.empty() ? written : std::string(folder);
  }

  bool is_in_wish(std::string_view folder) const {
    const std::string key = folder_key(folder);
    return !key.empty() && wish_.find(key) != wish_.npos;
  }

  SortingPlan row_of(const FileMention& mention, const std::string& folder) const {
    return {mention.written,    meant(folder), mention.new_name, words_of(mention.reason), {},
            mention.source_path};
  }
  static std::optional<Sentence> words_of(const std::optional<std::string>& reason) {
    return reason ? std::optional(Sentence(*reason)) : std::nullopt;
  }

  bool stays(const FileMention& mention) const {
    return std::ranges::any_of(mention.above,
                               [&](const std::string& key) { return means_stay(key) && !is_known(key); });
  }

  static bool lay_there(const FileMention& mention) {
    return std::ranges::any_of(mention.above, [](const std::string& key) { return is_past(reply_key(key)); });
  }

  // An empty one means that the file keeps its folder.
  std::optional<std::string> folder_beside(const FileMention& mention, std::string_view key) const {
    const auto clue = std::ranges::find(mention.clues, key, &Clue::key);
    if (clue == mention.clues.end()) return std::nullopt;
    const std::string below = "sub" + clue->key;
    const auto lower = std::ranges::find(mention.clues, below, &Clue::key);
    std::string folder = clue->text;
    if (lower != mention.clues.end() && !lower->text.empty()) folder += "/" + lower->text;
    if ((folder + "/").starts_with("root/") && !is_known("root")) folder.erase(0, 5);
    return is_none(folder) && !is_known(folder) ? "" : folder;
  }

  std::optional<std::string> folder_above(const FileMention& mention,
                                          const std::unordered_set<std::string>& shared) const {
    std::string folder;
    for (const std::string& key : names_above(mention)) {
      if (!shared.contains(key)) folder.append(folder.empty() ? "" : "/").append(key);
    }
    if (folder.empty() || stays(mention)) return std::nullopt;
    return folder;
  }

  std::vector<std::string> names_above(const FileMention& mention) const {
    std::vector<std::string> names;
    for (const std::string& key : mention.above) {
      const std::string word = reply_key(key);
      const bool is_number = word.size() < 4 && word.find_first_not_of("0123456789") == word.npos;
      if (is_known(key) || (!is_one_of(kOurWords, word) && !is_number)) names.push_back(key);
    }
    return names;
  }

  Judged judge(const Listing& listing) const {
    Judged judged;
    judged.listing = listing;
    std::unordered_set<size_t> files;
    for (const FileMention* mention : listing) files.insert(mention->file);
    judge_clues(judged, files.size());
    judge_keys(judged, files.size());
    return judged;
  }

  static bool ends_like_file(const FileMention& mention, std::string_view text) {
    const std::string_view name = text.substr(text.find_last_of("/\\") + 1);
    const std::string extension = to_lower(name_extension(mention.written));
    return !extension.empty() && to_lower(name_extension(name)) == extension;
  }

  struct Column {
    size_t count = 0, known = 0, sentences = 0, useless = 0, paths = 0;
    std::unordered_set<std::string> texts;
  };

  // The file's own or new name, its extension, what the question had said of it, words out of the question.
  bool is_no_folder(const FileMention& mention, const Clue& clue) const {
    const std::string_view text = trim(clue.text);
    const bool has_slash = text.find_first_of("/\\") != text.npos;
    if (clue.key != kAskedKey && !has_slash) {
      const bool is_folder_key = says_folder(clue.key);
      const auto file = files_.named(text);
      if (file && file->file == mention.file && (file->is_exact || !is_folder_key)) return true;
      const std::string extension = to_lower(name_extension(mention.written));
      if (!extension.empty() && (to_lower(text) == extension || to_lower(name_extension(text)) == extension))
        return true;
      if (kDate->find(text)) return true;
    }
    return !text.empty() && is_one_of(kOurWords, reply_key(text)) && !is_known(text);
  }

  void judge_clues(Judged& judged, size_t files) const {
    std::vector<std::string> order;
    std::unordered_map<std::string, Column> columns;
    for (const FileMention* mention : judged.listing) {
      for (const Clue& clue : mention->clues) {
        const auto [found, is_new] = columns.try_emplace(clue.key);
        if (is_new) order.push_back(clue.key);
        Column& column = found->second;
        ++column.count;
        column.known += !clue.text.empty() && is_known(clue.text);
        column.sentences += is_sentence(clue.text);
        column.useless += is_no_folder(*mention, clue);
        column.paths += ends_like_file(*mention, clue.text);
        column.texts.insert(clue.text);
      }
    }
    for (const std::string& key : order) {
      const Column& column = columns.at(key);
      const auto most = [&](size_t count) { return 2 * count > column.count; };
      if (most(column.useless) || is_past(key)) continue;
      const bool is_one = column.texts.size() == 1 && files > 1;
      const Sureness sureness{
          key == kAskedKey,        false,
          says_folder(key),        most(column.known) || (is_one && is_in_wish(*column.texts.begin())),
          !most(column.sentences), column.texts.size() > 1,
          key != kBesideFile,      column.texts.size()};
      if (is_one && !sureness.is_asked && !sureness.is_known) continue;
      if (judged.key.empty() || sureness > judged.sureness) {
        judged.key = key;
        judged.sureness = sureness;
        judged.is_path = most(column.paths);
      }
    }
  }

  // There is one text for each list.
  static bool says_no_more_than_keys(const Judged& judged) {
    std::unordered_map<std::string, std::string_view> texts;
    return std::ranges::all_of(judged.listing, [&](const FileMention* mention) {
      const auto clue = std::ranges::find(mention->clues, judged.key, &Clue::key);
      const std::string_view text = clue == mention->clues.end() ? std::string_view() : clue->text;
      return texts.try_emplace(fmt::format("{}", fmt::join(mention->above, "/")), text).first->second == text;
    });
  }

  // They are folders only where no text is one.
  void judge_keys(Judged& judged, size_t files) const {
    std::unordered_map<std::string, size_t> counts;
    std::unordered_set<std::string> paths;
    size_t keyed = 0;
    for (const FileMention* mention : judged.listing) {
      const std::vector<std::string> names = names_above(*mention);
      if (names.empty() || stays(*mention)) continue;
      ++keyed;
      std::string path;
      for (const std::string& name : std::unordered_set(names.begin(), names.end())) ++counts[name];
      for (const std::string& name : names) path += "/" + name;
      paths.insert(path);
    }
    if (keyed == 0) return;
    std::unordered_set<std::string> shared;
    if (paths.size() > 1) {
      for (const auto& [name, count] : counts)
        if (count == keyed) shared.insert(name);
    }
    size_t known = 0;
    for (const FileMention* mention : judged.listing) {
      const auto folder = folder_above(*mention, shared);
      known += folder && is_known(*folder);
    }
    // "documents" over all of them may mean anything.
    if (paths.size() == 1 && files < files_.size() && is_in_wish(paths.begin()->substr(1))) known = files;
    const Sureness by_keys{false, false,       false, 2 * known > files, true, paths.size() > 1,
                           true,  paths.size()};
    if (!by_keys.differs && !by_keys.is_known) return;
    const Sureness& by_text = judged.sureness;
    const bool is_surer = judged.key.empty() || (!by_text.is_asked && by_keys.is_known && !by_text.is_known);
    const bool is_text_vague = !by_text.says_enough() && (!by_text.differs || !by_text.is_no_sentence ||
                                                          says_no_more_than_keys(judged));
    if (!is_surer && !is_text_vague) return;
    judged.is_by_keys = true;
    judged.shared_keys = std::move(shared);
    judged.sureness = by_keys;
  }

  const FileRefIndex& files_;
  const std::string wish_;
  std::unordered_set<std::string> known_;  // By folder_key(): whole paths, and last names.
};

// The model's own list of new folders.
void know_new_folders(const LooseJson& value, PlanReader& reader) {
  for (const auto& [key, member] : value.members) {
    if (reply_key(key) != "newfolders") {
      know_new_folders(member, reader);
      continue;
    }
    for (const auto& [none, folder] : member.members)
      if (folder.is_text() && !folder.text.empty()) reader.know(without_marks(folder.text));
  }
}

}  // namespace

PlanReply read_plan_reply(std::string_view reply, FileRefIndex& files, const KnownBefore& known) {
  if (trim(reply).empty()) throw UnusableReply("empty response");
  const std::vector<LooseJson> values = loose_values_in_reply(reply);
  if (values.empty()) throw UnusableReply("parse: there is no JSON in it");

  PlanReader reader(files, known);
  for (const LooseJson& value : values) know_new_folders(value, reader);
  PlanReply plan;
  std::unordered_set<size_t> named_later;
  // The last one first: what stands before it may be a draft, and a file has one row.
  for (auto value = values.rbegin(); value != values.rend(); ++value) {
    const ReplyMentions mentions(*value, files);
    plan.unknown += mentions.unknown_files();
    const size_t again = std::ranges::count_if(
        mentions.all(), [&](const FileMention& mention) { return named_later.contains(mention.file); });
    if (2 * again > mentions.all().size()) continue;
    for (const FileMention& mention : mentions.all()) named_later.insert(mention.file);
    PlanReader::Placed found = reader.read(mentions);
    claim_files(found.rows, files);
    for (SortingPlan& row : found.rows) {
      if (row.source_path) continue;
      ++(files.contains(row.file) ? plan.repeated : plan.unknown);
      for (std::string& path : files.unclear(row.file)) plan.unclear.insert(std::move(path));
    }
    std::erase_if(found.rows, [](const SortingPlan& row) { return !row.source_path; });
    for (LeftInPlaceItem& item : found.left)
      item.source_path = files.claim_file_ref(item.file, item.source_path);
    std::erase_if(found.left, [](const LeftInPlaceItem& item) { return !item.source_path; });
    claim_files(found.only_names, files);
    std::erase_if(found.only_names, [](const SortingPlan& row) { return !row.source_path; });
    // People read its name as it is, not as the model wrote it.
    for (SortingPlan& row : found.only_names) row.file = files.name_of(*row.source_path);
    for (SortingPlan& row : found.rows) row.file = files.name_of(*row.source_path);
    for (LeftInPlaceItem& item : found.left) item.file = files.name_of(*item.source_path);
    const auto prepend = [](auto& all, auto& some) {
      all.insert(all.begin(), std::move_iterator(some.begin()), std::move_iterator(some.end()));
    };
    prepend(plan.rows, found.rows);
    prepend(plan.left_in_place, found.left);
    prepend(plan.only_names, found.only_names);
  }
  const auto names_plan = [&] {
    return !find_in_reply(reply, {"sortingPlan", "sorting_plan", "leftInPlace", "left_in_place"}).is_null();
  };
  if (plan.is_empty() && plan.only_names.empty() && plan.unknown == 0 && !names_plan())
    throw UnusableReply("there is no plan in it");
  return plan;
}

}  // namespace quorva
