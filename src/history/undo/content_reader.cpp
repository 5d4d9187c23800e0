#include "history/undo/content_reader.h"

#include <optional>
#include <utility>

#include "base/error.h"
#include "base/thread.h"

namespace quorva {
namespace {

constexpr size_t kThreads = 4;

}  // namespace

struct ContentReader::Batch {
  std::vector<std::string> files;
  std::vector<std::optional<ContentFingerprint>> contents;
  Run run;

  void read() {
    contents.resize(files.size());
    share_work(
        "contents", files.size(),
        [this](size_t i) {
          if (!run.stopped()) contents[i] = file_content_fingerprint(files[i]);
        },
        kThreads);
  }
};

ContentReader::ContentReader() = default;
ContentReader::ContentReader(ContentReader&&) noexcept = default;

ContentReader::~ContentReader() {
  if (reader_.joinable()) reader_.join();
}

void ContentReader::read(std::vector<std::string> files, const Run& run) {
  wait();
  std::erase_if(files, [this](const std::string& file) { return contents_.contains(file); });
  if (files.empty()) return;
  batch_ = std::make_unique<Batch>(Batch{.files = std::move(files), .contents = {}, .run = run});
  try {
    reader_ = start_thread("contents", [batch = batch_.get()] { batch->read(); });
  } catch (const Error&) {  // No thread can be had.
    batch_->read();
  }
}

void ContentReader::wait() {
  if (reader_.joinable()) reader_.join();
  if (!batch_) return;
  for (size_t i = 0; i < batch_->files.size(); ++i) {
    if (batch_->contents[i])
      contents_.insert_or_assign(std::move(batch_->files[i]), std::move(*batch_->contents[i]));
  }
  batch_ = nullptr;
}

const ContentFingerprint* ContentReader::find(const std::string& file) {
  wait();
  const auto found = contents_.find(file);
  return found == contents_.end() ? nullptr : &found->second;
}

void ContentReader::has_moved(const std::string& from, const std::string& to) {
  wait();
  contents_.erase(to);
  auto moved = contents_.extract(from);
  if (!moved) return;
  moved.key() = to;
  contents_.insert(std::move(moved));
}

void ContentReader::forget() {
  wait();
  contents_.clear();
}

}  // namespace quorva
