/*
 * Ties the JSON keys of a request for a plan to the members of PreviewRequest, in one table.
 */
#include "sort/preview/preview_request.h"

namespace quorva {

// A key is a contract with whoever writes the JSON: a member may be renamed freely, its key may
// not. The two already differ in more than style, as `language` goes by "contentLanguage".
// `in_background` has no entry, so JSON doesn't carry it and C++ code has to set it.
const json::Record PreviewRequest::record{
    "PreviewRequest",
    json::field("files", &PreviewRequest::files),
    json::field("basePath", &PreviewRequest::base_path).defaulted(),
    json::field("prompt", &PreviewRequest::prompt),
    json::field("ownWords", &PreviewRequest::own_words).defaulted(),
    json::field("renameFiles", &PreviewRequest::rename_files).defaulted(),
    json::field("templateId", &PreviewRequest::template_id),
    json::field("allowedFolders", &PreviewRequest::allowed_folders).defaulted(),
    json::field("unmatchedFallback", &PreviewRequest::unmatched_fallback),
    json::field("strictSubfolderMatch", &PreviewRequest::strict_subfolder_match).defaulted(),
    json::field("folderNotes", &PreviewRequest::folder_notes).defaulted(),
    json::field("contentLanguage", &PreviewRequest::language).defaulted(),
    json::field("scoped", &PreviewRequest::scoped).defaulted(),
    json::field("leaveUnmatched", &PreviewRequest::leave_unmatched).defaulted(),
    json::field("onlyExisting", &PreviewRequest::only_existing).defaulted(),
    json::field("withoutCopies", &PreviewRequest::without_copies).defaulted(),
    json::field("answer", &PreviewRequest::answer),
    json::field("startOver", &PreviewRequest::start_over).defaulted(),
    json::field("withoutModel", &PreviewRequest::without_model).defaulted(),
};

}  // namespace quorva
