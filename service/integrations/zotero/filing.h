// Carries a plan out: the missing collections, an item for each paper, then a link to its PDF below each
// item. The files stay where they are. Doing it again makes only what is missing.
#pragma once

#include "service/integrations/zotero/library.h"
#include "service/integrations/zotero/plan.h"

namespace quorva::service::integrations {

// Answers how many of the plan's papers are in the library now, with their attachments.
size_t file_papers(Library& library, PaperPlan plan);

}  // namespace quorva::service::integrations
