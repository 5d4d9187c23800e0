// Wishes that many people have, one click away, in the person's language.
import type { TextKey } from "../../../text/tables";

// For people who say nothing. The core knows these words, too.
export const kDefaultPrompt = "Organize these files logically";

export interface QuickPrompt {
  label: TextKey;
  wish: TextKey;
  renames?: boolean;
}

export const quickPrompts: QuickPrompt[] = [
  { label: "uiux.sort.presetTax", wish: "sort.quickPrompt.wish.tax" },
  { label: "sort.quickPrompt.byFileType", wish: "sort.quickPrompt.wish.byFileType" },
  { label: "sort.quickPrompt.workPersonalMedia", wish: "sort.quickPrompt.wish.workPersonalMedia" },
  { label: "sort.quickPrompt.fileTypeProject", wish: "sort.quickPrompt.wish.fileTypeProject" },
  { label: "sort.quickPrompt.byDate", wish: "sort.quickPrompt.wish.byDate" },
  { label: "sort.quickPrompt.photosByPlace", wish: "sort.quickPrompt.wish.photosByPlace" },
  {
    label: "sort.quickPrompt.renameByContent",
    wish: "sort.quickPrompt.wish.renameByContent",
    renames: true,
  },
];
