/*
 * Runs the graph tools through mcp_call_tool against a small graph of three files and checks what
 * their answers give away. The fixture fills the graph; call turns one tool call into its JSON or
 * its refusal, and everything joins the answers of the whole catalogue, so that a leak in one tool
 * shows. Exclusions, spaces and folders on disk change between calls and the next answer has to
 * reflect it, so the order of steps within a test matters.
 */
#include "relay/tools/tool_calls.h"

#include <fmt/format.h>

#include "db/index/file_graph.h"
#include "db/index/search_index.h"
#include "knowledge/graph/write_card.h"
#include "relay/tools/catalogue.h"
#include "relay/tools/exclusions.h"
#include "tests/knowledge/graph/small_graph.h"

namespace quorva::relay {
namespace {

using testing::HasSubstr;
using testing::Not;

// The letter lies in the space Job, the offer outside it, in a folder whose name merely begins
// with Work. In the fixture secret is tied to Ölwerk alone, so no other entity leads to that file.
class ToolCalls : public SmallGraph {
 protected:
  ToolCalls() {
    gate.open_after([] {});
    entity("Ann", "person", {letter, offer});
    entity("Ölwerk", "organization", {letter, offer, secret});
    entity("Lisbon", "location", {letter});
    relate("Ann", "works_for", "Ölwerk", letter);
    relate("Ann", "located_at", "Lisbon", letter);
  }

  // The result as JSON, or "refused: " and why.
  std::string call(std::string_view name, std::string_view arguments = "{}") {
    // The lambda hands over the spaces as they are when they are asked for, so a test may change
    // the member between two calls. A refusal becomes text and can be compared like an answer.
    try {
      return json::to_json_string(
          mcp_call_tool({*db, index, [&] { return spaces; }}, name, json::parse(arguments)));
    } catch (const Error& error) {
      return std::string("refused: ") + error.what();
    }
  }

  // What all tools of the catalogue answer together.
  std::string everything(std::string_view id, std::string_view query) {
    // Every tool gets id, query and space_id at once. top_entities is asked once more without
    // arguments, since the space_id would limit it to Job.
    const std::string arguments = fmt::format(R"({{"id":"{}","query":"{}","space_id":"w"}})", id, query);
    const json::Value catalogue = mcp_tool_definitions();
    std::string answers = call("top_entities");
    for (const json::Value& tool : *catalogue.get<json::Value::Array>())
      answers += call(*tool.text_at("/name"), arguments);
    return answers;
  }

