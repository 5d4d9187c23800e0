// Which service this start of Quorva talks to: the shared one whose address is the one line of
// ~/.quorva/service_address, or else its own.
#pragma once

#include "base/phrase.h"

namespace quorva {

inline constexpr Phrase kChoiceUnreadable{"service_choice.unreadable", "{file} cannot be read: {cause}"};
inline constexpr Phrase kMoreThanHost{
    "service_choice.more_than_host",
    "The address in {file} must be one line with nothing but the host, such as "
    "https://quorva.example.org."};
inline constexpr Phrase kUnsafeService{
    "service_choice.unsafe", "The address in {file} is not a safe one. It must begin with https://."};

// Before anything calls the service. A sign-in belongs to the service that gave it, so with another one than
// at the last start the person is signed out. Throws Error with a sentence for them; the start ends then.
void take_up_service_choice();

}  // namespace quorva
