// Companions (sidecar files): what is of no use without another file, and so must not be parted from it.
#pragma once

#include <filesystem>
#include <optional>
#include <vector>

#include "sort/plan/plan.h"

namespace quorva {

// Those of a file that moves go along, under its new name, and those of one that stays stay. A plan that is
// trusted may still put some elsewhere ("the subtitles into Subtitles"), but never the parts of a map. Rows
// and items need their `source_path`.
void send_companions_along(std::vector<SortingPlan>& plan, std::vector<LeftInPlaceItem>& left_in_place,
                           bool trusts_plan);

// For a plan that no model made. Subtitles, photo descriptions, checksums and signatures go where their file
// goes, under its new name, or stay with it. A saved web page stays with its "_files" folder, and an empty
// file with its running download: for these two it looks at the disk.
void keep_companions_with_their_files(std::vector<SortingPlan>& plan,
                                      std::vector<LeftInPlaceItem>& left_in_place);

// Sends it where its file goes, under that one's new name.
void follow(SortingPlan& companion, const SortingPlan& file);

// For each of these files the one among them to which it belongs, by their names.
std::vector<std::optional<size_t>> owners_of_companions(const std::vector<std::filesystem::path>& files);

}  // namespace quorva
