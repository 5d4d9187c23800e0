#include "clio/matching/match_matters.h"

#include <fmt/format.h>
#include <gmock/gmock.h>

#include <map>
#include <random>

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

FileForMatching file(const std::string& name, const std::string& id = "f") {
  return {.file_id = id, .name = name, .path = "/srv/secret/" + name, .root = "/srv/secret"};
}

// "upload 1:0.9 2:0.7 [Pleading] Deed.pdf"
std::string told(const ClioFileMatch& result) {
  std::string text = *json::to_json_value(result.default_action).get<std::string>();
  for (const ClioMatterMatch& match : result.matches)
    text += fmt::format(" {}:{}", match.matter->id, match.confidence);
  if (result.category_name) text += " [" + *result.category_name + "]";
  if (result.suggested_name) text += " " + *result.suggested_name;
  EXPECT_EQ(result.no_match, result.matches.empty());
  EXPECT_EQ(result.top_confidence,
            result.no_match ? std::nullopt : std::optional(result.matches[0].confidence));
  return text;
}

// The model is asked about other ids than the page's.
std::string with_ids_of(const LLMRequest& request, const std::vector<FileForMatching>& files,
                        std::string reply) {
  const auto asked = Pattern(R"("file_id": ("\w+"))").find_all(request.user_prompt);
  for (size_t i = 0; i < std::min(asked.size(), files.size()); ++i) {
    const auto by_its_id = [&](const PatternMatch&) { return std::string(asked[i].groups[1]); };
    reply = Pattern('"' + files[i].file_id + '"').replace_all(reply, by_its_id);
  }
  return reply;
}

