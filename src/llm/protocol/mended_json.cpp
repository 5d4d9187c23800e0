#include "llm/protocol/mended_json.h"

#include <fmt/format.h>

#include <vector>

namespace quorva {
namespace {

class Mender {
 public:
  explicit Mender(std::string_view text) : text_(text) {}

  MendedJson mend() {
    do {
      if (at_ == text_.size() || !read()) break;
    } while (!open_.empty());
    const bool is_cut_short = !open_.empty();
    while (!open_.empty()) close_unfinished();
    return {std::move(out_), at_, is_cut_short};
  }

 private:
  struct Open {
    char bracket;
    size_t whole;  // So much of the output ends with a whole member or element.
    bool has_colon = false;
  };

  // False where the text ends amid something.
  bool read() {
    const char c = text_[at_];
    switch (c) {
      case ' ':
      case '\t':
      case '\r':
      case '\n':
        ++at_;
        return true;
      case '"':
        if (!read_text()) return false;
        end_value();
        return true;
      case '{':
      case '[':
        out_ += c;
        open_.push_back({c, out_.size()});
        ++at_;
        return true;
      case '}':
      case ']':
        ++at_;
        close(c == '}' ? '{' : '[');
        return true;
      case ',':
        if (!out_.ends_with(',')) out_ += c;
        ++at_;
        return true;
      case ':':
        out_ += c;
        open_.back().has_colon = true;
        ++at_;
        return true;
      default:
        return read_word();
    }
  }

  bool read_text() {
    out_ += '"';
    while (++at_ < text_.size()) {
      const char c = text_[at_];
      if (c == '"') {
        out_ += text_[at_++];
        return true;
      }
      if (c == '\\') {
        if (++at_ == text_.size()) break;
        constexpr std::string_view kMeaning = "\"\\/bfnrtu";
        if (kMeaning.find(text_[at_]) != std::string_view::npos) out_ += '\\';
        out_ += text_[at_];
      } else if (static_cast<unsigned char>(c) < 0x20) {
        out_ += fmt::format("\\u{:04x}", c);
      } else {
        out_ += c;
      }
    }
    return false;
  }

  // A number, true, false or null. Others are found out by whoever parses the output.
  bool read_word() {
    const size_t end = text_.find_first_of(",:]}[{\" \t\r\n", at_);
    if (end == std::string_view::npos) return false;
    out_ += text_.substr(at_, end - at_);
    at_ = end;
    end_value();
    return true;
  }

  void end_value() {
    if (open_.empty()) return;
    Open& parent = open_.back();
    if (parent.bracket == '{' && !parent.has_colon) return;  // It was a key.
    parent.whole = out_.size();
    parent.has_colon = false;
  }

  // Also closes what lies deeper and was forgotten.
  void close(char bracket) {
    size_t depth = open_.size();
    while (depth > 0 && open_[depth - 1].bracket != bracket) --depth;
    if (depth == 0) return;  // A bracket too many.
    while (open_.size() >= depth) end_container();
  }

  void end_container() {
    if (out_.ends_with(',')) out_.pop_back();
    out_ += open_.back().bracket == '{' ? '}' : ']';
    open_.pop_back();
    end_value();
  }

  void close_unfinished() {
    const bool is_element = open_.size() > 1 && open_[open_.size() - 2].bracket == '[';
    if (is_element && open_.back().bracket == '{') {
      open_.pop_back();
      out_.resize(open_.back().whole);
    } else {
      out_.resize(open_.back().whole);
      end_container();
    }
  }

  const std::string_view text_;
  size_t at_ = 0;
  std::string out_;
  std::vector<Open> open_;
};

}  // namespace

MendedJson mend_json(std::string_view text) {
  return Mender(text).mend();
}

}  // namespace quorva
