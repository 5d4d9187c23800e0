/*
 * Makes the plan for a Drive folder without moving anything. preview_folder lists the files, gives
 * them path-like aliases, and has BatchPlanner put them to the model batch by batch, or plan them
 * all at once by simple rules when no model is there. Answers are matched to files by path and
 * turned into rows with Drive ids. The folders known so far pass through all of this: the listing
 * starts them, planned targets add to what the next batch is told, and at the end Drive is asked
 * which of the targets' folders exist.
 */
#include "service/integrations/drive/preview.h"

#include <algorithm>
#include <deque>
#include <map>
#include <set>
#include <span>

#include "base/text.h"
#include "files/paths/file_names.h"
#include "llm/protocol/no_model.h"
#include "service/integrations/drive/target_folders.h"
#include "sort/plan/folder_paths.h"
#include "sort/plan/reasons.h"
#include "sort/planners/plan_prompts.h"
#include "sort/planners/without_model/plan_without_model.h"
#include "sort/preview/folder_constraint.h"
#include "sort/preview/settled_plan.h"

namespace quorva::service::integrations {

const json::Record PreviewWish::record{
    "PreviewWish",
    json::field("folder_id", &PreviewWish::folder_id),
    json::field("prompt", &PreviewWish::prompt),
    json::field("rename_files", &PreviewWish::rename_files).defaulted(),
    json::field("include_subdirectories", &PreviewWish::include_subdirectories).defaulted(),
};

namespace {

constexpr size_t kMostFiles = 2000;
constexpr size_t kMostFolders = 2000;
constexpr size_t kMostOpenedToTell = 50;  // Each takes a request.

// Planners think in paths, where a name is unique, holds no "/" and tells its kind by its extension. None of
// that is so in Drive, so each file gets a name of that sort for the time of planning.
struct ListedFile {
  DriveFile file;
  std::string dir;  // Below the sorted folder.
  std::string alias;
};

struct Listing {
  std::vector<ListedFile> files;
  std::vector<std::string> top_folders;
  std::map<std::string, std::string> folder_ids;  // By their paths below the sorted folder.
  std::set<std::string> opened;                   // The ids of those whose subfolders are among them.
  bool is_cut = false;
};

// For Google's own documents, as its desktop client names them. Empty for other files.
std::string_view extension_for(std::string_view mime_type) {
  constexpr std::string_view kGoogle = "application/vnd.google-apps.";
  if (!mime_type.starts_with(kGoogle)) return "";
  const std::string_view kind = mime_type.substr(kGoogle.size());
  if (kind == "document") return ".gdoc";
  if (kind == "spreadsheet") return ".gsheet";
  if (kind == "presentation") return ".gslides";
  return kind == "drawing" ? ".gdraw" : ".glink";
}

// Makes names unique within a folder, regardless of case. Of three files "Scan.pdf" the first
// keeps its name and sets the count to 1; the second becomes "Scan (1).pdf" and raises it to 2;
// the third becomes "Scan (2).pdf". If a numbered name is taken as well, the loop goes on to the
// next number.
void give_aliases(std::vector<ListedFile>& files) {
  std::map<std::string, int> uses;  // By path, in lower case.
  for (ListedFile& listed : files) {
    const auto uses_of = [&](const std::string& name) -> int& {
      return uses[to_lower(listed.dir + "/" + name)];
    };
    const std::string plain =
        without_separators(listed.file.name) + std::string(extension_for(listed.file.mime_type));
    listed.alias = plain;
    while (uses_of(listed.alias) > 0) listed.alias = numbered_name(plain, uses_of(plain)++);
    ++uses_of(listed.alias);
  }
}

// Level by level (breadth first), so that the cap takes the deepest files.
Listing list_files(Drive& drive, const DriveFile& top, bool with_subfolders) {
  Listing listing;
  std::deque<std::pair<std::string, std::string>> waiting{{top.id, ""}};
  for (size_t folders = 0; !waiting.empty() && !listing.is_cut; ++folders) {
    // Taken out of the queue before pop_front, which destroys the entry.
    const auto [id, dir] = std::move(waiting.front());
    waiting.pop_front();
    listing.opened.insert(id);
    std::vector<DriveFile> children = drive.children(id, kMostFiles + kMostFolders);
    listing.is_cut = children.size() > kMostFiles + kMostFolders || folders == kMostFolders;
    // Of several folders with one name, files go into the first.
    const auto known = listing.folder_ids.find(dir);
    // emplace keeps the first id for a path. With two folders "Bills", the files of both are
    // listed under "Bills", but the subfolders of the second are not recorded as targets.
    const bool takes_files = dir.empty() || (known != listing.folder_ids.end() && known->second == id);
    for (DriveFile& child : children) {
      if (child.is_folder()) {
        if (dir.empty()) listing.top_folders.push_back(child.name);
        const std::string path = (dir.empty() ? "" : dir + "/") + without_separators(child.name);
        if (takes_files) listing.folder_ids.emplace(path, child.id);
        if (with_subfolders) waiting.emplace_back(child.id, path);
      } else if (listing.files.size() == kMostFiles) {
        listing.is_cut = true;
      } else if (child.lies_in(id)) {
        listing.files.push_back({std::move(child), dir, ""});
      }
    }
  }
  // Waits for the full list, because files from two folders of the same name share one dir and
  // their names can clash.
  give_aliases(listing.files);
  return listing;
}

// Adds one level of folders below the path. An id that was opened before costs no second request.
void list_subfolders(Drive& drive, Listing& listing, const std::string& path, const std::string& id) {
  if (!listing.opened.insert(id).second) return;
  for (const DriveFile& folder : drive.subfolders(id))
    listing.folder_ids.emplace(path + "/" + without_separators(folder.name), folder.id);
}

// Those that are there, as far as the plan's targets lead into folders that were not opened yet.
std::vector<std::string> present_folders(Drive& drive, Listing& listing, const std::vector<PlanRow>& rows) {
  for (const PlanRow& row : rows) {
    for (size_t end = row.target_folder.find('/'); end != std::string::npos;
         end = row.target_folder.find('/', end + 1)) {
      const std::string above = row.target_folder.substr(0, end);
      const auto id = listing.folder_ids.find(above);
      if (id == listing.folder_ids.end()) break;
      list_subfolders(drive, listing, above, id->second);
    }
  }
  std::vector<std::string> paths{std::string(kTopFolder)};
  for (const auto& [path, _] : listing.folder_ids) paths.push_back(path);
  return paths;
}

// The model saw the alias. One that it leaves as it is, or only numbers, is no new name.
std::optional<std::string> new_name_of(const ListedFile& listed, std::string_view proposed) {
  if (trim(proposed).empty()) return std::nullopt;
  std::string name = build_renamed_file_name(without_separators(proposed), listed.alias);
  if (name == listed.alias) return std::nullopt;
  // The extension was added for planning and is not part of the name in Drive, so "Meeting.gdoc"
  // becomes "Meeting" again. For other files it is empty, and nothing is cut off.
  if (const auto added = extension_for(listed.file.mime_type); name.ends_with(added))
    name.resize(name.size() - added.size());
  // Compared with the real name, too: a file "Scan.pdf" seen as "Scan (1).pdf" gets no new name if
  // the outcome is "Scan.pdf".
  return name.empty() || name == listed.file.name ? std::nullopt : std::optional(name);
}

// Collects the rows, the files for the job and the files that stay, over all batches. folders_ and
// most_at_once_ carry over from one batch to the next, so the batches must run one after the
// other.
class BatchPlanner {
 public:
  BatchPlanner(Models& models, const DriveFile& folder, const PreviewWish& wish, const Listing& listing,
               Run run)
      : models_(models), run_(std::move(run)), top_("/" + without_separators(folder.name)) {
    // Copied at this point, so subfolders added to the listing later are not told to the model.
    for (const auto& [path, _] : listing.folder_ids) folders_.insert(path);
    sort_.prompt = wish.prompt;
    sort_.language = folder_language(std::nullopt);
    sort_.rename = wish.rename_files;
    PreviewRequest request;
    request.prompt = wish.prompt;  // It may name the only folders to use.
    sort_.folders = constraint_of_request(request);
  }

