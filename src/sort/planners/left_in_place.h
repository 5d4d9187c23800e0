// Planned moves that may not stand: the file stays where it is, and the preview says why.
#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "sort/plan/allowed_folders.h"
#include "sort/plan/input_file.h"
#include "sort/plan/plan.h"
#include "sort/prepare/file_contexts.h"

namespace quorva {

// Takes rows out of the plan that can't be carried out, because the file's name is not valid text, or for
// which the model had no ground: it claims to have seen who is on a photo, had no content where contents
// decide, left the folders that the wish fixes, or chose a customer while the file names another: one with a
// folder in the plan, or on the disk.
void left_in_place_reason(std::vector<SortingPlan>& plan, std::vector<LeftInPlaceItem>& left_in_place,
                          std::span<const InputFile> files, const FileContexts& contexts,
                          std::string_view prompt, std::span<const std::string> existing_folders = {});

// The first two of these alone, whatever the wish.
void leave_what_never_moves(std::vector<SortingPlan>& plan, std::vector<LeftInPlaceItem>& left_in_place);
bool is_photo_or_video_name(std::string_view file);

// Takes out what would go to a folder with a blank in its name ("Projects/{Project}", "Bills/YEAR"): nobody
// has filled it in.
void leave_unfilled(std::vector<SortingPlan>& plan, std::vector<LeftInPlaceItem>& left_in_place);

// Takes out the files that lie where they belong already. Answers how many, or nothing when no file tells its
// folder.
std::optional<size_t> leave_already_filed(std::vector<SortingPlan>& plan,
                                          std::vector<LeftInPlaceItem>& left_in_place,
                                          std::span<const InputFile> files,
                                          const FolderConstraint* constraint);

}  // namespace quorva
