#include "rules/run/file_choice.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <span>
#include <unordered_set>

#include "base/text.h"
#include "base/thread.h"
#include "os/file_tags.h"
#include "os/regular_file.h"
#include "rules/language/actions.h"
#include "rules/language/conditions.h"
#include "rules/language/folders.h"
#include "rules/language/scope.h"
#include "rules/run/run_phrases.h"
#include "rules/run/run_progress.h"

namespace quorva::rules {
namespace {

// Files are looked at in batches: many threads ask the disk, then one judges. What doesn't match is
// forgotten with its batch.
constexpr size_t kBatch = 16'384;
constexpr size_t kBatchWithTexts = 256;

// Calls `work` for each item, on several threads where that is worth starting them.
template <class Items, class Work>
void for_all(Items&& items, size_t items_per_thread, const Run& run, Work work) {
  const auto do_share = [&](size_t share) {
    const size_t end = std::min(items.size(), (share + 1) * items_per_thread);
    try {
      for (size_t i = share * items_per_thread; i < end && !run.stopped(); ++i) work(items[i]);
    } catch (const Stopped&) {  // Thrown again below, on the caller's thread.
    }
  };
  const size_t shares = (items.size() + items_per_thread - 1) / items_per_thread;
  shares > 1 ? share_work("rule-files", shares, do_share) : do_share(0);
  if (run.stopped()) throw Stopped();
}

size_t files_per_thread(const FactsInFile& needs) {
  return needs.inside ? 8 : 256;
}

void add_facts(FileMetadata& file, const PlannedDisk::File& place, const FactsInFile& needs) {
  if (needs.inside) {
    try {
      FileMetadata facts = read_file_info(place.on_disk);
      facts.name = std::move(file.name);
      facts.extension = std::move(file.extension);
      facts.path = std::move(file.path);
      facts.content_preview.reset();
      file = std::move(facts);
    } catch (const Error&) {  // It has just gone. Whatever is done to it will say so.
    }
  } else if (needs.tags) {
    file.finder_tags = read_file_tags(place.on_disk);
  }
  for (const TagSpec& change : place.tags) file.finder_tags = change.applied_to(file.finder_tags);
}

// The facts that a file has and does not tell us. Its tags, too, are only for those who may read it. That a
// file has just gone, whatever is done to it will tell.
FactsInFile unread_facts(const std::filesystem::path& file) {
  if (is_cloud_placeholder(file)) return {.inside = true, .content = true};  // Reading it would fetch it.
  const bool is_closed = !try_open_regular_file(file) && errno != ENOENT;
  return {.tags = is_closed, .inside = is_closed, .content = is_closed};
}

struct Look {
  std::string_view path;
  PlannedDisk::File place;
  std::string judged_path;            // By the rule.
  std::optional<FileKind> kind = {};  // Nothing when it is missing.
  FileMetadata file = {};
  FactsInFile unread = {};
};

void look_at(Look& look, const FactsInFile& needs) {
  // The system would end a path at a NUL, and count a relative one from wherever the program was started.
  if (!look.path.starts_with('/') || look.path.find('\0') != std::string_view::npos) return;
  const auto details = own_file_details(look.place.on_disk);
  if (!details) return;
  look.kind = details->kind;
  if (look.kind != FileKind::kFile) return;
  look.file = file_info_from_outside(look.judged_path, *details);
  if (needs.any()) look.unread = unread_facts(look.place.on_disk);
  add_facts(look.file, look.place, needs);
}

void add_text(Look& look, const ReadScan& read_scan, const Run& run) {
  if (look.unread.content) return;
  try {
    look.file.content_preview = load_rule_file_content(look.place.on_disk, look.file.size, read_scan, run);
  } catch (const Error&) {  // A preview counts it among the files without text.
    look.unread.content = true;
  }
}

FileChoice::Untaken why_untaken(const Look& look) {
  const std::string path(look.path);
  if (look.kind) return {path, {kNoFile, {{"file", path}}}, false};
  // Listings put this character for bytes that are no text. Such a file is there, but not under this path.
  if (path.find("\uFFFD") == path.npos) return {path, {kFileGone, {{"file", path}}}, true};
  return {path, kNameIsNoText, false};
}

std::string judged_path(std::string_view path, const OwnOutputs& own) {
  const auto output = own.empty() ? own.end() : own.find(std::string(path));
  return output == own.end() ? std::string(path) : output->second.before;
}

class Chooser {
 public:
  Chooser(const Rule& rule, PatternBudget& budget, const Run& run, const ConditionListener& listener,
          const OwnOutputs& own, const PlannedDisk& disk, const ReadScan& read_scan)
      : conditions_(rule.conditions, local_now(), budget),
        run_(run),
        listener_(listener),
        own_(own),
        disk_(disk),
        read_scan_(read_scan) {}

  const FactsInFile& needs() const { return conditions_.needs(); }

