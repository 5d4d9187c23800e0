/*
 * Turns the raw rows of a plan into a settled one, where a file with a path ends as a row, as a
 * file that stays or as unanswered. Settling works in passes over two shared lists: a pass takes
 * the rows it finds a reason against out of `rows_` and puts them into `left_`, so later passes
 * see what earlier ones let through. Doubles go first, then folders are held to the allowed ones,
 * then files that lie well are taken out, and texts and names are finished last. A model's answer
 * is read into rows first and then goes the same way.
 */
#include "sort/preview/settled_plan.h"

#include <algorithm>
#include <map>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <unordered_map>
#include <utility>

#include "base/paths.h"
#include "base/text.h"
#include "files/paths/file_names.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/folder_templates.h"
#include "sort/plan/input_files.h"
#include "sort/plan/reasons.h"
#include "sort/plan/requirements.h"
#include "sort/planners/left_in_place.h"
#include "sort/planners/look_alikes.h"
#include "sort/planners/meant_places.h"

namespace quorva {
namespace {

using Reason = std::optional<Sentence>;

// Small models copy these out of our own question.
bool is_example(const Reason& reason) {
  // The whole text has to match: a reason that merely contains "why" is kept.
  return reason && (reason->text == "why" || reason->text == "why it stays");
}

// Good for one call of settle, which moves the lists out at its end. It points into the files of
// `sort`, so that has to outlive it and stay unchanged.
class Settling {
 public:
  Settling(PreviewRunState plan, const SortToPlan& sort)
      : sort_(sort),
        rows_(std::move(plan.rows)),
        left_(std::move(plan.left_in_place)),
        unclear_(std::move(plan.unclear)) {
    // A file without a path can't be looked up and is left out here. If two files share a path,
    // the first one counts.
    for (const InputFile& file : sort.files) {
      if (!file.path().empty()) files_.emplace(file.path(), &file);
    }
  }

  SettledPlan settle(const SeePlaces& see_places) {
    // From here on file_of is called for the rows without a check, so what tidy leaves in `rows_`
    // must have the path of a file of this sort.
    MeantPlaces(sort_).tidy(rows_, left_);
    give_each_file_one_place();
    leave([&](const SortingPlan& row) { return why_nowhere(row); });
    const EnforcedFolders enforced = keep_to_folders();
    if (see_places) see_places(rows_, enforced);
    // The lambda owns the LookAlikes, so one object serves the whole pass; it is mutable because
    // why_outside takes it by non-const reference.
    leave([look_alikes = LookAlikes(sort_)](const SortingPlan& row) mutable {
      return why_outside(row, look_alikes);
    });
    // This has to follow see_places, which may still change folders and thereby decide whether a
    // file already lies where it should.
    const size_t filed = leave([&](SortingPlan& row) { return why_filed(row); });
    leave([&, why = WhyItStays(sort_, rows_)](const SortingPlan& row) { return why(row, file_of(row)); });
    finish_rows();
    finish_left();
    // Reads both lists, so it has to run before the return moves them away.
    std::vector<LeftInPlaceItem> unanswered = files_without_place();
    return {std::move(rows_), std::move(left_), std::move(unanswered), filed};
  }

 private:
  // Needs a row or item with a known path: a missing one is dereferenced unchecked, and `at`
  // throws for an unknown one. Ask knows() first where that isn't certain.
  const InputFile& file_of(const auto& row) const { return *files_.at(*row.source_path); }
  bool knows(const auto& row) const { return files_.contains(row.source_path.value_or("")); }

  // Takes the rows for which there is a reason over to the files that stay. Answers how many.
  template <class Why>
  size_t leave(Why why) {
    // `why` may change the row it keeps, as why_filed does. The planned folder goes along with a
    // file that stays; finish_left decides whether it is still worth telling.
    return std::erase_if(rows_, [&](SortingPlan& row) {
      Reason reason = why(row);
      if (!reason) return false;
      left_.push_back({row.file, std::move(reason), row.source_path, row.target_folder});
      return true;
    });
  }

