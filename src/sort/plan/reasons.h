// What a plan says to people: why a file stays where it is, and that no model made it.
#pragma once

#include "base/phrase.h"
#include "files/paths/sidecars.h"

namespace quorva {

// Models are asked to use the same words.
inline constexpr Phrase kAlreadyFiled{"sort.already_filed", "Already in the right place",
                                      Fixed("already filed")};
// Blames the name alone. Where the contents weren't read, kNoContent is the one that says so.
inline constexpr Phrase kNameIsUnclear{"sort.name_is_unclear", "Its name doesn't tell what it is",
                                       Fixed("name doesn't tell")};
// The model was asked and left the file out, unlike kNotMeant, where the wish itself leaves it
// out.
inline constexpr Phrase kNoAnswer{"sort.no_answer", "The model gave no answer for this file."};
inline constexpr Phrase kNotMeant{"sort.not_meant", "Your instructions are about other files."};
inline constexpr Phrase kUnseen{
    "sort.unseen", "Quorva can't see who or what is in a photo or video, so this was left where it is."};
inline constexpr Phrase kNoContent{
    "sort.no_content", "What is in this document was not read. Left unchanged for review.",
    Fixed("Document content was not available for this sort. Left unchanged for review.")};
inline constexpr Phrase kOtherRoots{
    "sort.other_roots", "This folder is none of those that you asked for. Left unchanged for review.",
    Fixed("Destination does not match the folder roots you requested. Left unchanged for review.")};
// {customer} stands in both wordings, so a change to the gap's name has to be made in both.
inline constexpr Phrase kOtherCustomer{
    "sort.other_customer",
    "Nothing in this file says that it belongs to {customer}. Left unchanged for review.",
    Fixed("The file does not establish {customer} as its customer or partner. Left unchanged for review.")};
inline constexpr Phrase kNameIsNoText{
    "sort.name_is_no_text", "Its name is not valid text, so it stays where it is. Rename it to sort it."};
inline constexpr Phrase kNoFolderFits{"sort.no_folder_fits", "None of your folders clearly fits",
                                      Fixed("Did not clearly fit your folder list")};
// read_plan_reply gives this to a file that a strange row means, as in {"file": "a.txt", "group":
// "Bills"}: the file is found, but not what becomes of it.
inline constexpr Phrase kNoFolderNamed{"sort.no_folder_named",
                                       "The model’s answer doesn’t say clearly where this file belongs.",
                                       Fixed("The plan names no folder for it inside the sorted one.")};
// The quotes belong to the text, so the folder is filled in without any of its own.
inline constexpr Phrase kLiesOutside{
    "sort.lies_outside", "\"{folder}\" lies outside of the sorted folder. A rule can move it there."};
inline constexpr Phrase kPartOfPage{"sort.part_of_page", "A saved web page and its folder stay together"};
inline constexpr Phrase kStillDownloading{"sort.still_downloading", "Still downloading"};

// Why a plan that no model made sends a file somewhere. `type` is "PDF".
inline constexpr Phrase kTypeSaysSo{"sort.type_says_so", "{type} file"};
// With "PDF" and 2021 it reads "PDF file from 2021". Without a year, kTypeSaysSo has the one gap
// that is needed.
inline constexpr Phrase kTypeAndYearSaySo{"sort.type_and_year_say_so", "{type} file from {year}"};
// Has no gap, because there is no type to fill in.
inline constexpr Phrase kTypeIsUnknown{"sort.type_is_unknown", "Unknown type"};
inline constexpr Phrase kNameSaysSo{"sort.name_says_so", "The name says so"};

// The trees of folders that it offers.
inline constexpr Phrase kByType{"sort.by_type", "By type"};
inline constexpr Phrase kByTypeAndYear{"sort.by_type_and_year", "By type and year"};
inline constexpr Phrase kByYear{"sort.by_year", "By year"};

// Found out when the plan is applied.
inline constexpr Phrase kFileChanged{"sort.file_changed",
                                     "\"{file}\": it was changed or replaced after the plan was made"};
// {file} is the one that stays and {other} the one that it belongs to. Swapped, the sentence would
// still read well but say the opposite.
inline constexpr Phrase kStaysWith{"sort.stays_with", "\"{file}\": it stays with \"{other}\""};
// The cause lands in parentheses in the middle of a line, so it reads best without a full stop.
inline constexpr Phrase kFileNotBackedUp{"sort.file_not_backed_up",
                                         "\"{file}\": no backup could be made of it ({cause})"};
// In read_plan_reply this goes to the files that an unmatched row may mean, and to the whole input
// when the rows were clear but no row or item found its file.
inline constexpr Phrase kUnmatched{
    "sort.unmatched", "The plan doesn’t say for sure which file it means. Left unchanged for review.",
    Fixed("The source document could not be matched unambiguously. Left unchanged for review.")};

// The two literals are joined as they stand, so the space after "read" has to stay.
inline constexpr Phrase kCloudOnly{"sort.cloud_only",
                                   "This file is stored online. Make it available on this device, then read "
                                   "it before sorting. Left unchanged."};
// Here a setting helps, while kCloudOnly asks for the file itself to be fetched first.
inline constexpr Phrase kAnalysisOff{
    "sort.analysis_off",
    "Turn on Analyze contents to classify this document by its contents. Left unchanged."};

inline constexpr Phrase kNoModelUsed{"sort.no_model_used", "No language model was used."};
// Says the same as kNoModelUsed and adds the cause, so one of the two is enough.
inline constexpr Phrase kServiceOutOfReach{
    "sort.service_out_of_reach", "Quorva Cloud could not be reached, so no language model was used."};
// Speaks of the remaining files alone, so it suits a plan that the model had begun, and
// kNoModelUsed one that it had no part in.
inline constexpr Phrase kModelStopped{
    "sort.model_stopped",
    "The language model stopped responding. The remaining files are planned without it."};

}  // namespace quorva
