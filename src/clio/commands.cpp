/*
 * Registers the Clio commands, their phrases and one event in a CommandTable. The handlers hold
 * little logic: they pass their arguments to the account, index, uploader or queue of Integration,
 * or to functions that work on the database. Searches and matching in the copy of matters go
 * through if_connected first. The phrases of failures.h are listed here in the group that goes
 * with them, so a new one has to be added there as well.
 */
#include "clio/commands.h"

#include <utility>

#include "clio/account/hand_over.h"
#include "clio/api/failures.h"
#include "clio/index/categories.h"
#include "clio/index/matters.h"
#include "clio/integration.h"
#include "clio/matching/file_content.h"
#include "clio/matching/match_matters.h"
#include "clio/upload/archive.h"
#include "clio/upload/audit.h"
#include "llm/service.h"

namespace quorva::clio {
namespace {

// Used only when the caller gives no limit; a given one goes to the search unchanged.
constexpr int64_t kUsualSearchLimit = 30;

// The copy of a firm's matters stays on this computer. Only whoever has connected that firm's Clio sees it.
template <class Read>
auto if_connected(const Integration& clio, Read read) {
  // Without a connection the result is a default value of whatever type read returns, such as an
  // empty vector for a vector, and no error. That type must therefore be default constructible.
  // connection() is also empty when the saved account belongs to another owner.
  return clio.keeper.connection() ? read() : decltype(read())();
}

void add_account_commands(CommandTable& table) {
  table.phrases({kNotConnected, kReconnect, kAccountChanged, kUnknownRegion, kConnectionNotKept,
                 kConnectionNotRemoved, kClioSays, kClioSilent, kClioBusy, kClioUnreadable, kUnsafeAddress});
  table.quick("clio_get_status", {"clio"}, [](Integration& clio) { return clio.account.status(); });
  // The names stand in the order of the handler's parameters, and the empty one at the end takes
  // the place of Run. Adding or moving a parameter means changing both.
  table.task("clio_who_am_i", {"clio", ""},
             [](Integration& clio, Run run) { return clio.account.who_am_i(run); });
  table.task(
      "clio_pickup_tickets", {"clio", "ticket", ""},
      [](Integration& clio, std::string ticket, Run run) { return clio.account.pick_up(ticket, run); });
  table.task("clio_claim_pending_pickup", {"clio", ""},
             [](Integration& clio, Run run) { return clio.account.claim_pending_pickup(run); });
  table.task("clio_exchange_open_ticket", {"tokens", "ticket", ""},
             [](Tokens& tokens, std::string ticket, Run run) {
               return clio_exchange_open_ticket(tokens, ticket, run);
             });
  table.task("clio_disconnect", {"clio", ""},
             [](Integration& clio, Run run) { clio.account.disconnect(run); });
}

void add_matter_commands(CommandTable& table) {
  table.phrases({kRecordsFailed, kNotMatched});
  table.task("clio_refresh_matter_index", {"clio", ""},
             [](Integration& clio, Run run) { return clio.index.refresh_clio_matter_index(run); });
  // The connection is looked up at the time of the call, so a search after disconnecting finds
  // nothing even if the copy is still in the database.
  table.quick("clio_search_matters", {"clio", "db", "query", "limit"},
              [](Integration& clio, Database& db, std::string query, std::optional<int64_t> limit) {
                return if_connected(
                    clio, [&] { return search_clio_matters(db, query, limit.value_or(kUsualSearchLimit)); });
              });
  table.quick("clio_get_matter", {"clio", "db", "matterId"},
              [](Integration& clio, Database& db, std::string matter_id) {
                return if_connected(clio, [&] { return get_clio_matter(db, matter_id); });
              });
  table.quick("clio_list_categories", {"clio", "db"}, [](Integration& clio, Database& db) {
    return if_connected(clio, [&] { return list_clio_document_categories(db); });
  });
  table.disk_task("clio_known_contents", {"db", "filePaths"},
                  [](Database& db, std::vector<std::string> files) { return known_contents(db, files); });
  table.task(
      "clio_match_matters", {"clio", "db", "llm", "files", ""},
      [](Integration& clio, Database& db, LLMService& models, std::vector<FileForMatching> files, Run run) {
        // The check comes before the matching, so without a connection the language model isn't
        // called.
        return if_connected(clio, [&] {
          // Matching sees the model only as a function from a request to its text. run is bound
          // here, because clio_match_matters itself gets none.
          return clio_match_matters(db, files, [&](const LLMRequest& request) {
            return models.llm_generate(request, run).content;
          });
        });
      });
}

void add_upload_commands(CommandTable& table) {
  table.phrases({kSentBefore, kNotConfirmed, kNotWhole, kStorageRefused, kFileUnreadable, kChangedInQueue,
                 kChangedWhileSent, kOfOtherAccount, kArchivingFailed, kGoneSinceUpload, kChangedSinceUpload,
                 kIsLink, kIsNoFile, kOutsideFolder, kArchiveOutside, kProtectedRoot});
  table.task(
      "clio_upload_file", {"clio", "matterId", "filePath", "confidence", ""},
      [](Integration& clio, int64_t matter_id, std::string file, std::optional<float> confidence, Run run) {
        return clio_upload_file(clio.uploader, {std::move(file), matter_id, confidence}, run);
      });
  // The connection is passed on as an optional, so the function is called without one too and has
  // to deal with that.
  table.disk_task("clio_previously_uploaded", {"clio", "db", "filePaths", ""},
                  [](Integration& clio, Database& db, std::vector<std::string> files, Run run) {
                    return clio_previously_uploaded_paths(db, clio.keeper.connection(), files, run);
                  });
  table.disk_task("clio_archive_file", {"db", "filePath", "sourceRoot", ""},
                  [](Database& db, std::string file, std::string source_root, Run run) {
                    return archive_uploaded_file(db, file, source_root, run);
                  });
}

void add_queue_commands(CommandTable& table) {
  table.event(kClioQueueProgress);
  table.task(
      "clio_enqueue_upload_batch", {"clio", "sourceRoot", "archiveEnabled", "decisions"},
      [](Integration& clio, std::string source_root, bool archives, std::vector<EnqueueDecision> decisions) {
        return clio.queue.enqueue(std::move(source_root), archives, std::move(decisions));
      });
  // Looks jobs up by the Quorva account that is signed in, not by the Clio connection, as does the
  // next command.
  table.quick("clio_get_active_queue_status", {"db", "tokens"},
              [](Database& db, Tokens& tokens) { return latest_active_clio_job(db, tokens.account()); });
  table.task("clio_get_job", {"db", "tokens", "jobId"}, [](Database& db, Tokens& tokens, std::string job_id) {
    return clio_get_job(db, tokens.account(), job_id);
  });
  // Pausing goes straight to the database, while resuming goes through the queue object.
  table.quick("clio_pause_queue", {"db", "jobId"},
              [](Database& db, std::string job_id) { pause_job(db, job_id); });
  table.quick("clio_resume_queue", {"clio", "jobId"},
              [](Integration& clio, std::string job_id) { clio.queue.resume(job_id); });
}

}  // namespace

// The only function here outside the unnamed namespace. A new group has to be called from it, or
// its commands are never registered.
void add_commands(CommandTable& table) {
  add_account_commands(table);
  add_matter_commands(table);
  add_upload_commands(table);
  add_queue_commands(table);
}

}  // namespace quorva::clio
