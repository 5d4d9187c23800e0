// Drops answers that are out of date, because something newer was asked, or the person went on:
//
//   const newest = latest();
//
//   async function search(text: string) {
//     const isNewest = newest();
//     const found = await call("smart_search", { query: text });
//     if (isNewest()) results = found;
//   }
//
//   function change() {
//     newest();   // What still runs is forgotten.
//   }
export function latest(): () => () => boolean {
  let last = 0;
  return () => {
    const own = ++last;
    return () => own === last;
  };
}
