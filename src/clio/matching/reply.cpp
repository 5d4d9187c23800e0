#include "clio/matching/reply.h"

#include <fmt/format.h>

#include <algorithm>
#include <functional>
#include <map>
#include <ranges>
#include <set>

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

constinit const FixedPattern kConfidence(
    "(?i)[ck]onfi[ad]|신뢰|확신|置信|certain|probab|likel|score|sicher|wahrschein");
constinit const FixedPattern kRationale(
    "(?i)^(rationale|reason(s|ing)?|why|explanation|notes?|remarks?|comments?|(be)?gr[uü]nd\\w*|raison|"
    "motiv\\w*)$");
constinit const FixedPattern kDenial(  // "Case No. 12" is none.
    R"((?i)\b(no(?!\.? ?\d)|(can)?not|none|nothing|\w+n['’]t|nicht|keine?\w?|pas|aucune?|ning[uú]n\w*)\b)"
    "|[不没沒않없]|아니");
constinit const FixedPattern kCategory("(?i)categ|kateg|type");
constinit const FixedPattern kNewName("(?i)(new|suggest|better).*name|rename");
constinit const FixedPattern kNoMatch("(?i)^(no.?match|unmatch)");
constinit const FixedPattern kMatches("(?i)^match(es)?$");
constinit const FixedPattern kMatter(
    "(?i)^(matter|case|akte|fall|dossier|affaire|asunto|pratica|案|사건|id$|(display.?)?(number|nummer|no|nr)"
    "$)");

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

std::string text_in(const json::Value& value) {
  const auto* text = value.get<std::string>();
  return text ? *text : json::to_json_string(value);
}

// Whatever else is said may be that a match is none, in words that nobody foresees. Only reasons, and what
// the question had told, change nothing.
bool adds_nothing(const json::Value& object, std::initializer_list<std::string_view> asked,
                  const auto& is_known) {
  const auto* members = object.get<json::Value::Object>();
  return members && std::ranges::all_of(*members, [&](const auto& member) {
           const auto& [key, value] = member;
           const bool is_reason =
               kRationale->matches(key) && (value.is_null() || value.template get<std::string>());
           return std::ranges::count(asked, key) > 0 || is_reason || is_known(text_in(value));
         });
}

// A remark beside the matches that tells of a file or a client may take a match back.
bool names_any(std::string_view remark, const Question& question) {
  std::string names;
  for (const auto& file : question.files) names += fmt::format("{} {} ", file.file_id, file.name);
  for (const auto& matter : question.candidates)
    names += fmt::format("{} {} {} ", matter.id, matter.display_number, matter.client_name);
  return std::ranges::any_of(words(names), [&](std::string_view word) {
    const bool is_name = word.find_first_not_of("abcdefghijklmnopqrstuvwxyz") != std::string_view::npos;
    return is_name && word.size() > 3 && remark.find(word) != std::string_view::npos;
  });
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
    const std::string answer = without_thoughts(reply);
    compare_with(question, answer);
    take_back(question, std::string_view(answer).substr(answer.find_last_of("}]") + 1));
    in_shares();
  }

  const Assignment& operator[](const std::string& file) const { return by_file_.at(file); }
  bool tells_of_any() const { return !told_.empty(); }
  bool is_as_asked() const { return std::ranges::all_of(told_, &Assignment::is_believed); }
  bool is_understood() const {
    const auto has_match = [](const Assignment* file) { return !file->matches.empty(); };
    return says_none_ || told_.empty() || std::ranges::any_of(told_, has_match);
  }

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
    told_.insert(&file);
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
    bool is_none = false, is_told = false, is_unclear = false;
    for (const auto& [key, member] : row.members) {
      if (kConfidence->matches(key) && member.kind != LooseJson::kObject) {  // {"scores": {"12": 0.9}}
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
      } else if (const auto* matter = matter_in(member);
                 matter || (member.is_text() && kMatter->matches(key))) {
        const bool is_own = matter && kMatter->matches(key);
        is_unclear |= !matter || (!is_own && own && own != matter);
        if (!own || (is_own && !is_told)) own = matter;
        is_told |= is_own;
      } else if (const auto share = confidence_in(member); share && matter_called(key)) {  // {"12": 0.9}
        file.matches.push_back({matter_called(key)->id, *share, "", *matter_called(key)});
      } else if (file.matches.size() == known && !is_none) {
        read(member, &file);
        is_none = member.kind > LooseJson::kWord && member.members.empty();
      }
    }
    says_none_ |= is_none || file.no_match;
    if (is_unclear && !is_told) own = nullptr;  // {"opponent": "12", "matter": "Smith"}
    if (!own) {                                 // What was said is said of all its matches.
      for (auto& match : file.matches | std::views::drop(known))
        match.rationale = trim(match.rationale + " " + rationale);
      return;
    }
    file.matches.resize(known);
    file.matches.push_back({own->id, said.value_or(kUnsaid), rationale, *own});
  }

  void in_shares() {
    float most = 0;
    for (const auto& [id, file] : by_file_)
      for (const auto& match : file.matches) most = std::max(most, match.confidence);
    for (auto& [id, file] : by_file_) {
      for (float& share : file.matches | std::views::transform(&ClioMatterMatch::confidence)) {
        file.is_believed &= most >= 2 ? share >= 1 || share == 0 : share <= 1;  // Or who knows the scale?
        share = std::clamp(most >= 2 && share >= 1 ? share / 100 : share, 0.0f, 1.0f);
      }
    }
  }

  // "Correction: Deed.pdf belongs to 12" behind the list: nobody shall include it in another matter.
  void take_back(const Question& question, std::string_view behind) {
    for (const std::string_view line : split(behind, '\n')) {
      const auto says = [&, said = words(line)](const ClioMatterBrief& matter) {
        const std::string& number = matter.display_number;
        return std::ranges::count(said, matter.id) > 0 || (!number.empty() && line.find(number) != line.npos);
      };
      for (const auto& file : question.files)
        if (line.find(file.name) != line.npos || line.find(file.file_id) != line.npos)
          std::erase_if(by_file_[file.file_id].matches, [&](const ClioMatterMatch& match) {
            return std::ranges::any_of(question.candidates, [&](const ClioMatterBrief& other) {
              return other.id != match.matter_id && says(other);
            });
          });
    }
  }

  // Only the form that was asked for is believed, and only where nothing beside it may say otherwise.
  void compare_with(const Question& question, const std::string& answer) {
    const size_t begin = answer.find('{'), end = answer.rfind('}') + 1;
    auto said = begin < end ? json::parse_if_json(answer.substr(begin, end - begin)) : std::nullopt;
    if (!said || !adds_nothing(*said, {"assignments"}, [](const auto&) { return false; })) return;
    const json::Value list = std::exchange((*said->get<json::Value::Object>())["assignments"], nullptr);
    const auto* rows = list.get<json::Value::Array>();
    const std::string beside = answer.substr(0, begin) + json::to_json_string(*said) + answer.substr(end);
    if (!rows || names_any(beside, question)) return;
    std::map<Assignment*, const json::Value*> row_of;
    for (const json::Value& row : *rows) {
      const json::Value* id = row.find("file_id");
      row_of[id ? file_called(text_in(*id)) : nullptr] = &row;
    }
    // Where two rows have one file, or one has none, the others may be mixed up, too.
    if (row_of.size() != rows->size() || row_of.contains(nullptr)) return;
    for (const auto& [file, row] : row_of) file->is_believed = is_as_asked(*row, *file);
  }

  // Whether the row says what was understood, and nothing else.
  bool is_as_asked(const json::Value& row, const Assignment& file) const {
    const auto is_same = [](const json::Value& said, const ClioMatterMatch& match) {
      const json::Value* share = said.find("confidence");
      return said.find("matter_id") && share &&
             confidence_in({LooseJson::kText, text_in(*share), {}}) == match.confidence &&
             adds_nothing(said, {"confidence"}, [&matter = *match.matter](const std::string& text) {
               return text == matter.id || text == matter.display_number || text == matter.client_name ||
                      text == matter.description;
             });
    };
    const json::Value *matches = row.find("matches"), *no_match = row.find("no_match");
    const auto* list = matches ? matches->get<json::Value::Array>() : nullptr;
    const bool is_none = file.no_match && (!matches || matches->is_null());
    return (is_none || (list && std::ranges::equal(*list, file.matches, is_same))) &&
           (!no_match || fitted(*no_match, json::type_of<bool>).get<bool>()) &&
           adds_nothing(row, {"no_match", "matches", "category_id", "suggested_name"},
                        [&](const std::string& text) { return file_called(text) == &file; });
  }

  std::map<std::string, Assignment> by_file_;
  std::map<std::string, Assignment*> files_;               // By id, and by a name that only one has.
  std::map<std::string, const ClioMatterBrief*> matters_;  // By id, and by a number that only one has.
  std::set<const Assignment*> told_;                       // Of which the reply speaks.
  bool says_none_ = false;                                 // That a file has no matter.
};

