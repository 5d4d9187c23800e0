// The one way in which the program moves people's files. A LedgerRun is one entry of History: the row of
// each file is stored before the file moves, and taken back when it cannot. Whenever the program is killed,
// History knows every file that moved: the ledger is a write-ahead log.
//
//   LedgerRun moves(db, {.id = random_uuid(), .folder = folder, .prompt = "Sort by year"});
//   moves.move_all(planned, run, [&](size_t i, const LedgerMoveResult& result) { ... });
//   const LedgerRun::Summary done = moves.close();
//   if (run.stopped()) rollback_session_via_undo(db, done.session_id);   // history/undo/undo_session.h
//
// Missing folders are made, and go again when they stay empty. A run that moved nothing leaves no entry. The
// entry is closed on every way out, also by an exception. Whoever uses this has first taken a place in
// files/move/running_operations.h.
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <system_error>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "base/clock.h"
#include "base/phrase.h"
#include "base/task.h"
#include "db/engine/database.h"
#include "db/ledger/renamed_folders.h"
#include "db/ledger/sort_sessions.h"
#include "files/read/fingerprint.h"
#include "history/ledger/moved_items.h"
#include "os/file_facts.h"

namespace quorva {

// For whoever opens a LedgerRun and must give up when that fails.
inline constexpr Phrase kNotRecorded{
    "history.not_recorded", "This could not be recorded in Activity, so nothing was moved: {cause}",
    Fixed("Could not record this in History, so nothing was moved: {cause}")};
inline constexpr Phrase kNoEntryToContinue{"history.no_entry_to_continue",
                                           "Activity has no entry to go on with.",
                                           Fixed("History has no entry to go on with.")};
inline constexpr Phrase kEntryInUse{"history.entry_in_use",
                                    "Another run is still working on this entry of Activity.",
                                    Fixed("Another run is still working on this entry of History.")};

// Why one move failed, where it wasn't the system.
inline constexpr Phrase kMoveNotRecorded{"history.move_not_recorded", "Activity cannot record it: {cause}",
                                         Fixed("History cannot record it: {cause}")};
inline constexpr Phrase kNameNotRecorded{"history.name_not_recorded",
                                         "Activity cannot record a name with such characters",
                                         Fixed("History cannot record a name with such characters")};
inline constexpr Phrase kFolderToOtherDisk{"history.folder_to_other_disk",
                                           "Folders cannot be moved to another disk"};
inline constexpr Phrase kTargetDriveAway{"history.target_drive_away",
                                         "The drive of that folder is not connected"};
inline constexpr Phrase kTargetGone{"history.target_gone",
                                    "{folder} was moved, renamed or deleted, or its drive is not connected"};

inline constexpr std::string_view kRestoreSessionPrefix = "restore-all-";  // Of the id of each such entry.

struct LedgerMove {
  std::filesystem::path from;  // A file, a link or a whole folder.
  std::filesystem::path to;
  enum class IfTaken { kFreeName, kFail, kReplace };
  IfTaken if_taken = IfTaken::kFreeName;  // "report (1).pdf"
  std::string name = {};                  // For History; without one it is the name that the file had.
  std::function<bool()> may_move = {};    // Asked right before it moves.
  std::optional<FileFacts> seen = {};     // What that has just seen at `from`, if it has looked.
  std::optional<ContentFingerprint> content = {};  // If it has just been read.
  std::optional<std::string> rule_mark = {};       // See PendingFileOperation.
  bool is_free = false;     // `to`, as has just been seen. What comes there meanwhile is never replaced.
  bool goes_along = false;  // With the one before it, as a photo's edits do: no stop comes between them.
};

struct LedgerMoveResult {
  enum class State {
    kMoved,
    kAlreadyThere,  // Both paths name the same file. Nothing was done.
    kFailed,        // The file is where it was.
    kNotAllowed,    // So it is here: `may_move` said no.
  };
  State state = State::kMoved;
  std::filesystem::path place;  // Where it is now.

  // Of a failure:
  enum class Step { kRecord, kMakeFolder, kMove };
  Step step = Step::kMove;
  std::error_code error = {};  // What the system said, if it was the system.
  Sentence reason = {};        // "Permission denied"
};

class LedgerRun {
 public:
  struct Entry {
    std::string id;
    std::filesystem::path folder;
    std::optional<std::string> prompt;
    std::string operation = "move";  // The kind of its rows, see db/ledger/file_operations.h.
    bool continues = false;          // History has an entry of that id, and this run goes on with it.
    bool is_part = false;            // More runs may follow, and the entry stays open until `end_parts`.
    // That this run never makes anew, nor anything within: one that is missing has only another name, or will
    // be back. For runs that nobody has begun, the watched ones.
    std::vector<std::string> lasting_folders = {};
  };
  // Throws Error when History can't be written: then nothing may move.
  LedgerRun(Database& db, const Entry& entry);

  // A kill between two parts leaves an entry that was cut off, and so does a run that was stopped. Never
  // fails: the next start closes it, too.
  static void end_parts(Database& db, const std::string& session_id, const Run& run);

