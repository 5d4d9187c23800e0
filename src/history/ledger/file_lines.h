// The way of every file and folder through the ledger: its moves are one line, and an undo cuts that line.
// All that puts files back, or tells where they are, asks this and decides nothing by itself.
//
//   FileLines lines = FileLines::read(db);
//   const auto step = lines.find(operation.id);
//   lines.now(lines.at(*step).item);   // Where the file lies, as far as the program knows.
//   lines.home(*step);                 // Where it was before, in its folder as that lies today.
//   lines.later(*step);                // What has moved it since and still stands. An undo settles it, too.
//
// The moves of a folder belong to the folder's own line. What lies in it goes along, whether the folder's
// move stands or was taken back. A folder that was removed and made anew has the same path and is another
// one.
//
// A folder that a run has met or moved is known by its identity: where a person has put it since, there it
// is, with all that belongs in it.
//
// Only `read` looks at the disk, for links among the sorted folders and for folders that a person has moved
// since. Meanwhile others can use the database: a disk may take long to answer. Not thread-safe. Reading
// throws DatabaseError.
#pragma once

#include <cstdint>
#include <deque>
#include <filesystem>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <utility>
#include <vector>

#include "db/engine/database.h"
#include "db/ledger/file_operations.h"
#include "db/ledger/renamed_folders.h"
#include "db/ledger/sort_sessions.h"
#include "history/ledger/folder_names.h"
#include "history/ledger/identity.h"

namespace quorva {

class FileLines {
 public:
  using Item = uint32_t;  // A file or a folder, whatever it was called.
  struct Place {          // Never a path: a folder is a thing, too.
    Item folder = 0;      // "/"
    std::string name = {};
    bool operator==(const Place&) const = default;
  };
  struct HashPlace {
    size_t operator()(const Place& place) const {
      return std::hash<std::string>()(place.name) * 31 + place.folder;
    }
  };

  enum class By { kRun, kUndo, kRevert };
  struct Step {  // A row of the ledger.
    std::string id = {};
    std::string_view session = {};  // Kept by these lines.
    By by = By::kRun;
    std::string from = {};  // As the places were called then.
    std::string to = {};
    bool is_folder = false;
    bool is_set_aside = false;  // As a duplicate.
    bool undone = false;        // Of runs alone: only their steps stand or are settled.
    std::optional<int64_t> size = {};
    std::string hash = {};  // Empty when it isn't known. So is the identity. Of folders see folder_sample.h.
    std::string name = {};  // Of the file, also while it waits as "taxes (moving)".
    std::string created_at = {};
    std::string_view identity = {};  // See identity.h. Not kept.
    int64_t number = 0;              // As FileOperation::number.

    Item item = 0;  // The rest is found out by `add`.
    Item from_folder = 0;
    Item to_folder = 0;
    int before = kNone;  // The last step that had led here before this one, and after it.
    int after = kNone;
    bool was_left_standing = false;  // Though its file had gone back.

    OperationKey key() const { return {id, std::string(session), number}; }
    bool stands() const { return by == By::kRun && !undone; }
    bool waits() const;  // For its place, as "taxes (moving)". No person has called it so.
  };
  static constexpr int kNone = -1;

  FileLines();
  static FileLines read(Database& db, const FoundFolders& found = {});

  void add(Step step);  // In the order in which files moved.
  // After the last row: sees by the marks of the rows what a person has moved.
  void follow_marks();

  std::optional<int> find(std::string_view id) const;
  const Step& at(int step) const { return steps_[step]; }
  int count() const { return static_cast<int>(steps_.size()); }
  bool only_renames(int step) const;  // A file, in its folder.
  static std::string_view name_in(std::string_view path) { return path.substr(path.rfind('/') + 1); }
  const std::vector<int>& steps_of(Item item) const { return things_[item].steps; }
  // Before the file got the name of a copy since `step`, as "taxes.txt~". Nothing if it hasn't got one. Then
  // an editor may have saved another file, and that one goes home.
  std::optional<int> last_before_copy(int step, std::string_view name_now) const;

