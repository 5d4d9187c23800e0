// What a C++ type looks like in JSON. The command table prints the pages' TypeScript from it.
// (Asked for by bridge/; whoever builds the record engine fills it, in this form or a better one.)
#pragma once

#include <string_view>
#include <vector>

namespace quorva::json {

struct Type {
  enum class Kind { kAny, kBoolean, kNumber, kText, kChoice, kOptional, kList, kMap, kRecord };
  Kind kind = Kind::kAny;
  const Type* inner = nullptr;            // Of kOptional, kList and kMap.
  std::vector<std::string_view> choices;  // The texts of a kChoice (an enumeration).

  struct Field {
    std::string_view key;
    const Type* type;
    bool may_miss_when_read;     // Optional or defaulted.
    bool may_miss_when_written;  // Left out when none, empty or false.
    bool read_only, write_only;
  };
  std::string_view name;      // Of a kRecord and a kChoice.
  std::vector<Field> fields;  // Of a kRecord; a record that lies flat inside brings its own.
};

template <class T>
const Type& type_of();

}  // namespace quorva::json
