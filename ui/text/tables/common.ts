export default {
  "itemsSelected.one": "{count} item selected",
  "itemsSelected.other": "{count} items selected",
};
