/*
 * Takes one queue item through its turn: the account is checked, the file is found again, uploaded
 * and, if wanted, archived. ItemRun works on its own copy of the item, whose path it may correct,
 * and reports trouble before the upload by throwing. run_item() turns what is thrown into an
 * outcome, except for a stop, which passes through. Once there is a document id, trouble with
 * archiving no longer makes the item fail. An item that brings such an id from an earlier turn
 * goes straight to the archiving.
 */
#include "clio/queue/item_run.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/log.h"
#include "base/number_text.h"
#include "base/panic.h"
#include "clio/upload/archive.h"
#include "db/ledger/file_tracing.h"
#include "files/move/running_operations.h"

namespace quorva::clio {
namespace {

class ItemRun {
 public:
  ItemRun(Uploader& uploader, const ClioUploadQueueItem& item, bool may_wait, const Run& run)
      : uploader_(uploader), db_(uploader.db), item_(item), may_wait_(may_wait), run_(run) {}

  ItemOutcome run() {
    // The upload is behind it, so neither account nor stamp is checked again, and there are no
    // facts of a sent file to pass on.
    if (item_.clio_doc_id) return finish(*item_.clio_doc_id, std::nullopt);
    // Without waiting for a token first.
    if (const auto auth = uploader_.keeper.connection()) check_account(*auth);
    // Set before the file is opened, since the opening, the upload and the archiving all take the
    // path from item_.
    item_.file_path = place_now();
    const OpenFile file = open();
    // Looks at the facts that came with the opened file, so a change after place_now() is noticed
    // too. An item without a stamp is not checked.
    if (item_.file_stamp && item_.file_stamp != file_stamp_of(file.facts)) {
      throw Error(meaning(kChangedInQueue, "file changed since it was queued"));
    }
    const Uploaded uploaded = upload(file);
    // Such an item is done, but its file stays where it is, since finish() is passed over.
    if (uploaded.audit_error) return {ItemStatus::kDone, uploaded.audit_error, uploaded.document.id};
    return finish(uploaded.document.id, file.facts);
  }

 private:
  // A rule may have moved it while it waited, and a scanner may have given its name to another one.
  std::string place_now() const {
    const std::vector<std::string> places = places_since(db_, item_.file_path);
    const auto place = std::ranges::find_if(places, [&](const std::string& path) {
      const std::optional<FileFacts> facts = file_facts_behind_links(path);
      return facts && file_stamp_of(*facts) == item_.file_stamp;
    });
    // The first place with the same stamp wins. If none has it, the queued path stays, and open()
    // or the stamp check in run() must deal with it. An item without a stamp matches nowhere and
    // keeps its path.
    return place == places.end() ? item_.file_path : *place;
  }

  // with_audit puts the document's id into the item's row, which is what lets a later turn skip
  // the upload. It captures this, so the Upload must not outlive the ItemRun.
  Upload wanted_upload() const {
    return {.file_path = item_.file_path,
            .matter_id = item_.matter_id,
            .confidence = item_.confidence,
            .category_id = parse_number<int64_t>(item_.category_id.value_or("")),
            .document_name = item_.document_name,
            .with_audit = [this](const Connection& db, int64_t id) { note_item_document(db, item_.id, id); }};
  }

  // An item that names no account may go through any account of its owner.
  void check_account(const ClioAuth& auth) const {
    if (item_.owner != auth.owner) throw ClioError::not_connected();  // Others have signed in meanwhile.
    if (item_.account && item_.account != auth.account())
      throw Error(meaning(kOfOtherAccount, "queued for another Clio account"));
  }

  OpenFile open() const {
    try {
      return OpenFile(item_.file_path);
    } catch (const Error& error) {
      // An empty ClioAuth is used if none is connected, so that a file that can't be read is
      // logged in that case too.
      throw log_failed_upload(wanted_upload(), uploader_.keeper.connection().value_or(ClioAuth{}), "",
                              ClioError::local(caused_by(error.sentence(), kFileUnreadable, "open file")));
    }
  }

  Uploaded upload(const OpenFile& file) {
    const std::string hash = file.sha256_hex(run_);
    // Taken by the hash of the content, not by the path, and held until this method returns, so
    // past the upload itself.
    const auto turn = uploader_.turns.take(hash, run_);
    uploader_.bucket.acquire(run_);
    require_sign_in(uploader_.keeper.tokens());
    Client clio(uploader_.keeper, run_);
    // Checked again, because somebody else may have signed in during the waits above.
    check_account(clio.auth());

    const Upload upload = wanted_upload();
    try {
      return upload_once(db_, clio, upload, file, hash);
    } catch (const ClioError& error) {
      // While the item may wait, a passing error isn't logged as a failed upload, since another
      // turn follows. Without may_wait the same error is final and is logged.
      if (may_wait_ && error.is_passing()) throw;
      throw log_failed_upload(upload, clio.auth(), "", error);
    }
  }

  // From here on the item is done, also when its file must stay.
  ItemOutcome finish(int64_t clio_doc_id, const std::optional<FileFacts>& as_sent) {
    try {
      if (item_.archive_enabled) move_to_archive(as_sent);
      return {ItemStatus::kDone, std::nullopt, clio_doc_id};
    } catch (const Error& error) {
      log_warn("clio queue: archive failed for a file");  // The reason may name it.
      return {ItemStatus::kDone, error.sentence(), clio_doc_id};
    }
  }

  void move_to_archive(const std::optional<FileFacts>& as_sent) {
    // Only an item from an earlier turn can be archived already: its file was moved, but its
    // outcome was never stored.
    if (item_.clio_doc_id && was_archived(db_, item_.file_path, item_.job_id)) return;
    const Archiving archiving = plan_archiving(db_, item_.file_path, item_.source_root, as_sent, run_);
    const WaitedOperation moving = wait_for_undo_then_begin(db_, FileOperationKind::kMove, run_);
    // Must live until archive() has returned. Without an operation the turn ends as stopped, and
    // with its document id noted the item comes back to finish() at the next start.
    if (!moving.operation) throw Stopped();
    archive(db_, archiving, item_.job_id, run_);
  }

  Uploader& uploader_;
  Database& db_;
  ClioUploadQueueItem item_;
  const bool may_wait_;
  const Run& run_;
};

}  // namespace

ItemOutcome run_item(Uploader& uploader, const ClioUploadQueueItem& item, bool may_wait, const Run& run) {
  try {
    // The handlers are tried from the top, so the special kinds must stand before the general
    // ones. Stopped has to come before std::exception, or a stop could be stored as a failure.
    return ItemRun(uploader, item, may_wait, run).run();
  } catch (const AlreadyUploaded& already) {
    log_info("clio queue: skipping a file (already uploaded)");
    return {ItemStatus::kSkipped, already.sentence()};
  } catch (const ClioError& error) {
    return {may_wait && error.is_passing() ? ItemStatus::kPending : ItemStatus::kFailed, error.sentence()};
  } catch (const Error& error) {
    return {ItemStatus::kFailed, error.sentence()};
  } catch (const Stopped&) {
    throw;
  } catch (const std::exception& fault) {
    write_panic_log();  // Or the queue would end, and meet the same item again at each start.
    return {ItemStatus::kFailed, ProgramError(fmt::format("upload failed: {}", fault.what())).sentence()};
  }
}

}  // namespace quorva::clio
