// Work for the thread that draws, handed over by any other. It runs in the order in which it came.
#pragma once

#include <functional>

namespace quorva {

void on_drawing_thread(std::function<void()> work);

}  // namespace quorva
