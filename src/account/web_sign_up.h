// The way back into the program from the pages in the browser where a person signs up: a link that carries
// tokens. It is taken only once, and only when the program waits for it, because anybody can make such links.
#pragma once

#include <mutex>
#include <optional>
#include <string>

namespace quorva {

class WebSignUp {
 public:
  std::string begin();  // What the link has to carry. Earlier ones are worth nothing any more.
  bool consume(const std::optional<std::string>& state);

 private:
  std::mutex mutex_;
  std::optional<std::string> pending_;
};

}  // namespace quorva
