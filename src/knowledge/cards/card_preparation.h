// What a model wrote is not stored as it stands: it names things that the file doesn't, takes years and file
// paths for entities, and spells one kind of document in ten ways.
#pragma once

#include <string>
#include <string_view>

#include "knowledge/cards/card.h"
#include "knowledge/cards/card_prompt.h"

namespace quorva {

// Adds the document itself as an entity, cleans dates, amounts and names, and drops junk with the
// relationships that lead to it. At most 15 entities stay. `file` is what the model was shown.
void prepare_card(ExtractionCard& card, const CardFile& file, const CustomKinds& custom_kinds);

std::string normalize_doc_type(std::string_view text);  // "W-2" gives "tax_form". May be empty.

}  // namespace quorva
