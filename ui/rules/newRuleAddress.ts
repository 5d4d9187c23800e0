// The editor for a new rule, with the words that the person has already written and the folder that it is for. A
// rule for one run may be for files in further folders, too.
export function newRuleAddress({
  prompt = "",
  folder = "",
  alsoIn = [] as readonly string[],
  isOnce = false,
} = {}): string {
  const query = Object.entries({ prompt, folder: [folder, ...alsoIn], once: isOnce ? "true" : "" })
    .flatMap(([name, values]) => [values].flat().map((value) => [name, value] as const))
    .filter(([, value]) => value.trim())
    .map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
  return ["/automations/create", query.join("&")].filter(Boolean).join("?");
}
