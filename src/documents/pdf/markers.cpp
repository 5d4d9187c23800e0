/*
 * Keeps a file on disk while a PDF is being read, so that the death of the process can be traced
 * to that PDF later. mark writes modification time, size and key, and its handle removes the file.
 * take_left_markers collects what is left, removes it and counts the processes behind each key.
 * The process number that begins a marker's name serves this count, and lets sweep pick out those
 * of its own process.
 */
#include "documents/pdf/markers.h"

#include <fcntl.h>
#include <unistd.h>

#include <map>
#include <set>

#include "base/clock.h"
#include "base/log.h"
#include "base/number_text.h"
#include "base/text.h"
#include "os/file_content.h"
#include "os/file_descriptor.h"
#include "os/file_facts.h"
#include "os/file_store.h"
#include "os/private_dir.h"
#include "os/system_error.h"

namespace quorva {
namespace fs = std::filesystem;
namespace {

std::vector<fs::path> markers_in(const fs::path& folder) {
  std::vector<fs::path> markers;
  std::error_code error;
  for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
    if (entry->path().extension() == ".inflight") markers.push_back(entry->path());
  }
  return markers;
}

std::string process_of(const fs::path& marker) {
  const std::string name = marker.stem();
  // "4711-3" gives "4711".
  return name.substr(0, name.find('-'));
}

// A young one may be that of a process that is just ending.
bool is_young(const fs::path& marker, WallTime now) {
  const auto facts = file_facts(marker);
  // A marker without readable facts counts as young and is left alone. One dated in the future
  // counts as old, so a clock that was set back doesn't keep it for long.
  return !facts || (facts->modified <= now && now - facts->modified < std::chrono::seconds(5));
}

std::optional<PdfVersion> read_marker(const fs::path& marker) {
  std::string content;
  try {
    content = read_beginning(marker, 64 * 1024);
  } catch (const Error&) {
    return std::nullopt;  // Then it blames no file.
  }
  const std::vector<std::string_view> lines = split(content, '\n');
  if (lines.size() < 3) return std::nullopt;
  const auto mtime = parse_number<int64_t>(lines[0]);
  const auto size = parse_number<int64_t>(lines[1]);
  // The key is cut by length, not by lines: in "17\n5\na\nb" it starts at 2 + 1 + 2 = 5 and is
  // "a\nb".
  std::string key = content.substr(lines[0].size() + lines[1].size() + 2);  // May hold line breaks itself.
  if (!mtime || !size || key.empty()) return std::nullopt;
  return PdfVersion{std::move(key), *mtime, *size};
}

// True when it is gone or emptied, and so counts no more.
bool remove_pdf_marker(const fs::path& marker) {
  if (unlink(marker.c_str()) == 0 || errno == ENOENT) return true;
  const std::string reason = last_error().message();
  // An emptied marker has fewer than three lines, so read_marker gets nothing from it.
  const bool is_blanked = truncate(marker.c_str(), 0) == 0;
  log_warn("[pdf] could not remove an in-flight marker ({}); blanked: {}", reason, is_blanked);
  return is_blanked;
}

}  // namespace

PdfMarkers::PdfMarkers(fs::path folder) : folder_(std::move(folder)) {
  try {
    make_private_dir(folder_);
  } catch (const Error& error) {
    log_warn("[pdf] no marker folder, crash quarantine is off: {}", error.what());
  }
}

std::vector<PdfMarkers::Suspect> PdfMarkers::take_left_markers() const {
  std::map<std::string, std::pair<PdfVersion, std::set<std::string>>> found;
  const WallTime now = wall_now();
  for (const fs::path& marker : markers_in(folder_)) {
    if (is_young(marker, now)) continue;
    const auto pdf = read_marker(marker);
    // One that can neither be removed nor emptied isn't counted, or it would add the same death at
    // every start.
    if (!remove_pdf_marker(marker) || !pdf) continue;
    auto& [version, processes] = found[pdf->key];
    // Deaths over another version of the file don't count against this one, so the set starts
    // afresh.
    if (version.mtime != pdf->mtime || version.size != pdf->size) processes.clear();
    version = *pdf;
    // A set, as one process may leave several markers for the same PDF and still died once.
    processes.insert(process_of(marker));
  }
  std::vector<Suspect> suspects;
  for (const auto& [key, entry] : found) suspects.push_back({entry.first, std::ssize(entry.second)});
  return suspects;
}

std::shared_ptr<void> PdfMarkers::mark(const PdfVersion& pdf) {
  if (exiting_) return nullptr;
  const fs::path marker = folder_ / fmt::format("{}-{}.inflight", getpid(), counter_++);
  // Not flushed: it has to outlast this process, not the computer.
  const FileDescriptor out(::open(marker.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600));
  const std::error_code error =
      out ? write_all(out.get(), fmt::format("{}\n{}\n{}", pdf.mtime, pdf.size, pdf.key)) : last_error();
  if (error) log_debug("[pdf] could not write an in-flight marker: {}", error.message());
  if (!out) return nullptr;
  // The handle owns no object; the pointer is there to make it non-null. It captures just the
  // path, so it may outlive this PdfMarkers. After a failed write it still removes the incomplete
  // file.
  std::shared_ptr<void> removal(this, [marker](void*) { remove_pdf_marker(marker); });
  // Returning nullptr drops the handle, which removes the marker at once.
  return exiting_ ? nullptr : removal;  // The sweep may have passed in between.
}

void PdfMarkers::sweep() {
  // Set before the folder is listed: a marker made too late for the listing then finds the flag in
  // mark.
  exiting_ = true;
  for (const fs::path& marker : markers_in(folder_)) {
    if (process_of(marker) == std::to_string(getpid())) remove_pdf_marker(marker);
  }
}

}  // namespace quorva
