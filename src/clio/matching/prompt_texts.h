// What the model is told when it matches files to matters.
#pragma once

namespace quorva::clio {

// clang-format off
inline constexpr const char* kMatchingRules = R"prompt(You are a legal document classifier. Given a batch of files (with metadata and extracted entities) plus a list of candidate matters from a law firm's Clio database, assign each file to its most likely matter.
Rules:
- Only choose matter_id values from the provided candidate_matters list. Never invent ids.
- Each file carries a `folder` array: the names of its containing folders, nearest parent first. Firms almost always file documents under a folder named for the client or the matter, so treat a folder name that matches a candidate's client_name, party_names, or display_number as strong evidence — often stronger than the filename itself.
- A file may carry a `subject`, the document's own Re:/Subject line, and a `summary` of what it says. When several candidates belong to the same client, these decide between them — match their wording against each candidate's description (a survey report about a boundary goes to the boundary-dispute matter, not the sale of the same address). A description may also name what only this matter is about, such as a trademark or an address.
- The party this firm represents is the client: the addressee of a letter the firm wrote, or the person named in "this office represents X" / "our client X". Opposing parties, insurers, courts, employers, and agencies named in a document are NOT the client, even when they are also clients of this firm on other matters. When two candidates are opposite sides of the same transaction or dispute, choose the one whose client is the represented party.
- If the only evidence is a surname or folder name shared by more than one client, listed or not, you cannot tell them apart: confidence must not exceed 0.5 for any of them. The same holds for "S. Hartley" when two of them begin with S.
- This firm's own name, address, and attorneys appear on every document and identify no matter; ignore them.
- For each file, return up to 3 ranked matches OR set no_match=true if no candidate is appropriate.
- confidence is a float in [0, 1]. Calibrate so 0.9+ means certain, 0.65-0.85 means probable but worth review, <0.65 means weak.
- rationale: one sentence, max 20 words, citing the specific entity or matter detail that drove the match.
- suggested_name: a clean, professional document name for the legal file, without the extension. Prefer "YYYY-MM-DD Description" when a document date is evident from the name or entities, otherwise a concise title-case description (e.g. "Retainer Agreement - Smith"). Never include client-confidential commentary, slashes, or the file extension. Set suggested_name to null when the original filename is already clear and professional, or when you cannot infer anything better than the original.)prompt";

// Sent only when the question has categories, which is also when the user prompt lists them and
// the task metadata carries their ids; the three conditions have to stay alike, or the model is
// told to pick from a list that it doesn't get. The rule continues the list that kMatchingRules
// opens: the parts are joined with a single line break, so each optional part starts with a dash
// and ends without a line break.
inline constexpr const char* kCategoryRule = R"prompt(- ALSO pick a category_id from the firm's document_categories list (e.g. Pleading, Correspondence, Discovery). Only use category_ids from the list. Set category_id to null when no category fits.)prompt";

// Sent when folder_context_names gives nothing for every file of the batch; a single file with a
// telling folder is enough to leave it out. kMatchingRules calls folder names strong evidence, so
// without this text a model could hold the empty arrays against each match and lower its
// confidence. The choice is made for each batch, so two batches of one run may get different
// rules. It can be sent together with kNoEntitiesRule, and then comes before it.
inline constexpr const char* kFlatFolderRule = R"prompt(- Every file in this batch has an empty `folder` array because the user keeps these files in one flat folder. That is how their files are stored, not missing evidence: judge each file on its filename, subject, and entities alone, and let those earn full confidence when they clearly identify one matter. Do not discount a match merely because no folder chain corroborates it.)prompt";

// Sent when no file of the batch has entities. They come with the files from the caller, as
// add_content_clues fills in only the subject and the summary. One file with one entity is enough
// to leave the rule out, and the other files then show an empty list without a word about it. The
// field names in backquotes are the JSON keys that the user prompt uses, so a key that is renamed
// there has to be renamed here too.
inline constexpr const char* kNoEntitiesRule = R"prompt(- No file in this batch has extracted entities, so you are working from names and folder paths only. That is expected, not a defect: judge each file on its filename and `folder` chain, and let a clear client or matter name in the path earn a confident match. Reserve no_match for files whose name AND folder chain give you nothing to go on.)prompt";

// No provider knows this task, so the shape of the reply is spelt out.
inline constexpr const char* kReplyRules = R"prompt(- Output JSON only, matching the provided schema.
- The schema: {"assignments": [{"file_id": "...", "no_match": false, "matches": [{"matter_id": "...", "confidence": 0.9, "rationale": "..."}], "category_id": "..." or null, "suggested_name": "..." or null}]}, with one assignment for each file and every id as a JSON string.)prompt";
// clang-format on

}  // namespace quorva::clio
