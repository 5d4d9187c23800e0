// What Quorva's service says of its integrations with Clio, Google Drive and Zotero. It sends each phrase
// with its answer, as those of net/refusals.h.
#pragma once

#include "base/phrase.h"

namespace quorva::refusals {

// What the catalog says of each:
inline constexpr Phrase kAboutClio{
    "integration.about_clio",
    "Match documents to your firm's matters, review each one, and upload them to Clio."};
// Nothing is refused by these three descriptions, though they share the namespace. This one
// promises a plan beforehand and an undo afterwards, so its words stay true only while a sort
// offers both.
inline constexpr Phrase kAboutDrive{
    "integration.about_drive",
    "Sort a folder in Google Drive where it is. You see the plan first, and can undo it."};
inline constexpr Phrase kAboutZotero{
    "integration.about_zotero",
    "File a folder of PDF papers into your Zotero collections, each with its citation."};

// Connecting:
inline constexpr Phrase kSetUpHere{
    "integration.set_up_here",
    "{name} must be set up once before you can connect it.\n"
    "1. Register an OAuth client at {maker} with the redirect address {address}\n"
    "2. Put its id and secret into {file}:\n{example}"};
// The same two steps as kSetUpHere, for a person who may not be able to reach the service's files.
// It names settings.json in plain words and offers asking whoever runs the service, so it has no
// {file} to fill in, only {name}, {maker}, {address} and {example}. The example starts on a line
// of its own and may run over several.
inline constexpr Phrase kSetUpAtService{
    "integration.set_up_at_service",
    "{name} must be set up once before you can connect it.\n"
    "1. Register an OAuth client at {maker} with the redirect address {address}\n"
    "2. Put its id and secret into settings.json in the folder of Quorva's service, or ask whoever runs "
    "it:\n{example}"};
// For a file that is there but does not parse. The words blame the JSON, so they do not fit a file
// that is absent or cannot be opened.
inline constexpr Phrase kSettingsUnreadable{"integration.settings_unreadable",
                                            "{name} must be set up once before you can connect it. But "
                                            "{file} cannot be read, because it is not valid "
                                            "JSON. Correct it first."};
// Here the service's own registration is turned down, not the person's sign-in. Connecting again
// changes nothing until settings.json does.
inline constexpr Phrase kClientRefused{
    "integration.client_refused",
    "{maker} does not accept the client_id and client_secret in settings.json."};
inline constexpr Phrase kOnlyUsRegion{"integration.only_us", "Only Clio's region US can be connected."};
inline constexpr Phrase kDriveNotAllowed{
    "integration.drive_not_allowed",
    "Quorva was not allowed to see your Drive. Connect again, and leave its box ticked."};
// Names no service, unlike kAccessEnded, so it only makes sense where the person already sees
// which connection is meant.
inline constexpr Phrase kConnectAgain{"integration.connect_again",
                                      "The sign-in is no longer good. Please connect again."};
// One text for two cases, a second use and a late one. The ten minutes are written out, so a
// different lifetime needs different words here.
inline constexpr Phrase kSpentLink{"integration.spent_link",
                                   "This link was used before, or is more than ten minutes old."};
inline constexpr Phrase kNoConnection{"integration.no_connection", "There is no such connection."};

// All that work in an outside service:
inline constexpr Phrase kNotConnected{"integration.not_connected", "{name} is not connected."};
// The identifier says needs_reauth where the constant says kAccessEnded; a search for one does not
// find the other. In contrast to kNotConnected, there was a connection before.
inline constexpr Phrase kAccessEnded{
    "integration.needs_reauth",
    "Quorva's access to {name} has ended. Please reconnect it under Integrations."};
// {cause} stands in brackets inside the sentence, so it has to be a fragment: small first letter,
// no full stop. With kConnectionLost from net/line_failures.h it reads "Zotero did not answer (the
// connection was lost)."
inline constexpr Phrase kOutsideSilent{"integration.silent", "{name} did not answer ({cause})."};
// A fragment, not a sentence: it has the form that {cause} in kOutsideSilent needs, as in "Clio
// did not answer (what came cannot be read)."
inline constexpr Phrase kOutsideUnreadable{"integration.unreadable", "what came cannot be read"};
// {words} is what the service itself said. The curly quotation marks set it apart from Quorva's
// words, and no full stop is added after it.
inline constexpr Phrase kOutsideRefuses{"integration.refuses", "{name} says: “{words}”"};

// Clio:
inline constexpr Phrase kNotFromClio{
    "integration.not_from_clio",
    "Press \"Open in Quorva\" on the matter in Clio again. That needs the same Clio user to be connected "
    "under Integrations in Quorva."};

// Google Drive:
inline constexpr Phrase kPickerTooOld{
    "drive.picker_too_old", "This page was good for ten minutes. In Quorva, press \"Sort a folder\" again."};
inline constexpr Phrase kNoDriveFolder{"drive.no_folder", "There is no such folder in My Drive."};
inline constexpr Phrase kTellHowToSort{"drive.tell_how", "Tell Quorva how to organize the folder first."};
// Guards a sort against being carried on with another account: {user} is the one whose Drive it
// was planned for, not the one connected at the moment.
inline constexpr Phrase kOtherDrive{"drive.other_drive",
                                    "This sort belongs to the Drive of {user}, which is not connected now."};
inline constexpr Phrase kNoDriveSort{"drive.no_sort", "There is no such sort."};
inline constexpr Phrase kDriveSortUndone{"drive.sort_undone",
                                         "This sort was undone. Preview the folder again to sort it."};
inline constexpr Phrase kDriveSortNotApplied{"drive.not_applied", "This sort was never applied."};
// {cause} opens this text and another sentence follows, so it must be a whole sentence with its
// full stop, not a fragment as in kOutsideSilent. A filled kOutsideSilent fits: "Google Drive did
// not answer (the connection was lost). Some files may have moved." Applying again must therefore
// cope with files that have moved already.
inline constexpr Phrase kDriveLostWhileSorting{
    "drive.lost_while_sorting",
    "{cause} Some files may have moved. Apply again to do the rest, or undo the sort."};
// The counterpart for an undo that broke off, with the same kind of {cause}. It tells the person
// to undo again, so a half undone sort must still accept that.
inline constexpr Phrase kDriveLostWhileUndoing{
    "drive.lost_while_undoing", "{cause} Some files may be back. Undo again to bring back the rest."};
// A refusal: the person's own instructions need a model, and none is there. kSortedWithoutModel,
// further down, instead goes with a plan that was made all the same. The quoted names are those of
// the two sorts that work without a model, and have to change with them.
inline constexpr Phrase kOnlySimpleSorts{
    "drive.only_simple_sorts",
    "Without a language model only \"Sort by file type\" and \"Sort by date\" are understood. To sort by "
    "your "
    "own instructions, start Ollama or LM Studio where Quorva's service runs."};
// Says that nothing was moved, so it is true only before the first file moves. After that,
// kDriveLostWhileSorting is the kind of text that fits.
inline constexpr Phrase kNoUsablePlan{
    "drive.no_usable_plan",
    "The language model gave no usable plan. Nothing was moved. Try again, or choose another model."};
// Two wordings: the first for a count of one, the second for more. The first says "its first file"
// and has no {count}, so a translation can't rely on the number being in both.
inline constexpr Phrase kDriveFolderTooLarge{
    "drive.too_large",
    "This folder is too large for one sort. The plan is about its first file; sort it again "
    "for the rest.",
    "This folder is too large for one sort. The plan is about its first {count} files; sort it again for the "
    "rest."};
// Both wordings carry {count}, and the second sentence changes with it: "1 of the files. It stays
// where it is" but "3 of the files. They stay where they are".
inline constexpr Phrase kNoPlaceForSome{
    "drive.no_place_for_some",
    "The language model found no place for {count} of the files. It stays where it is.",
    "The language model found no place for {count} of the files. They stay where they are."};
inline constexpr Phrase kSortedWithoutModel{
    "drive.sorted_without_model",
    "No language model answered, so files are grouped by type and date. To sort by your own instructions, "
    "start Ollama or LM Studio where Quorva's service runs."};
inline constexpr Phrase kNothingToMove{"drive.nothing_to_move", "There are no files to move in this folder."};

// Zotero:
inline constexpr Phrase kUnknownZoteroKey{
    "zotero.unknown_key", "Zotero does not know this key. Copy it again from Zotero's key page."};
inline constexpr Phrase kZoteroKeyReadsOnly{
    "zotero.key_reads_only", "This key may not write to your library. Make one with write access."};
// {count} is in minutes. A pause that is given in seconds has to be converted first, and a count
// of 0 would read oddly.
inline constexpr Phrase kZoteroPause{"zotero.pause",
                                     "Zotero asks for a pause. Please try again in {count} minute.",
                                     "Zotero asks for a pause. Please try again in {count} minutes."};
// States both ends of the range, so it answers an empty choice as well as one with more than
// {most} papers.
inline constexpr Phrase kPapersInOneSort{"zotero.papers_in_one_sort", "One sort takes 1 to {most} papers."};
inline constexpr Phrase kCollectionGone{"zotero.collection_gone",
                                        "This collection is no longer in your Zotero library."};
inline constexpr Phrase kOtherLibrary{"zotero.other_library",
                                      "This plan was made for another Zotero library."};
inline constexpr Phrase kNoZoteroPlan{"zotero.no_plan", "There is no such plan."};
// {cause} is a whole sentence here too, as in kDriveLostWhileSorting. The text promises that a
// second press adds only what is missing, so creating must skip the papers that arrived the first
// time, or they would be there twice.
inline constexpr Phrase kZoteroLost{
    "zotero.lost",
    "{cause} Some papers may be there. Press \"Create in Zotero\" again: that adds only what is missing."};
// For a model that gave no answer at all: every paper takes the fallback. When only some went
// unanswered, kPapersUnread gives their number.
inline constexpr Phrase kPapersWithoutModel{"zotero.without_model",
                                            "No language model answered, so all papers go into the chosen "
                                            "collection, with the file's name as title."};
inline constexpr Phrase kPapersUnread{"zotero.unread",
                                      "The language model gave no answer for {count} of the papers. It goes "
                                      "into the chosen collection, with the "
                                      "file's name as title.",
                                      "The language model gave no answer for {count} of the papers. They go "
                                      "into the chosen collection, with the "
                                      "file's name as title."};

// The board of wishes:
inline constexpr Phrase kWishNameLength{"integration.wish_name_length", "A name has 1 to {most} characters."};
inline constexpr Phrase kNoWish{"integration.no_wish", "There is no such request."};

// Each phrase above is listed here once, in the order of its declaration. The list is kept by
// hand: a new phrase compiles without being added, and whatever walks this array would then not
// know it. The elements are copies, so the array has to stand below the phrases it names.
inline constexpr Phrase kIntegrationRefusals[] = {
    kAboutClio,
    kAboutDrive,
    kAboutZotero,
    kSetUpHere,
    kSetUpAtService,
    kSettingsUnreadable,
    kClientRefused,
    kOnlyUsRegion,
    kDriveNotAllowed,
    kConnectAgain,
    kSpentLink,
    kNoConnection,
    kNotConnected,
    kAccessEnded,
    kOutsideSilent,
    kOutsideUnreadable,
    kOutsideRefuses,
    kNotFromClio,
    kPickerTooOld,
    kNoDriveFolder,
    kTellHowToSort,
    kOtherDrive,
    kNoDriveSort,
    kDriveSortUndone,
    kDriveSortNotApplied,
    kDriveLostWhileSorting,
    kDriveLostWhileUndoing,
    kOnlySimpleSorts,
    kNoUsablePlan,
    kDriveFolderTooLarge,
    kNoPlaceForSome,
    kSortedWithoutModel,
    kNothingToMove,
    kUnknownZoteroKey,
    kZoteroKeyReadsOnly,
    kZoteroPause,
    kPapersInOneSort,
    kCollectionGone,
    kOtherLibrary,
    kNoZoteroPlan,
    kZoteroLost,
    kPapersWithoutModel,
    kPapersUnread,
    kWishNameLength,
    kNoWish,
};

}  // namespace quorva::refusals
