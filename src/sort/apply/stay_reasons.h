// Why files and folders stay that a person wanted to move or rename, and how such a run has ended. What a
// plan says of its files beforehand is in sort/plan/reasons.h.
#pragma once

#include "base/phrase.h"

namespace quorva {

// --- The whole run: ApplyError ---

inline constexpr Phrase kApplyDenied{"apply.denied", "{place}: {cause}",
                                     Fixed("permission denied at {place}: {cause}")};
// The first wording leaves the cause out and the second names it, so `cause` is needed although
// one of the texts does without.
inline constexpr Phrase kApplyNotFound{"apply.not_found", "{place} is no longer there.",
                                       Fixed("not found at {place}: {cause}")};
// Reads like kApplyDenied in the first wording. Only the key and the second wording tell the two
// apart.
inline constexpr Phrase kApplyIoFailed{"apply.io_failed", "{place}: {cause}",
                                       Fixed("io error at {place}: {cause}")};
// Says that nothing was moved, so it is true only as long as the backup comes before the first
// move.
inline constexpr Phrase kApplyNoBackup{"apply.no_backup",
                                       "No backup could be made, so nothing was moved: {cause}",
                                       Fixed("pre-sort backup failed, nothing was moved: {cause}")};
inline constexpr Phrase kApplyToNoFolder{"apply.no_folder", "{folder} is not a folder.",
                                         Fixed("Base path is not a directory: {folder}")};
// `{reason}` stands between "it is" and a full stop, so it has to be a noun phrase without an end
// mark: "a system folder" gives "it is a system folder."
inline constexpr Phrase kSortRefused{"apply.sort_refused",
                                     "Quorva doesn’t move files in {folder}: it is {reason}.",
                                     Fixed("Refusing to sort {folder} — it is {reason}.")};
// Shares its first wording with kSortRefused but has its own key, and its second wording speaks of
// items.
inline constexpr Phrase kMovesRefused{"apply.moves_refused",
                                      "Quorva doesn’t move files in {folder}: it is {reason}.",
                                      Fixed("Refusing to move items in {folder}: it is {reason}.")};
// Takes the same two facts as the refusals above, so one `reason` can serve all three.
inline constexpr Phrase kRenamesRefused{"apply.renames_refused",
                                        "Quorva doesn’t rename files in {folder}: it is {reason}.",
                                        Fixed("Refusing to rename files in {folder}: it is {reason}.")};
// Holds only if the record is written before the first move. The page is called Activity in the
// first wording and History in the second, here and in the other phrases that name it in both.
inline constexpr Phrase kMovesNotRecorded{
    "apply.moves_not_recorded",
    "These moves could not be recorded in Activity, so nothing was moved: {cause}",
    Fixed("Could not record these moves in History, so nothing was moved: {cause}")};
// Ends in the cause without a full stop, so the cause has to bring its own.
inline constexpr Phrase kRenamesNotRecorded{
    "apply.renames_not_recorded",
    "These new names could not be recorded in Activity, so nothing was renamed: {cause}",
    Fixed("Could not record these renames in History, so nothing was renamed: {cause}")};
// Has no facts to fill in. It doesn't say which file or folder is meant, and sends the person to
// the preview for that.
inline constexpr Phrase kOtherRootsThanAsked{
    "apply.other_roots",
    "A file would go into a folder that your instructions don’t name. Review the preview before applying.",
    Fixed(
        "A destination does not match the folder roots in your prompt. Review the preview before applying.")};

// --- A planned sort ---

inline constexpr Phrase kFileNotMoved{"sort.file_not_moved", "\"{file}\": {cause}"};
// Names the folder and not the file. As the cause in kFileNotMoved it would give: "a.pdf": "Links"
// leads out of the sorted folder.
inline constexpr Phrase kLeadsOutside{"sort.leads_outside", "\"{folder}\" leads out of the sorted folder"};
// This one and the next four phrases name the file themselves. As a cause in kFileNotMoved they
// would name it twice.
inline constexpr Phrase kMeantFileGone{"sort.file_gone", "\"{file}\": it is no longer there"};
inline constexpr Phrase kFileInPlace{"sort.file_in_place", "\"{file}\": it lies in the right place already"};
// The wording is wide enough for the three ways in which plan_row_move_pair arrives at kUnknown:
// several files could be meant, an earlier row has the file, or the new name comes out empty.
inline constexpr Phrase kFileUnclear{"sort.file_unclear",
                                     "\"{file}\": the plan doesn't say clearly what shall become of it"};
// Speaks of both directions, out of what is set aside and into it, so it is true of kSetAside and
// of kIntoReserved.
inline constexpr Phrase kFileSetAside{
    "sort.file_set_aside", "\"{file}\": what Quorva has set aside stays there, and no plan adds to it"};
// `{file}` is the one that stays, `{other}` the one that has the folder's name: "a.pdf": a file
// named "Bills" is in the way of the folder.
inline constexpr Phrase kFileInTheWay{"sort.file_in_the_way",
                                      "\"{file}\": a file named \"{other}\" is in the way of the folder"};

// How it has ended. Logs and other programs get a line with all figures, which here are facts.
inline constexpr Phrase kSortComplete{"sort.complete", "{count} file moved to its new location",
                                      "{count} files moved to their new locations",
                                      Fixed("{count} file was moved.", "{count} files were moved.")};
// One cause stands for all files, and the second wording says in its plural that it is the first
// file's. In the first wording the cause follows a full stop, so it has to read as a sentence of
// its own.
inline constexpr Phrase kSortWithFailures{
    "sort.with_failures", "{count} file couldn’t be moved. {cause}",
    "{count} files couldn’t be moved. {cause}",
    Fixed("{count} file could not be moved: {cause}",
          "{count} files could not be moved. The first of them: {cause}")};
// Here nothing had to go back, while kStoppedPutBack says that files did. put_back_stopped_run
// calls both cases whole, and `moved` being 0 tells them apart.
inline constexpr Phrase kStoppedEarly{"sort.stopped_early", "Sort stopped before any files were moved"};
// Speaks for the whole folder, so a single file left behind makes it untrue. kStoppedNotWhole has
// the figures for that case.
inline constexpr Phrase kStoppedPutBack{
    "sort.stopped_put_back", "Sort stopped. All moved files were put back; the folder is unchanged."};
// Speaks of changes and not of files, so it also fits when something other than single files was
// put back.
inline constexpr Phrase kStoppedPutBackEarlier{
    "sort.stopped_put_back_earlier",
    "Sort stopped. All earlier changes were put back; the folder is unchanged."};
// The figures are those of PutBack: `restored` 7 and `moved` 10 read "7 of 10 moved files were put
// back". With two numbers in it, the phrase has no separate singular.
inline constexpr Phrase kStoppedNotWhole{
    "sort.stopped_not_whole",
    "Sort stopped. {restored} of {moved} moved files were put back. The others are still in the sorted "
    "folders, and you can put them back from Activity.",
    Fixed("Sort stopped. {restored} of {moved} moved files were put back; the rest remain in the sorted "
          "folders and can be restored from History.")};
inline constexpr Phrase kStoppedEarlierNotWhole{
    "sort.stopped_earlier_not_whole",
    "Sort stopped. Some earlier changes could not be put back. Open Activity to finish Undo."};

// --- Chosen items: "\"a\" was not moved: it is no longer there." ---

inline constexpr Phrase kItemNotMoved{"item.not_moved", "\"{name}\" was not moved: {cause}"};
// The causes listed further down bring the full stop that is missing here: "a" was not renamed: it
// is not a file.
inline constexpr Phrase kItemNotRenamed{"item.not_renamed", "\"{name}\" was not renamed: {cause}"};
inline constexpr Phrase kItemMoveFailed{"item.move_failed", "\"{name}\" could not be moved: {cause}"};
// `{name}` is what the file is called and `{wish}` what it was to be called.
inline constexpr Phrase kItemRenameFailed{"item.rename_failed",
                                          "\"{name}\" could not be renamed to \"{wish}\": {cause}"};
// A notice and not a refusal: an item listed for "A" and then for "B" is meant for "A", and the
// second entry is passed over.
inline constexpr Phrase kListedTwiceToMove{
    "item.listed_twice_to_move",
    "\"{name}\" is listed more than once; only its first target folder was used."};
inline constexpr Phrase kListedTwiceToRename{
    "item.listed_twice_to_rename", "\"{name}\" is listed more than once; only its first new name was used."};
// Unlike after a stopped sort that was put back, the moved items are still in their new folders,
// and it is left to the person to undo that.
inline constexpr Phrase kStoppedMovesKept{
    "item.stopped_moves_kept",
    "Stopped. {count} item stayed in its new folder. Undo in Activity puts it back.",
    "Stopped. {count} items stayed in their new folders. Undo in Activity puts them back.",
    Fixed("Stopped. {count} item stayed in its new folder; Undo in History puts it back.",
          "Stopped. {count} items stayed in their new folders; Undo in History puts them back.")};
// Names and pronouns change along with the count, so singular and plural are whole texts in both
// wordings.
inline constexpr Phrase kStoppedRenamesKept{
    "item.stopped_renames_kept",
    "Stopped. {count} file kept its new name. Undo in Activity gives it its old name back.",
    "Stopped. {count} files kept their new names. Undo in Activity gives them their old names back.",
    Fixed("Stopped. {count} file kept its new name; Undo in History gives it its old name back.",
          "Stopped. {count} files kept their new names; Undo in History gives them their old names back.")};

// The `cause` of both:
inline constexpr Phrase kItemGone{"item.gone", "it is no longer there."};
inline constexpr Phrase kItemOutside{"item.outside", "it is not inside {folder}."};
inline constexpr Phrase kItemInPackage{
    "item.in_package",
    "it is inside a package or library that an app keeps as a single item (such as a Photos library)."};
// Doesn't quote the name, as that is the very thing that can't be shown.
inline constexpr Phrase kItemNameUnreadable{"item.name_unreadable", "its name cannot be read as text."};

// Of a move:
inline constexpr Phrase kItemIsLink{"item.is_link", "it is a link, not the item itself."};
inline constexpr Phrase kItemSetAside{"item.set_aside", "it belongs to what Quorva has set aside."};
// watched_reason picks this when the item itself is the Space's folder. It hands over the Space's
// name as well, which the text doesn't use.
inline constexpr Phrase kItemIsSpace{
    "item.is_space", "Quorva watches this folder. Move it from Folders instead.",
    Fixed("Quorva watches this folder as a Space. Move it from Folders instead.")};
// `{name}` is the Space's and not the item's: for the item /a with a Space "Work" on /a/w it is
// "Work".
inline constexpr Phrase kItemHoldsSpace{
    "item.holds_space", "Quorva watches a folder inside it (“{name}”). Move it from Folders instead.",
    Fixed("Quorva watches a folder inside it (\"{name}\") as a Space. Move it from Folders instead.")};
// `{name}` is that of the rule. watched_reason comes to this only if no Space is at or inside the
// item.
inline constexpr Phrase kItemIsAutomated{
    "item.is_automated", "the rule “{name}” watches this folder. Change the rule first.",
    Fixed("the automation \"{name}\" watches this folder. Change the automation first.")};
inline constexpr Phrase kItemHoldsAutomated{
    "item.holds_automated", "the rule “{name}” watches a folder inside it. Change the rule first.",
    Fixed("the automation \"{name}\" watches a folder inside it. Change the automation first.")};
inline constexpr Phrase kTargetMissing{"item.no_target", "no folder to move it to was given."};
inline constexpr Phrase kTargetOutside{"item.target_outside",
                                       "\"{folder}\" is not a folder inside the one being organized."};
inline constexpr Phrase kTargetUnusable{"item.target_unusable", "\"{folder}\" is not a usable folder name."};
inline constexpr Phrase kTargetHides{"item.target_hides",
                                     "\"{folder}\" starts with a dot, which would hide what goes in it."};
inline constexpr Phrase kTargetSetAside{"item.target_set_aside",
                                        "the folder \"{folder}\" is only for what Quorva itself sets aside."};
inline constexpr Phrase kTargetInPackage{
    "item.target_in_package",
    "the folder \"{folder}\" is inside a package or library that an app keeps as a single item."};
// Moving /a to /a/b would put a folder inside itself, which no file system can do.
inline constexpr Phrase kTargetInItself{"item.target_in_itself",
                                        "the folder \"{folder}\" is inside the folder being moved."};
// A taken name is a reason to stay here, while a planned sort can give the file a number.
inline constexpr Phrase kTargetHasName{"item.target_has_name",
                                       "\"{folder}\" already has an item named \"{name}\"."};
// `{name}` may be any step of the way: for the target "a/b", a file named "a" is already enough.
inline constexpr Phrase kFileOnTheWay{"item.file_on_the_way",
                                      "a file named \"{name}\" is in the way of the folder \"{folder}\"."};
inline constexpr Phrase kLinkOnTheWay{"item.link_on_the_way",
                                      "a link named \"{name}\" is in the way of the folder \"{folder}\"."};

// Of a new name:
inline constexpr Phrase kFileIsLink{"item.file_is_link",
                                    "it is a link to another file, not the file itself."};
inline constexpr Phrase kItemIsNoFile{"item.is_no_file", "it is not a file."};
inline constexpr Phrase kNewNameEmpty{"item.name_empty", "the new name is empty."};
// With a name such as "b/x.txt" the file would change its folder and not just its name.
inline constexpr Phrase kNewNameIsPath{"item.name_is_path", "\"{name}\" is not a plain file name."};
inline constexpr Phrase kNewNameUnusable{"item.name_unusable", "\"{name}\" is not a usable file name."};
inline constexpr Phrase kNewNameHides{"item.name_hides",
                                      "\"{name}\" starts with a dot, which would hide the file."};
inline constexpr Phrase kNewNameTaken{"item.name_taken", "\"{name}\" already exists in that folder."};
// Has no full stop, unlike the causes around it, so it also fits into the brackets of
// kStuckBetweenNames.
inline constexpr Phrase kNewNameJustTaken{"item.name_just_taken", "that name was taken in the meantime"};
// Three names are in play: the file has lost `{name}` without getting `{wish}`, and `{now}` is the
// one to look for on the disk.
inline constexpr Phrase kStuckBetweenNames{
    "item.stuck_between_names",
    "“{name}” could not be renamed to “{wish}” ({cause}) and is now called “{now}”. Undo in Activity gives "
    "it its old name back.",
    Fixed("\"{name}\" could not be renamed to \"{wish}\" ({cause}) and is now called \"{now}\". Undo in "
          "History gives it its old name back.")};

}  // namespace quorva