class MatchMattersTest : public testing::Test {
 protected:
  MatchMattersTest() {
    upsert_clio_matters(db, {{.id = 1, .description = "Smith lease"},
                             {.id = 2, .description = "Smith estate"},
                             {.id = 3, .description = "Baker trust"}});
    upsert_clio_document_categories(db, {{7, "Pleading"}});
  }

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

TEST_F(MatchMattersTest, OnlyWhatWasOfferedIsProposedAndOnlyWhatIsCertainIsUploaded) {
  struct Case {
    const char* name;
    const char* said;
    const char* proposed;
  };
  const Case cases[] = {
      {"Smith.pdf", "1 0.85", "upload 1:0.85 [Pleading] Deed.pdf"},
      {"Smith.pdf", "1 0.65", "needs_review 1:0.65 [Pleading] Deed.pdf"},
      {"Smith.pdf", "1 0.6499", "skip 1:0.6499 [Pleading] Deed.pdf"},
      {"Smith.pdf", "1 1.0, 2 0.7", "upload 1:1 2:0.7 [Pleading] Deed.pdf"},
      // Which one is meant?
      {"Smith.pdf", "2 0.7, 1 1.0", "skip 1:1 2:0.7 [Pleading] Deed.pdf"},
      {"Smith.pdf", "1 1", "upload 1:1 [Pleading] Deed.pdf"},
      // A second one is nearly as sure.
      {"Smith.pdf", "2 0.7, 1 0.7", "skip 2:0.7 1:0.7 [Pleading] Deed.pdf"},
      {"Smith.pdf", "2 0.85, 1 1", "skip 1:1 2:0.85 [Pleading] Deed.pdf"},
      // Not on the scale.
      {"Smith.pdf", "2 -0.2, 1 1.4", "skip 1:1 2:0 [Pleading] Deed.pdf"},
      {"Smith.pdf", "1 0.9, 2 45", "skip 1:0.9 2:0.45 [Pleading] Deed.pdf"},
      // All others are unlikely.
      {"Smith.pdf", "2 45, 1 90", "upload 1:0.9 2:0.45 [Pleading] Deed.pdf"},
      // The index has this one, but it is no candidate.
      {"Smith.pdf", "3 1, 99 1", "skip [Pleading] Deed.pdf"},
      {"Smith.pdf", "99 1, 1 0.9", "skip 1:0.9 [Pleading] Deed.pdf"},
      // Nothing in its name leads to any matter.
      {"scan.pdf", "3 0.7", "needs_review 3:0.7 [Pleading] Deed.pdf"},
      {"scan.pdf", "3 0.6", "skip Deed.pdf"},
  };
  for (const auto& [name, said, proposed] : cases) {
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

TEST_F(MatchMattersTest, WhatHasAFormOfItsOwnIsWrittenOnceMore) {
  const std::string plan =
      R"({"assignments":[{"file_id":"f","no_match":false,"matches":[{"matter_id":"1","confidence":0.9}]}]})";
  const std::string corrected = Pattern("\"1\"").replace_all(plan, [](auto&) { return "\"2\""; });
  const std::pair<std::string, const char*> cases[] = {
      {plan, "upload 1:0.9"},
      {R"({"assignments":{"Smith lease":["Smith.pdf"]}})", "needs_review 2:0.9"},
      {"| Smith.pdf | Smith lease |", "needs_review 2:0.9"},
      {plan + "\nCorrection: \"Smith.pdf\" belongs to 2.", "needs_review 2:0.9"},
      {R"({"assignments":[{"file_id":"f","scores":{"1":0.93,"2":0.35}}]})", "needs_review 2:0.9"},
      {R"({"assignments":[{"file_id":"f","ranking":"the lease"}]})", "needs_review 2:0.9"},
  };
  for (const auto& [reply, proposed] : cases) {
    const std::vector<FileForMatching> files = {file("Smith.pdf")};
    const auto answer = [&](const LLMRequest& request) {
      const bool is_second = request.user_prompt.find("You have answered so") != std::string::npos;
      return with_ids_of(request, files, is_second ? corrected : reply);
    };
    EXPECT_EQ(told(clio_match_matters(*db, files, answer).results.at(0)), proposed) << reply;
  }
  // Nor does it help to ask these once more.
  for (const auto& [behind, proposed] : {std::pair("Correction: \"Smith.pdf\" belongs to 2, not 1.", "skip"),
                                         {"Smith.pdf is for 1.", "skip 1:0.9"}})
    EXPECT_EQ(told(match({file("Smith.pdf")}, plan + "\n" + behind).results.at(0)), proposed) << behind;
  const auto unread =
      match({file("Smith.pdf")}, R"({"assignments":[{"file_id":"f","ranking":"the lease"}]})");
  EXPECT_EQ(told(unread.results.at(0)), "skip");
  EXPECT_EQ(unread.failure.value_or(Sentence()).code, kModelUnreadable.code);
  const auto none = match({file("Smith.pdf")}, R"([{"file":"Smith.pdf","matches":[],"found":"nothing"}])");
  EXPECT_FALSE(none.failure) << "That was understood.";
}

// Whatever a model adds may say that a match is none. Where it may, a person has to look.
TEST_F(MatchMattersTest, OnlyWhatNobodyCanMisreadIsUploadedUnasked) {
  upsert_clio_matters(db, {{.id = 1, .description = "Smith lease", .client = ClientRef{{}, "Ann"}},
                           {.id = 2, .display_number = "00017-Smith", .description = "Smith estate"}});
  struct Case {
    const char* from;
    const char* to;
    const char* proposed = "skip 1:0.9";
  };
  const Case cases[] = {
      {"", "", "upload 1:0.9"},
      {R"({"ass)", "<think>Is it 2?</think>\n```json\n{\"ass", "upload 1:0.9"},
      {R"(,"rationale":"Its client")", "", "upload 1:0.9"},
      {R"("no_match":false,)", "", "upload 1:0.9"},
      {R"("no_match":false)", R"("no_match":true)", "skip"},
      {R"("no_match":false)", R"("no_match":"unsure")"},
      {R"("no_match":false)", R"("matched":false)"},
      {R"("no_match":false)", R"("no_match":false,"needs_human_review":true)"},
      {R"("no_match":false)", R"("no_match":false,"best_match":"2")"},
      {R"("confidence":0.9)", R"("confidence":0.9,"is_client":false)"},
      {R"("confidence":0.9)", R"("confidence":0.9,"selected":false)"},
      {R"("confidence":0.9)", R"("confidence":0.9,"verdict":"rejected")"},
      {R"("confidence":0.9)", R"("client_name":"Ann","confidence":"90 %")", "upload 1:0.9"},
      {R"("confidence":0.9)", R"("client_name":"Bob","confidence":"90 %")"},
      {R"("matter_id":"1")", R"("matter_id":1)", "upload 1:0.9"},
      {R"("no_match":false)", R"("file_name":"Smith.pdf","note":"Please check")", "upload 1:0.9"},
      {R"("no_match":false)", R"("file_name":"Baker.pdf")"},
      {R"("no_match":false)", R"("note":"Or is it 2?")"},
      {R"("confidence":0.9)", R"("matter_score":0.9)"},
      {R"("confidence":0.9)", R"("confidence":0.9,"confidence":0.95)"},
      {R"("Its client")", R"({"against":"its client"})"},
      {"Its client", "No, this belongs to 2"},
      {"Its client", "Or is it 00017-Smith?"},
      {"Its client", "It names the Smith estate"},
      {"Its client", "It names the Smith lease, beside the Smith estate", "upload 1:0.9"},
      {"Its client", "No candidate fits"},
      {"Its client", "Claim No. 12", "upload 1:0.9"},
      {R"({"ass)", R"({"not_sure":["f"],"ass)"},
      {R"({"ass)", R"({"note":"Smith's is a guess","ass)"},
      {R"({"ass)", R"(Smith's is a guess: {"ass)"},
      {R"({"ass)", R"(Here they are: {"note":"One is open","ass)", "upload 1:0.9"},
      {R"(,{"file_id":"g","no_match":true})", "", "upload 1:0.9"},
      {R"("g")", R"("h")"},
      {R"("g","no_match":true)", R"("f","no_match":false)"},
  };
  const std::string asked_for =
      R"({"assignments":[{"file_id":"f","no_match":false,"matches":[{"matter_id":"1","confidence":0.9,"rationale":"Its client"}]},{"file_id":"g","no_match":true}]})";
  for (const auto& [from, to, proposed] : cases) {
    std::string reply = asked_for;
    ASSERT_NE(reply.find(from), std::string::npos) << from;
    reply.replace(reply.find(from), std::string_view(from).size(), to);
    EXPECT_EQ(told(match({file("Smith.pdf"), file("Baker.pdf", "g")}, reply).results.at(0)), proposed)
        << reply;
  }
  // Counted from one, each would get the next one's matter.
  const std::vector<FileForMatching> files = {file("Smith.pdf", "f0"), file("Baker.pdf", "f1")};
  const char* const shifted =
      R"({"assignments":[{"file_id":"f1","matches":[{"matter_id":"1","confidence":0.9}]},
                                                 {"file_id":"f2","matches":[{"matter_id":"3","confidence":0.9}]}]})";
  EXPECT_THROW(clio_match_matters(*db, files, [&](const LLMRequest&) { return shifted; }), Error);
}

TEST_F(MatchMattersTest, HoweverAMatchIsWrittenItIsProposed) {
  upsert_clio_matters(db, {{.id = 1, .display_number = "00017-Smith", .description = "Smith lease"}});
  const std::pair<const char*, const char*> replies[] = {
      {R"({"assignments":[{"file_id":"f","matches":[{"matter_id":"1","confidence":45},{"matter_id":2,"confidence":90}]}]})",
       "upload 2:0.9 1:0.45"},
      {R"({"assignments":[{"file_id":"f","matches":[{"matter_id":1,"confidence":1},{"matter_id":2,"confidence":90}]}]})",
       "upload 2:0.9 1:0.01"},
      {R"([{"file":"f","matter":"00017-smith","confidence":"90 %"}])", "skip 1:0.9"},
      {R"({"assignments":[{"file_id":"f","matches":[{"matter_id":1,"confidence":"92 %"},{"matter_id":2,"confidence":88}]}]})",
       "skip 1:0.92 2:0.88"},
      {R"({"Assignments":[{"File-ID":"f","Matches":[{"Matter ID":1,"Confidence":"9/10"},{"matter_id":2,"confidence":45},]}]})",
       "skip 1:0.9 2:0.45"},
      {R"({"f":{"1":"very high","2":80}})", "skip 1:0.9 2:0.8"},
      {R"({"files":[{"document":"f","matters":[{"id":1,"certainty":"high","reason":"its client"}]}]})",
       "skip 1:0.9"},
      {R"({"Smith.pdf":{"matter":"00017-Smith","confidence":0.9}})", "skip 1:0.9"},
      {R"({"result":{"f":{"1":0.7,"2":"0.3"}}})", "skip 1:0.7 2:0.3"},
      {R"({"assignments":[{"file_id":"f","matches":[{"matter_id":"1"},{"matter_id":"2","confidence":0.7}]}]})",
       "skip 2:0.7 1:0.5"},
      {R"({"Smith.pdf":"00017-Smith"})", "skip 1:0.5"},
      {R"({"assignments":[{"file_id":"f","match":{"matter":{"id":"1","name":"Smith"},"confidence":"0,9"}}]})",
       "skip 1:0.9"},
      {R"({"assignments":[{"file_id":"f","no_match":"false","matches":{"matter_id":"1","confidence":0.9}}]})",
       "skip 1:0.9"},
      // What contradicts itself is for a person, too.
      {R"({"assignments":[{"file_id":"f","matches":[["1",0.9]],"rejected":[["2",0.95]]}]})", "skip 1:0.9"},
      {R"({"assignments":[{"file_id":"f","matches":[["1",0.9]],"except":["Smith.pdf"]}]})", "skip 1:0.9"},
      {R"({"assignments":[{"file_id":"f","matches":[["1",0.9]],"unless":"it is a draft"}]})", "skip 1:0.9"},
      {R"({"assignments":[{"file_id":"f","matches":[["1",0.9]]}],"except_this_file":"f"})", "skip 1:0.9"},
      {R"({"Smith.pdf":{"1":0.9},"excluded":{"Smith.pdf":"It is a draft"}})", "skip 1:0.9"},
      {R"([{"file":"f","matter":1,"confidence":0.9,"no_match":true,"no_match_reason":"It is a draft"}])",
       "skip"},
      // Ranked matches in rows of their own. An echo changes nothing.
      {R"([{"file":"f","matter":1,"confidence":0.95},{"file":"f","matter":2,"confidence":0.7}])",
       "skip 1:0.95 2:0.7"},
      {R"([{"file":"f","matter":1,"confidence":0.9},{"file":"f","matter":2,"confidence":0.9}])",
       "skip 2:0.9 1:0.9"},
      {R"([{"file":"“Smith”.pdf","matter":"00017-Smith","confidence":0.9}])", "skip 1:0.9"},
      {R"({"assignments":[{"file_id":"f","matches":[["1",0.9]]}],"second_choices":[{"file_id":"f","matches":[["2",0.7]]}]})",
       "skip 1:0.9 2:0.7"},
      {R"({"assignments":{"f":{"1":0.9}},"alternatives":{"f":{"2":0.7}}})", "skip 1:0.9 2:0.7"},
      {R"({"assignments":[{"file_id":"f","matches":[["1",0.9]]}],"files":[{"file_id":"f","name":"Smith.pdf","folder":[]}]})",
       "skip 1:0.9"},
      {R"(First: [{"file":"f","matter":2,"confidence":0.95}] Better: [{"file":"f","matter":1,"confidence":0.9}])",
       "skip 1:0.9"},
      {R"([{"fichier":"f","dossier":"00017-Smith","confiance":"élevée"}])", "skip 1:0.9"},
      // The other side's matter, or one that was ruled out, stands beside the matches.
      {R"([{"file_id":"f","matter_id":1,"confidence":0.9,"opposing_matter":2}])", "skip 1:0.9"},
      {R"([{"file_id":"f","matter_id":1,"opponent":2,"confidence":0.9,"more":[{"matter_id":2,"confidence":0.7}]}])",
       "skip 1:0.9"},
      {R"([{"file_id":"f","matter_id":1,"confidence":0.9,"matched_entities":["Smith"]}])", "skip 1:0.9"},
      {R"([{"file_id":"f","matter_id":2,"number":"00017-Smith","confidence":0.9}])", "skip 2:0.9"},
      {R"([{"file_id":"f","matches":[["1",0.9]],"opponent":2,"confidence":0.95}])", "skip 1:0.9"},
      {R"([{"file_id":"f","opponent":2,"matter":"00017-Smith","certainty":0.9}])", "skip 1:0.9"},
      {R"([{"file_id":"f","opponent":2,"matter":"00058-Baker","certainty":0.9}])", "skip"},
      {R"([{"file_id":"f","matter":"Smith, a lease","display_number":"00017-Smith","confidence":0.9}])",
       "skip 1:0.9"},
      {R"([{"file_id":"f","gegner":2,"mandat":"00017-Smith","certainty":0.9}])", "skip"},
      {R"([{"file_id":"f","conflict":{"matter_id":2,"confidence":0.99},"matches":[["1",0.9]]}])",
       "skip 1:0.9"},
      {R"([{"file_id":"f","matches":[],"ruled_out":[["2",0.97]]}])", "skip"},
      {R"([{"file_id":"f","alternative":{"matter_id":2,"confidence":0.9},"matter_id":1,"confidence":0.9}])",
       "skip 1:0.9"},
      {R"([{"file_id":"f","best":{"matter_id":1,"confidence":0.7},"alternative":{"matter_id":2,"confidence":0.7}}])",
       "skip 1:0.7"},
      {R"([{"file_id":"f","matter_id":1,"confidence":"not certain"}])", "skip 1:0.5"},
      {R"([{"file_id":"f","matter_id":1,"confidence":0.3,"name_confidence":0.95}])", "skip 1:0.3"},
      // Another file in its row, or a new name that another has.
      {R"([{"file_id":"f","matches":[["1",0.9]]},{"file_id":"g","related_file":"f","matches":[["3",0.9]]}])",
       "skip 1:0.9"},
      {R"([{"file_id":"f","file_name":"Baker.pdf","matches":[["1",0.9]]},{"file_id":"g","matches":[]}])",
       "skip 1:0.9"},
      {R"([{"file_id":"f","matches":[["1",0.9],{"matter_id":2,"by":{"file":"g","of":{"file_id":"f"}}}]}])",
       "skip 1:0.9 2:0.5"},
      {R"([{"file_id":"f","new_file_name":"Baker.pdf","matches":[["1",0.9]]}])", "skip 1:0.9 Baker.pdf"},
  };
  for (const auto& [reply, proposed] : replies)
    EXPECT_EQ(told(match({file("Smith.pdf"), file("Baker.pdf", "g")}, reply).results.at(0)), proposed)
        << reply;
  EXPECT_THROW(match({file("Smith.pdf")}, R"({"answer":"none"})"), Error);
}

// Says which matters files belong to, in one of the many forms that models choose.
class BentReply {
 public:
  explicit BentReply(int seed) : chance_(seed) {}

  std::string of(const std::vector<FileForMatching>& files, const std::vector<std::map<int, int>>& percent) {
    const size_t form = pick(4), unit = pick(5);
    const std::string file_key = any({"file_id", "File", "document", "Datei"});
    std::string list;
    for (size_t i = 0; i < files.size(); ++i) {
      const std::string file = quoted(pick(2) ? files[i].file_id : files[i].name);
      if (form == 3) {  // Each match is a row.
        for (const auto& [matter, share] : percent[i])
          list +=
              fmt::format(R"({{"{}":{},{}}},)", file_key, file, match_members(matter, written(share, unit)));
        continue;
      }
      std::string matches;
      for (const auto& [matter, share] : percent[i]) matches += match(matter, written(share, unit)) + ",";
      const std::string key = any({"matches", "Matters", "proposals"});
      const std::string members =
          pick(2) && percent[i].size() == 1
              ? match_members(percent[i].begin()->first, written(percent[i].begin()->second, unit))
              : fmt::format(R"("{}":[{}])", key, matches);
      const std::string more =
          any({"", R"(,"no_match":"no")", R"(,"category_id":null)", R"(,"Summary":"A deed")",
               R"(,"Excluded":[["11",0.99]])", R"(,"Ruled out":[["11",0.99]])",
               R"(,"Other side":{"matter_id":11,"confidence":0.99})"});
      list += form == 0 ? fmt::format("{}:{{{}{}}},", file, members, more)
                        : fmt::format(R"({{"{}":{},{}{}}},)", file_key, file, members, more);
    }
    list = form == 0 ? "{" + list + "}" : "[" + list + "]";
    return fmt::format(
        fmt::runtime(
            any({"{}", R"({{"assignments":{}}})", R"({{"Result":{{"Assignments":{}}}}})",
                 "<think>{{}}</think>```json\n{} // done\n```",
                 R"({{"assignments":{},"files":[{{"file_id":"f1","name":"Deed.pdf","folder":[]}}]}})",
                 R"(First: [{{"file_id":"f1","matches":[["11",0.99]]}}], or rather: {})"})),
        list);
  }

 private:
  size_t pick(size_t count) { return chance_() % count; }
  std::string any(const std::vector<std::string>& all) { return all[pick(all.size())]; }
  static std::string quoted(const std::string& text) { return '"' + text + '"'; }

  std::string written(int percent, size_t unit) {
    const std::string share = fmt::format("{}", percent / 100.0), number = std::to_string(percent);
    if (unit == 4) return any({number, quoted(number + " %"), quoted(number)});
    return std::vector{share, quoted(share), number, quoted(number + "%")}[unit];
  }
  std::string matter(int id) {
    return any({std::to_string(id), quoted(fmt::format("{}", id)), quoted(fmt::format("000{}-Smith", id))});
  }
  std::string match_members(int id, const std::string& share) {
    return fmt::format(R"("{}":{},"{}":{},"{}":"It names a high court")",
                       any({"matter_id", "Matter", "Akte"}), matter(id), any({"confidence", "Score"}), share,
                       any({"rationale", "Why"}));
  }
  std::string match(int id, const std::string& share) {
    const std::string pair = fmt::format("[{},{}]", matter(id), share);
    const std::string short_form = fmt::format(R"({{"{}":{}}})", id, share);
    return any({pair, short_form, "{" + match_members(id, share) + "}"});
  }

  std::mt19937 chance_;
};

