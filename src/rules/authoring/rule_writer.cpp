/*
 * Turns a wish into a request, the model's reply into a Draft of checked rules with their
 * problems, and the Draft into a result. write_rules is the path that generating and refining
 * share: ask, refuse an empty draft, ask once for a repair if there are problems, keep the better
 * draft, refuse renames that change nothing. Refining several rules numbers them first and
 * afterwards merges the changed ones back into the full list. Explaining and suggesting ask the
 * model without these checks. No state outlives a call.
 */
#include "rules/authoring/rule_writer.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/log.h"
#include "llm/protocol/as_asked.h"
#include "llm/protocol/errors.h"
#include "llm/protocol/thoughts.h"
#include "rules/authoring/draft_checks.h"
#include "rules/authoring/draft_problems.h"
#include "rules/authoring/rename_checks.h"
#include "rules/authoring/system_prompt.h"
#include "rules/language/checks.h"
#include "rules/language/problems.h"
#include "rules/language/vocabulary.h"

// Replies and problems quote the person's words and file names. The log gets only counts.

namespace quorva::rules {
namespace {

// Gives the model's failure as a sentence for the person. Only LLMError is reworded; whatever else
// is thrown passes through. ask_for_repair doesn't use this, because there a failure must not end
// the whole call.
std::string ask(LLMService& models, const LLMRequest& request, const Run& run) {
  try {
    return models.llm_generate(request, run).content;
  } catch (const LLMError& error) {
    throw Error(kModelFailed, {{"cause", error.sentence()}});
  }
}

// Generating, refining, repairing and suggesting all ask with the same instructions and in JSON,
// so that one parser reads all their replies. They differ in the task and the question.
LLMRequest request_for_rules(TaskType task, std::string question) {
  LLMRequest request;
  request.task_type = task;
  request.system_prompt = rule_generation_system_prompt();
  request.user_prompt = std::move(question);
  request.max_tokens = 4096;
  request.response_format = ResponseFormat::kJson;
  request.is_for_people = true;
  return request;
}

// What the model wrote, after check_generated_rule, with what is wrong with it. `rules` must stay
// declared before `problems`: members are initialised in the order of declaration, and the
// problems are worked out from the finished rules.
struct Draft {
  explicit Draft(const AIRuleGenerationResult& reply)
      : rules(check_generated_rule(reply)), problems(rename_rule_problems(rules)) {}

  bool any_rule(bool (*holds)(const ConditionGroup&)) const {
    return std::ranges::any_of(rules, holds, &GeneratedRule::conditions);
  }

  std::vector<Action> actions(std::optional<ActionKind> kind) const {  // Without a kind, what no rule can do.
    std::vector<Action> found;
    // action_kind gives no kind for a type it doesn't know, and two empty optionals are equal, so
    // passing nullopt finds just those. The order of rules and of their actions is kept.
    for (const GeneratedRule& rule : rules)
      std::ranges::copy_if(rule.actions, std::back_inserter(found),
                           [&](const Action& action) { return action_kind(action) == kind; });
    return found;
  }

