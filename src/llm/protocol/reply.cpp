#include "llm/protocol/reply.h"

#include <algorithm>
#include <string>

#include "base/text.h"
#include "llm/protocol/loose_json.h"
#include "llm/protocol/thoughts.h"

namespace quorva {
namespace {

// Texts in which brackets stand everywhere shall not take for ever.
constexpr size_t kMostReadings = 16;  // Of the whole reply.

// "{Client}" and "[sic]" begin no JSON.
bool may_begin_json(std::string_view text) {
  const size_t next = text.find_first_not_of(" \t\r\n", 1);
  if (next == std::string_view::npos) return false;
  const std::string_view inside = text.substr(next, 60);
  const std::string_view expected = text[0] == '{' ? "\"'`}/#" : "\"'`{[]/#";
  if (expected.find(inside[0]) != std::string_view::npos || inside.starts_with("“") ||
      inside.starts_with("„"))
    return true;
  // {file: "a"}
  const size_t end = inside.find_first_not_of("abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ_");
  return text[0] == '{' && end != 0 && end != std::string_view::npos && inside[end] == ':';
}

const json::Value* find_object(const json::Value& value, std::initializer_list<std::string_view> keys) {
  if (const auto* list = value.get<json::Value::Array>()) {
    for (const json::Value& element : *list) {
      if (const json::Value* found = find_object(element, keys)) return found;
    }
  }
  const auto* members = value.get<json::Value::Object>();
  if (!members) return nullptr;
  if (keys.size() == 0 ||
      std::ranges::any_of(keys, [&](std::string_view key) { return members->contains(key); }))
    return &value;
  for (const auto& [key, member] : *members) {
    if (const json::Value* found = find_object(member, keys)) return found;
  }
  return nullptr;
}

void collect_elements(const json::Value& value, std::string_view key, json::Value::Array& elements) {
  if (value.find(key)) return elements.push_back(value);
  if (const auto* list = value.get<json::Value::Array>()) {
    for (const json::Value& element : *list) collect_elements(element, key, elements);
  } else if (const auto* members = value.get<json::Value::Object>()) {
    for (const auto& [name, member] : *members) collect_elements(member, key, elements);
  }
}

}  // namespace

std::vector<LooseJson> loose_values_in_reply(std::string_view whole_reply, CutShort cut) {
  const std::string answer = without_thoughts(whole_reply);
  const std::string_view reply = answer;
  std::vector<LooseJson> values;
  size_t work = kMostReadings * reply.size();
  for (size_t at = reply.find_first_of("{["); at < reply.size(); at = reply.find_first_of("{[", at)) {
    const std::string_view rest = reply.substr(at);
    if (!may_begin_json(rest)) {
      ++at;
      continue;
    }
    ReadLoosely read = read_loose_json(rest);
    if (read.length > work) break;
    work -= read.length;
    const bool is_taken = read.value && !(read.is_cut_short && cut == CutShort::kRefuse);
    if (is_taken) values.push_back(std::move(*read.value));
    at += read.value && !is_taken ? 1 : read.length;  // What nests too deep is none.
  }
  return values;
}

std::vector<json::Value> values_in_reply(std::string_view reply, CutShort cut) {
  std::vector<json::Value> values;
  for (const LooseJson& value : loose_values_in_reply(reply, cut)) values.push_back(strictly(value));
  return values;
}

json::Value find_in_reply(std::string_view reply, std::initializer_list<std::string_view> keys,
                          CutShort cut) {
  const std::vector<json::Value> values = values_in_reply(reply, cut);
  for (auto value = values.rbegin(); value != values.rend(); ++value) {
    if (const json::Value* found = find_object(*value, keys)) return *found;
  }
  return nullptr;
}

std::optional<json::Value::Array> find_list_in_reply(std::string_view reply, std::string_view key,
                                                     std::string_view element_key) {
  const json::Value object = find_in_reply(reply, {key});
  const json::Value* found = object.find(key);
  if (const auto* list = found ? found->get<json::Value::Array>() : nullptr) return *list;
  json::Value::Array elements;
  for (const json::Value& value : values_in_reply(reply)) collect_elements(value, element_key, elements);
  return elements.empty() ? std::nullopt : std::optional(std::move(elements));
}

json::Value as_truth(const json::Value& value) {
  const auto* text = value.get<std::string>();
  const std::string word = text ? to_lower(trim(*text)) : "";
  return word == "true" || word == "false" ? json::Value(word == "true") : value;
}

json::Value as_list(const json::Value& value) {
  const auto* text = value.get<std::string>();
  return text && trim(*text).empty() ? json::Value::Array() : json::Value::Array{value};
}

json::Value without_nulls(json::Value value) {
  if (auto* members = value.get<json::Value::Object>()) {
    std::erase_if(*members, [](const auto& member) { return member.second.is_null(); });
    for (auto& [key, member] : *members) member = without_nulls(std::move(member));
  } else if (auto* elements = value.get<json::Value::Array>()) {
    for (json::Value& element : *elements) element = without_nulls(std::move(element));
  }
  return value;
}

}  // namespace quorva
