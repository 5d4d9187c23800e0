#include "clio/matching/reply.h"

#include <fmt/format.h>

#include <algorithm>
#include <functional>
#include <map>
#include <ranges>

#include "base/number_text.h"
#include "base/patterns.h"
#include "base/text.h"
#include "clio/api/failures.h"
#include "clio/matching/names.h"
#include "files/paths/file_names.h"
#include "llm/protocol/errors.h"
#include "llm/protocol/reply.h"
#include "llm/protocol/thoughts.h"

namespace quorva::clio {

const json::Record ClioMatterMatch::record{
    "ClioMatterMatch",
    json::field("matter_id", &ClioMatterMatch::matter_id),
    json::field("confidence", &ClioMatterMatch::confidence),
    json::field("rationale", &ClioMatterMatch::rationale),
    json::field("matter", &ClioMatterMatch::matter),
};

const json::Record ClioFileMatch::record{
    "ClioFileMatch",
    json::field("file_id", &ClioFileMatch::file_id),
    json::field("file_path", &ClioFileMatch::file_path),
    json::field("no_match", &ClioFileMatch::no_match),
    json::field("matches", &ClioFileMatch::matches),
    json::field("top_confidence", &ClioFileMatch::top_confidence),
    json::field("default_action", &ClioFileMatch::default_action),
    json::field("category_id", &ClioFileMatch::category_id),
    json::field("category_name", &ClioFileMatch::category_name),
    json::field("suggested_name", &ClioFileMatch::suggested_name),
};

namespace {

constexpr float kCertain = 0.85f;
constexpr float kClearLead = 0.16f;  // Two that are both certain never have it.
constexpr float kUnsaid = 0.5f;

struct Assignment {
  bool no_match = false;
  std::vector<ClioMatterMatch> matches;
  std::string category_id, suggested_name;
  bool is_draft = false;
  bool is_believed = false;
};

constinit const FixedPattern kOnlyJson(R"((?s)^(?:```\w*\s*)?(\{.*\})\s*(?:```)?$)");
constinit const FixedPattern kConfidence(
    "(?i)[ck]onfi[ad]|신뢰|확신|置信|certain|probab|likel|score|sicher|wahrschein");
constinit const FixedPattern kRationale("(?i)rational|reason|why|expla|gr[uü]nd|raison|motiv");
constinit const FixedPattern kCategory("(?i)categ|kateg|type");
constinit const FixedPattern kNewName("(?i)(new|suggest|better).*name|rename");
constinit const FixedPattern kNoMatch("(?i)^(no.?match|unmatch)");
constinit const FixedPattern kMatches("(?i)^match(es)?$");

std::string text_in(const LooseJson& value) {
  return value.is_null() ? "" : std::string(trim(value.text));
}

constinit const FixedPattern kShare(R"(^(-?\d*\.?\d+) *(?:(%|percent|prozent|pour|por)|/ *(\d+)|$|\())");
constinit const FixedPattern kLikely(R"(^(very )?(high|certain|hoch|sicher|élevée?|alt[ao]|高|높음)$)");

// 0.9, "0.9", "0,9", "90 %", "9/10", "high"
std::optional<float> confidence_in(const LooseJson& value) {
  const std::string text = replace_each(to_lower(text_in(value)), ',', '.');
  const auto found = kShare->find(text);
  if (!found) return kLikely->matches(text) ? std::optional(0.9f) : std::nullopt;
  const float number = parse_number<float>(found->groups[1]).value_or(0);
  return number / parse_number<float>(found->groups[3]).value_or(found->groups[2].empty() ? 1 : 100);
}

bool has_only(const json::Value& object, std::initializer_list<std::string_view> keys) {
  const auto* members = object.get<json::Value::Object>();
  const auto is_asked = [&](const auto& member) { return std::ranges::count(keys, member.first) > 0; };
  return members && std::ranges::all_of(*members, is_asked);
}

bool is_text(const json::Value* said) {
  return !said || said->is_null() || said->get<std::string>();
}

// Whether the row has the form that was asked for, and says what was understood.
bool is_as_asked(const json::Value& row, const Assignment& file) {
  const auto is_same = [](const json::Value& said, const ClioMatterMatch& match) {
    const std::string* id = said.text_at("/matter_id");
    const json::Value* share = said.find("confidence");
    return has_only(said, {"matter_id", "confidence", "rationale"}) && is_text(said.find("rationale")) &&
           id && *id == match.matter_id && share && share->number() &&
           static_cast<float>(*share->number()) == match.confidence;
  };
  // They were to be ranked. Where the first isn't the surest, nobody knows which one is meant.
  const bool is_ranked = std::ranges::is_sorted(file.matches, std::greater(), &ClioMatterMatch::confidence);
  const json::Value *matches = row.find("matches"), *no_match = row.find("no_match");
  const auto* list = matches ? matches->get<json::Value::Array>() : nullptr;
  return is_ranked && has_only(row, {"file_id", "no_match", "matches", "category_id", "suggested_name"}) &&
         is_text(row.find("category_id")) && is_text(row.find("suggested_name")) &&
         (!no_match || no_match->get<bool>()) && list && std::ranges::equal(*list, file.matches, is_same);
}

// Which apostrophe or dash was written doesn't matter.
std::string written_as(std::string_view name) {
  return to_lower(letters_and_digits(name));
}

template <class Known>
Known* found_in(const std::map<std::string, Known*>& all, const std::string& text) {
  const auto found = all.find(text);
  return found == all.end() ? nullptr : found->second;
}

// A name that two have means neither.
template <class Known>
void add_name(std::map<std::string, Known*>& all, const std::string& name, Known* known) {
  if (name.empty()) return;
  const auto [found, is_new] = all.emplace(name, known);
  if (!is_new && found->second != known) found->second = nullptr;
}

// Known are the files and matters of the question. So they are found under any key, and a match also beside
// its file.
class ReplyReader {
 public:
  ReplyReader(const Question& question, std::string_view reply) {
    for (const auto& file : question.files)
      for (const auto& name : {file.file_id, file.name})
        add_name(files_, written_as(name), &by_file_[file.file_id]);
    for (const auto& matter : question.candidates)
      for (const auto& name : {matter.id, matter.display_number})
        add_name(matters_, to_lower(trim(name)), &matter);
    for (const LooseJson& value : loose_values_in_reply(reply)) {
      for (auto& [id, file] : by_file_) file.is_draft = true;
      read(value, nullptr);
    }
    if (!is_told_ && find_list_in_reply(reply, "assignments", "file_id") != json::Value::Array()) {
      throw Error(meaning({kModelUnreadable, {{"words", "it has no list of assignments"}}},
                          "matter_matching response not valid JSON: it has no list of assignments"));
    }
    in_shares();
    compare_with(without_thoughts(reply));
  }

