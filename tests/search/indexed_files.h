// Files that lie on the disk and in the index, and a model that says what a test tells it to.
#pragma once

#include <deque>

#include "db/index/file_index.h"
#include "db/index/search_index.h"
#include "knowledge/graph/records.h"
#include "search/model/brief_question.h"
#include "tests/knowledge/graph/small_graph.h"

namespace quorva::search {

using testing::ElementsAre;
using testing::IsEmpty;

class IndexedFiles : public SmallGraph {
 protected:
  std::string file(const std::string& name, const std::string& text = "") {
    const std::string path = sandbox.write(name, text);
    upsert_indexed_file(db, path, "", 1'700'000'000, text.size(), 1);
    upsert_file_excerpt(db, path, text);
    return path;
  }
  static std::vector<std::string> names(const std::vector<GraphFileHit>& hits) {
    return each(hits, &GraphFileHit::file_name);
  }

  std::deque<std::string> replies;  // When there is none left, the model fails.
  const AskModel model = [this](std::string, std::string) -> std::optional<std::string> {
    if (replies.empty()) return std::nullopt;
    const std::string reply = replies.front();
    replies.pop_front();
    return reply;
  };
};

}  // namespace quorva::search
