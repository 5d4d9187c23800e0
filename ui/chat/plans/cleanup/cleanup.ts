// What setting aside duplicates and setting aside old or large files share: files go into one folder inside the
// chosen one, keep their paths there, and nothing is deleted.
import { codeOf } from "../../../bridge/failure";
import { joinPath } from "../../../lib/paths";
import { revealLabel } from "../../../plan/duplicates";
import { formatBytes } from "../../../text/bytes";
import { sayFailure } from "../../../text/say";
import { isGathering, type Folder, type PlanContent } from "../../model/blocks";
import { say, untilStopped, type TurnContext } from "../../model/turn";
import { isCatalogued, isInCatalog } from "../../safety/fileKinds";
import { isCatalogNear } from "../../safety/photoCatalog";
import type { Verdict } from "../../safety/verdicts";
import { t } from "../../words/words";
import { showCard, showSafetyStop } from "../live/cards";
import { keptRows, Refusal, type Outcome, type Plan } from "../live/plan";
import { refuseInPackage } from "../live/scan";
import { StepsCard, withSteps } from "../live/steps";
import { summariseTree } from "../live/treeSummary";

export interface CleanupRow {
  file: string;
  sourcePath: string;
  targetFolder: string;
  size: number; // What it takes on this disk.
}

export interface Cleanup<Row extends CleanupRow> {
  kind: "duplicates" | "setAside";
  folder: Folder;
  instruction: string;
  into: string;
  request: Pick<PlanContent["request"], "duplicates" | "setAside">;
  scan(turn: TurnContext, steps: StepsCard, subfolders: boolean): Promise<Found<Row>>;
}

export interface Found<Row> {
  rows: Row[];
  text: string; // Above the card; or in its place, when there are no rows.
  judge(moving: string[], isCatalogNear: boolean): Verdict;
  keepers?(kept: Row[]): number; // Files that stay because they are the originals.
  apply(turn: TurnContext, kept: Row[]): Promise<Outcome>;
}

export async function runCleanup<Row extends CleanupRow>(
  turn: TurnContext,
  cleanup: Cleanup<Row>,
  subfolders: boolean,
  isOverridden = false,
): Promise<void> {
  const again = (turn: TurnContext) => runCleanup(turn, cleanup, subfolders);
  await withSteps(turn, cleanup.folder, again, async (steps) => {
    const { plan, text } = await look(turn, steps, cleanup, subfolders);
    if (plan.rows.length === 0) {
      steps.leave();
      return say(turn, text);
    }
    const isTripped = plan.verdict.problem !== undefined && !isOverridden;
    steps.check(plan.verdict);
    steps.finish(isTripped);
    if (!isTripped)
      return showCard(turn, plan, isOverridden ? t("chatHome.sort.text.anywayIntro") : text, isOverridden);
    const label = t("chatHome.sort.cleanup.anyway", { count: plan.rows.length });
    const run = (turn: TurnContext) => runCleanup(turn, cleanup, subfolders, true);
    showSafetyStop(turn, plan, [], { label, run }, "chatHome.sort.cleanup.safety.after");
  });
}

async function look<Row extends CleanupRow>(
  turn: TurnContext,
  steps: StepsCard,
  cleanup: Cleanup<Row>,
  subfolders: boolean,
) {
  const { kind, folder, instruction, into } = cleanup;
  const scannedAt = Date.now();
  steps.start("scan", t(`chatHome.sort.${kind}.step.scan.running`, { folder: folder.name }));
  refuseInPackage(folder);
  const found = await cleanup.scan(turn, steps, subfolders);
  const paths = found.rows.map(({ sourcePath }) => sourcePath);
  steps.start("check", t("chatHome.sort.step.check.running"));
  const hasCatalog =
    paths.some(isCatalogued) &&
    (paths.some(isInCatalog) || (await untilStopped(turn, isCatalogNear(folder.path, turn.home))));

  function planWith(skipped: ReadonlySet<string>): Plan {
    const kept = keptRows(found.rows, skipped);
    const keepers = found.keepers?.(kept);
    const request = { instruction, options: { subfolders }, ...cleanup.request };
    return {
      kind,
      folder,
      scannedAt,
      skipped,
      rows: found.rows,
      knownFolders: [],
      verdict: found.judge(
        kept.map(({ sourcePath }) => sourcePath),
        hasCatalog,
      ),
      intro: () => found.text,
      content: () => ({
        title: t(`chatHome.sort.${isGathering({ request }) ? "plan" : kind}.title`, { folder: folder.name }),
        folder,
        counts: { moving: kept.length, newFolders: 0, renamed: 0, leftInPlace: keepers ?? 0 },
        renamedNoun: "files",
        tree: summariseTree(kept),
        options: [{ id: "subfolders", label: t(`chatHome.sort.${kind}.option.subfolders`), on: subfolders }],
        cleanup: { into, space: spaceOf(kept), ...(keepers !== undefined && { kept: keepers }) },
        request,
      }),
      withSkipped: planWith,
      async withOption(turn, _, on) {
        const { plan } = await look(turn, new StepsCard(), cleanup, on);
        if (plan.rows.length === 0) throw new Refusal(t("chatHome.sort.cleanup.toggleEmpty"));
        // What the person unticked stays so: a switch must not tick it again unseen.
        return plan.withSkipped(
          new Set(plan.rows.map(({ sourcePath }) => sourcePath!).filter((path) => skipped.has(path))),
        );
      },
      async apply({ turn }) {
        const outcome = await found.apply(turn, kept);
        const reveal = { path: joinPath(folder.path, into), label: t(revealLabel()) };
        return outcome.status === "applied" ? { ...outcome, reveal } : outcome;
      },
    };
  }
  return { plan: planWith(new Set()), text: found.text };
}

export function spaceOf(rows: readonly CleanupRow[]): string {
  return formatBytes(rows.reduce((sum, { size }) => sum + size, 0));
}

// A stray library among the downloads makes no program of them.
export function refuseProgramsOwn(folder: Folder, { rootLibraries }: { rootLibraries: number }) {
  if (rootLibraries === 0 || /^(?:downloads|desktop|documents)$/i.test(folder.name)) return;
  throw new Refusal(t("chatHome.sort.cleanup.error.programsOwn", { folder: folder.name }), "final");
}

export function scanRefusal(folder: Folder, failure: unknown): Refusal {
  const error = sayFailure(failure);
  if (codeOf(failure)?.startsWith("set_aside.")) return new Refusal(error);
  return new Refusal(t("chatHome.sort.setAside.error.read", { folder: folder.name, error }));
}