  // Nothing when another file has taken its place since.
  std::optional<std::string> now(Item item) const;
  // Where the last row had left it, if the marks say otherwise: nobody may have marked what came back.
  std::optional<std::string> last_seen(Item item) const;
  int last_step(Item item) const { return things_[item].steps.back(); }  // What brought it there.
  std::string home(int step) const;
  std::string target(int step) const;  // Where the step had led, in its folder as that lies today.
  std::vector<int> later(int step) const;
  std::vector<int> led_to(int step) const;  // The steps from its first place to where this one had led.
  std::vector<int> settled_by(int undo) const;

  // A place where the item has lain, as History shows it.
  struct Visit {
    std::string place;     // Today, in its folder.
    Item folder = 0;       // Another one may have the place of that by now.
    std::vector<int> led;  // The steps that had led there.
  };
  std::optional<Visit> visit(Item item, const std::string& place) const;

  std::optional<Item> item_at(const std::string& path) const;  // That has been moved there.
  std::optional<Item> folder_known_at(const std::string& path) const;
  bool has_standing_steps(Item item) const;
  const std::vector<int>& steps_of_session(std::string_view id) const { return session(id).steps; }
  std::vector<int> standing_steps_of(const std::string& session) const;
  bool stands(std::string_view id) const { return session(id).count_standing > 0; }
  const std::string& undone_at(std::string_view id) const { return session(id).undone_at; }  // As a whole.
  // The run; empty if it is more than one.
  const std::string& undone_by(std::string_view undo) const { return session(undo).parent; }
  void mark_undone(const std::vector<int>& steps);  // Of runs.
  std::optional<Item> file_with(const std::string& identity) const;
  std::optional<Item> folder_with(std::string_view identity) const;
  const std::string* identity(Item file) const {
    return things_[file].identity;
  }  // Null when it isn't known.
  const std::string* last_identity(Item folder) const {
    return things_[folder].identity ? things_[folder].identity : things_[folder].last_identity;
  }
  // That a folder had when a run met it.
  std::optional<uint32_t> own_rights(Item folder) const { return things_[folder].rights; }
  std::string folder_of(std::string_view id) const;  // In which it has worked, as that lies today.
  // As it was called. Empty for none.
  const std::string& folder_then(std::string_view id) const { return session(id).folder; }
  // Folders that are somewhere else, if they are anywhere, by their identities.
  struct LostFolder {
    std::string place = {};    // Where it should be.
    std::string root = {};     // In which it is looked for. Without one it is everywhere.
    bool may_be_gone = false;  // A run was to remove it if it was empty.
  };
  const std::map<std::string, LostFolder>& lost_folders() const { return lost_folders_; }
  // The identities of files from whose places runs took others. An editor may have saved them anew. Or they
  // are elsewhere, and are things of their own: see FoundFolders.
  struct Replaced {
    Item file = 0;
    std::string name = {};  // That it had there.
  };
  const std::map<std::string, Replaced, std::less<>>& replaced_files() const { return replaced_files_; }

  // The same as places. An item belongs where the marks of its rows say. It lies where the last row had left
  // it, which is elsewhere when another folder has the place of its own.
  Item count_items() const { return static_cast<Item>(things_.size()); }
  bool is_folder(Item item) const { return things_[item].is_folder; }
  const Place& belongs(Item item) const { return things_[item].place; }
  const Place& lies(Item item) const {
    return things_[item].last_seen ? *things_[item].last_seen : belongs(item);
  }
  // It came back there while another folder stood in for its own.
  bool is_guest_at(Item folder, const Place& place) const {
    return things_[folder].own_place && things_[folder].last_seen == place;
  }
  // From which its first step had taken it. If that stood in for the folder of its own, that one.
  Place first_place(Item item) const;
  Place home_place(int step) const { return place_in(steps_[step].from_folder, steps_[step].from); }
  Place target_place(int step) const { return place_in(steps_[step].to_folder, steps_[step].to); }

  // "/home/ann/taxes.pdf". `place_of` tells the place of each folder around it.
  template <class PlaceOf>
  static std::string path(const Place& place, PlaceOf place_of) {
    const auto above = [&](const Place* each) { return each->folder ? &place_of(each->folder) : nullptr; };
    size_t length = 0;
    for (const Place* each = &place; each; each = above(each)) length += 1 + each->name.size();
    std::string path(length, '/');
    for (const Place* each = &place; each; each = above(each)) {  // From its end, as an undo asks so often.
      length -= each->name.size();
      path.replace(length, each->name.size(), each->name);
      --length;
    }
    return path;
  }

