// Tells what a typed message asks for, without any model: by the everyday words of the page's language, and then by
// English patterns. The first that fits wins, and whatever fits none is a question for the help.
import type { Locale } from "../../text/form/locales";
import { locale } from "../../text/language.svelte";
import type { SortOptions } from "../model/blocks";
import { isAsked, isOnlyPolite, patternsOf, readEveryday } from "./everyday";
import { findTerm } from "./findTerm";
import { readFolderHint, type FolderHint } from "./folderHint";
import { asksForFolders, asksOnlyForCopies, readOptions } from "./options";
import * as patterns from "./patterns";

export interface ChatIntent extends Partial<FolderHint> {
  intent: "help" | "undo" | "rule" | "find" | "sort" | "rename";
  stop?: boolean; // A bare stop; its intent is "help".
  cancelPlan?: boolean;
  stopFirst?: boolean; // "Stop and undo it"
  agrees?: boolean; // To a card, whose button alone moves files. Its intent is "help".
  complaint?: boolean;
  term?: string;
  options?: Partial<SortOptions>;
  intoFolders?: boolean; // Files shall go into folders, and not only get new names.
  onlyCopies?: boolean; // The other files shall stay as they are.
}

export interface Situation {
  afterFind?: boolean; // The last answer showed found files.
  afterPlan?: boolean; // It showed a plan, a safety stop or open alternatives.
  afterUndoList?: boolean; // It showed changes that can be undone.
  folderNames?: readonly string[];
  language?: Locale; // That of the page, when nothing is said.
}

const kLongestStop = 120; // Characters.

export function route(message: string, situation: Situation = {}): ChatIntent {
  const text = patterns.normalise(message);
  const words = patternsOf(situation.language ?? locale.current);
  const agrees = () =>
    patterns.kAgree.test(text) || (words && isOnlyPolite(text, words) && words.agree.test(text));
  if ((situation.afterPlan || situation.afterUndoList) && agrees()) return { intent: "help", agrees: true };
  if (!words) return routeEnglish(text, situation);
  const said = readEveryday(text, situation, words) ?? routeEnglish(text, situation);
  if (said.intent !== "help" || said.stop || !situation.afterPlan) return said;
  // What is none of these changes the plan.
  return isAsked(text) || words.question.test(text) || isOnlyPolite(text, words)
    ? said
    : { intent: "sort", options: {}, intoFolders: false };
}

function routeEnglish(text: string, situation: Situation): ChatIntent {
  const lower = text.toLowerCase();
  if (text.length <= kLongestStop && patterns.kStop.test(lower)) {
    return { intent: "help", stop: true, cancelPlan: patterns.kCancel.test(lower) };
  }
  const stopLength = patterns.kStopPrefix.exec(lower.slice(0, kLongestStop))?.[0].length;
  if (stopLength && stopLength < text.length) {
    const rest = routeEnglish(text.slice(stopLength), situation);
    if (rest.intent === "undo") return { ...rest, stopFirst: true };
  }
  const hint = readFolderHint(text, situation.folderNames ?? []);
  const intent = intentOf(text, situation, hint !== undefined);
  return intent.intent === "find" ? intent : { ...intent, ...hint };
}

function intentOf(text: string, { afterFind, afterPlan }: Situation, namesFolder: boolean): ChatIntent {
  const lower = text.toLowerCase();
  const has = (pattern: RegExp) => pattern.test(lower);
  const isQuestion = has(
    /\?$|^(?:how|what|why|when|where|who|which|is|are|does|do|did|can|could|will|would|should|may)\b/,
  );
  const isAboutApp = isQuestion && has(patterns.kAboutTheApp);
  const isHowTo = has(patterns.kHowTo);
  const hasVerb = has(patterns.kSortVerb);
  const hasFiles = has(patterns.kFileObject);

  if (has(patterns.kRuleAsk) && !isHowTo) return { intent: "rule" };
  if (patterns.kUndo.some(has) && !has(patterns.kUndoHowTo)) {
    return { intent: "undo", complaint: has(patterns.kComplaint) };
  }
  if (isHowTo) return { intent: "help" };
  if (afterFind && (has(patterns.kOngoing) || has(patterns.kAutomatic))) return { intent: "rule" };
  if (has(patterns.kOngoing) && !isAboutApp && (hasVerb || hasFiles || namesFolder))
    return { intent: "rule" };

  if (patterns.kFind.some(has) && !has(patterns.kDuplicates)) {
    const term = findTerm(text);
    const isInApp =
      patterns.kAppWords.test(term.toLowerCase()) || has(/\bwhere (?:can|do|should) (?:i|you)\b/);
    if (!isInApp && !isAboutApp) return { intent: "find", term };
  }
  if (isAboutApp || (has(patterns.kHelpTopics) && (isQuestion || !hasVerb))) return { intent: "help" };

  const isRequest = !isQuestion || has(/\b(?:can|could|would|will) you\b/);
  const wantsChange =
    hasVerb ||
    (isRequest && has(patterns.kDuplicates) && has(/\b(?:find|show|get|spot)\b/)) ||
    (!isQuestion && hasFiles && has(patterns.kByWords)) ||
    (!isQuestion && namesFolder && text.split(" ").length <= 4) ||
    (isRequest && afterPlan && has(patterns.kRefineWords));
  if (!wantsChange) return { intent: "help" };
  const options = readOptions(text);
  const intoFolders = asksForFolders(text);
  if (options.rename && !intoFolders) return { intent: "rename", options, intoFolders };
  return { intent: "sort", options, intoFolders, onlyCopies: asksOnlyForCopies(text) };
}