TEST(MatterReplies, MeanTheSameHoweverTheyAreBent) {
  const Question question{.files = {file("Deed.pdf", "f1"), file("Will.pdf", "f2"), file("Scan.pdf", "f3")},
                          .candidates = {{.id = "11", .display_number = "00011-Smith"},
                                         {.id = "12", .display_number = "00012-Smith"}},
                          .unlisted = {},
                          .categories = {}};
  const std::vector<std::map<int, int>> percent = {{{11, 45}, {12, 90}}, {{12, 70}}, {}};
  for (int seed = 0; seed < 2000; ++seed) {
    const std::string reply = BentReply(seed).of(question.files, percent);
    const auto results = parse_matter_match_reply(question, reply).files;
    EXPECT_EQ(told(results.at(0)), "skip 12:0.9 11:0.45") << seed << reply;
    EXPECT_EQ(told(results.at(1)), "skip 12:0.7") << seed << reply;
    EXPECT_EQ(told(results.at(2)), "skip") << seed << reply;
    if (HasFailure()) break;
  }
}

TEST(MatterReplies, WhateverIsAddedOrCutOffNoFileGoesToAnotherMatterUnasked) {
  const Question question{.files = {file("Deed.pdf", "f1"), file("Will.pdf", "f2")},
                          .candidates = {{.id = "11", .display_number = "00011-Smith"},
                                         {.id = "12", .display_number = "00012-Smith"}},
                          .unlisted = {},
                          .categories = {}};
  const std::string asked_for = R"({"assignments":[
      {"file_id":"f1","no_match":false,"matches":[{"matter_id":"11","confidence":0.9,"rationale":"Its client"}]},
      {"file_id":"f2","no_match":false,"matches":[{"matter_id":"12","confidence":0.9,"rationale":"Its client"}]}]})";
  const char* const keys[] = {"file_id",   "matter_id",   "confidence",  "matches",
                              "no_match",  "assignments", "best_match",  "opponent",
                              "Matter ID", "matched",     "confidence ", "note"};
  const char* const values[] = {R"("11")",
                                R"("12")",
                                "12",
                                R"("f1")",
                                R"("f2")",
                                R"("00012-Smith")",
                                "0.99",
                                "1",
                                "99",
                                "true",
                                "false",
                                "null",
                                "[]",
                                R"("no")",
                                R"([{"matter_id":"12","confidence":0.99}])",
                                R"({"matter_id":"11","confidence":0.99})",
                                R"([{"file_id":"f1","matches":[["12",0.99]]}])"};
  EXPECT_EQ(told(parse_matter_match_reply(question, asked_for).files.at(0)), "upload 11:0.9");
  for (int seed = 0; seed < 5000; ++seed) {
    std::mt19937 chance(seed);
    const auto pick = [&](const auto& all) { return all[chance() % std::size(all)]; };
    std::string reply = asked_for;
    std::vector<size_t> places;  // In front of a key, or behind the last one.
    for (size_t i = 0; i < reply.size(); ++i)
      if (reply[i] == '{' || reply[i] == '}') places.push_back(i);
    const size_t place = pick(places);
    const size_t value = chance() % std::size(values);
    const bool names_one = value < 6;
    const std::string key = pick(keys), member = fmt::format(R"("{}":{})", key, values[value]);
    reply[place] == '{' ? reply.insert(place + 1, member + ",") : reply.insert(place, "," + member);
    if (seed % 5 == 0) reply.resize(chance() % reply.size());
    const auto results = parse_matter_match_reply(question, reply).files;
    if (results.empty()) continue;  // Nothing was left to read.
    for (const auto& [result, meant] : {std::pair(results.at(0), "11"), std::pair(results.at(1), "12")})
      EXPECT_TRUE(result.default_action == DefaultAction::kSkip || result.matches[0].matter_id == meant)
          << seed << reply;
    // The others are verdicts.
    const bool is_harmless =
        asked_for.find('"' + key + '"') != std::string::npos || key == "note" || names_one;
    EXPECT_TRUE(is_harmless || told(results[0]).starts_with("skip") || told(results[1]).starts_with("skip"))
        << seed << reply;
    if (HasFailure()) break;
  }
}

