/*
 * Builds the request that asks the model for the cards of one batch. The system prompt joins fixed
 * instructions, batch rules with the number of files filled in, and the collection's own kinds;
 * the user prompt lists the files one after another, each under a delimiter line. Long texts can
 * be shortened to their beginning and end before they go in. The kinds of entities and
 * relationships named here are also those that the preparation of cards lets through, so the two
 * must change together.
 */
#include "knowledge/cards/card_prompt.h"

#include <fmt/format.h>

#include <iterator>

#include "base/characters.h"
#include "base/text.h"
#include "files/paths/file_names.h"
#include "os/system_language.h"

namespace quorva {
namespace {

// Together 4000 bytes: only a text longer than that is cut, which keeps head and tail from
// overlapping.
constexpr size_t kHeadBytes = 2400;
constexpr size_t kTailBytes = 1600;

// Added as it stands, not formatted, so the braces of its JSON are single. A new entity kind must
// also be let through by passes_junk_floor, and a new relationship kind by
// keep_sound_relationships, which turns unknown ones into "related_to". As the document is named
// by its doc_type here, attach_document_entity looks for that type at the ends of relationships.
constexpr std::string_view kInstructions =
    R"prompt(You are an entity extraction system for a file knowledge graph.
Given a file's name, type, and content, extract ONLY human-meaningful entities.

Extract these kinds of entities:
- person: Full names of real people (e.g. "Orrin Taleby", "Jane Smith"). This INCLUDES the person who SIGNS the document at the end. Read each file's closing lines: a name in a signature block ("Sincerely, <name>", "By: <name>", "Recorded by <name>") is a person entity and is usually central to the file. Extract the signer AND the addressee, never only one. On a personal record (a birth or death certificate, an ID, passport or license, a medical record, a school transcript, a W-2, an affidavit) the person the record is ABOUT is always a person entity with confidence "high": the child, the deceased, the holder, the patient, the student, the employee, the affiant. Officials who only issue, register, certify, notarize or witness such a record (a clerk, registrar, notary, certifier, examiner, witness) are person entities too, with confidence "medium". This changes no relationship: a letter's, statement's or invoice's recipient is still addressed_to.
- organization: Companies, institutions, government agencies (e.g. "Acme Corp", "IRS")
- financial: Dollar amounts, prices, salaries (e.g. "$12,500.00", "$145,000 annual salary")
- date: Meaningful dates and time periods (e.g. "January 2025", "Tax Year 2023")
- location: Physical addresses, cities, states (e.g. "8598 N Quellmoor Dr", "Tracy, CA")

For EVERY entity also provide:
- confidence: "high" (central to the document: a signatory, the invoicing party, the person a personal record is about, the document's own type), "medium" (clearly present but secondary), or "low" (a passing mention)
- normalized_value: for date entities ONLY, the date in ISO 8601 (YYYY-MM-DD). A year-only date becomes YYYY-01-01; a month-year becomes the first of that month. All other kinds: null.
- amount: for financial entities ONLY, the numeric value (12500.0 for "$12,500.00"); null if unclear. All other kinds: null.
- currency: for financial entities ONLY, the ISO 4217 code (e.g. "USD", "EUR", "VND"); null if unclear. All other kinds: null.

DO NOT extract:
- Technical terms, variable names, JSON keys, CSS properties, code identifiers
- Generic words like "document", "file", "page", "section"
- Numbers without context (page numbers, IDs, timestamps)
- Partial names or fragments
- The filename itself
- URLs, email addresses, or domain names (these are NOT entities)
- File format names like PDF, PNG, SVG, EPS (these are NOT entities)

IMPORTANT:
- Each person must be a SEPARATE entity. Never concatenate multiple names into one entity.
- On forms a person's name is often split across fields (FIRST, MIDDLE, LAST), e.g. "1A NAME OF CHILD-FIRST | LEO | 1C LAST | MARTINEZ". Join the parts into one full name ("Leo Martinez"). That is a full name, not a partial one.
  WRONG: {"name": "Orrin Taleby John Smith", "kind": "person"}
  RIGHT: {"name": "Orrin Taleby", "kind": "person"}, {"name": "John Smith", "kind": "person"}

Keep the list focused: 3-8 entities per document. Quality over quantity.

Relationships use ONLY these kinds, with these directions:
- authored_by: source = the document, target = the ORGANIZATION that issued it
- addressed_to: source = the document, target = the recipient
- party_to: source = the person/organization, target = the agreement document
- works_for: source = the person, target = the organization
- invoices: source = the invoicing ORGANIZATION, target = the billed party
- located_at: source = the person/organization, target = the location
- governed_by: source = the document, target = the governing law/jurisdiction
- cites: source = the document, target = the cited work
- related_to: ONLY when no verb above fits AND both endpoints are central to the document

The document is not an entity, but it IS a valid relationship endpoint. When a
relationship's source or target is the document itself, use that file's doc_type
value as the endpoint string (e.g. {"source": "invoice", "target": "Acme Corp",
"kind": "authored_by"}).

authored_by and invoices name the ORGANIZATION that issued or billed the
document, never an individual contact, signatory, account manager, or attention
line printed on it. A person who signs on an organization's behalf is works_for
that organization; they did not author the document.

Emit 2-3 relationships per file, each one the document plainly supports. Prefer
no relationship over a speculative one.

Never emit both a relationship and its inverse: if you state "A party_to B", do
not also state "B party_to A". Pick the single direction defined above. Do not
restate the same fact under two different verbs.

Return JSON:
{
  "files": [
    {
      "file": "acme-invoice-jan.pdf",
      "doc_type": "invoice",
      "summary": "A monthly services invoice from Acme Corp to Jane Smith. The total due is $12,500.00, payable by January 15, 2026.",
      "entities": [
        {"name": "Acme Corp", "kind": "organization", "confidence": "high", "normalized_value": null, "amount": null, "currency": null},
        {"name": "Jane Smith", "kind": "person", "confidence": "medium", "normalized_value": null, "amount": null, "currency": null},
        {"name": "$12,500.00", "kind": "financial", "confidence": "high", "normalized_value": null, "amount": 12500.0, "currency": "USD"},
        {"name": "January 15, 2026", "kind": "date", "confidence": "medium", "normalized_value": "2026-01-15", "amount": null, "currency": null}
      ],
      "relationships": [
        {"source": "invoice", "target": "Acme Corp", "kind": "authored_by", "confidence": "high"},
        {"source": "Acme Corp", "target": "Jane Smith", "kind": "invoices", "confidence": "high"}
      ]
    }
  ]
}

Return ONLY valid JSON. No markdown, no explanation.)prompt";

// Goes through fmt::format: {count}, {files} and {first} are filled in, and a brace meant
// literally would have to be doubled. The delimiter line described here must match the one that
// card_batch_message writes. The document entity that the model is told to leave out is added by
// attach_document_entity.
constexpr std::string_view kBatchInstructions = R"prompt(

You will receive {count} {files} in ONE request. Each file begins with a delimiter line of the form "===== FILE k OF {count}: <file name> =====" followed by that file's name, type, size, and content in the usual format.
Process each file INDEPENDENTLY, in the order received. An entity or relationship for a file must be supported by THAT file's own content. Never carry an entity from one file into another file's results.

For each file return:
- file: the file's name exactly as given
- doc_type: a short lowercase slug for what the document is (e.g. "invoice", "lease", "tax_form", "bank_statement", "letter", "meeting_notes", "receipt", "contract"). This replaces the document entity: do NOT also emit the document type in entities.
- summary: what the document is and what it concerns, in AT MOST 2 sentences.
- entities, relationships: as specified above, for that file only.

Completeness, per file:
- Extract EVERY named person appearing in that file, under that file.
- Extract every date that matters to the document as a whole (issue date, due date, effective date, statement period, tax year), each with normalized_value in ISO 8601 (YYYY-MM-DD); a year-only date becomes YYYY-01-01. Of 07/08/2025 the file's language, country and other dates tell which number is the day; where nothing does, the {first} comes first. Do NOT extract individual transaction or line-item dates.
- Extract the document's main amount (total due, monthly rent, ending balance, reported total, contract value) with amount and currency set. Do NOT extract every line item.
- In correspondence (a letter or notice), extract BOTH the person who signs it and the person it is addressed to. Both are required, even when one appears only in the signature block.
- In a statement covering a period, extract BOTH the period start date and the period closing/ending date.
Where these completeness rules conflict with the "3-8 entities" guidance above, the completeness rules win.)prompt";

// Ends the head at its last white space, so that no word is shown half: "the rent is du" becomes
// "the rent is". A last word that happens to be whole goes too. Text without white space, common
// in Chinese or Japanese, is kept to the full length.
std::string_view head_of(std::string_view text) {
  const std::string_view head = first_bytes(text, kHeadBytes);
  for (std::string_view rest = head; !rest.empty();) {
    if (is_white_space(take_last_character(rest))) return rest;
  }
  return head;
}

std::string_view tail_of(std::string_view text) {
  // Needs a text of at least kTailBytes, or the subtraction would wrap around; head_tail_excerpt
  // sees to that. The cut may fall inside a UTF-8 character, and its leftover trail bytes, which
  // can't be read alone, are taken off.
  std::string_view tail = text.substr(text.size() - kTailBytes);
  while (!tail.empty() && U8_IS_TRAIL(tail.front())) tail.remove_prefix(1);
  // The mirror of head_of: everything up to the first white space goes, as it may be the end of a
  // cut word. "nt is due" becomes "is due".
  for (std::string_view rest = tail; !rest.empty();) {
    if (is_white_space(take_character(rest))) return rest;
  }
  return tail;
}

std::string card_system_prompt(size_t files, const CustomKinds& kinds) {
  std::string prompt(kInstructions);
  prompt += fmt::format(kBatchInstructions, fmt::arg("count", files),
                        fmt::arg("files", plural(files, "file", "files")),
                        fmt::arg("first", system_dates_begin_with_month() ? "month" : "day"));
  if (kinds.empty()) return prompt;
  prompt += "\n\nAdditionally, extract these custom entity types specific to this collection:";
  for (const std::string& kind : kinds) {
    // For "case_number" the line reads "- case_number: case number identifiers or values". The
    // kind itself keeps its underscores, because passes_junk_floor later looks for exactly that
    // spelling.
    prompt += fmt::format("\n- {}: {} identifiers or values", kind, replace_each(kind, '_', ' '));
  }
  return prompt;
}

// Names and types are put on one line, as a line break in them would end the delimiter line early.
// The excerpt keeps its breaks. The model is told to return the name exactly as given, and
// file_meant finds the file by it.
std::string card_batch_message(std::span<const CardFile> files) {
  std::string message;
  size_t number = 0;
  for (const CardFile& file : files) {
    fmt::format_to(
        std::back_inserter(message),
        "===== FILE {0} OF {1}: {2} =====\nFile: {2}\nType: {3}\nSize: {4} bytes\nContent:\n{5}\n\n",
        ++number, files.size(), on_one_line(file.name), on_one_line(file.type), file.size, file.excerpt);
  }
  return message;
}

}  // namespace

