// What is wrong with a rule or one of its parts, and what works but may not be meant. The fixed texts are
// for logs and for the models that write rules, so they name parameters.
#pragma once

#include "base/phrase.h"

namespace quorva::rules {

// --- Names of parts, for the sentences below ---

inline constexpr Phrase kMoveKind{"rules.move", "Move", Fixed("Move")};
// Stands for the {kind} in kUnknownVariables, as do the names beside it: “Action 2 (Rename) uses
// variables …”. Other sentences below have the kind written out, so a change of name here must be
// made there too.
inline constexpr Phrase kRenameKind{"rules.rename", "Rename", Fixed("Rename")};
inline constexpr Phrase kTagKind{"rules.tag", "Tag", Fixed("Tag")};
// A {part} for kSquareBrackets, which begins with it: “Rename pattern uses “[file.name]””. It
// therefore needs its capital letter.
inline constexpr Phrase kRenamePattern{"rules.rename_pattern", "Rename pattern", Fixed("Rename pattern")};
// Fills {condition} in the sentences below and stands at their beginning: with n = 2,
// kUnknownField reads “Condition 2 uses …”.
inline constexpr Phrase kConditionPlace{"rules.condition_place", "Condition {n}"};
// The place of a condition inside a group. It takes the same position in a sentence as
// kConditionPlace, so the sentences need no second form: “Group 1, condition 2 (file.size) has no
// value.”
inline constexpr Phrase kGroupedPlace{"rules.grouped_place", "Group {group}, condition {n}"};

// --- Of a rule that is to be saved ---

// `places`, with a blank between them, tell the editor what to mark.
inline constexpr Phrase kRuleRefused{"rules.refused", "{problems}"};
// Puts two texts side by side with no sign but a blank, so what goes in should be whole sentences
// that bring their own full stop.
inline constexpr Phrase kSeveralProblems{"rules.several_problems", "{first} {others}"};

// For a field whose name is not known at all. A known field with a comparison that does not suit
// it is kComparatorMisfits.
inline constexpr Phrase kUnknownField{
    "rules.unknown_field", "{condition} uses “{field}”, which rules can’t read.",
    Fixed("{condition} uses '{field}', which is not a field automations can read.")};
// {comparator} is the word as the rule has it, since an unknown word has no better name to show.
inline constexpr Phrase kUnknownComparator{
    "rules.unknown_comparator", "{condition} uses the comparison “{comparator}”, which rules don’t have.",
    Fixed("{condition} uses '{comparator}', which is not a comparator automations understand.")};
// Names the place as well as the field, because a rule may have several conditions on one field:
// “Condition 2 (file.size) has no value.” kNoValue is the form without a place.
inline constexpr Phrase kLacksValue{"rules.lacks_value", "{condition} ({field}) has no value."};
inline constexpr Phrase kNoValue{"rules.no_value", "The condition on {field} has no value."};
// {cause} is a whole sentence with its own full stop, so none follows here. With kNoSize as the
// cause: “Condition 1 (file.size) cannot work: 'big' is not a size such as 500 KB or 10 MB.”
inline constexpr Phrase kConditionFails{"rules.condition_fails",
                                        "{condition} ({field}) cannot work: {cause}"};

inline constexpr Phrase kNeedsDestination{"rules.needs_destination",
                                          "Action {n} (Move) needs a destination folder.",
                                          Fixed("Action {n} (Move) needs a destination folder.")};
// A rename can work in two ways, with a pattern or by find and replace, so this holds only when
// both are lacking. kNoPattern says the same without the number of the action.
inline constexpr Phrase kNeedsPattern{
    "rules.needs_pattern", "Action {n} (Rename) needs a rename pattern or text to find.",
    Fixed("Action {n} (Rename) needs a rename pattern or text to find in the name.")};
// About the pattern as it is written. kNewNameHasFolder is about the name that comes out for one
// file, and kReplaceHasFolder about the text put in by find and replace. The doubled backslash in
// the source is one in the sentence.
inline constexpr Phrase kPatternHasFolder{
    "rules.pattern_has_folder",
    "Action {n} (Rename) cannot contain / or \\. To put files in a folder, add a Move action."};
// The two texts join {cause} differently. The causes kBadFindText, kNoSuchGroup and
// kReplaceHasFolder begin with a capital or a quotation mark for people, hence the colon; their
// fixed texts begin in lower case and run on: “Action 2 (Rename) find text '(' is not a valid
// pattern (…)”. Whoever changes one side must change the other.
inline constexpr Phrase kFindReplaceFails{"rules.find_replace_fails", "Action {n} (Rename): {cause}",
                                          Fixed("Action {n} (Rename) {cause}")};
inline constexpr Phrase kTagFails{"rules.tag_fails", "Action {n} (Tag): {cause}"};
// Refused rather than saved because a tag is taken letter by letter: “{file.type}” would become a
// tag of just that text, braces included.
inline constexpr Phrase kTagHasVariable{
    "rules.tag_has_variable",
    "Action {n} (Tag) has a variable in braces. Tags are written as typed; variables work only in a "
    "destination folder or a new name.",
    Fixed("Action {n} (Tag) uses a {variable} in a tag name. Tags are written as typed; variables only work "
          "in a Move destination or a Rename pattern.")};
// Holds the unknown variables of one action together, where kUnknownVariable names a single one.
// {n}, {kind} and {variables} are filled in; {file.name} and its neighbours are examples that must
// reach the reader with their braces. The fixed text has {supported} instead, for a full list such
// as kSupportedVariables in placeholders.h.
inline constexpr Phrase kUnknownVariables{
    "rules.unknown_variables",
    "Action {n} ({kind}) uses variables that Quorva doesn’t know: {variables}. It knows {file.name}, "
    "{file.extension} and {file.created.year}, for example.",
    Fixed("Action {n} ({kind}) uses {variables}, which is not a variable Quorva knows. Supported: "
          "{supported}")};
// {type} is the free text of Action::action_type, which can hold a word that is no action.
// kUnrunnableAction tells the same without a number.
inline constexpr Phrase kUnknownAction{
    "rules.unknown_action", "Action {n} has type {type}, which rules can’t run.",
    Fixed("Action {n} has type '{type}', which automations cannot run. Use Move, Rename or Tag.")};
// {meant} is {found} with other brackets: “[file.name]” gives “{file.name}”.
// square_bracket_problem() gets only the part and the found text, so it has to make {meant}
// itself. Without this message the pattern “[file.name]” would give the same literal name to each
// file.
inline constexpr Phrase kSquareBrackets{
    "rules.square_brackets",
    "{part} uses “{found}”. Write “{meant}”, with curly braces: what stands in square brackets is taken as "
    "plain text.",
    Fixed("{part} uses '{found}'. Quorva templates use curly braces, so write it as '{meant}' — square "
          "brackets are treated as literal text, which would give every matching file the same name.")};

// --- Warnings about one that was saved ---

inline constexpr Phrase kHasNoActions{
    "rules.has_no_actions", "This rule has no actions, so matching files are left where they are.",
    Fixed("This automation has no actions, so matching files are left where they are.")};
// For a rule whose group of conditions is empty. Where there are conditions but they exclude
// nothing, kConditionsTakeAll applies, so that people are not told that their conditions are
// missing.
inline constexpr Phrase kHasNoConditions{
    "rules.has_no_conditions",
    "This rule has no conditions, so it applies to every file in the folder it runs on.",
    Fixed("This automation has no conditions, so it applies to every file in the folder it runs on.")};
// Unlike kHasNoConditions, this one speaks of conditions that do exist, and so points at them as
// the thing to look at.
inline constexpr Phrase kConditionsTakeAll{
    "rules.conditions_take_all", "The conditions of this rule match every file in the folder it runs on.",
    Fixed("This automation's conditions match every file in the folder it runs on.")};
// {entity.*} is shown as it stands, with its braces, and is no parameter to fill in. It is a
// warning because the rule itself can be right and still find no values until the files have been
// read.
inline constexpr Phrase kUsesEntities{
    "rules.uses_entities",
    "This rule uses entity variables ({entity.*}). They only have values for files Quorva has read: turn on "
    "Settings > General > Analyze file contents, then add the folder under Folders, or Re-index it there."};
// There are two wordings, for one variable and for several, in both the text for people and the
// fixed one; a change to one sentence usually needs the same change in its partner. It warns and
// does not refuse, since the settings of a folder may name kinds beyond those in {known}.
inline constexpr Phrase kUnknownEntityKinds{
    "rules.unknown_entity_kinds",
    "Quorva does not look for {variables} in files, so it will have no value unless the settings of the "
    "folder name it. What it looks for: {known}.",
    "Quorva does not look for {variables} in files, so they will have no value unless the settings of the "
    "folder name them. What it looks for: {known}.",
    Fixed("{variables} is not a kind Quorva extracts, so it will have no value unless the Space's entity "
          "hints name it. Known kinds: {known}.",
          "{variables} are not kinds Quorva extracts, so they will have no value unless the Space's entity "
          "hints name them. Known kinds: {known}.")};
// With the pattern “Invoice {file.created.year}”, two files created in 2024 would both become
// “Invoice 2024”, and the run stops instead of numbering them. “{file.stem} {file.created.year}”
// keeps them apart. {file.stem} in the text is an example, whereas {n} is filled in.
inline constexpr Phrase kDropsName{
    "rules.drops_name",
    "Action {n} (Rename) keeps nothing of the old name. If several files get the same name, the run stops. "
    "Add {file.stem} to keep part of each name.",
    Fixed("Action {n} (Rename) has nothing from the original file name in it. If several files resolve to "
          "the same name the run stops rather than numbering them; add {file.stem} to keep part of each "
          "file's own name.")};
// The rule can be well formed and still find nothing, for example when it asks for names ending in
// .crdownload. Hence a warning, with the endings named.
inline constexpr Phrase kUnfinishedStay{
    "rules.unfinished_stay",
    "Quorva leaves unfinished downloads alone (.part, .crdownload, .tmp), so this rule won’t find them."};
// The value “invoice, receipt” is searched for with its comma and blank, so “invoice.pdf” does not
// match it. Two conditions in a group with the operator “ANY” do what such a list is mostly meant
// to do.
inline constexpr Phrase kIsOneText{"rules.is_one_text",
                                   "“{value}” is looked for as one text, with its commas. If you mean "
                                   "several, add a condition for each, and "
                                   "choose whether any or all of them must match."};

// --- Of a condition, when its comparison is made ---

inline constexpr Phrase kNoSize{"rules.no_size", "'{value}' is not a size such as 500 KB or 10 MB."};
// Like its neighbours, it says only what is wrong with the value, not where. kConditionFails puts
// the place and the field in front.
inline constexpr Phrase kNoNumber{"rules.no_number", "'{value}' is not a number."};
// The three examples show three grains, a day, a month and a year, so “2024-06” is a full answer
// and not half a date.
inline constexpr Phrase kNoDate{"rules.no_date",
                                "'{value}' is not a date such as 2024-06-09, 2024-06 or 2024."};
// An age is a number with a unit, counted in time passed, as opposed to the calendar dates of
// kNoDate.
inline constexpr Phrase kNoAge{"rules.no_age",
                               "'{value}' is not an age such as 30 days, 2 weeks or 6 months."};
inline constexpr Phrase kNoYear{"rules.no_year", "'{value}' is not a year such as 2024."};
// The range counts from 1, so 0 is as wrong as 13.
inline constexpr Phrase kNoMonth{"rules.no_month", "'{value}' is not a month from 1 to 12."};
inline constexpr Phrase kNoDay{"rules.no_day", "'{value}' is not a day from 1 to 31."};
// Both a broad type such as “image” and an exact one such as “image/jpeg” are accepted forms,
// hence the two examples.
inline constexpr Phrase kNoType{"rules.no_type", "'{value}' is not a type such as image or image/jpeg."};
inline constexpr Phrase kNoOrientation{"rules.no_orientation",
                                       "'{value}' is not one of vertical, horizontal and square."};
// A value such as “2024/report” could match no file name, since “/” parts folders. The message
// says so, where a comparison would merely find nothing.
inline constexpr Phrase kNoFileName{"rules.no_file_name",
                                    "'{value}' is not in any name, since names have no /."};
// {value} is the whole text with both ends, parted by a comma. “5 MB” is a good size, yet no pair,
// and so belongs here and not under kNoSize.
inline constexpr Phrase kNoSizes{"rules.no_sizes",
                                 "'{value}' is not a pair of sizes such as 1.2 MB, 3.4 MB."};
inline constexpr Phrase kNoNumbers{"rules.no_numbers", "'{value}' is not a pair of numbers."};
inline constexpr Phrase kNoDates{"rules.no_dates", "'{value}' is not a pair of dates."};
// {cause} stands in parentheses inside the sentence, so it should be a short remark without a full
// stop, unlike the {cause} of kConditionFails.
inline constexpr Phrase kBadPattern{"rules.bad_pattern", "The pattern '{pattern}' is not valid ({cause})."};
// The pattern is valid, but takes too long to match, which depends on the text it meets; so the
// trouble may show only when the rule runs. The sentence already says that nothing was changed: as
// the {cause} of kConditionsFail it would say so twice.
inline constexpr Phrase kSlowPattern{
    "rules.slow_pattern",
    "The pattern '{pattern}' takes too long. Make it simpler. This rule changed nothing.",
    Fixed("The pattern '{pattern}' takes too long. Make it simpler. Nothing was changed.")};
// Both words are known here, but they do not go together. An unknown word has kUnknownField or
// kUnknownComparator.
inline constexpr Phrase kComparatorMisfits{"rules.comparator_misfits",
                                           "“{comparator}” doesn’t work with {field}.",
                                           Fixed("Comparator '{comparator}' is not supported on {field}.")};
// Shows the field and the comparator together, since the pair is what could not be read, and
// either may be the cause.
inline constexpr Phrase kUnreadableCondition{
    "rules.unreadable_condition", "This version of Quorva can't read the condition '{field} {comparator}'."};
// Adds the outcome to a cause that is a whole sentence: “'abc' is not a number. This rule changed
// nothing.”
inline constexpr Phrase kConditionsFail{"rules.conditions_fail", "{cause} This rule changed nothing.",
                                        Fixed("{cause} Nothing was changed.")};

// --- Of an action, for all files ---

inline constexpr Phrase kUnrunnableAction{
    "rules.unrunnable_action",
    "Quorva can’t run the action “{type}”. Edit the rule, and replace it with Move, Rename or Tag.",
    Fixed("'{type}' is not an action Quorva can run (it runs Move, Rename and Tag). Edit the automation and "
          "replace this action.")};
// People read the same words in kDestinationEmpty. The keys and the fixed texts differ, so a log
// still tells a parameter that is missing from one that came out empty.
inline constexpr Phrase kNoDestination{"rules.no_destination", "The move has no destination folder.",
                                       Fixed("MOVE action missing destination param")};
// The fixed text names the parameters new_name and pattern, which whoever writes the rule as JSON
// has to set; the text for people describes them instead.
inline constexpr Phrase kNoPattern{"rules.no_pattern", "The rename has neither a pattern nor a text to find.",
                                   Fixed("RENAME action missing new_name/pattern param")};
// The parameter is absent. When it is there but holds no tag, kTagsEmpty applies, with the same
// words for people and another fixed text.
inline constexpr Phrase kTagsMissing{"rules.tags_missing", "No tag is named.",
                                     Fixed("TAG action missing 'tags' param")};
// For a value of the wrong kind, such as a number. An array of tags and one text with commas,
// “tax, 2024”, are the two forms that can be read.
inline constexpr Phrase kTagsUnreadable{"rules.tags_unreadable", "The tags can’t be read.",
                                        Fixed("TAG 'tags' must be an array or comma-separated string")};
inline constexpr Phrase kTagsEmpty{"rules.tags_empty", "No tag is named.",
                                   Fixed("TAG action 'tags' is empty")};
// The fixed text begins in lower case and has no full stop, because it continues the fixed
// sentence of kFindReplaceFails.
inline constexpr Phrase kBadFindText{"rules.bad_find_text",
                                     "The text to find, “{find}”, is not a valid pattern ({cause}).",
                                     Fixed("find text '{find}' is not a valid pattern ({cause})")};
// The dollar sign is plain text and {group} is filled in, so group 2 reads “$2”. With one pair of
// parentheses the first wording fits: “has only 1 part”. The second puts the number last and so
// reads well for 0 as for 3.
inline constexpr Phrase kNoSuchGroup{
    "rules.no_such_group",
    "“Replace with” uses ${group}, but the text to find has only {count} part in parentheses.",
    "“Replace with” uses ${group}, but the number of parts in parentheses in the text to find is {count}.",
    Fixed("replace text uses ${group} but the find text has {count} group in parentheses",
          "replace text uses ${group} but the find text has {count} groups in parentheses")};
// What is put in becomes part of a file name, where a “/” would name a folder. Sorting into
// folders is left to Move.
inline constexpr Phrase kReplaceHasFolder{
    "rules.replace_has_folder",
    "“Replace with” can’t contain / or \\. To put files in a folder, add a Move action.",
    Fixed("replace text cannot contain / or \\. To put files in a folder, add a Move action.")};

// --- Of an action, for one file ---

inline constexpr Phrase kUnknownVariable{
    "rules.unknown_variable",
    "Quorva doesn’t know the variable {variable}. It knows {file.name}, {file.extension} and "
    "{file.created.year}, for example.",
    Fixed("'{variable}' is not a variable Quorva knows. Supported: {supported}")};
// The variable is known, but this file lacks a value, as a photo without a place lacks
// {file.exif.city}. {example} shows the variable with a fallback: “{file.exif.city|Unknown}”.
inline constexpr Phrase kVariableEmpty{
    "rules.variable_empty",
    "'{variable}' has no value for this file. Add a fallback like {example} to use a default when it is "
    "missing."};
// For a chain such as “{file.exif.datetime.year|file.created.year}” in which no part has a value.
// The advice asks for a final text, since another variable at the end could be empty as well.
inline constexpr Phrase kVariablesEmpty{"rules.variables_empty",
                                        "None of {variables} has a value for this file. Add a final text "
                                        "fallback like {example} to use a default "
                                        "when they are all missing."};
// {kind} is the bare kind, “organization” for “{entity.organization}”. With a fallback, as in
// “{entity.organization|Unsorted}”, the rule does name something to use, and this sentence would
// be untrue.
inline constexpr Phrase kNoEntity{
    "rules.no_entity", "Quorva found no “{kind}” in this file, and the rule names nothing to use instead.",
    Fixed("No '{kind}' entity found for file and no fallback specified")};
// {variable} is a token such as “{DOCUMENTS}”. The fixed text needs {folder} as well, so both must
// be given even though people see only the first.
inline constexpr Phrase kNoSpecialFolder{
    "rules.no_special_folder", "{variable} stands for a folder that this computer doesn’t have.",
    Fixed("'{variable}' could not be resolved: this computer has no {folder} folder")};

inline constexpr Phrase kNoHomeFolder{"rules.no_home_folder", "Your home folder can’t be found.",
                                      Fixed("Could not determine home directory")};
inline constexpr Phrase kDestinationEmpty{"rules.destination_empty", "The move has no destination folder.",
                                          Fixed("MOVE destination is empty")};
// {folder} is the destination with what is still in braces, so that the reader can see which part
// is left. Braces alone do not prove an error: for parse_destination(), “Mc {Donald}” counts as
// written when the disk has such a folder.
inline constexpr Phrase kDestinationUnfilled{
    "rules.destination_unfilled",
    "The destination folder “{folder}” has a variable that could not be filled in.",
    Fixed("MOVE destination contains unresolved template variables: '{folder}'")};
// Means the top itself, “/”. A folder below it, such as “/Archive”, is another matter.
inline constexpr Phrase kDestinationIsDisk{
    "rules.destination_is_disk", "Files can’t be moved to the top of the disk (/). Choose a folder.",
    Fixed("MOVE destination is filesystem root — refusing to move files to /")};
// For a path such as “C:\Archive”, which has_drive_letter() describes. Where paths begin with “/”,
// those same letters could be a plain folder name, so the mistake would not show by itself.
inline constexpr Phrase kDestinationOnDrive{
    "rules.destination_on_drive",
    "The destination folder “{folder}” begins with the letter of a drive. This computer has no such drives.",
    Fixed("MOVE destination '{folder}' names a drive, which this computer does not have")};

// Can come from find and replace, too: when the text to find is the whole name and nothing is put
// in its place, no name remains.
inline constexpr Phrase kNewNameEmpty{"rules.new_name_empty", "Nothing would be left of the name.",
                                      Fixed("RENAME new_name is empty")};
// Shows the finished {name}, not the pattern, because it belongs to one file.
inline constexpr Phrase kNewNameHasFolder{"rules.new_name_has_folder",
                                          "The new name “{name}” contains / or \\.",
                                          Fixed("RENAME new_name contains path separators: '{name}'")};
// The counterpart of kDestinationUnfilled for a rename. Without such a refusal, a file could end
// up with braces in its name.
inline constexpr Phrase kNewNameUnfilled{
    "rules.new_name_unfilled", "The new name “{name}” has a variable that could not be filled in.",
    Fixed("RENAME new_name contains unresolved template variables: '{name}'")};

// Lists the phrases declared above, so a new one must be added by hand; the compiler does not
// notice one that is left out. The order is that of the declarations, except that kNoValue stands
// after kNoAge.
inline constexpr Phrase kRuleProblems[] = {kMoveKind,
                                           kRenameKind,
                                           kTagKind,
                                           kRenamePattern,
                                           kConditionPlace,
                                           kGroupedPlace,
                                           kRuleRefused,
                                           kSeveralProblems,
                                           kUnknownField,
                                           kUnknownComparator,
                                           kLacksValue,
                                           kConditionFails,
                                           kNeedsDestination,
                                           kNeedsPattern,
                                           kPatternHasFolder,
                                           kFindReplaceFails,
                                           kTagFails,
                                           kTagHasVariable,
                                           kUnknownVariables,
                                           kUnknownAction,
                                           kSquareBrackets,
                                           kHasNoActions,
                                           kHasNoConditions,
                                           kConditionsTakeAll,
                                           kUsesEntities,
                                           kUnknownEntityKinds,
                                           kDropsName,
                                           kUnfinishedStay,
                                           kIsOneText,
                                           kNoSize,
                                           kNoNumber,
                                           kNoDate,
                                           kNoAge,
                                           kNoValue,
                                           kNoYear,
                                           kNoMonth,
                                           kNoDay,
                                           kNoType,
                                           kNoOrientation,
                                           kNoFileName,
                                           kNoSizes,
                                           kNoNumbers,
                                           kNoDates,
                                           kBadPattern,
                                           kSlowPattern,
                                           kComparatorMisfits,
                                           kUnreadableCondition,
                                           kConditionsFail,
                                           kUnrunnableAction,
                                           kNoDestination,
                                           kNoPattern,
                                           kTagsMissing,
                                           kTagsUnreadable,
                                           kTagsEmpty,
                                           kBadFindText,
                                           kNoSuchGroup,
                                           kReplaceHasFolder,
                                           kUnknownVariable,
                                           kVariableEmpty,
                                           kVariablesEmpty,
                                           kNoEntity,
                                           kNoSpecialFolder,
                                           kNoHomeFolder,
                                           kDestinationEmpty,
                                           kDestinationUnfilled,
                                           kDestinationIsDisk,
                                           kDestinationOnDrive,
                                           kNewNameEmpty,
                                           kNewNameHasFolder,
                                           kNewNameUnfilled};

}  // namespace quorva::rules
