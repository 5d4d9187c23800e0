#include "llm/protocol/reply.h"

#include <algorithm>
#include <string>

#include "base/characters.h"
#include "base/number_text.h"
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

std::string plain_key(std::string_view key) {
  std::string plain = reply_key(key);
  std::erase(plain, ' ');
  return plain;
}

std::string without_s(std::string key) {
  if (key.ends_with('s')) key.pop_back();
  return key;
}

enum class Want { kAny, kTruth, kNumber, kText, kList, kObject };

// By a type of this program, or by the JSON schema of a tool.
struct Wanted {
  const json::Type* type = nullptr;
  const json::Value* schema = nullptr;

  Want want() const {
    using json::Kind;
    if (schema) {
      const std::string_view name = *schema->text_at("/type");
      if (name == "integer") return Want::kNumber;
      constexpr std::string_view kNames[] = {"", "boolean", "number", "string", "array", "object"};
      const auto found = std::ranges::find(kNames, name);
      return found == std::end(kNames) ? Want::kAny : static_cast<Want>(found - kNames);
    }
    switch (type->kind) {
      case Kind::kBoolean:
        return Want::kTruth;
      case Kind::kInteger:
      case Kind::kFloat:
        return Want::kNumber;
      case Kind::kText:
        return Want::kText;
      case Kind::kList:
        return Want::kList;
      case Kind::kRecord:
        return Want::kObject;
      default:
        return Want::kAny;
    }
  }

  Wanted element() const {
    return schema ? Wanted{.schema = schema->find("items")} : Wanted{.type = type->element};
  }

  // By their keys. Those with readers of their own know best.
  std::vector<std::pair<std::string_view, Wanted>> members() const {
    std::vector<std::pair<std::string_view, Wanted>> members;
    if (schema) {
      const json::Value* listed = schema->find("properties");
      for (const auto& [key, member] : *listed->get<json::Value::Object>())
        members.push_back({key, {.schema = &member}});
    } else {
      for (const json::Field& field : type->record->fields())
        members.push_back(
            {field.key(), {.type = field.has_own_reader() ? &json::type_of<json::Value> : &field.type()}});
    }
    return members;
  }
};

bool is(const json::Value& value, Want want) {
  if (want == Want::kTruth) return value.get<bool>();
  if (want == Want::kNumber) return value.number().has_value();
  return want == Want::kList ? value.get<json::Value::Array>() != nullptr
                             : value.get<json::Value::Object>() != nullptr;
}

void fit(json::Value& value, const Wanted& wanted) {
  if (wanted.type && wanted.type->kind == json::Kind::kOptional) return fit(value, wanted.element());
  const Want want = wanted.want();
  if (want == Want::kAny || value.is_null()) return;
  const auto* text = value.get<std::string>();
  if (want == Want::kText) {
    if (value.number() || value.get<bool>()) value = json::to_json_string(value);
    return;
  }
  if (text) {
    auto meant = json::parse_if_json(want == Want::kTruth ? to_lower(trim(*text)) : *text);
    if (meant && is(*meant, want)) value = std::move(*meant);
  }
  if (want == Want::kList) {
    const bool is_empty = value.get<std::string>() && trim(*value.get<std::string>()).empty();
    if (!is(value, want)) value = is_empty ? json::Value::Array() : json::Value::Array{std::move(value)};
    for (json::Value& element : *value.get<json::Value::Array>()) fit(element, wanted.element());
  }
  auto* const members = value.get<json::Value::Object>();
  if (want != Want::kObject || !members) return;
  const auto known = wanted.members();
  const auto is_known = [&](const std::string& plain) {
    return std::ranges::any_of(known, [&](const auto& member) { return plain_key(member.first) == plain; });
  };
  for (const auto& [key, member] : known) {
    if (!members->contains(key)) {
      const auto same = std::ranges::find_if(*members, [&](const auto& given) {
        const std::string plain = plain_key(given.first), meant = plain_key(key);
        return plain == meant || (without_s(plain) == without_s(meant) && !is_known(plain));
      });
      if (same == members->end()) continue;
      auto node = members->extract(same);
      node.key() = key;
      members->insert(std::move(node));
    }
    fit(members->find(key)->second, member);
  }
}

}  // namespace

std::string reply_key(std::string_view written) {
  std::string key;
  char last = ' ';
  for (const char c : written) {
    const bool is_word = static_cast<unsigned char>(c) >= 0x80 || is_ascii_letter(c) || is_ascii_digit(c);
    const bool begins_word = c >= 'A' && c <= 'Z' && last >= 'a' && last <= 'z';
    if ((!is_word || begins_word) && !key.empty() && key.back() != ' ') key += ' ';
    if (is_word) key += c;
    last = c;
  }
  return to_lower(trim(key));
}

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

json::Value fitted(json::Value value, const json::Type& wanted) {
  fit(value, {.type = &wanted});
  return value;
}

json::Value fitted(json::Value value, const json::Value& schema) {
  fit(value, {.schema = &schema});
  return value;
}

bool says_nothing(std::string_view text) {
  const auto is_meant = [&](const char* word) { return equal_but_ascii_case(trim(text), word); };
  return count_characters(text, is_letter_or_digit) == 0 || is_meant("none") || is_meant("null") ||
         is_meant("n/a");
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
