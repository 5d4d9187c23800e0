// The editor of one rule: its draft, the three stages, and what the model and the core are asked about it. Nothing
// is stored before a save or a real run.
import { analytics } from "../../../analytics/analytics";
import { call } from "../../../bridge/bridge";
import { codeOf, lacksModel, type Failure } from "../../../bridge/failure";
import { toast } from "../../../components/toast.svelte";
import type { AIRuleGenerationResult, GeneratedRule, Rule } from "../../../generated/commands";
import { modelTrouble } from "../../../plan/recovery";
import { sentences, t } from "../../../text/language.svelte";
import { say, sayFailure } from "../../../text/say";
import type { TextKey } from "../../../text/tables";
import {
  companionOf,
  countConditions,
  draftAction,
  draftGroup,
  draftOf,
  isForNamedFiles,
  newDraft,
  orderOf,
  ruleOf,
  type Companion,
  type Draft,
} from "../logic/draft";
import { fieldLabel } from "../../../rules/words/labels";
import { refusedFields, type RefusedField } from "../logic/refusedFields";
import { draftProblems, type Problem } from "../logic/validation";
import { SpaceChoice } from "./spaceChoice.svelte";

// What a refinement is about comes first: with it, the name often changes, too. But what the model says, even before.
const kRefinedParts = ["summary", "conditions", "actions", "name"] as const;
export type RefinedPart = (typeof kRefinedParts)[number];

type Work = "loading" | "generating" | "refining" | "saving" | "previewing" | "running";

interface Banner {
  text: string;
  isAboutModel?: boolean;
  isAboutDraft?: boolean;
  refused?: RefusedField[];
}

export class Editor {
  stage = $state<"prompt" | "editor" | "done">("prompt");
  draft = $state(newDraft());
  prompt = $state("");
  refinement = $state("");
  summary = $state(""); // What the model says about the draft, such as what it could not do.
  companions = $state.raw<Companion[]>([]); // The further rules of one request.
  saveNotes = $state.raw<string[]>([]);
  work = $state<Work | null>(null); // One thing at a time.
  banner = $state.raw<Banner | null>(null);
  isOnce = $state(false); // Nobody wants to keep it: a run stores it only for itself.
  hasChangedRule = $state(false); // Whether the last save has changed a rule, and has not made a new one.
  loadFailed = $state(false); // Then there is no editor: an empty draft must not be saved over the rule.
  knownTags = $state.raw<string[]>([]);
  readonly spaceChoice: SpaceChoice;

  #folderOfTags = "";
  #unedited = { draft: newDraft(), prompt: "", companions: "[]" };
  #isCancelled = false;
  #isOnlyTagging = false;
  #dropped: string[] = []; // Stored rules that a refinement has left out.
  #isToldSo = false; // That a rule which is to run by itself has no folder for that.

  constructor(
    readonly editedId: string | null,
    { prompt, folder, isOnce = false }: { prompt: string; folder: string; isOnce?: boolean },
  ) {
    this.spaceChoice = new SpaceChoice(editedId, folder);
    this.draft.scopeFolderPath = folder || null;
    if (editedId) return;
    this.prompt = prompt;
    this.isOnce = isOnce;
    this.#noteUnedited();
  }

  // None before a new rule is stored.
  get ruleId(): string | null {
    return this.draft.id ?? this.editedId;
  }

  get rule(): Rule {
    return record(this.draft);
  }

  // With those that came of the same request, in its order.
  get rules(): Rule[] {
    return [this.rule, ...this.companions.map((companion) => record(companionOf(this.draft, companion)))];
  }

  get hasEdits(): boolean {
    const { draft, prompt } = this.#unedited;
    const isDraftEdited = Object.keys(editsOf(this.draft, draft)).length > 0;
    const hasWords = this.prompt !== prompt || !!this.refinement;
    return isDraftEdited || hasWords || this.hasEditedCompanions || this.spaceChoice.isEdited;
  }

