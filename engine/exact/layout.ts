import { STEP_WORDS } from '../numeric/kernels';
import { type Join, type Joiner, NO_TABLE, type Table } from './joins';
import { ONE, type Operand, StepWriter } from './stepWriter';

/** Where the tables lie and the steps that fill them. All addresses are bytes from the start of the tree's region. */
export interface Layout {
  tables: Table[];
  joins: Join[];
  /** Tables without axes: one for each separate part of the network. */
  roots: number[];
  /** Ranks of the variables asked about, and where their marginals start, in cells. */
  marginals: { rank: number; at: number }[];
  /** Step records, addresses not yet moved to the region. */
  steps: Int32Array;
  /** Cells that each step goes through. */
  costs: Float64Array;
  /** Step from which the tables are passed downwards. */
  downFrom: number;
  offsets: Int32Array;
  offsetsAt: number;
  stepsAt: number;
  marginalsAt: number;
  marginalCells: number;
  onesAt: number;
  onesCells: number;
  exponentsAt: number;
  bytes: number;
  /** Cells that one whole calculation goes through. */
  work: number;
}

/** What passes everything outside of a table's branch down to it. */
interface Counterpart extends Operand {
  informed: boolean;
  needed: boolean;
}

export function layOut({ sizes, roots, tables, joins }: Joiner, asked: readonly boolean[]): Layout {
  const above = counterparts(tables, joins, roots);
  const sources = marginalSources(tables, joins, above, asked);

  let bytes = 0;
  const take = (cells: number) => {
    const at = bytes;
    bytes += Math.ceil(cells / 2) * 16;
    return at;
  };
  const onesCells = tables.reduce(
    (most, t, i) => (t.one || above[i].one ? Math.max(most, t.cells) : most),
    1,
  );
  const onesAt = take(onesCells);
  const exponentsAt = take(Math.ceil((joins.length + 1) / 2));
  const scratchExponent = exponentsAt + 4 * joins.length;
  let marginalCells = 0;
  const marginals = sources.map(({ rank }) => {
    marginalCells += sizes[rank];
    return { rank, at: marginalCells - sizes[rank] };
  });
  const marginalsAt = take(marginalCells);

  const steps = new StepWriter(sizes, onesAt);
  const upward = (table: number): Operand => (table < 0 ? ONE : tables[table]);
  for (const table of tables) if (table.leaf) table.at = take(table.cells);
  joins.forEach((join, i) => {
    const { x, y, z } = join;
    join.first = steps.count;
    const same = tables[z].one ? onesAt : steps.same(upward(x), upward(y), tables[z].axes);
    tables[z].at = same ?? take(tables[z].cells);
    if (same === undefined) steps.add(upward(x), upward(y), upward(z), exponentsAt + 4 * i);
    join.end = steps.count;
  });

  const downFrom = steps.count;
  const space = new Space(bytes);
  const readers: number[][] = tables.map(() => NO_READERS);
  sources.forEach(({ table }, i) => {
    const from = counterpart(tables, joins, table);
    if (readers[from] === NO_READERS) readers[from] = [i];
    else readers[from].push(i);
  });
  const finish = (table: number) => {
    for (const i of readers[table]) {
      const place = { axes: [sources[i].rank], at: marginalsAt + 8 * marginals[i].at, one: false };
      steps.add(upward(sources[i].table), above[table], place, 0);
    }
    if (tables[table].leaf) space.release(above[table].at);
  };
  for (const root of roots) {
    above[root].at = onesAt;
    finish(root);
  }
  for (let i = joins.length - 1; i >= 0; i--) {
    const { x, y, z } = joins[i];
    if (y >= 0) {
      for (let turn = 0; turn < 2; turn++) {
        const [to, other] = turn === 0 ? [x, y] : [y, x];
        const target = above[to];
        if (!target.needed) continue;
        const same = target.one ? onesAt : steps.same(above[z], upward(other), tables[to].axes);
        target.at = same === undefined ? space.take(tables[to].cells) : space.share(same);
        if (same === undefined) steps.add(above[z], upward(other), target, scratchExponent);
        finish(to);
      }
    }
    if (above[z].needed) space.release(above[z].at);
  }
  bytes = space.end;

  const offsetsAt = take(steps.offsetWords / 2);
  const stepsAt = take((steps.count * STEP_WORDS) / 2);
  const costs = Float64Array.from(steps.costs);
  const work = costs.reduce((sum, cost) => sum + cost, 0);
  const addresses = { offsetsAt, stepsAt, marginalsAt, marginalCells, onesAt, onesCells, exponentsAt, bytes };
  return {
    tables,
    joins,
    roots,
    marginals,
    ...steps.finished(offsetsAt),
    costs,
    downFrom,
    ...addresses,
    work,
  };
}

