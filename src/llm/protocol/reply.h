// Finds what was asked for in a model's reply. Models put thoughts, explanations and fences of backquotes
// around their JSON, wrap it into an object of their own, and bend its form: a comma too many, a line break
// inside a text, an end that is missing. The JSON libraries refuse all that, so the text is mended here
// before one reads it.
//
//   const auto verdict = read_reply<Verdict>(reply, {"valid"});   // Nothing when no object has such a key.
#pragma once

#include <initializer_list>
#include <optional>
#include <string_view>
#include <vector>

#include "json/record.h"
#include "json/value.h"

namespace quorva {

// Of a reply that was cut short, elements of lists that are not finished are left out; or all of it, where a
// part would mean something else.
enum class CutShort { kTakeWhole, kRefuse };

// Every object and list that stands in it, in order. What a model has thought is no answer.
std::vector<json::Value> values_in_reply(std::string_view reply, CutShort cut = CutShort::kTakeWhole);

// The object with one of these keys, wherever it lies; the last one, because drafts come first. Without keys
// any object is good. null when there is none.
json::Value find_in_reply(std::string_view reply, std::initializer_list<std::string_view> keys,
                          CutShort cut = CutShort::kTakeWhole);

// The list under this key. Models also write its elements without it: alone, or in a list of another name.
// Then they are known by a key that each of them has. Nothing when there are none.
std::optional<json::Value::Array> find_list_in_reply(std::string_view reply, std::string_view key,
                                                     std::string_view element_key);

// "reason": null is as good as no reason.
json::Value without_nulls(json::Value value);

template <class Record>
std::optional<Record> read_reply(std::string_view reply, std::initializer_list<std::string_view> keys = {}) {
  const json::Value found = find_in_reply(reply, keys);
  if (found.is_null()) return std::nullopt;
  try {
    return json::from_json<Record>(without_nulls(found));
  } catch (const json::ReadError&) {  // It has the key, but isn't what was asked for.
    return std::nullopt;
  }
}

}  // namespace quorva
