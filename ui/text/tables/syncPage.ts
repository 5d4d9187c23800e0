// The list of what the sync did.
export default {
  syncing: "Syncing...",
  refresh: "Refresh",
  refreshing: "Refreshing...",
  loading: "Loading sync activity...",
  emptyTitle: "No sync activity yet",
  emptyDescription: "Your edits in People & topics appear here, and so do rules that could not be sent.",
  statusFailure: "failure",
  "column.time": "Time",
  "column.kind": "Kind",
  "column.operation": "Operation",
  "column.target": "Target",
  "column.status": "Status",
  "column.error": "Error",
};