  // Also those that were never stored. After a real run all are.
  get hasEditedCompanions(): boolean {
    return JSON.stringify(this.companions) !== this.#unedited.companions;
  }

  // Whether something would be lost with it.
  get isUnfinished(): boolean {
    if (this.#isCancelled || this.stage === "done") return false;
    return this.hasEdits || (!!this.work && this.work !== "loading");
  }

  // Reads the stored rule, also anew: what the person has not edited follows it.
  async load() {
    const { ruleId } = this;
    if (!ruleId || this.work) return;
    this.loadFailed = !(await this.perform(
      "loading",
      "uiux.rules.copy.autoCreate.error.loadFailed",
      async () => {
        const rule = await call("get_rule", { ruleId });
        const edits = editsOf($state.snapshot(this.draft), this.#unedited.draft);
        this.draft = draftOf(rule);
        this.#noteUnedited();
        Object.assign(this.draft, edits);
        this.stage = "editor";
        if (rule.scopeFolderPath) void this.suggestTagsOf(rule.scopeFolderPath);
      },
    ));
  }

  async generate() {
    const { prompt } = this;
    if (!prompt.trim()) return;
    await this.perform("generating", "autoCreate.error.generationFailedDetail", async () => {
      const { scopeFolderPath: folder } = this.draft;
      const reply = await askModel("generate", call("generate_rule_from_prompt", { prompt, folder }));
      const [first, ...others] = rulesIn(reply);
      if (!reply.success || !first)
        return this.#declined("generate", reply, "autoCreate.error.generationFailed");
      Object.assign(this.draft, {
        name: first.name ?? [...prompt].slice(0, 60).join(""),
        description: first.description ?? reply.summary ?? "",
        conditions: draftGroup(first.conditions),
        actions: first.actions.map(draftAction),
        ...(first.trigger_type === "on_change" && { triggerType: "on_change" }),
      } satisfies Partial<Draft>);
      this.companions = others;
      await this.spaceChoice.follow(prompt, first);
      this.isOnce ||= [first, ...others].every(({ conditions }) => isForNamedFiles(draftGroup(conditions)));
      this.stage = "editor";
      this.#showRemarks(reply);
    });
  }

  // The place of a new rule among the others follows from what it does, also when that changes.
  place(isOnlyTagging: boolean) {
    if (this.draft.id || isOnlyTagging === this.#isOnlyTagging) return;
    this.#isOnlyTagging = isOnlyTagging;
    Object.assign(this.draft, orderOf(isOnlyTagging));
  }

  cancel() {
    this.#isCancelled = true;
  }

  buildManually() {
    this.banner = null;
    this.stage = "editor";
  }

  // Answers what the model has changed, unless a banner is to be read first.
  async refine(): Promise<RefinedPart[]> {
    const refinementPrompt = this.refinement;
    if (!refinementPrompt.trim()) return [];
    const before = refinedParts(this);
    await this.perform("refining", "autoCreate.error.refinementFailedDetail", async () => {
      const { rule: current, companions } = this;
      const reply = await askModel(
        "refine",
        call("refine_rule", { rule: current, others: companions, refinementPrompt }),
      );
      const [rule, ...others] = rulesIn(reply);
      if (!reply.success || !rule)
        return this.#declined("refine", reply, "autoCreate.error.refinementFailed");
      const ids = [this.draft.id, ...companions.map(({ id }) => id)];
      if (rule.number) this.draft.id = ids[rule.number - 1] ?? null;
      if (rule.name) this.draft.name = rule.name;
      if (rule.description) this.draft.description = rule.description;
      this.draft.conditions = draftGroup(rule.conditions);
      if (rule.actions.length > 0) this.draft.actions = rule.actions.map(draftAction);
      this.companions = others.map(({ number = 0, ...other }) => ({ ...other, id: ids[number - 1] }));
      const kept = [this.editedId, this.draft.id, ...this.companions.map(({ id }) => id)];
      this.#dropped.push(...ids.filter((id) => id != null && !kept.includes(id)).map(String));
      this.refinement = "";
      this.#showRemarks(reply);
    });
    if (this.banner) return [];
    const after = refinedParts(this);
    return kRefinedParts.filter((part) => after[part] !== before[part]);
  }

  async save() {
    if (!this.validate()) return;
    if (this.#runsNowhere() && !this.#isToldSo) {
      this.#isToldSo = true;
      const text = sentences([t("autoCreate.trigger.noneChosen"), t("autoCreate.trigger.saveAnyway")]);
      this.banner = { text, isAboutDraft: true };
      return;
    }
    await this.perform("saving", "autoCreate.error.saveFailed", async () => {
      this.hasChangedRule = !!this.draft.id;
      const source = this.draft.id ? "edit" : this.prompt ? "ai_prompt" : "manual";
      await this.store();
      const { conditions, actions } = this.draft;
      analytics.track("rule_created", {
        source,
        condition_count: countConditions(conditions),
        action_count: actions.length,
      });
      this.stage = "done";
    });
  }

  // Shows what is wrong with the draft, and answers whether nothing is.
  validate(): boolean {
    const text = sentences(draftProblems(this.draft).map(problemText));
    if (text) this.banner = { text, isAboutDraft: true };
    return !text;
  }

  // From here on these are stored rules, and each further save updates them. The chosen Spaces begin to run them, but
  // for those of one run: the core forgets these, should the program end before their run does. Answers their ids.
  async store(isForOneRun = false): Promise<string[]> {
    const store = (rule: Rule) => save(isForOneRun ? { ...rule, triggerType: "once" } : rule);
    const { id, warnings } = await store(this.rule);
    this.draft.id = id;
    const notes = new Set(warnings);
    const companions: Companion[] = [];
    for (const [place, rule] of this.rules.slice(1).entries()) {
      const stored = await store(rule).catch((failure) => {
        toast.error(t("autoCreate.error.saveFailed", { error: sayFailure(failure) }));
      });
      companions.push({ ...this.companions[place]!, id: stored?.id ?? rule.id });
      stored?.warnings.forEach((warning) => notes.add(warning));
    }
    // Not before what may replace them is stored.
    for (const ruleId of companions.every(({ id }) => id) ? this.#dropped.splice(0) : []) {
      await call("delete_rule", { ruleId }).catch((failure) => {
        toast.error(t("autoCreate.error.saveFailed", { error: sayFailure(failure) }));
      });
    }
    [this.companions, this.saveNotes] = [companions, [...notes]];
    this.#noteUnedited();
    if (!isForOneRun && this.draft.triggerType === "on_change") {
      const { notes, areRead } = await this.spaceChoice.attach(this.rules);
      const advice = areRead && say("", { code: "rules.uses_entities", facts: {} }); // It has been followed.
      const idle = this.spaceChoice.hasChosen ? [] : [t("autoCreate.trigger.noneChosen")];
      this.saveNotes = this.saveNotes.filter((note) => note !== advice).concat(notes, idle);
    } else if (!isForOneRun) {
      await this.spaceChoice.addToFolder(this.rules);
    }
    return this.rules.flatMap((rule) => rule.id ?? []);
  }

  // Takes the rules out of the list again. The draft stays.
  async forget() {
    for (const ruleId of this.rules.flatMap(({ id }) => id ?? [])) await call("delete_rule", { ruleId });
    this.draft.id = null;
    this.companions = this.companions.map(({ id: _, ...companion }) => companion);
    this.#noteUnedited();
  }

  // Does nothing while other work goes on. Answers whether the steps ran to their end; a failure is shown.
  async perform(work: Work, failed: TextKey, steps: () => Promise<void>): Promise<boolean> {
    if (this.work) return false;
    this.work = work;
    this.banner = null;
    try {
      await steps();
      return true;
    } catch (failure) {
      // No answer came from a model, as opposed to one that was of no use.
      const isAboutModel = codeOf(failure) === "rule_draft.model_failed";
      const places = codeOf(failure) === "rules.refused" && (failure as Failure).phrase?.facts["places"];
      const text = lacksModel(failure)
        ? sentences([t("aiSettings.noModel.title"), t("autoCreate.noModel")])
        : t(failed, { error: isAboutModel ? modelTrouble(failure) : sayFailure(failure) });
      this.banner = {
        text,
        isAboutModel,
        ...(places && { isAboutDraft: true, refused: refusedFields(this.draft, String(places)) }),
      };
      return false;
    } finally {
      this.work = null;
    }
  }

  async suggestTagsOf(folderPath: string) {
    if (folderPath === this.#folderOfTags) return;
    this.#folderOfTags = folderPath;
    const tags = await call("list_known_finder_tags", { folderPath }).catch(() => []); // Only suggestions.
    if (folderPath === this.#folderOfTags) this.knownTags = tags;
  }

  // One that came so, from another computer or before its folder was removed, is nobody's oversight.
  #runsNowhere(): boolean {
    const isNew = this.#unedited.draft.triggerType !== "on_change" || this.spaceChoice.isEdited;
    const { hasChosen, newFolder } = this.spaceChoice;
    return this.draft.triggerType === "on_change" && isNew && !hasChosen && !newFolder;
  }

  #noteUnedited() {
    const companions = JSON.stringify(this.companions);
    this.#unedited = { draft: $state.snapshot(this.draft), prompt: this.prompt, companions };
  }

  #declined(stage: string, { error, summary }: AIRuleGenerationResult, otherwise: TextKey) {
    const text = error?.trim() || summary?.trim() || t(otherwise);
    this.banner = { text };
    analytics.trackAiGenerationError(text, { stage });
  }

  #showRemarks({ summary, warnings, warningPhrases }: AIRuleGenerationResult) {
    this.summary = summary?.trim() ?? "";
    if (!warnings?.length) return;
    const problems = warnings.map((text, place) => say(text, warningPhrases?.[place]));
    this.banner = {
      text: t("uiux.rules.copy.autoCreate.error.draftNeedsFixes", { problems: sentences(problems) }),
      isAboutDraft: true,
    };
  }
}

function problemText({ key, n = 0, field = "", type = "" }: Problem): string {
  return t(key, { n, field: fieldLabel(field), type });
}

// As texts, to compare them. Ids don't count: the model's actions have none.
function refinedParts({ summary, rule }: Editor): Record<RefinedPart, string> {
  const { name, description, conditions, actions } = rule;
  return {
    summary,
    conditions: JSON.stringify(conditions),
    actions: JSON.stringify(actions.map(({ actionType, params }) => [actionType, params])),
    name: JSON.stringify([name, description]),
  };
}

function editsOf(draft: Draft, unedited: Draft): Partial<Draft> {
  const isEdited = (key: string) =>
    JSON.stringify(draft[key as keyof Draft]) !== JSON.stringify(unedited[key as keyof Draft]);
  return Object.fromEntries(Object.entries(draft).filter(([key]) => isEdited(key)));
}

function rulesIn({ rule, rules }: AIRuleGenerationResult): GeneratedRule[] {
  return rules?.length ? rules : rule ? [rule] : [];
}

function record(draft: Draft): Rule {
  return ruleOf(draft, t("uiux.rules.copy.autoCreate.untitledAutomation"));
}

async function save(rule: Rule) {
  const command = rule.id ? "update_rule" : "create_rule";
  const { rule: stored, warnings, warningPhrases } = await call(command, { rule });
  if (!stored.id) throw new Error(`${command} returned no rule id`);
  return { id: stored.id, warnings: warnings.map((text, place) => say(text, warningPhrases?.[place])) };
}

async function askModel(stage: string, asked: Promise<AIRuleGenerationResult>) {
  try {
    const reply = await asked;
    if (reply.matches_every_file) {
      analytics.track("rule_generated_match_all", { stage, outcome: reply.success ? "kept" : "declined" });
    }
    return reply;
  } catch (failure) {
    analytics.trackAiGenerationError(failure, { stage });
    throw failure;
  }
}
