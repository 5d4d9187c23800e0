/*
 * Writes the TypeScript source that declares commands, events, named types and phrases for the
 * pages. One Printer is used in three passes: it collects the named types with the way each one
 * travels, finds those whose sent and received forms differ, and only then prints. The order
 * matters because a reference comes out as "Rule" or "SentRule" according to what the first two
 * passes found. The Printer keeps names as string_views, so their texts must outlive it.
 */
#include "bridge/typescript.h"

#include <fmt/format.h>

#include <algorithm>
#include <cctype>
#include <set>
#include <stdexcept>
#include <utility>

namespace quorva {

namespace {

constexpr std::string_view kHead =
    R"(// What pages may ask of the core, and what it tells them. Printed by `build/bin/quorva-host --types`; not
// edited by hand. A record has two types where pages may send it otherwise than they receive it: what may be
// left out of `SentRule` is surely there in `Rule`. A command without an `error` is refused with a text.

export type Json = null | boolean | number | string | Json[] | { [key: string]: Json };
export type None = Record<string, never>;

// What the core says to people, beside its English text: a code out of `phrases` below, and what fills its braces.
// Where that text is another one than theirs, because other programs know it, it stands above as `Fixed`.
export type SaidPhrase = { code: PhraseCode; facts: { [name: string]: string | number | SaidPhrase } };
export type PhraseCode = keyof typeof phrases extends infer Key
  ? Key extends `${infer Code}.${"one" | "other"}` ? Code : Key
  : never;
)";

enum class Way { kReceived, kSent };  // As the pages see it.

// Anything but letters, digits and underscores gets quotes, as in "sort-progress". The lambda
// takes unsigned char because std::isalnum is undefined for negative values.
std::string print_key(std::string_view key) {
  const auto is_plain = [](unsigned char c) { return std::isalnum(c) || c == '_'; };
  return std::ranges::all_of(key, is_plain) ? std::string(key) : json::json_quote_text(key);
}

// Records and choices between records are printed once, under their names; all other types where they stand.
std::string_view name_of(const json::Type& type) {
  return type.record ? type.record->name() : type.choice_name;
}

class Printer {
 public:
  // Every type must be added, and then be told apart, before the first is printed.
  void add(const json::Type& type, Way way) {
    // Lists, maps, optionals and pairs get no declaration, but what they hold may need one, so the
    // walk goes through them first.
    if (type.element) add(*type.element, way);
    if (type.second) add(*type.second, way);
    const std::string_view name = name_of(type);
    // A kAny type is printed by its name if it has one, but is not declared from here: the
    // declaration must stand elsewhere in the output, as that of SaidPhrase does in kHead.
    if (name.empty() || type.kind == json::Kind::kAny) return;

    const auto [known, is_new] = named_.try_emplace(name, &type);
    // Types are compared by address, since a second type of the same name would yield two clashing
    // declarations.
    if (known->second != &type) throw std::logic_error(fmt::format("two records are called {}", name));
    // Entered before the fields are visited, which ends the walk for a record that contains
    // itself. A type met the other way is walked again, as other fields may count there.
    if (!ways_.emplace(name, way).second) return;
    for (const json::Type* choice : type.choices) add(*choice, way);
    if (!type.record) return;
    for (const json::Field& field : type.record->fields()) {
      if (is_there(field, way)) add(field.type(), way);
    }
  }

  // Finds the types that need a name for each way: they differ themselves, or hold one that does.
  void tell_apart() {
    // Repeats until a round finds nothing new, because a holder differs only once its part is
    // known to. Say Batch holds a list of Rule, and Rule has a field that only senders may leave
    // out. Round one compares Batch first and finds it equal, then marks Rule. In round two Batch
    // reads "SentRule[]" against "Rule[]" and is marked too. Round three adds nothing and ends the
    // loop.
    size_t known;
    do {
      known = differing_.size();
      for (const auto& [name, type] : named_) {
        if (goes_both_ways(name) &&
            print_named_type(*type, Way::kSent) != print_named_type(*type, Way::kReceived))
          differing_.insert(name);
      }
    } while (differing_.size() > known);
  }