  // `begin` tells how many were looked at before, and `total` how many there are.
  void judge(std::span<const std::string_view> paths, size_t begin, size_t total, FileChoice& choice) {
    looks_.clear();
    for (const std::string_view path : paths)
      looks_.push_back({path, disk_.file_at(std::string(path)), judged_path(path, own_)});
    for_all(looks_, files_per_thread(needs()), run_, [&](Look& look) { look_at(look, needs()); });

    std::vector<Look*> files;
    for (Look& look : looks_) {
      if (look.kind == FileKind::kFile) {
        files.push_back(&look);
      } else if (auto untaken = why_untaken(look); untaken.is_missing || may_match(look.path)) {
        choice.untaken.push_back(std::move(untaken));
      } else {
        ++choice.evaluated;
      }
    }
    choice.evaluated += std::ssize(files);
    if (needs().content) {
      std::atomic<size_t> read = begin;  // Recognising a scan takes seconds.
      keep_and_read_those_in_doubt(files, choice,
                                   [&] { report_progress(run_, RunPhase::kChecking, ++read, total); });
    }

    for (Look* look : files) {
      if (run_.stopped()) throw Stopped();
      FileMetadata& file = look->file;
      const auto matches = conditions_.group_matches(file, look->unread, listener_for(file));
      if (matches == true) {
        file.content_preview.reset();
        choice.matched.push_back({std::move(file), std::string(look->path), look->place.on_disk});
      } else if (!matches && look->unread.all()) {
        leave_unread_file(std::string(look->path), choice);
      }
    }
  }

 private:
  // As far as the name alone tells.
  bool may_match(std::string_view path) const {
    constexpr FactsInFile kAll{.outside = true, .tags = true, .inside = true, .content = true};
    return conditions_.group_matches(file_info_from_outside(path, {}), kAll) != false;
  }

  void keep_and_read_those_in_doubt(std::vector<Look*>& files, FileChoice& choice,
                                    const std::function<void()>& after_each) const {
    std::erase_if(files, [&](Look* look) {
      return conditions_.rejected_without_content(look->file, look->unread, listener_for(look->file));
    });
    for_all(files, 1, run_, [&](Look* look) {
      add_text(*look, read_scan_, run_);
      after_each();
    });
    choice.read_for_text += std::ssize(files);
    choice.without_text += std::ranges::count_if(
        files, [](Look* look) { return trim(look->file.content_preview.value_or("")).empty(); });
  }

  ReadyConditions::Listener listener_for(const FileMetadata& file) const {
    if (!listener_) return nullptr;
    return [this, &file](size_t condition, bool held) { listener_(condition, file, held); };
  }

  const ReadyConditions conditions_;
  const Run& run_;
  const ConditionListener& listener_;
  const OwnOutputs& own_;
  const PlannedDisk& disk_;
  const ReadScan& read_scan_;
  std::vector<Look> looks_;  // Of the present batch.
};

std::vector<std::string_view> paths_in_scope(const Rule& rule, const std::vector<std::string>& paths,
                                             PatternBudget& budget, const OwnOutputs& own,
                                             FileChoice& choice) {
  const auto scope = compile_scope_glob(rule);
  std::unordered_set<std::string_view> seen(paths.size());
  std::vector<std::string_view> in_scope;
  for (const std::string& path : paths) {
    if (seen.insert(path).second && !outside_rule_scope(scope, judged_path(path, own), budget))
      in_scope.push_back(path);
  }
  choice.given = std::ssize(seen);
  choice.out_of_scope = choice.given - std::ssize(in_scope);
  return in_scope;
}

}  // namespace

void leave_unread_file(const std::string& path, FileChoice& choice) {
  --choice.evaluated;
  choice.untaken.push_back({path, kFileClosed, false});
}

FileChoice choose_files(const Rule& rule, const std::vector<std::string>& paths, PatternBudget& budget,
                        const Run& run, const ConditionListener& listener, const OwnOutputs& own,
                        const PlannedDisk& disk, const ReadScan& read_scan) {
  FileChoice choice;
  Chooser chooser(rule, budget, run, listener, own, disk, read_scan);
  const std::vector<std::string_view> in_scope = paths_in_scope(rule, paths, budget, own, choice);
  const size_t batch = chooser.needs().content ? kBatchWithTexts : kBatch;
  for (size_t begin = 0; begin < in_scope.size(); begin += batch) {
    report_progress(run, RunPhase::kChecking, begin, in_scope.size());
    chooser.judge(std::span(in_scope).subspan(begin, std::min(batch, in_scope.size() - begin)), begin,
                  in_scope.size(), choice);
  }

  const FactsInFile for_actions = facts_needed(rule.actions);
  FactsInFile wanted = for_actions;
  wanted.tags |= std::ranges::count(rule.actions, ActionKind::kTag, action_kind) > 0;
  if (!chooser.needs().inside && (wanted.inside || wanted.tags)) {
    for_all(choice.matched, files_per_thread(wanted), run,
            [&](ChosenFile& file) { add_facts(file, disk.file_at(file.given), wanted); });
  }
  // Else a photo that can't be read would go to "Undated".
  std::erase_if(choice.matched, [&](const ChosenFile& file) {
    const bool is_unread = for_actions.any() && for_actions.overlaps(unread_facts(file.on_disk));
    if (is_unread) leave_unread_file(file.given, choice);
    return is_unread;
  });
  return choice;
}

}  // namespace quorva::rules
