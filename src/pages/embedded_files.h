// The pages, which the build puts into the program: see cmake/pages.cmake.
#pragma once

#include <span>

#include "base/embedded_file.h"

namespace quorva {

std::span<const EmbeddedFile> embedded_files();

}  // namespace quorva
