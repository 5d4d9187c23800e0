// Writes a zip archive from front to back, each file in pieces. It is our own because libzip reads all files
// only when the archive is closed, where one that can't be read loses them all.
//
//   ZipWriter zip(descriptor);
//   zip.begin({"notes.txt", modified, 0644});
//   zip.add(piece);  ...
//   zip.end();
//   zip.finish();
//
// For archives below 4 GB, of any number of files. All of these throw Error when writing fails.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "base/clock.h"

struct z_stream_s;

namespace quorva {

class ZipWriter {
 public:
  explicit ZipWriter(int descriptor);  // Of an empty file.

  struct Entry {
    std::string name;
    WallTime modified;
    uint32_t rights = 0600;
  };
  void begin(Entry entry);  // One that was begun before and not ended is no part of the archive.
  void add(std::string_view piece);
  void end();

  void finish();

 private:
  void deflate_input(int flush);
  void append_header(std::string& out, bool is_in_directory) const;
  void write_pending(size_t at_least);
  uint64_t position() const { return written_ + pending_.size(); }

  const int descriptor_;
  const std::shared_ptr<z_stream_s> deflater_;
  uint64_t written_ = 0;
  std::string pending_;

  Entry entry_;
  uint64_t entry_position_ = 0;
  uint32_t checksum_ = 0;

  std::string directory_;  // The central directory, which ends the archive.
  uint64_t count_ = 0;
};

}  // namespace quorva