TEST_F(MatchMattersTest, EachFileGetsItsOwnLastAssignment) {
  const auto [results, stats, failure] =
      match({file("Smith.pdf", "a"), file("Baker.pdf", "b"), file("lease.pdf", "c")}, R"(
      {"assignments": [{"file_id": "b", "matches": [["1", 0.9]]}, {"file_id": "z", "matches": [["1", 0.9]]},
                       {"file_id": "b", "matches": [["3", 0.9]], "category_id": "8"},
                       {"file_id": "a", "matches": [["2", 0.9]]}]})");
  ASSERT_EQ(results.size(), 3u);
  EXPECT_EQ(told(results[0]), "skip 2:0.9");
  EXPECT_EQ(told(results[1]), "skip 3:0.9 1:0.9");
  EXPECT_EQ(told(results[2]), "skip");
  EXPECT_EQ(results[1].file_path, "/srv/secret/Baker.pdf");
}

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

TEST_F(MatchMattersTest, AQuestionThatFailsCostsTheOthersNothing) {
  std::vector<FileForMatching> files;
  for (int id = 0; id < 30; ++id) files.push_back(file("Smith.pdf", std::to_string(id)));
  size_t questions = 0;
  const auto [results, stats, failure] =
      clio_match_matters(*db, files, [&](const LLMRequest& request) -> std::string {
        if (++questions > 1) throw Error(Sentence("too slow"));
        return with_ids_of(request, files, R"({"assignments": [{"file_id": "0", "matches": [[2, 0.9]]}]})");
      });
  ASSERT_EQ(results.size(), files.size());
  EXPECT_GT(questions, 1u);
  EXPECT_EQ(told(results.front()), "skip 2:0.9");
  EXPECT_EQ(told(results.back()), "skip");
  EXPECT_THAT(failure.value_or(Sentence()).text, HasSubstr("too slow"));
}