  // What the model leaves out is asked once more, and then given up.
  void plan(std::span<const ListedFile> files, uint64_t number, uint64_t total) {
    while (!files.empty()) {
      // Cut anew each time round, since most_at_once_ may have shrunk.
      const size_t size = std::min(most_at_once_, files.size());
      Unplanned unplanned = by_path(files.first(size));
      for (int tries = 0; tries < 2 && !unplanned.empty(); ++tries) {
        try {
          // take() removes the answered files from unplanned, so the second try asks for the
          // remaining ones alone.
          take(ask(unplanned, number, total), unplanned);
          has_plan = true;
        } catch (const LLMError& error) {
          // Looked at on the first try alone, when nothing of this batch has been taken. So the
          // same files can be cut into smaller batches without planning one twice.
          if (tries == 0 && is_too_much_at_once(error, size)) most_at_once_ = smaller_batch(size);
          if (most_at_once_ < size) break;
          // A second error ends the preview if there are no rows yet. Otherwise the earlier rows
          // are kept, and the files of this batch count as given up.
          if (tries > 0 && preview.rows.empty()) throw Refusal(502, error.sentence());
        } catch (const UnusableReply&) {  // Counted below.
        }
      }
      // The files have not been advanced, so the next round starts with the same ones in a smaller
      // batch, and none are given up.
      if (most_at_once_ < size) continue;
      given_up += unplanned.size();
      files = files.subspan(size);
    }
  }

