/*
 * Keeps the index in step with files that were moved, renamed or deleted elsewhere. Files unknown
 * at their places are matched by size and hash with indexed contents whose files are gone or
 * replaced, then paired one to one, and the rows are carried over to the new paths. Forgetting is
 * separate: it removes rows whose files are missing, and because this gives up what a move could
 * still claim, following should come first. All of it rests while content analysis is off, and a
 * database error leaves the rest as it was.
 */
#include "knowledge/reading/moved_files.h"

#include <algorithm>
#include <cerrno>
#include <map>
#include <optional>
#include <set>
#include <span>
#include <unordered_map>
#include <utility>
#include <vector>

#include "base/log.h"
#include "db/index/file_graph.h"
#include "db/index/file_index.h"
#include "documents/text/readable_types.h"
#include "files/move/running_operations.h"
#include "files/paths/drives.h"
#include "files/paths/skip_rules.h"
#include "files/read/walk.h"
#include "knowledge/reading/permission.h"
#include "knowledge/reading/reading_memory.h"

namespace quorva {
namespace {

constexpr size_t kChangedAtOnce = 500;  // Others wait for the database meanwhile.

// Tells files that were moved or deleted from those on a drive that isn't connected.
class MissingFiles {
 public:
  explicit MissingFiles(Database& database) : database_(database) {}

  bool contains(const std::string& path) {
    // Only "no such file" and "not a folder" prove that a file is gone. Other errors, such as a
    // lack of permission, prove nothing. errno must be read directly after the failed call.
    if (file_facts(path) || (errno != ENOENT && errno != ENOTDIR)) return false;
    // The drive is asked about once for each folder, and the answer holds as long as this object
    // lives. Whoever needs a fresh one makes a new object.
    const auto [folder, is_new] = is_away_.try_emplace(path.substr(0, path.rfind('/') + 1));
    if (is_new) folder->second = is_drive_away(database_, folder->first);
    return !folder->second;
  }

 private:
  Database& database_;
  std::unordered_map<std::string, bool> is_away_;  // By folders.
};

// Also those that are mounted below it.
class SeenDrives {
 public:
  explicit SeenDrives(Database& database) : database_(database) {}

  void remember(const std::string& folder) {
    const auto facts = file_facts_behind_links(folder);
    // The insert succeeds only for the first folder met on a volume, so a walk over thousands of
    // folders remembers each drive once.
    if (facts && volumes_.insert(facts->volume).second) remember_drive_of(database_, folder);
  }

 private:
  Database& database_;
  std::set<uint64_t> volumes_;
};

struct LeftContent {
  std::string path;
  std::string hash;
  int64_t mtime = 0;
};

// The end of a path from its so-manieth last name on, or its beginning with so many names.
using PartOf = std::optional<std::string_view> (*)(std::string_view path, size_t names);

std::optional<std::string_view> folder_of(std::string_view path, size_t) {
  return path.substr(0, path.rfind('/'));
}

// Of "/a/b/c.txt", one name gives "/c.txt", two give "/b/c.txt", three the whole path, and four
// nothing. The slash in front makes sure that whole names are compared.
std::optional<std::string_view> last_names(std::string_view path, size_t names) {
  size_t begin = path.size();
  for (; names > 0; --names) {
    if (begin == 0 || begin == path.npos) return std::nullopt;
    begin = path.rfind('/', begin - 1);
  }
  return begin == path.npos ? std::nullopt : std::optional(path.substr(begin));
}

// Of "/a/b/c.txt", one name gives "/a", two give "/a/b", and three nothing, since the file's own
// name doesn't count. No names give an empty part, which all paths share.
std::optional<std::string_view> first_names(std::string_view path, size_t names) {
  size_t end = 0;
  for (; names > 0; --names) {
    end = path.find('/', end + 1);
    if (end == path.npos) return std::nullopt;
  }
  return path.substr(0, end);
}

// Says which of several files with one content is which. First come those that were renamed in their folder,
// then those whose paths agree in most names: from their ends, and then from their beginnings.
class SameContent {
 public:
  std::vector<std::string> gone;
  std::vector<std::string> found;

  void pair_up(std::vector<MovedFile>& moves) {
    size_t deepest = 0;
    for (const std::string& path : found) deepest = std::max<size_t>(deepest, std::ranges::count(path, '/'));
    // With one file on each side there is nothing to choose. The last loop then runs once, with no
    // names, and pairs them.
    if (gone.size() == 1 && found.size() == 1) deepest = 0;
    pair_by(folder_of, 0, moves);
    for (size_t names = deepest; names > 0; --names) pair_by(last_names, names, moves);
    // Counts one too high because an unsigned number can't go below zero. The last round, with no
    // names, pairs whatever is left until one side is used up; files found beyond that are new
    // copies.
    for (size_t names = deepest + 1; names > 0; --names) pair_by(first_names, names - 1, moves);
  }

