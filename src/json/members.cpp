/*
 * Splits a JSON object into its keys and the raw text of their values. A value is turned into a
 * C++ type only when it is asked for, by a description of that type which says how to read it and
 * where a field lies.
 */
#include "json/members.h"

#include "json/record.h"
#include "json/record_table.h"
#include "json/text_reader.h"

namespace quorva::json {

bool reads(const Record& record, std::string_view key) {
  return RecordTable::of(record).find(key, 0) != RecordTable::kNone;
}

Members::Members(std::string_view text) {
  TextReader in(text);
  // Any other form, such as a list, gives no members, but is still gone through to its end.
  if (in.form() != Form::kObject) {
    in.skip();
    in.end();
    return;
  }
  TextReader::Object object(in);
  std::string_view key;
  std::string buffer;
  while (object.next(key, buffer)) {
    Member& member = members_.emplace_back(std::string(key));
    in = object.value();
    in.form();  // Steps over white space.
    // Marked after the white space, so a text begins with the value itself: has_value() compares
    // it with "null" as a whole.
    const auto start = in.mark();
    in.skip();
    member.text = in.since(start);
  }
  in.end();
}

// A key that stands twice has its later value.
std::string_view Members::text_of(std::string_view key) const {
  for (size_t i = members_.size(); i-- > 0;) {
    if (members_[i].key == key) return members_[i].text;
  }
  return {};
}

bool Members::has_value(std::string_view key) const {
  const std::string_view text = text_of(key);
  return !text.empty() && text != "null";
}

void Members::read_field(const Record& record, size_t place, void* out) const {
  const RecordTable::Line& line = RecordTable::of(record).lines.at(place);
  // `out` is the whole record, and the line's offset leads to the field.
  read(line.key, *line.type, static_cast<char*>(out) + line.offset);
}

void Members::read(std::string_view key, const Type& type, void* out) const {
  const std::string_view text = text_of(key);
  // Only a missing key has empty text; an empty string still has its quotes.
  if (text.empty()) throw ReadError("missing field `" + std::string(key) + "`");
  try {
    read_text(type, out, text);
  } catch (const ReadError&) {
    // Read again as a value, by the rules for values: they give the error its text.
    type.clear(out);
    // If this reading succeeds where the first failed, its value stands and nothing is thrown.
    read_value(type, out, parse(text));
  }
}

}  // namespace quorva::json
