/*
 * Describes two structs as JSON records, one for the progress of a preparation and one for the
 * summary of what reading the contents gave. Each entry ties a JSON name to a struct member, and
 * the word lists name the values meant for the fields that hold a reason or an error class. The
 * code holds only these tables.
 */
#include "sort/prepare/preparation.h"

#include "json/words.h"

namespace quorva {

// Shared by both records, so a word added or removed here changes "abortedReason" in the progress
// and in the summary alike. It is constexpr because word_field takes the list as a template
// argument.
constexpr auto kAbortedReasons = json::words("cancelled", "errors");
// The quoted names are what the JSON carries, apart from the members' own: task_id becomes
// "taskId". A member can be renamed freely, but a changed string has to be changed for whoever
// reads the JSON, too.
const json::Record SortPrepProgress::record{
    "SortPrepProgress",
    json::field("taskId", &SortPrepProgress::task_id),
    json::field("processed", &SortPrepProgress::processed),
    json::field("total", &SortPrepProgress::total),
    json::field("readOk", &SortPrepProgress::read_ok),
    json::field("unreadable", &SortPrepProgress::unreadable),
    json::field("currentFile", &SortPrepProgress::current_file),
    json::field("done", &SortPrepProgress::done),
    json::word_field<kAbortedReasons>("abortedReason", &SortPrepProgress::aborted_reason).omit_empty(),
};

// Serves both "firstErrorClass" and "lastErrorClass", so the two can't drift apart in the words
// they know.
constexpr auto kErrorClasses =
    json::words("auth", "rate_limit", "network", "provider_5xx", "parse", "consent", "io", "other");
// Fields marked omit_empty are left out when they hold nothing, so a reader must cope without
// "cappedAt", the reason and the error classes. The plain counts carry no such mark.
const json::Record ContentReadSummary::record{
    "ContentReadSummary",
    json::field("requested", &ContentReadSummary::requested),
    json::field("readOk", &ContentReadSummary::read_ok),
    json::field("unreadable", &ContentReadSummary::unreadable),
    json::field("noEntities", &ContentReadSummary::no_entities),
    json::field("unreadableExts", &ContentReadSummary::unreadable_exts),
    json::field("needsOcrExts", &ContentReadSummary::needs_ocr_exts),
    json::field("skippedInFlight", &ContentReadSummary::skipped_in_flight),
    json::field("cappedAt", &ContentReadSummary::capped_at).omit_empty(),
    json::word_field<kAbortedReasons>("abortedReason", &ContentReadSummary::aborted_reason).omit_empty(),
    json::word_field<kErrorClasses>("firstErrorClass", &ContentReadSummary::first_error_class).omit_empty(),
    json::word_field<kErrorClasses>("lastErrorClass", &ContentReadSummary::last_error_class).omit_empty(),
    json::field("timedOut", &ContentReadSummary::timed_out),
    json::field("gaveUp", &ContentReadSummary::gave_up),
    json::field("vanished", &ContentReadSummary::vanished),
    json::field("notLocal", &ContentReadSummary::not_local),
    json::field("interrupted", &ContentReadSummary::interrupted),
    json::field("needsOcr", &ContentReadSummary::needs_ocr),
    json::field("ocrCompleted", &ContentReadSummary::ocr_completed),
    json::field("ocrCompletedExts", &ContentReadSummary::ocr_completed_exts),
    json::field("ocrBlank", &ContentReadSummary::ocr_blank),
    json::field("ocrError", &ContentReadSummary::ocr_error),
    json::field("ocrTimeout", &ContentReadSummary::ocr_timeout),
    json::field("ocrUnavailable", &ContentReadSummary::ocr_unavailable),
    json::field("failureSuppressed", &ContentReadSummary::failure_suppressed),
    json::field("attemptedPaths", &ContentReadSummary::attempted_paths),
};

}  // namespace quorva
