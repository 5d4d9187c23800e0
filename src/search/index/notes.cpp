#include "search/index/notes.h"

#include <algorithm>

#include "base/text.h"
#include "db/engine/word_cut.h"
#include "documents/text/readable_types.h"

namespace quorva::search {
namespace {

constexpr int64_t kLongestNote = 1500;  // Bytes. Such is also a mail that was saved.

// With what words end, as in "Einkaufsliste" and "email", and what stands in letters without gaps. A mail may
// have been printed as a PDF.
constexpr std::string_view kEndings =
    "list lists note notes mail mails todo todos reminder reminders schedule agenda calendar memo "
    "liste listen notiz notizen zettel kalender termin termine lista listas nota notas recordatorio "
    "calendario rappel calendrier appunti promemoria lembrete";
constexpr std::string_view kGapless = "清单 清單 笔记 筆記 备忘 備忘 待办 待辦 日程 목록 메모 할일 일정 노트";

bool is_about_notes(const QueryWord& word) {
  return std::ranges::any_of(split(word.has_gaps ? kEndings : kGapless, ' '), [&](std::string_view part) {
    return word.has_gaps ? word.plain.ends_with(part) : word.typed.find(part) != word.typed.npos;
  });
}

}  // namespace

bool speaks_of_notes(std::string_view text) {
  return std::ranges::any_of(cut_query(text), is_about_notes);
}

bool is_note(std::string_view path, std::string_view kind, int64_t text_size) {
  const TextFormat format = text_format_of(path);
  const bool is_table = format == TextFormat::kSpreadsheet;  // A "cost list" has the costs.
  return text_size <= kLongestNote && !is_table && (format == TextFormat::kPlain || speaks_of_notes(kind));
}

}  // namespace quorva::search