TEST_F(MatchMattersTest, AClientWithManyMattersCrowdsNobodyOut) {
  std::vector<Matter> many;
  for (int id = 100; id < 300; ++id) many.push_back({.id = id, .description = id % 2 ? "Acme" : "Globex"});
  upsert_clio_matters(db, many);
  std::vector<FileForMatching> files(23, file("scan.pdf"));
  files[0] = file("Acme.pdf"), files[1] = file("Globex.pdf"), files[9] = file("Baker.pdf");

  EXPECT_EQ(json::to_json_string(match(files).stats),
            R"({"files_with_candidates":3,"files_with_folder_context":0,"fallback_batches":2,"batches":3,)"
            R"("candidates_offered":150})");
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
        files.push_back(file(i == 4 ? fmt::format(fmt::runtime(name), written)
                                    : fmt::format("{} {}.pdf", kFirstNames[i], written)));
      }
      match(files);
      const std::string& question = asked.back().user_prompt;
      EXPECT_THAT(question, testing::AllOf(HasSubstr("Susan " + family), HasSubstr("Simon " + family)))
          << name;
      EXPECT_THAT(question, testing::ContainsRegex(
                                "Not listed, for lack of room: [0-9]+ more clients? called " + family));
    }
  }
  EXPECT_EQ(short_names(file("Hartley v Hartley, a lease of Hartley's.pdf")), std::vector<ShortName>());

  asked.clear();
  match({file("Smith.pdf")});
  EXPECT_THAT(asked.at(0).user_prompt, Not(HasSubstr("Not listed")));
}