  // What the plan also leaves stays, unless that was only copied. Of several rows the first counts.
  void give_each_file_one_place() {
    // Files that stay enter `placed` before the rows, so they win. If a.pdf is left with a real
    // reason and also has a row, the row goes and its folder is noted on the item. If the reason
    // was only copied, the item goes and the row counts. The insertion must stay the last
    // condition: a dropped item that had marked its file as placed would cost the file its row
    // too.
    std::set<const InputFile*> placed, with_row;
    for (const SortingPlan& row : rows_) with_row.insert(&file_of(row));
    std::erase_if(left_, [&](const LeftInPlaceItem& item) {
      return !knows(item) || (is_example(item.reason) && with_row.contains(&file_of(item))) ||
             !placed.insert(&file_of(item)).second;
    });
    // Points into `left_`, which must not grow or shrink while this map is in use.
    std::map<const InputFile*, LeftInPlaceItem*> left;
    for (LeftInPlaceItem& item : left_) left.emplace(&file_of(item), &item);
    std::erase_if(rows_, [&](const SortingPlan& row) {
      if (const auto item = left.find(&file_of(row)); item != left.end())
        item->second->target_folder = row.target_folder;
      return !placed.insert(&file_of(row)).second;
    });
  }

  // A wish for the name the file already has counts as no new name, and so does any name when the
  // sort doesn't rename.
  bool has_new_name(const SortingPlan& row) const {
    return sort_.rename && row.rename && *row.rename != search_name(*row.source_path);
  }

  // A row without a folder leaves its file where it is, and may rename it there.
  Reason why_nowhere(const SortingPlan& row) const {
    // The plan's own reason is preferred; the general phrase fills in when there is none or an
    // empty one.
    if (!row.target_folder.empty() || has_new_name(row)) return std::nullopt;
    return row.reason && !row.reason->empty() ? *row.reason : Sentence(kNoFolderNamed);
  }

  static Reason why_outside(const SortingPlan& row, LookAlikes& look_alikes) {
    if (!look_alikes.has(row.target_folder)) return std::nullopt;
    return Sentence(kLiesOutside, {{"folder", row.target_folder}});
  }

  // Looks at what part_to_make returns for the folder, not at the whole path.
  bool has_blank(std::string_view folder) const { return path_has_blank(there_.part_to_make(folder)); }

  // True for a row without a folder, for one that names the file's own, and for one that names the
  // top when the file lies there already.
  bool stays_in_its_folder(const SortingPlan& row) const {
    const std::string_view own = file_of(row).relative_dir();
    return row.target_folder.empty() || same_name_ignoring_slashes(row.target_folder, own) ||
           (row.target_folder == kTopFolder && own.empty());
  }

  EnforcedFolders keep_to_folders() {
    if (!sort_.folders) return {};
    // Rows that move go behind those that stay, in their old order, and the call returns the
    // moving ones. So the list of folders isn't enforced on a file that merely keeps its place.
    // `moving` looks into `rows_` and is void once leave() erases from it.
    const auto moving = std::ranges::stable_partition(
        rows_, [&](const SortingPlan& row) { return stays_in_its_folder(row); });
    const EnforcedFolders enforced = enforce_allowed_folders(std::span(moving), *sort_.folders);
    leave([&](const SortingPlan& row) {
      return row.target_folder == kNoMatchingFolder || has_blank(row.target_folder) ? Reason(kNoFolderFits)
                                                                                    : std::nullopt;
    });
    return enforced;
  }

  // The list of folders may say that the file's own is as good as the planned one.
  bool lies_well(const SortingPlan& row) const {
    // With Bills allowed and not strict, a file in Bills that is planned for Bills/2024 may stay.
    // A file in an allowed folder also stays when the plan has just the fallback for it. Files at
    // the top have no folder that could be allowed.
    if (stays_in_its_folder(row)) return true;
    const std::string_view own = file_of(row).relative_dir();
    if (!sort_.folders || own.empty() || !is_allowed_folder(own, allowed_, sort_.folders->strict))
      return false;
    return (!sort_.folders->strict && is_path_under(row.target_folder, own)) ||
           same_name_ignoring_slashes(row.target_folder, sort_.folders->fallback);
  }

  // A file that lies well but gets a new name remains a row. Its folder is cleared, which
  // finish_rows reads as the file's own, so it is renamed on the spot.
  Reason why_filed(SortingPlan& row) const {
    if (!lies_well(row)) return std::nullopt;
    if (!has_new_name(row)) return kAlreadyFiled;
    row.target_folder.clear();
    return std::nullopt;
  }

  void finish_rows() {
    for (SortingPlan& row : rows_) {
      // The order of these two lines matters. An empty folder first means the file's own,
      // afterwards it means the top. Swapped, a file in Old that is planned for the top would be
      // sent back to Old.
      if (row.target_folder.empty()) row.target_folder = file_of(row).relative_dir();
      if (row.target_folder == kTopFolder) row.target_folder.clear();
      if (is_example(row.reason)) row.reason.reset();
      if (!row.file_stamp) row.file_stamp = file_of(row).stamp();
    }
    // Comes last because names are compared within a folder, and the folders are final only now.
    keep_numbers();
  }

