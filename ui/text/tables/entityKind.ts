// The kinds of entities, by their stored names.
export default {
  person: "Person",
  organization: "Organization",
  document: "Document",
  location: "Location",
  date: "Date",
  financial: "Amount",
  topic: "Topic",
};
