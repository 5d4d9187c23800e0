/*
 * Plans moves so that files that belong together by their names, such as a film and its subtitles,
 * arrive together and don't mix with those of others. FileGroups holds the names in each folder,
 * read when first asked for, and follows changes through move, take and put without touching the
 * files. JointPlan uses two of them, one for the folders as they lie and one as they will be;
 * can_lie_at and find_place judge places against both. plan_jointly repeats whole plans until the
 * set of names that get free agrees with the plan itself.
 */
#include "files/move/file_groups.h"

#include <algorithm>
#include <cerrno>
#include <utility>

#include "base/error.h"
#include "files/move/move.h"
#include "files/paths/file_names.h"
#include "files/paths/sidecars.h"
#include "os/file_facts.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

// As texts, which take a tenth of the time of paths.
std::string name_of(const std::string& file) {
  return file.substr(file.rfind('/') + 1);
}
std::string folder_of(const std::string& file) {
  const size_t slash = file.rfind('/');
  // Several slashes count as one: "/a//b" gives "/a". For "/b" nothing stands in front of the
  // slash, so the slash itself is the folder. Without a slash the result is empty.
  const size_t end = slash == std::string::npos ? slash : file.find_last_not_of('/', slash);
  return file.substr(0, (end == std::string::npos ? slash : end) + 1);
}

bool belong_together(const fs::path& companion, const fs::path& file) {
  return companion.parent_path() == file.parent_path() &&
         bond(companion.filename().native(), file.filename().native());
}

// The place of `file` at which its companion gets that one. Nothing when they are named otherwise there.
std::optional<fs::path> place_of_owner(const fs::path& companion, const fs::path& file,
                                       const fs::path& place) {
  const std::string name = companion.filename(), owner = file.filename(), wanted = place.filename();
  // "film.en.srt" of "film.mkv" has ".en.srt" behind the stem, so the place "Movie.en.srt" means
  // "Movie.mkv". "a.jpg.xmp" holds the whole name of "a.jpg", so "b.jpg.xmp" means "b.jpg". For
  // "Movie.srt" the first would find nothing, as the ".en" is missing.
  const size_t stem = name.starts_with(owner) ? owner.size() : name_stem(owner).size();
  const std::string end = name.substr(stem);
  if (wanted.size() <= end.size() || !wanted.ends_with(end)) return std::nullopt;
  return place.parent_path() / (wanted.substr(0, wanted.size() - end.size()) + owner.substr(stem));
}

void add_file(std::unordered_multimap<std::string, std::string>& files, const std::string& name) {
  // A companion may name its file with or without the extension, so the file is found under both.
  files.emplace(name, name);
  if (const std::string_view stem = name_stem(name); stem != name) files.emplace(stem, name);
}

void remove_one(std::unordered_multimap<std::string, std::string>& names, const std::string& key,
                const std::string& name) {
  const auto [begin, end] = names.equal_range(key);
  // Other files can stand under the same key, such as "a.cr2" and "a.jpg" under "a", so erasing by
  // key would lose them too.
  const auto found = std::find_if(begin, end, [&](const auto& entry) { return entry.second == name; });
  if (found != end) names.erase(found);
}

}  // namespace

// --- One folder ---

const FileGroups::Folder::Names& FileGroups::Folder::files_by_companion() const {
  // Made at the first question; from then on add and remove keep it in step with `names`.
  // Companions are left out, so none can be the file of another.
  if (files) return *files;
  files.emplace();
  for (const std::string& name : names)
    if (!sidecar_of(name)) add_file(*files, name);
  return *files;
}

void FileGroups::Folder::add(const std::string& name) {
  // A name that is known already must not go on, or the maps would hold it twice and remove would
  // leave one behind.
  if (!names.insert(name).second) return;
  if (sidecar_of(name)) {
    for (const std::string_view owner : names_of_owner(name)) companions.emplace(owner, name);
  } else if (files) {
    add_file(*files, name);
  }
}

