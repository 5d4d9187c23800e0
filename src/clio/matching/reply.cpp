#include "clio/matching/reply.h"

#include <fmt/format.h>

#include <algorithm>
#include <functional>
#include <map>
#include <set>

#include "base/number_text.h"
#include "base/patterns.h"
#include "base/text.h"
#include "clio/api/failures.h"
#include "clio/matching/names.h"
#include "llm/protocol/errors.h"
#include "llm/protocol/reply.h"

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
constexpr float kProbable = 0.65f;

struct Confidence {
  double share;
  bool is_bare = false;  // Whether 45 is in percent, the others tell.
};

struct Match {
  const ClioMatterBrief* matter;
  std::optional<Confidence> confidence;
  std::string rationale = {};
};

struct Assignment {
  bool no_match = false;
  std::vector<Match> matches;
  std::string category_id, suggested_name;
};

constinit const FixedPattern kConfidence("(?i)confiden|certain|probab|likel|score|sicher|wahrschein");
constinit const FixedPattern kRationale("(?i)rational|reason|why|expla|grund|raison|motiv");
constinit const FixedPattern kCategory("(?i)categ|kateg|type");
constinit const FixedPattern kNewName("(?i)(new|suggest|better).*name|rename");
constinit const FixedPattern kNoMatch(
    "(?i)^(no.?match|unmatch|skip|exclu(de|sion)|except|reject|ignor|unless|not([ _-]|$))");
constinit const FixedPattern kFile("(?i)file|doc|datei|fichier|archivo");

std::string text_in(const json::Value& value) {
  if (const auto* number = value.get<int64_t>()) return std::to_string(*number);
  const auto* text = value.get<std::string>();
  return text ? std::string(trim(*text)) : "";
}

constinit const FixedPattern kShare(R"(^(\d*\.?\d+) *(?:(%|percent|prozent|pour|por)|/ *(\d+)|$|\())");
constinit const FixedPattern kUnlikely(R"(^(\w+ )?(low|un\w+|niedrig|gering|faible|baj[ao]|低|낮음)$)");
constinit const FixedPattern kMayBe(
    R"(^(\w+ )?(medium|moderate|probable|mittel|moyen(ne)?|medi[ao]|中|보통)$)");
constinit const FixedPattern kLikely(R"(^(\w+ )?(high|certain|hoch|sicher|élevée?|alt[ao]|高|높음)$)");

// 0.9, "0.9", "0,9", "90 %", "9/10", "high"
std::optional<Confidence> confidence_in(const json::Value& value) {
  if (const auto number = value.number()) return Confidence{*number, true};
  const std::string text = replace_each(to_lower(text_in(value)), ',', '.');
  if (const auto found = kShare->find(text)) {
    const double number = parse_number<double>(found->groups[1]).value_or(0);
    const auto most = parse_number<double>(found->groups[3]);
    if (most) return Confidence{number / std::max(*most, 1.0)};
    return found->groups[2].empty() ? Confidence{number, true} : Confidence{number / 100};
  }
  if (kUnlikely->matches(text)) return Confidence{0.3};
  if (kMayBe->matches(text)) return Confidence{0.7};
  return kLikely->matches(text) ? std::optional(Confidence{0.9}) : std::nullopt;
}

// Known are the files and matters of the question. So they are found under any key, and a match also beside
// its file.
class ReplyReader {
 public:
  ReplyReader(const Question& question, std::string_view reply) {
    for (const FileForMatching& file : question.files) files_[file.file_id] = file.file_id;
    for (const FileForMatching& file : question.files) {
      if (std::ranges::count(question.files, file.name, &FileForMatching::name) == 1)
        files_.emplace(file.name, file.file_id);
    }
    std::map<std::string, std::vector<const ClioMatterBrief*>> numbers;
    for (const ClioMatterBrief& matter : question.candidates) {
      matters_[matter.id] = &matter;
      numbers[to_lower(trim(matter.display_number))].push_back(&matter);
    }
    for (const auto& [number, matters] : numbers)
      if (!number.empty() && matters.size() == 1) matters_.emplace(number, matters.front());
    for (const json::Value& value : values_in_reply(reply)) read(value, nullptr);
    const json::Value answer = find_in_reply(reply, {"assignments"});
    const json::Value* list = answer.find("assignments");
    if (by_file_.empty() && !(list && list->get<json::Value::Array>())) {
      throw Error(meaning({kModelUnreadable, {{"words", "it has no list of assignments"}}},
                          "matter_matching response not valid JSON: it has no list of assignments"));
    }
    in_percent();
  }

  Assignment operator[](const std::string& file) const {
    const auto found = by_file_.find(file);
    return found == by_file_.end() || left_out_.contains(file) ? Assignment() : found->second;
  }

