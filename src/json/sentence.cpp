/*
 * Turns the code and facts of a Sentence into a JSON object and back, going down into facts that
 * are sentences themselves.
 */
#include "json/sentence.h"

#include <variant>

namespace quorva::json {

Value phrase_value(const Sentence& sentence) {
  if (sentence.code.empty()) return {};
  Value::Object facts;
  for (const Fact& fact : sentence.facts) {
    Value& value = facts[fact.name];
    if (const auto* inner = std::get_if<Sentence>(&fact.value)) {
      // An inner sentence without a code becomes its plain text, so read_phrase gives it back as a
      // string.
      value = inner->code.empty() ? Value(inner->text) : phrase_value(*inner);
    } else {
      std::visit(
          [&](const auto& plain) {
            if constexpr (!std::is_same_v<std::decay_t<decltype(plain)>, Sentence>) value = plain;
          },
          fact.value);
    }
  }
  return Value::Object{{"code", sentence.code}, {"facts", std::move(facts)}};
}

void read_phrase(Sentence& sentence, const Value& value) {
  sentence.code.clear();
  sentence.facts.clear();
  const std::string* code = value.text_at("/code");
  if (!code) return;
  sentence.code = *code;
  const Value* facts = value.find("facts");
  const auto* members = facts ? facts->get<Value::Object>() : nullptr;
  if (!members) return;
  for (const auto& [name, fact] : *members) {
    if (const auto* text = fact.get<std::string>()) {
      sentence.facts.emplace_back(name, *text);
    } else if (const auto* amount = fact.get<int64_t>()) {
      sentence.facts.emplace_back(name, *amount);
    } else if (fact.find("code")) {
      // The text of inner stays empty, as only code and facts are read. Facts that are neither
      // string nor integer and have no code are left out.
      Sentence inner;
      read_phrase(inner, fact);
      sentence.facts.emplace_back(name, std::move(inner));
    }
  }
}

}  // namespace quorva::json
