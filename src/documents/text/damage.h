// A document that its reader can make nothing of. Each reader tells the log what it has missed.
#pragma once

#include <string>
#include <utility>

#include "base/error.h"
#include "base/meaning.h"

namespace quorva {

inline constexpr Phrase kDamagedDocument{"documents.damaged",
                                         "The file is damaged, or is not what its name says."};

inline Error damaged_document(std::string text) {
  return Error(meaning(kDamagedDocument, std::move(text)));
}

}  // namespace quorva
