// The plan for some papers: a citation and a collection for each. The page shows it, and the service stores
// it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "json/sentence.h"

namespace quorva::service::integrations {

struct Creator {
  std::string first_name;
  std::string last_name;
  static const json::Record record;
};

struct Citation {
  std::string title;
  std::vector<Creator> creators = {};
  std::string date = {};
  std::string doi = {};
  static const json::Record record;
};

// A PDF on the person's computer.
struct PaperFile {
  std::string local_path;
  int64_t size = 0;
  static const json::Record record;
};

// The keys of Zotero's objects are made with the plan, so that applying it again makes nothing twice.
struct PlannedPaper {
  std::string file;
  std::string local_path;
  std::string collection;  // Its name.
  bool is_collection_new = false;
  Citation citation;
  std::string collection_key = {};  // Empty for the top of the library.
  std::string item_key = {};
  std::string attachment_key = {};
  int64_t size = 0;
  static const json::Record record;
};

struct PaperPlan {
  std::string root_name;
  std::string root_key;
  std::vector<std::string> new_collections = {};
  std::vector<PlannedPaper> items = {};
  std::vector<std::string> left_out = {};  // The names of files that are no papers.
  uint64_t already_there = 0;              // Others, which the library still has from an earlier sort.
  std::optional<Sentence> message = {};    // Tells of papers that no model has read.
  static const json::Record record;
};

}  // namespace quorva::service::integrations