bool FileGroups::Folder::remove(const std::string& name) {
  if (names.erase(name) == 0) return false;
  if (sidecar_of(name)) {
    for (const std::string_view owner : names_of_owner(name))
      remove_one(companions, std::string(owner), name);
  } else if (files) {
    remove_one(*files, name, name);
    if (const std::string_view stem = name_stem(name); stem != name)
      remove_one(*files, std::string(stem), name);
  }
  return true;
}

std::vector<std::string> FileGroups::Folder::files_of(const std::string& companion) const {
  // Sorted by the order that bond gives, then by name, so the closest file comes first; callers
  // take the front one as the owner. A file can be found under two keys, and then unique drops the
  // second.
  std::vector<std::pair<size_t, std::string>> found;
  for (const std::string_view key : names_of_owner(companion)) {
    const auto [begin, end] = files_by_companion().equal_range(std::string(key));
    for (auto file = begin; file != end; ++file) {
      if (const auto order = bond(companion, file->second)) found.emplace_back(*order, file->second);
    }
  }
  std::ranges::sort(found);
  const auto [first, last] = std::ranges::unique(found);
  found.erase(first, last);
  std::vector<std::string> names;
  for (auto& [_, name] : found) names.push_back(std::move(name));
  return names;
}

std::vector<std::string> FileGroups::Folder::companions_of(const std::string& file) const {
  std::vector<std::string> names;
  if (companions.empty()) return names;
  const auto look_at = [&](std::string_view key) {
    const auto [begin, end] = companions.equal_range(std::string(key));
    for (auto companion = begin; companion != end; ++companion)
      if (bond(companion->second, file)) names.push_back(companion->second);
  };
  look_at(file);
  if (const std::string_view stem = name_stem(file); stem != file) look_at(stem);
  std::ranges::sort(names);
  const auto [first, last] = std::ranges::unique(names);
  names.erase(first, last);
  return names;
}

// Whatever belongs together begins alike. So as long as nobody asks for others, only those are kept: each
// file of a burst in a watched folder has a look of its own.
const FileGroups::Folder& FileGroups::folder_around(const std::string& file) {
  const auto beginning_of = [](std::string_view name) { return name.substr(0, name.find('.')); };
  const std::string name = name_of(file), path = folder_of(file);
  const std::string_view beginning = beginning_of(name);
  std::shared_ptr<Folder>& known = folders_[path];
  // An empty `only` means that the whole folder is known. Otherwise just the names with that
  // beginning are, and the rest is read at the first question about another one.
  if (known && known->only.value_or(std::string(beginning)) == beginning) return *known;
  const std::optional<std::string> before = known ? known->only : std::nullopt;
  if (!known) known = std::make_shared<Folder>();
  known->only = before ? std::nullopt : std::optional(std::string(beginning));
  const auto is_wanted = [&](std::string_view each) {
    // The names that are known already are left out, because take and put may have changed them
    // since, and the disk would bring the old ones back.
    return before ? beginning_of(each) != *before : beginning_of(each) == beginning;
  };
  const bool asks_for_few = listings_ && !before;
  for (const std::string& each :
       asks_for_few ? listings_->files_called(path, beginning) : files_in(path, is_wanted))
    known->add(each);
  return *known;
}

FileGroups::Folder& FileGroups::folder_to_change(const std::string& file) {
  folder_around(file);
  std::shared_ptr<Folder>& known = folders_[folder_of(file)];
  // A folder that somebody else holds too is copied before the change, so that the other one keeps
  // its view.
  if (known.use_count() > 1) known = std::make_shared<Folder>(*known);
  return *known;
}

// --- Groups ---

FileGroups::FileGroups(const std::vector<fs::path>& files) {
  // These folders have no `only`, so they count as wholly known and the disk isn't asked about
  // them: what isn't in the list isn't there.
  for (const fs::path& file : files) {
    std::shared_ptr<Folder>& folder = folders_[folder_of(file)];
    if (!folder) folder = std::make_shared<Folder>();
    folder->add(file.filename());
  }
}

bool FileGroups::may_have_relatives(const std::string& file) {
  return sidecar_of(name_of(file)) || !folder_around(file).companions.empty();
}

