#include "rules/run/entity_values.h"

#include <fmt/format.h>

#include <algorithm>

#include "base/local_date.h"
#include "base/patterns.h"
#include "base/text.h"
#include "base/written_dates.h"
#include "json/value.h"
#include "knowledge/reading/reading_memory.h"

namespace quorva::rules {
namespace {

constexpr size_t kFilesAtOnce = 500;  // Between two batches, others get the database.

struct Mention {
  std::string path;
  std::string kind;
  std::string value;
  int doubt;  // Lower is more certain.
  bool is_issuer;
  bool is_recipient;
  int64_t place;  // In what the model wrote of the file.

  // A letter comes from whoever issued it, or else from whoever signed it.
  bool may_have_sent() const { return is_issuer || (kind == "person" && !is_recipient); }
};

// "October 2026" has the first of that month as its value, so that searches find it. In a name, that day
// would be made up.
std::string without_unknown_day(const std::string& date, std::string_view written) {
  const auto read = read_date(written);
  return read && !read->day ? date.substr(0, read->month ? 7 : 4) : date;
}

// "2026-10" has a year and a month, but no day.
void add_parts_of_date(EntityValues& values) {
  static const FixedPattern kDate(R"(^(\d{4})(?:-(\d\d)(?:-(\d\d))?)?$)");
  const auto date = values.find("date");
  const auto found = date == values.end() ? std::nullopt : kDate->find(date->second);
  if (!found) return;
  size_t group = 0;
  for (const char* part : {"date.year", "date.month", "date.day"})
    if (const auto text = found->groups[++group]; !text.empty()) values.emplace(part, text);
}

Mention read_mention(const Row& row) {
  const json::Value properties = json::parse_if_json(row.maybe_text(3).value_or("")).value_or(json::Value());
  const auto property = [&](std::string_view path) {
    const std::string* text = properties.text_at(path);
    return text ? *text : "";
  };
  const std::string kind = row.text(1);
  const std::string date = kind == "date" ? property("/normalized_value") : "";
  const std::string confidence = row.maybe_text(6).value_or(property("/confidence"));
  return {row.text(0),
          to_lower(kind),
          trim(date).empty() ? row.text(2) : without_unknown_day(date, row.text(2)),
          confidence == "high"  ? 0
          : confidence == "low" ? 2
                                : 1,
          row.flag(4),
          row.flag(5),
          row.integer(7)};
}

void add_values(Database& database, const json::Value::Array& paths, FileEntityValues& values) {
  std::vector<Mention> mentions =
      Connection(database).all(R"sql(
      SELECT m.source_file_path, e.kind, e.name, e.properties,
        EXISTS (SELECT 1 FROM relationships r WHERE r.source_file_path = m.source_file_path AND r.tombstone = 0
          AND (r.kind, e.id) IN (VALUES ('authored_by', r.target_entity_id), ('invoices', r.source_entity_id))),
        EXISTS (SELECT 1 FROM relationships r WHERE r.source_file_path = m.source_file_path AND r.tombstone = 0
          AND r.kind IN ('addressed_to', 'invoices') AND +r.target_entity_id = e.id),
        m.confidence, row_number() OVER (ORDER BY m.created_at, m.rowid)
      FROM entity_mentions m JOIN entities e ON e.id = m.entity_id
      WHERE m.source_file_path IN (SELECT value FROM json_each(?1)) AND e.tombstone = 0
      ORDER BY m.created_at, e.created_at)sql",
                               read_mention, json::to_json_string(json::Value(paths)));
  // Of two who signed, the one that is known for longer is mostly the person whose papers these are.
  std::ranges::reverse(mentions);
  std::ranges::stable_sort(
      mentions, {}, [](const Mention& mention) { return std::pair(!mention.is_issuer, mention.doubt); });
  for (const Mention& mention : mentions) {
    if (mention.may_have_sent()) values[mention.path].try_emplace("sender", mention.value);
  }
  std::ranges::sort(mentions, {},
                    [](const Mention& mention) { return std::pair(mention.doubt, mention.place); });
  for (const Mention& mention : mentions) {
    values[mention.path].try_emplace(mention.kind, mention.value);
    if (mention.is_recipient) values[mention.path].try_emplace("recipient", mention.value);
  }
  for (auto& [path, of_file] : values) add_parts_of_date(of_file);
}

}  // namespace

void add_date_in_text(std::string_view text, EntityValues& values) {
  for (const FoundDate& found : find_dates(text)) {
    const WrittenDate date = read_date(found.text).value_or(found.readings.front());
    const bool is_unclear = found.readings.size() > 1 && found.text.find_first_of("/-") != found.text.npos;
    std::string written = fmt::format("{:04}", date.year);
    if (!is_unclear) {
      for (const int part : {date.month, date.day}) written += part ? fmt::format("-{:02}", part) : "";
    }
    if (date.year < 1900 || written > local_date_today()) continue;
    values.emplace("date", written);
    return add_parts_of_date(values);
  }
}

FileEntityValues entity_values_for_files(Database& db, const std::vector<std::string>& files) {
  FileEntityValues values;
  json::Value::Array paths;
  for (const std::string& file : files) {
    paths.emplace_back(file);
    if (paths.size() == kFilesAtOnce || &file == &files.back())
      add_values(db, std::exchange(paths, {}), values);
  }
  // What an earlier file of that name mentioned would lead this one astray.
  std::erase_if(values, [&](const auto& of_file) {
    return indexed_content(db, of_file.first) != IndexedContent::kCurrent;
  });
  return values;
}

}  // namespace quorva::rules
