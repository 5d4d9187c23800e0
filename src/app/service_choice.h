// Which service this start of Quorva talks to: the shared one whose address is the one line of
// ~/.quorva/service_address, or else its own.
#pragma once

namespace quorva {

// Before anything calls the service. A sign-in belongs to the service that gave it, so with another one than
// at the last start the person is signed out. Throws Error with a sentence for them; the start ends then.
void take_up_service_choice();

}  // namespace quorva
