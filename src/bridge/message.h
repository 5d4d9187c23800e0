// What the core sends to a page, as JSON text: {"id":1,"result":…}, {"id":1,"error":…} or
// {"event":"…","payload":…}. Beside an error stand the code and the facts of its phrase, if it has one:
// {"id":1,"error":"Directory does not exist: /x","code":"folder.gone","facts":{"folder":"/x"}}
#pragma once

#include <string>
#include <string_view>

#include "bridge/command_table.h"

namespace quorva {

std::string answer_message(std::string_view id_json, const CommandAnswer& answer);
std::string event_message(std::string_view event, std::string_view payload_json);

}  // namespace quorva
