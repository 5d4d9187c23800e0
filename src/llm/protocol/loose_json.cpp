/*
 * Reads JSON as models write it: with odd or missing quotes, comments, stray brackets, or an end
 * that is cut off. Reader goes through the text once, with at_ as its place, and builds a tree of
 * LooseJson. Its reading methods answer false when the text ends too early, and that false travels
 * up through the open containers while finished parts are kept. strictly then turns the tree into
 * an ordinary json::Value.
 */
#include "llm/protocol/loose_json.h"

#include <fmt/format.h>

#include <algorithm>
#include <utility>

#include "base/text.h"

namespace quorva {
namespace {

constexpr size_t npos = std::string_view::npos;
// Containers are read by recursion, so their depth is bounded to spare the stack: 100 may be open,
// and the next one ends the reading.
constexpr size_t kDeepest = 100;

constexpr std::pair<std::string_view, std::string_view> kQuotes[] = {
    {"\"", "\""}, {"'", "'"}, {"`", "`"}, {"“", "”"}, {"„", "“"}, {"«", "»"}, {"「", "」"}};

// Written as JSON has it, so that one parser knows what it means.
std::string without_escapes(std::string_view text) {
  if (text.find('\\') == npos) return std::string(text);
  std::string mended = "\"";
  for (size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    constexpr std::string_view kMeaning = "\"\\/bfnrtu";
    if (c == '\\' && i + 1 < text.size()) {
      const char next = text[++i];
      // A backslash is kept before a character that JSON lets it escape and dropped before others:
      // it\'s becomes it's. If the parser still refuses the result, the caller gets the text as it
      // was written.
      if (kMeaning.find(next) != npos) mended += c;
      mended += next;
    } else if (static_cast<unsigned char>(c) < 0x20) {
      mended += fmt::format("\\u{:04x}", c);
    } else if (c == '"') {
      mended += "\\\"";
    } else {
      mended += c;
    }
  }
  const auto value = json::parse_if_json(mended += '"');
  const auto* plain = value ? value->get<std::string>() : nullptr;
  return plain ? *plain : std::string(text);
}

class Reader {
 public:
  explicit Reader(std::string_view text) : text_(text) {}

  ReadLoosely read() {
    LooseJson value;
    const bool is_whole = read_value(value);
    // Too deep a text gives no value at all, not even the parts that were read.
    if (is_too_deep_) return {std::nullopt, at_, !is_whole};
    return {std::move(value), at_, !is_whole};
  }

 private:
  // All of them answer false where the text ends amid the value. What has been read of it by then is kept.
  bool read_value(LooseJson& value) {
    // There must be a character at at_. The reading starts at 0, so the text may not be empty, and
    // a leading blank would be taken for an empty word.
    const char c = text_[at_];
    if (c == '{' || c == '[') return read_members(value, c);
    if (const auto* quotes = quotes_here()) {
      value.kind = LooseJson::kText;
      return read_text(value.text, *quotes);
    }
    // A word that touches the end of the text counts as cut off, since 12 may be the beginning of
    // 123.
    const size_t end = text_.find_first_of(",:]}[{\" \t\r\n", at_);
    value.text = text_.substr(at_, end - at_);
    at_ = std::min(end, text_.size());
    return end != npos;
  }

  bool read_members(LooseJson& value, char bracket) {
    value.kind = bracket == '{' ? LooseJson::kObject : LooseJson::kList;
    if (open_.size() == kDeepest) is_too_deep_ = true;
    if (is_too_deep_) return false;
    open_ += bracket;
    ++at_;
    const bool is_whole = read_up_to_end(value);
    // Taken off on failure too, so that open_ matches the containers still being read.
    open_.pop_back();
    return is_whole;
  }

  bool read_up_to_end(LooseJson& value) {
    while (skip_blanks()) {
      const char c = text_[at_];
      if (c == '}' || c == ']') {
        const char opens = c == '}' ? '{' : '[';
        if (open_.back() == opens) {
          ++at_;
          return true;
        }
        // at_ stays on the bracket for the container above: in [{"a": 1] the ] ends the object
        // first, and then the list.
        if (open_.find(opens) != npos) return true;  // It closes what lies above, too.
        ++at_;                                       // One too many.
        continue;
      }
      if (c == ':') {
        ++at_;
        continue;
      }
      if (!read_member(value)) return false;
    }
    return false;
  }

