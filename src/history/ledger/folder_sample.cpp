/*
 * Fingerprints up to ten files of a folder, keyed by their path within it, and writes them as
 * text, one line for each, that can be read back.
 */
#include "history/ledger/folder_sample.h"

#include <fmt/format.h>

#include "base/number_text.h"
#include "base/text.h"
#include "files/read/walk.h"

namespace quorva {
namespace fs = std::filesystem;

FolderSample sample_folder(const fs::path& folder) {
  constexpr size_t kMostFiles = 10;
  constexpr int kMostMet = 1000;
  FolderSample sample;
  walk(folder, {.one_volume = true}, [&, met = 0](const WalkEntry& entry) mutable {
    // Skipped entries count as well, so the walk also ends where few files are of use.
    if (++met > kMostMet) return WalkStep::kStop;
    const std::string name(entry.path_within(folder));
    // A line break in a name would split its line in the text.
    if (entry.name().starts_with('.') || name.find('\n') != name.npos) return WalkStep::kSkip;
    const auto content = entry.kind == FileKind::kFile ? file_content_fingerprint(entry.path) : std::nullopt;
    if (content && content->size > 0) sample.emplace(name, *content);
    return sample.size() < kMostFiles ? WalkStep::kOn : WalkStep::kStop;
  });
  return sample;
}

std::optional<std::string> text_of(const FolderSample& sample) {
  if (sample.empty()) return std::nullopt;
  std::string text;
  for (const auto& [name, content] : sample)
    text += fmt::format("{}{} {} {}", text.empty() ? "" : "\n", content.hash, content.size, name);
  return text;
}

FolderSample folder_sample_of(std::string_view text) {
  FolderSample sample;
  for (const std::string_view line : split(text, '\n')) {
    // A missing space gives npos + 1, which is 0. In "ab12 345 tax 2020.pdf" `size` is 5 and
    // `name` is 9, so the name keeps its own spaces.
    const size_t size = line.find(' ') + 1, name = line.find(' ', size) + 1;
    const auto bytes =
        size > 0 && name > 0 ? parse_number<uint64_t>(line.substr(size, name - 1 - size)) : std::nullopt;
    if (bytes) sample[std::string(line.substr(name))] = {*bytes, std::string(line.substr(0, size - 1))};
  }
  return sample;
}

}  // namespace quorva
