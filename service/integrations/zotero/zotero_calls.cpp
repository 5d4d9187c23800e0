/*
 * Answers the web calls for sorting papers into a Zotero library: connecting with a key, listing
 * collections, telling which files are filed, and making and applying a plan. preview stores its
 * plan as a job and answers with the job's id; apply takes that id and files the stored plan. Both
 * preview and filed rely on keys_in, which compares the keys kept by earlier sorts with what the
 * library still has. Each call makes its own Library, but all share the desk and the pauses.
 */
#include "base/text.h"
#include "service/integrations/zotero/calls.h"
#include "service/integrations/zotero/filing.h"
#include "service/integrations/zotero/jobs.h"
#include "service/integrations/zotero/planning.h"

namespace quorva::service::integrations {
namespace {

using Object = json::Value::Object;

constexpr size_t kMostPapers = 50;

struct KeyGiven {
  std::string api_key;
  static const json::Record record;
};
const json::Record KeyGiven::record{"KeyGiven", json::field("api_key", &KeyGiven::api_key)};

// Pages send the plan along, but the stored one counts.
struct JobNamed {
  std::string job_id;
  static const json::Record record;
};
const json::Record JobNamed::record{"JobNamed", json::field("job_id", &JobNamed::job_id)};

struct FilesNamed {
  std::vector<PaperFile> files;
  static const json::Record record;
};
const json::Record FilesNamed::record{"FilesNamed", json::field("files", &FilesNamed::files)};

class ZoteroCalls {
 public:
  ZoteroCalls(std::shared_ptr<Desk> desk, Models& models) : desk_(std::move(desk)), models_(models) {}

  Reply connect(const Request& request, const Run& run) {
    const std::string account = desk_->office.caller(request).id;
    // grant_of_key throws for a bad key before put is reached, so such a key is never stored. The
    // text read from the request lives only until this statement ends, so no view of it may be
    // kept for later.
    const Grant grant = desk_->grants.put(grant_of_key(account, trim(request.read<KeyGiven>().api_key), run));
    return json_reply(Object{{"connection_id", grant.id}, {"account_label", grant.label}});
  }

  Reply collections(const Request& request, const Run& run) {
    constexpr size_t kUsual = 25, kMost = 100;
    Library library(*desk_, pauses_, desk_->grant_of_caller(request, kZotero), run);
    const std::string wanted = to_lower(trim(value_of(request.query, "q")));
    const size_t limit = limit_of(request, kUsual, kMost);
    json::Value::Array found;
    for (const Collection& collection : library.collections()) {
      if (found.size() == limit) break;
      // The whole path is searched, so "thesis" also finds "Thesis / Methods". An empty query is
      // found in every path and lists them all, up to the limit.
      if (to_lower(collection.path).find(wanted) == std::string::npos) continue;
      found.emplace_back(
          Object{{"key", collection.key}, {"name", collection.name}, {"path", collection.path}});
    }
    return json_reply(Object{{"results", std::move(found)}});
  }

  // Which of a folder's papers need no further sort.
  Reply filed(const Request& request, const Run& run) {
    const Grant grant = desk_->grant_of_caller(request, kZotero);
    Library library(*desk_, pauses_, grant, run);
    const auto kept = keys_in(library, grant, request.read<FilesNamed>().files);
    json::Value::Array filed;
    for (const auto& [path, keys] : kept) {
      if (!keys.attachment.empty()) filed.emplace_back(path);
    }
    return json_reply(Object{{"filed", std::move(filed)}});
  }

