/*
 * Sends lines through one logger to a sink that hands them on to standard error and, once
 * start_log_file() has worked, to a rotating file. Other threads may go on writing while the file
 * is exchanged, because that sink has a lock of its own.
 */
#include "base/log.h"

#include <fcntl.h>
#include <spdlog/sinks/dist_sink.h>
#include <spdlog/sinks/rotating_file_sink.h>
#include <spdlog/sinks/stdout_sinks.h>
#include <spdlog/spdlog.h>
#include <sys/stat.h>
#include <unistd.h>

#include <memory>
#include <mutex>

namespace quorva {
namespace {

constexpr size_t kLargestFile = 5'000'000;
// These come on top of the current file, so the log takes about 15,000,000 bytes at most.
constexpr size_t kOlderFiles = 2;

struct Log {
  std::shared_ptr<spdlog::sinks::dist_sink_mt> sinks = std::make_shared<spdlog::sinks::dist_sink_mt>();
  spdlog::logger logger{"quorva", sinks};
  // Guards `file` and its exchange, not the writing of lines.
  std::mutex file_lock;
  std::shared_ptr<spdlog::sinks::sink> file;

  Log() {
    sinks->add_sink(std::make_shared<spdlog::sinks::stderr_sink_mt>());
    logger.set_level(spdlog::level::info);
    logger.flush_on(spdlog::level::info);  // What led to a crash must be in the file.
    logger.set_pattern("[%Y-%m-%d %H:%M:%S.%e] [%l] %v");
    // Without this, the library would print its own failures to standard error.
    logger.set_error_handler([](const std::string&) {});
  }
};

// Never destroyed: threads may log until the process is gone.
Log& the_log() {
  static Log& log = *new Log;
  return log;
}

// The library opens its files with the usual rights, so each one is made before it gets to it.
void make_private(const std::string& path) {
  int file = open(path.c_str(), O_CREAT | O_WRONLY | O_CLOEXEC | O_NOFOLLOW, 0600);
  if (file < 0) return;
  // The mode given to open() counts only for a new file; this also narrows one that was there
  // before.
  fchmod(file, 0600);
  close(file);
}

void keep_from_children(const std::string&, std::FILE* file) {
  fcntl(fileno(file), F_SETFD, FD_CLOEXEC);
}

spdlog::level::level_enum spdlog_level(LogLevel level) {
  switch (level) {
    case LogLevel::kDebug:
      return spdlog::level::debug;
    case LogLevel::kInfo:
      return spdlog::level::info;
    case LogLevel::kWarn:
      return spdlog::level::warn;
    case LogLevel::kError:
      return spdlog::level::err;
  }
  // A value outside the enum counts as an error, so that its line is not dropped.
  return spdlog::level::err;
}

}  // namespace

void write_log(LogLevel level, std::string_view text) {
  the_log().logger.log(spdlog_level(level), spdlog::string_view_t(text.data(), text.size()));
}

bool start_log_file(const std::string& path) {
  Log& log = the_log();
  std::lock_guard lock(log.file_lock);
  try {
    spdlog::file_event_handlers handlers;
    handlers.before_open = make_private;
    handlers.after_open = keep_from_children;
    // The `false` keeps what earlier runs wrote; new lines go behind it.
    auto file = std::make_shared<spdlog::sinks::rotating_file_sink_mt>(path, kLargestFile, kOlderFiles, false,
                                                                       handlers);
    // The logger's pattern reached only the sinks that it had at that time.
    file->set_pattern("[%Y-%m-%d %H:%M:%S.%e] [%l] %v");
    if (log.file) log.sinks->remove_sink(log.file);
    log.sinks->add_sink(file);
    log.file = file;
    return true;
  } catch (const spdlog::spdlog_ex& fault) {
    // Logging under the lock is possible because write_log() never takes file_lock.
    log_warn("The log file could not be opened: {}", fault.what());
    return false;
  }
}

}  // namespace quorva
