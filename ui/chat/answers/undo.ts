// The buttons that undo: those of the undo list, and that of an applied card.
import {
  cardOf,
  onlyRenames,
  planKindOf,
  statusOfList,
  type ChatBlock,
  type UndoList,
} from "../model/blocks";
import { blocksOf } from "../model/conversation";
import { say, type TurnContext } from "../model/turn";
import { changeCard } from "../plans/live/registry";
import { moment } from "../words/when";
import { t } from "../words/words";
import { allLabelOf } from "./undoOptions";
import { tellUndo } from "./undoResult";
import { undoSessions, type UndoRun } from "./undoRun";

// All of the list, unless one session is named.
export async function undoFromList(
  turn: TurnContext,
  block: ChatBlock & { kind: "undoList" },
  sessionId?: string,
) {
  const { items, status } = block.undoList;
  const chosen = items.filter(
    (item) => (sessionId ?? item.sessionId) === item.sessionId && item.status !== "undone",
  );
  if (status === "undoing" || !chosen[0]) return;
  const ids = chosen.map(({ sessionId }) => sessionId).reverse();
  const mark = (statusOf: (id: string) => UndoList["items"][number]["status"]) =>
    turn.update(block.id, "undoList", (list) => {
      for (const item of list.items) if (ids.includes(item.sessionId)) item.status = statusOf(item.sessionId);
      list.status = statusOfList(list);
    });

  mark(() => "undoing");
  turn.event(
    t(`chatHome.engine.undo.event.${ids.length > 1 ? "all" : "single"}`, {
      label: allLabelOf(block.undoList) ?? "",
      title: chosen[0].title,
      time: moment("time", Date.now()),
    }),
  );
  const run = await undoSessions(turn, ids);
  if (!run) return mark(() => "ready");
  mark((id) =>
    [...run.undone, ...run.alreadyUndone].includes(id)
      ? "undone"
      : run.notRun.includes(id)
        ? "ready"
        : "failed",
  );
  turn.update(block.id, "undoList", (list) => {
    for (const item of list.items) Object.assign(item, run.back.get(item.sessionId));
  });
  markUndoneCards(turn, run);
  tellUndo(turn, run);
}

// The cards that made these changes must not go on saying that everything is in its new place.
function markUndoneCards(turn: TurnContext, { back }: UndoRun) {
  for (const block of blocksOf(turn.conversation)) {
    const card = cardOf(block);
    const known = back.get(card?.applied?.sessionId ?? "");
    if (card?.status === "applied" && known) changeCard(turn, block.id, { status: "undone", ...known });
  }
}

export async function undoCard(turn: TurnContext, block: ChatBlock) {
  const card = cardOf(block);
  if (card?.status !== "applied") return;
  const { sessionId } = card.applied ?? {};
  if (!sessionId) return say(turn, t("chatHome.engine.undo.noSession"));

  changeCard(turn, block.id, { status: "undoing", error: undefined });
  turn.event(t("chatHome.engine.undo.event.card", { time: moment("time", Date.now()) }));
  const run = await undoSessions(turn, [sessionId]);
  if (!run) return changeCard(turn, block.id, { status: "applied" });
  const [session] = run.sessions;
  if (run.alreadyUndone.length > 0) {
    const { opsTotal = 0, opsRestored: restored = 0, copiesDeleted = 0, namesKept } = session ?? {};
    const undoneLeft = run.wereAllBack ? 0 : Math.max(1, opsTotal - restored - copiesDeleted);
    changeCard(turn, block.id, { status: "undone", restored, copiesDeleted, namesKept, undoneLeft });
  } else if (run.undone.length > 0) {
    const undoneLeft = Math.max(run.leftovers.length + run.unexplained, run.total - run.restored);
    const { restored, copiesDeleted } = run;
    const { namesKept } = run.back.get(sessionId) ?? run; // Also by files that an earlier undo had brought back.
    changeCard(turn, block.id, { status: "undone", restored, copiesDeleted, namesKept, undoneLeft });
  } else {
    changeCard(turn, block.id, { status: "applied", error: run.error ?? run.blocked[0]?.reason });
  }
  const areNames = (block.kind !== "plan" || onlyRenames(block.plan)) && run.areOnlyNames;
  tellUndo(
    turn,
    run,
    areNames ? "names" : block.kind === "plan" && planKindOf(block.plan) === "moves" ? "items" : "files",
  );
}
