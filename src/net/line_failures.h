// Why a server could not be asked, or its answer not heard to the end.
#pragma once

#include "base/phrase.h"

namespace quorva {

inline constexpr Phrase kAddressNotFound{"net.address_not_found",
                                         "the address was not found; is this computer online?"};
inline constexpr Phrase kNothingAnswers{"net.nothing_answers", "nothing answers there"};
inline constexpr Phrase kConnectionLost{"net.connection_lost", "the connection was lost"};
inline constexpr Phrase kNoAnswerCame{"net.no_answer_came",
                                      "The server closed the connection without an answer"};
inline constexpr Phrase kAnswerTooLong{"net.answer_too_long", "the answer is too long"};
inline constexpr Phrase kAnsweredTooLate{"net.answered_too_late", "timed out after {seconds} s"};

}  // namespace quorva
