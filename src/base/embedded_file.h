// A file that the build puts into the program: see cmake/embed_files.cmake.
#pragma once

#include <string_view>

namespace quorva {

struct EmbeddedFile {
  std::string_view path;  // "/index.html"
  const char* begin;
  const char* end;
};

}  // namespace quorva
