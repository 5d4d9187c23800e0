// What the record engine knows about a C++ type at run time. `type_of<T>` is made by the compiler for every
// type that a record may hold; the engine, and whoever prints types for the pages, walks over it:
//
//   const json::Type& type = json::type_of<std::vector<OsInfo>>;
//   type.kind                     // kList
//   type.element->kind            // kRecord
//   type.element->record->name()  // "OsInfo"; its fields are told in json/record.h
//
// Enumerations and variants get their names beside their declaration, in the namespace quorva and not in an
// unnamed one. A value without a name is written as null.
//
//   enum class ScanMode { kAi, kAutomation };
//   template <>
//   inline constexpr auto json::names_of<ScanMode> =
//       json::names<ScanMode>({{ScanMode::kAi, "ai"}, {ScanMode::kAutomation, "automation"}});
//
//   using ApplyError = std::variant<NotFound, Internal>;  // records, told apart by the key "kind"
//   template <>
//   inline constexpr auto json::choices_of<ApplyError> =
//       json::choices<ApplyError>("ApplyError", "kind", {"not_found", "internal"});
#pragma once

#include <array>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

#include "json/value.h"

namespace quorva::json {

class Record;

enum class Kind : uint8_t {
  kBoolean,
  kInteger,  // `bytes` wide
  kFloat,    // 4 or 8 `bytes`
  kText,     // a std::string or a path
  kAny,      // a json::Value, or what `to_value` makes one of
  kEnum,     // one of `names`
  kRecord,   // `record`
  kOneOf,    // a record out of `choices`, told apart by the key `tag`, which holds the name of the same place
  kOptional,  // an `element` or null
  kList,      // of `element`
  kPair,      // [`element`, `second`]
  kMap,       // an object with free keys, each with an `element`
};

struct Name {
  int64_t value;
  std::string_view text;
};

struct Type {
  using Visit = void(void* context, std::string_view key, const void* element);

  Kind kind;
  uint8_t bytes = 0;
  bool is_signed = false;
  const Type* element = nullptr;
  const Type* second = nullptr;
  const Record* record = nullptr;
  std::span<const Name> names = {};
  std::string_view choice_name = {};  // The name of a kOneOf as a whole, or of a kAny whose form is known.
  std::string_view tag = {};
  std::span<const Type* const> choices = {};

  const Name* find(std::string_view text) const {  // Among `names`.
    for (const Name& name : names) {
      if (name.text == text) return &name;
    }
    return nullptr;
  }

