// The types that the pages are compiled with, so that the two sides can't drift apart.
#pragma once

#include <map>
#include <string>
#include <string_view>

#include "base/phrase.h"
#include "bridge/command.h"

namespace quorva {

std::string print_typescript(const std::map<std::string, Command, std::less<>>& commands,
                             const std::map<std::string_view, const json::Type*>& events,
                             const std::map<std::string_view, Phrase>& phrases);

// What pages send along with a command: `path: string; depth?: number | null`
std::string print_arguments(const Command& command);

}  // namespace quorva