std::optional<fs::path> FileGroups::owner_of(const fs::path& file) {
  if (!sidecar_of(name_of(file))) return std::nullopt;
  const Folder& beside = folder_around(file);
  if (!beside.names.contains(name_of(file))) return std::nullopt;
  const std::vector<std::string> files = beside.files_of(file.filename());
  return files.empty() ? std::nullopt : std::optional(file.parent_path() / files.front());
}

std::vector<fs::path> FileGroups::companions_of(const fs::path& file) {
  std::vector<fs::path> own;
  if (sidecar_of(name_of(file))) return own;
  const Folder& beside = folder_around(file);
  if (!beside.names.contains(name_of(file))) return own;  // A folder, or a link.
  // Where two files could both own a companion, only the first in files_of has it, so none gets
  // two owners. That list holds at least `file` itself, so front() exists.
  for (const std::string& name : beside.companions_of(name_of(file)))
    if (beside.files_of(name).front() == file.filename()) own.push_back(file.parent_path() / name);
  return own;
}

// Its companions, and where two photos share their edits, the other one.
std::vector<fs::path> FileGroups::relatives_of(const fs::path& file) {
  std::vector<fs::path> relatives;
  if (sidecar_of(name_of(file))) return relatives;
  const Folder& beside = folder_around(file);
  if (!beside.names.contains(name_of(file))) return relatives;
  for (const std::string& name : beside.companions_of(name_of(file))) {
    const std::vector<std::string> owners = beside.files_of(name);
    // Other companions count for their first owner only, but a part concerns each photo that
    // shares it.
    if (!is_part(name) && owners.front() != file.filename()) continue;
    relatives.push_back(file.parent_path() / name);
    if (!is_part(name)) continue;
    for (const std::string& owner : owners)
      if (owner != file.filename()) relatives.push_back(file.parent_path() / owner);
  }
  return relatives;
}

bool FileGroups::can_lie_at(const fs::path& file, const fs::path& place, const IsFree& is_free,
                            FileGroups& there) {
  if (!is_free(place)) return false;
  // With past_ set this short way isn't taken, since two photos can then clash without any
  // companion near them.
  if (!past_ && !may_have_relatives(file) && !there.may_have_relatives(place)) return true;
  const auto has_room = [&](const fs::path& relative) {
    // A relative has room where it already lies, where the name is free, or where it has arrived
    // itself, which the equal origin shows.
    const fs::path beside = place_beside(relative, file, place);
    return beside == relative || is_free(beside) || there.origin_of(beside) == origin_of(relative);
  };
  if (!std::ranges::all_of(relatives_of(file), has_room) || meets_strangers(file, place, there)) return false;
  return std::ranges::none_of(companions_of(file), [&](const fs::path& companion) {
    return meets_strangers(companion, place_beside(companion, file, place), there);
  });
}

// Whether names would say there that it belongs to another file, or the other way round.
bool FileGroups::meets_strangers(const fs::path& file, const fs::path& place, FileGroups& there) {
  if (meets_another_group(file, place, there) || meets_another_photo(file, place, there)) return true;
  const std::string name = place.filename();
  if (!is_part(name) && !may_have_parts(name)) return false;
  const Folder& beside = there.folder_around(place);
  const fs::path origin = origin_of(file);
  // A part asks about the photos at the place, a photo about the parts there. What has the same
  // origin or belonged together there is no stranger; otherwise only past_ can show that they once
  // lay together. were_together is false without past_, so are_one_photo, which uses past_
  // unchecked, is reached only with it.
  if (is_part(name)) {
    const auto owner = owner_of(file);
    return std::ranges::any_of(beside.files_of(name), [&](const std::string& other) {
      const fs::path photo = place.parent_path() / other, from = there.origin_of(photo);
      if (photo == place || from == origin || belong_together(origin, from)) return false;
      return !were_together(origin, from) || (owner && !are_one_photo(*owner, photo, there));
    });
  }
  return std::ranges::any_of(beside.companions_of(name), [&](const std::string& companion) {
    const fs::path path = place.parent_path() / companion, from = there.origin_of(path);
    if (!is_part(companion) || path == place || from == origin || belong_together(from, origin)) return false;
    return !were_together(from, origin) ||
           std::ranges::any_of(beside.files_of(companion), [&](const std::string& other) {
             return !are_one_photo(file, place.parent_path() / other, there);
           });
  });
}

