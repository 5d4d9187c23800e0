// Wishes that many people have, one click away. The core is told the same words in every language.
// Those by type and by date work without a model, too: src/sort/planners/without_model/wish.cpp.
import type { TextKey } from "../../../text/tables";
import { kRenameByContent } from "../../../plan/sortPrompt";

// For who says nothing. The core knows these words, too.
export const kDefaultPrompt = "Organize these files logically";

export const quickPrompts: { label: TextKey; text: string }[] = [
  { label: "uiux.sort.presetTax", text: "Sort all files into tax stuff, school stuff, and work stuff." },
  { label: "sort.quickPrompt.byFileType", text: "Sort by file type" },
  { label: "sort.quickPrompt.workPersonalMedia", text: "Separate work, personal, and media files" },
  { label: "sort.quickPrompt.fileTypeProject", text: "Organize by file type and project" },
  { label: "sort.quickPrompt.byDate", text: "Sort by date" },
  { label: "sort.quickPrompt.photosByTheme", text: "Group photos by theme and subject" },
  {
    label: "sort.quickPrompt.renameByContent",
    text: kRenameByContent,
  },
];