  // For the engine only: how the memory behind such a value is handled.
  size_t second_offset = 0;
  void (*clear)(void* value) = nullptr;
  // Makes room in an optional, list, map (under `key`) or variant (the choice of that name) and returns it.
  // A path takes `key` itself.
  void* (*add)(void* value, std::string_view key) = nullptr;
  void (*drop_last)(void* list) = nullptr;
  // Visits everything inside, with its key in a map, its name in a variant, its text in a path.
  void (*each)(const void* value, void* context, Visit* visit) = nullptr;
  // Of a kAny that is no json::Value itself.
  Value (*to_value)(const void* value) = nullptr;
  void (*from_value)(void* out, const Value& value) = nullptr;
};

template <class T>
struct TypeFor;
template <class T>
inline constexpr const Type& type_of = TypeFor<T>::type;

// The names of an enumeration. A value may have several: the first is written, all are read.
template <class E>
inline constexpr auto names_of = nullptr;

template <class E, size_t N>
constexpr std::array<Name, N> names(const std::pair<E, const char*> (&list)[N]) {
  std::array<Name, N> names{};
  for (size_t i = 0; i < N; ++i) names[i] = {static_cast<int64_t>(list[i].first), list[i].second};
  return names;
}

// The names of a variant's choices, in the variant's order.
template <size_t N>
struct Choices {
  std::string_view name;
  std::string_view tag;
  std::array<Name, N> names;
};
template <class Variant>
inline constexpr auto choices_of = nullptr;

template <class Variant, size_t N>
constexpr Choices<N> choices(const char* name, const char* tag, const char* const (&list)[N]) {
  static_assert(N == std::variant_size_v<Variant>, "Each choice of the variant needs one name.");
  Choices<N> choices{name, tag, {}};
  for (size_t i = 0; i < N; ++i) choices.names[i] = {static_cast<int64_t>(i), list[i]};
  return choices;
}

// --- From here on: how the compiler makes the descriptions. ---

template <class T>
concept HasRecord = requires {
  &T::record;
};
template <class T>
concept PathLike = requires(const T& path) {
  { path.native() } -> std::same_as<const std::string&>;
};
template <class T>
concept MapLike = std::same_as<typename T::key_type, std::string> && requires {
  typename T::mapped_type;
};

template <class T>
void clear_value(void* value) {
  *static_cast<T*>(value) = T{};
}

template <class T>
constexpr Type make_type() {
  if constexpr (std::same_as<T, bool>) {
    return {.kind = Kind::kBoolean, .bytes = sizeof(T), .clear = clear_value<T>};
  } else if constexpr (std::integral<T>) {
    return {.kind = Kind::kInteger,
            .bytes = sizeof(T),
            .is_signed = std::signed_integral<T>,
            .clear = clear_value<T>};
  } else if constexpr (std::same_as<T, float> || std::same_as<T, double>) {
    return {.kind = Kind::kFloat, .bytes = sizeof(T), .clear = clear_value<T>};
  } else if constexpr (std::same_as<T, std::string>) {
    return {.kind = Kind::kText, .clear = clear_value<T>};
  } else if constexpr (std::same_as<T, Value>) {
    return {.kind = Kind::kAny, .clear = clear_value<T>};
  } else if constexpr (std::is_enum_v<T>) {
    static_assert(!std::same_as<decltype(names_of<T>), const std::nullptr_t>,
                  "Give the enumeration its json::names_of.");
    return {.kind = Kind::kEnum,
            .bytes = sizeof(T),
            .is_signed = std::signed_integral<std::underlying_type_t<T>>,
            .names = names_of<T>,
            .clear = clear_value<T>};
  } else if constexpr (HasRecord<T>) {
    return {.kind = Kind::kRecord, .record = &T::record, .clear = clear_value<T>};
  } else if constexpr (PathLike<T>) {
    return {
        .kind = Kind::kText,
        .clear = clear_value<T>,
        .add = [](void* path, std::string_view text) -> void* { return &(*static_cast<T*>(path) = text); },
        .each = [](const void* path, void* context,
                   Type::Visit* visit) { visit(context, static_cast<const T*>(path)->native(), nullptr); }};
  } else {
    static_assert(MapLike<T>,
                  "JSON records can't hold this type. A record needs `static const json::Record record;`.");
    return {.kind = Kind::kMap,
            .element = &type_of<typename T::mapped_type>,
            .clear = clear_value<T>,
            .add = [](void* map, std::string_view key) -> void* {
              return &(static_cast<T*>(map)
                           ->insert_or_assign(std::string(key), typename T::mapped_type{})
                           .first->second);
            },
            .each =
                [](const void* map, void* context, Type::Visit* visit) {
                  for (const auto& [key, element] : *static_cast<const T*>(map))
                    visit(context, key, &element);
                }};
  }
}

template <class T>
struct TypeFor {
  static constexpr Type type = make_type<T>();
};

template <class T>
struct TypeFor<std::optional<T>> {
  using Optional = std::optional<T>;
  static constexpr Type type{
      .kind = Kind::kOptional,
      .element = &type_of<T>,
      .clear = clear_value<Optional>,
      .add = [](void* value, std::string_view) -> void* { return &static_cast<Optional*>(value)->emplace(); },
      .each =
          [](const void* value, void* context, Type::Visit* visit) {
            if (const auto& held = *static_cast<const Optional*>(value)) visit(context, {}, &*held);
          }};
};

template <class T>
struct TypeFor<std::vector<T>> {
  using List = std::vector<T>;
  static constexpr Type type{
      .kind = Kind::kList,
      .element = &type_of<T>,
      .clear = clear_value<List>,
      .add = [](void* list, std::string_view) -> void* { return &static_cast<List*>(list)->emplace_back(); },
      .drop_last = [](void* list) { static_cast<List*>(list)->pop_back(); },
      .each =
          [](const void* list, void* context, Type::Visit* visit) {
            for (const T& element : *static_cast<const List*>(list)) visit(context, {}, &element);
          }};
};

template <class First, class Second>
struct TypeFor<std::pair<First, Second>> {
  using Pair = std::pair<First, Second>;
  static constexpr Type type{.kind = Kind::kPair,
                             .element = &type_of<First>,
                             .second = &type_of<Second>,
                             .second_offset = offsetof(Pair, second),
                             .clear = clear_value<Pair>};
};

template <class... Records>
struct TypeFor<std::variant<Records...>> {
  using Variant = std::variant<Records...>;
  static_assert(!std::same_as<decltype(choices_of<Variant>), const std::nullptr_t>,
                "Give the variant its json::choices_of.");
  static_assert((HasRecord<Records> && ...), "Each choice of the variant must be a record.");
  static constexpr std::array<const Type*, sizeof...(Records)> kTypes{&type_of<Records>...};

  template <size_t... I>
  static void* emplace(Variant& variant, size_t choice, std::index_sequence<I...>) {
    void* place = nullptr;
    ((choice == I ? void(place = &variant.template emplace<I>()) : void()), ...);
    return place;
  }
  static void* add(void* variant, std::string_view name) {
    return emplace(*static_cast<Variant*>(variant), type.find(name)->value,
                   std::index_sequence_for<Records...>());
  }
  static void each(const void* value, void* context, Type::Visit* visit) {
    const Variant& variant = *static_cast<const Variant*>(value);
    const std::string_view name = type.names[variant.index()].text;
    std::visit([&](const auto& held) { visit(context, name, &held); }, variant);
  }
  static constexpr Type type{.kind = Kind::kOneOf,
                             .names = choices_of<Variant>.names,
                             .choice_name = choices_of<Variant>.name,
                             .tag = choices_of<Variant>.tag,
                             .choices = kTypes,
                             .clear = clear_value<Variant>,
                             .add = add,
                             .each = each};
};

}  // namespace quorva::json