TEST_F(MatchMattersTest, WhatAModelHasWrittenOfAFileLeadsToItsMatter) {
  sandbox.write("office action 2.txt", "The refusal is withdrawn.");
  upsert_clio_matters(db, {{.id = 9, .description = "Trademark MORNING CRUMB"}});
  FileForMatching scan = file("office action 2.txt");
  scan.path = (sandbox / "office action 2.txt").native();
  const auto facts = file_facts(scan.path).value();
  const FileState state(scan.path, facts.modified, facts.size);
  upsert_indexed_file(*db, scan.path, "", state.mtime, state.size, kExtractionVersion);
  Connection(*db).run(
      "UPDATE file_index SET summary = 'Letter for Morning Crumb, card 4111 1111 1111 1111.'");

  write_setting(db, "content_analysis_enabled", "false");
  match({scan});
  write_setting(db, "content_analysis_enabled", "true");
  match({scan});
  EXPECT_THAT(asked.at(0).user_prompt, Not(HasSubstr("Morning Crumb")));
  EXPECT_THAT(asked.at(1).user_prompt,
              testing::AllOf(HasSubstr("Letter for Morning Crumb"), Not(HasSubstr("4111"))));
  EXPECT_THAT(*asked[1].task_metadata->candidate_matter_ids, testing::ElementsAre("9"));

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
  EXPECT_THAT(*asked[1].task_metadata->candidate_matter_ids, testing::ElementsAre("3"));
  EXPECT_THAT(asked[1].user_prompt, Not(HasSubstr("secret")));
  EXPECT_THAT(asked[1].system_prompt, HasSubstr(R"({"assignments": [{"file_id")"));
}

TEST_F(MatchMattersTest, AReplyOfAnotherShapeFailsAndAnEmptyIndexAsksNobody) {
  for (const char* reply : {"", "{}", "I can't tell.", R"({"assignments": 7})"}) {
    EXPECT_THAT([&] { match({file("Smith.pdf")}, reply); },
                testing::ThrowsMessage<Error>(StartsWith("matter_matching response not valid JSON: ")))
        << reply;
  }
  asked.clear();
  clear_clio_index(db);
  EXPECT_EQ(told(match({file("Smith.pdf")}).results.at(0)), "skip");
  EXPECT_TRUE(asked.empty());
}

}  // namespace
}  // namespace quorva::clio
