/*
 * Bounds what readers load and collect: files by their size before they are read, text by what
 * still fits.
 */
#include "documents/text/limits.h"

#include <algorithm>

#include "base/text.h"
#include "files/paths/file_names.h"
#include "os/regular_file.h"
#include "os/system_error.h"

namespace quorva {

void append_within_limit(std::string& text, std::string_view more) {
  // The inner minimum keeps the subtraction from wrapping round when the text is already over the
  // limit; then nothing is added.
  text += first_bytes(more, kMostOfficeText - std::min(text.size(), kMostOfficeText));
}

std::optional<std::string> trimmed_text(std::string_view text) {
  text = trim(text);
  return text.empty() ? std::nullopt : std::optional<std::string>(text);
}

std::string read_whole(const FileDescriptor& file) {
  constexpr uint64_t kLargestInMemory = 256 * 1024 * 1024;
  const uint64_t size = size_of(file);
  if (size > kLargestInMemory) throw system_error(EFBIG);
  return read_at(file, 0, size);
}

}  // namespace quorva
