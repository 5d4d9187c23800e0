// What goes wrong between Quorva and Clio, in words that pages translate. Where the text is for logs and for
// stored rows, pages have their own. See also the failures of the service in account/failures.h.
#pragma once

#include <fmt/format.h>

#include <string_view>

#include "account/service_calls.h"
#include "base/phrase.h"

namespace quorva::clio {

// The connection:
inline constexpr Phrase kNotConnected{
    "clio.not_connected", "Clio is not connected. Connect it on the Integrations page, then try again.",
    Fixed("clio auth missing locally")};
// ClioError::reauth_required carries this, both when the service reports the end of the grant and
// when Clio refuses a token that was just renewed.
inline constexpr Phrase kReconnect{
    "clio.reconnect",
    "Clio is asking you to reconnect. Disconnect and reconnect from the Integrations page, then try again.",
    Fixed("clio asked for re-authentication")};
// Keeper::newest raises this when the region or user id of the saved connection differs from the
// one a caller began with. No log text is fixed here, so the caller adds one with meaning.
inline constexpr Phrase kAccountChanged{"clio.account_changed",
                                        "Another Clio account was connected meanwhile."};
// {region} is filled with the saved value as it stands, when it is none of the four that
// clio_region_base_url knows.
inline constexpr Phrase kUnknownRegion{"clio.unknown_region",
                                       "Quorva doesn’t know Clio’s region “{region}”."};
// {cause} here and in the next phrase is filled by caused_by with the sentence of the file error.
inline constexpr Phrase kConnectionNotKept{"clio.connection_not_kept",
                                           "The connection to Clio can’t be kept on this computer: {cause}"};
inline constexpr Phrase kConnectionNotRemoved{
    "clio.connection_not_removed", "The connection to Clio can’t be removed from this computer: {cause}"};

// What Clio answers:
inline constexpr Phrase kClioSays{"clio.says", "Clio says: “{words}”"};
// The default of ClioError::network. Calls to Quorva's own service pass kServiceSilent instead, so
// that pages don't blame Clio.
inline constexpr Phrase kClioSilent{"clio.silent", "Clio doesn’t answer: {cause}"};
// {count} is in minutes and goes with a singular and a plural form, whereas the log text of the
// same error gives seconds: "wait 90 s".
inline constexpr Phrase kClioBusy{"clio.busy",
                                  "Clio was asked too often. It answers again in {count} minute.",
                                  "Clio was asked too often. It answers again in {count} minutes."};
// Goes with the kind kNetwork, so an unreadable answer counts as passing.
inline constexpr Phrase kClioUnreadable{"clio.unreadable", "Clio gave an answer that can’t be read."};
// Raised by clio_api_url before the token is attached, when an address isn't at the origin of the
// account's region.
inline constexpr Phrase kUnsafeAddress{"clio.unsafe_address",
                                       "Clio named an address that isn’t safe, so nothing was sent there."};

// The copy of matters, the queue and the audit in the database:
inline constexpr Phrase kRecordsFailed{
    "clio.records_failed", "Quorva can’t use its own records about Clio: {cause}", Fixed("{step}: {cause}")};

// Matching:
inline constexpr Phrase kNotMatched{"clio.not_matched",
                                    "The language model could not choose matters: {cause}"};

// Uploads:
inline constexpr Phrase kSentBefore{"clio.sent_before",
                                    "This file was uploaded to {matter} before, and was not sent again.",
                                    Fixed("already uploaded to matter {matter}")};  // By its id.
// Unlike kSentBefore, the outcome is open here; {why} carries the reason into both the page's
// sentence and the log text.
inline constexpr Phrase kNotConfirmed{"clio.not_confirmed",
                                      "Clio may have this file already. Uploading it again is safe: Quorva "
                                      "asks Clio first, and adds nothing twice. ({why})",
                                      Fixed("upload not confirmed: {why}")};  // Clio may have it.
inline constexpr Phrase kNotWhole{"clio.not_whole",
                                  "Clio has not confirmed that the whole document arrived."};
inline constexpr Phrase kStorageRefused{"clio.storage_refused", "Clio’s storage refused the file: {answer}"};
inline constexpr Phrase kFileUnreadable{"clio.file_unreadable", "The file can’t be read: {cause}"};
// Covers the time between choosing a matter and sending; the next phrase covers a change during
// the upload itself.
inline constexpr Phrase kChangedInQueue{"clio.changed_in_queue",
                                        "The file has changed since you chose its matter."};
inline constexpr Phrase kChangedWhileSent{"clio.changed_while_sent",
                                          "The file changed while it was uploaded."};
inline constexpr Phrase kOfOtherAccount{"clio.of_other_account",
                                        "The file was meant for another Clio account."};

// Why a file that was uploaded is not moved to "Quorva Uploaded":
inline constexpr Phrase kArchivingFailed{"clio.archiving_failed",
                                         "The file can’t be moved to “Quorva Uploaded”: {cause}"};
inline constexpr Phrase kGoneSinceUpload{"clio.gone_since_upload",
                                         "The file is no longer where it was uploaded from."};
inline constexpr Phrase kChangedSinceUpload{
    "clio.changed_since_upload", "The file stays where it is, because it changed after it was uploaded."};
inline constexpr Phrase kIsLink{"clio.is_link", "The file stays where it is, because it is a link."};
inline constexpr Phrase kIsNoFile{"clio.is_no_file",
                                  "It stays where it is, because it is not a regular file."};
// This is about the place of the file itself, the next phrase about where its destination leads.
inline constexpr Phrase kOutsideFolder{
    "clio.outside_folder", "The file stays where it is, because it lies outside the folder that you chose."};
inline constexpr Phrase kArchiveOutside{"clio.archive_outside",
                                        "The file stays where it is, because “Quorva Uploaded” leads out of "
                                        "the folder that you chose."};
inline constexpr Phrase kProtectedRoot{
    "clio.protected_root", "The file stays where it is, because Quorva moves nothing in {folder}."};

// In logs and stored rows this reads "open file: Permission denied".
inline Sentence caused_by(const Sentence& cause, const Phrase& phrase, std::string_view step) {
  // The cause goes in twice: as a Sentence, which pages can translate inside the phrase, and as
  // its plain text for logs. A phrase given here needs a {cause} placeholder, or pages won't show
  // the reason.
  return meaning({phrase, {{"cause", cause}}}, fmt::format("{}: {}", step, cause.text));
}

}  // namespace quorva::clio
