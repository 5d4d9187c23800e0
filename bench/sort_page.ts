// The sort page's own code without its drawing: it has a plan made, reviews it as people see it, and applies that.
// Beside it runs no window, so its bridge and its storage are given here.
import { setSignedIn } from "../ui/account/account.svelte";
import { call } from "../ui/bridge/bridge";
import type { FolderConstraint } from "../ui/pages/sort/logic/destinations";
import { plan, watchModel } from "../ui/pages/sort/state/planner";
import { Review } from "../ui/pages/sort/state/review.svelte";
import type { Work } from "../ui/pages/sort/state/work.svelte";
import { applyPlan } from "../ui/plan/applyPlan";
import { reviewPlan, type ScannedFile } from "../ui/plan/planReview";

const unwatched = {
  signal: new AbortController().signal,
  ask: <Answer>(question: Promise<Answer>) => question,
  follow: <Answer>({ result }: { result: Promise<Answer> }) => result,
  show: () => {},
  clear: () => {},
} as unknown as Work;

export async function signIn() {
  const person = { email: "ann@example.com", password: "correct horse", firstName: "Ann", lastName: "Lee" };
  const { access_token: token, refresh_token: refreshToken } = await call("register", person);
  setSignedIn({ token, refreshToken: refreshToken!, email: person.email });
}

// Answers why each file stays that does, by its path, and whether the plan was streamed.
export async function sortFolder(folder: string, isCloud: boolean, allowed: string[] | undefined) {
  const prompt = "Put everything where I would look for it";
  const constraint: FolderConstraint | undefined = allowed && {
    allowed_folders: allowed,
    unmatched_fallback: "Other",
    strict_subfolder_match: false,
    constraint_source: "explicit",
  };
  const scan = await call("get_files_for_sorting", { path: folder, maxDepth: 4 });
  const files = scan.files as unknown as ScannedFile[];
  const wish = { folder, prompt, renameFiles: false, contentRequired: false, allowFilenameOnly: false };
  const request = { ...wish, files, constraint, isScoped: false, startOver: false };

  const answer = isCloud ? await watchModel(request, unwatched) : undefined;
  const planned = await plan(request, unwatched, answer);
  const review = new Review();
  const reviewed = reviewPlan(planned, files, wish);
  review.open({ ...reviewed, folder, prompt, message: "", askedFolders: allowed ?? [], unread: [] });
  const rows = review.chosenRows;
  if (rows.length) {
    const outcome = await applyPlan({ folder, prompt, plan: rows, backupMode: "skip" }).result;
    if (outcome.kind !== "applied") throw new Error(JSON.stringify(outcome));
  }
  const staying = review.rows.filter((row) => row.leftInPlace && row.reason);
  const reasons = new Map(staying.map((row) => [row.sourcePath ?? row.file, row.reason!]));
  return { reasons, isStreamed: answer !== undefined };
}
