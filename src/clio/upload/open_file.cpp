/*
 * Opens a file once and reads its hash through that same descriptor, a piece at a time, so memory
 * use doesn't grow with the file. Failures of either step are reworded to say which one it was.
 */
#include "clio/upload/open_file.h"

#include <fmt/format.h>

#include "base/bytes.h"
#include "clio/api/failures.h"
#include "os/regular_file.h"
#include "os/system_error.h"

namespace quorva::clio {

OpenFile::OpenFile(const std::string& path) : descriptor(open_regular_file(path)) {
  const std::optional<FileFacts> known = file_facts(descriptor.get());
  if (!known) throw system_error();
  facts = *known;
}

std::string OpenFile::sha256_hex(const Run& run) const {
  constexpr size_t kPieceSize = 65'536;
  Sha256 hash;
  try {
    for (uint64_t place = 0;;) {
      if (run.stopped()) throw Stopped();
      const std::string piece = read_at(descriptor, place, kPieceSize);
      if (piece.empty()) return hex(hash.finish());
      hash.add(piece);
      // Moves by what was read, not by kPieceSize, so a short read skips nothing. Only an empty
      // piece ends the loop.
      place += piece.size();
    }
  } catch (const Error& error) {
    throw Error(caused_by(error.sentence(), kFileUnreadable, "read for hash"));
  }
}

OpenFile open_for_hash(const std::string& path) {
  try {
    return OpenFile(path);
  } catch (const Error& error) {
    throw Error(caused_by(error.sentence(), kFileUnreadable, "open for hash"));
  }
}

}  // namespace quorva::clio
