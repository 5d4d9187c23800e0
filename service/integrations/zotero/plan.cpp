/*
 * Binds the members of the plan's types to their names in JSON, one table for each type. The
 * records nest: a PaperPlan holds PlannedPapers, each with a Citation, which in turn holds its
 * Creators. The quoted names are what pages see, some in camel case and some with underscores, so
 * a member can be renamed freely while a quoted name cannot.
 */
#include "service/integrations/zotero/plan.h"

namespace quorva::service::integrations {

const json::Record Creator::record{
    "Creator",
    json::field("firstName", &Creator::first_name),
    json::field("lastName", &Creator::last_name),
};

const json::Record Citation::record{
    "Citation",
    json::field("title", &Citation::title),
    json::field("creators", &Citation::creators),
    json::field("date", &Citation::date),
    json::field("DOI", &Citation::doi),
};

const json::Record PaperFile::record{
    "PaperFile",
    json::field("local_path", &PaperFile::local_path),
    json::field("size", &PaperFile::size).defaulted(),
};

const json::Record PlannedPaper::record{
    "PlannedPaper",
    json::field("file", &PlannedPaper::file),
    json::field("local_path", &PlannedPaper::local_path),
    json::field("targetCollection", &PlannedPaper::collection),
    json::field("targetCollectionIsNew", &PlannedPaper::is_collection_new),
    json::field("citation", &PlannedPaper::citation),
    json::field("collectionKey", &PlannedPaper::collection_key),
    json::field("itemKey", &PlannedPaper::item_key),
    json::field("attachmentKey", &PlannedPaper::attachment_key),
    json::field("size", &PlannedPaper::size).defaulted(),
};

// Two names, "message" and "messagePhrase", lead to the one member `message`, so nothing else has
// to keep them in step.
const json::Record PaperPlan::record{
    "PaperPlan",
    json::field("rootCollectionName", &PaperPlan::root_name),
    json::field("rootCollectionKey", &PaperPlan::root_key),
    json::field("newCollections", &PaperPlan::new_collections),
    json::field("items", &PaperPlan::items),
    json::field("leftOut", &PaperPlan::left_out).defaulted(),
    json::field("alreadyThere", &PaperPlan::already_there).defaulted(),
    json::field("message", &PaperPlan::message).omit_empty(),
    json::phrase_field("messagePhrase", &PaperPlan::message),
};

}  // namespace quorva::service::integrations
