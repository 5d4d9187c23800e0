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

std::string plain_key(std::string_view key) {
  std::string plain = reply_key(key);
  std::erase(plain, ' ');
  return plain;
}

std::string without_s(std::string key) {
  if (key.ends_with('s')) key.pop_back();
  return key;
}

// Gives the member that is meant by the key this very key. False when there is none.
bool name_member(json::Value::Object& members, std::string_view key, const auto& is_meant) {
  if (members.contains(key)) return true;
  const auto meant =
      std::ranges::find_if(members, [&](const auto& member) { return is_meant(plain_key(member.first)); });
  if (meant == members.end()) return false;
  auto node = members.extract(meant);
  node.key() = key;
  members.insert(std::move(node));
  return true;
}

bool name_member(json::Value& value, std::string_view key) {
  auto* const members = value.get<json::Value::Object>();
  return members && name_member(*members, key, [wanted = plain_key(key)](const std::string& plain) {
           return plain == wanted;
         });
}

// Some models put their JSON into a text, once more escaped.
std::optional<json::Value> object_in_text(const json::Value& value) {
  const auto* text = value.get<std::string>();
  if (!text || !trim(*text).starts_with('{')) return std::nullopt;
  const ReadLoosely read = read_loose_json(trim(*text));
  return read.value && !read.is_cut_short ? std::optional(strictly(*read.value)) : std::nullopt;
}

json::Value* find_object(json::Value& value, std::initializer_list<std::string_view> keys) {
  if (auto object = object_in_text(value)) {
    if (find_object(*object, keys)) value = *std::move(object);
  }
  if (auto* list = value.get<json::Value::Array>()) {
    for (json::Value& element : *list) {
      if (json::Value* found = find_object(element, keys)) return found;
    }
  }
  auto* const members = value.get<json::Value::Object>();
  if (!members) return nullptr;
  const auto named = std::ranges::count_if(keys, [&](auto key) { return name_member(value, key); });
  if (keys.size() == 0 || named > 0) return &value;
  for (auto& [key, member] : *members) {
    if (json::Value* found = find_object(member, keys)) return found;
  }
  return nullptr;
}

void collect_elements(json::Value& value, std::string_view key, json::Value::Array& elements) {
  if (name_member(value, key)) return elements.push_back(std::move(value));
  if (auto* list = value.get<json::Value::Array>()) {
    for (json::Value& element : *list) collect_elements(element, key, elements);
  } else if (auto* members = value.get<json::Value::Object>()) {
    for (auto& [name, member] : *members) collect_elements(member, key, elements);
  }
}

// In the languages of the pages, and those next to them.
std::optional<bool> truth_in(std::string_view text) {
  constexpr std::string_view kYes[] = {"true", "yes", "1",   "on", "ja", "oui", "vrai", "sí",
                                       "si",   "sì",  "sim", "是", "对", "對",  "예",   "네"};
  constexpr std::string_view kNo[] = {"false", "no",  "0",  "off", "nein",   "non",
                                      "faux",  "não", "否", "不",  "아니요", "아니오"};
  const std::string word = to_lower(trim(text));
  if (std::ranges::find(kYes, word) != std::end(kYes)) return true;
  return std::ranges::find(kNo, word) == std::end(kNo) ? std::nullopt : std::optional(false);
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
  if (want == Want::kNumber) return value.number().has_value();
  return want == Want::kList ? value.get<json::Value::Array>() != nullptr
                             : value.get<json::Value::Object>() != nullptr;
}

void fit(json::Value& value, const Wanted& wanted) {
  if (wanted.type && wanted.type->kind == json::Kind::kOptional) return fit(value, wanted.element());
  const Want want = wanted.want();
  if (want == Want::kAny || value.is_null()) return;
  if (auto* list = value.get<json::Value::Array>();
      list && list->size() == 1 && want != Want::kList && want != Want::kObject) {
    value = json::Value(std::move(list->front()));
  }
  const auto* text = value.get<std::string>();
  if (want == Want::kText) {
    if (value.number() || value.get<bool>()) value = json::to_json_string(value);
    return;
  }
  if (want == Want::kTruth) {
    if (const auto truth = truth_in(text ? *text : json::to_json_string(value))) value = *truth;
  } else if (want == Want::kObject) {
    if (auto object = object_in_text(value)) value = *std::move(object);
  } else if (auto meant = text ? json::parse_if_json(*text) : std::nullopt; meant && is(*meant, want)) {
    value = std::move(*meant);
  }
  if (want == Want::kList) {
    const bool is_empty = value.get<std::string>() && trim(*value.get<std::string>()).empty();
    if (!is(value, want)) value = is_empty ? json::Value::Array() : json::Value::Array{std::move(value)};
    for (json::Value& element : *value.get<json::Value::Array>()) fit(element, wanted.element());
  }
  auto* const members = value.get<json::Value::Object>();
  if (want != Want::kObject || !members) return;
  if (wanted.type) *members = with_small_keys(std::move(*members));
  const auto known = wanted.members();
  const auto is_known = [&](const std::string& plain) {
    return std::ranges::any_of(known, [&](const auto& member) { return plain_key(member.first) == plain; });
  };
  for (const auto& [key, member] : known) {
    const std::string meant = plain_key(key);
    const bool is_there = name_member(*members, key, [&](const std::string& plain) {
      return plain == meant || (without_s(plain) == without_s(meant) && !is_known(plain));
    });
    if (is_there) fit(members->find(key)->second, member);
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

json::Value::Object with_small_keys(json::Value::Object members) {
  json::Value::Object renamed;
  for (auto& [key, member] : members) {
    const bool has_capital = !key.empty() && key[0] >= 'A' && key[0] <= 'Z';
    renamed.emplace(has_capital ? to_lower(key) : key, std::move(member));
  }
  return renamed;
}

std::vector<LooseJson> loose_values_in_reply(std::string_view whole_reply, CutShort cut) {
  std::string answer = without_thoughts(whole_reply);
  const auto escaped = trim(answer).starts_with('"') ? json::parse_if_json(trim(answer)) : std::nullopt;
  if (const auto* text = escaped ? escaped->get<std::string>() : nullptr) answer = *text;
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
    if (read.is_cut_short && cut == CutShort::kRefuse) return {};
    if (read.value) values.push_back(std::move(*read.value));  // What nests too deep is none.
    at += read.length;
  }
  return values;
}

std::vector<json::Value> values_in_reply(std::string_view reply) {
  std::vector<json::Value> values;
  for (const LooseJson& value : loose_values_in_reply(reply)) values.push_back(strictly(value));
  return values;
}

json::Value find_in_reply(std::string_view reply, std::initializer_list<std::string_view> keys) {
  std::vector<json::Value> values = values_in_reply(reply);
  for (auto value = values.rbegin(); value != values.rend(); ++value) {
    if (json::Value* found = find_object(*value, keys)) return std::move(*found);
  }
  return nullptr;
}

std::optional<json::Value::Array> find_list_in_reply(std::string_view reply, std::string_view key,
                                                     std::string_view element_key) {
  const json::Value object = find_in_reply(reply, {key});
  const json::Value* found = object.find(key);
  if (const auto* list = found ? found->get<json::Value::Array>() : nullptr) return *list;
  json::Value::Array elements;
  for (json::Value& value : values_in_reply(reply)) collect_elements(value, element_key, elements);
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
  const auto says_something = [](UChar32 character) {  // An emoji does, too.
    return is_letter_or_digit(character) || (character >= 0 && u_charType(character) == U_OTHER_SYMBOL);
  };
  return count_characters(text, says_something) == 0 || is_meant("none") || is_meant("null") ||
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
