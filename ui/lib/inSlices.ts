// Does something for each of many things, and lets the window draw and answer in between.
export async function inSlices<Item>(items: Iterable<Item>, work: (item: Item) => void) {
  let since = performance.now();
  for (const item of items) {
    work(item);
    if (performance.now() - since < kSlice) continue;
    await new Promise((resolve) => setTimeout(resolve));
    since = performance.now();
  }
}

const kSlice = 10; // Milliseconds.
