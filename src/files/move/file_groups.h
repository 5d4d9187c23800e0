// Files that belong together, such as a photo and its edits: "IMG_5.jpg", "IMG_5.xmp". They are known by
// their names and by lying side by side, so whatever moves or renames one of them asks here:
//
// - What belongs to a file goes along, and stays when it stays. Subtitles, checksums and the like may be sent
//   elsewhere, but never a photo's edits or a part of a map.
// - All of them get one name and one number, "IMG_5 (1)", that is free for each. It is not free where another
//   file would seem to own them, or they would seem to belong to it.
//
// Folders are read once, when something in them is asked for. From then on this follows the planned moves, so
// the next rule or row finds the files where the last has put them. Nothing is changed. Not thread-safe.
#pragma once

#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "os/folder_listings.h"

namespace quorva {

class FileGroups {
 public:
  using Path = std::filesystem::path;
  using IsFree = std::function<bool(const Path& place)>;
  // What is known of files that were moved earlier, so that a raw photo, its JPEG and their edits find each
  // other, whichever comes first.
  struct Past {
    std::function<std::vector<Path>(const Path& file)>
        places_of;  // Before each of its moves, the last first.
    std::function<bool(const Path& photo, const Path& other)> are_one_photo;
    std::function<bool(const Path& photo, const Path& other)> are_surely_two;
  };

  FileGroups() = default;
  explicit FileGroups(const std::vector<Path>& files);  // As if there were no others. Asks no disk.

  std::optional<Path> owner_of(const Path& file);
  std::vector<Path> companions_of(const Path& file);
  // Otherwise whatever takes its place would get the edits of another photo, or that one would get these.
  bool stands_alone(const Path& file) { return !owner_of(file) && relatives_of(file).empty(); }

  bool may_have_relatives(const std::string& file);  // Without a closer look. Most files have none.

  // Whether the file and its companions can have that name there. `is_free` tells of single names, and
  // `there` of the folders as they will be, if this one doesn't follow the moves.
  bool can_lie_at(const Path& file, const Path& place, const IsFree& is_free) {
    return can_lie_at(file, place, is_free, *this);
  }
  bool can_lie_at(const Path& file, const Path& place, const IsFree& is_free, FileGroups& there);
  // The wanted place, or that with a number, as `find_free_name` answers it. Subtitles that move without
  // their film are numbered like it, "Film (1).en.srt", and whoever comes later gets the number of the first.
  // `on_disk` is where the file lies before all planned moves.
  std::optional<Path> find_place(const Path& file, const Path& on_disk, const Path& wanted,
                                 const IsFree& is_free, FileGroups& there, int* last_number);

  void move(const Path& from, const Path& to);
  bool take(const Path& file);  // False when there is none.
  void put(const Path& file, const Path& origin);
  void note_origin(const Path& file, const Path& origin) { origins_.insert_or_assign(file, origin); }
  void ask_for_past(Past past) { past_ = std::move(past); }
  void read_by(FolderListings* listings) { listings_ = listings; }  // That outlive this and its copies.
  void note_companion(const Path& origin, const Path& place);       // It has moved without its file.

 private:
  struct Folder {
    using Names = std::unordered_multimap<std::string, std::string>;
    std::optional<std::string> only = {};   // With which the names begin that are known, if not all are.
    std::unordered_set<std::string> names;  // Of the files in it.
    Names companions;                       // By how their files can be called.
    mutable std::optional<Names> files = {};
    const Names& files_by_companion() const;  // By how those can be called. Made when somebody asks.
    void add(const std::string& name);
    bool remove(const std::string& name);  // False when there is no such file.
    std::vector<std::string> files_of(const std::string& companion) const;  // The likeliest first.
    std::vector<std::string> companions_of(const std::string& file) const;  // Perhaps also of others.
  };
  const Folder& folder_around(const std::string& file);
  Folder& folder_to_change(const std::string& file);
  std::vector<Path> relatives_of(const Path& file);
  bool meets_strangers(const Path& file, const Path& place, FileGroups& there);
  bool were_together(const Path& companion, const Path& file) const;  // By their origins.
  bool are_one_photo(const Path& photo, const Path& other, const FileGroups& there) const;
  bool meets_another_photo(const Path& file, const Path& place, FileGroups& there) const;
  bool meets_another_group(const Path& file, const Path& place, FileGroups& there);
  std::optional<Path> place_of_relatives(const Path& owner, const Path& wanted);
  Path origin_of(const Path& file) const;

  std::optional<Past> past_;
  FolderListings* listings_ = nullptr;
  std::unordered_map<std::string, std::shared_ptr<Folder>> folders_;  // Copies of this share what they can.
  std::unordered_map<std::string, std::string>
      origins_;  // Of the files that have moved, by their new places.
  // Companions that have moved, by what their files could be called there.
  std::unordered_multimap<std::string, std::pair<Path, Path>> gone_ahead_;  // From where to where.
};

// Where the file's companion shall lie when that one goes to `place`.
std::filesystem::path place_beside(const std::filesystem::path& companion, const std::filesystem::path& file,
                                   const std::filesystem::path& place);

// --- Many moves at once ---

struct WantedMove {
  std::string from, to;  // Paths as texts, which take a fifth of the memory.
  enum class Number { kIfTaken, kBesideEqualNames, kNever };
  Number number = Number::kIfTaken;  // Or only where others of the list want the same name.
};

struct JointMove {
  std::filesystem::path from, to;
  std::optional<size_t> wanted;           // Its place in the list, if it was there.
  std::filesystem::path with = {};        // The file to which it belongs, which goes right before it.
  std::filesystem::path stays_with = {};  // Or that one doesn't move, so it can't.
  bool is_free = false;                   // `to`. Otherwise the file stays, or nothing else is free.
  bool may_become_free = false;           // It belongs to nobody, and only its own name is taken.
  bool is_numbered = false;               // The wanted name was not.

  // Whether the file that it belongs to has gone.
  std::function<bool()> may_move() const;
};

struct JointRules {
  std::unordered_set<std::string> leaving = {};  // Paths that will be free, beside those of the list.
  // What belongs to a file and isn't in the list: all of it goes along, or only what is worthless alone.
  bool takes_all = true;
  bool may_be_apart =
      true;  // What is in the list may go elsewhere than its file, if it isn't worthless then.
};

// Where they go, what belongs together side by side. One may get the place that a later one leaves: whoever
// makes the moves lets that one go first.
std::vector<JointMove> plan_jointly(const std::vector<WantedMove>& moves, JointRules rules = {});

}  // namespace quorva
