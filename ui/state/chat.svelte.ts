// What other parts of a page ask of the assistant.

let pending = $state<string | null>(null);

export const chat = {
  // A question that waits for the assistant's panel to take it.
  get pendingContext(): string | null {
    return pending;
  },
};

export function setPendingContext(question: string) {
  pending = question;
}