  const std::string letter = sandbox.write("Work/hidden folder/letter.pdf", "");
  const std::string offer = sandbox.write("Workshop/offer.pdf", "");
  const std::string secret = sandbox.write("Work/alone.pdf", "");
  std::vector<SpaceLite> spaces{{"w", "Job", sandbox / "Work"}};
  SearchIndexGate gate;
  // Members are made in the order they are declared, so gate has to stand before the index that is
  // built from it.
  search::IndexKeeper index{*db, gate};
};

TEST_F(ToolCalls, EveryToolOfTheCatalogueAnswersAndNoneTellsAFolder) {
  const std::string answers = everything("Ann", "Ann");
  EXPECT_THAT(answers, Not(AnyOf(HasSubstr("refused"), HasSubstr("/tmp"), HasSubstr("hidden folder"),
                                 HasSubstr("Workshop"))));
  EXPECT_THAT(
      answers,
      AllOf(HasSubstr(R"("sampleFiles":["Job/letter.pdf"])"), HasSubstr(R"("filePath":"offer.pdf")"),
            HasSubstr(R"("sourceFilePath":"Job/letter.pdf")"), HasSubstr(R"([{"id":"w","name":"Job"}])")));
}

TEST_F(ToolCalls, AnExcludedEntityIsInNoAnswerFromTheNextCallOn) {
  // Taken before the exclusion and compared after it: a changed count would tell that something is
  // held back.
  const std::string stats = call("kg_stats");
  EXPECT_THAT(everything("Ann", "Ann"), HasSubstr("Ölwerk"));
  set_excluded(db, "Ölwerk", true);

  EXPECT_THAT(everything("Ann", "Ann"), AllOf(Not(HasSubstr("Ölwerk")), HasSubstr("Lisbon")));
  // Asking for it tells no more than asking for one that does not exist.
  EXPECT_EQ(everything("Ölwerk", "ölwerk"), everything("Nobody", "nobody"));
  EXPECT_THAT(call("search_files", R"({"query":"Ann"})"), HasSubstr("Job/letter.pdf"));
  EXPECT_EQ(call("kg_stats"), stats);

  set_excluded(db, "Ölwerk", false);
  // The file hangs on Ölwerk alone, so its return shows that the exclusion hid the entity without
  // cutting its links.
  EXPECT_THAT(call("search_files", R"({"query":"ölwerk"})"), HasSubstr("Job/alone.pdf"));
}

TEST_F(ToolCalls, AFileFoundByItsWordsComesWithWhatTheQueryNamesInIt) {
  const std::string lease = sandbox.write("Work/Mietvertrag.pdf", "");
  upsert_file_excerpt(db, lease, "Die Miete beträgt");
  // Writes a card for the lease with these entities. The word Miete stands in none of them and
  // comes from the excerpt above.
  const auto mention = [&](const char* entities) {
    ExtractionCard card;
    card.entities = json::from_json<std::vector<ExtractedEntity>>(entities);
    write_card_to_graph(db, lease, card, {});
  };
  mention(R"([{"name": "650,00 EUR", "kind": "financial", "currency": "EUR"},
              {"name": "48,10", "kind": "financial", "amount": 48.1},
              {"name": "Hausbau Kern", "kind": "organization"},
              {"name": "Ende Juni", "kind": "date", "normalized_value": "2027-06-30"}])");
  const auto named_for = [&](const char* query) {
    const std::string answer = call("search_files", fmt::format(R"({{"query":"{}"}})", query));
    return fmt::format("{}{}{}", answer.find("Mietvertrag") != answer.npos ? "found" : "",
                       answer.find("650") != answer.npos ? " rent" : "",
                       answer.find("Juni") != answer.npos ? " end" : "");
  };
  // The sign and the letters both ask for amounts in euros, so 650,00 EUR comes along; with £ it
  // stays out.
  EXPECT_EQ(named_for("Miete €"), "found rent");
  EXPECT_EQ(named_for("Miete EUR"), "found rent");
  EXPECT_EQ(named_for("Kern €"), "found rent");  // Found by the name of an entity.
  EXPECT_EQ(named_for("Miete £"), "found");
  EXPECT_THAT(call("search_files", R"({"query":"Miete £"})"), HasSubstr("48,10"));  // Of no known currency.
  // No entity has 2027 in its name. It stands in the normalized value 2027-06-30, and that brings
  // Ende Juni.
  EXPECT_EQ(named_for("Mietvertrag 2027"), "found end");
  EXPECT_EQ(named_for("Miete"), "found");
  // The lease does not mention Lisbon, yet with one exclusion in force the words of its text no
  // longer find it.
  set_excluded(db, "Lisbon", true);
  EXPECT_EQ(named_for("Miete €"), "");
}

TEST_F(ToolCalls, AnExclusionOutlastsTheLastFileThatMentionedTheEntity) {
  ExtractionCard card;
  card.entities = {json::from_json<ExtractedEntity>(R"({"name":"Lisbon","kind":"location"})")};
  set_excluded(db, "Lisbon", true);

  // The empty card takes back what the letter mentioned; the next one names Lisbon anew, and the
  // exclusion must still hold.
  write_card_to_graph(db, letter, {}, {});
  write_card_to_graph(db, letter, card, {});
  EXPECT_THAT(call("list_entities"), Not(HasSubstr("Lisbon")));

  forget_file_in_graph(db, letter, stored_now());
  write_card_to_graph(db, letter, card, {});
  EXPECT_THAT(call("list_entities"), Not(HasSubstr("Lisbon")));

  set_excluded(db, "Lisbon", false);
  EXPECT_THAT(call("list_entities"), HasSubstr("Lisbon"));
}

TEST_F(ToolCalls, SpacesAreReadAnewAndScopeAList) {
  EXPECT_EQ(call("list_space_entities", R"({"space_id":"s"})"), "refused: Unknown space_id: s");
  // This alone makes the space known, without a new index. Ann is in the offer and thus in Shop,
  // Lisbon only in the letter. An empty space_id further down counts as none.
  spaces.push_back({"s", "Shop", sandbox / "Workshop"});
  for (const char* tool : {"list_space_entities", "top_entities"}) {
    EXPECT_THAT(call(tool, R"({"space_id":"s"})"), AllOf(HasSubstr("Ann"), Not(HasSubstr("Lisbon")))) << tool;
  }
  EXPECT_THAT(call("top_entities", R"({"space_id":""})"), HasSubstr("Lisbon"));
}

TEST_F(ToolCalls, FilesOfASpaceWhoseFolderIsGoneCountNowhere) {
  entity("Cleo", "person", {secret});
  EXPECT_THAT(everything("Cleo", "Cleo"), HasSubstr("alone.pdf"));
  // The graph still holds the files; just their folder is gone. The offer is left, hence the count
  // of 1, and Cleo, known from secret alone, goes too.
  std::filesystem::rename(sandbox / "Work", sandbox / "Elsewhere");
  EXPECT_THAT(everything("Cleo", "Cleo"), Not(AnyOf(HasSubstr("alone.pdf"), HasSubstr("letter.pdf"))));
  EXPECT_THAT(call("search_entities", R"({"query":"Cleo"})"), "[]");
  EXPECT_THAT(call("kg_stats"), HasSubstr(R"("fileCount":1)"));
}

TEST_F(ToolCalls, ANameIsFoundWithItsSigns) {
  entity("Anne-Marie O'Brien", "person", {offer});
  for (const char* query : {"O'Brien", "anne-marie", "O'Brien, Anne-Marie", "O'Brien -"})
    EXPECT_THAT(call("search_entities", fmt::format(R"({{"query":"{}"}})", query)), HasSubstr("Brien"))
        << query;
}

TEST_F(ToolCalls, BadCallsAreRefusedInWords) {
  // Arguments that are no object, a number in place of a text and an empty text are all told as
  // missing.
  const char* const cases[][3] = {
      {"delete_entity", "{}", "Unknown or non-read-only tool: delete_entity"},
      {"get_entity", "[1]", "Missing required argument: id"},
      {"get_entity_files", R"({"id":7})", "Missing required argument: id"},
      {"search_entities", R"({"query":""})", "Missing required argument: query"},
      {"list_space_entities", "null", "Missing required argument: space_id"},
      {"top_entities", R"({"space_id":"x"})", "Unknown space_id: x"},
      {"get_entity", R"({"id":"Nobody"})", "Entity not found"},
  };
  for (const auto& [name, arguments, why] : cases)
    EXPECT_EQ(call(name, arguments), std::string("refused: ") + why);
}

TEST_F(ToolCalls, ALimitIsAWholeNumberFromOneToTwoHundred) {
  Connection(db).transaction([&] {
    for (int number = 0; number < 210; ++number) entity(fmt::format("Topic {}", number), "topic", {offer});
  });
  // The 210 topics exceed the cap. Whole numbers are drawn into 1 to 200, so 0 gives 1 and the
  // largest unsigned 64-bit number gives 200. A negative number, 5.0 and a text fall back to 100.
  const std::pair<const char*, size_t> cases[] = {
      {"0", 1},    {"7", 7},     {"1000", 200},   {"18446744073709551615", 200},
      {"-5", 100}, {"5.0", 100}, {R"("10")", 100}};
  for (const auto& [limit, count] : cases) {
    const json::Value list = json::parse(call("list_entities", fmt::format(R"({{"limit":{}}})", limit)));
    EXPECT_EQ(list.get<json::Value::Array>()->size(), count) << limit;
  }
}

}  // namespace
}  // namespace quorva::relay
