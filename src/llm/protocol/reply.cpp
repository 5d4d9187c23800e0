#include "llm/protocol/reply.h"

#include <cstddef>

#include "base/text.h"

namespace quorva {
namespace {

constexpr std::string_view kFence = "```";
constexpr std::string_view kJsonFence = "```json";

// Behind the quote that ends the text whose first byte stands at `at`.
size_t end_of_text(std::string_view json, size_t at) {
  while (at < json.size() && json[at] != '"') at += json[at] == '\\' ? 2 : 1;
  return at + 1;
}

}  // namespace

std::string_view extract_json_object(std::string_view reply) {
  reply = trim(reply);
  const size_t begin = reply.find('{');
  if (begin == std::string_view::npos) return reply;
  size_t depth = 0;
  for (size_t at = begin; at < reply.size();) {
    const char c = reply[at++];
    if (c == '"') at = end_of_text(reply, at);
    if (c == '{') ++depth;
    if (c == '}' && --depth == 0) return reply.substr(begin, at - begin);
  }
  return reply.substr(begin);
}

std::string_view strip_code_fence(std::string_view reply) {
  reply = trim(reply);
  if (reply.starts_with(kJsonFence)) {
    reply.remove_prefix(kJsonFence.size());
  } else if (reply.starts_with(kFence)) {
    reply.remove_prefix(kFence.size());
  }
  if (reply.ends_with(kFence)) reply.remove_suffix(kFence.size());
  return trim(reply);
}

}  // namespace quorva
