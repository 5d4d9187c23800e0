// Why the contents of a file were not read.
#pragma once

#include "base/phrase.h"

namespace quorva {

inline constexpr Phrase kFileNotRead{"reading.failed", "{file}: {cause}"};
inline constexpr Phrase kReadingTooSlow{"reading.too_slow", "It took longer than {seconds} seconds."};
inline constexpr Phrase kReadLater{
    "reading.later", "The language model was interrupted. The file is read again the next time."};
inline constexpr Phrase kReadingOff{"reading.off", "“Analyze file contents” is off in Settings."};

}  // namespace quorva
