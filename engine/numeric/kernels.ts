import binary from './kernels.wat';

/*
 * Tables of doubles in one WebAssembly memory, and the loop over them that all exact inference comes down
 * to: z += x·y over the axes that the three tables have together. A step is a record of 16 whole numbers,
 * addresses and strides in bytes:
 *
 *   0 kind (+ 16: set z to 0 before) · 1 x · 2 y · 3 z · 4 length of the innermost run ·
 *   5 repetitions of the run · 6–8 strides of x, y, z between them ·
 *   9 list of offsets [x, y, z] · 10 its length · 11 outer list of offsets · 12 its length ·
 *   13 cells of z · 14 where the power of two that z was divided by is kept (0: z is left as it is) ·
 *   15 -1, or 0 when each cell of z is written only once: then what was there doesn't count
 */
export const STEP_WORDS = 16;
export const CELLWISE = 0;
export const SCALED = 1;
export const DOT = 2;
export const SUM = 3;
/** SCALED whose repetitions share the run of z, or that of x. */
export const GATHERED = 4;
export const SPREAD = 5;
/** DOT whose repetitions share the run of y. */
export const DOTS = 6;
/** CELLWISE whose repetitions share the run of z, or that of y. */
export const CELLS_GATHERED = 7;
export const CELLS_SPREAD = 8;
export const CLEAR = 16;

/** A piece of the memory. It is lost when the memory is needed for others: see `holds`. */
export interface Region {
  address: number;
  bytes: number;
  generation: number;
}

interface MemoryViews {
  doubles: Float64Array;
  words: Int32Array;
}

const PAGE = 65536;
const MOST_PAGES = 65536;
/** Addresses below are never given out, so that 0 can mean "none". */
const FIRST_ADDRESS = 64;
/** Regions pile up to here before the old ones are given up. */
export const KEPT_BYTES = 64 * 2 ** 20;

export const MOST_BYTES = MOST_PAGES * PAGE - PAGE;

let memory: WebAssembly.Memory | undefined;
let runSteps: (from: number, to: number) => void = () => {};
let views: MemoryViews = { doubles: new Float64Array(0), words: new Int32Array(0) };
let next = FIRST_ADDRESS;
let generation = 0;

/** Takes a piece of the memory. Its content is whatever was there. */
export function takeRegion(bytes: number): Region {
  const size = Math.ceil(bytes / 64) * 64;
  if (size > MOST_BYTES) throw new RangeError('More than 4 GB in one piece of memory.');
  if (!memory || next + size > Math.max(KEPT_BYTES, memory.buffer.byteLength)) startOver(size);
  const missing = Math.ceil((next + size) / PAGE) - memory!.buffer.byteLength / PAGE;
  if (missing > 0)
    memory!.grow(Math.max(missing, Math.min(64, MOST_PAGES - memory!.buffer.byteLength / PAGE)));
  const region = { address: next, bytes: size, generation };
  next += size;
  return region;
}

export function holds(region: Region | undefined): region is Region {
  return region?.generation === generation;
}

/** The memory as arrays. Ask again after `takeRegion`: growth replaces them. */
export function memoryViews(): MemoryViews {
  if (memory && views.doubles.buffer !== memory.buffer) {
    views = { doubles: new Float64Array(memory.buffer), words: new Int32Array(memory.buffer) };
  }
  return views;
}

/** Runs the step records between two addresses. */
export function run(from: number, to: number) {
  runSteps(from, to);
}

/** Gives up all regions. A memory grown for one large network is not kept for small ones. */
function startOver(size: number) {
  generation++;
  next = FIRST_ADDRESS;
  if (memory && memory.buffer.byteLength <= Math.max(2 * KEPT_BYTES, 4 * size)) return;
  memory = new WebAssembly.Memory({ initial: 16, maximum: MOST_PAGES });
  runSteps = compiled(memory) ?? ((from, to) => runPlain(memoryViews(), from, to));
}

let module: WebAssembly.Module | undefined;

function compiled(shared: WebAssembly.Memory) {
  try {
    module ??= new WebAssembly.Module(binary);
    const { run } = new WebAssembly.Instance(module, { env: { memory: shared } }).exports;
    return run as (from: number, to: number) => void;
  } catch {
    return undefined; // a runtime without vector instructions
  }
}

/** The first four kinds do what the others do, only slower. */
const PLAIN_KINDS = [CELLWISE, SCALED, DOT, SUM, SCALED, SCALED, DOT, CELLWISE, CELLWISE];

/** The same loops without WebAssembly. */
function runPlain({ doubles, words }: MemoryViews, from: number, to: number) {
  for (let p = from >>> 2; p < to >>> 2; p += STEP_WORDS) {
    const [
      kind,
      x,
      y,
      z,
      length,
      times,
      stepX,
      stepY,
      stepZ,
      low,
      lowCount,
      high,
      highCount,
      cells,
      exponent,
    ] = words.subarray(p, p + STEP_WORDS);
    if (kind & CLEAR) doubles.fill(0, z >>> 3, (z >>> 3) + cells);
    const inner = PLAIN_KINDS[kind & 15];
    const [moveX, moveY, moveZ] = [1, inner === CELLWISE || inner === DOT ? 1 : 0, inner <= SCALED ? 1 : 0];
    for (let h = high >>> 2; h < (high >>> 2) + 3 * highCount; h += 3) {
      for (let l = low >>> 2; l < (low >>> 2) + 3 * lowCount; l += 3) {
        let atX = (x + words[h] + words[l]) >>> 3;
        let atY = (y + words[h + 1] + words[l + 1]) >>> 3;
        let atZ = (z + words[h + 2] + words[l + 2]) >>> 3;
        for (let k = 0; k < times; k++) {
          for (let i = 0; i < length; i++) {
            doubles[atZ + i * moveZ] += doubles[atX + i * moveX] * doubles[atY + i * moveY];
          }
          atX += stepX >> 3;
          atY += stepY >> 3;
          atZ += stepZ >> 3;
        }
      }
    }
    if (exponent) words[exponent >>> 2] = rescale(doubles.subarray(z >>> 3, (z >>> 3) + cells));
  }
}

function rescale(table: Float64Array) {
  const sum = table.reduce((total, value) => total + value, 0);
  const exponent = sum > 0 ? Math.floor(Math.log2(sum)) : 0;
  if (Math.abs(exponent) < 100) return 0;
  for (let i = 0; i < table.length; i++) table[i] *= 2 ** -exponent;
  return exponent;
}