  std::vector<GeneratedRule> rules;
  std::vector<Sentence> problems;
};

void refuse_if_empty(const Draft& draft, std::string_view explanation) {
  const auto is_empty = [](const GeneratedRule& rule) {
    // A number makes a rule count even when nothing else is in it: in a refinement, {"number": 2,
    // "actions": []} is how the model drops a rule.
    return rule.conditions.is_empty() && rule.actions.empty() && !rule.number;
  };
  // True for no rules at all as well. Past this line there is at least one rule, which set_rules
  // relies on.
  if (!std::ranges::all_of(draft.rules, is_empty)) return;
  if (explanation.empty()) throw Error(kNoRule);
  throw Error(kNoRuleBecause, {{"words", explanation}});
}

// The reply is kept beside the draft because a refusal has no rules: its `success` and explanation
// are then all there is to go by.
struct Repair {
  AIRuleGenerationResult reply;
  Draft draft;
};

// Nothing when the second try is of no use at all: the first draft is still worth showing.
std::optional<Repair> ask_for_repair(LLMService& models, std::string_view first_reply, const Draft& draft,
                                     const Run& run) {
  log_info("Generated rule needs repair: {} problem(s)", draft.problems.size());
  std::string problems;
  // Each problem starts its own line, which is why the text below has no break after "problems:".
  for (const Sentence& problem : draft.problems) problems += "\n- " + problem.text;
  // A question of its own, without earlier turns: the model sees its first answer again, minus its
  // thoughts, and the list of problems. The system prompt has the lists of fields and variables
  // that the text refers to.
  const LLMRequest request = request_for_rules(
      TaskType::kRuleRefine,
      fmt::format("You answered:\n{}\n\nIt has these problems:{}\n\nFix every problem and respond with the "
                  "corrected JSON in the same format. Keep the user's intent. Use only the condition fields, "
                  "comparators and template variables listed in the instructions.",
                  without_thoughts(first_reply), problems));
  // Both kinds of failure are logged and end in nothing, so that write_rules goes on with the
  // first draft. Other exceptions, if they aren't an Error, leave this function.
  try {
    const auto reply = parse_rule_generation_result(models.llm_generate(request, run).content);
    return Repair{reply, Draft(reply)};
  } catch (const LLMError& error) {
    log_warn("Repair request failed, keeping first draft's problems: {}", loggable_text(error));
  } catch (const Error&) {
    log_warn("Repair unusable, keeping first draft's problems");
  }
  return std::nullopt;
}

// Told that no rule can copy, a model writes MOVE, and the originals would leave. To "Trash" they shall.
void refuse_copies(const Draft& first, const Draft& repaired) {
  // A draft with COPY to "/Backup" has one unknown action and no MOVE. If the repair has a MOVE, 1
  // > 0 and the check goes on; it also goes on when the repair still has an action of unknown
  // kind.
  const bool moves = repaired.actions(ActionKind::kMove).size() > first.actions(ActionKind::kMove).size();
  if (!moves && repaired.actions(std::nullopt).empty()) return;
  for (const Action& action : first.actions(std::nullopt)) {
    const Sentence why(kUnknownAction, {{"n", action.order_index + 1}, {"type", action.action_type}});
    // An unknown action that has a destination is taken for a copy and refused. One without, such
    // as DELETE, is let through, so its repair may move the files to a "Trash" folder.
    if (first_param_str(action, kMoveDestinationKeys)) throw Error(kNoRuleBecause, {{"words", why}});
  }
}

// Told what is wrong with its draft, the model may find that it cannot do what was asked.
void refuse_if_declined(const Draft& first, const Repair& repair) {
  // A first draft is of use when all its actions are known and none of its rules takes nearly
  // every file. Then a refusal in the repair is ignored, and the draft is shown with its problems.
  const bool is_of_use =
      first.actions(std::nullopt).empty() && !first.any_rule(group_matches_nearly_every_file);
  if (repair.reply.success || !repair.draft.rules.empty() || is_of_use) return;
  log_info("Repair declined the draft");
  const std::string why(repair.reply.explanation());
  // Without an explanation the reason comes from the first draft. If all its actions were known,
  // it can only have got here by taking nearly every file; otherwise an action was impossible.
  if (why.empty()) throw Error(first.actions(std::nullopt).empty() ? kForEveryFile : kNoRule);
  throw Error(kModelDeclines, {{"words", why}});
}

// `rules` must not be empty, as front() needs an element. A single rule is given only in `rule`;
// with two or more, `rule` repeats the first and `rules` has them all.
void set_rules(AIRuleGenerationResult& result, const std::vector<GeneratedRule>& rules) {
  result.rule = rules.front();
  result.rules = rules.size() > 1 ? std::optional(rules) : std::nullopt;
}

AIRuleGenerationResult result_of(AIRuleGenerationResult reply, const Draft& draft) {
  reply.success = true;
  reply.error.reset();
  // A copy, because `draft` is asked once more below and must still have the conditions as the
  // model wrote them.
  std::vector<GeneratedRule> rules = draft.rules;
  // The model was asked, and means them all. A rule without conditions says so on its page.
  for (GeneratedRule& rule : rules) {
    // A group that lets everything through, such as a regex ".+" on the name, is replaced by no
    // conditions at all.
    if (group_matches_every_file(rule.conditions)) rule.conditions = {};
  }
  set_rules(reply, rules);
  reply.warnings = draft.problems;
  // Taking every file is told by `matches_every_file` instead, so its warning goes. The code to
  // look for isn't that of the problem itself but of a sentence among its facts, which names the
  // cause.
  std::erase_if(reply.warnings, [](const Sentence& problem) {
    return std::ranges::any_of(problem.facts, [](const quorva::Fact& fact) {
      const auto* cause = std::get_if<Sentence>(&fact.value);
      return cause && cause->code == kDraftTakesEveryFile.code;
    });
  });
  // Left unset rather than false when no rule takes every file.
  reply.matches_every_file = draft.any_rule(group_matches_every_file) ? std::optional(true) : std::nullopt;
  return reply;
}

// The reply as a text, too.
std::pair<std::string, AIRuleGenerationResult> ask_for_rules(LLMService& models, const LLMRequest& request,
                                                             const Run& run) {
  try {
    // The text is returned beside the parsed result because ask_for_repair has to quote what the
    // model wrote.
    return read_as_asked(
        request, [&](const LLMRequest& question) { return ask(models, question, run); },
        [](const std::string& reply) { return std::pair(reply, parse_rule_generation_result(reply)); });
  } catch (const json::ReadError& error) {
    throw Error(kAnswerUnreadable, {{"details", error.what()}});
  }
}

// The order matters. An empty draft is refused before a repair is paid for, and the repair is
// checked for a refusal and for copies before its draft may replace the first.
AIRuleGenerationResult write_rules(LLMService& models, const LLMRequest& request, const Run& run) {
  auto [text, reply] = ask_for_rules(models, request, run);
  Draft draft(reply);
  refuse_if_empty(draft, reply.explanation());

  if (auto repair = draft.problems.empty() ? std::nullopt : ask_for_repair(models, text, draft, run)) {
    refuse_if_declined(draft, *repair);
    refuse_copies(draft, repair->draft);
    // Only a repair with strictly fewer problems wins: from 3 to 1 it is taken, from 2 to 2 the
    // first draft stays. An empty one has no problems and would win by that count, hence the first
    // test.
    if (!repair->draft.rules.empty() && repair->draft.problems.size() < draft.problems.size()) {
      draft = std::move(repair->draft);
      // The summary speaks of the rules, so it changes with them. If the repair has none, the
      // first one stays.
      if (repair->reply.summary) reply.summary = repair->reply.summary;
    }
  }
  if (!draft.problems.empty())
    log_warn("Generated rule still invalid after repair: {} problem(s)", draft.problems.size());
  // Asked last and of the draft that was kept, so that the repair had its chance to mend the
  // rename. Unlike other problems, this one ends the call instead of becoming a warning.
  if (std::ranges::any_of(draft.rules, has_idle_rename)) throw Error(kRenamesNothing);
  return result_of(std::move(reply), draft);
}

// What the model doesn't speak of stays.
std::vector<GeneratedRule> with_changes(std::vector<GeneratedRule> rules,
                                        const std::vector<GeneratedRule>& changes) {
  for (const GeneratedRule& change : changes) {
    // A number decides when the change has one, otherwise the name. Only rules with a number can
    // be found, so a rule added in this loop is never overwritten by a later one of the same name.
    const auto old = std::ranges::find_if(rules, [&](const GeneratedRule& rule) {
      return rule.number && (change.number ? rule.number == change.number : rule.name == change.name);
    });
    if (old == rules.end()) {
      // No rule matches: it is new. A number that the model made up, such as 9 among three rules,
      // is taken off, since a number stands for a rule that was there before.
      rules.push_back(change);
      rules.back().number.reset();
    } else {
      // A change found by its name has no number of its own, and the assignment would wipe the old
      // one.
      const auto number = old->number;
      *old = change;
      old->number = number;
    }
  }
  // Dropped rules go only after all changes are in, the ones just appended included.
  std::erase_if(rules, std::mem_fn(&GeneratedRule::is_dropped));
  return rules;
}

}  // namespace

AIRuleGenerationResult generate_rule_from_prompt(LLMService& models, const std::string& prompt,
                                                 const std::optional<std::string>& folder, const Run& run,
                                                 const KnownFiles& known) {
  // `prompt` is used twice: as the start of the question, and to find out which folders it names.
  const std::string question = prompt + surroundings(prompt, folder, known);
  return write_rules(models, request_for_rules(TaskType::kRuleGenerate, question), run);
}

AIRuleGenerationResult refine_rule(LLMService& models, const Rule& rule,
                                   const std::optional<std::vector<GeneratedRule>>& others,
                                   const std::string& refinement, const Run& run, const KnownFiles& known) {
  // Only the refinement is searched for folder names. The JSON of the existing rules in `changes`
  // would otherwise count as naming every folder it contains.
  const auto ask_with = [&](const std::string& changes) {
    const std::string question = changes + surroundings(refinement, rule.scope_folder_path, known);
    return write_rules(models, request_for_rules(TaskType::kRuleRefine, question), run);
  };
  // The model gets the rule in the form in which it has to answer, with just these four fields.
  GeneratedRule first;
  first.name = rule.name;
  first.description = rule.description;
  first.conditions = rule.conditions;
  first.actions = rule.actions;
  // With one rule there is nothing to merge: what write_rules returns is the whole answer.
  if (!others || others->empty()) {
    return ask_with(fmt::format("Here is an existing rule:\n{}\n\nPlease modify it according to:\n{}",
                                json::to_json_string_indented(first), refinement));
  }
  std::vector<GeneratedRule> rules = {std::move(first)};
  rules.insert(rules.end(), others->begin(), others->end());
  // Numbers start at 1 with `rule` itself, so two others become 2 and 3. Numbers they brought
  // along are overwritten, for with_changes needs each to be unique.
  for (size_t place = 0; place < rules.size(); ++place) rules[place].number = place + 1;
  AIRuleGenerationResult result = ask_with(fmt::format(
      "Here are existing rules:\n{}\n\nPlease modify them according to:\n{}\n\nReturn only the rules that "
      "change, each with its \"number\", and new ones without a number. The others stay as they are. To drop "
      "a "
      "rule, return it with \"actions\": [].",
      json::to_json_string_indented(rules), refinement));
  // Up to here the result has only the rules that the model returned. Merging puts back those it
  // left out.
  rules = with_changes(std::move(rules), result.all_rules());
  // The person may have asked to drop them all, and set_rules can't take an empty list.
  if (rules.empty()) throw Error(kNoRule);
  // Replaces the rules only. Warnings and `matches_every_file` remain those of the changed rules.
  set_rules(result, rules);
  return result;
}

std::string explain_rule(LLMService& models, const Rule& rule, const Run& run) {
  LLMRequest request;
  request.task_type = TaskType::kRuleGenerate;
  // Not the long instructions for writing rules: those demand JSON, and here the answer is plain
  // text that goes to the person as it is.
  request.system_prompt = "You explain file organization rules in plain words.";
  request.user_prompt =
      "Explain what this rule does in 2-3 sentences:\n" + json::to_json_string_indented(rule);
  request.max_tokens = 512;
  request.response_format = ResponseFormat::kText;
  request.is_for_people = true;
  return ask(models, request, run);
}

AIRuleGenerationResult suggest_rules(LLMService& models, std::vector<FileMetadata> samples,
                                     bool may_send_content, const Run& run) {
  if (!may_send_content) {
    // `samples` came by value, so the caller keeps its previews. The other fields of each file are
    // still sent.
    for (FileMetadata& sample : samples) sample.content_preview.reset();
  }
  const std::string question = "Based on these sample files, suggest useful organization rules:\n" +
                               json::to_json_string_indented(samples);
  // The text in `first` isn't needed, as no repair follows.
  return ask_for_rules(models, request_for_rules(TaskType::kRuleGenerate, question), run).second;
}

}  // namespace quorva::rules
