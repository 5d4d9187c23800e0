#include "history/undo/content_reader.h"

#include <atomic>
#include <deque>
#include <optional>
#include <utility>

#include "base/error.h"
#include "base/thread.h"

namespace quorva {
namespace {

constexpr size_t kThreads = 4;

}  // namespace

struct ContentReader::File {
  explicit File(std::string path) : path(std::move(path)) {}

  void end() {
    is_read = true;
    is_read.notify_all();
  }

  const std::string path;  // Where it lay then.
  std::optional<ContentFingerprint> content;
  std::atomic<bool> is_read = false;
};

struct ContentReader::Batch {
  void read() {
    const auto read_one = [this](size_t i) {
      if (!run.stopped()) files[i].content = file_content_fingerprint(files[i].path);
      files[i].end();
    };
    try {
      share_work("contents", files.size(), read_one, kThreads);
    } catch (const Error&) {  // No more threads can be had.
      for (size_t i = 0; i < files.size(); ++i) read_one(i);
    }
    for (File& file : files) file.end();  // Also one at which a thread had a fault.
  }

  std::deque<File> files;
  Run run;
};

ContentReader::ContentReader() = default;
ContentReader::ContentReader(ContentReader&&) noexcept = default;

ContentReader::~ContentReader() {
  if (reader_.joinable()) reader_.join();
}

void ContentReader::read(const std::vector<std::string>& files, const Run& run) {
  auto batch = std::make_unique<Batch>();
  batch->run = run;
  for (const std::string& file : files) {
    const auto [known, is_new] = files_.try_emplace(file);
    if (is_new) known->second = &batch->files.emplace_back(file);
  }
  if (batch->files.empty()) return;
  if (reader_.joinable()) reader_.join();
  Batch& next = *batches_.emplace_back(std::move(batch));
  try {
    reader_ = start_thread("contents", [&next] { next.read(); });
  } catch (const Error&) {  // No thread can be had.
    next.read();
  }
}

const ContentFingerprint* ContentReader::find(const std::string& file) {
  const auto found = files_.find(file);
  if (found == files_.end()) return nullptr;
  found->second->is_read.wait(false);
  return found->second->content ? &*found->second->content : nullptr;
}

}  // namespace quorva
