// What Quorva knows of the content of files. The subfolders call one way:
//
//   cards/     what a model says of a file: asking in batches, and cleaning the answer
//   graph/     the entities and relationships of all cards: writing, showing, correcting
//   reading/   a file's way into the index, and which files need it
//   tags/      tags that fit a file, learnt from those that the person gave
#pragma once

#include "bridge/command_table.h"
#include "knowledge/cards/ask_model.h"

namespace quorva {

class LLMService;

void add_knowledge_commands(CommandTable& table);

AskModel asking(LLMService& models);

}  // namespace quorva