bool FileGroups::were_together(const fs::path& companion, const fs::path& file) const {
  const auto first_place_of = [&](const fs::path& each) {
    // The last of the earlier places counts as the first one, so files that were moved or renamed
    // since are compared as they once lay. A file without any counts where it is.
    const std::vector<fs::path> earlier = past_->places_of(each);
    return earlier.empty() ? each : earlier.back();
  };
  return past_ && belong_together(first_place_of(companion), first_place_of(file));
}

bool FileGroups::are_one_photo(const fs::path& photo, const fs::path& other, const FileGroups& there) const {
  const fs::path origin = origin_of(photo), other_origin = there.origin_of(other);
  if (origin == other_origin) return true;
  // A planned move hasn't been made, but one of an earlier rule has.
  return past_->are_one_photo(file_facts(photo) ? photo : origin, file_facts(other) ? other : other_origin);
}

// "IMG_5.cr2" of one camera would seem to be the raw file of another one's "IMG_5.jpg".
bool FileGroups::meets_another_photo(const fs::path& file, const fs::path& place, FileGroups& there) const {
  const std::string name = place.filename();
  if (!past_ || is_part(name) || !may_have_parts(name)) return false;
  const fs::path origin = origin_of(file);
  // Under the stem "IMG_5" stand the files of that name with whatever extension. Only a sure
  // difference keeps the file out; doubt lets it in.
  const auto [first, last] =
      there.folder_around(place).files_by_companion().equal_range(std::string(name_stem(name)));
  return std::any_of(first, last, [&](const auto& entry) {
    const std::string& other = entry.second;
    if (other == name || !may_have_parts(other)) return false;
    const fs::path photo = place.parent_path() / other, from = there.origin_of(photo);
    return from != origin &&
           past_->are_surely_two(file_facts(file) ? file : origin, file_facts(photo) ? photo : from);
  });
}

// Subtitles and the like may move without their file. So those that lie there may be of another film, which
// still lies where they came from. What has no file where it comes from joins any.
bool FileGroups::meets_another_group(const fs::path& file, const fs::path& place, FileGroups& there) {
  const bool is_companion = sidecar_of(name_of(file));
  const fs::path owner = is_companion ? owner_of(file).value_or("") : file;
  // A companion is judged by the place that its own file would get beside it: for "Movie.en.srt"
  // that may be "Movie.mkv".
  const auto owner_place = is_companion && !owner.empty() ? place_of_owner(file, owner, place) : place;
  if (owner.empty() || !owner_place) return false;
  const fs::path owner_origin = origin_of(owner);
  const Folder& beside = there.folder_around(place);
  const auto is_another = [&](const std::string& name) {
    const fs::path path = place.parent_path() / name;
    if (path == place || is_part(name)) return false;
    fs::path origin = there.origin_of(path);
    // A file that this plan hasn't moved can have come here earlier, which only past_ knows. If
    // that knows nothing either, it counts as no other's.
    if (origin == path && past_) {
      const std::vector<fs::path> earlier = past_->places_of(path);
      if (!earlier.empty()) origin = earlier.front();
    }
    if (origin == path || belong_together(origin, owner) || belong_together(origin, owner_origin))
      return false;
    // Say "/a/film.srt" has gone to "/out/film.srt" while "/a/film.mkv" still lies there. Then
    // "/b/film.mkv" must not go to "/out/film.mkv", where it would get foreign subtitles. If "/a"
    // holds no such film, it may.
    return !folder_around(origin).files_of(origin.filename()).empty();
  };
  if (std::ranges::any_of(beside.companions_of(owner_place->filename()), is_another)) return true;
  if (!is_companion) return false;
  const std::string name = place.filename();
  // A smaller bond is closer. A file there that is bound as closely as the companion's own would
  // claim it; one that is bound more loosely wouldn't.
  const auto own_bond = bond(name, owner_place->filename().native());
  return std::ranges::any_of(beside.files_of(name), [&](const std::string& other) {
    const fs::path path = place.parent_path() / other, origin = there.origin_of(path);
    return path != owner && origin != owner_origin && !belong_together(origin_of(file), origin) &&
           bond(name, other) <= own_bond;
  });
}

