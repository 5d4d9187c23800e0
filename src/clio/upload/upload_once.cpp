/*
 * Brings one file into one matter in three stages: it settles what earlier tries left behind, then
 * checks the audited uploads against Clio, and only then sends a new document. The link between
 * runs is the unconfirmed row, written after the bytes are stored and before the document is
 * finalized, and found again by the file's hash. Both an earlier try that proves finished and a
 * new document end in confirm, which writes the audit and the audit log. Errors from steps that
 * may have taken effect are marked, and log_failed_upload words its message by that mark.
 */
#include "clio/upload/upload_once.h"

#include <fmt/format.h>

#include <algorithm>
#include <filesystem>
#include <vector>

#include "base/log.h"
#include "base/text.h"
#include "clio/upload/audit.h"
#include "clio/upload/audit_log.h"
#include "clio/upload/documents.h"

namespace quorva::clio {

const json::Record ClioUploadResult::record{
    "ClioUploadResult",
    json::field("id", &ClioUploadResult::id),
    json::field("name", &ClioUploadResult::name),
    json::field("matter_id", &ClioUploadResult::matter_id),
    json::field("fully_uploaded", &ClioUploadResult::fully_uploaded),
    json::field("latest_document_version_uuid", &ClioUploadResult::latest_document_version_uuid),
};

namespace {

using Kind = DocumentState::Kind;

std::string file_name_of(const Upload& upload) {
  return std::filesystem::path(upload.file_path).filename();
}

std::string document_name_of(const Upload& upload) {
  // A name of blanks alone counts as none.
  const std::string_view wanted = upload.document_name ? trim(*upload.document_name) : "";
  // The view may point into the temporary string from file_name_of. That string lives until the
  // end of this statement, so it outlasts the call.
  return truncate_document_name(wanted.empty() ? file_name_of(upload) : wanted);
}

std::string upload_description(const Upload& upload, const ClioAuth& auth) {
  return fmt::format("Uploaded by Quorva v{} on behalf of {} from \"{}\" on {}. Confidence: {}.",
                     QUORVA_VERSION, auth.email.empty() ? auth.clio_user_id : auth.email,
                     file_name_of(upload), upload.time,
                     upload.confidence ? fmt::format("{:.2f}", *upload.confidence) : "n/a");
}

// For a step at which Clio may have the document already, whatever it answers.
template <class Step>
DocumentState in_doubt(Step step) {
  // Caught by reference and thrown on with a bare throw, so the mark travels on the same exception
  // object.
  try {
    return step();
  } catch (ClioError& error) {
    error.may_have_arrived = true;
    throw;
  }
}

// Holds only references, so it must not outlive the arguments of upload_once, where it exists for
// a single call.
class UploadRun {
 public:
  UploadRun(Database& db, Client& clio, const Upload& upload, const std::string& hash)
      : db_(db), clio_(clio), upload_(upload), hash_(hash) {}

  Uploaded upload(const OpenFile& file) {
    for (const UnconfirmedUpload& earlier : earlier_tries()) {
      // An error here ends the whole upload. While it is unknown what became of an earlier try,
      // nothing new is sent.
      const DocumentState state = in_doubt([&] { return settle(earlier); });
      if (state.kind != Kind::kFinished) continue;
      const Uploaded uploaded = confirm(earlier, state);
      // The finished try may have had another path or matter. It is then confirmed under its own,
      // and this upload is refused. Say the file went to matter 12 and is now meant for 57: if the
      // first is finished, the person is told of 12. If it is unfinished, settle leaves it so, and
      // the file goes to 57.
      if (!is_this_one(earlier)) throw AlreadyUploaded(earlier.matter_id);
      return uploaded;
    }
    for (const AuditedUpload& known : audited_uploads(db_, hash_, upload_.file_path, upload_.matter_id)) {
      if (is_in_clio(known)) throw AlreadyUploaded(known.matter_id);
    }
    return send_anew(file);
  }

 private:
  bool is_this_one(const UnconfirmedUpload& tried) const {
    return tried.original_path == upload_.file_path && tried.matter_id == upload_.matter_id;
  }

  // For this file first, then for its content and this matter: the file may have been renamed since.
  std::vector<UnconfirmedUpload> earlier_tries() const {
    const auto is_from_here = [&](const auto& tried) { return tried.original_path == upload_.file_path; };
    std::vector<UnconfirmedUpload> tries = unconfirmed_uploads_of(db_, hash_);
    // All of these have the same content. With a.pdf tried for matter 12, an upload of b.pdf to 12
    // keeps that try, and one of b.pdf to 57 drops it. Tries from another region go first of all,
    // since this client can't ask about them.
    std::erase_if(tries, [&](const UnconfirmedUpload& tried) {
      return tried.region != clio_.auth().region ||
             (!is_from_here(tried) && tried.matter_id != upload_.matter_id);
    });
    // Stable, so within each group the order from the database remains.
    std::ranges::stable_partition(tries, is_from_here);
    return tries;
  }

  // Finishes it if it is still wanted, and forgets it if it will never be visible.
  DocumentState settle(const UnconfirmedUpload& earlier) {
    DocumentState state = look_up_document(clio_, earlier.clio_doc_id);
    // Looked up before it is finalized, because Clio refuses to finalize a document twice. One for
    // another matter is not finished here, as that would make it visible where it is no longer
    // wanted.
    if (state.kind == Kind::kUnfinished && earlier.matter_id == upload_.matter_id) state = finish(earlier);
    // To another user it may only seem to be gone.
    const bool is_certain = state.kind != Kind::kGone || earlier.clio_user_id == clio_.auth().clio_user_id;
    // Once the row is deleted, no later run can find this try. So a document that seems gone to a
    // different user keeps its row, and its own user can still settle it.
    if (state.kind != Kind::kFinished && is_certain) forget_unconfirmed_upload(db_, earlier);
    return state;
  }

