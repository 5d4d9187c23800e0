/*
 * Reads Clio's lists page by page and stores each page as it comes, while collecting the ids seen.
 * Rows with other ids are removed only after a list's last page, since until then an id not yet
 * seen may still follow. Each write goes through one function that first checks the account and
 * whose copy this is. When the link or the categories fail, the run goes on; a failure with the
 * matters ends it before the time is noted.
 */
#include "clio/index/refresh.h"

#include <chrono>
#include <functional>
#include <optional>
#include <string>
#include <unordered_set>
#include <vector>

#include "analytics/track.h"
#include "base/log.h"
#include "clio/api/client.h"
#include "clio/index/categories.h"
#include "clio/index/custom_action.h"
#include "clio/index/matters.h"
#include "clio/index/owner.h"

namespace quorva::clio {
namespace {

constexpr std::chrono::seconds kLaunchDelay{3};
// At 200 matters a page this makes 100,000 matters; the 50 pages of categories make 10,000.
constexpr int kMostMatterPages = 500;
constexpr int kMostCategoryPages = 50;

// In the order of their ids. In any other, Clio's lists end after 10,000 records, and one that changes its
// place between two pages is missed.
constexpr const char* kFirstCategoryPage =
    "/api/v4/document_categories.json?fields=id,name&limit=200&order=id(asc)";
constexpr const char* kFirstMatterPage =
    "/api/v4/matters.json?status=open&limit=200&order=id(asc)"
    "&fields=id,display_number,description,status,client{id,name},updated_at";

struct MatterListPaging {
  std::optional<std::string> next;
  static const json::Record record;
};

struct MatterListMeta {
  std::optional<MatterListPaging> paging;
  static const json::Record record;
};

struct MatterPage {
  std::vector<Matter> data;
  std::optional<MatterListMeta> meta;
  static const json::Record record;
};

struct DocumentCategoryPage {
  std::vector<DocumentCategory> data;
  std::optional<MatterListMeta> meta;
  static const json::Record record;
};

const json::Record MatterListPaging::record{
    "MatterListPaging",
    json::field("next", &MatterListPaging::next).defaulted(),
};

const json::Record MatterListMeta::record{
    "MatterListMeta",
    json::field("paging", &MatterListMeta::paging).defaulted(),
};

const json::Record MatterPage::record{
    "MatterPage",
    json::field("data", &MatterPage::data),
    json::field("meta", &MatterPage::meta).defaulted(),
};

const json::Record DocumentCategoryPage::record{
    "DocumentCategoryPage",
    json::field("data", &DocumentCategoryPage::data),
    json::field("meta", &DocumentCategoryPage::meta).defaulted(),
};

// A missing `meta`, `paging` or `next` means that this was the last page, which ends the callers'
// loops.
std::optional<std::string> next_page(const std::optional<MatterListMeta>& meta) {
  return meta && meta->paging ? meta->paging->next : std::nullopt;
}

class RefreshRun {
 public:
  RefreshRun(Database& db, Keeper& keeper, const Run& run) : db_(db), keeper_(keeper), clio_(keeper, run) {}

  int64_t refresh() {
    offer_custom_action();
    try {
      read_categories();
    } catch (const Error& error) {
      log_warn("clio document_categories refresh failed (non-fatal): {}", error.what());
    }
    read_matters();
    store([&] { note_full_refresh(db_); });
    return count_clio_matters(db_);
  }

 private:
  // A page may arrive after its account was disconnected, or another one connected. It is not kept then.
  void store(const std::function<void()>& write) {
    // Held until `write` is done, not only during the check.
    const auto turn = keeper_.take_turn();
    // The answer is not used: only an exception from here keeps the page out.
    in_step("ensure fresh tokens between pages", [&] { keeper_.newest(clio_.auth()); });
    // Comes before the write, as it may empty the copy. While the owner stays the same, it costs
    // one read of a setting.
    take_index_for(db_, clio_.auth());
    write();
  }

  void offer_custom_action() {
    // Stays null when nothing is thrown, and null is what `ok` reports as success.
    json::Value code;
    try {
      ensure_custom_action(clio_);
    } catch (const ClioError& error) {
      log_warn("clio ensure_custom_action failed (non-fatal): {}", error.what());
      code = clio_error_code(error);
    }
    analytics_track(clio_.run(), "clio_custom_action_ensured",
                    json::Value::Object{{"ok", code.is_null()}, {"error", code}});
  }

  void read_categories() {
    std::unordered_set<std::string> seen;
    std::optional<std::string> address = kFirstCategoryPage;
    for (int pages = 0; address; ++pages) {
      // A further page exists but is not read. The removal is skipped as well, since it would
      // delete categories that were merely not reached.
      if (pages == kMostCategoryPages) return;
      const auto page = clio_.get<DocumentCategoryPage>(*address);
      store([&] { upsert_clio_document_categories(db_, page.data); });
      // Categories without a name count as seen too, although they are not written.
      for (const DocumentCategory& category : page.data) seen.insert(std::to_string(category.id));
      address = next_page(page.meta);
    }
    // Reached only after the last page. With 3 and 5 seen, and 3, 4 and 5 stored, 4 goes.
    store([&] { remove_other_categories(db_, seen); });
  }

  void read_matters() {
    std::unordered_set<std::string> seen;
    std::optional<std::string> address = kFirstMatterPage;
    for (int pages = 0; address; ++pages) {
      if (pages == kMostMatterPages) {
        return log_warn("clio matter index pagination capped at {} pages; stopping", pages);
      }
      if (pages > 0) in_step("ensure fresh tokens between pages", [&] { clio_.stay_fresh(); });
      const auto page = in_step("list matters", [&] { return clio_.get<MatterPage>(*address); });
      store([&] { upsert_clio_matters(db_, page.data); });
      for (const Matter& matter : page.data) seen.insert(std::to_string(matter.id));
      address = next_page(page.meta);
    }
    store([&] { remove_other_matters(db_, seen); });
  }

  Database& db_;
  Keeper& keeper_;
  Client clio_;
};

}  // namespace

int64_t IndexRefresh::refresh_clio_matter_index(const Run& run) {
  // Held for the whole run: a second caller waits, then does a full run of its own. The mutex is
  // not recursive, so refresh_on_launch must not hold it when it calls this.
  const std::lock_guard alone(running_);
  // Checked after the wait for the lock, during which the sign-in may have ended.
  require_sign_in(keeper_.tokens());
  return RefreshRun(db_, keeper_, run).refresh();
}

void IndexRefresh::refresh_on_launch(const Run& run) {
  // Without a connection it returns at once, before the wait.
  if (!keeper_.connection() || !run.wait_for(kLaunchDelay)) return;
  try {
    // The refresh runs while the argument is worked out, so this line is logged only after a
    // success.
    log_info("clio matter index refreshed on launch ({} matters)", refresh_clio_matter_index(run));
  } catch (const Error& error) {
    log_warn("clio matter index refresh on launch failed: {}", error.what());
  } catch (const Stopped&) {
    // The program ends.
  }
}

}  // namespace quorva::clio
