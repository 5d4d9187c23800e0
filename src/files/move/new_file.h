// A file that nobody sees until it is whole. It has no name while it is written (O_TMPFILE) and gets one
// after the fsync, so nothing of it is left when the program dies or the disk is full:
//
//   NewFile copy;
//   std::error_code error = copy.create_for(destination);
//   if (!error) error = copy_file_into(copy.descriptor(), source, go_on);
//   if (!error) error = copy.flush();
//   if (!error) error = copy.give_name(destination);
#pragma once

#include <filesystem>
#include <functional>
#include <system_error>

#include "os/file_descriptor.h"

namespace quorva {

class NewFile {
 public:
  NewFile() = default;
  NewFile(const NewFile&) = delete;
  ~NewFile();

  // Readies it on the volume of the folder in which it shall lie.
  [[nodiscard]] std::error_code create_for(const std::filesystem::path& destination);
  int descriptor() const { return file_.get(); }

  [[nodiscard]] std::error_code flush();  // Until all of it is safe on the disk.

  [[nodiscard]] std::error_code give_name(
      const std::filesystem::path& destination);  // `file_exists` when it is taken.
  [[nodiscard]] std::error_code replace(const std::filesystem::path& destination);  // In one step.

 private:
  FileDescriptor file_;
  std::filesystem::path partial_;  // Its hidden name, where a file system knows no files without one.
};

// Asked between the pieces of a long copy. An error ends the copy and becomes its own.
using GoOn = std::function<std::error_code()>;

// Gives an empty file all that another one holds and is: content, rights, times, tags. Holes stay holes.
[[nodiscard]] std::error_code copy_file_into(int copy, int source, const GoOn& go_on);

// Whether what comes to a free name in that folder is preceded by an empty one of that name.
bool needs_placeholders(const std::filesystem::path& folder);

// For the start of the program: deletes what one that died had not finished, on disks where files need a
// name.
void remove_left_partial_files();

}  // namespace quorva
