// What a plan's card says about itself, by its kind and its status.
import {
  hadNothingToPutBack,
  isGathering,
  onlyRenames,
  planKindOf,
  type Back,
  type PlanCard,
} from "../../../chat/model/blocks";
import { ifAny, t } from "../../../chat/words/words";
import { list, number } from "../../../text/language.svelte";

// Once files may have moved, it never says that nothing has; nor that all is back while something is not.
export function subtitleOf(card: PlanCard): string {
  const { status, cleanup } = card;
  if (card.mayHaveMoved) return t("chatHome.ui.plan.subtitle.mayHaveMoved");
  if (status === "undone" && card.undoneLeft) return t("chatHome.ui.plan.subtitle.partlyUndone");
  if (status === "undone" && card.copiesDeleted && hadNothingToPutBack(card))
    return t("history.duplicatesDeletedTitle", { count: card.copiesDeleted });
  if (status === "undone" && (card.copiesDeleted || card.namesKept)) return t("chatHome.ui.status.undone");
  if (status === "applied" && card.restored) return someRestored(card);
  if (status === "applied" && card.applied && card.applied.filesMoved! < card.counts.moving)
    return t("chatHome.ui.plan.subtitle.partlyApplied");
  if (
    cleanup &&
    !isGathering(card) &&
    (status === "ready" || status === "applying" || status === "applied")
  ) {
    return t(`chatHome.ui.plan.subtitle.setAside.${status}`, { folder: cleanup.into });
  }
  if (onlyRenames(card) && (status === "ready" || status === "applying" || status === "applied"))
    return t("chatHome.sort.rename.subtitle", { folder: card.folder.name });
  const hasItemWording =
    status === "applying" || status === "applied" || status === "undoing" || status === "failed";
  return t(
    planKindOf(card) === "moves" && hasItemWording
      ? `chatHome.ui.plan.subtitle.items.${status}`
      : `chatHome.ui.plan.subtitle.${status}`,
  );
}

// Of an applied card whose files were put back elsewhere, but not all.
export function someRestored({ restored = 0, undoneLeft = 0 }: Back): string {
  return t("history.someRestored", { restored, total: restored + undoneLeft });
}

export function figuresOf(card: PlanCard): { label: string; value: string }[] {
  const { counts, cleanup, applied } = card;
  const kind = planKindOf(card);
  const wording = isGathering(card) ? "sort" : kind;
  // What was planned tells nothing once only a part was done.
  const isPart = applied?.filesMoved !== undefined && applied.filesMoved < counts.moving;
  const known = <T>(done: T | undefined, planned: T) => done ?? (isPart ? undefined : planned);
  const moving = [
    `${wording}.${applied ? "done" : "planned"}`,
    applied?.filesMoved ?? counts.moving,
  ] as const;
  const space = ["space", known(undefined, cleanup?.space ?? "")] as const;
  const folders = ["newFolders", known(applied?.foldersCreated, counts.newFolders)] as const;
  const planned = counts.moving + (counts.onlyRenamed ?? 0);
  const done = applied ? (applied.filesMoved ?? 0) + (applied.renamed ?? 0) : planned;
  const left = ["left", counts.leftInPlace + Math.max(0, planned - done)] as const;
  const figures = {
    sort: [
      moving,
      folders,
      // Not if there is none: some may yet get a number.
      [`renamed.${card.renamedNoun}`, known(applied?.filesRenamed, counts.renamed) || undefined] as const,
      left,
    ],
    moves: [moving, folders, left],
    duplicates: [moving, space, ["kept", cleanup?.kept ?? counts.leftInPlace] as const],
    setAside: [moving, space],
  };
  return figures[kind].flatMap(([key, value]) =>
    value === undefined
      ? []
      : {
          label: t(`chatHome.ui.plan.figure.${key}`),
          value: typeof value === "number" ? number(value) : value,
        },
  );
}

// Empty when the plan covers everything.
export function notCoveredLine({ notCovered, folder }: PlanCard): string {
  if (!notCovered) return "";
  const parts = [
    ifAny("chatHome.engine.count.folders", notCovered.folders),
    ifAny("chatHome.engine.count.apps", notCovered.appCount ?? notCovered.apps.length),
    ifAny("chatHome.engine.count.others", notCovered.packages),
  ];
  const items = list(parts);
  return items && t("chatHome.ui.plan.notCovered", { items, folder: folder.name });
}
