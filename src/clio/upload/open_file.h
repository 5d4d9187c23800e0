// A person's file on its way to Clio. It is opened once: what is checked, hashed and sent is the same file,
// whatever happens to its name meanwhile.
#pragma once

#include <string>

#include "base/task.h"
#include "os/file_descriptor.h"
#include "os/file_facts.h"

namespace quorva::clio {

struct OpenFile {
  explicit OpenFile(const std::string& path);  // Only a regular file. Throws Error with the system's reason.

  std::string sha256_hex(const Run& run) const;  // Of what it holds now. Throws Error, or Stopped.

  FileDescriptor descriptor;
  FileFacts facts;  // When it was opened.
};

OpenFile open_for_hash(const std::string& path);  // The same, and its failure names that step.

}  // namespace quorva::clio