  std::string print(const json::Type& type, Way way) const {
    switch (type.kind) {
      case json::Kind::kBoolean:
        return "boolean";
      case json::Kind::kInteger:
      case json::Kind::kFloat:
        return "number";
      case json::Kind::kText:
        return type.names.empty() ? "string" : print_names(type, way);
      case json::Kind::kAny:
        return type.choice_name.empty() ? "Json" : std::string(type.choice_name);
      case json::Kind::kEnum:
        return print_names(type, way);
      case json::Kind::kRecord:
      case json::Kind::kOneOf:
        return print_name(name_of(type), way);
      case json::Kind::kOptional:
        return print(*type.element, way) + " | null";
      case json::Kind::kList:
        return print_list(print(*type.element, way));
      case json::Kind::kPair:
        return fmt::format("[{}, {}]", print(*type.element, way), print(*type.second, way));
      case json::Kind::kMap:
        return fmt::format("{{ [key: string]: {} }}", print(*type.element, way));
    }
    throw std::logic_error("a type without a form in TypeScript");
  }

  std::string print_named_types() const {
    std::string out;
    for (const auto& [name, way] : ways_) {
      // A type that goes both ways in one form is declared once, by its kReceived entry. One that
      // is only sent keeps its plain name, as differing_ holds just types that go both ways.
      const bool is_printed = way == Way::kSent && goes_both_ways(name) && !differing_.contains(name);
      if (!is_printed) out += print_named_type(*named_.at(name), way);
    }
    return out;
  }

 private:
  static bool is_there(const json::Field& field, Way way) {
    return way == Way::kSent ? field.is_read() : field.is_written();
  }

  bool goes_both_ways(std::string_view name) const {
    return ways_.contains({name, Way::kSent}) && ways_.contains({name, Way::kReceived});
  }

  std::string print_name(std::string_view name, Way way) const {
    return fmt::format("{}{}", way == Way::kSent && differing_.contains(name) ? "Sent" : "", name);
  }

  // The core writes the first name of a value and reads them all.
  static std::string print_names(const json::Type& type, Way way) {
    std::string out;
    std::set<int64_t> printed;
    for (const json::Name& name : type.names) {
      // With "asc" and "ascending" both standing for 1, pages may send either but receive only
      // "asc", the first. The insert must run before the way is tested, so that each value is
      // noted.
      if (!printed.insert(name.value).second && way == Way::kReceived) continue;
      out += (out.empty() ? "" : " | ") + json::json_quote_text(name.text);
    }
    return out;
  }

  static std::string print_list(const std::string& element) {
    // Without brackets "string | null[]" would mean a text or a list of nulls; this gives "(string
    // | null)[]". A bar deeper inside, as in a pair, brings brackets that change nothing.
    return element.find(" | ") == std::string::npos ? element + "[]" : fmt::format("({})[]", element);
  }

  std::string print_named_type(const json::Type& type, Way way) const {
    const std::string name = print_name(name_of(type), way);
    if (!type.record) {
      std::string out = fmt::format("\nexport type {} =", name);
      // names and choices run in parallel: the tag value at i selects the record at i, and the
      // intersection adds the tag to that record's own fields.
      for (size_t i = 0; i < type.choices.size(); ++i) {
        out += fmt::format("\n  | ({{ {}: {} }} & {})", type.tag, json::json_quote_text(type.names[i].text),
                           print(*type.choices[i], way));
      }
      return out + ";\n";
    }
    // An interface would be no Json.
    std::string out = fmt::format("\nexport type {} = {{\n", name);
    for (const json::Field& field : type.record->fields()) {
      if (is_there(field, way)) out += fmt::format("  {};\n", print_field(field, way));
    }
    return out + "};\n";
  }

  std::string print_field(const json::Field& field, Way way) const {
    const bool may_miss = way == Way::kSent ? field.may_be_absent() : field.may_be_omitted();
    const bool is_optional = field.type().kind == json::Kind::kOptional;
    // What is left out when it is none is never received as null.
    const bool may_be_null = way == Way::kSent ? field.may_be_null() : is_optional && !may_miss;
    // The optional is unwrapped because print would add its own null. So an optional number that
    // the core omits when empty is received as "depth?: number", and one it always writes as
    // "depth: number | null".
    const json::Type& type = is_optional ? *field.type().element : field.type();
    return fmt::format("{}{}: {}{}", print_key(field.key()), may_miss ? "?" : "", print(type, way),
                       may_be_null ? " | null" : "");
  }

