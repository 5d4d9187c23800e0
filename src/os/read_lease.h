// Whether somebody has a file open for writing. Linux moves and deletes such files without a word, but it
// grants a read lease (F_SETLEASE) only on a file that nobody writes to.
#pragma once

#include <filesystem>

namespace quorva {

enum class Writers {
  kNone,
  kSome,
  kUnknown,  // Its disk has no leases, or the file is somebody else's.
};

// While it is held, a program that wants to write to the file has to wait. So ask often, and let go then.
class ReadLease {
 public:
  explicit ReadLease(int file_open_for_reading);  // Stays open as long as this lives.
  ReadLease(const ReadLease&) = delete;
  ReadLease& operator=(const ReadLease&) = delete;
  ~ReadLease();

  Writers writers() const { return writers_; }  // When it was asked for. Only with kNone is it held.
  bool is_wanted() const;                       // By a writer who has come since.

 private:
  const int file_;
  const Writers writers_;
};

Writers look_for_writers(const std::filesystem::path& file);

}  // namespace quorva
