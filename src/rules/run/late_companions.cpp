/*
 * Finds the owner of a companion file by asking History instead of the disk. late_companions picks
 * the files without an owner beside them, and loads all moves that may concern them into one Gone,
 * which then answers for each file. Gone joins two views by file identity: the move that left the
 * companion's folder, and the last move of that same file. past_in_history gives FileGroups
 * similar answers as three callbacks.
 */
#include "rules/run/late_companions.h"

#include <algorithm>
#include <chrono>
#include <optional>
#include <unordered_map>

#include "base/clock.h"
#include "documents/facts/image_facts.h"
#include "files/paths/file_names.h"
#include "files/paths/sidecars.h"
#include "history/ledger/identity.h"
#include "history/ledger/placed_by.h"
#include "rules/language/folders.h"

namespace quorva::rules {
namespace {

using Path = std::filesystem::path;

constexpr std::chrono::hours kLatest{1};  // Much later the edits of that name are those of another photo.

// The limit itself still counts, and so does a `now` before the move. A time that can't be parsed
// is never recent.
bool is_recent(const StandingMove& move, WallTime now) {
  const auto time = parse_time(move.time);
  return time && now <= *time + kLatest;
}

std::string without_extension(const std::string& path) {
  return path_in(folder_of(path), name_stem(name_of(path)));
}

// What has left from these paths, whatever its extension was.
class Gone {
 public:
  // by_stem_ points into moves_, so moves_ must not change once this loop has begun. Moves without
  // an identity are left out, as nothing could link them to a later place.
  Gone(Database& db, const std::vector<std::string>& stems) : moves_(standing_moves_from(db, stems)) {
    std::vector<std::string> identities;
    for (const StandingMove& move : moves_) {
      if (!move.identity) continue;
      by_stem_.emplace(without_extension(move.from), &move);
      identities.push_back(*move.identity);
    }
    for (StandingMove& move : standing_moves(db, identities)) {
      StandingMove& last = last_[*move.identity];
      // The highest row wins: if a file went from A to B in row 5 and on to C in row 9, row 9
      // stays, whatever the order of the answer.
      if (move.row > last.row) last = std::move(move);
    }
  }

  std::optional<LateCompanion> owner_of(const std::string& companion, PlannedDisk& disk) const {
    const auto facts = file_facts(disk.file_at(companion).on_disk);
    if (!facts) return std::nullopt;
    std::vector<Candidate> recent, older;
    for (const std::string_view name : names_of_owner(name_of(companion))) {
      const auto [first, end] = by_stem_.equal_range(path_in(folder_of(companion), name));
      for (auto each = first; each != end; ++each) {
        const StandingMove& left = *each->second;
        const auto order = bond(name_of(companion), name_of(left.from));
        const auto last = last_.find(*left.identity);
        // The file must still lie where its last move has put it. If another one has taken that
        // path, or it is gone, the identities differ and it can't be the owner.
        if (!order || last == last_.end() || identity_of(last->second.to) != left.identity) continue;
        const Path place = place_beside(companion, left.from, last->second.to);
        if (disk.kind_at(place)) continue;  // It has its own.
        (is_recent(left, facts->changed) ? recent : older).push_back({*order, &left, &last->second});
      }
    }
    // Subtitles are often looked for much later.
    const std::vector<Candidate>& likely = recent.empty() && !is_part(name_of(companion)) ? older : recent;
    if (likely.empty()) return std::nullopt;
    // The lowest order wins, and among equals the latest move, as the negated row is smallest for
    // the highest one.
    const Candidate& best = *std::ranges::min_element(
        likely, {}, [](const Candidate& each) { return std::pair(each.order, -each.left->row); });
    // Candidates that ended under one path but for the extension, such as IMG_1.CR2 and IMG_1.JPG
    // in one folder, agree. Others must be known to be of one shot: an open answer makes it
    // unclear too.
    const bool is_unclear = std::ranges::any_of(likely, [&](const Candidate& other) {
      return without_extension(other.last->to) != without_extension(best.last->to) &&
             are_of_one_shot(other.last->to, best.last->to) != true;
    });
    // Copies, as the candidates point into this object, which lives no longer than the call of
    // late_companions.
    return LateCompanion{*best.left, *best.last, is_unclear};
  }

 private:
  struct Candidate {
    size_t order;  // See `bond`.
    const StandingMove *left, *last;
  };
  std::vector<StandingMove> moves_;
  std::unordered_multimap<std::string, const StandingMove*> by_stem_;
  std::unordered_map<std::string, StandingMove> last_;  // By the identities of the files.
};

}  // namespace

std::map<std::string, LateCompanion> late_companions(Database& db, const std::vector<std::string>& files,
                                                     PlannedDisk& disk) {
  std::vector<std::string> alone, stems;
  for (const std::string& file : files) {
    if (!sidecar_of(name_of(file)) || disk.groups().owner_of(file)) continue;
    alone.push_back(file);
    stems.push_back(path_in(folder_of(file), names_of_owner(name_of(file)).back()));
  }
  std::map<std::string, LateCompanion> late;
  // Spares History the question when no file was left alone.
  if (alone.empty()) return late;
  const Gone gone(db, stems);
  for (const std::string& file : alone)
    if (auto owner = gone.owner_of(file, disk)) late.emplace(file, std::move(*owner));
  return late;
}

// The callbacks keep a reference to `db`, which must outlive them.
FileGroups::Past past_in_history(Database& db) {
  const auto places_of = [&db](const Path& file) {
    PlacedBy past(db);
    std::vector<Path> places;
    for (const StandingMove& move : past.moves_of(file)) places.emplace_back(move.from);
    return places;
  };
  const auto are_surely_two = [](const Path& photo, const Path& other) {
    // are_of_one_shot has three answers. Only a definite no counts here, so an open one is not
    // proof of two photos.
    return are_of_one_shot(photo, other) == false;
  };
  const auto are_one_photo = [&db](const Path& photo, const Path& other) {
    // A definite answer settles it. Otherwise a move of either file within the last hour speaks
    // for one photo.
    if (const auto is_one = are_of_one_shot(photo, other)) return *is_one;
    const auto has_just_moved = [&](const Path& file) {
      const std::vector<StandingMove> moves = PlacedBy(db).moves_of(file);
      return !moves.empty() && is_recent(moves.front(), wall_now());
    };
    return has_just_moved(photo) || has_just_moved(other);
  };
  return {places_of, are_one_photo, are_surely_two};
}

}  // namespace quorva::rules
