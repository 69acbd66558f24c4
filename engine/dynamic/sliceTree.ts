/*
 * Sums over the discrete variables of one step. Each variable outside of `root` is summed out in turn, from a table
 * over itself and those it then stands in one table with; what is left is the table over `root`. In the books: bucket
 * elimination (Dechter, 1999).
 */
export interface SliceTree {
  root: readonly number[];
  rootSize: number;
  /** In the order in which their variables are summed out. */
  buckets: Bucket[];
  /** Where each table that was asked for is multiplied in: a bucket, or the root (`buckets.length`). */
  factors: { bucket: number; map: Int32Array }[];
}

interface Bucket {
  /** The variable that is summed out comes last, so that its states stand together. */
  scope: number[];
  states: number;
  cells: number;
  /** The bucket that takes the sums; `buckets.length` = the root. */
  to: number;
  /** For each sum its cell there. */
  sums: Int32Array;
}

export interface SliceTables {
  /** By bucket, then the root. */
  tables: Float64Array[];
  messages: Float64Array[];
}

/** `scopes`: the variables of each table, the first changing slowest. */
export function sliceTree(
  sizes: ReadonlyMap<number, number>,
  scopes: readonly (readonly number[])[],
  root: readonly number[],
): SliceTree {
  const inRoot = new Set(root);
  const left = new Set([...sizes.keys()].filter((variable) => !inRoot.has(variable)));
  let open = scopes.map((scope) => new Set(scope));
  const found: { variable: number; others: number[] }[] = [];
  const cellsOf = (variables: Iterable<number>) =>
    [...variables].reduce((product, each) => product * sizes.get(each)!, 1);
  while (left.size) {
    let best: { variable: number; others: Set<number>; cells: number } | undefined;
    for (const variable of left) {
      const joined = new Set(open.filter((scope) => scope.has(variable)).flatMap((scope) => [...scope]));
      joined.add(variable);
      const cells = cellsOf(joined);
      if (!best || cells < best.cells) best = { variable, others: joined, cells };
    }
    const { variable, others } = best!;
    others.delete(variable);
    open = [...open.filter((scope) => !scope.has(variable)), others];
    left.delete(variable);
    found.push({ variable, others: [...others] });
  }

  const order = new Map(found.map(({ variable }, i) => [variable, i]));
  const home = (scope: readonly number[]) =>
    Math.min(found.length, ...scope.map((each) => order.get(each) ?? found.length));
  const tableScope = (place: number) =>
    place === found.length ? [...root] : [...found[place].others, found[place].variable];
  const buckets = found.map(({ variable, others }): Bucket => {
    const to = home(others);
    return {
      scope: [...others, variable],
      states: sizes.get(variable)!,
      cells: cellsOf(others) * sizes.get(variable)!,
      to,
      sums: cellMap(tableScope(to), others, sizes),
    };
  });
  return {
    root,
    rootSize: cellsOf(root),
    buckets,
    factors: scopes.map((scope) => {
      const bucket = home(scope);
      return { bucket, map: cellMap(tableScope(bucket), scope, sizes) };
    }),
  };
}

/** For each cell of a table over `scope` its cell in a table over `part`. */
export function cellMap(
  scope: readonly number[],
  part: readonly number[],
  sizes: ReadonlyMap<number, number>,
): Int32Array {
  const strides = new Map<number, number>();
  let stride = 1;
  for (let axis = part.length - 1; axis >= 0; axis--) {
    strides.set(part[axis], (strides.get(part[axis]) ?? 0) + stride);
    stride *= sizes.get(part[axis])!;
  }
  let map = Int32Array.of(0);
  for (const variable of scope) {
    const size = sizes.get(variable)!;
    const step = strides.get(variable) ?? 0;
    const next = new Int32Array(map.length * size);
    for (let cell = 0; cell < next.length; cell++)
      next[cell] = map[Math.floor(cell / size)] + (cell % size) * step;
    map = next;
  }
  return map;
}

/** Multiplies the tables, in the order of `scopes`, and sums up to the root. */
export function collect(
  { buckets, factors, rootSize }: SliceTree,
  given: readonly Float64Array[],
): SliceTables {
  const tables = [
    ...buckets.map(({ cells }) => new Float64Array(cells).fill(1)),
    new Float64Array(rootSize).fill(1),
  ];
  factors.forEach(({ bucket, map }, i) => {
    const table = tables[bucket];
    const factor = given[i];
    for (let cell = 0; cell < table.length; cell++) table[cell] *= factor[map[cell]];
  });
  const messages = buckets.map(({ states, to, sums }, i) => {
    const table = tables[i];
    const message = new Float64Array(table.length / states);
    for (let cell = 0, sum = 0; sum < message.length; sum++) {
      for (let state = 0; state < states; state++) message[sum] += table[cell++];
    }
    const target = tables[to];
    for (let cell = 0; cell < target.length; cell++) target[cell] *= message[sums[cell]];
    return message;
  });
  return { tables, messages };
}

/** Turns the tables into the joint probabilities that follow from those of the root, which stand in its table. */
export function distribute({ buckets }: SliceTree, { tables, messages }: SliceTables): void {
  for (let i = buckets.length - 1; i >= 0; i--) {
    const { states, to, sums } = buckets[i];
    const above = new Float64Array(messages[i].length);
    const source = tables[to];
    for (let cell = 0; cell < source.length; cell++) above[sums[cell]] += source[cell];
    const table = tables[i];
    for (let sum = 0, cell = 0; sum < above.length; sum++) {
      const share = messages[i][sum] > 0 ? above[sum] / messages[i][sum] : 0;
      for (let state = 0; state < states; state++) table[cell++] *= share;
    }
  }
}
