/*
 * Asks the model to turn a typed request into a FileQuery, then corrects what models tend to get
 * wrong. The reply is first rid of filters that say nothing, and after that of file formats that
 * the person did not type. Both steps matter because the search takes some fields as hard filters,
 * where a needless value hides the right file. Without a readable reply there is no query, and the
 * caller gets nullopt.
 */
#include "search/query/translation.h"

#include <fmt/format.h>

#include "base/local_date.h"
#include "base/text.h"
#include "documents/facts/mime_types.h"
#include "llm/protocol/reply.h"
#include "search/index/extensions.h"
#include "search/query/date_words.h"

namespace quorva::search {
namespace {

// clang-format off
constexpr const char* kTranslationPrompt = R"prompt(You translate a person's file-search request into a structured query against their own computer's file index. Today is {TODAY}.

Return ONLY a JSON object with these fields (omit or null anything the request does not support):
- "text": 1-5 lowercase search terms likely to appear in the CORRECT file's name or contents. Include synonyms and abbreviations the person did not type ("cv" for resume, "1040" for a federal return), and the same words in the languages that their files may be in. What means the same thing is ONE term, with "|" between its words: "hotel bill austria" is ["hotel", "bill|invoice|rechnung", "austria|österreich"]. Exclude words that describe the act of searching ("find", "show", "my", "the", "file", "document"). An array.
- "excludeTerms": lowercase words that, in a FILENAME, mark the wrong file for this request. Use ["draft","working","redline","unsigned","template"] (only those that fit) when the signed/executed/final copy is asked for. Empty when the request is version-agnostic.
- "ext": file extensions WITHOUT the dot, ONLY when the person explicitly named a format ("a spreadsheet" gives ["xlsx","csv"]). This is a HARD filter, so leave it empty unless they were explicit.
- "space": the name of a specific folder or Space they named ("in my Taxes folder"). HARD filter. Null unless they named one.
- "modifiedAfter" / "modifiedBefore": YYYY-MM-DD bounds on when the FILE was last changed. ("edited last week")
- "createdAfter" / "createdBefore": YYYY-MM-DD bounds on when the FILE was created on disk. Use only when they clearly mean the file itself ("files I saved yesterday").
- "contentDateAfter" / "contentDateBefore": YYYY-MM-DD bounds on the date the DOCUMENT is about or bears. This is the right field for most date requests: "the January invoice", "my 2023 tax return". Prefer this over the file-time fields whenever the date describes the document rather than the disk.
- "minSizeBytes" / "maxSizeBytes": integers, for FILE WEIGHT on disk: "big", "small", "over 10MB". Never use these for pixel dimensions.
- "width" / "height": exact pixel dimensions of an image, when the person states them ("the 1920x1080 wallpaper"). HARD filter. "Size" can mean bytes or pixels: 1024x1024 is always pixels, 10MB is always bytes.
- "minWidth" / "minHeight": lower bounds in pixels, for vaguer requests ("high resolution", "at least 4K").
- "entities": specific names the file must mention: people, companies, addresses, invoice or case numbers, dollar amounts. Copy them as written. An array.
- "authoredAfter" / "authoredBefore": YYYY-MM-DD bounds on when the document itself was MADE — a photo's capture date, a document's created date, or a date in its filename. PREFER THIS over createdAfter/createdBefore for anything a person made: "photos from last summer", "the deck I wrote in March". File creation dates on disk are reset by copying and syncing and are usually wrong.
- "camera": camera make or model, for photos ("shot on my phone" names none).
- "hasLocation": true when they ask for photos with a place ("geotagged photos").
- "minPages" / "maxPages": page-count bounds ("the long report", "a one-pager").
- "minWords" / "maxWords": word-count bounds ("essays over 2000 words").
- "author": the person who wrote the document, from its properties ("written by Dana").
- "mediaType": one of "image", "video", "audio", "text", "application", for broad asks ("any pictures of the house"). HARD filter, derived from the real file type rather than the extension.
- "hasSensitive": true when they are looking for files containing personal or secret data ("files with card numbers").
- "isScanned": true when they want scans rather than digital originals ("the scanned copies").
- "downloadHost": the site a file came from ("downloaded from example.org").

Rules:
- A bare year means the whole year: "2024" is after 2024-01-01 and before 2024-12-31.
- A month without a year is any year's, not the next one: put its name into "text", and set no date.
- Never invent a date, name, extension, or folder the request does not support.
- Prefer contentDate* over modified*/created* when in doubt: file timestamps reset when a file is copied, downloaded, or synced, so they rarely mean what the person means.
- Output valid JSON only, no prose, no markdown fences.)prompt";
// clang-format on

constexpr std::optional<std::string> FileQuery::*kDates[] = {
    &FileQuery::modified_after, &FileQuery::modified_before,    &FileQuery::created_after,
    &FileQuery::created_before, &FileQuery::content_date_after, &FileQuery::content_date_before,
    &FileQuery::authored_after, &FileQuery::authored_before,
};

// Small models fill in every field, with 0, false or an empty text where nothing was asked for.
bool says_nothing(const json::Value& value) {
  // Looks at a single member of the written query. Lists and nulls do not count as empty here, so
  // an empty entry within a list has to be removed elsewhere.
  const auto* text = value.get<std::string>();
  return value == json::Value(0) || value == json::Value(false) || (text && trim(*text).empty());
}

// Works in two ways: dates, endings and the media type need checks of their own, while the rest is
// cleaned in its JSON form, where one test serves numbers, flags and texts alike.
FileQuery without_empty_filters(FileQuery query) {
  for (const auto date : kDates) {
    // Words that cannot be read as a date are dropped one by one, so a bad upper bound does not
    // cost the lower one.
    if (query.*date && !parse_date_words(*(query.*date))) query.*date = std::nullopt;
  }
  // The JSON pass below sees `ext` as one list and would leave a blank entry in it.
  std::erase_if(query.ext, [](const std::string& type) { return trim(type).empty(); });
  // Many mean any document by either.
  if (query.media_type == "text" || query.media_type == "application") query.media_type = std::nullopt;
  // A width of 0 would be a hard filter that asks for pictures 0 pixels wide, and a least size of
  // 0 would give a point to every file whose size is known. Erasing the members makes these fields
  // absent again when the record is read back.
  json::Value written = json::to_json_value(query);
  std::erase_if(*written.get<json::Value::Object>(),
                [](const auto& member) { return says_nothing(member.second); });
  // Should the shortened object not be readable, the query stays as it was, with the dates,
  // endings and media type already corrected.
  return read_record<FileQuery>(written).value_or(query);
}

// Of a photo, some models say "jpg", and it is a HEIC. Whoever wants the one format types it.
FileQuery with_any_format(FileQuery query, std::string_view request) {
  // Whole words, in lower case like the request itself, so that "JPG" in the request protects the
  // format "jpg".
  const std::vector<std::string> typed = distinct_lowercase_words(to_lower(request));
  // For "photos from last summer" with the endings jpg and png, the list is cleared and the media
  // type becomes "image". If the person typed "png", or the list also has a format of another
  // kind, such as mp4, it stays complete.
  for (const std::string_view kind : {"image", "video", "audio"}) {
    const auto is_of_kind = [&](const std::string& type) {
      const std::string format = plain_extension(type);
      // An ending without a known MIME type gives an empty text, which starts with none of the
      // kinds, so it keeps the list as it is.
      return mime_type_for_extension("a." + format).value_or("").starts_with(kind) &&
             std::ranges::find(typed, format) == typed.end();
    };
    // The test for an empty list is needed because all_of is true of one: each query without
    // endings would become a search for images. It also ends the work once a kind was found, since
    // the list is empty from then on.
    if (query.ext.empty() || !std::ranges::all_of(query.ext, is_of_kind)) continue;
    query.ext.clear();
    // Replaces any media type from the model, as the endings have just shown a definite kind.
    query.media_type = kind;
  }
  return query;
}

}  // namespace

// `ask` gets the instructions and the request as separate texts. Only the instructions pass
// through fmt, so braces that the person types do no harm, but a literal brace added to the prompt
// has to be doubled.
std::optional<FileQuery> translate_search_request(const AskModel& ask, std::string_view request) {
  // Taken anew for each request, because the model needs it to work out dates for words such as
  // "last week".
  const std::string today = local_date_today();
  const auto reply = ask(fmt::format(kTranslationPrompt, fmt::arg("TODAY", today)), std::string(request));
  auto query = read_reply<FileQuery>(reply.value_or(""));
  // The order counts: a blank ending belongs to no kind, and if it were still there,
  // with_any_format would leave the whole list in place.
  if (query) query = with_any_format(without_empty_filters(std::move(*query)), request);
  return query;
}

}  // namespace quorva::search
