/*
 * Issues stamps for changes and turns them into text and back. hlc_tick, hlc_receive and hlc_reset
 * share one stored setting, the last stamp: a tick goes past it, a received stamp can raise but
 * not lower it, and a reset puts it back to zero. parse_hlc throws for callers that need the
 * reason, and parse_if_hlc turns the Error into an empty optional.
 */
#include "knowledge/graph/hlc.h"

#include <fmt/format.h>

#include <algorithm>
#include <limits>

#include "base/clock.h"
#include "base/meaning.h"
#include "base/number_text.h"
#include "db/settings.h"

namespace quorva {
namespace {

constexpr uint64_t kMaxDriftMs = 86'400'000;
constexpr std::string_view kLastStampKey = "sync_clock";

template <class Number>
Number number_of(std::string_view name, std::string_view text) {
  const auto number = parse_number<Number>(text);
  if (!number) throw Error(meaning(kUnreadableStamp, fmt::format("Bad {}: {}", name, text)));
  return *number;
}

HlcStamp last_stamp(const Connection& db) {
  // A setting that is absent or unreadable counts as the zero stamp.
  return parse_if_hlc(read_setting(db, kLastStampKey).value_or("")).value_or(HlcStamp());
}

}  // namespace

std::string HlcStamp::text() const {
  return fmt::format("{}:{}:{}", wall_ms, counter, node);
}

HlcStamp parse_hlc(std::string_view text) {
  const size_t first = text.find(':');
  // The second colon ends the counter and the rest is the node, colons included: "5:0:a:b" has the
  // node "a:b".
  const size_t second = first == text.npos ? text.npos : text.find(':', first + 1);
  if (second == text.npos) {
    throw Error(meaning(kUnreadableStamp, fmt::format("Invalid HLC format: {}", text)));
  }
  return {number_of<uint64_t>("wall_ms", text.substr(0, first)),
          number_of<uint32_t>("counter", text.substr(first + 1, second - first - 1)),
          std::string(text.substr(second + 1))};
}

std::optional<HlcStamp> parse_if_hlc(std::string_view text) {
  try {
    return parse_hlc(text);
  } catch (const Error&) {
    return std::nullopt;
  }
}

HlcStamp hlc_now(std::string node) {
  // A system time before 1970 is negative and would wrap to a huge unsigned number, so it becomes
  // 0.
  return {static_cast<uint64_t>(std::max<int64_t>(unix_millis(wall_now()), 0)), 0, std::move(node)};
}

std::optional<Sentence> skew_refusal(const HlcStamp& stamp) {
  const uint64_t now = hlc_now("").wall_ms;
  if (stamp.wall_ms <= now + kMaxDriftMs) return std::nullopt;
  return meaning(kStampAhead,
                 fmt::format("Remote HLC is {}ms ahead — exceeds 24h skew tolerance", stamp.wall_ms - now));
}

HlcStamp hlc_tick(const Connection& db, std::string node) {
  const HlcStamp last = last_stamp(db);
  HlcStamp next = hlc_now(std::move(node));
  // With 1000:5 stored and a clock at 900 or 1000, the tick is 1000:6. A full counter would wrap
  // to 0 and sort below the last stamp, so the millisecond moves on instead.
  if (next.wall_ms <= last.wall_ms) {
    const bool is_full = last.counter == std::numeric_limits<uint32_t>::max();
    next.wall_ms = is_full ? last.wall_ms + 1 : last.wall_ms;
    next.counter = is_full ? 0 : last.counter + 1;
  }
  write_setting(db, kLastStampKey, next.text());
  return next;
}

void hlc_receive(const Connection& db, const HlcStamp& stamp) {
  if (stamp > last_stamp(db)) write_setting(db, kLastStampKey, stamp.text());
}

void hlc_reset(const Connection& db) {
  write_setting(db, kLastStampKey, HlcStamp().text());
}

}  // namespace quorva
