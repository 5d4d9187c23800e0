// The kinds of entities, by their stored names.
export default {
  person: "Person",
  organization: "Organization",
  document: "Document",
  location: "Location",
  date: "Date",
  financial: "Amount",
  topic: "Topic",

  // Stands before or in place of a name, in a narrow tag.
  "label.person": "PERSON",
  "label.organization": "ORG",
  "label.document": "DOC",
  "label.location": "LOCATION",
  "label.date": "DATE",
  "label.financial": "AMOUNT",
  "label.topic": "TOPIC",
};