  const Assignment& operator[](const std::string& file) const { return by_file_.at(file); }

 private:
  Assignment* file_called(std::string_view text) const { return found_in(files_, written_as(text)); }
  const ClioMatterBrief* matter_called(std::string_view text) const {
    return found_in(matters_, to_lower(text));
  }

  const ClioMatterBrief* matter_in(const LooseJson& value) const {
    const ClioMatterBrief* matter = matter_called(text_in(value));
    if (value.kind != LooseJson::kObject) return matter;
    for (const auto& [key, member] : value.members) {  // {"id": "12", "client": "Smith"}
      if (kConfidence->matches(key) || matter_called(key)) return nullptr;
      if (!matter) matter = matter_in(member);
    }
    return matter;
  }

  void read_for(Assignment& file, const LooseJson& value) {
    is_told_ = true;
    Assignment earlier = std::exchange(file, {});
    read(value, &file);
    if (file.matches.empty() && !file.no_match && !earlier.matches.empty())
      file = std::move(earlier);  // This was the question once more.
    else if (!earlier.is_draft)   // Ranked matches may have rows of their own.
      file.matches.insert(file.matches.end(), earlier.matches.begin(), earlier.matches.end());
  }

  void read(const LooseJson& value, Assignment* file) {
    if (value.kind == LooseJson::kObject) return read_members(value, file);
    const auto& all = value.members;
    const auto* matter = file ? matter_in(all.empty() ? value : all.front().value) : nullptr;
    const auto confidence =
        matter && all.size() > 1 && !matter_in(all[1].value) ? confidence_in(all[1].value) : std::nullopt;
    if (matter && (all.empty() || confidence)) {  // "12", or ["12", 0.9, "its client"]
      const std::string rationale = all.size() > 2 ? text_in(all[2].value) : "";
      file->matches.push_back({matter->id, confidence.value_or(kUnsaid), rationale, *matter});
      return;
    }
    for (const auto& element : all)
      if (element.value.kind != LooseJson::kWord) read(element.value, file);
  }

  void read_members(const LooseJson& object, Assignment* file) {
    if (file) return read_row(object, *file);
    for (const auto& [key, member] : object.members)
      if (auto* const known = file_called(text_in(member)); known && !kNewName->matches(key))
        return read_for(*known, object);
    for (const auto& [key, member] : object.members) {
      auto* const known = file_called(key);
      known ? read_for(*known, member) : read(member, nullptr);
    }
  }

