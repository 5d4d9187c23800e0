// From the texts of papers to a plan. A model gives citations and subcollections; a paper for which none
// answers goes into the chosen collection under the name of its file.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "service/integrations/zotero/library.h"
#include "service/integrations/zotero/plan.h"
#include "service/models/models.h"

namespace quorva::service::integrations {

struct Paper {
  std::string name;
  PaperFile file;
  std::optional<std::string> text;
  static const json::Record record;
};

struct PapersWish {
  std::string collection_key;  // Empty for the top of the library.
  std::string prompt;
  std::vector<Paper> files;
  static const json::Record record;
};

// Throws Refusal when the collection is not among those of the library.
PaperPlan plan_papers(Models& models, const PapersWish& wish, const std::vector<Collection>& library,
                      const Run& run);

// PDFs with the same DOI become links of one item: the one that the library has, or else of a new one.
void join_papers(PaperPlan& plan, Library& library);

}  // namespace quorva::service::integrations
