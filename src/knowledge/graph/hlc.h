// The hybrid logical clock (HLC) by which devices agree on the order of changes to the graph. A stamp is
// close to the time of day, but greater than every stamp that its device has issued or applied, whatever the
// system's clock does.
//
// The clock lies in the database and moves in the transaction of the change that it stamps. So it outlives a
// kill, and stamps are stored in their order.
#pragma once

#include <compare>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "db/engine/database.h"

namespace quorva {

struct HlcStamp {
  uint64_t wall_ms = 0;
  uint32_t counter = 0;  // Tells apart the stamps of one millisecond.
  std::string node;      // The device.

  auto operator<=>(const HlcStamp&) const = default;
  std::string text() const;  // "wall_ms:counter:node". These texts do not sort like their stamps.
};

inline constexpr Phrase kUnreadableStamp{"change.unreadable_time", "Its time can’t be read."};
inline constexpr Phrase kStampAhead{"change.ahead",
                                    "The clock of its computer is more than a day ahead of this one’s."};

HlcStamp parse_hlc(std::string_view text);  // Throws Error.
std::optional<HlcStamp> parse_if_hlc(std::string_view text);
HlcStamp hlc_now(std::string node);

// Nothing for a stamp that is at most 24 hours ahead of this computer's time, else the reason to refuse it:
// it would beat every edit until its time has come.
std::optional<Sentence> skew_refusal(const HlcStamp& stamp);

HlcStamp hlc_tick(const Connection& db, std::string node);      // The stamp for a change made here.
void hlc_receive(const Connection& db, const HlcStamp& stamp);  // Later ticks are greater than this one.
void hlc_reset(const Connection& db);  // For a clock that ran far ahead: it forgets all stamps.

}  // namespace quorva
