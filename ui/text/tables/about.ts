import type { Texts } from "../form/texts";

export default {
  appVersion: { en: "App Version" },
  checkForUpdates: { en: "Check for Updates" },
  upToDate: { en: "Up to date" },
  checkFailed: { en: "Check failed" },
  retry: { en: "Retry" },
  versionAvailable: { en: "v{version} available" },
  installAndRestart: { en: "Install & Restart" },
  notARelease: {
    en: "This copy is updated the way it was installed: by your package manager, or from its source.",
  },
  operatingSystem: { en: "Operating System" },
  account: { en: "Account" },
  notLoggedIn: { en: "Not logged in" },
  installSource: { en: "Install Source" },
  directDownload: { en: "Direct Download" },
  support: { en: "Support" },
  legal: { en: "Legal" },
  termsOfService: { en: "Terms of Service" },
  privacyPolicy: { en: "Privacy Policy" },
  placeNames: { en: "Place names" },
  copyDebugInfo: { en: "Copy Debug Info" },
  copied: { en: "Copied!" },
  unknown: { en: "Unknown" },
} satisfies Texts;
