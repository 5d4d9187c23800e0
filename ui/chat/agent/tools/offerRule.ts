// The tool offer_rule: the way to what no plan can do, with the words for it filled in.
import type { Folder } from "../../model/blocks";
import { folderAt } from "../../model/folders";
import { t } from "../../words/words";
import { findFolder } from "./scope";
import { textOf, type Tool } from "./tool";

export const offerRule: Tool = async (environment, given) => {
  const plainWords = textOf(given["wish"]);
  if (!plainWords) return { error: "Give the wish: what the rule shall do, with all names and folders." };
  const found = findFolder(environment, textOf(given["folder"]));
  const folder: Folder | undefined = found && folderAt(await environment.folders.meant(found.path));
  const isOnce = given["once"] === true;
  const block_id = environment.turn.add({
    kind: "rule",
    rule: {
      draftId: `rule|${folder?.path ?? ""}`,
      title: t(`chatHome.engine.rule.offer.${isOnce ? "once" : "title"}`),
      subtitle: folder?.name ?? "",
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
    },
  });
  environment.endsWith = "card";
  environment.next = textOf(given["next"]) || undefined;
  return { block_id, status: "offered" };
};
