import {
  CELLS_GATHERED,
  CELLS_SPREAD,
  CELLWISE,
  CLEAR,
  DOT,
  DOTS,
  GATHERED,
  SCALED,
  SPREAD,
  STEP_WORDS,
  SUM,
} from '../numeric/kernels';

/** A table as a factor or result of a step. */
export interface Operand {
  axes: readonly number[];
  at: number;
  one: boolean;
}

export const ONE: Operand = { axes: [], at: 0, one: true };

/** Runs longer than this are cut, so that a cancel is seen in time. */
const LONGEST_RUN = 2 ** 11;
/** The loops outside of a run go through two lists of offsets, of about equal length when they are long. */
const LOW_OFFSETS = 64;
const MOST_CELLS_PER_STEP = 2 ** 22;
/** Larger tables keep their range: going through them once more would delay a cancel, and few follow one another. */
const MOST_CELLS_RESCALED = 2 ** 23;

/** Turns z = Σ x·y into step records. */
export class StepWriter {
  count = 0;
  readonly costs: number[] = [];
  private words = new Int32Array(256 * STEP_WORDS);
  /** Byte offsets of x, y, z in turn. The first entry is for tables that are gone through in one go. */
  private offsets = new Int32Array(3 * 1024);
  private offsetCount = 1;
  /** Axes from the inside out, neighbours that stand in the same tables taken together. */
  private blocks = 0;
  private readonly lengths = new Int32Array(MOST_BLOCKS);
  /** 1 for x + 2 for y + 4 for z. */
  private readonly holders = new Uint8Array(MOST_BLOCKS);
  /** Byte strides of x, y, z in turn. */
  private readonly strides = new Int32Array(3 * MOST_BLOCKS);

  constructor(
    readonly sizes: Int32Array,
    readonly onesAt: number,
  ) {}

  /** Where the result already stands, when nothing has to be done for it. */
  same(x: Operand, y: Operand, axes: readonly number[]): number | undefined {
    if (y.one && sameAxes(x.axes, axes)) return x.at;
    if (x.one && sameAxes(y.axes, axes)) return y.at;
    return undefined;
  }

  add(x: Operand, y: Operand, z: Operand, exponentAt: number) {
    if (x.one) [x, y] = [y, x];
    if (y.one && z.axes.every((axis) => x.axes.includes(axis))) y = { axes: [], at: this.onesAt, one: true };
    this.findBlocks(x.axes, y.axes, z.axes);
    const { lengths, strides, blocks } = this;
    const inner = this.holders[0];
    const again = blocks > 1;
    const kind = again ? this.chooseRepeated(KINDS[inner]) : KINDS[inner];
    const shared = kind === DOTS || kind === CELLS_SPREAD;
    if (inner === 6 || inner === 2 || (shared && strides[3] === 0)) {
      [x, y] = [y, x];
      for (let i = 0; i < 3 * blocks; i += 3) [strides[i], strides[i + 1]] = [strides[i + 1], strides[i]];
    }
    let outer = 1;
    let once = kind >= GATHERED && kind !== DOTS;
    for (let block = 2; block < blocks; block++) {
      outer *= lengths[block];
      if (strides[3 * block + 2] === 0) once = false;
    }
    const repeatedCells = lengths[0] * (again ? lengths[1] : 1);
    const most = Math.min(Math.max(LOW_OFFSETS, Math.sqrt(outer)), MOST_CELLS_PER_STEP / repeatedCells);
    let split = Math.min(2, blocks);
    let lowCount = 1;
    while (split < blocks && lowCount * lengths[split] <= most) lowCount *= lengths[split++];
    const highCount = outer / lowCount;
    const low = this.offsetList(2, split, lowCount);
    const high = this.offsetList(split, blocks, highCount);
    const portion = Math.max(1, Math.floor(MOST_CELLS_PER_STEP / (repeatedCells * lowCount)));
    const cells = cellsOf(z.axes, this.sizes);
    const clearedBefore = !once && cells > MOST_CELLS_PER_STEP;
    if (clearedBefore) this.clear(z.at, cells);

    for (let from = 0; from < highCount; from += portion) {
      const now = Math.min(portion, highCount - from);
      const { words, p } = this.next(now * lowCount * repeatedCells);
      words[p] = kind + (from === 0 && !clearedBefore ? CLEAR : 0);
      words[p + 1] = x.at;
      words[p + 2] = y.at;
      words[p + 3] = z.at;
      words[p + 4] = lengths[0];
      words[p + 5] = again ? lengths[1] : 1;
      if (again) for (let i = 0; i < 3; i++) words[p + 6 + i] = strides[3 + i];
      words[p + 9] = low;
      words[p + 10] = lowCount;
      words[p + 11] = high + 12 * from;
      words[p + 12] = now;
      words[p + 13] = cells;
      words[p + 14] = from + portion >= highCount && cells <= MOST_CELLS_RESCALED ? exponentAt : 0;
      words[p + 15] = once ? 0 : -1;
    }
  }

