/*
 * Checks which files files_that_meet keeps for a query, in what order, and how many. Four index
 * rows with different folders, spaces, days and sizes serve all queries.
 */
#include "search/query/scan.h"

#include <gmock/gmock.h>

#include "db/index/file_index.h"
#include "json/record.h"
#include "tests/sandbox.h"

namespace quorva::search {
namespace {

using testing::ElementsAreArray;

TEST(Scan, TheFilesThatMeetMostComeFirstThenTheNewest) {
  const Sandbox sandbox;
  const auto db = Database::open(sandbox / "quorva.db", {});
  // The day counts from 1970-01-01 as 0, so the docx of day 20 is modified at 1970-01-21T00:00:00.
  // Both modifiedAfter and modifiedBefore with that date must keep it.
  const auto add = [&](const std::string& path, const char* space, uint64_t day, uint64_t size) {
    upsert_indexed_file(db, path, space, day * 86'400, size, 1);
    return path;
  };
  const std::string old_pdf = add("/t/Work/old.pdf", "1", 10, 100);
  const std::string new_pdf = add("/t/Work/new.PDF", "2", 30, 300);
  const std::string docx = add("/t/Workshop/b.docx", "1", 20, 200);
  const std::string txt = add(R"(C:\me\Work\c.txt)", "3", 40, 400);
  // Second 5 lies on 1970-01-01, and no other file gets an authored date. With authoredBefore and
  // maxSizeBytes 200, this file meets both and so precedes the newer docx, which meets only the
  // size.
  set_file_metadata(db, old_pdf, {.content_created = ContentCreated{5, "ooxml"}});

  const std::pair<const char*, std::vector<std::string>> cases[] = {
      {"{}", {txt, new_pdf, docx, old_pdf}},
      {R"({"space":" "})", {txt, new_pdf, docx, old_pdf}},
      {R"({"space":"Work"})", {txt, new_pdf, old_pdf}},
      {R"({"space":"1"})", {docx, old_pdf}},
      {R"({"space":"/t/work"})", {new_pdf, old_pdf}},
      {R"({"ext":["..Pdf","docx"]})", {new_pdf, docx, old_pdf}},
      {R"({"space":"Work","ext":["docx"]})", {}},
      {R"({"authoredAfter":"1970-01-01","authoredBefore":"1970-01-01"})", {old_pdf}},
      {R"({"authoredBefore":"1970-01-01","maxSizeBytes":200})", {old_pdf, docx}},
      {R"({"modifiedAfter":"1970-01-21"})", {txt, new_pdf, docx}},
      {R"({"modifiedBefore":"1970-01-21"})", {docx, old_pdf}},
      {R"({"minSizeBytes":200,"maxSizeBytes":300})", {new_pdf, docx}},
      {R"({"maxSizeBytes":0})", {}},
  };
  for (const auto& [query, found] : cases)
    EXPECT_THAT(files_that_meet(db, json::from_json<FileQuery>(query), 10), ElementsAreArray(found)) << query;
  // An empty query leaves nothing out, so the limit cuts the list to the two newest.
  EXPECT_THAT(files_that_meet(db, {}, 2), ElementsAreArray({txt, new_pdf}));
}

}  // namespace
}  // namespace quorva::search
