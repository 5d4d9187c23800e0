/*
 * Collects the declared fields of a record and flattens them, at the first call of
 * RecordTable::of, into the table by which JSON is read. The setters of Field only note an option
 * and return the field, so that calls can be chained. The table stores fields and lines under the
 * same indices, then gathers the keys to read and the bits of the required fields. It is cached in
 * the record's table_, so later calls share it. A contradiction found on the way aborts the
 * program in require.
 */
#include "json/record.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <set>

#include "json/record_table.h"

namespace quorva::json {
namespace {

// A table that contradicts itself is a slip of its author. Most show at the start of the program, those that
// need the tables of flat members when the record is first used.
void require(bool is_right, std::string_view place, const char* what) {
  if (is_right) return;
  std::fprintf(stderr, "A JSON table is wrong at \"%.*s\": %s.\n", static_cast<int>(place.size()),
               place.data(), what);
  std::abort();
}

bool can_be_empty(Kind kind) {
  return kind != Kind::kEnum && kind != Kind::kRecord && kind != Kind::kOneOf && kind != Kind::kPair;
}

}  // namespace

Field::Field(const char* key, const Record& owner, size_t offset, const Type& type)
    : key_(key), owner_(&owner), type_(&type), offset_(offset) {}

Field& Field::also(const char* key) {
  for (const char*& place : also_) {
    if (place) continue;
    place = key;
    return *this;
  }
  require(false, key_, "a field has too many second names");
  return *this;
}

Field& Field::defaulted() {
  defaulted_ = true;
  return *this;
}

Field& Field::null_as_empty() {
  null_as_empty_ = true;
  return *this;
}

Field& Field::drop_bad() {
  require(type_->kind == Kind::kList, key_, "drop_bad is for lists");
  drop_bad_ = true;
  return *this;
}

Field& Field::read_by(const Type& type, void (*reader)(Source& in, void* out)) {
  require(&type == type_, key_, "its reader fills another type");
  reader_ = reader;
  return *this;
}

Field& Field::omit_empty() {
  require(can_be_empty(type_->kind), key_, "omit_empty is for types that can be empty");
  omit_empty_ = true;
  return *this;
}

Field& Field::never_written() {
  never_written_ = true;
  return *this;
}

Field& Field::never_read() {
  never_read_ = true;
  return *this;
}

Record::Record(const char* name, const std::vector<Field>& declared) : name_(name), declared_(declared) {
  // Offsets count from the start of the field's own struct, so one from another struct would
  // address a wrong place.
  for (const Field& field : declared_)
    require(field.owner_ == this, name, "a field belongs to another struct");
}

std::span<const Field> Record::fields() const {
  return RecordTable::of(*this).fields;
}

const RecordTable& RecordTable::of(const Record& record) {
  // Acquire pairs with the exchange below, so a thread that sees the pointer also sees the
  // finished table behind it.
  const RecordTable* table = record.table_.load(std::memory_order_acquire);
  if (table) return *table;
  // Two threads may both make it; one of them wins.
  auto* made = new RecordTable(record);
  // When another thread was first, the exchange puts that thread's table into table, which is
  // returned below after the own one is deleted.
  if (record.table_.compare_exchange_strong(table, made, std::memory_order_acq_rel)) return *made;
  delete made;
  return *table;
}

RecordTable::RecordTable(const Record& record) : name(record.name_) {
  add(record, 0);
  // The masks required and seen have one bit for each line, and the shift by i below needs i under
  // 64.
  require(lines.size() <= 64, name, "it has more than 64 fields");
  std::set<std::string_view> written;
  for (size_t i = 0; i < lines.size(); ++i) {
    const Line& line = lines[i];
    const bool is_new = !line.is_written || written.insert(line.key).second;
    require(is_new, name, "two fields are written under the same key");
    if (!line.is_read) continue;
    ++read_count;
    add_key(line.key, i);
    for (const char* second : fields[i].also_) {
      if (second) add_key(second, i);
    }
    if (!fields[i].may_be_absent()) required |= uint64_t{1} << i;
  }
}

void RecordTable::add_key(std::string_view key, size_t line) {
  const bool is_new = std::ranges::find(keys, key, &Key::text) == keys.end();
  require(is_new, name, "two fields are read from the same key");
  keys.push_back({key, line});
}

void RecordTable::add(const Record& record, size_t offset) {
  for (const Field& field : record.declared_) {
    if (!field.key_) {
      // A flat member at 16 whose field lies at 8 gives that line the offset 24.
      add(*field.type_->record, offset + field.offset_);
      continue;
    }
    fields.push_back(field);
    lines.push_back({.key = field.key_,
                     .quoted_key = json_quote_text(field.key_) + ":",
                     .type = field.type_,
                     .offset = offset + field.offset_,
                     .reader = field.reader_,
                     .is_read = field.is_read(),
                     .is_written = field.is_written(),
                     .defaulted = field.defaulted_,
                     .null_as_empty = field.null_as_empty_,
                     .drop_bad = field.drop_bad_,
                     .omit_empty = field.omit_empty_});
  }
}

size_t RecordTable::find(std::string_view key, size_t likely) const {
  // likely can be one past the last line. is_read matters because a line that is never read may
  // share its key with another that is.
  if (likely < lines.size() && lines[likely].key == key && lines[likely].is_read) return likely;
  for (const Key& known : keys) {
    if (known.text == key) return known.line;
  }
  return kNone;
}

}  // namespace quorva::json