DefaultAction action_for(float confidence) {
  if (confidence >= kCertain) return DefaultAction::kUpload;
  return confidence >= kProbable ? DefaultAction::kNeedsReview : DefaultAction::kSkip;
}

// They were to be ranked, the best one first. Where another is surer, or nearly as sure, nobody knows which
// one is meant, unless the reply itself calls all others unlikely. Nor where the reason speaks for another.
bool is_clear(const std::vector<ClioMatterMatch>& ranked, const std::vector<ClioMatterMatch>& surest_first,
              const Question& question) {
  const ClioMatterMatch& best = surest_first.front();
  const float next = surest_first.size() > 1 ? surest_first[1].confidence : 0;
  const bool leads = ranked.front().matter_id == best.matter_id && best.confidence - next >= kClearLead;
  const auto is_said = [&why = best.rationale](const std::string& text) {
    return !text.empty() && why.find(text) != std::string::npos;
  };
  const auto is_about = [&](const ClioMatterBrief& matter) {
    return is_said(matter.client_name) || is_said(matter.description);
  };
  const auto is_meant = [&, said = words(best.rationale)](const ClioMatterBrief& other) {
    return other.id != best.matter_id &&
           (std::ranges::count(said, other.id) > 0 || is_said(other.display_number) ||
            (is_about(other) && !is_about(*best.matter)));
  };
  return (leads || next < kUnsaid) && !kDenial->matches(best.rationale) &&
         std::ranges::none_of(question.candidates, is_meant);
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
    if (assignment.is_believed && is_clear(assignment.matches, result.matches, question))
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

MatterReply parse_matter_match_reply(const Question& question, std::string_view reply) {
  const ReplyReader assignments(question, reply);
  if (!assignments.tells_of_any() &&
      find_list_in_reply(reply, "assignments", "file_id") != json::Value::Array())
    return {};
  std::vector<ClioFileMatch> results;
  for (const FileForMatching& file : question.files) {
    results.push_back(file_match_from_assignment(file, assignments[file.file_id], question));
  }
  for (const auto all = results; ClioFileMatch & result : results) {  // "Legal Document" tells none apart.
    if (std::ranges::count(all, result.suggested_name, &ClioFileMatch::suggested_name) > 2)
      result.suggested_name.reset();
  }
  return {std::move(results), assignments.is_as_asked(), assignments.is_understood()};
}

}  // namespace quorva::clio
