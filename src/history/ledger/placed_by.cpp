/*
 * Gathers for each file the recorded moves that led to it, and keeps them by path. A first pass
 * asks by identity, a second asks by path for what is left, and a file without identity is last
 * compared with moves that have none. Questions about a single file start the same look-up when it
 * is needed, and judge by recorded size and hash whether the file has changed.
 */
#include "history/ledger/placed_by.h"

#include <algorithm>
#include <unordered_set>
#include <utility>

#include "base/thread.h"
#include "files/read/fingerprint.h"
#include "history/ledger/identity.h"
#include "os/file_facts.h"

namespace quorva {

void PlacedBy::look_up(const std::vector<std::string>& files) {
  constexpr size_t kAtOnce = 2000;  // Between two questions, others get the database.
  constexpr size_t kInOneThread = 250;
  std::vector<std::string> identities(files.size());
  const auto identify = [&](size_t share) {
    // Each share writes only its own slots, so the threads need no lock: of 600 files, share 2
    // takes 500 to 599.
    for (size_t i = share * kInOneThread; i < std::min(files.size(), (share + 1) * kInOneThread); ++i)
      identities[i] = identity_of(files[i]).value_or("");
  };
  const size_t shares = (files.size() + kInOneThread - 1) / kInOneThread;
  shares > 1 ? share_work("identities", shares, identify) : identify(0);

  std::vector<std::string> unknown;
  std::unordered_set<std::string> found;  // Identities.
  for (size_t begin = 0; begin < files.size(); begin += kAtOnce) {
    const size_t end = std::min(files.size(), begin + kAtOnce);
    std::unordered_map<std::string, Moves> of_each;  // By its identity.
    for (StandingMove& move : standing_moves(db_, {identities.begin() + begin, identities.begin() + end}))
      of_each[*move.identity].push_back(std::move(move));
    for (size_t i = begin; i < end; ++i) {
      Moves& moves = moves_[files[i]] = std::move(of_each[identities[i]]);
      std::ranges::sort(moves, std::greater(), &StandingMove::row);
      if (moves.empty())
        unknown.push_back(files[i]);
      else
        found.insert(identities[i]);
    }
  }

  // Such a file may have been saved anew, unless the one that was moved there has left since.
  for (size_t begin = 0; begin < unknown.size(); begin += kAtOnce) {
    const auto end = unknown.begin() + std::min(unknown.size(), begin + kAtOnce);
    const std::vector<std::string> paths(unknown.begin() + begin, end);
    std::unordered_map<std::string, Moves> of_each;  // By its identity, or by its last place.
    std::unordered_map<std::string, std::string> last_at;
    Moves of_all = standing_moves_to(db_, paths);
    // Oldest first, so the latest file at a place wins: after row 5 for one file and row 9 for
    // another, `last_at` names the second.
    std::ranges::sort(of_all, {}, &StandingMove::row);
    for (StandingMove& move : of_all) {
      const std::string& file = last_at[move.to] = move.identity.value_or(move.to);
      of_each[file].push_back(std::move(move));
    }
    for (const std::string& file : paths) {
      Moves& moves = moves_[file];
      const std::string& last = last_at[file];
      Moves& of_last = of_each[last];
      // It may also have several names, by hard links.
      const bool lies_elsewhere = found.contains(last) && identity_of(file) != last;
      // If the file came here in row 5 and went on to another of these paths in row 8, its last
      // move ends there, and this path gets none.
      if (!lies_elsewhere && !of_last.empty() && of_last.back().to == file) moves = std::move(of_last);
      if (moves.empty() && !identity_of(file)) moves = find_lost(file);
      std::ranges::reverse(moves);
    }
  }
}

std::vector<StandingMove>& PlacedBy::moves_of(const std::string& file) {
  // What a caller has taken is gone for later questions, too: the path stays known and isn't
  // looked up again.
  if (!moves_.contains(file)) look_up({file});
  return moves_.at(file);
}

PlacedBy::Moves PlacedBy::find_lost(const std::string& file) {
  if (!without_identity_) {
    without_identity_ = standing_moves_without_identity(db_);
    std::ranges::sort(*without_identity_, {}, &StandingMove::row);
  }
  const auto facts = file_facts(file);
  // The oldest match wins. Content is compared last, after the tests that open nothing.
  for (const StandingMove& move : *without_identity_) {
    if (facts && move.file_size && !file_facts(move.to) && is_unchanged_since({&move, 1}, file, facts->size))
      return {move};
  }
  return {};
}

bool PlacedBy::was_placed_by(const std::string& file, uint64_t size,
                             const std::function<bool(std::string_view prompt)>& is_own_entry) {
  const Moves& moves = moves_of(file);
  const auto own =
      std::ranges::find_if(moves, [&](const StandingMove& move) { return is_own_entry(*move.prompt); });
  // Everything since the own entry must agree, too: with rows 9, 7 and 4, and 7 the own one, the
  // file is held against 9 and 7.
  return own != moves.end() && is_unchanged_since({moves.begin(), std::next(own)}, file, size);
}

bool is_unchanged_since(std::span<const StandingMove> moves, const std::string& file, uint64_t size) {
  const auto has_other_size = [&](const StandingMove& move) {
    return move.file_size && std::cmp_not_equal(*move.file_size, size);
  };
  if (std::ranges::any_of(moves, has_other_size)) return false;
  // Only now is it opened. One that can't be, because it lies in the cloud, is judged by its size.
  const auto now = file_content_fingerprint(file);
  // A move without a recorded hash doesn't speak against the file, just as one without a size
  // doesn't above.
  return !now || std::ranges::all_of(moves, [&](const StandingMove& move) {
    return move.file_hash.value_or(now->hash) == now->hash;
  });
}

}  // namespace quorva
