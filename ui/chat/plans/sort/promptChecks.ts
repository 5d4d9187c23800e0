// The two questions that a model is asked about the wish before it plans: can it be done, and must files be read?
import { analytics } from "../../../analytics/analytics";
import { isServerOff, lacksModel } from "../../../bridge/failure";
import { runTask, type Task } from "../../../bridge/runTask";
import type { SentFileMetadata } from "../../../generated/commands";
import { goesByContents, toldToChecks } from "../../../plan/contents";
import { homeFolder } from "../../../lib/paths";
import { sayIfOutside } from "../../../plan/outsidePlace";
import type { ScannedFile } from "../../../plan/planReview";
import { readPrompt } from "../../../plan/sortPrompt";
import { follow, type TurnContext } from "../../model/turn";
import { t } from "../../words/words";
import { Refusal } from "../live/plan";

export interface Needs {
  content: boolean; // What is in the files decides.
  namesOnly: boolean; // It would, but nothing can be read.
  duplicates: boolean;
  placesCopies: boolean; // It names a folder for them.
  isScoped: boolean; // The wish is about some of the files only.
  onlyExisting: boolean; // It wants no new folders.
  newNames?: boolean; // It asks for them. Nothing when no model has said.
  removesEmptied: boolean; // Folders that it leaves empty shall go.
  from?: string[] | undefined; // The subfolders whose files it is about, and no others.
}

export interface Wish {
  folder: string;
  instruction: string;
  prompt: string;
  files: readonly ScannedFile[];
  allowedFolders: readonly string[] | undefined;
  mayRead: boolean; // Content analysis is on.
}

const kShortestChecked = 5; // Characters.

const kAsksForCopies = [
  /(?<!\b(?:duplicate|extra|spare|redundant|double)\s)\bcop(?:y|ies|ying|ied)\b/i,
  /\bduplicate (?:the |my |this |these |that |those |it\b|them\b|everything\b|all\b)/i,
  /(?:^|[.,;!?]\s*|\b(?:and|then|please|to|can you|could you)\s+)duplicate (?:the |my |all (?:the |my )?)?files?\b/i,
  /\b(?:keep|leave|preserve|retain) (?:the |my |all (?:the |my )?)?originals?\b/i,
  /\boriginals? (?:untouched|unchanged|intact|in place|where they are|alone|as they are)\b/i,
  /\bwithout (?:moving|touching|changing) (?:the |my |any )?(?:originals?|files)\b/i,
];

export async function checkPrompt(turn: TurnContext, wish: Wish, notes: string[]): Promise<Needs> {
  const { instruction, prompt, files, mayRead } = wish;
  const saysSo = readPrompt(prompt).contentRequired;
  const needs: Needs = {
    content: saysSo,
    namesOnly: false,
    duplicates: false,
    placesCopies: false,
    isScoped: false,
    onlyExisting: false,
    removesEmptied: false,
  };

  const choices = toldToChecks(files, { sortedFolder: wish.folder, folders: wish.allowedFolders, mayRead });

  const isOutside = sayIfOutside(instruction, wish.folder, await homeFolder());
  if (isOutside) throw new Refusal(isOutside, "answer");

  // A check that fails leaves it open, and then reading is the safer way. Without a model nobody could use what is read.
  const failed = (failure: unknown) => {
    needs.namesOnly ||= lacksModel(failure) || isServerOff(failure);
    needs.content = !needs.namesOnly && (needs.content || (mayRead && choices.unread > 0));
    return undefined;
  };
  const check = <Reply>({ id, result, stop }: Task<Reply>) =>
    follow(turn, { id, result: result.catch(failed), stop });

  if (instruction.length >= kShortestChecked) {
    const asked = { prompt, fileCount: files.length, choices };
    const verdict = await check(runTask("validate_sort_prompt", asked));
    const { category, reason } = verdict && !verdict.valid ? verdict : { category: null, reason: null };
    if (
      category === "destructive" ||
      category === "outside" ||
      (category === "unsupported" && kAsksForCopies.some((words) => words.test(prompt)))
    ) {
      analytics.trackSort("validation_stopped", { category, source: "chat_home" });
      throw new Refusal(reason || t("chatHome.sort.note.cannotDo"), "answer");
    }
    if (category === "needs_content") needs.content = true;
    else if (category === "duplicates") needs.duplicates = true;
    else if (reason) notes.push(reason);
  }
  if (needs.namesOnly) return needs;

  const asked = { files: files as SentFileMetadata[], userPrompt: prompt, choices };
  const analysis = await check(runTask("analyze_sort_settings", asked));
  if (!analysis) return needs;
  const { level, confidence } = analysis.content_depth;
  needs.newNames = analysis.new_names ?? undefined;
  needs.onlyExisting = analysis.only_existing ?? false;
  needs.removesEmptied = analysis.remove_emptied;
  needs.placesCopies = Boolean(analysis.scope?.copies_to);
  needs.isScoped = analysis.scope?.kind === "scoped_subset";
  needs.from = analysis.scope?.from;
  if (!goesByContents(analysis)) return mayRead ? needs : { ...needs, content: saysSo };
  if (mayRead) return { ...needs, content: true };
  if (needs.content || confidence === "low") return needs;
  analytics.trackSort("preflight_auto_choice", {
    choice: "names_only",
    confidence,
    level,
    source: "chat_home",
  });
  notes.push(t("chatHome.sort.note.contentOff"));
  return { ...needs, content: false, namesOnly: true };
}