 private:
  void pair_by(PartOf part_of, size_t names, std::vector<MovedFile>& moves) {
    if (gone.empty() || found.empty()) return;
    // The keys are views into the strings of `gone`, which must therefore stay as it is until the
    // matching is done.
    std::multimap<std::string_view, size_t> places;
    for (size_t place = 0; place < gone.size(); ++place) {
      if (const auto part = part_of(gone[place], names)) places.emplace(*part, place);
    }
    std::vector<size_t> paired;
    std::erase_if(found, [&](const std::string& path) {
      const auto part = part_of(path, names);
      const auto match = part ? places.find(*part) : places.end();
      if (match == places.end()) return false;
      moves.push_back({gone[match->second], path});
      paired.push_back(match->second);
      places.erase(match);
      return true;
    });
    // From the highest place down, so that erasing one doesn't shift the others: for 1 and 3, the
    // 3 goes first.
    std::ranges::sort(paired, std::greater());
    for (const size_t place : paired) gone.erase(gone.begin() + static_cast<ptrdiff_t>(place));
  }
};

// The files that the index doesn't know at their places, with those whose contents they have: gone ones, and
// such whose names others have now.
class MovedFiles {
 public:
  explicit MovedFiles(Database& database) : database_(database), gone_(database) {}

  void look_at(const std::string& path) {
    // Empty files all have the same content, which would tie together files that have nothing in
    // common.
    const auto details = file_details(path);
    if (!details || details->size == 0 || details->size > kLargestReadFile || details->is_cloud_placeholder ||
        is_indexed(database_, {path, details->modified, details->size}))
      return;
    const std::vector<LeftContent>& left = contents_left_with(details->size);
    // Reading a whole file is costly, so it is hashed only when the index has a left content of
    // just this size.
    const auto hash = left.empty() ? std::nullopt : file_content_hash(path);
    if (!hash) return;
    SameContent& same = contents_[{details->size, *hash}];
    // The gone files are filled in once for each content. Doing it again for a second find would
    // offer them twice.
    if (same.found.empty()) {
      for (const LeftContent& content : left) {
        if (content.hash == *hash) same.gone.push_back(content.path);
      }
    }
    same.found.push_back(path);
  }

  std::vector<MovedFile> moves() {
    std::vector<MovedFile> moves;
    for (auto& [content, same] : contents_) same.pair_up(moves);
    // Dropping one move can take away the reason for another. Say b was edited and the moves are b
    // to a and a to c, with a replaced as well: the first goes because nothing took the name b,
    // and then a to c goes because a is no longer taken.
    while (drop_copies(moves)) {
    }
    return moves;
  }

 private:
  const std::vector<LeftContent>& contents_left_with(uint64_t size) {
    // Looked up once for each size. The reference handed out stays valid, as the map doesn't move
    // its values when it grows.
    const auto [known, is_new] = left_by_size_.try_emplace(size);
    if (!is_new) return known->second;
    known->second = Connection(database_).all(
        "SELECT file_path, content_hash, mtime_epoch FROM file_index"
        " WHERE file_size = ? AND content_hash IS NOT NULL "
        "ORDER BY file_path",
        [](const Row& row) {
          return LeftContent{row.text(0), row.text(1), row.integer(2)};
        },
        size);
    std::erase_if(known->second, [&](const LeftContent& content) {
      const auto facts = file_facts(content.path);  // Most are as they were, and there may be thousands.
      // FileState turns the time into the form in which the index holds it, so that the two can be
      // compared.
      if (facts && facts->size == size && FileState("", facts->modified, size).mtime == content.mtime)
        return true;
      if (gone_.contains(content.path)) return false;
      if (indexed_content(database_, content.path) != IndexedContent::kOutdated) return true;
      replaced_.insert(content.path);
      return false;
    });
    return known->second;
  }

  // A file that was only edited keeps what is known of it, though a copy of its earlier content is found. It
  // gives that away when a known file has taken its name. Answers whether there were such copies.
  bool drop_copies(std::vector<MovedFile>& moves) const {
    std::set<std::string_view> taken;
    for (const MovedFile& move : moves) taken.insert(move.to);
    std::vector<MovedFile> kept;
    for (const MovedFile& move : moves) {
      // Two files that swapped their names both stay in, since each has taken the name of the
      // other.
      if (!replaced_.contains(move.from) || taken.contains(move.from)) kept.push_back(move);
    }
    const bool has_dropped = kept.size() < moves.size();
    moves = std::move(kept);
    return has_dropped;
  }

