// What a person agrees to when they create an account. Only its hash is stored: not a character of it may change
// without a new version.
export const kConsentVersion = "terms_of_service_v3";

// prettier-ignore
export const kConsentText =
  "I agree to the Quorva Terms of Service (version 2026-05-16) and Privacy Policy (version 2026-05-16). I understand that in cloud mode (the default), Quorva sends my file names, folder paths, and file metadata to its servers and to OpenAI in the United States in order to organize my files, and that if I turn on content analysis, excerpts of the contents of my files are sent as well. I understand that I can switch to local mode (Ollama) or use my own API key to keep my data on my device. I understand that Quorva is not HIPAA-compliant and that I must not upload, index, or process Protected Health Information, or other regulated or confidential data such as financial, banking, customer, trade-secret, or export-controlled information, unless I am using local mode.";