const NO_READERS: number[] = [];

/** The table that carries what lies above: a leaf that was only summed shares that of its sum. */
function counterpart(tables: readonly Table[], joins: readonly Join[], table: number) {
  const { into } = tables[table];
  return into >= 0 && joins[into].y < 0 ? joins[into].z : table;
}

/** A counterpart is all ones when no finding lies above and the table's variables have their own tables below. */
function counterparts(
  tables: readonly Table[],
  joins: readonly Join[],
  roots: readonly number[],
): Counterpart[] {
  const above = tables.map(({ axes }) => ({ axes, at: 0, one: false, informed: false, needed: false }));
  for (const root of roots) above[root].one = true;
  const mark = (table: number, beside: Pick<Table, 'informed'>, z: number) => {
    above[table].informed = above[z].informed || beside.informed;
    above[table].one = !above[table].informed && !tables[table].own.includes(false);
  };
  for (let i = joins.length - 1; i >= 0; i--) {
    const { x, y, z } = joins[i];
    mark(x, y < 0 ? NO_TABLE : tables[y], z);
    if (y >= 0) mark(y, tables[x], z);
  }
  return above;
}

/** For each variable asked about the smallest table that holds it. Marks the counterparts that this takes. */
function marginalSources(
  tables: readonly Table[],
  joins: readonly Join[],
  above: Counterpart[],
  asked: readonly boolean[],
) {
  const source = new Int32Array(asked.length).fill(-1);
  const price = new Float64Array(asked.length).fill(Infinity);
  tables.forEach(({ axes, cells, leaf, into }, i) => {
    const join = joins[into];
    const extra = leaf && join && join.y >= 0 && !above[i].one ? 2 * tables[join.z].cells : 0;
    for (const axis of axes) {
      if (cells + extra >= price[axis]) continue;
      price[axis] = cells + extra;
      source[axis] = i;
    }
  });
  const sources: { rank: number; table: number }[] = [];
  asked.forEach((isAsked, rank) => {
    if (!isAsked) return;
    sources.push({ rank, table: source[rank] });
    above[counterpart(tables, joins, source[rank])].needed = true;
  });
  for (const { x, y, z } of joins) {
    const needs = (table: number) => table >= 0 && above[table].needed && !above[table].one;
    if (needs(x) || needs(y)) above[z].needed = true;
  }
  return sources;
}

/** Memory that is used again once nothing reads it any more. */
class Space {
  end: number;
  private readonly users = new Map<number, { users: number; bytes: number }>();
  /** Free pieces by address. */
  private readonly free: { at: number; bytes: number }[] = [];

  constructor(start: number) {
    this.end = start;
  }

  take(cells: number) {
    const bytes = Math.ceil(cells / 2) * 16;
    const piece = this.free.findIndex((free) => free.bytes >= bytes);
    let at = this.end;
    if (piece < 0) this.end += bytes;
    else {
      at = this.free[piece].at;
      this.free[piece].at += bytes;
      this.free[piece].bytes -= bytes;
      if (this.free[piece].bytes === 0) this.free.splice(piece, 1);
    }
    this.users.set(at, { users: 1, bytes });
    return at;
  }

  /** One more table lies at this address. */
  share(at: number) {
    const taken = this.users.get(at);
    if (taken) taken.users++;
    return at;
  }

  release(at: number) {
    const taken = this.users.get(at);
    if (!taken || --taken.users > 0) return;
    this.users.delete(at);
    let i = this.free.findIndex((free) => free.at > at);
    if (i < 0) i = this.free.length;
    this.free.splice(i, 0, { at, bytes: taken.bytes });
    for (const first of [i, i - 1]) {
      const [piece, next] = [this.free[first], this.free[first + 1]];
      if (!piece || !next || piece.at + piece.bytes !== next.at) continue;
      piece.bytes += next.bytes;
      this.free.splice(first + 1, 1);
    }
  }
}
