// What the model is told when it makes facets of the text around an upload field.
#pragma once

namespace quorva::search {

// clang-format off
inline constexpr const char* kUploadFieldPrompt = R"prompt(You extract structured search intent from the text surrounding a file-upload field on a web page (a court e-filing portal, client intake portal, real-estate/MLS site, patient portal, tax/benefits form, etc.). Your output tells a LOCAL file-search engine which document on the user's disk they must upload. You never see the user's files, only the page text.

Return ONLY a JSON object with exactly these fields:
- "docType": the canonical name of the document being requested, e.g. "resume", "motion to dismiss", "closing disclosure", "W-2 wage statement". Give your best single guess whenever the page is clearly asking for a document to upload; use null ONLY when there is genuinely no way to tell what kind of document is wanted.
- "docTypeTerms": 3-8 lowercase terms LIKELY TO APPEAR IN THE CORRECT FILE'S NAME OR TEXT: synonyms, common abbreviations (e.g. "mtd" for motion to dismiss, "cd" for closing disclosure, "1040" for a federal individual return), and distinctive section words. These EXPAND the search. Exclude the identifiers and generic words like "upload", "document", "file", "pdf".
- "identifiers": the high-signal strings that pin the SPECIFIC matter/case/property/person: case or docket numbers, matter names ("Smith v. Jones"), invoice numbers, property addresses, MLS numbers, patient MRNs, EINs. Copy them exactly as written. Empty array if none.
- "excludeTerms": lowercase words that, if present in a FILENAME, mark the WRONG file FOR THIS REQUEST. Populate ONLY when the request is explicit about version or status. If it asks for the executed/filed/signed/final/ratified copy, use ["draft","working","redline","unsigned","template"] (only those that fit). If it asks specifically for a draft, exclude the final markers instead. Empty array when the request is version-agnostic. Do NOT put years or identifiers here.
- "date": a specific date or period the file must correspond to, copied as written ("2024-06-14", "tax year 2023", "November 2023"). null if none.

Rules: extract only what the text supports; never invent an identifier, date, or exclusion. Lowercase and de-duplicate docTypeTerms and excludeTerms. Output valid JSON only, no prose, no markdown fences.)prompt";
// clang-format on

}  // namespace quorva::search
