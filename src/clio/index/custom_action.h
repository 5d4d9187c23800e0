// The link "Open in Quorva" on a matter's page in Clio, which Clio calls a custom action. It leads to a page
// of Quorva's service.
#pragma once

#include "clio/api/client.h"

namespace quorva::clio {

// Adds it, or corrects where it leads. Throws ClioError.
void ensure_custom_action(Client& clio);

}  // namespace quorva::clio