  DocumentState finish(const UnconfirmedUpload& earlier) {
    try {
      return finalize_document(clio_, earlier.clio_doc_id, earlier.version_uuid);
    } catch (const ClioError& error) {
      // These two answers mean that there is nothing left to finish, which is a result and not a
      // failure. Anything else leaves the outcome open and is thrown on, to be marked by in_doubt.
      if (error.status != 404 && !error.is_refusal("UploadNotFoundError")) throw;
      return {Kind::kGone};
    }
  }

  // Somebody may have deleted it there, as when it went to the wrong matter. And one firm's Clio never had
  // what was sent to another's.
  bool is_in_clio(const AuditedUpload& known) {
    const std::string& region = clio_.auth().region;
    // The slash keeps a region from matching a longer one that begins with the same letters. A row
    // without an account isn't ruled out by region. One without a document id can't be looked up
    // and counts as present, so the upload is refused.
    if (!known.account.empty() && !known.account.starts_with(region + "/")) return false;
    return !known.clio_doc_id || look_up_document(clio_, *known.clio_doc_id).kind != Kind::kGone;
  }

  Uploaded send_anew(const OpenFile& file) {
    const EmptyDocument document =
        create_document(clio_, {.name = document_name_of(upload_),
                                .matter_id = upload_.matter_id,
                                .description = upload_description(upload_, clio_.auth()),
                                .category_id = upload_.category_id});
    // Up to here a failure needs no row, because the document isn't visible and a new try can
    // start over.
    store_bytes(document, file, hash_, clio_.run());
    const UnconfirmedUpload sent{.file_hash = hash_,
                                 .original_path = upload_.file_path,
                                 .matter_id = upload_.matter_id,
                                 .clio_doc_id = document.id,
                                 .version_uuid = document.uuid,
                                 .region = clio_.auth().region,
                                 .clio_user_id = clio_.auth().clio_user_id,
                                 .started_at = upload_.time};
    try {
      // Has to come before finalize_document. If the process dies or the answer is lost after that
      // call, this row is what leads the next try to the document. If the row can't be written,
      // the upload stops while nothing is visible yet. The error becomes a ClioError so that the
      // caller logs it like other failed uploads.
      note_unconfirmed_upload(db_, sent);
    } catch (const Error& error) {
      throw ClioError::local(error.sentence());
    }
    return confirm(sent, in_doubt([&] { return finalize_document(clio_, document.id, document.uuid); }));
  }

  Uploaded confirm(const UnconfirmedUpload& sent, const DocumentState& state) {
    // A failing audit doesn't fail the upload, as the document is already whole in Clio. The error
    // goes back beside the result, and the audit log gets its line either way.
    const std::optional<Sentence> audit_error = write_audit(sent);
    // The confidence was given for this path and matter, so an earlier try with others is logged
    // without one.
    append_clio_audit_log({.timestamp = sent.started_at,
                           .user_email = clio_.auth().email,
                           .region = sent.region,
                           .matter_id = sent.matter_id,
                           .file_path = sent.original_path,
                           .file_hash = sent.file_hash,
                           .clio_doc_id = sent.clio_doc_id,
                           .confidence = is_this_one(sent) ? upload_.confidence : std::nullopt});
    return {{.id = sent.clio_doc_id,
             .name = state.name.value_or(document_name_of(upload_)),
             .matter_id = sent.matter_id,
             .fully_uploaded = true,
             .latest_document_version_uuid = sent.version_uuid},
            audit_error};
  }

  std::optional<Sentence> write_audit(const UnconfirmedUpload& sent) {
    try {
      const Connection db(db_);
      db.transaction([&] {
        confirm_upload(db, sent);
        // The callback belongs to this upload. For an earlier try with another path or matter it
        // would store the wrong document's id. When it throws an Error, the confirmation isn't
        // stored either.
        if (upload_.with_audit && is_this_one(sent)) upload_.with_audit(db, sent.clio_doc_id);
      });
      return std::nullopt;
    } catch (const Error& error) {
      log_warn("clio: an upload stays unconfirmed in the audit: {}", error.what());
      return error.sentence();
    }
  }

  Database& db_;
  Client& clio_;
  const Upload& upload_;
  const std::string& hash_;
};

}  // namespace

// Names the matter that already has the file, which may not be the one asked for.
AlreadyUploaded::AlreadyUploaded(int64_t matter_id)
    : Error(kSentBefore, {{"matter", std::to_string(matter_id)}}) {}

Uploaded upload_once(Database& db, Client& clio, const Upload& upload, const OpenFile& file,
                     const std::string& hash) {
  return UploadRun(db, clio, upload, hash).upload(file);
}

Error log_failed_upload(const Upload& upload, const ClioAuth& auth, const std::string& hash,
                        const ClioError& error) {
  // The same text goes into the audit log and to the person. The error is returned and not thrown,
  // so the caller decides when to throw it.
  const Sentence told = error.may_have_arrived
                            ? Sentence(kNotConfirmed, {{"why", error.sentence()}})
                            : meaning(error.sentence(), fmt::format("upload failed: {}", error.what()));
  append_clio_audit_log({.timestamp = upload.time,
                         .user_email = auth.email,
                         .region = auth.region,
                         .matter_id = upload.matter_id,
                         .file_path = upload.file_path,
                         .file_hash = hash,
                         .action = AuditAction::kFail,
                         .error = told.text,
                         .confidence = upload.confidence});
  return Error(told);
}

}  // namespace quorva::clio
