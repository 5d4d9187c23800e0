/*
 * Follows a growing JSON reply byte by byte and notes the offsets at which it can be cut. Each
 * call of feed gets the whole reply again and resumes at at_, so a text, an escape or a comment
 * may be split between calls. Reading ends for good when the outermost bracket closes or a cut is
 * set. The free functions at the end must get the same reply, since they apply these offsets to
 * it.
 */
#include "sort/planners/json_stream_scanner.h"

#include <algorithm>

namespace quorva {
namespace {

bool is_plan_key(std::string_view key) {
  return key == "sortingPlan" || key == "sorting_plan";
}

bool belongs_to_plan(std::string_view key) {
  return is_plan_key(key) || key == "newFolders" || key == "new_folders" || key == "leftInPlace" ||
         key == "left_in_place";
}

bool may_follow(char bracket, char c) {
  return bracket == '{' ? c == '"' || c == '}' : c == '{' || c == ']';
}

}  // namespace

void JsonStreamScanner::feed(std::string_view reply) {
  while (at_ < reply.size() && !closed_end_ && !cut_) {
    const char c = reply[at_++];
    if (in_comment_) {
      in_comment_ = c != '\n';
    } else if (in_text_) {
      read_in_text(c, reply);
    } else if (c == '/' && !open_.empty()) {
      // A bracket was read before this slash, so at_ is at least 2 and the byte before it exists.
      in_comment_ = reply[at_ - 2] == '/';
    } else if (c != ' ' && c != '\t' && c != '\n' && c != '\r') {
      read(c);
      last_ = c;
    }
  }
}

void JsonStreamScanner::read_in_text(char c, std::string_view reply) {
  if (escaped_) {
    escaped_ = false;
  } else if (c == '\\') {
    escaped_ = true;
  } else if (c == '"') {
    in_text_ = false;
    last_ = c;
    if (key_begin_) end_key(reply.substr(*key_begin_, at_ - 1 - *key_begin_));
    key_begin_.reset();
  }
}

void JsonStreamScanner::read(char c) {
  if (open_.empty() && c != '{' && c != '[') return;  // What stands before the plan is no JSON,
  // last_ is still the opening bracket here, so this tests just the first byte after it. The "C"
  // of "{Client}" empties open_, and its "}" is then skipped as prose.
  if (open_.size() == 1 && (last_ == '{' || last_ == '[') && !may_follow(last_, c))
    open_.clear();  // nor "{Client}".
  switch (c) {
    case '"':
      in_text_ = true;
      if (open_ == "{" && (last_ == '{' || last_ == ',')) key_begin_ = at_;
      break;
    case ',':
      if (open_ == "{") last_comma_ = at_ - 1;
      break;
    case '[':
      if (open_.size() < 2) rows_in_list_ = 0;
      [[fallthrough]];
    case '{':
      open_ += c;
      break;
    case '}':
    case ']':
      close(c);
      break;
  }
}

void JsonStreamScanner::close(char bracket) {
  if (open_.empty()) return;
  if (bracket == '}' && (open_ == "{[{" || open_ == "[{")) {
    ++rows_done_;
    ++rows_in_list_;
    last_row_end_ = at_;
  }
  open_.pop_back();
  if (open_.empty()) closed_end_ = at_;
}

void JsonStreamScanner::end_key(std::string_view key) {
  const bool is_repeated = std::ranges::find(keys_, key) != keys_.end();
  const bool is_strange = std::ranges::any_of(keys_, is_plan_key) && !belongs_to_plan(key);
  // The cut lies before the comma, so that the bad key goes with it: {"sortingPlan":[],"x" is kept
  // as {"sortingPlan":[] and salvage_reply_object adds the brace.
  if (is_repeated || is_strange) cut_ = last_comma_;
  keys_.emplace_back(key);
}

std::optional<std::string> salvage_reply_object(const JsonStreamScanner& scanner, std::string_view reply) {
  if (scanner.closed_end_) return std::string(reply.substr(0, *scanner.closed_end_));
  if (scanner.cut_) return std::string(reply.substr(0, *scanner.cut_)) + "}";
  return std::nullopt;
}

std::optional<std::string> keep_finished_rows(const JsonStreamScanner& scanner, std::string_view reply) {
  if (scanner.rows_done_ == 0) return std::nullopt;
  return std::string(reply.substr(0, scanner.last_row_end_)) + "]}";
}

}  // namespace quorva
