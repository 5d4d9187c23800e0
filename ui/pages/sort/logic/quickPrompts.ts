// Wishes that many people have, one click away. The core is told the same words in every language.
// The planner without a model knows those by type and by date: service/built_in/sort_questions.cpp.
import type { TextKey } from "../../../text/tables";

// For who says nothing.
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
    text: 'Rename files based on observable content cues: text snippets, indexed entities (people/orgs/topics), and meaningful patterns already in the filename (dates, project names, version tags). For files where no content signal is available — most images, audio, and video — keep the original filename unchanged. Do NOT replace meaningful filenames with generic placeholders like "image_001.jpg" or "document_001.pdf"; that destroys information.',
  },
];
