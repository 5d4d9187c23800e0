// All English texts that the pages show, one file for each namespace:
//
//   "sortCount.one": "{count} sort",
//
// The other languages lie in languages/, which also says how to translate. The build makes one file of texts for each
// language, English too, and a window loads only its own (vitePlugin.ts). So pages import nothing but types from here.
// A text that depends on a number has two keys, ".one" and ".other"; t("history.sortCount", { count }) picks the
// right one.
import servicePages from "../../service/pages/texts.json" with { type: "json" };
import { phrases } from "../generated/commands.ts";
import about from "./tables/about.ts";
import account from "./tables/account.ts";
import adminAccess from "./tables/adminAccess.ts";
import aiSettings from "./tables/aiSettings.ts";
import aiStep from "./tables/aiStep.ts";
import aiSwitcher from "./tables/aiSwitcher.ts";
import appearance from "./tables/appearance.ts";
import assistants from "./tables/assistants.ts";
import atWork from "./tables/atWork.ts";
import auth from "./tables/auth.ts";
import chatHome from "./tables/chatHome.ts";
import chat from "./tables/chat.ts";
import autoCreate from "./tables/autoCreate.ts";
import automations from "./tables/automations.ts";
import clio from "./tables/clio.ts";
import common from "./tables/common.ts";
import confirm from "./tables/confirm.ts";
import diskAccess from "./tables/diskAccess.ts";
import drive from "./tables/drive.ts";
import duplicates from "./tables/duplicates.ts";
import entities from "./tables/entities.ts";
import entityEdit from "./tables/entityEdit.ts";
import entityKind from "./tables/entityKind.ts";
import files from "./tables/files.ts";
import general from "./tables/general.ts";
import history from "./tables/history.ts";
import info from "./tables/info.ts";
import howDidYouHear from "./tables/howDidYouHear.ts";
import integrationCard from "./tables/integrationCard.ts";
import integrations from "./tables/integrations.ts";
import intg from "./tables/intg.ts";
import interruptedUndo from "./tables/interruptedUndo.ts";
import invite from "./tables/invite.ts";
import language from "./tables/language.ts";
import layout from "./tables/layout.ts";
import misc from "./tables/misc.ts";
import nextStep from "./tables/nextStep.ts";
import onboarding from "./tables/onboarding.ts";
import previewTree from "./tables/previewTree.ts";
import privacy from "./tables/privacy.ts";
import refer from "./tables/refer.ts";
import search from "./tables/search.ts";
import settings from "./tables/settings.ts";
import sort from "./tables/sort.ts";
import spaces from "./tables/spaces.ts";
import syncPage from "./tables/syncPage.ts";
import syncSettings from "./tables/syncSettings.ts";
import syncStatus from "./tables/syncStatus.ts";
import team from "./tables/team.ts";
import teamSwitcher from "./tables/teamSwitcher.ts";
import toast from "./tables/toast.ts";
import uiux from "./tables/uiux.ts";
import uiuxIntegrations from "./tables/uiuxIntegrations.ts";
import uiuxFolders from "./tables/uiuxFolders.ts";
import uiuxRules from "./tables/uiuxRules.ts";
import undoRun from "./tables/undoRun.ts";
import zotero from "./tables/zotero.ts";

const tables = {
  about,
  account,
  adminAccess,
  aiSettings,
  aiStep,
  aiSwitcher,
  appearance,
  assistants,
  atWork,
  auth,
  chatHome,
  chat,
  autoCreate,
  automations,
  clio,
  common,
  confirm,
  core: phrases, // What the core says to people.
  diskAccess,
  drive,
  duplicates,
  entities,
  entityEdit,
  entityKind,
  files,
  general,
  history,
  info,
  howDidYouHear,
  integrationCard,
  integrations,
  intg,
  interruptedUndo,
  invite,
  language,
  layout,
  misc,
  nextStep,
  onboarding,
  previewTree,
  privacy,
  refer,
  search,
  settings,
  sort,
  spaces,
  syncPage,
  syncSettings,
  syncStatus,
  team,
  teamSwitcher,
  toast,
  uiux: { ...uiux, ...uiuxIntegrations, ...uiuxFolders, ...uiuxRules },
  undoRun,
  zotero,
};

type Tables = typeof tables;
type FullKey = { [Name in keyof Tables]: `${Name}.${keyof Tables[Name] & string}` }[keyof Tables];
type WithoutPlural<Key> = Key extends `${infer Base}.${"one" | "other"}` ? Base : Key;

export type TextKey = WithoutPlural<FullKey>;

export function englishTexts(): Record<string, string> {
  const texts = Object.entries(tables).flatMap(([name, table]) =>
    Object.entries(table).map(([key, text]) => [`${name}.${key}`, text]),
  );
  return Object.fromEntries(texts);
}

// What the pages of the service say in the person's browser. They are translated with the others; no window loads them.
export function servicePageTexts(): Record<string, string> {
  return Object.fromEntries(
    Object.entries(servicePages).map(([key, text]) => [`${kServicePages}${key}`, text]),
  );
}

export const kServicePages = "service.";
