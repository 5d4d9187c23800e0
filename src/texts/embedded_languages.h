// The files of ui/text/languages, which the build puts into the program: see cmake/languages.cmake.
#pragma once

#include <span>

#include "base/embedded_file.h"

namespace quorva {

std::span<const EmbeddedFile> embedded_languages();

}  // namespace quorva
