// Finds what was asked for in a model's reply. Models put thoughts, explanations and fences of backquotes
// around their JSON, wrap it into an object of their own, and bend its form: a comma too many, a line break
// inside a text, an end that is missing. The JSON libraries refuse all that, so the text is mended here
// before one reads it.
//
//   const auto verdict = read_reply<Verdict>(reply, {"valid"});   // Nothing when no object has such a key.
#pragma once

#include <algorithm>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "json/record.h"
#include "json/value.h"
#include "llm/protocol/loose_json.h"

namespace quorva {

// Of a reply that was cut short, elements of lists that are not finished are left out; or there is nothing in
// it, where a part would mean something else.
enum class CutShort { kTakeWhole, kRefuse };

// Every object and list that stands in it, in order. What a model has thought is no answer.
std::vector<json::Value> values_in_reply(std::string_view reply);
std::vector<LooseJson> loose_values_in_reply(std::string_view reply, CutShort cut = CutShort::kTakeWhole);

// The object with one of these keys, wherever it lies; the last one, because drafts come first. Without keys
// any object is good. null when there is none. Keys are the same without letter case, blanks, "_" and "-",
// and get the form in which they were asked for; so do those of lists and records.
json::Value find_in_reply(std::string_view reply, std::initializer_list<std::string_view> keys);

// The list under this key. Models also write its elements without it: alone, or in a list of another name.
// Then they are known by a key that each of them has. Nothing when there are none.
std::optional<json::Value::Array> find_list_in_reply(std::string_view reply, std::string_view key,
                                                     std::string_view element_key);

// "reason": null is as good as no reason.
json::Value without_nulls(json::Value value);

bool says_nothing(std::string_view text);  // "None", "n/a" and "-" are as good as no text, too.

// "Target Folder", "target_folder" and "targetFolder" are one key: "target folder".
std::string reply_key(std::string_view written);

json::Value::Object with_small_keys(json::Value::Object members);  // "Destination" is meant as "destination".

// The value as it was asked for, as far as it can mean that: "No" for false, 12 for "12", a single one for a
// list. Keys may also differ in an "s" at the end. What doesn't fit stays.
json::Value fitted(json::Value value, const json::Type& wanted);
json::Value fitted(json::Value value, const json::Value& schema);  // Of a tool.

template <class Record>
std::optional<Record> read_record(const json::Value& object) {
  try {
    return json::from_json<Record>(object);
  } catch (const json::ReadError&) {
    return std::nullopt;
  }
}

// A member that isn't what was asked for is left out. Nothing when that holds for all that have one of the
// keys.
template <class Record>
std::optional<Record> read_reply(std::string_view reply, std::initializer_list<std::string_view> keys = {}) {
  const json::Value found = fitted(without_nulls(find_in_reply(reply, keys)), json::type_of<Record>);
  const auto* members = found.get<json::Value::Object>();
  if (!members) return std::nullopt;
  if (auto whole = read_record<Record>(found)) return whole;

  json::Value::Object readable;
  bool has_key = keys.size() == 0;
  for (const auto& [key, member] : *members) {
    if (!read_record<Record>(json::Value::Object{{key, member}})) continue;
    readable[key] = member;
    has_key = has_key || std::ranges::find(keys, key) != keys.end();
  }
  if (!has_key || readable.empty()) return std::nullopt;
  return read_record<Record>(std::move(readable));
}

}  // namespace quorva
