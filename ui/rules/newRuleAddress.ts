// The editor for a new rule, with the words that the person has already written and the folder that it is for.
export function newRuleAddress({ prompt = "", folder = "", isOnce = false } = {}): string {
  const query = Object.entries({ prompt, folder, once: isOnce ? "true" : "" })
    .filter(([, value]) => value.trim())
    .map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
  return ["/automations/create", query.join("&")].filter(Boolean).join("?");
}
