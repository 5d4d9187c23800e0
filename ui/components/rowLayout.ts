// Where the rows of a long list stand, from the top of the list. Rows of which nothing else is known are as high
// as most are.

export interface RowLayout {
  height: number;
  top(index: number): number;
  at(distance: number): number; // The row at this distance from the top of the list.
}

export function layOutRows(
  count: number,
  usualHeight: number,
  heightOf?: (index: number) => number | undefined, // Left out while all are equal: then nothing is added up.
): RowLayout {
  const within = (index: number) => Math.max(0, Math.min(index, count - 1));
  if (!heightOf) {
    return {
      height: count * usualHeight,
      top: (index) => index * usualHeight,
      at: (distance) => within(Math.floor(distance / usualHeight)),
    };
  }

  const tops = new Float64Array(count + 1);
  for (let index = 0; index < count; ++index) {
    tops[index + 1] = tops[index]! + (heightOf(index) ?? usualHeight);
  }
  return {
    height: tops[count]!,
    top: (index) => tops[index]!,
    at(distance) {
      let [from, to] = [0, count];
      while (from < to) {
        const middle = (from + to) >> 1;
        if (tops[middle + 1]! <= distance) from = middle + 1;
        else to = middle;
      }
      return within(from);
    },
  };
}
