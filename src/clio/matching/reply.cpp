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
#include "files/paths/file_names.h"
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

constexpr Confidence kUnsaid{0.5};  // The person is asked.

struct Match {
  const ClioMatterBrief* matter;
  Confidence confidence = kUnsaid;
  std::string rationale = {};
};

struct Assignment {
  bool no_match = false;
  std::vector<Match> matches;
  std::string category_id, suggested_name;
  const LooseJson* list = nullptr;  // In which this was said.
  bool is_match = false;            // Its row names the matter itself. Others beside it may rank lower.
};

constinit const FixedPattern kConfidence(
    "(?i)[ck]onfi[ad]|신뢰|확신|置信|certain|probab|likel|score|sicher|wahrschein");
constinit const FixedPattern kRationale("(?i)rational|reason|why|expla|gr[uü]nd|raison|motiv");
constinit const FixedPattern kCategory("(?i)categ|kateg|type");
constinit const FixedPattern kNewName("(?i)(new|suggest|better).*name|rename");
constinit const FixedPattern kNoMatch(
    "(?i)^(no.?match|unmatch|skip|exclu(de|sion)|except|reject|ignor|unless|not([ _-]|$))");
constinit const FixedPattern kMatches("(?i)^match(es)?$");
constinit const FixedPattern kFile("(?i)file|doc|datei|fichier|archivo");

std::string text_in(const LooseJson& value) {
  return value.is_null() ? "" : std::string(trim(value.text));
}

constinit const FixedPattern kShare(R"(^(-?\d*\.?\d+) *(?:(%|percent|prozent|pour|por)|/ *(\d+)|$|\())");
constinit const FixedPattern kUnlikely(
    R"(^(\w+ )?(low|un\w+|niedrig|gering|faible|baj[ao]|低|낮음)$|^((not?|less|nicht|weniger|pas|peu|poco|pouco|não) |不))");
constinit const FixedPattern kMayBe(
    R"(^(\w+ )?(medium|moderate|probable|mittel|moyen(ne)?|medi[ao]|中|보통)$)");
constinit const FixedPattern kLikely(R"(^(\w+ )?(high|certain|hoch|sicher|élevée?|alt[ao]|高|높음)$)");

