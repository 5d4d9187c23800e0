import type { Texts } from "../form/texts";

export default {
  telemetryName: { en: "Diagnostic telemetry" },
  telemetryDesc: {
    en: "Crash reports and performance metrics. No file contents are ever sent. Last updated: {updated}.",
  },
  telemetryEnabled: { en: "Diagnostic telemetry enabled" },
  telemetryDisabled: { en: "Diagnostic telemetry disabled" },
  analyticsName: { en: "Usage analytics" },
  analyticsDesc: {
    en: "Shares which pages and buttons you use, so we know what to improve. Last updated: {updated}.",
  },
  analyticsEnabled: { en: "Usage analytics enabled" },
  analyticsDisabled: { en: "Usage analytics disabled" },
  marketingName: { en: "Marketing email" },
  marketingDesc: { en: "Occasional news about Quorva. Last updated: {updated}." },
  marketingEnabled: { en: "Marketing email enabled" },
  marketingDisabled: { en: "Marketing email disabled" },
  never: { en: "never" },
  savedLocallyRetry: {
    en: "Saved on this computer, but your account could not be reached. Toggle it again later to update your account.",
  },

  dataExportName: { en: "Request a data export" },
  dataExportPrefix: { en: "Email" },
  dataExportSuffix: { en: "and we'll send you all the data in your account." },
  policyName: { en: "Privacy policy" },
  policyDesc: { en: "What we keep, for how long, and your rights." },
  aiDisclosuresName: { en: "AI disclosures" },
  aiDisclosuresDesc: { en: "See what data each AI provider receives and how we handle it." },
  open: { en: "Open" },
  errorOpenLink: { en: "Could not open link: {error}" },
} satisfies Texts;
