// What the engine makes of a record's lines when the record is first used: flat members opened, keys quoted,
// all keys that are read side by side. Only the files of this folder include it.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "json/record.h"

namespace quorva::json {

struct RecordTable {
  struct Line {
    std::string_view key;
    std::string quoted_key;  // With its colon, as it is written.
    const Type* type;
    size_t offset;
    void (*reader)(Source& in, void* out);
    bool is_read, is_written, defaulted, null_as_empty, drop_bad, omit_empty;
  };
  struct Key {
    std::string_view text;
    size_t line;
  };
  static constexpr size_t kNone = SIZE_MAX;

  static const RecordTable& of(const Record& record);
  explicit RecordTable(const Record& record);

  // The place in `lines` of the field that is read from this key. `likely` is the place to look first.
  size_t find(std::string_view key, size_t likely) const;

  std::string_view name;
  std::vector<Field> fields;
  std::vector<Line> lines;  // One for each field.
  std::vector<Key> keys;
  size_t read_count = 0;
  uint64_t required = 0;  // A bit for each line that an object must have.

 private:
  void add(const Record& record, size_t offset);
  void add_key(std::string_view key, size_t line);
};

}  // namespace quorva::json
