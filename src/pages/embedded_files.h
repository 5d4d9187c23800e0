// What the build puts into the program: see cmake/pages.cmake.
#pragma once

#include <span>
#include <string_view>

namespace quorva {

struct EmbeddedFile {
  std::string_view path;  // "/index.html"
  const char* begin;
  const char* end;
};

std::span<const EmbeddedFile> embedded_files();

}  // namespace quorva
