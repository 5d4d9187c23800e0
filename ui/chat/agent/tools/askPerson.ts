// The tools that ask the person: ask_user and confirm_folder.
import { onOneLine } from "../../../lib/paths";
import { withoutNoteMarks } from "../../model/agentLog";
import type { Question } from "../../model/blocks";
import { kAgentQuestion, transcriptOf } from "../../model/conversation";
import { t } from "../../words/words";
import { showNamedFiles } from "./lookUp";
import { isNamedIn, isOpen, namedFolder, pickedFolder } from "./scope";
import { listOf, textOf, type Tool } from "./tool";

const kOtherFolder =
  /^(?:(?:choose|pick|select|browse(?: for)?) )?(?:an?other|a different|different|some other|other) folder$/;

const shown = (value: unknown) => onOneLine(withoutNoteMarks(textOf(value).replace(/\s+/g, " ")));
const bare = (label: string) => label.toLowerCase().replace(/[.… ]+$/, "");

export const askUser: Tool = async (environment, given) => {
  const prompt = shown(given["question"]);
  let labels = listOf(given["options"]).map(shown).filter(Boolean).slice(0, 4);
  if (!prompt || labels.length < 2) return { asked: false, error: "Give a question and 2 to 4 options." };

  const question: Question = { questionId: kAgentQuestion, variant: "radio", prompt, options: [] };
  if (given["choose_folder"] === true) {
    const extra = t("chatHome.engine.sort.chooseAnother");
    question.extraAction = { label: extra, icon: "folder" };
    labels = labels.filter((label) => bare(label) !== bare(extra) && !kOtherFolder.test(bare(label)));
  }
  question.options = labels.map((label, place) => ({ id: `a${place + 1}`, label }));
  showNamedFiles(environment, [prompt, ...labels].join("\n"), true);
  environment.turn.add({ kind: "question", question });
  environment.endsWith = "question";
  return { asked: true };
};

export const confirmFolder: Tool = async (environment, given) => {
  const path = textOf(given["path"]);
  const named = path ? await namedFolder(environment, path) : undefined;
  const said = transcriptOf(environment.turn.conversation).map(({ content }) => content);
  const isGuess = named && !isNamedIn(said, named) && !isOpen(environment, named.path);
  const folder = await pickedFolder(environment, isGuess ? undefined : named, path);
  environment.turn.setFolder(folder);
  return { path: folder.path };
};