 private:
  const ClioMatterBrief* matter_in(const json::Value& value) const {
    if (const auto* members = value.get<json::Value::Object>()) {  // {"id": "12", "client": "Smith"}
      const ClioMatterBrief* matter = nullptr;
      for (const auto& [key, member] : *members) {
        if (kConfidence->matches(key) || matter_in(key)) return nullptr;
        if (!matter) matter = matter_in(member);
      }
      return matter;
    }
    const auto matter = matters_.find(to_lower(text_in(value)));
    return matter == matters_.end() ? nullptr : matter->second;
  }

  // Of several for one file the last counts.
  Assignment* begin(const std::string& file) { return &(by_file_[files_.at(file)] = {}); }

  // "except": ["letter.pdf"], beside the list or in a match.
  void leave_out(const json::Value& value) {
    const std::string written = json::to_json_string(value);
    for (const auto& [name, file] : files_)
      if (written.find(json::json_quote_text(name)) != written.npos) left_out_.insert(file);
  }

  void read(const json::Value& value, Assignment* file) {
    if (const auto* members = value.get<json::Value::Object>()) return read_members(*members, file);
    const auto* list = value.get<json::Value::Array>();
    if (!list) return;
    const auto* matter = file && list->size() > 1 ? matter_in(list->front()) : nullptr;
    const auto confidence = matter ? confidence_in((*list)[1]) : std::nullopt;
    if (confidence && !matter_in((*list)[1])) {  // ["12", 0.9, "its client"]
      file->matches.push_back({matter, confidence, list->size() > 2 ? text_in((*list)[2]) : ""});
    } else {
      for (const json::Value& element : *list) read(element, file);
    }
  }

  void read_members(const json::Value::Object& members, Assignment* file) {
    const auto takes_back = [&](const std::string& key) {
      return kNoMatch->matches(key) && !kRationale->matches(key) && !files_.contains(key);
    };
    const std::string* named = nullptr;
    for (const auto& [key, member] : members) {
      if (!takes_back(key) && files_.contains(text_in(member)) &&
          (kFile->matches(key) || (!file && !named && !matter_in(member))))
        named = &key;
    }
    if (named) file = begin(text_in(members.at(*named)));
    Match match{};
    for (const auto& [key, member] : members) {
      if (named == &key) continue;
      if (takes_back(key) &&
          (!file || member.get<json::Value::Array>() || member.get<json::Value::Object>())) {
        leave_out(member);
      } else if (!file) {
        read(member, files_.contains(key) ? begin(key) : nullptr);
      } else if (takes_back(key)) {
        const json::Value said = fitted(member, json::type_of<bool>);
        file->no_match = said == json::Value(true) || !says_nothing(text_in(said));
      } else if (kConfidence->matches(key)) {
        match.confidence = confidence_in(member);
      } else if (kRationale->matches(key)) {
        match.rationale = text_in(member);
      } else if (kCategory->matches(key)) {
        file->category_id = text_in(member);
      } else if (kNewName->matches(key)) {
        file->suggested_name = text_in(member);
      } else if (const auto* matter = matter_in(member)) {
        match.matter = matter;
      } else if (matter_in(key) && confidence_in(member)) {  // {"12": 0.9}
        file->matches.push_back({matter_in(key), confidence_in(member)});
      } else {
        read(member, file);
      }
    }
    if (match.matter && match.confidence) file->matches.push_back(std::move(match));
  }

  void in_percent() {
    std::vector<double*> bare;
    for (auto& [file, assignment] : by_file_)
      for (Match& match : assignment.matches)
        if (match.confidence->is_bare) bare.push_back(&match.confidence->share);
    if (std::ranges::none_of(bare, [](const double* share) { return *share >= 2; })) return;
    for (double* share : bare) *share /= 100;
  }

  std::map<std::string, std::string> files_;  // Their ids, by these and by a name that only one has.
  std::map<std::string, const ClioMatterBrief*> matters_;  // By id, and by a number that only one has.
  std::map<std::string, Assignment> by_file_;
  std::set<std::string> left_out_;
};

std::vector<ClioMatterMatch> matches_of(const Assignment& assignment) {
  std::vector<ClioMatterMatch> matches;
  for (const auto& [matter, confidence, rationale] : assignment.matches) {
    matches.push_back(
        {matter->id, std::clamp(static_cast<float>(confidence->share), 0.0f, 1.0f), rationale, *matter});
  }
  std::ranges::stable_sort(matches, std::greater(), &ClioMatterMatch::confidence);
  return matches;
}

DefaultAction action_for(float confidence) {
  if (confidence >= kCertain) return DefaultAction::kUpload;
  return confidence >= kProbable ? DefaultAction::kNeedsReview : DefaultAction::kSkip;
}

ClioFileMatch file_match_from_assignment(const FileForMatching& file, const Assignment& assignment,
                                         const Question& question) {
  ClioFileMatch result{file.file_id, file.path};
  if (assignment.no_match) return result;
  result.matches = matches_of(assignment);
  if (!result.matches.empty()) {
    result.no_match = false;
    result.top_confidence = result.matches.front().confidence;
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
  return results;
}

}  // namespace quorva::clio
