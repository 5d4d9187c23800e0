#include "history/undo/saved_files.h"

#include <algorithm>
#include <chrono>
#include <set>
#include <vector>

#include "base/clock.h"
#include "history/ledger/identity.h"
#include "history/undo/moved_file_trace.h"
#include "os/file_facts.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

// When the file became a copy, from and until. By the ledger if a later run has moved the copy: then its own
// time is that of this move.
struct Moment {
  std::string begin, end;
  bool is_exact = true;
  bool holds_birth_of(const std::string& identity) const {
    return !was_born_before(identity, begin) && was_born_before(identity, end);
  }
};

Moment moment_of_saving(const FileLines& lines, const FileFacts& copy, int last) {
  constexpr std::chrono::seconds kWhileSaving{1};
  const std::vector<int>& steps = lines.steps_of(lines.at(last).item);
  const auto next = std::ranges::upper_bound(steps, last);
  if (next == steps.end())
    return {time_text(copy.changed - kBirthTick), time_text(copy.changed + kWhileSaving)};
  const auto moved_on = parse_time(lines.at(*next).created_at);
  return {lines.at(last).created_at, time_text(moved_on.value_or(WallTime()) + 2 * kBirthTick), false};
}

// What lies there, or what a later run has taken from there: the ledger knows it only since.
std::optional<std::string> identity_at(const FileLines& lines, const fs::path& place, int last) {
  for (int step = last + 1; step < lines.count(); ++step) {
    const FileLines::Item item = lines.at(step).item;
    const bool is_first = lines.at(step).by == FileLines::By::kRun && lines.steps_of(item).front() == step;
    if (is_first && lines.identity(item) && lines.home(step) == place) return *lines.identity(item);
  }
  const auto there = is_there(place, false) ? identity_behind(place) : std::nullopt;
  return there && !lines.file_with(*there) ? there : std::nullopt;
}

// Where the old one had lain. A later run may have moved the copy.
std::optional<SavedFile> find_in_its_place(const FileLines& lines, const fs::path& copy, int last,
                                           const std::set<std::string>& names, const Moment& saving) {
  const FileLines::Step& own = lines.at(last);
  std::set<fs::path> folders = {copy.parent_path()};
  for (const int step : lines.steps_of(own.item)) {
    if (step > last) folders.insert(fs::path(lines.home(step)).parent_path());
  }
  for (const fs::path& folder : folders) {
    for (const std::string& name : names) {
      const auto identity = identity_at(lines, folder / name, last);
      if (!identity) continue;
      // A person may have had another one of that name there before, or give it that name.
      const bool has_own_name = name == FileLines::name_in(own.to);
      const bool is_it =
          has_own_name ? !was_born_before(*identity, own.created_at) : saving.holds_birth_of(*identity);
      if (is_it) return SavedFile{folder / name, *identity};
    }
  }
  return std::nullopt;
}

// Renamed or moved since. No run knew it before, and it was made when the copy got its name.
std::optional<SavedFile> find_elsewhere(UndoContext& context, const fs::path& copy, int last,
                                        const std::set<std::string>& names, const Moment& saving) {
  const FileLines& lines = *context.lines;
  const FileLines::Step& own = lines.at(last);
  const bool is_of_editor =
      copy.native().ends_with('~');  // People themselves call files ".old", but hardly so.
  if (!context.looks_far) return is_of_editor ? std::optional(SavedFile()) : std::nullopt;
  context.locator.look_into(lines.folder_of(own.session), context.run);
  std::vector<SavedFile> called_so, made_then, both;
  bool may_be_any = false;
  for (const auto& [identity, path] : context.locator.files_born_after(own.created_at)) {
    const auto item = lines.file_with(identity);
    const int first = item ? lines.steps_of(*item).front() : lines.count();
    const fs::path then = item ? fs::path(lines.at(first).from) : path;
    if (path == copy || first <= last || then.extension() != fs::path(own.to).extension()) continue;
    const bool is_called_so = names.contains(then.filename()),
               was_made_then = saving.holds_birth_of(identity);
    if (is_called_so) called_so.push_back({path, identity});
    if (was_made_then) made_then.push_back({path, identity});
    if (is_called_so && was_made_then) both.push_back({path, identity});
    may_be_any |=
        is_of_editor && !was_born_before(identity, saving.begin);  // It may have been saved once more.
  }
  if (both.size() == 1) return both.front();
  if (is_of_editor && saving.is_exact && made_then.size() == 1) return made_then.front();
  if (is_of_editor && made_then.empty() && called_so.size() == 1) return called_so.front();
  if (may_be_any || !called_so.empty() || !made_then.empty()) return SavedFile();
  return std::nullopt;
}

}  // namespace

std::optional<SavedFile> find_saved_file(UndoContext& context, const fs::path& copy, int last) {
  const FileLines& lines = *context.lines;
  const auto facts = file_facts(copy);
  if (!facts) return std::nullopt;
  const std::set<std::string> names =
      names_before_copy(copy.filename().native(), FileLines::name_in(lines.at(last).to));
  const Moment saving = moment_of_saving(lines, *facts, last);
  const auto there = find_in_its_place(lines, copy, last, names, saving);
  return there ? there : find_elsewhere(context, copy, last, names, saving);
}

}  // namespace quorva
