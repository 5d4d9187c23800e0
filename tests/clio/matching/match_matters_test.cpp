/*
 * Runs the matching of files to Clio matters from end to end, with a function in place of the
 * model. The fixture's match() stores each question in asked, puts the ids used in that question
 * into a prepared reply and hands it back. Tests then look at both sides: what the model was told,
 * and what is proposed for each file once its reply has been checked against what was offered. The
 * database is real, so candidates come from the same search that the program uses.
 */
#include "clio/matching/match_matters.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

#include "base/patterns.h"
#include "db/index/file_index.h"
#include "db/index/search_index.h"
#include "db/settings.h"
#include "knowledge/reading/reading_memory.h"
#include "llm/protocol/failures.h"
#include "os/file_facts.h"
#include "tests/sandbox.h"

namespace quorva::clio {
namespace {

using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

// The folder "secret" is in each path so that a test can tell whether a path has got into a
// question.
FileForMatching file(const std::string& name, const std::string& id = "f") {
  return {.file_id = id, .name = name, .path = "/srv/secret/" + name, .root = "/srv/secret"};
}

// "upload 1:0.9 2:0.7 [Pleading] Deed.pdf", or "tie: skip ..."
std::string told(const ClioFileMatch& result) {
  std::string text = *json::to_json_value(result.default_action).get<std::string>();
  for (const ClioMatterMatch& match : result.matches)
    text += fmt::format(" {}:{}", match.matter->id, match.confidence);
  if (result.is_tie) text = "tie: " + text;
  if (result.category_name) text += " [" + *result.category_name + "]";
  if (result.suggested_name) text += " " + *result.suggested_name;
  // Checked for each result that is told: no_match and top_confidence must agree with the list of
  // matches, whose first is the surest.
  EXPECT_EQ(result.no_match, result.matches.empty());
  EXPECT_EQ(result.top_confidence,
            result.no_match ? std::nullopt : std::optional(result.matches[0].confidence));
  return text;
}

// The model is asked about other ids than the page's.
std::string with_ids_of(const LLMRequest& request, const std::vector<FileForMatching>& files,
                        std::string reply) {
  // The group takes in the quotes, so what is put into the reply is still a JSON string.
  const auto asked = Pattern(R"("file_id": ("\w+"))").find_all(request.user_prompt);
  // Ids are paired by position: the first one asked about stands for the first file. A question
  // may hold fewer files than there are, and the ids of the rest then stay as they were written.
  for (size_t i = 0; i < std::min(asked.size(), files.size()); ++i) {
    const auto by_its_id = [&](const PatternMatch&) { return std::string(asked[i].groups[1]); };
    // With its quotes, the id "1" isn't found inside "10". Any other string in the reply that
    // equals a file's id is replaced as well, so such replies must write matter ids as numbers.
    reply = Pattern('"' + files[i].file_id + '"').replace_all(reply, by_its_id);
  }
  return reply;
}

class MatchMattersTest : public testing::Test {
 protected:
  MatchMattersTest() {
    // Two matters share the word Smith, so a file called Smith.pdf has two candidates, and matter
    // 3 is not among them.
    upsert_clio_matters(db, {{.id = 1, .description = "Smith lease"},
                             {.id = 2, .description = "Smith estate"},
                             {.id = 3, .description = "Baker trust"}});
    upsert_clio_document_categories(db, {{7, "Pleading"}});
  }

  // Each question gets the same reply, however many there are. The default one assigns nothing,
  // for tests that look only at the questions.
  ClioMatchResults match(const std::vector<FileForMatching>& files,
                         std::string reply = R"({"assignments": []})") {
    return clio_match_matters(*db, files, [&](const LLMRequest& request) {
      asked.push_back(request);
      return with_ids_of(request, files, reply);
    });
  }