  /** Sets a large table to 0, piece by piece. */
  private clear(at: number, cells: number) {
    for (let from = 0; from < cells; from += MOST_CELLS_PER_STEP) {
      const now = Math.min(MOST_CELLS_PER_STEP, cells - from);
      const { words, p } = this.next(now);
      words[p] = CELLWISE + CLEAR;
      for (let i = 1; i <= 3; i++) words[p + i] = at + 8 * from;
      for (const one of [5, 10, 12]) words[p + one] = 1;
      words[p + 13] = now;
      words[p + 15] = -1;
    }
  }

  private next(cost: number) {
    const p = this.count++ * STEP_WORDS;
    if (p === this.words.length) this.words = grown(this.words, 2 * p);
    this.costs.push(cost);
    return { words: this.words, p };
  }

  /** Puts that block next to the run along which it is repeated at the lowest price. */
  private chooseRepeated(kind: number) {
    const { lengths, strides, holders, blocks } = this;
    const turned = holders[0] === 6;
    let best = 1;
    let chosen = kind;
    let least = Infinity;
    for (let block = 1; block < blocks; block++) {
      const x = strides[3 * block + (turned ? 1 : 0)] > 0;
      const y = strides[3 * block + (turned ? 0 : 1)] > 0;
      const loop = repeated(kind, x, y, strides[3 * block + 2] > 0);
      const whole = PRICES[loop] + START_PRICE / (lengths[0] * lengths[block]) + this.crowding(block);
      if (whole >= least) continue;
      least = whole;
      best = block;
      chosen = loop;
    }
    for (; best > 1; best--) this.swapWithInner(best);
    return chosen;
  }

  /** Strides of whole pages put all repetitions in the same few places of the processor's cache. */
  private crowding(block: number) {
    if (this.lengths[block] <= 8) return 0;
    let crowded = 0;
    for (let i = 3 * block; i < 3 * block + 3; i++) {
      if (this.strides[i] > 0 && this.strides[i] % 4096 === 0) crowded += CROWDED_PRICE;
    }
    return crowded;
  }

  private swapWithInner(block: number) {
    const { lengths, strides } = this;
    const length = lengths[block];
    lengths[block] = lengths[block - 1];
    lengths[block - 1] = length;
    for (let i = 3 * block; i < 3 * block + 3; i++) {
      const stride = strides[i];
      strides[i] = strides[i - 3];
      strides[i - 3] = stride;
    }
  }

  get offsetWords() {
    return 3 * this.offsetCount;
  }

  /** The records, with the offset lists' addresses filled in, and the lists. */
  finished(offsetsAt: number) {
    const steps = this.words.slice(0, this.count * STEP_WORDS);
    for (let p = 0; p < steps.length; p += STEP_WORDS) {
      steps[p + 9] += offsetsAt;
      steps[p + 11] += offsetsAt;
    }
    return { steps, offsets: this.offsets.slice(0, this.offsetWords) };
  }

