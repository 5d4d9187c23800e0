// All that the model can call. The service describes the same names to it (service/agent/instructions.cpp).
import { errorText } from "../../../bridge/failure";
import { Stopped } from "../../model/turn";
import { askUser, confirmFolder } from "./askPerson";
import { listFolder } from "./listFolder";
import { findMovedFile, getActivity, searchFiles, showUndoOptions } from "./lookUp";
import { offerRule } from "./offerRule";
import { findDuplicates, planMoves, planNewNames, planRename, planSetAside, planSort } from "./planTools";
import {
  Declined,
  parseJson,
  type Arguments,
  type Tool,
  type ToolEnvironment,
  type ToolResult,
} from "./tool";

// A map, so that "constructor" is no tool.
const kTools = new Map<string, Tool>([
  ["list_folder", listFolder],
  ["search_files", searchFiles],
  ["find_moved_file", findMovedFile],
  ["get_activity", getActivity],
  ["confirm_folder", confirmFolder],
  ["plan_sort", planSort],
  ["plan_rename", planRename],
  ["plan_new_names", planNewNames],
  ["plan_moves", planMoves],
  ["find_duplicates", findDuplicates],
  ["plan_set_aside", planSetAside],
  ["show_undo_options", showUndoOptions],
  ["offer_rule", offerRule],
  ["ask_user", askUser],
]);

export const isTool = (name: string) => kTools.has(name);

// Never throws: a failure is a result too.
export async function runTool(
  environment: ToolEnvironment,
  name: string,
  argumentText: string,
): Promise<ToolResult> {
  const tool = kTools.get(name);
  if (!tool) return { error: `unknown tool: ${name}` };
  const given = parseJson(argumentText.trim() || "{}");
  if (!given || typeof given !== "object" || Array.isArray(given))
    return { error: "arguments are not a JSON object" };
  environment.otherChoice = undefined;
  const result = await tool(environment, given as Arguments).catch((failure: unknown) => {
    if (failure instanceof Declined) return failure.result;
    return failure instanceof Stopped ? { stopped: true } : { error: errorText(failure) };
  });
  return environment.otherChoice ? { ...result, note: environment.otherChoice } : result;
}