  bool read_member(LooseJson& parent) {
    LooseJson::Member member;
    bool is_whole = read_value(member.value);
    // In an object, what is read first is taken for the key, whether it has quotes or not. A
    // container with members can't be one; it is kept with an empty key, and strictly leaves it
    // out.
    const bool is_key = parent.kind == LooseJson::kObject && member.value.members.empty() && is_whole;
    if (is_key) {
      member.key = std::move(member.value.text);
      member.value = {};
      if (!skip_blanks()) return false;
      if (text_[at_] != ':') return true;  // It has no value.
      ++at_;
      // Commas aren't skipped here. In {"a": , "b": 1} the comma shows that "a" has no value;
      // otherwise "b" would become its value.
      if (!skip_blanks(" \t\r\n")) return false;
      if (std::string_view(",}]").find(text_[at_]) != npos) return true;
      is_whole = read_value(member.value);
    }
    const bool is_row = parent.kind == LooseJson::kList && member.value.kind == LooseJson::kObject;
    const bool is_container =
        member.value.kind == LooseJson::kObject || member.value.kind == LooseJson::kList;
    // A cut text or word is dropped, as it could mislead. A cut container keeps its finished
    // members, but an object in a list is dropped, for it may lack fields: [{"a": 1}, {"b": tr
    // leaves one row.
    if (is_whole || (is_container && !is_row)) parent.members.push_back(std::move(member));
    return is_whole;
  }

  // And comments, and dots where something was left out. False at the end of the text.
  bool skip_blanks(std::string_view blanks = " \t\r\n,;") {
    while (at_ < text_.size()) {
      const std::string_view rest = text_.substr(at_);
      if (blanks.find(rest[0]) != npos) {
        ++at_;
      } else if (rest.starts_with("//") || rest.starts_with('#')) {
        // Stops at the line break, which the next round skips as a blank.
        at_ = std::min(text_.find('\n', at_), text_.size());
      } else if (rest.starts_with("/*")) {
        const size_t end = text_.find("*/", at_);
        at_ = end == npos ? text_.size() : end + 2;
      } else if (rest.starts_with("...") || rest.starts_with("…")) {
        // Three dots and the single character … both take three bytes in UTF-8.
        at_ += 3;
      } else {
        return true;
      }
    }
    return false;
  }

  const std::pair<std::string_view, std::string_view>* quotes_here() const {
    const std::string_view rest = text_.substr(at_);
    const auto quotes =
        std::ranges::find_if(kQuotes, [&](const auto& quotes) { return rest.starts_with(quotes.first); });
    return quotes == std::end(kQuotes) ? nullptr : &*quotes;
  }

  bool read_text(std::string& text, const std::pair<std::string_view, std::string_view>& quotes) {
    at_ += quotes.first.size();
    const size_t begin = at_;
    const char first = quotes.second[0];
    for (; at_ < text_.size(); ++at_) {
      // Steps over the escaped character as well, so an escaped quote doesn't end the text.
      if (text_[at_] == '\\') {
        ++at_;
      } else if (text_[at_] == first && text_.substr(at_).starts_with(quotes.second) &&
                 may_go_on(at_ + quotes.second.size())) {
        text = without_escapes(text_.substr(begin, at_ - begin));
        at_ += quotes.second.size();
        return true;
      }
    }
    // A backslash at the very end has moved at_ beyond the text, so it is set back.
    at_ = text_.size();
    return false;
  }

  // A quote within a text is followed by more of it.
  bool may_go_on(size_t place) const {
    // In "a "big" dog", the quotes around big are followed by letters and belong to the text; the
    // last one is followed by a comma and ends it. 0xE2 is the first byte of curly quotes and of
    // …, and a gap of more than 60 blanks also counts as an end.
    const size_t next = text_.find_first_not_of(" \t\r\n", place);
    return next == npos || next > place + 60 || std::string_view(",:]}[{\"/#.)").find(text_[next]) != npos ||
           text_[next] == '\'' || text_[next] == '`' || static_cast<unsigned char>(text_[next]) == 0xE2;
  }

  const std::string_view text_;
  size_t at_ = 0;
  std::string open_;  // The brackets.
  bool is_too_deep_ = false;
};

}  // namespace

// Quoted, "null" is a text and stays one.
bool LooseJson::is_null() const {
  return kind == kWord && (text.empty() || text == "null" || text == "None" || text == "undefined");
}

json::Value strictly(const LooseJson& value) {
  if (value.is_text()) return value.text;
  if (value.is_null()) return nullptr;
  if (value.kind == LooseJson::kWord) {
    // In lower case, Python's True and False parse as JSON. A word that still doesn't parse, such
    // as Berlin, becomes text in its own spelling.
    const std::string word = to_lower(value.text);
    return json::parse_if_json(word).value_or(value.text);
  }
  if (value.kind == LooseJson::kList) {
    json::Value::Array elements;
    for (const auto& [key, element] : value.members) elements.push_back(strictly(element));
    return elements;
  }
  json::Value::Object members;
  for (const auto& [key, member] : value.members) {
    // Of members with the same key the last one wins: {"a": 1, "a": 2} gives 2.
    if (!key.empty()) members.insert_or_assign(key, strictly(member));
  }
  return members;
}

ReadLoosely read_loose_json(std::string_view text) {
  return Reader(text).read();
}

}  // namespace quorva