  // Takes all files in one go, as there is no model whose limit would matter. When the simple
  // planner can't follow the wish, the person gets a refusal; other errors pass on unchanged.
  void plan_without_model(std::span<const ListedFile> files) {
    Unplanned unplanned = by_path(files);
    describe(unplanned);
    try {
      take(settle_plan(without_model::plan_without_model(sort_), sort_), unplanned);
    } catch (const Error& error) {
      if (!error.is(kNoModelAnswers)) throw;
      throw Refusal(503, refusals::kOnlySimpleSorts);
    }
    has_lacked_model = true;
  }

  Preview preview;
  size_t given_up = 0;
  bool has_plan = false;  // An empty one is a plan, too: nothing fits.
  bool has_lacked_model = false;

 private:
  using Unplanned = std::map<std::string, const ListedFile*>;  // By the path that the planner sees.

  // Gives keys such as "/Taxes/2023/Scan.pdf", unique thanks to the aliases. The pointers lead
  // into the listing's files, which must not be moved or resized while planning goes on.
  Unplanned by_path(std::span<const ListedFile> files) const {
    Unplanned unplanned;
    for (const ListedFile& listed : files) {
      unplanned[fmt::format("{}/{}{}{}", top_, listed.dir, listed.dir.empty() ? "" : "/", listed.alias)] =
          &listed;
    }
    return unplanned;
  }

  // Overwrites the files and folders in sort_, so it has to run before sort_ is used for another
  // set of files. The folders include targets named by earlier batches, which lets a later batch
  // reuse them.
  void describe(const Unplanned& files) {
    sort_.existing_folders.assign(folders_.begin(), folders_.end());
    sort_.files.clear();
    for (const auto& [path, listed] : files) {
      sort_.files.emplace_back(
          json::Value::Object{{"name", listed->alias},
                              {"path", path},
                              {"relativeDir", listed->dir},
                              {"createdAt", seconds_of_date(listed->file.created.substr(0, 10))},
                              {"modifiedAt", seconds_of_date(listed->file.modified.substr(0, 10))}});
    }
  }

  SettledPlan ask(const Unplanned& files, uint64_t number, uint64_t total) {
    describe(files);
    const PromptBatch batch{sort_.files, sort_.folders ? &*sort_.folders : nullptr, &folders_, number, total};
    // settle_answer gets this as well, so that it can put further questions to the same model
    // under the same run.
    const auto ask = [&](const LLMRequest& question) { return models_.generate(question, run_).content; };
    return settle_answer(ask(sort_batch_request(sort_, batch, longest_plan(files.size(), sort_.rename))),
                         sort_, ask);
  }

