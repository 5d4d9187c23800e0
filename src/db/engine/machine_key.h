// The key of an encrypted database. It is made anew from the machine's identity at every start and kept
// nowhere, so the file can be read on this machine only.
#pragma once

#include <string>

namespace quorva {

std::string derive_machine_key();  // 32 hexadecimal digits.

}  // namespace quorva
