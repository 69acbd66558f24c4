/** The filled cells of a matrix, row by row. */
interface SparseRows {
  /** Where each row begins, and the last one ends. */
  starts: Int32Array;
  columns: Int32Array;
  values: Float64Array;
}

/**
 * A symmetric matrix in which few columns meet, as the levels of one grouping factor never do, with the order of its
 * columns that keeps its factor empty too.
 */
export interface SparsePattern {
  /** Which column stands at each place. */
  order: Int32Array;
  /** The two columns that meet in each cell. */
  cells: { first: Int32Array; second: Int32Array };
  /** For each row the cells in which its columns meet: its second with its first, the second with itself and so on. */
  pairs: Int32Array[];
  /** The cell of each column with itself. */
  diagonal: Int32Array;
  /** Multiplications that making a factor takes. */
  work: number;
  factorise(values: Float64Array): SparseFactor;
}

/** Cholesky's L with L·Lᵀ = the matrix. */
export interface SparseFactor {
  logDeterminant: number;
  /** The diagonal, by places. */
  roots: Float64Array;
  /** L⁻¹ · values: from columns to places. */
  lower(values: ArrayLike<number>): Float64Array;
  /** L⁻ᵀ · values: from places to columns. */
  upper(values: ArrayLike<number>): Float64Array;
}

/** The columns that meet are those that a row fills. `first`: these ones stand before all others. */
export function sparsePattern(
  size: number,
  { starts, columns }: Pick<SparseRows, 'starts' | 'columns'>,
  first: ReadonlySet<number> = new Set(),
): SparsePattern {
  const links = Array.from({ length: size }, () => new Set<number>());
  forEachKind({ starts, columns }, (own) => {
    for (const a of own) for (const b of own) if (a !== b) links[a].add(b);
  });
  const given = links.map((each) => [...each]);
  const { order, below } = eliminationOrder(links, first);
  const places = new Int32Array(size);
  for (const [place, column] of order.entries()) places[column] = place;

  // The matrix row by row, each ending on the diagonal.
  const before = Array.from(order, (column, place) => [
    ...given[column].flatMap((other) => (places[other] < place ? [places[other]] : [])),
    place,
  ]);
  const ends = Int32Array.from([0, ...before.map((each) => each.length)]);
  for (let i = 1; i <= size; i++) ends[i] += ends[i - 1];
  const second = Int32Array.from(before.flat());
  const cellAt = new Map<number, number>();
  const rowOf = new Int32Array(second.length);
  for (let place = 0; place < size; place++)
    for (let cell = ends[place]; cell < ends[place + 1]; cell++) {
      rowOf[cell] = order[place];
      cellAt.set(place * size + second[cell], cell);
    }
  const cellOf = (a: number, b: number) =>
    cellAt.get(Math.max(places[a], places[b]) * size + Math.min(places[a], places[b]))!;
  const pairs: Int32Array[] = [];
  forEachKind({ starts, columns }, (own, rows) => {
    const cells: number[] = [];
    own.forEach((a, i) => {
      for (let k = 0; k <= i; k++) cells.push(cellOf(a, own[k]));
    });
    const shared = Int32Array.from(cells);
    for (let row = 0; row < rows; row++) pairs.push(shared);
  });

  // The factor column by column, its diagonal apart.
  const from = Int32Array.from([0, ...below.map((each) => each.length)]);
  for (let i = 1; i <= size; i++) from[i] += from[i - 1];
  const rows = new Int32Array(from[size]);
  const left = Array.from(order, (): number[] => []);
  for (const [place, own] of below.entries()) {
    const sorted = Int32Array.from(own, (column) => places[column]).sort();
    rows.set(sorted, from[place]);
    for (const row of sorted) left[row].push(place);
  }
  const lefts = left.map((each) => Int32Array.from(each));
  const filled = new Int32Array(size);
  const work = new Float64Array(size);

  return {
    order,
    cells: { first: rowOf, second: second.map((place) => order[place]) },
    pairs,
    diagonal: Int32Array.from(places, (place) => ends[place + 1] - 1),
    work: below.reduce((sum, { length }) => sum + (length * (length + 3)) / 2, second.length),
    factorise(given) {
      const values = new Float64Array(rows.length);
      const roots = new Float64Array(size);
      let logDeterminant = 0;
      filled.set(from.subarray(0, size));
      for (let i = 0; i < size; i++) {
        for (let cell = ends[i]; cell < ends[i + 1]; cell++) work[second[cell]] = given[cell];
        let pivot = work[i];
        work[i] = 0;
        for (const k of lefts[i]) {
          const value = roots[k] ? work[k] / roots[k] : 0;
          work[k] = 0;
          for (let cell = from[k]; cell < filled[k]; cell++) work[rows[cell]] -= value * values[cell];
          values[filled[k]++] = value;
          pivot -= value * value;
        }
        roots[i] = pivot > 0 ? Math.sqrt(pivot) : 0;
        logDeterminant += Math.log(roots[i]);
      }
      return {
        logDeterminant,
        roots,
        lower(given) {
          const x = Float64Array.from(order, (column) => given[column]);
          for (let k = 0; k < size; k++) {
            if (!x[k]) continue;
            const value = (x[k] = roots[k] ? x[k] / roots[k] : 0);
            for (let cell = from[k]; cell < from[k + 1]; cell++) x[rows[cell]] -= value * values[cell];
          }
          return x;
        },
        upper(given) {
          const x = new Float64Array(size);
          const found = new Float64Array(size);
          for (let k = size - 1; k >= 0; k--) {
            let value = given[k];
            for (let cell = from[k]; cell < from[k + 1]; cell++) value -= values[cell] * x[rows[cell]];
            x[k] = roots[k] ? value / roots[k] : 0;
            found[order[k]] = x[k];
          }
          return found;
        },
      };
    },
  };
}

