// Records: plain structs that are read from JSON and written to it by one table.
//
//   struct OsInfo {
//     std::string name;
//     std::string version;
//     std::optional<std::string> arch;
//     static const json::Record record;
//   };
//
//   const json::Record OsInfo::record{"OsInfo", {
//       json::field("name", &OsInfo::name),
//       json::field("version", &OsInfo::version).also("osVersion"),
//       json::field("arch", &OsInfo::arch).omit_empty(),
//   }};
//
// A field of type std::optional may be absent or null; any other must be there unless it is `defaulted`.
#pragma once

#include <string>
#include <string_view>

#include "json/value.h"

namespace quorva::json {

class Record;
class Field;

template <class Struct, class Member>
Field field(const char* key, Member Struct::*member);

// Text or an already parsed value in, the record (or list, map, optional, plain type) out. Throws ReadError.
template <class T>
T from_json(std::string_view text);
template <class T>
T from_json(const Value& value);

template <class T>
std::string to_json_string(const T& value);  // Compact, keys in the table's order.
template <class T>
std::string to_json_string_indented(const T& value);
template <class T>
Value to_json_value(const T& value);

}  // namespace quorva::json
