#include "base/panic.h"

#include <fcntl.h>
#include <fmt/format.h>
#include <signal.h>
#include <string.h>
#include <sys/stat.h>
#include <unistd.h>

#include <array>
#include <exception>
#include <fstream>
#include <iterator>
#include <mutex>

#include "base/log.h"
#include "base/text.h"

namespace quorva {
namespace {

constexpr size_t kLongestRecord = 4000;
constexpr size_t kSpareStackSize = 64 * 1024;

constexpr std::array kFatalSignals{SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};

// All that a record needs. Made before there are threads and then only read, because a signal handler may not
// even allocate; never destroyed, because a panic can come while the program ends.
struct Prepared {
  std::string home;
  std::string folder;
  std::string file;
  std::array<std::string, kFatalSignals.size()> signal_records;
};
const Prepared* prepared = nullptr;
std::terminate_handler earlier_terminate = nullptr;

std::string make_record(const std::string& home, std::string_view place, std::string_view message) {
  std::string record = fmt::format("panic at {}: {}", place, message);
  if (home.empty()) return record;
  std::string short_record;
  size_t begin = 0;
  for (size_t at; (at = record.find(home, begin)) != std::string::npos; begin = at + home.size()) {
    short_record.append(record, begin, at - begin).push_back('~');
  }
  return short_record.append(record, begin);
}

// Only calls that a signal handler may make.
void write_record(std::string_view record) {
  if (!prepared) return;
  mkdir(prepared->folder.c_str(), 0700);
  const int out = open(prepared->file.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC | O_NOFOLLOW, 0600);
  if (out < 0) return;
  while (!record.empty()) {
    const ssize_t written = write(out, record.data(), record.size());
    if (written <= 0) break;
    record.remove_prefix(written);
  }
  close(out);
}

// The compiler knows files by their place on the computer that built the program.
std::string text_of(const std::source_location& place) {
  std::string_view source = place.file_name();
  if (const size_t at = source.rfind("/src/"); at != std::string_view::npos) source.remove_prefix(at + 1);
  return fmt::format("{}:{}", source, place.line());
}

std::string message_of_current_exception() {
  try {
    if (const std::exception_ptr fault = std::current_exception()) std::rethrow_exception(fault);
  } catch (const std::exception& fault) {
    return fault.what();
  } catch (...) {
    // It is no std::exception, and so has no words.
  }
  return "unknown panic";
}

void on_fatal_signal(int number) {
  for (size_t i = 0; i < kFatalSignals.size(); ++i) {
    if (kFatalSignals[i] == number) write_record(prepared->signal_records[i]);
  }
  // A library that has put its own handler in front may have called this one, and would be called again.
  signal(number, SIG_DFL);
  raise(number);  // Ends the program in the usual way.
}

[[noreturn]] void on_terminate() {
  write_record(make_record(prepared->home, "std::terminate", message_of_current_exception()));
  signal(SIGABRT, SIG_DFL);  // This record says more than the one for the signal.
  if (earlier_terminate) earlier_terminate();
  abort();
}

}  // namespace

void install_panic_log(std::string home_folder) {
  while (home_folder.ends_with('/')) home_folder.pop_back();
  if (home_folder.empty()) return;

  auto* made =
      new Prepared{home_folder, home_folder + "/.quorva", home_folder + "/.quorva/last_panic.txt", {}};
  for (size_t i = 0; i < kFatalSignals.size(); ++i) {
    made->signal_records[i] =
        make_record(made->home, fmt::format("signal {}", kFatalSignals[i]), sigdescr_np(kFatalSignals[i]));
  }
  prepared = made;

  static SpareStack for_this_thread;
  take_fatal_signals();
  earlier_terminate = std::set_terminate(on_terminate);
}

void take_fatal_signals() {
  if (!prepared) return;
  for (const int number : kFatalSignals) {
    struct sigaction action {};
    action.sa_handler = on_fatal_signal;
    action.sa_flags = SA_ONSTACK | SA_RESETHAND | SA_NODEFER;
    sigaction(number, &action, nullptr);
  }
}

void write_panic_log(std::source_location place) {
  const std::string record =
      make_record(prepared ? prepared->home : "", text_of(place), message_of_current_exception());
  {
    static std::mutex lock;  // So that two records never mix.
    std::lock_guard hold(lock);
    write_record(record);
  }
  log_error("{}", record);
}

std::optional<std::string> take_last_panic() {
  if (!prepared) return std::nullopt;
  std::ifstream in(prepared->file, std::ios::binary);
  const std::string record{std::istreambuf_iterator<char>(in), {}};
  if (!in || to_valid_utf8(record) != record) return std::nullopt;
  unlink(prepared->file.c_str());
  const std::string_view text = first_characters(trim(record), kLongestRecord);
  if (text.empty()) return std::nullopt;
  return std::string(text);
}

SpareStack::SpareStack() : memory_(std::make_unique<char[]>(kSpareStackSize)) {
  stack_t stack{};
  stack.ss_sp = memory_.get();
  stack.ss_size = kSpareStackSize;
  sigaltstack(&stack, nullptr);
}

SpareStack::~SpareStack() {
  stack_t none{};
  none.ss_flags = SS_DISABLE;
  sigaltstack(&none, nullptr);
}

}  // namespace quorva
