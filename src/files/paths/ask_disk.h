// Whether a disk answers at all: a share whose server is gone may never do so.
#pragma once

#include <future>
#include <string>

namespace quorva {

// Ready once the disk of this folder has answered, whatever it said. It is asked on a thread of its own,
// which nobody waits for at the end.
std::future<void> ask_disk_for(const std::string& folder);

}  // namespace quorva