  private findBlocks(x: readonly number[], y: readonly number[], z: readonly number[]) {
    const { lengths, holders, strides } = this;
    let [i, j, k] = [x.length - 1, y.length - 1, z.length - 1];
    let [strideX, strideY, strideZ] = [8, 8, 8];
    let last = -1;
    lengths[0] = 1;
    holders[0] = 7;
    while (i >= 0 || j >= 0 || k >= 0) {
      const axisX = i < 0 ? -1 : x[i];
      const axisY = j < 0 ? -1 : y[j];
      const axisZ = k < 0 ? -1 : z[k];
      const axis = Math.max(axisX, axisY, axisZ);
      const holder = (axisX === axis ? 1 : 0) + (axisY === axis ? 2 : 0) + (axisZ === axis ? 4 : 0);
      if (holder & 1) i--;
      if (holder & 2) j--;
      if (holder & 4) k--;
      const size = this.sizes[axis];
      if (size === 1) continue;
      if (last >= 0 && holders[last] === holder && lengths[last] * size <= LONGEST_RUN) lengths[last] *= size;
      else {
        last++;
        lengths[last] = size;
        holders[last] = holder;
        strides[3 * last] = holder & 1 ? strideX : 0;
        strides[3 * last + 1] = holder & 2 ? strideY : 0;
        strides[3 * last + 2] = holder & 4 ? strideZ : 0;
      }
      if (holder & 1) strideX *= size;
      if (holder & 2) strideY *= size;
      if (holder & 4) strideZ *= size;
    }
    this.blocks = last + 1;
  }

  /** Writes the offsets of every combination of some blocks: those of the inner ones, moved on for each outer one. */
  private offsetList(from: number, to: number, count: number): number {
    if (to <= from) return 0;
    const start = 3 * this.offsetCount;
    const needed = start + 3 * count;
    if (needed > this.offsets.length)
      this.offsets = grown(this.offsets, Math.max(needed, 2 * this.offsets.length));
    const { offsets, strides, lengths } = this;
    offsets[start] = offsets[start + 1] = offsets[start + 2] = 0;
    let end = start + 3;
    for (let block = from; block < to; block++) {
      const inner = end - start;
      for (let i = 1; i < lengths[block]; i++) {
        for (const stop = end + inner; end < stop; end += 3) {
          offsets[end] = offsets[end - inner] + strides[3 * block];
          offsets[end + 1] = offsets[end + 1 - inner] + strides[3 * block + 1];
          offsets[end + 2] = offsets[end + 2 - inner] + strides[3 * block + 2];
        }
      }
    }
    this.offsetCount += count;
    return 4 * start;
  }
}

const MOST_BLOCKS = 1024;

const CROWDED_PRICE = 4;

/** What it costs to begin with the repetitions of a run, in the same unit. */
const START_PRICE = 60;

/** The loop for the innermost run, by the tables that hold it. */
const KINDS: Record<number, number> = { 7: CELLWISE, 5: SCALED, 6: SCALED, 3: DOT, 1: SUM, 2: SUM };

/** The loop for a run that is repeated along a block in which these tables move on. */
function repeated(kind: number, movesX: boolean, movesY: boolean, movesZ: boolean): number {
  if (kind === SCALED) return !movesZ ? GATHERED : !movesX ? SPREAD : SCALED;
  if (kind === DOT) return !movesX || !movesY ? DOTS : DOT;
  if (kind === CELLWISE) return !movesZ ? CELLS_GATHERED : !movesX || !movesY ? CELLS_SPREAD : CELLWISE;
  return kind;
}

/** What a cell costs in each loop, about, in tenths of nanoseconds. */
const PRICES: Record<number, number> = {
  [CELLWISE]: 5,
  [SCALED]: 3.5,
  [DOT]: 3,
  [SUM]: 3,
  [GATHERED]: 1.7,
  [SPREAD]: 2.6,
  [DOTS]: 2,
  [CELLS_GATHERED]: 2.5,
  [CELLS_SPREAD]: 3.5,
};

function grown(words: Int32Array<ArrayBuffer>, length: number) {
  const larger = new Int32Array(length);
  larger.set(words);
  return larger;
}

export function cellsOf(axes: readonly number[], sizes: Int32Array) {
  let cells = 1;
  for (const axis of axes) cells *= sizes[axis];
  return cells;
}

function sameAxes(a: readonly number[], b: readonly number[]) {
  if (a.length !== b.length) return false;
  for (let i = 0; i < a.length; i++) if (a[i] !== b[i]) return false;
  return true;
}