  // Where "day.jpg" and "day (1).jpg" both shall be "Beach.jpg", the second is "Beach (1).jpg".
  void keep_numbers() {
    std::map<std::pair<std::string, std::string>, size_t> wishes;  // By folder and name.
    for (const SortingPlan& row : rows_)
      if (row.rename) ++wishes[{row.target_folder, *row.rename}];
    for (SortingPlan& row : rows_) {
      // In the example both wish for Beach.jpg, which counts 2. The file numbered 1 tries Beach
      // (1).jpg, counts 1 there and takes it. If somebody else wishes for that name too, the count
      // is 2 and the row keeps its first wish.
      const int number = number_in(search_name(*row.source_path));
      if (!row.rename || number <= 0 || wishes[{row.target_folder, *row.rename}] < 2) continue;
      std::string name = numbered_name(*row.rename, number);
      if (++wishes[{row.target_folder, name}] == 1) row.rename = std::move(name);
    }
  }

  // A folder stays on an item as a suggestion, so it has to pass the same tests as a real target:
  // not the file's own, without blanks, under the roots the wish requires and among the allowed
  // ones.
  void finish_left() {
    const SortRequirements required = sort_requirements(sort_.prompt);
    const auto may_be_used = [&](const std::string& folder, std::string_view own) {
      return !same_name_ignoring_slashes(folder, own) && !has_blank(folder) &&
             meets_required_roots(required, folder) &&
             (!sort_.folders || is_allowed_folder(folder, allowed_, sort_.folders->strict));
    };
    for (LeftInPlaceItem& item : left_) {
      const bool lies_outside = item.reason && item.reason->code == kLiesOutside.code;
      if (item.target_folder &&
          (lies_outside || !may_be_used(*item.target_folder, file_of(item).relative_dir())))
        item.target_folder.reset();
      // Models put words of their own around these.
      for (const Phrase& phrase : {kAlreadyFiled, kNameIsUnclear})
        if (item.reason && to_lower(item.reason->text).find(phrase.fixed.text()) != std::string::npos)
          item.reason = phrase;
      if (is_example(item.reason)) item.reason.reset();
      // Stands last so that it overrides whatever reason the plan gave.
      if (has_unreadable_part(*item.source_path)) item.reason = kNameIsNoText;
    }
  }

  std::vector<LeftInPlaceItem> files_without_place() const {
    std::set<std::string_view> placed;
    for (const SortingPlan& row : rows_) placed.insert(*row.source_path);
    for (const LeftInPlaceItem& item : left_) placed.insert(*item.source_path);
    std::vector<LeftInPlaceItem> items;
    for (const InputFile& file : sort_.files) {
      // Inserting the path also skips a second file with the same one, so a path is listed once.
      if (file.path().empty() || !placed.insert(file.path()).second) continue;
      const auto unclear = unclear_.find(file.path());
      // The first that applies counts: an unreadable name, then what the planner found unclear,
      // then that the wish was about other files, and otherwise that no answer came.
      const Sentence reason = has_unreadable_part(file.path()) ? kNameIsNoText
                              : unclear != unclear_.end()      ? unclear->second
                              : sort_.scoped                   ? kNotMeant
                                                               : kNoAnswer;
      items.push_back({relative_ref_key(file), reason, std::string(file.path())});
    }
    return items;
  }

  // Has to be declared before `allowed_` and `there_`, which are made from it: members are
  // initialized in this order.
  const SortToPlan& sort_;
  const AllowedFolders allowed_{sort_.folders.value_or(FolderConstraint())};
  const FoldersThere there_{sort_.existing_folders};
  std::vector<SortingPlan> rows_;
  std::vector<LeftInPlaceItem> left_;
  const UnclearFiles unclear_;
  std::unordered_map<std::string_view, const InputFile*> files_;  // By their paths.
};

}  // namespace

SettledPlan settle_plan(PreviewRunState plan, const SortToPlan& sort, const SeePlaces& see_places) {
  return Settling(std::move(plan), sort).settle(see_places);
}

SettledPlan settle_answer(const std::string& answer, const SortToPlan& sort, AskForPlan ask) {
  // `ask` is handed to AskedForm for a second try at the form. A reply without a plan is refused
  // before settling, which would otherwise report all files as unanswered.
  PlanReply reply = AskedForm(sort, std::move(ask)).read(answer, sort.files);
  reply.refuse_without_plan();
  return settle_plan({.rows = std::move(reply.rows),
                      .left_in_place = std::move(reply.left_in_place),
                      .unclear = std::move(reply.unclear)},
                     sort);
}

}  // namespace quorva