  // Where "matches" was left out, they are the row itself or stand under another key. What stands elsewhere
  // is the other side's, or was ruled out.
  void read_row(const LooseJson& row, Assignment& file) {
    const bool has_matches = std::ranges::any_of(row.members, [](const auto& member) {
      return kMatches->matches(member.key) && member.value.kind > LooseJson::kWord;
    });
    const size_t known = file.matches.size();
    const ClioMatterBrief* own = nullptr;
    std::optional<float> said;
    std::string rationale;
    bool is_none = false;
    for (const auto& [key, member] : row.members) {
      if (kConfidence->matches(key)) {
        if (!said) said = confidence_in(member).value_or(kUnsaid);  // Another may be that of the name.
      } else if (kRationale->matches(key)) {
        rationale = text_in(member);
      } else if (kNoMatch->matches(key)) {
        file.no_match |= fitted(strictly(member), json::type_of<bool>) == json::Value(true);
      } else if (kCategory->matches(key)) {
        file.category_id = text_in(member);
      } else if (kNewName->matches(key)) {
        file.suggested_name = text_in(member);
      } else if (has_matches && !kMatches->matches(key)) {
        continue;
      } else if (const auto* matter = matter_in(member)) {
        if (!own) own = matter;
      } else if (const auto share = confidence_in(member); share && matter_called(key)) {  // {"12": 0.9}
        file.matches.push_back({matter_called(key)->id, *share, "", *matter_called(key)});
      } else if (file.matches.size() == known && !is_none) {
        read(member, &file);
        is_none = member.kind > LooseJson::kWord && member.members.empty();
      }
    }
    if (!own) return;
    file.matches.resize(known);
    file.matches.push_back({own->id, said.value_or(kUnsaid), rationale, *own});
  }

  void in_shares() {
    float most = 0;
    for (const auto& [id, file] : by_file_)
      for (const auto& match : file.matches) most = std::max(most, match.confidence);
    for (auto& [id, file] : by_file_)
      for (float& share : file.matches | std::views::transform(&ClioMatterMatch::confidence))
        share = std::clamp(most >= 2 && share >= 1 ? share / 100 : share, 0.0f, 1.0f);
  }

  // Whatever a reply adds to the form that was asked for may say that a match is none, in words that nobody
  // foresees. Where a file has no row, or two, the others' may be mixed up, too.
  void compare_with(const std::string& answer) {
    const auto only = kOnlyJson->find(trim(answer));
    const auto said = only ? json::parse_if_json(only->groups[1]) : std::nullopt;
    const json::Value* found = said ? said->find("assignments") : nullptr;
    const auto* rows = found ? found->get<json::Value::Array>() : nullptr;
    if (!rows || rows->size() != by_file_.size() || said->get<json::Value::Object>()->size() > 1) return;
    std::map<std::string, const json::Value*> by_id;
    for (const json::Value& row : *rows)
      if (const auto* id = row.text_at("/file_id"); id && by_file_.contains(*id)) by_id[*id] = &row;
    if (by_id.size() != by_file_.size()) return;
    for (auto& [id, file] : by_file_) file.is_believed = is_as_asked(*by_id[id], file);
  }

  std::map<std::string, Assignment> by_file_;
  std::map<std::string, Assignment*> files_;               // By id, and by a name that only one has.
  std::map<std::string, const ClioMatterBrief*> matters_;  // By id, and by a number that only one has.
  bool is_told_ = false;                                   // Of any file.
};

DefaultAction action_for(float confidence) {
  if (confidence >= kCertain) return DefaultAction::kUpload;
  return confidence >= kProbable ? DefaultAction::kNeedsReview : DefaultAction::kSkip;
}

// Of the matches the first is the likeliest.
bool is_clear(const std::vector<ClioMatterMatch>& matches, const Question& question) {
  const ClioMatterMatch& best = matches.front();
  const auto is_named = [&, said = words(best.rationale)](const ClioMatterBrief& other) {
    return other.id != best.matter_id && (std::ranges::count(said, other.id) > 0 ||
                                          (!other.display_number.empty() &&
                                           best.rationale.find(other.display_number) != std::string::npos));
  };
  return std::ranges::none_of(question.candidates, is_named) &&
         (matches.size() == 1 || best.confidence - matches[1].confidence >= kClearLead);
}

ClioFileMatch file_match_from_assignment(const FileForMatching& file, const Assignment& assignment,
                                         const Question& question) {
  ClioFileMatch result{file.file_id, file.path};
  if (assignment.no_match) return result;
  result.matches = assignment.matches;
  std::ranges::stable_sort(result.matches, std::greater(), &ClioMatterMatch::confidence);
  if (!result.matches.empty()) {
    result.no_match = false;
    result.top_confidence = result.matches.front().confidence;
    if (assignment.is_believed && is_clear(result.matches, question))
      result.default_action = action_for(*result.top_confidence);
  }
  for (const ClioCategory& category : question.categories) {
    if (category.id != assignment.category_id) continue;
    result.category_id = category.id;
    result.category_name = category.name;
  }
  result.suggested_name = clean_suggested_name(assignment.suggested_name, file.name);
  return result;
}

}  // namespace

std::vector<ClioFileMatch> parse_matter_match_reply(const Question& question, std::string_view reply) {
  const ReplyReader assignments(question, reply);
  std::vector<ClioFileMatch> results;
  for (const FileForMatching& file : question.files) {
    results.push_back(file_match_from_assignment(file, assignments[file.file_id], question));
  }
  for (const auto all = results; ClioFileMatch & result : results) {  // "Legal Document" tells none apart.
    if (std::ranges::count(all, result.suggested_name, &ClioFileMatch::suggested_name) > 2)
      result.suggested_name.reset();
  }
  return results;
}

}  // namespace quorva::clio
