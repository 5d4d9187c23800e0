#include "spaces/on_change/unfinished_files.h"

#include <algorithm>
#include <optional>
#include <string_view>

#include "base/error.h"
#include "base/paths.h"
#include "files/paths/sidecars.h"
#include "os/read_lease.h"
#include "os/regular_file.h"

namespace quorva::spaces {
namespace {
using namespace std::chrono_literals;

constexpr auto kIfCutOff = 30s;  // Then its writer has gone.
constexpr auto kIfGrown = 10s;
constexpr auto kIfAlone = 15s;

struct Ending {
  std::string_view begin, end;
};
constexpr Ending kEndings[] = {
    {"%PDF-", "%%EOF"},
    {"PK\x03\x04", "PK\x05\x06"},  // Also of office documents: the directory of a zip.
    {"\xff\xd8\xff", "\xff\xd9"},  // JPEG
    {"\x89PNG", "IEND"},
};
constexpr size_t kLongestEnd = 4096;  // Some programs write a little behind it.

// Nothing for a kind of file that doesn't tell.
std::optional<bool> is_cut_off(const std::string& path) try {
  const FileDescriptor file = try_open_regular_file(path);
  if (!file || is_cloud_placeholder(file.get())) return std::nullopt;
  const std::string begin = read_at(file, 0, 8);
  const auto* kind = std::ranges::find_if(kEndings, [&](auto& one) { return begin.starts_with(one.begin); });
  if (kind == std::end(kEndings)) return std::nullopt;
  const uint64_t size = size_of(file);
  const std::string end = read_at(file, size - std::min<uint64_t>(size, kLongestEnd), kLongestEnd);
  return end.find(kind->end) == end.npos;
} catch (const Error&) {  // The disk fails, as it will tell whoever moves the file.
  return std::nullopt;
}

}  // namespace

bool is_unchanged(const FileFacts& before, const FileFacts& now) {
  return now.is_same_file(before) && now.size == before.size && now.modified == before.modified;
}

bool may_grow(const std::string& path, const FileFacts& facts, bool is_arrival) {
  const auto rested = wall_now() - facts.modified;
  if (rested < 0s || rested >= kIfCutOff) return false;  // Most files needn't be read.
  if (const auto cut_off = is_cut_off(path)) return *cut_off;
  const auto details = is_arrival ? own_file_details(path) : std::nullopt;
  const auto written_for = details && details->created ? facts.modified - *details->created : 0s;
  return rested < std::min<std::chrono::nanoseconds>(written_for, kIfGrown);
}

bool UnfinishedFiles::is_unfinished(const std::string& path, const FileFacts& facts) {
  look_anew();
  if (facts.size == 0 && downloads_.is_placeholder(path)) return true;
  const Writers writers = look_for_writers(path);
  const auto now = file_facts(path);
  if (writers == Writers::kSome || !now || !is_unchanged(facts, *now)) return true;
  const auto rested = wall_now() - facts.modified;
  return writers == Writers::kUnknown && rested >= 0s && rested < 1s;
}

bool UnfinishedFiles::must_wait_for_file(const std::string& sidecar, const FileFacts& facts,
                                         const std::function<bool(const std::string& path)>& is_waiting) {
  if (!sidecar_of(last_name(sidecar).value_or(""))) return false;
  look_anew();
  if (const auto owner = groups_.owner_of(sidecar)) return is_waiting(*owner);
  const auto rested = std::chrono::abs(wall_now() - facts.changed);  // The clock of a server may be ahead.
  return rested < kIfAlone || downloads_.is_file_of(sidecar);
}

// A burst of files shares one listing of its folder. A file that gets here is some seconds old, so a listing
// of the last second shows what came with it.
void UnfinishedFiles::look_anew() {
  if (steady_now() - looked_at_ < 1s) return;
  downloads_ = {};
  groups_ = {};
  looked_at_ = steady_now();
}

}  // namespace quorva::spaces
