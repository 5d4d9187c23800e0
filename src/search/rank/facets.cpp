/*
 * Gets facets for the text around an upload field, from the cache or else from the model. The text
 * is hashed into a key, and a row found under it goes through the same read_reply as a fresh
 * answer, so both must fit HandoffFacets::record. Facets read from a fresh answer are written back
 * under that key before they are returned.
 */
#include "search/rank/facets.h"

#include <fmt/format.h>

#include <chrono>

#include "base/siphash.h"
#include "base/text.h"
#include "db/handoff_store.h"

namespace quorva::search {
namespace {

// clang-format off
constexpr const char* kUploadFieldPrompt = R"prompt(You extract structured search intent from the text surrounding a file-upload field on a web page (a court e-filing portal, client intake portal, real-estate/MLS site, patient portal, tax/benefits form, etc.). Your output tells a LOCAL file-search engine which document on the user's disk they must upload. You never see the user's files, only the page text.

Return ONLY a JSON object with exactly these fields:
- "docType": the canonical name of the document being requested, e.g. "resume", "motion to dismiss", "closing disclosure", "W-2 wage statement". Give your best single guess whenever the page is clearly asking for a document to upload; use null ONLY when there is genuinely no way to tell what kind of document is wanted.
- "docTypeTerms": 3-8 lowercase terms LIKELY TO APPEAR IN THE CORRECT FILE'S NAME OR TEXT: synonyms, common abbreviations (e.g. "mtd" for motion to dismiss, "cd" for closing disclosure, "1040" for a federal individual return), and distinctive section words. These EXPAND the search. Exclude the identifiers and generic words like "upload", "document", "file", "pdf".
- "identifiers": the high-signal strings that pin the SPECIFIC matter/case/property/person: case or docket numbers, matter names ("Smith v. Jones"), invoice numbers, property addresses, MLS numbers, patient MRNs, EINs. Copy them exactly as written. Empty array if none.
- "excludeTerms": lowercase words that, if present in a FILENAME, mark the WRONG file FOR THIS REQUEST. Populate ONLY when the request is explicit about version or status. If it asks for the executed/filed/signed/final/ratified copy, use ["draft","working","redline","unsigned","template"] (only those that fit). If it asks specifically for a draft, exclude the final markers instead. Empty array when the request is version-agnostic. Do NOT put years or identifiers here.
- "date": a specific date or period the file must correspond to, copied as written ("2024-06-14", "tax year 2023", "November 2023"). null if none.

Rules: extract only what the text supports; never invent an identifier, date, or exclusion. Lowercase and de-duplicate docTypeTerms and excludeTerms. Output valid JSON only, no prose, no markdown fences.)prompt";
// clang-format on

}  // namespace

// One record serves three ways: it reads the model's answer, writes the cache row and reads that
// row again. Its keys must stay the ones that the prompt names. Each field is defaulted, so an
// answer that lacks "date", say, can still give the others.
const json::Record HandoffFacets::record{
    "HandoffFacets",
    json::field("docType", &HandoffFacets::doc_type).defaulted(),
    json::field("docTypeTerms", &HandoffFacets::doc_type_terms).defaulted(),
    json::field("identifiers", &HandoffFacets::identifiers).defaulted(),
    json::field("excludeTerms", &HandoffFacets::exclude_terms).defaulted(),
    json::field("date", &HandoffFacets::date).defaulted(),
};

// Both sources may come up empty. Then the result is nullopt, and the caller can't tell a blank
// text from a model that gave nothing of use.
std::optional<HandoffFacets> handoff_facets_cached(Database& database, const AskModel& ask,
                                                   std::string_view text) {
  constexpr std::chrono::minutes kMostAge{15};
  // Blank text ends here, before the database or the model is bothered. Trimming is for this test
  // alone: the key and the question use the text as it came, so "W-2" and "W-2 " have separate
  // rows.
  if (trim(text).empty()) return std::nullopt;
  const std::string key = handoff_context_hash(text);
  // A miss is read as an empty string, so it takes the same way as a row that can't be read: on to
  // the model.
  if (auto cached = read_reply<HandoffFacets>(get_facet_cache(database, key, kMostAge).value_or("")))
    return cached;

  const auto facets = read_reply<HandoffFacets>(ask(kUploadFieldPrompt, std::string(text)).value_or(""));
  // Only facets that could be read are kept. After a failed answer the next call asks again and
  // need not wait for a row to age. The row is made from the struct, not from the model's own
  // words.
  if (facets) put_facet_cache(database, key, json::to_json_string(*facets));
  return facets;
}

std::string handoff_context_hash(std::string_view text) {
  // "p" and at least 16 hex digits, filled up with zeros: a hash of 0x2a gives
  // "p000000000000002a". The byte 0xff, which valid UTF-8 never holds, is hashed after the text.
  // Change any of this and rows stored before are no longer found.
  return fmt::format("p{:016x}", siphash_1_3(std::string(text) + '\xff'));
}

}  // namespace quorva::search
