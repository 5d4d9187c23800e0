// How a sort gets its plan. There are two planners, and both are given the same: the one batch by batch
// (sort/planners/batch_planner.h), and the one that designs the whole folder tree first
// (sort/planners/tree_planner.h). The preview (sort/preview/preview.h) chooses between them and looks after
// what they answer.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <vector>

#include "llm/service.h"
#include "sort/plan/allowed_folders.h"
#include "sort/plan/input_file.h"
#include "sort/plan/plan.h"
#include "sort/prepare/earlier_places.h"
#include "sort/prepare/file_contexts.h"

namespace quorva {

struct SortToPlan {
  std::vector<InputFile> files;  // They hold only what models may read.
  FileContexts contexts;
  std::string prompt;           // What the person wishes.
  bool has_wish = true;         // It asks for more than some order.
  std::string language;         // Of the folders that are made: "English".
  bool rename = false;          // The files shall get better names, too.
  bool scoped = false;          // The wish is about some of the files only.
  bool in_background = false;   // Nobody looks at the plan before it is applied.
  bool without_copies = false;  // Exact ones are set aside.
  bool without_model = false;   // None is asked, though one may answer.
  // The folders that may be used, with the fallback that models are told; nothing when any may.
  std::optional<FolderConstraint> folders = {};
  // Those that lie in the sorted folder already, at any depth: "Images/2022". Not all, when there are many.
  std::vector<std::string> existing_folders = {};
  EarlierPlaces earlier_places = {};
  std::string earlier_wish = {};  // Where the wish speaks of it.
  std::string folder = {};        // The sorted one.
  std::string own_words = {};     // What the person wrote, when `prompt` only retells it.
  std::string change = {};        // What the person wants to be different in a plan that they have.
};

// Whether the model is one of those that Quorva's service has. They answer several long questions at once,
// and never run away. The service that the program starts has none, nor has a shared one: behind these there
// is a model server of their machine, if anything.
bool is_cloud_model(LLMStrategy strategy);

// How many files to ask about next, when no usable reply came for so many. When that is no less, they are
// given up.
size_t smaller_batch(size_t files);
inline constexpr size_t kSmallestBatch = 6;

// The question was too long, the answer was cut short, or it came too slowly for so many files. Servers have
// many words for the first: so whatever they refuse may be that, as long as there are more than a few files.
bool is_too_much_at_once(const LLMError& error, size_t files);

// So many answers in a row may hold no plan. Then the model is not asked any more: it refuses, or can't do
// it. At the begin of a sort nobody waits for that many.
inline constexpr size_t kMostInVain = 12;
inline constexpr size_t kMostInVainAtFirst = 2;
inline constexpr Phrase kNoPlan{
    "sort.no_plan",
    "The model answers, but with no plan. Try again, or choose another model. It says: {words}"};
inline constexpr Phrase kPlanUnreadable{
    "sort.plan_unreadable",
    "The model answers, but in a form that Quorva can’t read. Try again, or choose another model."};
// `reason` tells why there is none, if it is empty.
Error no_plan_error(std::string_view reply, std::string_view reason = "it is empty");

}  // namespace quorva
