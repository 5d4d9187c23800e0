/*
 * Asks for a folder's facts on a detached thread and hands back a future, so a caller can give up
 * on a hanging disk.
 */
#include "files/paths/ask_disk.h"

#include <memory>

#include "base/error.h"
#include "base/thread.h"
#include "os/file_facts.h"

namespace quorva {

std::future<void> ask_disk_for(const std::string& folder) {
  // Its future, unlike one of std::async, doesn't block when it is destroyed.
  const auto question =
      std::make_shared<std::packaged_task<void()>>([folder] { (void)file_facts_behind_links(folder); });
  std::future<void> answer = question->get_future();
  try {
    start_thread("disk-ask", [question] { (*question)(); }).detach();
  } catch (const Error&) {
    (*question)();  // There are no more threads.
  }
  return answer;
}

}  // namespace quorva
