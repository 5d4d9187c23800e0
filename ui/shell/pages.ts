// The pages of the main window, in the order in which the sidebar lists them. A new page adds its line here,
// and is loaded when somebody opens it. The first one is where Quorva starts.
import type { Component } from "svelte";
import type { IconName } from "../components/icons";
import type { TextKey } from "../text/tables";

export interface Page {
  path: string;
  title: TextKey;
  icon: IconName;
  key?: string; // Leads there from every page.
  place?: "top" | "advanced" | "bottom"; // In the sidebar. "advanced": in the group that the person opens.
  load: () => Promise<{ default: Component }>;
  help?: { title: TextKey; body: TextKey }; // What it is good for, in the help.
}

export const pages: Page[] = [
  {
    path: "/",
    title: "layout.navHome",
    icon: "home",
    place: "top",
    load: () => import("../pages/home/HomePage.svelte"),
    help: { title: "uiux.help.homeTitle", body: "uiux.help.homeBody" },
  },
  {
    path: "/sort",
    title: "layout.navSort",
    icon: "wand",
    place: "advanced",
    load: () => import("../pages/sort/SortPage.svelte"),
    help: { title: "uiux.help.sortTitle", body: "uiux.help.sortBody" },
  },
  {
    path: "/search",
    title: "layout.search",
    icon: "search",
    key: "/",
    place: "advanced",
    load: () => import("../pages/search/SearchPage.svelte"),
    help: { title: "uiux.help.searchTitle", body: "uiux.help.searchBody" },
  },
  {
    path: "/automations",
    title: "uiux.nav.rules",
    icon: "workflow",
    place: "advanced",
    load: () => import("../pages/rules/RulesPage.svelte"),
    help: { title: "uiux.help.rulesTitle", body: "uiux.help.rulesBody" },
  },
  {
    path: "/automations/create",
    title: "uiux.nav.rules",
    icon: "workflow",
    load: () => import("../pages/rules/EditorPage.svelte"),
  },
  {
    path: "/integrations",
    title: "layout.navIntegrations",
    icon: "integrations",
    place: "advanced",
    load: () => import("../pages/integrations/IntegrationsPage.svelte"),
  },
  {
    path: "/entities",
    title: "uiux.nav.entities",
    icon: "tag",
    place: "advanced",
    load: () => import("../pages/entities/EntitiesPage.svelte"),
  },
  {
    path: "/refer",
    title: "layout.navRefer",
    icon: "send",
    place: "advanced",
    load: () => import("../pages/refer/ReferPage.svelte"),
  },
  {
    path: "/history",
    title: "uiux.nav.activity",
    icon: "history-arrow",
    place: "top",
    load: () => import("../pages/history/HistoryPage.svelte"),
  },
  {
    path: "/spaces",
    title: "uiux.nav.folders",
    icon: "spaces",
    place: "top",
    load: () => import("../pages/spaces/SpacesPage.svelte"),
  },
  {
    path: "/sync",
    title: "uiux.nav.sync",
    icon: "refresh",
    load: () => import("../pages/sync/SyncPage.svelte"),
  },
  {
    path: "/guide",
    title: "layout.guide",
    icon: "help-circle",
    load: () => import("../pages/guide/GuidePage.svelte"),
  },
  {
    path: "/settings",
    title: "layout.pageSettings",
    icon: "sliders",
    place: "bottom",
    load: () => import("../pages/settings/SettingsPage.svelte"),
  },
];

// One of them alone would be no help: its page says it too.
export const helpfulPages = pages.filter(({ help }) => help);

export function findPage(path: string): Page | undefined {
  return pages.find((page) => page.path === path);
}

// Also below a page, such as "/automations/create", its entry stands out.
export function isCurrent(page: Page, path: string): boolean {
  return path === page.path || path.startsWith(`${page.path}/`);
}
