// The tool offer_rule: the way to what no plan can do, with the words for it filled in.
import { list } from "../../../text/language.svelte";
import type { Folder } from "../../model/blocks";
import { folderAt } from "../../model/folders";
import { t } from "../../words/words";
import { findFolder } from "./scope";
import { textOf, type Tool, type ToolEnvironment } from "./tool";

const kUsual = ["Documents", "Desktop", "Downloads"] as const;

export const offerRule: Tool = async (environment, given) => {
  const plainWords = textOf(given["wish"]);
  if (!plainWords) return { error: "Give the wish: what the rule shall do, with all names and folders." };
  const isOnce = given["once"] === true;
  const places = await placesOf(environment, [given["folder"]].flat().map(textOf), isOnce);
  // A rule that stays has one folder of its own, or those that its wish names.
  const [folder, ...others] = isOnce || places.length === 1 ? places : [];
  const block_id = environment.turn.add({
    kind: "rule",
    rule: {
      draftId: `rule|${folder?.path ?? ""}`,
      title: t(`chatHome.engine.rule.offer.${isOnce ? "once" : "title"}`),
      subtitle: list([folder, ...others].map((place) => place?.name)),
      status: "draft",
      plainWords,
      rows: [],
      safety: {
        status: "passed",
        lead: "",
        text: t(`chatHome.engine.rule.offer.safety${isOnce ? "Once" : ""}`),
      },
      setupInBuilder: true,
      isOnce,
      alsoIn: others.map(({ path }) => path),
    },
  });
  environment.endsWith = "card";
  environment.next = textOf(given["next"]) || undefined;
  return { block_id, status: "offered" };
};

// Where the files lie. No rule runs in the whole home folder: for one run it stands for those in which most files are.
async function placesOf(environment: ToolEnvironment, named: string[], isOnce: boolean): Promise<Folder[]> {
  const { turn, folders } = environment;
  const places: Folder[] = [];
  for (const name of named.length > 0 ? named : [""]) {
    const found = findFolder(environment, name);
    if (isOnce && (!found || found.path === turn.home)) {
      places.push(...kUsual.flatMap((usual) => folders.standard(usual) ?? []));
    } else if (found) {
      places.push(folderAt(await folders.meant(found.path)));
    }
  }
  const byPath = new Map(places.map((place) => [place.path, place]));
  if (isOnce) byPath.delete(turn.home); // A desktop without a folder of its own is the home folder.
  return [...byPath.values()];
}