/** Rows one after another that fill the same columns are visited together. */
function forEachKind(
  { starts, columns }: Pick<SparseRows, 'starts' | 'columns'>,
  visit: (columns: Int32Array, rows: number) => void,
): void {
  const isAlike = (a: Int32Array, b: Int32Array) =>
    a.length === b.length && a.every((each, i) => each === b[i]);
  let first = 0;
  for (let row = 1; row < starts.length; row++) {
    const own = columns.subarray(starts[first], starts[first + 1]);
    if (row + 1 < starts.length && isAlike(own, columns.subarray(starts[row], starts[row + 1]))) continue;
    visit(own, row - first);
    first = row;
  }
}

/** The columns' cells that are not 0. */
export function filledCells(columns: readonly Float64Array[]): SparseRows {
  const count = columns[0]?.length ?? 0;
  const starts = new Int32Array(count + 1);
  for (const column of columns) for (let row = 0; row < count; row++) if (column[row]) starts[row + 1]++;
  for (let row = 0; row < count; row++) starts[row + 1] += starts[row];
  const ends = starts.slice(0, count);
  const filled = new Int32Array(starts[count]);
  const values = new Float64Array(starts[count]);
  for (const [k, column] of columns.entries())
    for (let row = 0; row < count; row++) {
      if (!column[row]) continue;
      filled[ends[row]] = k;
      values[ends[row]++] = column[row];
    }
  return { starts, columns: filled, values };
}

/** The products of the columns with one another, cell by cell of their pattern. */
export function productsIn({ pairs, cells }: SparsePattern, { starts, values }: SparseRows): Float64Array {
  const products = new Float64Array(cells.first.length);
  for (let row = 0; row + 1 < starts.length; row++) {
    const own = pairs[row];
    let pair = 0;
    for (let a = starts[row]; a < starts[row + 1]; a++)
      for (let b = starts[row]; b <= a; b++) products[own[pair++]] += values[a] * values[b];
  }
  return products;
}

/** Of the others that are left: columns that meet so many count as meeting all. */
const NEARLY_ALL = 0.7;

/**
 * Minimum degree: always the column next that meets the fewest others, which fills few cells; and whom each then still
 * meets.
 */
function eliminationOrder(links: Set<number>[], first: ReadonlySet<number>) {
  const order: number[] = [];
  const below: number[][] = [];
  const left = new Set(links.keys());
  const take = (column: number, met: number[]) => {
    order.push(column);
    below.push(met);
    left.delete(column);
  };
  while (left.size) {
    const isFree = order.length >= first.size;
    let next = -1;
    for (const column of left)
      if ((isFree || first.has(column)) && !(links[column].size >= links[next]?.size)) next = column;
    const met = [...links[next]];
    if (met.length > NEARLY_ALL * (left.size - 2)) {
      const rest = [...left].sort((a, b) => Number(first.has(b)) - Number(first.has(a)) || a - b);
      for (const [i, column] of rest.entries()) take(column, rest.slice(i + 1));
      break;
    }
    take(next, met);
    for (const a of met) {
      links[a].delete(next);
      for (const b of met) if (a !== b) links[a].add(b);
    }
  }
  return { order: Int32Array.from(order), below };
}
