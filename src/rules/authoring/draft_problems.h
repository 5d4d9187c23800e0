// What is wrong with the rules that a model has written. The fixed texts go back to the model, which gets
// one try to mend them; people see what is left.
#pragma once

#include "base/phrase.h"

namespace quorva::rules {

// Puts the rule's name before one problem, so that a reply with several rules shows which is
// meant. Texts that begin in lower case, such as "has no actions", read on from that name.
inline constexpr Phrase kDraftProblem{"rule_draft.problem", "\"{rule}\": {cause}"};

// The fixed text names the action types that the model may use. A new type has to be named here
// too, or the model isn't told of it when it mends the rule.
inline constexpr Phrase kDraftHasNoActions{"rule_draft.no_actions", "It has no actions.",
                                           Fixed("has no actions; add a MOVE, RENAME or TAG.")};
// The pattern offered to the model fits stems such as "Report (1)" and "Report copy 2", but not
// "Report 2". It has to run on file.stem: in file.name the extension comes last, so "Report
// (1).pdf" would not reach the $.
inline constexpr Phrase kClaimsDuplicates{
    "rule_draft.claims_duplicates",
    "It is meant for duplicates, but applies to every file, since rules can’t recognize duplicates. To set "
    "duplicates aside, turn that on when you sort.",
    Fixed(
        "claims to match duplicates but its conditions match EVERY file, so it would move the user's "
        "entire folder. Rules cannot detect duplicates by content; either match copy-suffixed names only "
        "(file.stem regex \" \\(\\d+\\)$|( copy( \\d+)?)$\") and say so in the summary, or respond with "
        "{\"success\": false} explaining that rules cannot detect duplicates and pointing the user to the "
        "\"Set aside duplicates\" option in the Sort options, which finds exact copies and moves the extras "
        "into a _Duplicates folder without deleting anything.")};
// Offers two ways out, since a rule for all files may be just what was asked for. Without the
// second, the model would be pushed to invent a condition.
inline constexpr Phrase kDraftTakesEveryFile{
    "rule_draft.takes_every_file", "Its conditions match every file in the folder.",
    Fixed("its conditions match EVERY file (a rule with no conditions matches everything), so it would move "
          "every file in the folder. Add a condition that picks out the files the user asked for, unless "
          "they explicitly asked to act on ALL files; then keep it and say so in the summary.")};
// Here there are conditions, but they hardly choose, for example contains "e". For a request that
// does mean all files the text asks for no conditions, as such a test would still miss "2020.csv".
inline constexpr Phrase kDraftTakesNearlyEveryFile{
    "rule_draft.takes_nearly_every_file", "Its conditions match nearly every file.",
    Fixed("its conditions match nearly every file (a one-character \"contains\" is true of almost any name "
          "or document), so it would move almost the whole folder. Add a condition that picks out the files "
          "the user asked for. If they asked to act on ALL files, use no conditions and say so in the "
          "summary; if you cannot tell which files they meant, respond with {\"success\": false} and ask.")};
// An example is file.stem equal to both "jan" and "feb" under ALL. The cure is a nested ANY group,
// because turning the whole rule to ANY would loosen its other conditions as well.
inline constexpr Phrase kContradiction{
    "rule_draft.contradiction", "It matches no file: {field} would have to be both “{one}” and “{other}”.",
    Fixed("its ALL conditions need {field} to match both \"{one}\" and \"{other}\", which no file can, so "
          "the rule matches nothing. When either value will do, put those conditions in a nested ANY group "
          "under \"children\".")};

// Of a rename. The hint is for the model.
inline constexpr Phrase kKeepsAllNames{"rule_draft.keeps_all_names",
                                       "Action {n} (Rename) gives every file the name that it already has.",
                                       Fixed("Action {n} (Rename) does not change any file name: its pattern "
                                             "gives every file the name it already has.{hint}")};
// For a rename that comes with examples, of which {from} is the first; kKeepsAllNames serves when
// there are none to quote. The hint brings its own leading space, so {hint} follows the full stop
// directly.
inline constexpr Phrase kKeepsName{
    "rule_draft.keeps_name", "Action {n} (Rename) leaves “{from}” as it is.",
    Fixed("Action {n} (Rename) does not change any file name: it leaves \"{from}\" unchanged.{hint}")};
// {expected} is the example's new name after build_renamed_file_name, so it need not be letter for
// letter what the model gave as "to".
inline constexpr Phrase kGivesOtherName{
    "rule_draft.gives_other_name",
    "Action {n} (Rename) turns “{from}” into “{to}”, and not into “{expected}”.",
    Fixed("Action {n} (Rename) turns \"{from}\" into \"{to}\", but the example says \"{expected}\".{hint}")};
// Reported where no preview name could be made, so there is no {to} to show. It takes no {hint},
// as the text itself names find/replace.
inline constexpr Phrase kTakesWrongDate{
    "rule_draft.takes_wrong_date",
    "Action {n} (Rename) takes the date on which a file was saved, and not the one in a name such as "
    "“{from}”.",
    Fixed("Action {n} (Rename) takes a date from the file's timestamps, but the example \"{from}\" -> "
          "\"{expected}\" takes it from the current name. A file's dates are when it was saved, not the date "
          "in its name: use find/replace with capture groups to move the part of the name into place.")};
// The rename checks fill in {n} and {pattern}. {file.stem} is no value of this phrase but a
// placeholder that the model is to write into its pattern.
inline constexpr Phrase kGivesOneName{
    "rule_draft.gives_one_name", "Action {n} (Rename) would give several files the same name.",
    Fixed("Action {n} (Rename) pattern '{pattern}' would give several files the same name. If the part that "
          "tells the files apart (a date, number or name) is already in their current names, take it from "
          "there with find/replace and capture groups, keeping the rest of the new name exactly as the user "
          "wrote it; otherwise include {file.stem}.")};

// --- Why there is no rule at all ---

inline constexpr Phrase kModelFailed{"rule_draft.model_failed", "The model gave no answer: {cause}",
                                     Fixed("LLM request failed: {cause}")};
inline constexpr Phrase kAnswerUnreadable{"rule_draft.unreadable", "The model's answer can't be read.",
                                          Fixed("Failed to parse AI rule result: {details}")};
// {part} lists the stray keys with commas between them: a rule with "unless" and "priority" gives
// "unless, priority".
inline constexpr Phrase kSaysMore{
    "rule_draft.says_more",
    "The model’s rule also says “{part}”, which Quorva can’t follow, so it wasn’t used. Describe in other "
    "words which files are meant.",
    Fixed("the rule has \"{part}\", which is no part of it: say the same with conditions and params")};
inline constexpr Phrase kNoRule{
    "rule_draft.no_rule",
    "That request did not turn into a rule. Say what should happen to which files, for example “move PDFs "
    "older than 30 days to an Archive folder”.",
    Fixed("That request did not turn into an automation. Say what should happen to which files, e.g. \"move "
          "PDFs older than 30 days to an Archive folder\".")};
// {words} stands between two sentences, so it has to be a whole sentence with its own full stop.
// Apart from it the wording is that of kNoRule, and a change to one belongs in the other.
inline constexpr Phrase kNoRuleBecause{
    "rule_draft.no_rule_because",
    "That request did not turn into a rule. {words} Say what should happen to which files, for example “move "
    "PDFs older than 30 days to an Archive folder”.",
    Fixed("That request did not turn into an automation. {words} Say what should happen to which files, e.g. "
          "\"move PDFs older than 30 days to an Archive folder\".")};
inline constexpr Phrase kModelDeclines{"rule_draft.declined", "{words}"};
inline constexpr Phrase kForEveryFile{"rule_draft.for_every_file",
                                      "This would apply to every file in the folder. Say which files it is "
                                      "for, or that it is for all of them."};
// Ends the attempt, whereas kKeepsName tells of one action in a draft that can still be mended.
inline constexpr Phrase kRenamesNothing{
    "rule_draft.renames_nothing",
    "That rename would leave every file name exactly as it is, so no rule was created. Describe the change "
    "with an example, such as: rename “2020_11 Acme.csv” to “Acme_2020_11.csv”.",
    Fixed("That rename would leave every file name exactly as it is, so no automation was created. Try "
          "describing the change with an example name, like: rename \"2020_11 Acme.csv\" to "
          "\"Acme_2020_11.csv\".")};
// {destinations} is a count before a plural, so it has to be 2 or more.
inline constexpr Phrase kSeveralDestinations{
    "rule_draft.several_destinations",
    "This would move each matching file to {destinations} different folders. Each folder needs a rule of its "
    "own, so describe one group of files at a time.",
    Fixed("Generated rule would move each matching file to {destinations} different destinations. A rule "
          "applies every action to every matched file, so this needs one rule per destination. Try "
          "describing one group at a time.")};

// Holds each phrase of this header in the order of declaration. A new phrase must be added by
// hand: the compiler doesn't notice one that is left out, and code that goes through this list
// would not find it.
inline constexpr Phrase kDraftProblems[] = {kDraftProblem,
                                            kDraftHasNoActions,
                                            kClaimsDuplicates,
                                            kDraftTakesEveryFile,
                                            kDraftTakesNearlyEveryFile,
                                            kContradiction,
                                            kKeepsAllNames,
                                            kKeepsName,
                                            kGivesOtherName,
                                            kTakesWrongDate,
                                            kGivesOneName,
                                            kModelFailed,
                                            kAnswerUnreadable,
                                            kSaysMore,
                                            kNoRule,
                                            kNoRuleBecause,
                                            kModelDeclines,
                                            kForEveryFile,
                                            kRenamesNothing,
                                            kSeveralDestinations};

}  // namespace quorva::rules