void FileGroups::note_companion(const fs::path& origin, const fs::path& place) {
  const std::string companion = origin.filename();
  for (const std::string_view name : names_of_owner(companion))
    gone_ahead_.emplace(origin.parent_path() / name, std::pair(origin, place));
}

// Where the companions that have gone ahead wait for it.
std::optional<fs::path> FileGroups::place_of_relatives(const fs::path& owner, const fs::path& wanted) {
  const auto [first, last] = gone_ahead_.equal_range(owner.parent_path() / owner.stem());
  for (auto each = first; each != last; ++each) {
    const auto& [from, to] = each->second;
    // A companion that got number 2 makes its file try number 2 as well; one without a number is
    // passed over. The place counts only if it leads back to exactly where the companion went, and
    // if that still lies there.
    const int number = number_in(to.filename().native());
    if (number == 0 || to.parent_path() != wanted.parent_path() || !belong_together(from, owner)) continue;
    fs::path place = wanted.parent_path() / numbered_name(wanted.filename().native(), number);
    if (place_beside(from, owner, place) == to && folder_around(to).names.contains(to.filename()))
      return place;
  }
  return std::nullopt;
}

std::optional<fs::path> FileGroups::find_place(const fs::path& file, const fs::path& on_disk,
                                               const fs::path& wanted, const IsFree& is_free,
                                               FileGroups& there, int* last_number) {
  const auto has_room = [&](const fs::path& place) { return can_lie_at(file, place, is_free, there); };
  const auto owner = owner_of(file);
  const auto owner_place = owner ? place_of_owner(file, *owner, wanted) : std::nullopt;
  if (!owner_place) {
    const auto waiting = there.place_of_relatives(file, wanted);
    return waiting && has_room(*waiting) ? waiting : find_free_name(on_disk, wanted, has_room, last_number);
  }
  const auto beside = [&](const fs::path& place) { return place_beside(file, *owner, place); };
  const auto waiting = there.place_of_relatives(*owner, *owner_place);
  if (waiting && has_room(beside(*waiting))) return beside(*waiting);
  if (!has_room(wanted) && same_file_path(on_disk, wanted)) return std::nullopt;
  // The number is sought for the file that owns it, and the companion is put beside that place, so
  // that the file can follow later under the same number.
  const auto free = find_free_name(
      on_disk, *owner_place, [&](const fs::path& place) { return has_room(beside(place)); }, last_number);
  return free ? std::optional(beside(*free)) : std::nullopt;
}

fs::path FileGroups::origin_of(const fs::path& file) const {
  const auto moved = origins_.find(file);
  return moved == origins_.end() ? file : fs::path(moved->second);
}

void FileGroups::move(const fs::path& from, const fs::path& to) {
  if (from == to) return;
  // Read before take, which erases it. After a move from a to b and one from b to c, c still has
  // the origin a. What the folder doesn't know as a file is put nowhere.
  const fs::path origin = origin_of(from);
  if (take(from)) put(to, origin);
}

bool FileGroups::take(const fs::path& file) {
  origins_.erase(file);
  return folder_to_change(file).remove(name_of(file));
}

void FileGroups::put(const fs::path& file, const fs::path& origin) {
  folder_to_change(file).add(name_of(file));
  if (sidecar_of(name_of(origin))) note_companion(origin, file);
  origins_.insert_or_assign(file, origin);
}

fs::path place_beside(const fs::path& companion, const fs::path& file, const fs::path& place) {
  return place.parent_path() /
         name_beside(companion.filename().native(), file.filename().native(), place.filename().native());
}

// --- Many moves at once ---