  // Folders. What a run is recorded to have made may go again; what it has removed comes back.
  std::string path(Item folder) const;
  std::string path(const Place& place) const;
  std::vector<Item> folders_above(Item folder) const;  // With itself, inner ones first.
  // Those that runs have made, and through which these steps of runs had led. One that was moved as a whole
  // goes by its own undo.
  std::vector<std::filesystem::path> left_folders(const std::vector<int>& steps) const;
  bool was_made(Item folder) const { return things_[folder].was_made; }
  bool has_lost_place(Item folder) const;  // To another one.
  std::set<Item> renamed_folders() const;  // Or moved, by a person, since a run had met them.
  // That a run has made a folder, perhaps anew, or has removed it.
  struct Fate {
    std::string_view session;
    int step = 0;  // The next one of that run.
    std::string created_at = {};
    std::optional<uint32_t> removed = {};  // The rights that it had. Without them it was made.
    std::string name = {};                 // That it was given then,
    Item around = 0;                       // in that folder.
  };
  const std::vector<Fate>& fates(Item folder) const { return things_[folder].fates; }  // Oldest first.
  bool was_called(Item folder, std::string_view name) const;  // By a run that had made it.
  // The folder is younger than that run: a copy, as on a new disk, and so are its files.
  bool was_copied_since(int step, Item folder) const;
  // A run has removed it since it was seen last. If it is there, it was made anew where it belongs.
  bool is_another_by_now(Item folder) const;

 private:
  using Places = std::unordered_map<Place, Item, HashPlace>;
  struct HashText : std::hash<std::string_view> {
    using is_transparent = void;
  };
  template <class Value>
  using ByText = std::unordered_map<std::string, Value, HashText, std::equal_to<>>;
  using Identities = ByText<Item>;
  struct Thing {
    Place place = {};
    bool is_folder = false;
    bool is_lost = false;
    bool was_made = false;
    std::optional<uint32_t> removed = {};  // The rights that it had.
    std::optional<uint32_t> rights = {};   // When a run met it last. An undo may have made it again since.
    std::vector<Fate> fates = {};
    std::optional<Place> last_seen = {};
    std::optional<Place> own_place = {};         // Of one that came back where another stands in for its own.
    std::string made_as = {};                    // By an undo that had made it again since.
    std::optional<Item> first_folder = {};       // Its own, if it lay in another one before its first step.
    std::optional<Item> beneath = {};            // A folder that had this place before, and is gone.
    const std::string* identity = nullptr;       // Where it is known by it.
    const std::string* last_identity = nullptr;  // Of a folder that is gone.
    std::vector<int> steps = {};
    int top = kNone;  // The last step that has led to where it is.
  };
  struct Made {
    Item folder = 0;
    Fate fate;
    bool is_sure = false;  // Else it may be an older one of that name.
  };
  struct Note {  // Another folder may have had that name before.
    std::string name;
    std::string identity;
    bool was_made = false;  // Else it was met.
  };
  struct Session {
    std::string folder;
    std::string folder_identity;
    std::string parent;
    std::string began;
    std::string undone_at;                   // With all its files.
    std::string last_row_at;                 // Or when it began.
    ByText<std::vector<Made>> made_folders;  // One may have moved away, and another was made.
    FolderRights removed_folders;
    std::multimap<std::string, Note> notes;               // Of later rows, by when the run went on.
    RenamedFolders met_folders = {};                      // Of which it has not met any file yet.
    std::map<std::string, int, std::less<>> met_by = {};  // Which of its steps.
    RenamedFolders made_again = {};
    std::vector<int> steps = {};
    int count_standing = 0;
  };