  void take(const SettledPlan& plan, Unplanned& unplanned) {
    for (const LeftInPlaceItem& left : plan.left_in_place) {
      if (const auto taken = unplanned.extract(*left.source_path))
        preview.staying.push_back({taken.mapped()->file.name, left.reason.value_or(Sentence())});
    }
    for (const SortingPlan& row : plan.rows) {
      // Taking the file out of the map drops paths that the planner made up, and a second row for
      // the same file.
      const auto taken = unplanned.extract(*row.source_path);
      if (!taken) continue;
      const ListedFile& listed = *taken.mapped();
      const auto name = sort_.rename ? new_name_of(listed, row.rename.value_or("")) : std::nullopt;
      const bool only_renames = row.target_folder == listed.dir;
      if (only_renames && !name) {  // Of two files called "Scan.pdf" the planner sees one as "Scan (1).pdf".
        preview.staying.push_back({listed.file.name, kAlreadyFiled});
        continue;
      }
      // An empty target from the planner means the sorted folder, while in a PlanRow it means the
      // file's own. So a file in "Inbox" with target "" gets ".", and one with target "Inbox" and
      // a new name gets "".
      const std::string folder(row.target_folder.empty() ? kTopFolder : row.target_folder);
      preview.rows.push_back({listed.file.id, listed.file.name, only_renames ? "" : folder, name});
      // Added alongside each row, so that the job knows the files of the plan, with the place and
      // name that apply_job later checks and undo_job returns to.
      preview.files.push_back({listed.file.id, listed.file.parents.front(), listed.file.name});
      if (!row.target_folder.empty()) folders_.insert(row.target_folder);
    }
  }

  Models& models_;
  const Run run_;
  const std::string top_;
  std::set<std::string, std::less<>> folders_;  // That are there, or that the batches before have named.
  SortToPlan sort_;
  size_t most_at_once_ = kMostFilesForModel;  // Less once the model has refused so many.
};

// Several can apply at once; reply_of joins them in this order.
std::vector<Sentence> warnings_of(const Listing& listing, const BatchPlanner& planner) {
  std::vector<Sentence> warnings;
  if (listing.is_cut)
    warnings.emplace_back(refusals::kDriveFolderTooLarge, Sentence::Facts{{"count", listing.files.size()}});
  if (planner.given_up > 0)
    warnings.emplace_back(refusals::kNoPlaceForSome, Sentence::Facts{{"count", planner.given_up}});
  if (planner.has_lacked_model) warnings.emplace_back(refusals::kSortedWithoutModel);
  if (listing.files.empty()) warnings.emplace_back(refusals::kNothingToMove);
  return warnings;
}

}  // namespace

Preview preview_folder(Drive& drive, Models& models, const DriveFile& folder, const PreviewWish& wish,
                       const Run& run) {
  Listing listing = list_files(drive, folder, wish.include_subdirectories);
  const std::span files(listing.files);
  // An empty folder needs no model, so none is asked for. It then yields no batches and ends as an
  // empty preview with a warning.
  const bool has_model = files.empty() || models.is_one_there(run);
  // "Clients" alone doesn't tell a model that "Clients/Smith" is there.
  const auto top_folders = listing.folder_ids;
  for (const auto& [path, id] : top_folders) {
    // The sorted folder is already among the opened ones, so at most 50 others are opened here
    // before the count passes the limit.
    if (!has_model || files.empty() || listing.opened.size() > kMostOpenedToTell) break;
    list_subfolders(drive, listing, path, id);
  }
  // Rounds up: if a batch held 50, 120 files would give (120 + 49) / 50 = 3 batches, of 50, 50 and
  // 20.
  const size_t batches = has_model ? (files.size() + kMostFilesForModel - 1) / kMostFilesForModel : 0;
  // Built after the subfolders are listed, since the constructor copies the known folders.
  BatchPlanner planner(models, folder, wish, listing, run);
  if (!has_model) planner.plan_without_model(files);
  for (size_t batch = 0; batch < batches; ++batch) {
    const auto rest = files.subspan(batch * kMostFilesForModel);
    planner.plan(rest.first(std::min(rest.size(), kMostFilesForModel)), batch + 1, batches);
  }
  // Refused when files were given up and no batch brought a usable answer. If one did, even with
  // an empty plan, the files given up become a warning.
  if (planner.given_up > 0 && !planner.has_plan) throw Refusal(502, refusals::kNoUsablePlan);
  planner.preview.warnings = warnings_of(listing, planner);
  // Needs the finished rows, as it opens just the folders that their targets lead through.
  planner.preview.present_folders = present_folders(drive, listing, planner.preview.rows);
  if (!wish.include_subdirectories) planner.preview.subfolders_skipped = listing.top_folders;
  // A member is not moved out on its own when returned, so without std::move the whole preview
  // would be copied.
  return std::move(planner.preview);
}

}  // namespace quorva::service::integrations