  // What puts files back has entries of its own kinds.
  static LedgerRun undo(Database& db, const std::string& session_id);
  static LedgerRun restore(Database& db, const std::filesystem::path& folder, int64_t changes,
                           bool is_of_folder = false);  // Else of everything.
  static LedgerRun revert(Database& db, const std::filesystem::path& file);

  LedgerRun(const LedgerRun&) = delete;
  LedgerRun& operator=(const LedgerRun&) = delete;
  ~LedgerRun();

  const std::string& session_id() const { return id_; }

  LedgerMoveResult move(const LedgerMove& move, const Run& run = {});

  // In this order, until the run is stopped. Tells the result of each before the next one moves. Much faster
  // than one by one, because the rows of so many wait for the disk together:
  static constexpr size_t kMovesAtOnce = 5000;
  using AfterEach = std::function<void(size_t index, const LedgerMoveResult& result)>;
  void move_all(const std::vector<LedgerMove>& moves, const Run& run, const AfterEach& after_each);

  // The person has moved something meanwhile, so folders of the same names may be others from now on. Whoever
  // reads the ledger then finds no row of what did not move.
  void begin_anew();

  // Folders of the person go when the run has left them empty. Answers how many went. Their undo first makes
  // them again with the rights that they had.
  uint32_t remove_left_folders(const std::vector<std::filesystem::path>& folders);
  // Without `rights` it is made for what goes into it, and lets nobody in who couldn't open it before.
  // `before` is the identity that it had, if that is known.
  void make_folder_again(const std::filesystem::path& folder, std::optional<uint32_t> rights,
                         const std::string* before, std::optional<uint32_t> had_rights = {});
  // What these moves make anew under its old name lets nobody in who couldn't open it before.
  void keep_rights_of_folders(const std::vector<LedgerMove>& moves);
  // Whoever has looked for them tells by their paths where they are, before anything moves out of them.
  void know_folders(const RenamedFolders& identities);
  void note_gone(const std::string& identity);  // Of a folder that it has removed.

  struct Summary {
    std::string session_id;
    uint32_t moved = 0;
    bool has_entry = false;                                   // In History.
    std::vector<std::filesystem::path> created_folders = {};  // That are still there, outer ones first.
    int64_t duration_ms = 0;
    std::string left_open = {};  // Why the entry could not be closed, which the next start will do.
  };
  // Nothing moves after this. An undo tells how many files it has put back, and how many of these are
  // folders: some move more than once on their way, and others only make room. One that isn't closed counts
  // as interrupted, and the person can finish it later.
  Summary close(std::optional<int64_t> files = std::nullopt, std::optional<int64_t> folders = std::nullopt);

 private:
  enum class Kind { kNew, kContinued, kContinuedAfterUndo, kUndo, kRevert };
  LedgerRun(Database& db, Kind kind, std::string id, std::string operation,
            std::filesystem::path folder = {});
  static Kind open_entry(Database& db, const Entry& entry);

  struct Row;
  struct Group;
  static Group plan_group(const std::vector<LedgerMove>& moves, size_t begin, const Run& run);
  static Row plan(const LedgerMove& move, Group& group);
  static std::optional<std::filesystem::path> free_name(const LedgerMove& move, const Group& group,
                                                        int* last_number = nullptr);
  static void take_fingerprints(Group& group, const Run& run);
  void refuse_drives_away(Group& group);
  void write_ahead(Group& group);
  std::optional<LedgerMoveResult> carry_out(Row& row, const Group& group, const Run& run);
  std::optional<std::string> missing_lasting_folder(const std::filesystem::path& folder) const;  // Around it.
  [[nodiscard]] std::error_code make_folder(const std::filesystem::path& folder,
                                            std::optional<uint32_t> rights = {});
  void meet_folders(const std::vector<std::filesystem::path>& files, RenamedFolders& met);
  void note_made(const std::filesystem::path& folder);
  std::string note_of(std::string_view kind, const std::string& identity) const;
  void give_up_waiting_rows();
  void remove_stale_rows();
  Summary end(std::optional<int64_t> files, bool is_whole);
  void write_end(const Summary& summary, std::optional<int64_t> files, bool is_whole);

  Database& db_;
  const Kind kind_;
  const std::string id_;
  const std::string operation_;
  const std::filesystem::path folder_;  // None for what puts files back.
  std::vector<std::string> lasting_folders_;
  bool is_part_ = false;
  std::string since_;  // When it went on with an entry, or has begun anew.
  const SteadyTime started_;
  bool open_ = true;
  std::optional<int64_t> folders_put_back_;

  std::vector<MovedItem> moved_;
  std::unordered_set<std::string> waiting_rows_;  // Their files move next.
  std::vector<std::string> stale_rows_;  // Their files did not move. They go before anything else moves.
  std::unordered_set<std::string> recorded_folders_;
  std::unordered_set<std::string> met_folders_;
  RenamedFolders known_folders_;                          // Noted with the next rows.
  RenamedFolders before_;                                 // Those in whose places the next ones are made.
  std::unordered_map<std::string, uint32_t> had_rights_;  // The same.
  RenamedFolders made_again_;                             // Or for the first time, and notes of removed ones.
  std::unordered_set<std::string> ready_folders_;  // Seen or made by this run, so not looked at each time.
  std::vector<std::filesystem::path> created_folders_;
};

}  // namespace quorva
