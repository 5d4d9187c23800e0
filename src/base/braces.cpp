#include "base/braces.h"

#include <algorithm>

namespace quorva {

std::string fill_braces(std::string_view text, const BraceFiller& filler) {
  std::string filled;
  while (!text.empty()) {
    const size_t open = std::min(text.find('{'), text.size());
    const size_t close = text.find('}', open);
    filled += text.substr(0, open);
    if (close == std::string_view::npos) return filled.append(text.substr(open));
    const std::string_view placeholder = text.substr(open, close + 1 - open);
    text.remove_prefix(close + 1);
    filled += filler(placeholder.substr(1, placeholder.size() - 2), text).value_or(std::string(placeholder));
  }
  return filled;
}

}  // namespace quorva