  Sandbox sandbox;
  std::shared_ptr<Database> db = Database::open(sandbox / "quorva.db", {});
  std::vector<LLMRequest> asked;
};

// With 0.85 a file is uploaded, with 0.65 it is to be reviewed, and with 0.6499 it is skipped. The
// lead over the second counts too: 1.0 against 0.7 is enough, 1 against 0.85 is a tie. One value
// above 1 puts the whole list in percent, so "1 1, 2 90" is read as 0.01 and 0.9. An id that
// wasn't offered is dropped from the matches, yet it still makes a tie.
TEST_F(MatchMattersTest, OnlyWhatWasOfferedIsProposedAndOnlyWhatIsCertainIsUploaded) {
  struct Case {
    const char* name;
    // Pairs of a matter and its confidence, as in "2 0.7, 1 1.0".
    const char* said;
    const char* proposed;
  };
  const Case cases[] = {
      {"Smith.pdf", "1 0.85", "upload 1:0.85 [Pleading] Deed.pdf"},
      {"Smith.pdf", "1 0.65", "needs_review 1:0.65 [Pleading] Deed.pdf"},
      {"Smith.pdf", "1 0.6499", "skip 1:0.6499 [Pleading] Deed.pdf"},
      {"Smith.pdf", "2 0.7, 1 1.0", "upload 1:1 2:0.7 [Pleading] Deed.pdf"},
      // A second one is nearly as sure.
      {"Smith.pdf", "2 0.7, 1 0.7", "tie: skip 2:0.7 1:0.7 [Pleading] Deed.pdf"},
      {"Smith.pdf", "2 0.85, 1 1", "tie: skip 1:1 2:0.85 [Pleading] Deed.pdf"},
      // In percent, where 1 isn't certain.
      {"Smith.pdf", "1 72", "needs_review 1:0.72 [Pleading] Deed.pdf"},
      {"Smith.pdf", "1 1, 2 90", "upload 2:0.9 1:0.01 [Pleading] Deed.pdf"},
      // The index has this one, but it is no candidate.
      {"Smith.pdf", "3 1, 99 1", "tie: skip [Pleading] Deed.pdf"},
      {"Smith.pdf", "99 1, 1 0.9", "tie: skip 1:0.9 [Pleading] Deed.pdf"},
      // Nothing in its name leads to any matter.
      {"scan.pdf", "3 0.7", "needs_review 3:0.7 [Pleading] Deed.pdf"},
      {"scan.pdf", "3 0.6", "skip Deed.pdf"},
  };
  for (const auto& [name, said, proposed] : cases) {
    // Only the pairs are replaced. The commas between them stay and become those of the JSON list.
    const std::string matches =
        Pattern(R"((\d+) ([-.\d]+))").replace_all(said, [](const PatternMatch& match) {
          return fmt::format(R"({{"matter_id":"{}","confidence":{}}})", match.groups[1], match.groups[2]);
        });
    const std::string reply = fmt::format(
        R"({{"assignments":[{{"file_id":"f","matches":[{}],"category_id":"7","suggested_name":"Deed"}}]}})",
        matches);
    EXPECT_EQ(told(match({file(name)}, reply).results.at(0)), proposed) << said;
  }
}

// Harmless differences, such as a number for an id, text around the JSON or another spelling of a
// key, are read at the first try. What can't be read for certain is asked for once more: a
// confidence in words, an unknown file id, or two assignments for one file.
TEST_F(MatchMattersTest, WhatHasAFormOfItsOwnIsWrittenOnceMore) {
  const std::string asked_for =
      R"({"assignments":[{"file_id":"f","matches":[{"matter_id":"1","confidence":0.9,"rationale":"Its client"}]}]})";
  const auto with = [&](const char* from, const char* to) {
    return Pattern(from).replace_all(asked_for, [&](auto&) { return to; });
  };
  struct Case {
    std::string reply;
    size_t questions;
  };
  const Case cases[] = {
      {asked_for, 1},
      {"<think>Is it 2?</think> Here it is:\n```json\n" + asked_for + "\n```", 1},
      {with("\"1\"", "1"), 1},
      {with("matter_id", "Matter ID"), 1},
      {with("\"matches\"", "\"no_match\":\"no\",\"note\":null,\"matches\""), 1},
      {with("0.9", "\"very high\""), 2},
      {with("\"f\"", "\"f1\""), 2},  // Counted from one, each file would get the next one's matter.
      {R"({"assignments":[{"file_id":"f","matches":[]},{"file_id":"f","matches":[]}]})", 2},
      {R"({"assignments":{"Smith lease":["Smith.pdf"]}})", 2},
      {"| Smith.pdf | Smith lease |", 2},
  };
  const std::vector<FileForMatching> files = {file("Smith.pdf")};
  for (const auto& [reply, questions] : cases) {
    size_t count = 0;
    const auto answer = [&](const LLMRequest& request) {
      // The first answer is the bent one and any later one is good. The result is therefore the
      // same in all cases, and only the count tells whether a second question was needed.
      return with_ids_of(request, files, ++count == 1 ? reply : asked_for);
    };
    EXPECT_EQ(told(clio_match_matters(*db, files, answer).results.at(0)), "upload 1:0.9") << reply;
    EXPECT_EQ(count, questions) << reply;
  }
}

// The assignments come in another order than the files, with one for a file that doesn't exist and
// none for the third. Results must still follow the files, one for each, and the file left out is
// skipped.
TEST_F(MatchMattersTest, EachFileGetsItsOwnAssignment) {
  const auto [results, stats, failure] =
      match({file("Smith.pdf", "a"), file("Baker.pdf", "b"), file("lease.pdf", "c")}, R"(
      {"assignments": [{"file_id": "z", "matches": [{"matter_id": "1", "confidence": 0.9}]},
                       {"file_id": "b", "matches": [{"matter_id": "3", "confidence": 0.9}], "category_id": "8"},
                       {"file_id": "a", "matches": [{"matter_id": "2", "confidence": 0.9}]}]})");
  ASSERT_EQ(results.size(), 3u);
  EXPECT_EQ(told(results[0]), "upload 2:0.9");
  // The index has no category 8, so none is proposed.
  EXPECT_EQ(told(results[1]), "upload 3:0.9");
  EXPECT_EQ(told(results[2]), "skip");
  // The result carries the path that the page gave, whatever id the model was asked about.
  EXPECT_EQ(results[1].file_path, "/srv/secret/Baker.pdf");
}

// A name given to all three files says nothing about any of them and is dropped. Two files out of
// three may share one, as the second call shows.
TEST_F(MatchMattersTest, ANameForAllIsNone) {
  const auto names = [&](const std::string& last) {
    const auto results =
        match(
            {file("a.pdf", "a"), file("b.pdf", "b"), file("c.pdf", "c")},
            R"({"assignments": [{"file_id": "a", "suggested_name": "Deed"}, {"file_id": "b", "suggested_name": "Deed"},
                                  {"file_id": "c", "suggested_name": ")" +
                last + "\"}]}")
            .results;
    return results.at(0).suggested_name.value_or("-") + " " + results.at(2).suggested_name.value_or("-");
  };
  EXPECT_EQ(names("Deed"), "- -");
  EXPECT_EQ(names("Will"), "Deed.pdf Will.pdf");
}

// The first question is answered and the later ones throw. The files of the first keep their
// result, the others are skipped, and the error is handed back beside the results instead of being
// thrown.
TEST_F(MatchMattersTest, AQuestionThatFailsCostsTheOthersNothing) {
  std::vector<FileForMatching> files;
  for (int id = 0; id < 30; ++id) files.push_back(file("Smith.pdf", std::to_string(id)));
  size_t questions = 0;
  const auto [results, stats, failure] =
      clio_match_matters(*db, files, [&](const LLMRequest& request) -> std::string {
        if (++questions > 1) throw Error(Sentence("too slow"));
        // The matter id is a number here because the files are called "0" to "29": as the string
        // "2" it could be taken for the id of a file and replaced.
        return with_ids_of(
            request, files,
            R"({"assignments": [{"file_id": "0", "matches": [{"matter_id": 2, "confidence": 0.9}]}]})");
      });
  ASSERT_EQ(results.size(), files.size());
  EXPECT_GT(questions, 1u);
  EXPECT_EQ(told(results.front()), "upload 2:0.9");
  EXPECT_EQ(told(results.back()), "skip");
  EXPECT_THAT(failure.value_or(Sentence()).text, HasSubstr("too slow"));
}

TEST_F(MatchMattersTest, AClientWithManyMattersCrowdsNobodyOut) {
  std::vector<Matter> many;
  // Odd ids are Acme's and even ones Globex's, a hundred each, which is more than the 150
  // candidates offered over all three questions have room for.
  for (int id = 100; id < 300; ++id) many.push_back({.id = id, .description = id % 2 ? "Acme" : "Globex"});
  upsert_clio_matters(db, many);
  std::vector<FileForMatching> files(23, file("scan.pdf"));
  // The other twenty files have a name that leads to no matter. They fill the questions and make
  // two of the three fall back on matters that no file name led to.
  files[0] = file("Acme.pdf"), files[1] = file("Globex.pdf"), files[9] = file("Baker.pdf");

  EXPECT_EQ(json::to_json_string(match(files).stats),
            R"({"files_with_candidates":3,"files_with_folder_context":0,"fallback_batches":2,"batches":3,)"
            R"("candidates_offered":150})");
  // Files take turns in the list of candidates. After one matter each for Acme and Globex comes
  // Baker's only one, in third place, instead of after all of Acme's.
  EXPECT_EQ(asked.at(0).task_metadata->candidate_matter_ids->at(2), "3");
}

TEST_F(MatchMattersTest, AmongManyOfOneFamilyThoseWhoseFirstNamesFitAreOfferedAndTheOthersTold) {
  const char* const kFirstNames[] = {"Adam", "Beth",  "Carl",  "Dora",  "Emil", "Fay",  "Gus",
                                     "Hope", "Ivan",  "Jane",  "Kurt",  "Lena", "Mark", "Nora",
                                     "Otto", "Susan", "Simon", "Peter", "Rosa", "Tom"};
  using Names = std::pair<std::string, std::string>;  // In Clio, and in the files' names.
  for (const auto& [family, written] :
       {Names("Hartley", "Hartley"), Names("O'Brien", "O'Brien"), Names("O'Brien", "OBrien")}) {
    std::vector<Matter> matters;
    // Twenty first names with four second names each make 80 matters. Susan and Simon are one
    // client each with four matters, as their second name is left out; for the others each matter
    // has a client of its own.
    for (const char* name : kFirstNames) {
      for (const char* second : {"", " Anne", " Lee", " May"}) {
        const bool is_simon = name == std::string("Simon");
        const bool is_same_client = is_simon || name == std::string("Susan");
        matters.push_back(
            {.id = std::ssize(matters) + 100,
             .description = is_simon ? "Bicycle accident" : "Payslips and medical report",
             .client = ClientRef{{}, fmt::format("{}{} {}", name, is_same_client ? "" : second, family)}});
      }
    }
    upsert_clio_matters(db, matters);
    for (const char* name : {"S {} medical report.pdf", "payslips_S._{}.pdf", "{}, S - payslips.pdf"}) {
      std::vector<FileForMatching> files;
      for (size_t i = 0; i < 10; ++i) {
        // The fifth file has just the initial S. The nine others name people from Adam to Jane in
        // full and compete for the same room.
        files.push_back(file(i == 4 ? fmt::format(fmt::runtime(name), written)
                                    : fmt::format("{} {}.pdf", kFirstNames[i], written)));
      }
      match(files);
      const std::string& question = asked.back().user_prompt;
      // S fits both Susan and Simon, so both must be offered, and in Clio's spelling even where
      // the file says OBrien.
      EXPECT_THAT(question, testing::AllOf(HasSubstr("Susan " + family), HasSubstr("Simon " + family)))
          << name;
      EXPECT_THAT(question, testing::ContainsRegex(
                                "Not listed, for lack of room: [0-9]+ more clients? called " + family));
    }
  }
  // Neither the "v" between two parties, nor the article "a", nor the "s" after an apostrophe is
  // an initial.
  EXPECT_EQ(short_names(file("Hartley v Hartley, a lease of Hartley's.pdf")), std::vector<ShortName>());

  // Emptied so that the next question is the first in the list.
  asked.clear();
  match({file("Smith.pdf")});
  EXPECT_THAT(asked.at(0).user_prompt, Not(HasSubstr("Not listed")));
}

TEST_F(MatchMattersTest, WhatAModelHasWrittenOfAFileLeadsToItsMatter) {
  sandbox.write("office action 2.txt", "The refusal is withdrawn.");
  upsert_clio_matters(db, {{.id = 9, .description = "Trademark MORNING CRUMB"}});
  FileForMatching scan = file("office action 2.txt");
  scan.path = (sandbox / "office action 2.txt").native();
  // The summary is stored with the file's real time and size, since it counts only as long as the
  // file is still in that state.
  const auto facts = file_facts(scan.path).value();
  const FileState state(scan.path, facts.modified, facts.size);
  upsert_indexed_file(*db, scan.path, "", state.mtime, state.size, kExtractionVersion);
  Connection(*db).run(
      "UPDATE file_index SET summary = 'Letter for Morning Crumb, card 4111 1111 1111 1111.'");

  // Asked first without leave to use content and then with it, so the first two questions differ
  // in nothing but this setting. With leave, the words of the summary also bring in matter 9,
  // which the file's name doesn't lead to, and the card number is taken out before the model sees
  // it.
  write_setting(db, "content_analysis_enabled", "false");
  match({scan});
  write_setting(db, "content_analysis_enabled", "true");
  match({scan});
  EXPECT_THAT(asked.at(0).user_prompt, Not(HasSubstr("Morning Crumb")));
  EXPECT_THAT(asked.at(1).user_prompt,
              testing::AllOf(HasSubstr("Letter for Morning Crumb"), Not(HasSubstr("4111"))));
  EXPECT_THAT(*asked[1].task_metadata->candidate_matter_ids, testing::ElementsAre("9"));

  // The new text is longer, so the size differs even if the clock hasn't moved on, and the old
  // summary no longer counts.
  sandbox.write("office action 2.txt", "Another letter that took this name.");
  match({scan});
  EXPECT_THAT(asked.at(2).user_prompt, Not(HasSubstr("Morning Crumb")));
}

TEST_F(MatchMattersTest, TheModelSeesNoPathAndNoContentWithoutLeave) {
  upsert_file_excerpt(db, "/srv/secret/scan.pdf", "Dear Sir\nRe: Baker's will");
  write_setting(db, "content_analysis_enabled", "false");
  match({file("scan.pdf")});
  write_setting(db, "content_analysis_enabled", "true");
  match({file("scan.pdf")});

  EXPECT_THAT(asked.at(0).user_prompt, HasSubstr(R"("subject": null)"));
  EXPECT_THAT(asked.at(1).user_prompt, HasSubstr(R"("subject": "Baker's will")"));
  // Nothing in "scan.pdf" leads to a matter. Baker's comes from the subject line in the excerpt.
  EXPECT_THAT(*asked[1].task_metadata->candidate_matter_ids, testing::ElementsAre("3"));
  EXPECT_THAT(asked[1].user_prompt, Not(HasSubstr("secret")));
  EXPECT_THAT(asked[1].system_prompt, HasSubstr(R"({"assignments": [{"file_id")"));
}

// Here no question succeeds, so the error is thrown. Where at least one does, it comes back with
// the results, as in the test with thirty files.
TEST_F(MatchMattersTest, AReplyOfAnotherShapeFailsAndAnEmptyIndexAsksNobody) {
  for (const char* reply : {"", "{}", "I can't tell.", R"({"assignments": 7})"}) {
    EXPECT_THAT([&] { match({file("Smith.pdf")}, reply); },
                testing::ThrowsMessage<Error>(StartsWith("matter_matching response not valid JSON: ")))
        << reply;
  }
  // The failed tries above have left their questions here, and the last check needs an empty list.
  asked.clear();
  clear_clio_index(db);
  // Without matters to offer there is nothing to ask, yet the file still gets its result.
  EXPECT_EQ(told(match({file("Smith.pdf")}).results.at(0)), "skip");
  EXPECT_TRUE(asked.empty());
}

}  // namespace
}  // namespace quorva::clio
