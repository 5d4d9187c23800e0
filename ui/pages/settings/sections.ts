// The sections of the settings, in the order in which they are listed. A new one adds its line here.
import type { Component } from "svelte";
import type { IconName } from "../../components/icons";
import type { TextKey } from "../../text/tables";
import AboutSection from "./AboutSection.svelte";
import AccountSection from "./account/AccountSection.svelte";
import AiSection from "./ai/AiSection.svelte";
import AppearanceSection from "./AppearanceSection.svelte";
import GeneralSection from "./GeneralSection.svelte";
import LanguageSection from "./LanguageSection.svelte";
import PrivacySection from "./PrivacySection.svelte";
import AdminAccessSection from "./team/AdminAccessSection.svelte";
import TeamSection from "./team/TeamSection.svelte";

export interface Section {
  id: string; // Also in the address: "/settings#privacy".
  label: TextKey;
  title: TextKey;
  subtitle: TextKey;
  icon: IconName;
  content: Component;
}

function section(
  id: "account" | "adminAccess" | "team" | "privacy" | "appearance" | "general" | "language" | "about",
  icon: IconName,
  content: Component,
): Section {
  const text = (part: "label" | "title" | "subtitle") => `settings.${id}.${part}` as const;
  return { id, icon, content, label: text("label"), title: text("title"), subtitle: text("subtitle") };
}

export const sections: Section[] = [
  section("account", "user", AccountSection),
  {
    id: "ai",
    label: "uiux.settings.aiLabel",
    title: "uiux.settings.aiLabel",
    subtitle: "uiux.settings.aiSubtitle",
    icon: "settings",
    content: AiSection,
  },
  { ...section("adminAccess", "shield", AdminAccessSection), id: "admin-access" },
  section("team", "users", TeamSection),
  section("privacy", "lock", PrivacySection),
  section("appearance", "brush", AppearanceSection),
  section("general", "sliders", GeneralSection),
  section("language", "globe", LanguageSection),
  section("about", "info", AboutSection),
];

// The first one for an address that names none.
export function findSection(hash: string): Section {
  const wanted = hash === "connected-ai" ? "ai" : hash; // Old links lead there; the page says what has moved.
  return sections.find(({ id }) => id === wanted) ?? sections[0]!;
}
