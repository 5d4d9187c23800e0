// The system asks programs to end by a signal: at a logout, when the computer shuts down, or by Ctrl+C in a
// terminal. Quorva then quits as by hand, only without its question.
#pragma once

#include <functional>

namespace quorva {

// Called once. `quit` comes on a thread of its own, at the first SIGTERM, SIGHUP or SIGINT; a program that
// then doesn't end within seconds is ended. Programs that we start hear these signals as ever.
void quit_on_signals(std::function<void()> quit);

}  // namespace quorva
