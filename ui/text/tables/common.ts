// Punctuation and small words that every page joins texts with.
export default {
  "itemsSelected.one": "{count} item selected",
  "itemsSelected.other": "{count} items selected",
  more: "{count} more", // At the end of a list.
  quoted: "“{text}”", // Something that a person has written, or named.
  sentence: "{text}.", // It keeps the end that it has.
  labelled: "{label}: {text}", // What something is, and its value. French has a space before the colon.
  "size.b": "{size} B", // Sizes of files. In French "o", "Ko" …
  "size.bytes.one": "{count} byte",
  "size.bytes.other": "{count} bytes",
  "size.kb": "{size} KB",
  "size.mb": "{size} MB",
  "size.gb": "{size} GB",
  "size.tb": "{size} TB",
  inBrackets: " ({text})", // Behind a word: how many, or which. Chinese has its own.
};