std::string head_tail_excerpt(std::string_view text) {
  // 4000 bytes pass whole; from 4001 on, up to 2400 of the head and up to 1600 of the tail stay,
  // with "[...]" on a line between them.
  if (text.size() <= kHeadBytes + kTailBytes) return std::string(text);
  return fmt::format("{}\n[...]\n{}", head_of(text), tail_of(text));
}

std::string on_one_line(std::string_view name) {
  std::string line;
  while (!name.empty()) {
    // take_character shortens `name` by the character it reads. So `begin` is kept first, and the
    // bytes from it to the new start are that character, copied unchanged.
    const char* begin = name.data();
    // Tabs and line breaks are control characters, and each gives a blank of its own: a carriage
    // return with a line feed becomes two blanks.
    const bool is_control = u_charType(take_character(name)) == U_CONTROL_CHAR;
    line += is_control ? std::string_view(" ") : std::string_view(begin, name.data());
  }
  return line;
}

// The hints are a JSON list such as ["case_number"]. None at all and unreadable ones both give no
// kinds, and the prompt then has no section for them.
CustomKinds parse_extraction_hints(const std::optional<std::string>& hints) {
  if (!hints) return {};
  try {
    return json::from_json<CustomKinds>(*hints);
  } catch (const json::ReadError&) {
    return {};  // Files are read all the same.
  }
}

LLMRequest card_request(std::span<const CardFile> files, const CustomKinds& kinds) {
  LLMRequest request;
  request.task_type = TaskType::kEntityExtractCard;
  request.system_prompt = card_system_prompt(files.size(), kinds);
  request.user_prompt = card_batch_message(files);
  // Room for the answer grows with the batch: 5120 tokens for one file, 9216 for five.
  request.max_tokens = 4096 + 1024 * static_cast<uint32_t>(files.size());
  request.temperature = 0;
  request.response_format = ResponseFormat::kJson;
  // The metadata is created only when there are custom kinds; without them it is left as it was.
  if (!kinds.empty()) request.task_metadata.emplace().custom_kinds = kinds;
  return request;
}

}  // namespace quorva
