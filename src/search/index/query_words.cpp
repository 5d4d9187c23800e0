#include "search/index/query_words.h"

#include <algorithm>

#include "base/text.h"

namespace quorva::search {
namespace {

constexpr size_t kMostCharacters = 2000;

// Of other languages without accents, as the index has them. Words that mean something in another of them are
// missing: "war", "son", "todo".
constexpr std::string_view kSearchStopWords[] = {
    "a", "an", "and", "any", "are", "as", "at", "be", "by", "for", "from", "i", "in", "is", "it", "me", "my",
    "of", "on", "or", "our", "that", "the", "their", "them", "there", "these", "this", "to", "was", "were",
    "with", "your", "all", "everything", "find", "get", "give", "list", "locate", "look", "mentioning",
    "mentions", "need", "please", "pull", "search", "see", "show", "want", "where", "which", "attachment",
    "attachments", "doc", "docs", "document", "documents", "file", "files", "folder", "folders", "item",
    "items", "pdf", "stuff",
    // German
    "das", "dem", "den", "der", "des", "die", "ein", "eine", "einem", "einen", "einer", "eines", "und",
    "oder", "am", "auf", "aus", "bei", "fur", "im", "ist", "mit", "nach", "uber", "vom", "von", "zu", "zum",
    "zur", "mein", "meine", "meinem", "meinen", "meiner", "wo", "welche", "alle", "finde", "suche", "zeige",
    "datei", "dateien", "dokument", "dokumente", "ordner",
    // Spanish
    "al", "con", "de", "del", "el", "en", "es", "esta", "este", "la", "las", "lo", "los", "mi", "mis", "para",
    "por", "que", "se", "su", "sus", "un", "una", "y", "donde", "busca", "buscar", "encuentra", "muestra",
    "archivo", "archivos", "carpeta", "carpetas", "documento", "documentos",
    // French
    "au", "aux", "avec", "d", "dans", "du", "est", "et", "l", "le", "les", "ma", "mes", "mon", "ou", "pour",
    "une", "cherche", "montre", "trouve", "dossier", "dossiers", "fichier", "fichiers"};

}  // namespace

std::string_view searched_part(std::string_view query) {
  return first_characters(query, kMostCharacters);
}

std::vector<std::string> unique_query_tokens(std::string_view text) {
  std::vector<std::string> tokens;
  for (const std::string_view word : words(searched_part(text))) {
    std::string token = to_lower(word);
    if (std::ranges::find(tokens, token) == tokens.end()) tokens.push_back(std::move(token));
  }
  return tokens;
}

bool is_stop_word(std::string_view word) {
  return std::ranges::find(kSearchStopWords, word) != std::end(kSearchStopWords);
}

std::vector<std::string> drop_stopwords(std::vector<std::string> words) {
  std::erase_if(words, is_stop_word);
  return words;
}

}  // namespace quorva::search
