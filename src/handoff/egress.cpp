/*
 * Keeps a row for each file that was sent, and turns the rows since a given time into a plain text
 * report. A row also gets the content hash from the file index, where one is known. The report
 * starts with the totals, then lists destinations and re-sends, each from a query of its own.
 */
#include "handoff/egress.h"

#include <fmt/format.h>

#include "base/characters.h"
#include "base/text.h"
#include "db/egress_log.h"
#include "db/index/file_index.h"

namespace quorva::handoff {
namespace {

// Limits the two lists but not the totals, which are asked for without it.
constexpr int64_t kLinesOfAList = 10;
constexpr size_t kDateLength = 10;

// The whole path when it names no file. A backslash belongs to a name.
std::string_view file_name_of(std::string_view path) {
  std::vector<std::string_view> names = split(path, '/');
  // Drops what names nothing: "/a/b/./" gives "b". For "/" no name is left, and "/a/.." ends in a
  // step upwards, so both give the whole path.
  std::erase_if(names, [](std::string_view name) { return name.empty() || name == "."; });
  return names.empty() || names.back() == ".." ? path : names.back();
}

std::optional<std::string> known_content_hash(Database& database, std::string_view path) {
  try {
    return indexed_file_content_hash(database, path);
  } catch (const DatabaseError&) {
    return std::nullopt;  // The send matters more than knowing a re-send.
  }
}

// A line break in a name would forge lines of the report.
std::string on_one_line(std::string_view text) {
  std::string line;
  while (!text.empty()) {
    const std::string_view before = text;
    const UChar32 character = take_character(text);
    // `take_character` shortens `text`, so the difference in size is the bytes of this one
    // character. They are copied unchanged, also where they form no valid character and the result
    // is negative. ICU counts format characters as controls, so these are exempted: a joiner
    // within a name stays, while "a\nb" becomes "a b".
    line += character >= 0 && u_iscntrl(character) && u_charType(character) != U_FORMAT_CHAR
                ? " "
                : before.substr(0, before.size() - text.size());
  }
  return line;
}

std::string_view date_of(std::string_view time) {
  // The cut falls after ten bytes: "2031-05-04T09:30:00Z" gives "2031-05-04". If the next byte
  // continues a UTF-8 character, the cut would split it, and the text stays whole.
  const bool cuts_a_character = time.size() > kDateLength && U8_IS_TRAIL(time[kDateLength]);
  return cuts_a_character ? time : time.substr(0, kDateLength);
}

}  // namespace

void record_egress(Database& database, const Send& send) {
  const std::optional<std::string> content_hash = known_content_hash(database, send.path);
  // The row is written with or without a hash.
  insert_egress_row(database, {content_hash, send.path, std::string(file_name_of(send.path)), send.dest_app,
                               send.dest_host, send.surface});
}

std::string egress_digest_report(Database& database, std::string_view since, std::string_view period_label) {
  const EgressDigest totals = egress_totals_since(database, since);
  std::string report =
      fmt::format("Quorva Egress Audit - {}\n{} documents sent, {} distinct files, {} re-sends\n",
                  period_label, totals.total_sends, totals.distinct_files, totals.resends);

  const std::vector<EgressDestination> destinations = egress_by_destination(database, since, kLinesOfAList);
  // Headings appear only above lists that have lines, so a period without sends shows zeros and
  // the closing sentence.
  if (!destinations.empty()) report += "\nBy destination:\n";
  for (const EgressDestination& to : destinations) {
    report += fmt::format("  {:>4}  {}\n", to.sends, on_one_line(to.destination));
  }

  const std::vector<EgressResend> resends = egress_resends(database, since, kLinesOfAList);
  if (!resends.empty()) report += "\nRe-sends (a file already filed, sent again):\n";
  for (const EgressResend& send : resends) {
    report += fmt::format("  {}  {} -> {}\n", date_of(send.sent_at), on_one_line(send.filename),
                          on_one_line(send.destination));
  }

  if (totals.total_sends == 0) report += "\nNo documents were sent through Quorva in this period.\n";
  return report;
}

}  // namespace quorva::handoff