std::function<bool()> JointMove::may_move() const {
  if (with.empty()) return {};
  // Says yes only once the file has gone from its old place, so a companion stays with a file that
  // couldn't be moved. The path is copied, so the function may outlive the JointMove.
  return [file = with] { return !file_facts(file); };
}

namespace {

// One pass over the list; make hands the plan out and so is called once. The list and the rules
// are kept as references, and two maps hold views of the paths in the list, so both have to
// outlive this unchanged.
class JointPlan {
 public:
  JointPlan(const std::vector<WantedMove>& moves, const JointRules& rules)
      : moves_(moves), rules_(rules), is_planned_(moves.size()) {
    places_.reserve(moves.size());
    planned_.reserve(moves.size());
    for (size_t i = 0; i < moves.size(); ++i) places_.emplace(moves[i].from, i);
    has_companions_ = std::ranges::any_of(moves, [&](const WantedMove& move) {
      return groups_.may_have_relatives(move.from) || there_.may_have_relatives(move.to);
    });
    if (!has_companions_) return;
    // Files that leave must not be met at their old places. add relies on this and takes out only
    // those that aren't in the rules.
    for (const std::string& path : rules_.leaving) there_.take(path);
  }

  std::vector<JointMove> make() {
    for (size_t i = 0; i < moves_.size(); ++i) {
      if (is_planned_[i]) continue;
      const auto owner_path = has_companions_ ? groups_.owner_of(moves_[i].from) : std::nullopt;
      const auto owner = owner_path ? places_.find(owner_path->native()) : places_.end();
      // A companion that comes before its file in the list has the file placed at once, which
      // takes it along. So in the plan the file stands in front of the companions that go with it.
      const bool has_moving_owner = owner != places_.end() && !is_planned_[owner->second];
      if (has_moving_owner && goes_along(i, owner->second)) {
        place(owner->second);
      } else if (owner_path && is_bound(moves_[i].from)) {
        is_planned_[i] = true;
        planned_.push_back({moves_[i].from, moves_[i].from, i, {}, *owner_path});
      } else {
        place(i);
      }
    }
    return std::move(planned_);
  }

 private:
  bool is_bound(const fs::path& companion) const {
    return !rules_.may_be_apart || is_part(companion.filename().native());
  }

  bool goes_along(size_t companion, size_t file) const {
    return is_bound(moves_[companion].from) ||
           fs::path(moves_[companion].to).parent_path() == fs::path(moves_[file].to).parent_path();
  }

  void place(size_t i) {
    fs::path from = moves_[i].from, wanted = moves_[i].to;
    is_planned_[i] = true;
    std::vector<JointMove> companions;
    for (const fs::path& companion :
         has_companions_ ? groups_.companions_of(from) : std::vector<fs::path>()) {
      const auto listed = places_.find(companion.native());
      const bool is_listed = listed != places_.end();
      if (is_listed && is_planned_[listed->second]) continue;
      // One from the list has to be going the same way. One that isn't in it goes along when the
      // rules take all or when it is bound to the file.
      if (is_listed ? !goes_along(listed->second, i) : !rules_.takes_all && !is_bound(companion)) continue;
      companions.push_back({companion, {}, is_listed ? std::optional(listed->second) : std::nullopt, from});
      if (is_listed) is_planned_[listed->second] = true;
    }
    const auto is_free = [&](const fs::path& name) {
      // A name still on the disk counts as free when its file is leaving, so one file can take the
      // name of another that moves on, and two can swap.
      return !taken_.contains(name.native()) && (is_leaving(name) || !is_there(name));
    };
    using Number = WantedMove::Number;
    const Number number = moves_[i].number;
    const bool may_get_number =
        number == Number::kIfTaken || (number == Number::kBesideEqualNames && taken_.contains(wanted));
    std::optional<fs::path> place;
    try {
      const auto has_room = [&](const fs::path& name) {
        return has_companions_ ? groups_.can_lie_at(from, name, is_free, there_) : is_free(name);
      };
      int* const last_number = &last_numbers_[moves_[i].to];
      if (may_get_number)
        place = has_companions_ ? groups_.find_place(from, from, wanted, is_free, there_, last_number)
                                : find_free_name(from, wanted, is_free, last_number);
      else if (has_room(wanted))
        place = wanted;
    } catch (const Error&) {  // No name is free. The move itself will tell.
    }
    const bool is_numbered = place && *place != wanted;
    // Here each name counts as free, so this holds only when nothing but a taken name is in the
    // way, and that may yet go.
    const bool may_become_free = !place && companions.empty() &&
                                 groups_.can_lie_at(
                                     from, wanted, [](const fs::path&) { return true; }, there_);
    for (JointMove& companion : companions) {
      companion.is_numbered = is_numbered;
      companion.is_free = place.has_value();
      companion.to = place ? place_beside(companion.from, from, *place) : companion.from;
    }
    const bool has_place = place.has_value();
    add({std::move(from),
         std::move(place).value_or(std::move(wanted)),
         i,
         {},
         {},
         has_place,
         may_become_free,
         is_numbered});
    for (JointMove& companion : companions) add(std::move(companion));
  }

