// Who stands at the other end of a connection within this computer: everybody who uses it can reach a port of
// ours, and can read in the list of processes what we have handed to a browser.
#pragma once

namespace quorva {

// Whether a program of the same user holds the other end. For connections by IPv4. Where the system doesn't
// tell, everybody counts as the same user; that is logged.
bool is_from_same_user(int connection);

}  // namespace quorva
