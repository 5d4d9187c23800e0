// What a flow has shown the person, in short for the model.
import {
  planKindOf,
  type CardState,
  type ChatBlock,
  type PlanCard,
  type RenameCard,
  type SafetyLine,
  type TreeNode,
} from "../../model/blocks";

const kMostFolders = 12;
const kMainKinds = [["plan", "rename"], ["safety"], ["error"], ["question"]]; // The first that is there counts.

interface Summary {
  status: string;
  message?: string | undefined;
  [fact: string]: unknown;
}

export function cardSummary(blocks: ChatBlock[]): Summary {
  const main = kMainKinds.map((kinds) => blocks.findLast(({ kind }) => kinds.includes(kind))).find(Boolean);
  const summary: Summary = main
    ? { block_id: main.id, ...summaryOf(main) }
    : { status: endWithoutCard(blocks) };
  return {
    ...summary,
    message: [summary.message, ...blocks.flatMap(wordsOf)].filter(Boolean).join("\n") || undefined,
  };
}

function summaryOf(block: ChatBlock): Summary {
  switch (block.kind) {
    case "plan":
      return planSummary(block.plan);
    case "rename":
      return renameSummary(block.rename);
    case "safety":
      return { status: "safety_stop", safety: [block.safety.title], message: block.safety.body };
    case "question":
      return {
        status: "question",
        message: [block.question.prompt, ...block.question.options.map(({ label }) => `- ${label}`)].join(
          "\n",
        ),
      };
    default:
      return { status: "error", message: block.kind === "error" ? block.error.text : undefined };
  }
}

function stateOf({ status, error, safety }: CardState & { safety: SafetyLine }): Summary {
  const warnings = safety.status === "warning" ? [safety.text] : [];
  return status === "failed"
    ? { status: "error", message: error, safety: warnings }
    : { status, safety: warnings };
}

function planSummary(card: PlanCard): Summary {
  const { counts, cleanup, notCovered } = card;
  const kind = planKindOf(card);
  const aside = { ...stateOf(card), space: cleanup?.space, into: cleanup?.into };
  if (kind === "duplicates") return { ...aside, kind, extra_copies: counts.moving, kept: cleanup?.kept };
  if (kind === "setAside") return { ...aside, kind: "set_aside", files: counts.moving };
  return {
    ...stateOf(card),
    kind,
    counts: {
      moving: counts.moving,
      new_folders: counts.newFolders,
      renamed: counts.renamed,
      left: counts.leftInPlace,
    },
    ...topFolders(card.tree),
    not_covered: notCovered && {
      folders: notCovered.folders,
      apps: notCovered.apps,
      packages: notCovered.packages,
      app_count: notCovered.appCount,
    },
  };
}

function topFolders(tree: TreeNode[]) {
  const filesIn = (nodes: TreeNode[]) => nodes.reduce((sum, { fileCount }) => sum + fileCount, 0);
  const all = tree.flatMap((node) => (node.summary ? node.children : node));
  return {
    folders: all.slice(0, kMostFolders).map(({ name, fileCount }) => ({ name, count: fileCount })),
    folders_truncated: all.length > kMostFolders || filesIn(all) < filesIn(tree) || undefined,
  };
}

function renameSummary(card: RenameCard): Summary {
  const counts = { moving: 0, new_folders: 0, renamed: card.rows.length + card.moreRows, left: 0 };
  return { kind: "rename", counts, message: `${card.title}. ${card.subtitle}`, ...stateOf(card) };
}

function endWithoutCard(blocks: ChatBlock[]): string {
  if (blocks.some(({ kind }) => kind === "alternatives")) return "question";
  const steps = blocks.findLast((block) => block.kind === "steps")?.steps;
  if (steps?.stopReason === "user") return "stopped";
  return steps?.status === "failed" ? "error" : "empty";
}

function wordsOf(block: ChatBlock): string[] {
  if (block.kind === "text") return [block.text];
  if (block.kind !== "alternatives") return [];
  const { options, anyway } = block.alternatives;
  return [...options.map(({ title }) => title), ...(anyway ? [anyway.label] : [])].map((way) => `- ${way}`);
}