// 0.9, "0.9", "0,9", "90 %", "9/10", "high"
std::optional<Confidence> confidence_in(const LooseJson& value) {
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
      for (auto& [id, file] : by_file_) file.list = nullptr;  // What came before was a draft.
      read(value, nullptr, nullptr);
    }
    if (!is_told_ && find_list_in_reply(reply, "assignments", "file_id") != json::Value::Array()) {
      throw Error(meaning({kModelUnreadable, {{"words", "it has no list of assignments"}}},
                          "matter_matching response not valid JSON: it has no list of assignments"));
    }
    for (Assignment* file : left_out_) *file = {};
    in_percent();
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

  // "except": ["letter.pdf"], beside the list or in a match.
  void leave_out(const LooseJson& value) {
    if (auto* const file = file_called(value.text)) left_out_.insert(file);
    for (const auto& [key, member] : value.members) {
      leave_out({LooseJson::kText, key, {}});
      leave_out(member);
    }
  }

  // Of several rows for one file the last counts. Two lists that differ tell nothing.
  void read_for(Assignment& file, const LooseJson& value, const LooseJson* list) {
    is_told_ = true;
    Assignment earlier = std::exchange(file, {});
    read(value, &file, nullptr);
    file.list = list;
    if (!earlier.list || earlier.matches.empty()) return;
    const bool may_rank = earlier.list == list && earlier.is_match && file.is_match;
    if (earlier.list == list && !may_rank) return;
    if (file.matches.empty() && !file.no_match) {
      file = std::move(earlier);  // This was the question once more.
    } else if (may_rank && file.matches[0].confidence.share != earlier.matches[0].confidence.share) {
      file.matches.insert(file.matches.begin(), earlier.matches.begin(), earlier.matches.end());
    } else if (!file.no_match && file.matches[0].matter != earlier.matches[0].matter) {
      left_out_.insert(&file);
    }
  }

  void read(const LooseJson& value, Assignment* file, const LooseJson* list) {
    if (value.kind == LooseJson::kObject) return read_members(value, file, list);
    const auto& all = value.members;
    const auto* matter = file ? matter_in(all.empty() ? value : all.front().value) : nullptr;
    const auto confidence =
        matter && all.size() > 1 && !matter_in(all[1].value) ? confidence_in(all[1].value) : std::nullopt;
    if (matter && (all.empty() || confidence)) {  // "12", or ["12", 0.9, "its client"]
      const std::string rationale = all.size() > 2 ? text_in(all[2].value) : "";
      file->matches.push_back({matter, confidence.value_or(kUnsaid), rationale});
      return;
    }
    for (const auto& element : all)
      if (element.value.kind != LooseJson::kWord) read(element.value, file, &value);
  }

  bool takes_back(const std::string& key) const {
    return kNoMatch->matches(key) && !kRationale->matches(key) && !file_called(key);
  }

  void read_members(const LooseJson& object, Assignment* file, const LooseJson* list) {
    std::set<Assignment*> named;
    if (file) named.insert(file);
    for (const auto& [key, member] : object.members) {
      auto* const known = file_called(text_in(member));
      if (!known || takes_back(key) || kRationale->matches(key) || kNewName->matches(key)) continue;
      if (kFile->matches(key) || (!file && !matter_in(member))) named.insert(known);
    }
    if (named.size() == 1) return file ? read_row(object, *file) : read_for(**named.begin(), object, list);
    if (file) return;  // Of two files nobody can tell whose matter this is.
    for (const auto& [key, member] : object.members) {
      auto* const known = file_called(key);
      if (takes_back(key))
        leave_out(member);
      else
        known ? read_for(*known, member, &object) : read(member, nullptr, &object);
    }
  }

  // Where "matches" was left out, they are the row itself or stand under another key. What stands elsewhere
  // is the other side's, or was ruled out.
  void read_row(const LooseJson& row, Assignment& file) {
    const auto is_asked = [](const LooseJson::Member& member) {
      return kMatches->matches(member.key) && member.value.kind > LooseJson::kWord;
    };
    const auto asked = std::ranges::find_if(row.members, is_asked);
    const size_t known = file.matches.size();
    Match match{};
    std::optional<Confidence> least;
    bool is_clear = true, is_none = false;
    for (const auto& [key, member] : row.members) {
      if (takes_back(key) && !member.members.empty()) {
        leave_out(member);
      } else if (takes_back(key)) {
        file.no_match = fitted(strictly(member), json::type_of<bool>) != json::Value(false) &&
                        !says_nothing(text_in(member));
      } else if (kConfidence->matches(key)) {
        const Confidence said = confidence_in(member).value_or(kUnsaid);
        if (!least || said.share < least->share) least = said;  // One may be that of the name.
      } else if (kRationale->matches(key)) {
        match.rationale = text_in(member);
      } else if (kCategory->matches(key)) {
        file.category_id = text_in(member);
      } else if (kNewName->matches(key)) {
        file.suggested_name = text_in(member);
      } else if (asked != row.members.end() && &key != &asked->key) {
        continue;
      } else if (const auto* matter = matter_in(member)) {
        is_clear = is_clear && (!match.matter || match.matter == matter);
        match.matter = matter;
      } else if (const auto share = confidence_in(member); share && matter_called(key)) {  // {"12": 0.9}
        file.matches.push_back({matter_called(key), *share});
      } else if (file.matches.size() == known && !is_none) {
        read(member, &file, nullptr);
        is_none = member.kind > LooseJson::kWord && member.members.empty();
      }
    }
    file.is_match = match.matter && is_clear;
    if (match.matter) file.matches.erase(file.matches.begin() + known, file.matches.end());
    if (!file.is_match) return;
    match.confidence = least.value_or(kUnsaid);
    file.matches.push_back(std::move(match));
  }

  void in_percent() {
    std::vector<double*> bare;
    for (auto& [id, file] : by_file_)
      for (auto& [matter, confidence, rationale] : file.matches)
        if (confidence.is_bare) bare.push_back(&confidence.share);
    const bool is_in_percent = std::ranges::any_of(bare, [](const double* share) { return *share >= 2; });
    if (is_in_percent)
      for (double* share : bare) *share /= 100;
  }

  std::map<std::string, Assignment> by_file_;
  std::map<std::string, Assignment*> files_;               // By id, and by a name that only one has.
  std::map<std::string, const ClioMatterBrief*> matters_;  // By id, and by a number that only one has.
  std::set<Assignment*> left_out_;
  bool is_told_ = false;  // Of any file.
};

DefaultAction action_for(float confidence) {
  if (confidence >= kCertain) return DefaultAction::kUpload;
  return confidence >= kProbable ? DefaultAction::kNeedsReview : DefaultAction::kSkip;
}

ClioFileMatch file_match_from_assignment(const FileForMatching& file, const Assignment& assignment,
                                         const Question& question) {
  ClioFileMatch result{file.file_id, file.path};
  if (assignment.no_match) return result;
  for (const auto& [matter, confidence, rationale] : assignment.matches) {
    const float share = std::clamp(static_cast<float>(confidence.share), 0.0f, 1.0f);
    result.matches.push_back({matter->id, share, rationale, *matter});
  }
  std::ranges::stable_sort(result.matches, std::greater(), &ClioMatterMatch::confidence);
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
  for (const auto all = results; ClioFileMatch & result : results) {  // "Legal Document" tells none apart.
    if (std::ranges::count(all, result.suggested_name, &ClioFileMatch::suggested_name) > 2)
      result.suggested_name.reset();
  }
  return results;
}

}  // namespace quorva::clio
