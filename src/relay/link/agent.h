// The agent: keeps this device's websocket to the relay open, and answers what comes, one message at a time.
// When the line breaks or falls silent it connects anew, after a pause that doubles from 1 s up to 30 s.
#pragma once

#include "base/task.h"
#include "relay/link/protocol.h"
#include "relay/tools/tool_calls.h"

namespace quorva::relay {

enum class AgentEnd { kStopped, kRevoked };

// Once the run is stopped, nothing more leaves the computer.
[[nodiscard]] AgentEnd relay_agent_loop(const EnrollResp& enrolment, const ToolSources& sources,
                                        const Run& run);

}  // namespace quorva::relay
