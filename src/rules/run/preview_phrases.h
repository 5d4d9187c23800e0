// The lines of a preview.
#pragma once

#include "base/phrase.h"

namespace quorva::rules {

// --- What becomes of a file ---

inline constexpr Phrase kWouldMove{"rules.would_move", "Move {name} to {folder}"};
// Both are bare names; describe_step() cuts off the folders.
inline constexpr Phrase kWouldRename{"rules.would_rename", "Rename {name} to {new_name}"};
// `count` is that of the tags.
inline constexpr Phrase kWouldAddTags{"rules.would_add_tags", "Add the tag {tags} to {name}",
                                      "Add the tags {tags} to {name}",
                                      Fixed("Add tag {tags} on {name}", "Add tags {tags} on {name}")};
inline constexpr Phrase kWouldRemoveTags{
    "rules.would_remove_tags", "Remove the tag {tags} from {name}", "Remove the tags {tags} from {name}",
    Fixed("Remove tag {tags} on {name}", "Remove tags {tags} on {name}")};
// One form is enough: "the tags" are those the file has now, whatever the number of new ones.
inline constexpr Phrase kWouldReplaceTags{"rules.would_replace_tags",
                                          "Replace the tags of {name} with {tags}",
                                          Fixed("Replace tags with {tags} on {name}")};
// For an empty list of tags, which describe_tags() checks before it looks at the mode: to replace
// the tags with none is to remove them.
inline constexpr Phrase kWouldDropTags{"rules.would_drop_tags", "Remove all tags from {name}",
                                       Fixed("Replace tags with on {name}")};
// {tags} is the list so far, from the third tag on itself a sentence of this phrase: "a, b" and
// "c" give "a, b, c".
inline constexpr Phrase kMoreTags{"rules.more_tags", "{tags}, {tag}"};

// Takes a reason that is known only from the plan. The other skipping phrases carry theirs in the
// text and need no parameters.
inline constexpr Phrase kSkipped{"rules.skipped", "Skipped: {reason}"};
// reason_to_skip() looks for this first, so it hides any other reason.
inline constexpr Phrase kSkippedOwnOutput{"rules.skipped_own_output",
                                          "Skipped: this rule has already dealt with this file",
                                          Fixed("Skipped: this automation already processed this file")};
// Takes precedence over kSkippedSameName.
inline constexpr Phrase kSkippedNothingFound{"rules.skipped_nothing_found",
                                             "Skipped: the text to find is not in this name"};
// Left for a rename that did not miss its text and still yields the same name, such as one that
// replaces "draft" by "draft".
inline constexpr Phrase kSkippedSameName{"rules.skipped_same_name",
                                         "Skipped: the new name is the same as the current one"};
// What kSkippedSameName is for a rename, this is for a move: the step begins and ends at the same
// path.
inline constexpr Phrase kSkippedSameFolder{"rules.skipped_same_folder",
                                           "Skipped: the file is already in this folder"};
inline constexpr Phrase kSkippedSameTags{"rules.skipped_same_tags",
                                         "Skipped: the tags of this file stay as they are"};
// Given also to files that have no part in the collision, since the rule is refused as a whole.
// Rows that were skipped already keep their own reason.
inline constexpr Phrase kSkippedWithAll{"rules.skipped_with_all",
                                        "Skipped: several files would get the same name"};

// --- Notes ---

inline constexpr Phrase kPreviewOfTurnedOff{
    "rules.preview_of_turned_off",
    "This rule is turned off. The preview shows what it would do; it won’t run until you turn it on.",
    Fixed("This automation is turned off. The preview shows what it would do once it is turned on; it will "
          "not run until then.")};
inline constexpr Phrase kTakesEveryFile{
    "rules.takes_every_file", "This rule has no conditions, so it applies to every file in the folder.",
    Fixed("This automation has no conditions, so it applies to every file in the folder.")};
// One text uses the name and the other the whole path, so note_choice() has to pass both.
inline constexpr Phrase kFileNotRead{"rules.file_not_read", "{name}: {reason}",
                                     Fixed("Could not read {file}: {reason}")};
// {total} counts the files that were read for their text, not all that were given: it can say 3 of
// 10 where 50 were given.
inline constexpr Phrase kWithoutText{
    "rules.without_text",
    "{files} of {total} files have no text that Quorva can read, so conditions on their content can’t match "
    "them. Scans and pictures are read while text recognition (OCR) is on."};
// Here {total} is the number of files given, those left out included. The pattern is shown
// trimmed.
inline constexpr Phrase kOutOfPattern{
    "rules.out_of_pattern",
    "{files} of {total} files don’t fit this rule’s file pattern ({pattern}) and were left out.",
    Fixed("{files} of {total} files are outside this automation's file pattern ({pattern}) and were not "
          "considered.")};
// {total} is the number of files that the rule matched, as it is in kStillReading.
inline constexpr Phrase kWithoutEntities{
    "rules.without_entities",
    "Quorva has found no people, companies or topics in {files} of {total} files, so it can’t use them for "
    "names and folders.",
    Fixed("{files} of {total} files have no Knowledge Graph data. Entity template variables ({entity.*}) "
          "will not resolve for these files. Index the files in a Space with KG enabled to use content-based "
          "sorting.")};
// Takes the place of kWithoutEntities, with the same counts, when one of the matched files lies in
// a folder whose reading has begun.
inline constexpr Phrase kStillReading{
    "rules.still_reading",
    "Quorva is still reading this folder. Until it has finished, people, companies and topics are missing "
    "for {files} of {total} files."};
// For an action without a kind, and for a failure that is not marked as unfilled.
inline constexpr Phrase kInvalidAction{"rules.invalid_action", "{name}: {reason}",
                                       Fixed("INVALID action {action} on {file}: {reason}")};
// Reads like kInvalidAction in its first text but has a code of its own, which keeps the two
// apart.
inline constexpr Phrase kUnfilledAction{
    "rules.unfilled_action", "{name}: {reason}",
    Fixed("Template resolution failed for {action} action on {file}: {reason}")};
// Checked before kNoNameChanges, so it is the one told when every rename misses its text.
inline constexpr Phrase kNoNameHasText{"rules.no_name_has_text",
                                       "This rename would not change any file names: none of the {files} "
                                       "matched files contain the text it looks "
                                       "for."};
// Misses count here as well, so a mix of names without the text and names that come out the same
// leads to this note.
inline constexpr Phrase kNoNameChanges{
    "rules.no_name_changes",
    "This rename would not change any file names: each of the {files} matched files would keep the name it "
    "has. Check the rename pattern and the text to find."};
// Told only if some rename did find its text and the two notes above don't apply. {total} is the
// number of renames.
inline constexpr Phrase kSomeNamesLackText{
    "rules.some_names_lack_text",
    "{files} of {total} files do not contain the text this rename looks for and keep their names."};

// --- How often each condition held ---

inline constexpr Phrase kConditionGroup{"rules.condition_group", "Group {n}", Fixed("Group {n}")};
inline constexpr Phrase kNoTags{"rules.no_tags", "(no tags)"};

// Holds each phrase defined above, though not in the same order. A new phrase has to be entered
// here by hand.
inline constexpr Phrase kPreviewPhrases[] = {
    kWouldMove,        kWouldRename,         kWouldAddTags,      kWouldRemoveTags,
    kWouldReplaceTags, kWouldDropTags,       kMoreTags,          kSkipped,
    kSkippedOwnOutput, kSkippedNothingFound, kSkippedSameName,   kPreviewOfTurnedOff,
    kTakesEveryFile,   kFileNotRead,         kWithoutText,       kOutOfPattern,
    kWithoutEntities,  kStillReading,        kInvalidAction,     kUnfilledAction,
    kNoNameHasText,    kNoNameChanges,       kSomeNamesLackText, kSkippedSameFolder,
    kSkippedSameTags,  kSkippedWithAll,      kConditionGroup,    kNoTags};

}  // namespace quorva::rules
