/*
 * Previews folder merges, with a played model server answering which name of a group should stay.
 * The fixture points the LM Studio strategy at that server, and names() runs a preview and returns
 * the suggested name of each cluster. The tests cover good and useless answers, a watched folder
 * that overrules the file count, questions split over several requests, and folders that cannot be
 * searched.
 */
#include "sort/tidy/folder_merge_preview.h"

#include <gmock/gmock.h>

#include "net/endpoints.h"
#include "tests/sandbox.h"
#include "tests/stand-ins/model_server.h"

namespace quorva {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::SizeIs;

class FolderMergePreview : public testing::Test {
 protected:
  FolderMergePreview() {
    models.lm_studio.set_org_hosted_config({.endpoint = chat_completions_url(server.url("lmstudio"))});
    models.set_llm_strategy(LLMStrategy::kLmStudio);
  }
  std::vector<std::string> names(const std::vector<Watcher>& watchers = {}) {
    std::vector<std::string> names;
    const FolderConsolidationPlan plan = preview_folder_consolidations(models, sandbox / "in", watchers, {});
    for (const FolderCluster& cluster : plan.clusters) {
      // The index and the name are two ways to say which folder stays, and every preview checks
      // that they agree.
      EXPECT_TRUE(cluster.folders.at(cluster.canonical_index).ends_with("/" + cluster.suggested_canonical));
      names.push_back(cluster.suggested_canonical);
    }
    return names;
  }

  // The order matters, as members are made from top to bottom: tokens needs the sandbox's path,
  // and models needs tokens.
  ModelServer server;
  Sandbox sandbox;
  Tokens tokens{sandbox / "auth.json", "", nullptr};
  LLMService models{tokens};
};

TEST_F(FolderMergePreview, AModelChoosesTheNameWhereTheSearchCanOnlyGuess) {
  for (const char* file : {"Invoice/1", "Invoice/2", "Invoices/1", "Bills/1", "Bills/2", "Bills (2)/1",
                           "Plan 1/1", "Plan 1 copy/1"}) {
    sandbox.write("in/" + std::string(file), "");
  }
  // The first reply is valid and is followed. In the second, choices 2 and -1 and group 7 do not
  // exist, and the third holds no JSON, so both leave the names that the search had suggested.
  const struct {
    const char* reply;
    std::vector<std::string> names;
  } cases[] = {
      {R"(```json\n{\"picks\": [{\"group\": 0, \"choice\": 1}, {\"group\": 1, \"choice\": 0}]}\n```)",
       {"Bills", "Invoices", "Plan 1"}},
      {R"({\"picks\": [{\"group\": 0, \"choice\": 2}, {\"group\": 7, \"choice\": 0}, {\"group\": 1, \"choice\": -1}]})",
       {"Bills", "Invoice", "Plan 1 copy"}},
      {"I would take Invoices.", {"Bills", "Invoice", "Plan 1 copy"}},
  };
  for (const auto& [reply, expected] : cases) {
    // The reply is pasted into a JSON string, which is why its quotes and line breaks are written
    // as escapes.
    server.play(std::string(R"([{"text": ")") + reply + "\"}]");
    EXPECT_EQ(names(), expected) << reply;
  }
  // The body is compared as raw JSON, so line breaks appear in it as \n.
  const std::string question = server.requests().at(0).body;
  EXPECT_THAT(
      question,
      HasSubstr(
          R"(Group 0:\n  candidates:\n    0) Invoice\n    1) Invoices\n  sample files: 1, 2\n\nGroup 1:)"));
  EXPECT_THAT(question, Not(HasSubstr("Bills")));
}

TEST_F(FolderMergePreview, TheOneThatIsWatchedStays) {
  for (const char* file : {"Invoices/1", "Invoices/2", "Invoices (2)/1"})
    sandbox.write("in/" + std::string(file), "");
  EXPECT_THAT(names(), ElementsAre("Invoices"));
  // Being watched outweighs the count: Invoices (2) stays with 1 file against 2.
  EXPECT_THAT(names({{sandbox / "in/Invoices (2)", "Invoices", true}}), ElementsAre("Invoices (2)"));
}

TEST_F(FolderMergePreview, ManyAreAskedAboutInSeveralQuestions) {
  for (int i = 0; i < 21; ++i) {
    for (const char* name : {"Invoice", "Invoices"})
      sandbox.write("in/" + std::to_string(i) + "/" + name + "/1", "");
  }
  // Two empty answers for two requests, as 21 groups are too many for one question. Groups without
  // a pick still come back with a name.
  server.play(R"([{"text": "{}"}, {"text": "{}"}])");
  EXPECT_THAT(names(), SizeIs(21));
  EXPECT_THAT(server.requests(), SizeIs(2));
}

TEST_F(FolderMergePreview, TellsWhatIsWrongWithTheFolder) {
  sandbox.write("file", "");
  const auto refusal = [&](const char* folder) -> std::string {
    try {
      preview_folder_consolidations(models, sandbox / folder, {}, {});
      return "";
    } catch (const Error& error) {
      return error.what();
    }
  };
  EXPECT_EQ(refusal("gone"), "Cannot read " + (sandbox / "gone").native() + ": No such file or directory");
  EXPECT_EQ(refusal("file"), "Not a directory: " + (sandbox / "file").native());
}

}  // namespace
}  // namespace quorva
