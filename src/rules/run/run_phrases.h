// What stored rules and their runs tell people.
#pragma once

#include "base/phrase.h"

namespace quorva::rules {

// --- Of a stored rule ---

inline constexpr Phrase kRuleGone{"rules.gone", "This rule no longer exists.",
                                  Fixed("Rule not found: {rule}")};
inline constexpr Phrase kRulesNotRead{"rules.not_listed", "Quorva can’t read its database: {cause}",
                                      Fixed("Map: {cause}")};
inline constexpr Phrase kRuleNotRead{"rules.not_read", "Quorva can’t read its database: {cause}",
                                     Fixed("Rule not found: {rule}: {cause}")};
inline constexpr Phrase kRuleNotAdded{"rules.not_added", "Quorva can’t write to its database: {cause}",
                                      Fixed("Failed to insert rule: {cause}")};
inline constexpr Phrase kRuleNotChanged{"rules.not_changed", "Quorva can’t write to its database: {cause}",
                                        Fixed("Update failed: {cause}")};
inline constexpr Phrase kRuleNotDeleted{"rules.not_deleted", "Quorva can’t write to its database: {cause}",
                                        Fixed("Delete failed: {cause}")};

// --- Why a run doesn't begin ---

inline constexpr Phrase kRuleRuns{"rules.already_running",
                                  "This rule is already running. Wait for that run to finish before you "
                                  "start it again. Nothing was changed.",
                                  Fixed("This automation is already running. Wait for that run to finish "
                                        "before starting it again. Nothing was changed.")};
inline constexpr Phrase kFolderIsBusy{"rules.folder_busy",
                                      "Another rule is already running in this folder. Wait for it to "
                                      "finish, then run this one. Nothing was changed.",
                                      Fixed("Another automation is already running in this folder. Wait for "
                                            "it to finish, then run this one. Nothing was changed.")};
inline constexpr Phrase kTurnedOff{"rules.turned_off",
                                   "“{rule}” is turned off. Turn it on under Rules to run it.",
                                   Fixed("'{rule}' is turned off. Turn it on in Automations to run it.")};
inline constexpr Phrase kRunRefused{"rules.run_refused", "Rules change no files in {folder}: it is {reason}.",
                                    Fixed("Refusing to run this automation in {folder} — it is {reason}.")};
inline constexpr Phrase kPreviewRefused{
    "rules.preview_refused", "Rules change no files in {folder}: it is {reason}.",
    Fixed("Refusing to preview this automation in {folder} — it is {reason}.")};
inline constexpr Phrase kNamesCollide{
    "rules.names_collide",
    "This rule would rename {files} files in the same folder to '{name}'. They cannot all have that name, so "
    "they would end up numbered and their original names lost. Add something that differs per file, like "
    "{file.name} or {file.created.year}. This rule changes nothing.",
    Fixed("This rule would rename {files} files in the same folder to '{name}'. They cannot all have that "
          "name, so they would end up numbered and their original names lost. Add something that differs per "
          "file, like {file.name} or {file.created.year}. Nothing was changed.")};
inline constexpr Phrase kReplacedNamesCollide{
    "rules.replaced_names_collide",
    "What this rule replaces is all that tells {files} files in the same folder apart: each would be called "
    "'{name}', with a number. Let it replace less of their names. This rule changes nothing."};
inline constexpr Phrase kOfRule{"rules.of_rule", "{rule}: {cause}", Fixed("{cause}")};
inline constexpr Phrase kChangesMany{
    "rules.changes_many", "This rule would change {changed} of the {total} files here. Nothing was changed.",
    Fixed("This automation would change {changed} of the {total} files here. Nothing was changed.")};

// --- Of a run ---

inline constexpr Phrase kStoppedMidway{
    "rules.stopped_midway", "This run was stopped. Files that it had not reached are as they were."};
inline constexpr Phrase kFileGone{"rules.file_gone", "It is no longer there.",
                                  Fixed("File does not exist: {file}")};
inline constexpr Phrase kNoFile{"rules.no_file", "It is not an ordinary file.",
                                Fixed("Not a regular file: {file}")};
inline constexpr Phrase kNameIsNoText{
    "rules.name_is_no_text", "Its name is not valid text, so it stays where it is. Rename it first."};
inline constexpr Phrase kFileClosed{"rules.file_closed", "It can't be read, so it stays where it is."};

inline constexpr Phrase kRunPhrases[] = {kRuleGone,
                                         kRulesNotRead,
                                         kRuleNotRead,
                                         kRuleNotAdded,
                                         kRuleNotChanged,
                                         kRuleNotDeleted,
                                         kRuleRuns,
                                         kFolderIsBusy,
                                         kTurnedOff,
                                         kRunRefused,
                                         kPreviewRefused,
                                         kNamesCollide,
                                         kReplacedNamesCollide,
                                         kOfRule,
                                         kChangesMany,
                                         kStoppedMidway,
                                         kFileGone,
                                         kNoFile,
                                         kNameIsNoText,
                                         kFileClosed};

}  // namespace quorva::rules
