// New names for rows, tasks and files that nothing else in the world has.
#pragma once

#include <string>

namespace quorva {

// A random one (version 4), in lower case: "0b5f6c1e-93a4-4c57-8f0e-3d7b1f0a9c42".
std::string new_uuid();

}  // namespace quorva