  // A folder is known by its identity, whatever a person calls it and wherever they put it.
  struct Sighting {
    int step = 0;  // By which a run had met or moved it.
    Item folder = 0;
    Place place = {};
  };
  struct Renamed {  // By a person, since it was seen last.
    std::string path;
    std::string identity;
    int last_seen = 0;
    bool is_there = false;  // Else it was called so for a while.
    auto operator<=>(const Renamed&) const = default;
  };
  // Since when another one has the old place of each, if one does.
  using AllRenamed = std::map<Renamed, std::string>;
  static FileLines read(const Connection& db, const FolderNames& names, const FoundFolders& found,
                        AllRenamed renamed, std::set<std::string, std::less<>> others);
  static void take_notes(Session& session, const std::string& time);
  void meet_folders(Session& session, const Step& step);
  void meet_folder(Session& session, std::string_view path);
  Item unless_replaced(Item folder, std::string_view identity);
  void see_empty_ones(Session& undo);
  std::optional<Item> put_made_again(Session& undo, std::string_view path);
  void see_folder(Item folder, std::string_view identity);
  void find_renamed_folders(Database& db, const FoundFolders& found);
  std::string end_of_run(int step, const std::string& born) const;
  Item let_renamed_leave(Item folder);
  std::optional<Item> renamed_to(std::string_view path, const Place& place) const;

  const Session& session(std::string_view id) const;
  Places& places(bool is_folder) { return is_folder ? folders_ : files_; }
  Place place_at(std::string_view path);
  static Place place_in(Item folder, const std::string& path);
  Item folder_at(std::string_view path);
  std::optional<Item> look_up(const Places& places, const std::string& path) const;
  Item add_thing(const Place& place, bool is_folder);
  Item item_that_leaves(const Step& step, const Place& from);
  Item whose_content_lies_at(const Step& step, const Place& from, Item file);
  bool has_own_way(const Step& step, Item file);
  std::optional<Item> folder_by_any_name(const std::string& path) const;
  void note_left();
  std::optional<Item> moved_by_hand(const Step& step);
  void identify(Item item, std::string_view identity);
  int top_after(const Thing& thing, const Step& step) const;
  void put(Item item, const Place& place);
  void leave(Item item);
  bool put_beside(Item item, const Place& place);
  void put_folder(Item folder, const std::string& path);
  void put_renamed(Item folder, const Place& place);
  void put_seen_folder(Item folder, const std::string& path);
  bool lies_in(Item folder, Item outer) const;
  void note_folders(Session& session, const Step& step);
  void note_removed_empty_folders(const std::string& id, Session& session);

  std::deque<Thing> things_;  // The first one is the root, the second holds paths of other systems.
  Places files_;
  Places folders_;
  std::deque<Step> steps_;  // They never move: others point to their ids.
  std::unordered_map<std::string_view, int> by_id_;
  FolderNames names_;
  // By the place, what runs have taken from there: of the first steps, as few undos ask for it.
  std::unordered_map<std::string, std::vector<int>> left_;
  std::unordered_map<Place, std::vector<int>, HashPlace> left_places_;  // The same, in folders by any name.
  std::unordered_map<std::string, std::vector<int>> left_contents_;     // And by their content.
  int left_known_ = 0;
  ByText<Session> sessions_;
  std::string_view running_ = {};  // Whose step is added.
  Identities files_by_identity_;
  std::map<std::string, Replaced, std::less<>> replaced_files_;
  std::set<std::string, std::less<>> others_;  // Of these.
  Identities folders_by_identity_;
  std::map<std::string, Sighting, std::less<>> last_seen_;  // Folders, by their identities.
  AllRenamed renamed_;
  std::set<std::string, std::less<>> old_names_;  // Of these, wherever runs had met them.
  std::map<std::string, LostFolder> lost_folders_;
  std::set<std::string, std::less<>> gone_;  // Folders that undos have removed, by their identities.
  std::map<std::string, uint32_t, std::less<>> rights_;  // Of folders, by the same.
  ByText<Item> known_folders_;                           // Until a folder moves.
};

// "report (restored).pdf", then "report (restored 2).pdf": for what comes back to a taken place.
std::filesystem::path restored_name(const std::filesystem::path& place, int number);
bool is_restored_name(const std::filesystem::path& path,
                      const std::filesystem::path& place);  // Of any number.
// "taxes (moving).pdf", or "taxes (moving 2).pdf": of what waits for its place.
bool is_name_aside(std::string_view name, std::string_view own);
// How a file may have been called before an editor kept it as a copy: "taxes.txt~", "taxes.bak". None if
// `name` is that of no copy. `own` is what it was called last.
std::set<std::string> names_before_copy(std::string_view name, std::string_view own);
bool is_kept_copy(std::string_view name, std::string_view own);  // Of that file.

}  // namespace quorva
