// Nobody waits while holding the database: everybody else who needs it would wait, too. A model may take half
// an hour, and a disk may be asleep.
//
// Database::Handle counts the connections that the thread holds, and whatever waits for others asks here
// first. In a build with tests the program ends there, with the trace. For people it goes on; the log tells
// of the first time.
#pragma once

namespace quorva {

void count_connection();
void forget_connection();

void expect_no_connection();

}  // namespace quorva
