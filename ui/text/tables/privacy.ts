// The settings of consents.
export default {
  telemetryName: "Diagnostic telemetry",
  telemetryDesc:
    "Counts crashes, errors and finished work. The counts are kept with your account. Last updated: {updated}.",
  analyticsName: "Usage analytics",
  analyticsDesc:
    "Counts how often each feature is used. The counts are kept with your account. Last updated: {updated}.",
  marketingName: "Marketing email",
  marketingDesc: "Occasional news about Quorva. Last updated: {updated}.",
  marketingNotYet: "Quorva's service sends no email yet; this choice is kept for when it does.",
  never: "never",
  savedLocallyRetry:
    "Saved on this computer, but your account could not be reached. Toggle it again later to update your account.",

  dataExportName: "Request a data export",
  dataExport: "Email {address} and we'll send you all the data in your account.",
  policyName: "Privacy policy",
  policyDesc: "What we keep, for how long, and your rights.",
  aiDisclosuresName: "AI disclosures",
  aiDisclosuresDesc: "See what data each AI provider receives and how we handle it.",
  open: "Open",
};
