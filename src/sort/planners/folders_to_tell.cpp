/*
 * Cuts a list of folders down to the given room. Half of the room goes to the folders with the
 * fewest slashes, and the others compete for the rest by the words that they share with the names,
 * summaries and entities of the files. Both sides pass through words_of, so plurals and duplicates
 * are treated alike. A cut list comes back in text order, one that fits in the order given.
 */
#include "sort/planners/folders_to_tell.h"

#include <algorithm>
#include <map>
#include <set>
#include <utility>

#include "sort/plan/customers.h"

namespace quorva {
namespace {

using Words = std::set<std::string, std::less<>>;

// "Invoices" and "invoice" are one word.
Words words_of(std::string_view text) {
  Words words;
  for (std::string& word : name_words(text)) {
    if (word.size() > 3 && word.ends_with('s')) word.pop_back();
    words.insert(std::move(word));
  }
  return words;
}

Words words_of(std::span<const InputFile> files, const FileContexts& contexts) {
  Words words;
  for (const InputFile& file : files) {
    words.merge(words_of(file.name()));
    words.merge(words_of(file.summary()));
    const FilePromptContext* const known = context_of(file, contexts);
    if (!known) continue;
    words.merge(words_of(known->summary.value_or("")));
    for (const PromptEntityRef& entity : known->entities) words.merge(words_of(entity.name));
  }
  return words;
}

}  // namespace

std::vector<std::string> folders_to_tell(std::vector<std::string> folders, std::span<const InputFile> files,
                                         const FileContexts& contexts, size_t room) {
  if (folders.size() <= room) return folders;
  std::ranges::stable_sort(folders, {},
                           [](const std::string& folder) { return std::ranges::count(folder, '/'); });
  // With room for 400 of 1000 folders, the 200 uppermost are settled and 800 compete for 200
  // places.
  const auto rest = folders.begin() + ptrdiff_t(room / 2);

  // A word counts for more, the fewer folders have it: "Weber" says more than "Invoices".
  std::map<std::string, double, std::less<>> folders_by_word;
  for (auto folder = rest; folder != folders.end(); ++folder) {
    for (const std::string& word : words_of(*folder)) ++folders_by_word[word];
  }
  const Words asked = words_of(files, contexts);
  std::map<std::string, double, std::less<>> weights;
  for (auto folder = rest; folder != folders.end(); ++folder) {
    // Weights fall below zero so that the best sort first: sharing a word held by one folder and
    // another held by four gives -1.25. The stable sort leaves ties with the upper folder in
    // front.
    double& weight = weights[*folder];
    for (const std::string& word : words_of(*folder))
      weight -= asked.contains(word) ? 1 / folders_by_word[word] : 0;
  }
  std::stable_sort(rest, folders.end(), [&](const std::string& one, const std::string& other) {
    return weights[one] < weights[other];
  });
  folders.resize(room);
  std::ranges::sort(folders);
  return folders;
}

}  // namespace quorva