  bool is_leaving(const fs::path& file) const {
    return rules_.leaving.contains(file.native()) || also_leaving_.contains(file.native());
  }

  // In a folder that is yet to be made there is nothing to look at.
  bool is_there(const fs::path& name) {
    const auto [folder, is_new] = has_folder_.try_emplace(folder_of(name));
    // The answer is kept for each folder. Only ENOENT counts as absent; after another error, such
    // as a refused permission, the name itself is still looked at.
    if (is_new) folder->second = file_facts_behind_links(folder->first) || errno != ENOENT;
    return folder->second && file_facts(name);
  }

  void add(JointMove move) {
    if (move.is_free && move.from != move.to) {
      // Has to be asked before also_leaving_ gets the file. Afterwards the answer would be yes in
      // any case, and there_ would keep the file at its old place.
      const bool is_listed = is_leaving(move.from);
      if (!is_listed) also_leaving_.insert(move.from);
      if (has_companions_ && !is_listed) there_.take(move.from);
      if (has_companions_) there_.put(move.to, move.from);
      taken_.insert(move.to);
    }
    planned_.push_back(std::move(move));
  }

  const std::vector<WantedMove>& moves_;
  const JointRules& rules_;
  std::unordered_set<std::string> also_leaving_;         // With files of the list.
  FileGroups groups_;                                    // As they lie now.
  FileGroups there_;                                     // As they will.
  std::unordered_map<std::string_view, size_t> places_;  // In the list, by path.
  bool has_companions_ = false;  // Or may have. Most folders hold none, and then only names count.
  std::vector<bool> is_planned_;
  std::unordered_set<std::string> taken_;
  std::unordered_map<std::string, bool> has_folder_;
  std::unordered_map<std::string_view, int> last_numbers_;  // By the paths that are wanted.
  std::vector<JointMove> planned_;
};

}  // namespace

std::vector<JointMove> plan_jointly(const std::vector<WantedMove>& moves, JointRules rules) {
  for (const WantedMove& move : moves)
    if (move.from != move.to) rules.leaving.insert(move.from);
  // The names that get free depend on the plan, and the plan on them. The first round may add
  // companions that aren't in the list; after that names are only removed, so the rounds end. Say
  // a wants the place of b, and b that of c, which stays, and neither may get a number. Round one
  // gives a the place of b, but b can't move. Round two finds b in the way, and round three
  // changes nothing and is returned.
  for (bool knows_companions = false;; knows_companions = true) {
    std::vector<JointMove> planned = JointPlan(moves, rules).make();
    size_t changed = 0;
    for (const JointMove& move : planned)
      if (!knows_companions && !move.wanted) changed += rules.leaving.insert(move.from).second;
    if (changed > 0) continue;
    for (const JointMove& move : planned)  // Some stay after all, so they leave their names to nobody.
      if (!move.is_free || move.from == move.to) changed += rules.leaving.erase(move.from);
    if (changed == 0) return planned;
  }
}

}  // namespace quorva