  Reply preview(const Request& request, const Run& run) {
    const Grant grant = desk_->grant_of_caller(request, kZotero);
    auto wish = request.read<PapersWish>();
    // The limit counts all papers sent, before those that are already filed drop out. After that
    // the list may be empty, which gives a plan without items.
    if (wish.files.empty() || wish.files.size() > kMostPapers) {
      throw Refusal::as_error(400, refusals::kPapersInOneSort, {{"most", kMostPapers}});
    }
    Library library(*desk_, pauses_, grant, run);
    std::vector<PaperFile> files;
    for (const Paper& paper : wish.files) files.push_back(paper.file);
    const auto kept = keys_in(library, grant, files);
    // Only a paper whose attachment is still there drops out. One with an item but no attachment
    // stays in the wish and gets its earlier item key back below.
    const auto already_there = std::erase_if(wish.files, [&](const Paper& paper) {
      const auto keys = kept.find(paper.file.local_path);
      return keys != kept.end() && !keys->second.attachment.empty();
    });
    PaperPlan plan = plan_papers(models_, wish, library.collections(), run);
    plan.already_there = already_there;
    join_papers(plan, library);
    // This must follow join_papers, which also sets item keys: the key kept from the earlier try
    // has the last word.
    for (PlannedPaper& paper : plan.items) {
      // An answer was lost, and the person has started over.
      if (const auto keys = kept.find(paper.local_path); keys != kept.end())
        paper.item_key = keys->second.item;
    }
    return json_reply(Object{{"job_id", add_zotero_job(desk_->office.database, grant, plan)},
                             {"plan", json::to_json_value(plan)}});
  }

  Reply apply(const Request& request, const Run& run) {
    const std::string account = desk_->office.caller(request).id;
    const std::string id = request.read<JobNamed>().job_id;
    const ZoteroJob job = find_zotero_job(desk_->office.database, account, id);
    // The turn needs a name, although nothing reads it: a temporary would be gone at the end of
    // this statement, not at the end of the call.
    const auto turn = desk_->jobs.take(id, run);
    const Grant grant = desk_->grants.active(account, kZotero);
    // The person may have connected another library since the preview, and the plan's collection
    // keys belong to the first one.
    if (grant.user != job.user) throw Refusal::as_error(409, refusals::kOtherLibrary);
    Library library(*desk_, pauses_, grant, Run());  // It goes on when the caller hangs up.
    try {
      // The keys are kept before anything is sent. If an answer is then lost, a later preview can
      // still find what has arrived and use its item key again.
      keep_keys(desk_->office.database, account, job);
      const size_t created = file_papers(library, job.plan);
      // Of five planned papers with three created, this reports 2 as failed.
      return json_reply(Object{{"created", created}, {"failed", job.plan.items.size() - created}});
    } catch (const NoAnswer& silence) {
      throw Refusal::as_error(502, refusals::kZoteroLost, {{"cause", silence.sentence()}});
    }
  }

 private:
  // Of the files whose items the library has, by their paths. Without the attachment's where that is missing.
  std::map<std::string, KeptKeys> keys_in(Library& library, const Grant& grant,
                                          const std::vector<PaperFile>& files) {
    auto kept = kept_keys(desk_->office.database, grant, files);
    std::vector<std::string> keys;
    for (const auto& [_, own] : kept) keys.insert(keys.end(), {own.item, own.attachment});
    const Items there = library.find_items(keys);
    // A file whose item is gone is dropped altogether, so preview plans it with fresh keys. Where
    // only the attachment is gone, the item key stays and the other is emptied, which filed and
    // preview read as not yet filed.
    std::erase_if(kept, [&](const auto& entry) { return !there.contains(entry.second.item); });
    for (auto& [_, own] : kept) {
      if (!there.contains(own.attachment)) own.attachment.clear();
    }
    return kept;
  }

  const std::shared_ptr<Desk> desk_;
  Models& models_;
  // Lives as long as the handlers do, so a pause that Zotero asked for in one call also holds for
  // the next.
  Pauses pauses_;
};

}  // namespace

void add_zotero_calls(Server& server, const std::shared_ptr<Desk>& desk, Models& models) {
  create_zotero_tables(desk->office.database);
  // The handlers share this one object, and with it the pauses.
  const auto calls = std::make_shared<ZoteroCalls>(desk, models);
  server.post_waiting("/api/integrations/zotero/connect-with-key", handler(calls, &ZoteroCalls::connect));
  server.get_waiting("/api/integrations/zotero/collections", handler(calls, &ZoteroCalls::collections));
  server.post_waiting("/api/integrations/zotero/sort/filed", handler(calls, &ZoteroCalls::filed),
                      kLargestQuestion);
  server.post_for_model("/api/integrations/zotero/sort/preview", handler(calls, &ZoteroCalls::preview),
                        kLargestQuestion);
  server.post_waiting("/api/integrations/zotero/sort/apply", handler(calls, &ZoteroCalls::apply));
}

}  // namespace quorva::service::integrations