  std::map<std::string_view, const json::Type*> named_;
  // Sorted by name, then way, which fixes the order of the declarations.
  std::set<std::pair<std::string_view, Way>> ways_;
  std::set<std::string_view> differing_;
};

// A parameter that may be left out may also be null. An optional type already prints its null, so
// it is added just for the others: a number that may be left out becomes "depth?: number | null"
// either way.
std::string print_arguments(const Command& command, const Printer& printer) {
  std::string out;
  for (const Parameter& parameter : command.arguments()) {
    const bool is_optional_type = parameter.type->kind == json::Kind::kOptional;
    out += fmt::format("{}{}{}: {}{}", out.empty() ? "" : "; ", parameter.name, parameter.optional ? "?" : "",
                       printer.print(*parameter.type, Way::kSent),
                       parameter.optional && !is_optional_type ? " | null" : "");
  }
  return out;
}

// No type means no payload, which Events::send also puts on the wire as null.
std::string print_received(const json::Type* type, const Printer& printer) {
  return type ? printer.print(*type, Way::kReceived) : "null";
}

// Each text for people; above it the fixed one, where that differs.
std::string print_phrases(const std::map<std::string_view, Phrase>& phrases) {
  std::string out = "\nexport const phrases = {\n";
  const auto print = [&](const Phrase& phrase, std::string_view ending, bool is_for_one) {
    const std::string_view text = phrase.for_people.text(is_for_one), fixed = phrase.fixed.text(is_for_one);
    if (fixed != text) out += fmt::format("  // Fixed: {}\n", json::json_quote_text(fixed));
    out += fmt::format("  \"{}{}\": {},\n", phrase.code, ending, json::json_quote_text(text));
  };
  for (const auto& [code, phrase] : phrases) {
    // A count in either text brings both forms, so that the fixed one can stand above its match:
    // "files.moved" becomes "files.moved.one" and "files.moved.other". PhraseCode in kHead strips
    // these endings again, so no code may itself end in one of them.
    const bool has_count = phrase.for_people.has_count() || phrase.fixed.has_count();
    if (has_count) print(phrase, ".one", true);
    print(phrase, has_count ? ".other" : "", false);
  }
  return out + "} as const;\n";
}

}  // namespace

// An empty Printer knows of no differing types, so records appear here under their plain names,
// without "Sent".
std::string print_arguments(const Command& command) {
  return print_arguments(command, Printer());
}

std::string print_typescript(const std::map<std::string, Command, std::less<>>& commands,
                             const std::map<std::string_view, const json::Type*>& events,
                             const std::map<std::string_view, Phrase>& phrases) {
  Printer printer;
  for (const auto& [name, command] : commands) {
    for (const Parameter& parameter : command.arguments()) printer.add(*parameter.type, Way::kSent);
    for (const json::Type* answer : {command.result, command.error}) {
      if (answer) printer.add(*answer, Way::kReceived);
    }
  }
  for (const auto& [name, payload] : events) {
    if (payload) printer.add(*payload, Way::kReceived);
  }
  printer.tell_apart();

  std::string out(kHead);
  out += "\nexport interface Commands {\n";
  for (const auto& [name, command] : commands) {
    // No arguments become None, because an empty object type in TypeScript would accept nearly any
    // value.
    const std::string arguments = print_arguments(command, printer);
    out += fmt::format("  {}: {{ args: {}; result: {}{} }};\n", print_key(name),
                       arguments.empty() ? "None" : "{ " + arguments + " }",
                       print_received(command.result, printer),
                       command.error ? "; error: " + print_received(command.error, printer) : "");
  }
  out += "}\n\nexport interface Events {\n";
  for (const auto& [name, payload] : events) {
    out += fmt::format("  {}: {};\n", print_key(name), print_received(payload, printer));
  }
  return out + "}\n" + printer.print_named_types() + print_phrases(phrases);
}

}  // namespace quorva
