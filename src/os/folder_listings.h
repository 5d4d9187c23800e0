// The names of the files in a folder, for whoever asks for a few of them again and again while files come and
// go. A large folder is read once. From then on inotify tells of each change before whoever made it goes on,
// so an answer is as true as a new listing. For one thread.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace quorva {

// Without folders, links and pipes. None of a folder that can't be read.
std::vector<std::string> files_in(const std::string& folder,
                                  const std::function<bool(std::string_view name)>& is_wanted);

class FolderListings {
 public:
  FolderListings();
  ~FolderListings();

  // "scan", "scan.pdf" and "scan.en.srt" for "scan", but not "scan 2.pdf".
  std::vector<std::string> files_called(const std::string& folder, std::string_view beginning);

 private:
  struct Watched;
  void watch(const std::string& folder);
  std::map<std::string, std::unique_ptr<Watched>> watched_;
};

}  // namespace quorva
