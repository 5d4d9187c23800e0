// The strings of a workbook, which its cells name by number. They take a bounded room; those beyond are
// empty.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace quorva {

class SharedStrings {
 public:
  void add(std::string_view text) {
    is_full_ |= texts_.size() + text.size() + (ends_.size() + 1) * sizeof(uint32_t) > kMostMemory;
    if (is_full_) return;
    texts_ += text;
    ends_.push_back(static_cast<uint32_t>(texts_.size()));
  }

  bool is_full() const { return is_full_; }

  std::string_view operator[](size_t index) const {
    if (index >= ends_.size()) return {};
    const uint32_t begin = index == 0 ? 0 : ends_[index - 1];
    return std::string_view(texts_).substr(begin, ends_[index] - begin);
  }

 private:
  static constexpr size_t kMostMemory = 64 * 1024 * 1024;

  std::string texts_;
  std::vector<uint32_t> ends_;
  bool is_full_ = false;
};

}  // namespace quorva
