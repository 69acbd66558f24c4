import type { Stop } from '../work/stop';
import { cellsOf } from './stepWriter';

/*
 * A clique tree whose cliques are taken apart into joins of two tables: z = Σ x·y. A table passes everything
 * below it upwards; its counterpart, of the same shape, passes everything else downwards. So no clique is ever
 * written out, and the product of the two, summed, gives the marginals. In the books: Shenoy–Shafer propagation in a
 * binary join tree (Shenoy, 1997), which never divides.
 */
export interface Table {
  /** Ranks of its variables, ascending. */
  axes: number[];
  cells: number;
  /** Which of the axes are variables whose own tables lie below. */
  own: boolean[];
  /** A finding, or a table that is no probability table, lies below. */
  informed: boolean;
  /** All cells are 1. */
  one: boolean;
  leaf: boolean;
  /** Address in the tree's region. */
  at: number;
  /** The join that takes this table in, -1 for a root. */
  into: number;
}

export interface Join {
  x: number;
  /** -1: variables that only x has are summed out. */
  y: number;
  z: number;
  /** Its steps in the upward pass. */
  first: number;
  end: number;
}

/** Joins tables two by two until every variable is summed out. */
export class Joiner {
  readonly tables: Table[] = [];
  /** Each after those below it, and what belongs together side by side. */
  joins: Join[] = [];
  readonly roots: number[] = [];
  private readonly holders: number[][];

  constructor(readonly sizes: Int32Array) {
    this.holders = Array.from(sizes, () => []);
  }

  addLeaf(axes: number[], own: boolean[], informed: boolean) {
    const table = this.add(axes, own, informed, true);
    for (const axis of axes) this.holders[axis].push(table);
    if (axes.length === 0) this.roots.push(table);
    return table;
  }

  sumOut(order: readonly number[], stop: Stop | undefined) {
    for (let table = this.tables.length - 1; table >= 0; table--) {
      if (this.tables[table].axes.some((axis) => this.holders[axis].length === 1)) this.join(table, -1);
    }
    for (const rank of order) {
      stop?.check();
      while (this.holders[rank].length > 1) this.join(...this.cheapestPair(this.holders[rank]));
    }
    this.sortByBranch();
  }

  private sortByBranch() {
    const source = new Int32Array(this.tables.length).fill(-1);
    this.joins.forEach(({ z }, i) => {
      source[z] = i;
    });
    const sorted: Join[] = [];
    const waiting = this.roots.map((root) => source[root]);
    while (waiting.length > 0) {
      const i = waiting.pop()!;
      if (i < 0) continue;
      const join = this.joins[i];
      sorted.push(join);
      waiting.push(source[join.x], join.y < 0 ? -1 : source[join.y]);
    }
    this.joins = sorted.reverse();
    this.joins.forEach(({ x, y }, i) => {
      this.tables[x].into = i;
      if (y >= 0) this.tables[y].into = i;
    });
  }

  private add(axes: number[], own: boolean[], informed: boolean, leaf = false) {
    const cells = cellsOf(axes, this.sizes);
    const one = !leaf && !informed && !own.includes(true);
    this.tables.push({ axes, cells, own, informed, one, leaf, at: 0, into: -1 });
    return this.tables.length - 1;
  }

  private join(x: number, y: number) {
    const tableX = this.tables[x];
    const tableY: Pick<Table, 'axes' | 'own' | 'informed'> = y < 0 ? NO_TABLE : this.tables[y];
    const axes: number[] = [];
    const own: boolean[] = [];
    const z = this.tables.length;
    let i = 0;
    let j = 0;
    while (i < tableX.axes.length || j < tableY.axes.length) {
      const axisX = tableX.axes[i] ?? Infinity;
      const axisY = tableY.axes[j] ?? Infinity;
      const axis = Math.min(axisX, axisY);
      const ownX = axisX === axis && tableX.own[i++];
      const ownY = axisY === axis && tableY.own[j++];
      const holders = this.holders[axis];
      holders.splice(holders.indexOf(x), axisX === axis ? 1 : 0);
      if (axisY === axis) holders.splice(holders.indexOf(y), 1);
      if (holders.length === 0) continue;
      holders.push(z);
      axes.push(axis);
      own.push(ownX || ownY);
    }
    this.add(axes, own, tableX.informed || tableY.informed);
    this.joins.push({ x, y, z, first: 0, end: 0 });
    if (axes.length === 0) this.roots.push(z);
  }

  /** Small products first, so that only the last one has the size of the clique. */
  private cheapestPair(tables: readonly number[]): [number, number] {
    if (tables.length === 2) return [tables[0], tables[1]];
    const few = tables.length <= 12 ? tables : this.smallest(tables, 12);
    let best: [number, number] = [few[0], few[1]];
    let least = Infinity;
    for (let i = 0; i < few.length; i++) {
      for (let j = i + 1; j < few.length; j++) {
        const cells = this.joinedCells(this.tables[few[i]].axes, this.tables[few[j]].axes);
        if (cells < least) {
          least = cells;
          best = [few[i], few[j]];
        }
      }
    }
    return best;
  }

  private smallest(tables: readonly number[], count: number) {
    return [...tables].sort((a, b) => this.tables[a].cells - this.tables[b].cells).slice(0, count);
  }

  private joinedCells(x: readonly number[], y: readonly number[]) {
    let cells = 1;
    let j = 0;
    for (const axis of x) {
      while (j < y.length && y[j] < axis) cells *= this.sizes[y[j++]];
      if (y[j] === axis) j++;
      cells *= this.sizes[axis];
    }
    while (j < y.length) cells *= this.sizes[y[j++]];
    return cells;
  }
}

export const NO_TABLE: Pick<Table, 'axes' | 'own' | 'informed'> = { axes: [], own: [], informed: false };
