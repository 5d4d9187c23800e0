// The system's dialogs that are open: meanwhile Quorva waits for the person.
export const dialogs = $state({ open: 0 });