  Database& database_;
  MissingFiles gone_;
  std::unordered_map<uint64_t, std::vector<LeftContent>> left_by_size_;
  std::set<std::string> replaced_;  // Whose files are there, with other contents.
  std::map<std::pair<uint64_t, std::string>, SameContent> contents_;
};

template <class Item, class Change>
void change_index(Database& database, std::span<const Item> items, const Run& run, Change change) {
  // 1200 items make transactions of 500, 500 and 200. A stop takes effect between them, so what
  // was committed stays and no portion is left half done.
  for (size_t begin = 0; begin < items.size() && !run.stopped(); begin += kChangedAtOnce) {
    const Connection db(database);
    const std::string now = time_text(wall_now());
    db.transaction([&] {
      for (const Item& item : items.subspan(begin, std::min(kChangedAtOnce, items.size() - begin)))
        change(db, item, now);
    });
  }
}

// Takes its own copy of the moves, because it changes where they start while it works. `waiting`
// points into that copy, so the list must not grow or be reordered.
void follow(Database& database, std::vector<MovedFile> moves, std::string_view space_id, const Run& run) {
  std::unordered_map<std::string, MovedFile*> waiting;  // By where their rows lie.
  for (MovedFile& move : moves) waiting.emplace(move.from, &move);
  const auto rekey = [&](const Connection& db, const MovedFile& move, const std::string& now) {
    waiting.erase(move.from);
    // Another file that still has to move may have its row at the target. The two rows then change
    // places, and the other move starts from where its row now lies. For a to b and b to a, the
    // first exchange settles both, and the second move becomes a to a.
    const auto next = waiting.extract(move.to);
    if (!next) {
      rekey_file_in_graph(db, move.from, move.to, now);
      return rename_indexed_path(db, move.from, move.to);
    }
    exchange_files_in_index(db, move.from, move.to, now);
    next.mapped()->from = move.from;
    waiting.emplace(move.from, next.mapped());
  };
  change_index<MovedFile>(
      database, moves, run, [&](const Connection& db, const MovedFile& move, const std::string& now) {
        // Somebody else may have followed it meanwhile.
        const auto version = indexed_file_version(db, move.from);
        const auto facts = file_facts(move.to);
        if (!version || !facts) return;
        // When both are equal, an earlier exchange has already brought the row here, and only its
        // time and size are brought up to date.
        if (move.from != move.to) rekey(db, move, now);
        const FileState file(move.to, facts->modified, facts->size);
        // The version is carried over from the old place, so the file counts as read to the same
        // degree as before.
        upsert_indexed_file(db, move.to, space_id, file.mtime, file.size, version->extraction_version);
      });
}

// Answers what `work` has noted down when it fails, too.
template <class List, class Work>
List noted(Database& database, Work work) {
  List list;
  try {
    if (is_content_analysis_enabled(database)) work(list);
  } catch (const DatabaseError& error) {
    log_warn("[moved-files] the index keeps old places: {}", error.what());
  }
  return list;
}

}  // namespace

std::vector<MovedFile> follow_moved_files(Database& database, const std::string& folder,
                                          std::string_view space_id, const Run& run) {
  return noted<std::vector<MovedFile>>(database, [&](std::vector<MovedFile>& moves) {
    MovedFiles files(database);
    SeenDrives drives(database);
    drives.remember(folder);
    walk(folder, {}, [&](const WalkEntry& entry) {
      if (run.stopped()) return WalkStep::kStop;
      if (entry.error || entry.name().starts_with('.')) return WalkStep::kSkip;
      if (entry.kind == FileKind::kFolder) drives.remember(entry.path.native());
      if (entry.kind == FileKind::kFile) files.look_at(entry.path.native());
      return WalkStep::kOn;
    });
    moves = files.moves();
    // Passes a copy, so the caller gets the places where the files really were, not those in
    // between.
    follow(database, moves, space_id, run);
    if (!moves.empty()) log_info("[moved-files] {} files were found at new places", moves.size());
  });
}

// Answers whether the file was recognised as a moved one. A copy of what a merely edited file held
// before is not, as no other move here could have taken that file's name.
bool follow_moved_file(Database& database, const std::string& path, std::string_view space_id) {
  return !noted<std::vector<MovedFile>>(database, [&](std::vector<MovedFile>& moves) {
            MovedFiles files(database);
            files.look_at(path);
            moves = files.moves();
            follow(database, moves, space_id, Run());
          }).empty();
}

std::vector<std::string> forget_gone_files(Ingestion& ingestion, const std::string& folder, const Run& run) {
  Database& database = ingestion.database();
  return noted<std::vector<std::string>>(database, [&](std::vector<std::string>& gone) {
    // If the folder itself can't be found, nothing can be said about the files in it, and all of
    // them stay known.
    if (!file_facts_behind_links(folder)) return;
    MissingFiles gone_files(database);
    std::vector<std::string> known = known_paths_below(database, folder);
    std::erase_if(known,
                  [&](const std::string& path) { return run.stopped() || !gone_files.contains(path); });
    // A new object, because the first one would repeat its remembered answers about the drives.
    // Only files missing in both rounds are forgotten.
    MissingFiles still_gone(database);  // The drive may have been pulled out meanwhile.
    std::erase_if(known, [&](const std::string& path) { return !still_gone.contains(path); });
    if (are_files_moving()) return;  // The index follows those at the end.
    gone = std::move(known);
    change_index<std::string>(database, gone, run,
                              [&](const Connection& db, const std::string& path, const std::string& now) {
                                ingestion.left_cards().keep(db, path);
                                forget_file_in_index(db, path, now);
                              });
    if (!gone.empty()) log_info("[moved-files] forgot {} files that are gone", gone.size());
  });
}

}  // namespace quorva
