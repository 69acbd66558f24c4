import type { RandomSource } from '../../common/laws/lawTypes';
import type { Variable } from '../document/networkModel';
import { factorise, solveLower, solveUpper } from '../numeric/linear';
import { isLinear } from '../particles/linearForms';
import { valuesOf } from '../particles/sampling';
import { Refusal } from '../work/refusal';
import type { Stop } from '../work/stop';
import { type LinearReader, linearReader } from './linearColumns';
import type { Points } from './parameters';
import { earlierValues, type Slice, type StepModel } from './stepModel';

/** Mean and variance by step. */
export interface NormalSeries {
  mean: Float64Array;
  variance: Float64Array;
}

/** What is known of a node whose law is normal at every step, for one value of what is fixed. */
export interface LinearSeries {
  smoothed: NormalSeries;
  filtered: NormalSeries;
  /** Given only what was found before the step. */
  predicted: NormalSeries;
  /** Its value without its own noise, given all findings. */
  signal: NormalSeries;
  /** The noise that entered it, given all findings, and the variance of that estimate itself. */
  noise: NormalSeries;
}

export interface LinearAnswer {
  logEvidence: number;
  /** By changing node. */
  nodes: LinearSeries[];
  /** The normalised surprise of each step's findings, and how many there were. */
  surprise: Float64Array;
  found: Float64Array;
  /** By changing node, then step, the value of each draw. */
  draws: Float64Array[][];
}

/**
 * Steps that are sums of multiples of one another and of the steps before, with normal noise: a Kalman filter, a
 * Rauch–Tung–Striebel smoother, and runs drawn backwards (Carter and Kohn, 1994).
 */
interface LinearSteps {
  /** One for each point at which the fixed nodes stand. */
  evidence(point: number, stop: Stop): number;
  solve(point: number, draws: number, source: RandomSource, stop: Stop): LinearAnswer;
}

/** The first node that is no sum of multiples of others with normal noise of a known size. */
export function firstCurvedNode({ slices, changing }: StepModel): string | undefined {
  for (const { sampling, changing: own } of slices) {
    const curved = own.find(({ variable, node }) => changing[node].shares || !isLinear(sampling, variable));
    if (curved) return changing[curved.node].id;
  }
  return undefined;
}

export function linearSteps(model: StepModel, points: Points, count: number): LinearSteps {
  const slices = new Map(
    model.slices.map((slice, i) => [slice, linearSlice(model, slice, i, points, count)]),
  );
  const at = (step: number) => slices.get(model.sliceAt(step))!;
  return {
    evidence(point, stop) {
      stop.check();
      let sum = 0;
      let before = NOTHING;
      for (let step = 0; step < model.steps; step++) {
        const slice = at(step);
        const state = slice.extended(before, step, point, slice.room);
        if (state.broken >= 0) return -Infinity;
        sum += observe(model, slice, state, step).log;
        if (sum === -Infinity) return sum;
        before = partOf(state, slice.outgoing, slice.handed);
      }
      return sum;
    },
    solve: (point, draws, source, stop) => solve(model, at, point, draws, source, stop),
  };
}

/** A joint normal law; the covariance lies in rows. */
interface Joint {
  mean: Float64Array;
  covariance: Float64Array;
  /** The place of a value whose numbers make no law; -1 for none. */
  broken: number;
}

const NOTHING = emptyJoint(0);

interface LinearSlice {
  size: number;
  /** Places of what comes from earlier steps, and of what the next step reads. */
  incoming: number[];
  outgoing: number[];
  /** By changing node: its place. */
  places: number[];
  parents: number[][];
  /** The law of all values of the step, without its findings, from that of the earlier ones; written into `out`. */
  extended(before: Joint, step: number, point: number, out?: Joint): Joint;
  /** Room that is used again, for whoever needs a step's laws only until the next. */
  room: Joint;
  handed: Joint;
  gain: Float64Array;
  /** Constant, multiples of the parents, variance. */
  formOf(
    node: number,
    step: number,
    point: number,
  ): { constant: number; factors: number[]; variance: number };
}

function linearSlice(
  model: StepModel,
  slice: Slice,
  index: number,
  points: Points,
  count: number,
): LinearSlice {
  const { changing, given, fixed } = slice;
  const incomingVariables = earlierValues(slice, model.changing, 1);
  const order = [...incomingVariables, ...changing.map(({ variable }) => variable.index)];
  const places = new Map(order.map((variable, place) => [variable, place]));
  const last = index === model.slices.length - 1;
  const steps = last ? model.steps - index : 1;
  const fixedAt = (rows: number, each: number) =>
    fixed.map(({ index: variable, node }) => {
      const values = valuesOf(points.get(node.id)!);
      return [
        variable,
        Float64Array.from({ length: rows }, (_, row) => values[Math.floor(row / each)]),
      ] as const;
    });
  const known = (each: number) => {
    const columns = new Map(fixedAt(each * count, each));
    for (const { variable, values, names } of given) {
      const drawn = names?.map((name) => valuesOf(points.get(name)!));
      columns.set(
        variable.index,
        Float64Array.from({ length: each * count }, (_, row) => {
          const step = index + (row % each);
          return drawn ? drawn[step][Math.floor(row / each)] : values[step];
        }),
      );
    }
    return columns;
  };
  // Most nodes read nothing that is given step by step: one row for each point tells them whole.
  const [everyStep, anyStep] = [once(() => known(steps)), once(() => known(1))];
  const isGiven = new Set(given.map(({ variable }) => variable.index));
  const forms = changing.map(({ variable }) => {
    const each = variable.parents.some((parent) => isGiven.has(parent)) ? steps : 1;
    const form = readerOf(slice, variable)(each === 1 ? anyStep() : everyStep(), each * count);
    return { ...form, each, parents: form.parents.map((parent) => places.get(parent)!) };
  });
  const size = order.length;
  const before = incomingVariables.length;
  const outgoing = earlierValues(slice, model.changing, 0).map((variable) => places.get(variable)!);
  const rowOf = (each: number, step: number, point: number) =>
    each === 1 ? point : point * each + step - index;
  return {
    size,
    incoming: incomingVariables.map((variable) => places.get(variable)!),
    outgoing,
    places: model.changing.map(
      (_, node) => places.get(changing.find((each) => each.node === node)!.variable.index)!,
    ),
    parents: model.changing.map((_, node) => forms[changing.findIndex((each) => each.node === node)].parents),
    formOf(node, step, point) {
      const { constant, factors, variance, each } = forms[changing.findIndex((own) => own.node === node)];
      const row = rowOf(each, step, point);
      return {
        constant: constant[row],
        factors: factors.map((column) => column[row]),
        variance: variance[row],
      };
    },
    room: emptyJoint(size),
    handed: emptyJoint(outgoing.length),
    gain: new Float64Array(size),
    extended(earlier, step, point, out = emptyJoint(size)) {
      const { mean, covariance } = out;
      out.broken = -1;
      for (let i = 0; i < before; i++) {
        mean[i] = earlier.mean[i];
        for (let j = 0; j < before; j++) covariance[i * size + j] = earlier.covariance[i * before + j];
      }
      for (let k = 0; k < forms.length; k++) {
        const { parents, constant, factors, variance, each } = forms[k];
        const row = rowOf(each, step, point);
        const i = before + k;
        const start = i * size;
        mean[i] = constant[row];
        for (let other = 0; other < i; other++) covariance[start + other] = 0;
        for (let p = 0; p < parents.length; p++) {
          const parent = parents[p];
          const factor = factors[p][row];
          mean[i] += factor * mean[parent];
          for (let other = 0; other < i; other++)
            covariance[start + other] += factor * covariance[parent * size + other];
        }
        let own = variance[row];
        for (let p = 0; p < parents.length; p++) own += factors[p][row] * covariance[start + parents[p]];
        covariance[start + i] = own;
        if (!Number.isFinite(own + mean[i]) && out.broken < 0) out.broken = i;
        for (let other = 0; other < i; other++) covariance[other * size + i] = covariance[start + other];
      }
      return out;
    },
  };
}

const readers = new WeakMap<Variable, LinearReader>();

function readerOf(slice: Slice, variable: Variable): LinearReader {
  const reader = readers.get(variable) ?? linearReader(slice, variable);
  readers.set(variable, reader);
  return reader;
}

function once<T>(make: () => T): () => T {
  let made: T | undefined;
  return () => (made ??= make());
}

function emptyJoint(size: number): Joint {
  return { mean: new Float64Array(size), covariance: new Float64Array(size * size), broken: -1 };
}

const LOG_TWO_PI = Math.log(2 * Math.PI);
/** An observation that follows from others may differ from them by rounding alone. */
const ROUNDING = 1e-6;

/** Takes in what was found at the step, one value after another. */
function observe(
  { changing }: StepModel,
  { size, places, gain }: LinearSlice,
  { mean, covariance }: Joint,
  step: number,
) {
  let log = 0;
  let surprise = 0;
  let found = 0;
  for (let node = 0; node < changing.length; node++) {
    const value = changing[node].observed[step];
    if (Number.isNaN(value)) continue;
    const i = places[node];
    const variance = covariance[i * size + i];
    const difference = value - mean[i];
    found++;
    if (!(variance > 1e-14 * (value ** 2 + mean[i] ** 2))) {
      if (!(Math.abs(difference) <= ROUNDING * (Math.abs(value) + Math.abs(mean[i])))) log = -Infinity;
      continue;
    }
    log -= 0.5 * (LOG_TWO_PI + Math.log(variance) + difference ** 2 / variance);
    surprise += difference ** 2 / variance;
    for (let k = 0; k < size; k++) gain[k] = covariance[k * size + i] / variance;
    for (let k = 0; k < size; k++) {
      mean[k] += gain[k] * difference;
      for (let l = 0; l < size; l++) covariance[k * size + l] -= gain[k] * gain[l] * variance;
    }
    // What is known has no variance left, down to the last digit.
    mean[i] = value;
    for (let k = 0; k < size; k++) {
      covariance[k * size + i] = 0;
      covariance[i * size + k] = 0;
    }
  }
  return { log, surprise, found };
}

function partOf({ mean, covariance }: Joint, places: number[], out = emptyJoint(places.length)): Joint {
  const size = mean.length;
  const count = places.length;
  for (let i = 0; i < count; i++) {
    out.mean[i] = mean[places[i]];
    for (let j = 0; j < count; j++) out.covariance[i * count + j] = covariance[places[i] * size + places[j]];
  }
  return out;
}

function solve(
  model: StepModel,
  at: (step: number) => LinearSlice,
  point: number,
  count: number,
  source: RandomSource,
  stop: Stop,
): LinearAnswer {
  const { steps, changing } = model;
  const series = (): NormalSeries => ({ mean: new Float64Array(steps), variance: new Float64Array(steps) });
  const nodes = changing.map(
    (): LinearSeries => ({
      smoothed: series(),
      filtered: series(),
      predicted: series(),
      signal: series(),
      noise: series(),
    }),
  );
  const surprise = new Float64Array(steps);
  const found = new Float64Array(steps);
  const states: Joint[] = [];
  let logEvidence = 0;
  const write = (kind: 'filtered' | 'predicted' | 'smoothed', { mean, covariance }: Joint, step: number) => {
    const { places, size } = at(step);
    places.forEach((place, node) => {
      nodes[node][kind].mean[step] = mean[place];
      nodes[node][kind].variance[step] = Math.max(0, covariance[place * size + place]);
    });
  };
  for (let step = 0, before = NOTHING; step < steps; step++) {
    stop.check();
    const slice = at(step);
    const state = slice.extended(before, step, point);
    if (state.broken >= 0) {
      const { id } = changing[slice.places.indexOf(state.broken)];
      throw new Refusal(withoutValue(id, step));
    }
    write('predicted', state, step);
    const seen = observe(model, slice, state, step);
    logEvidence += seen.log;
    surprise[step] = seen.surprise;
    found[step] = seen.found;
    write('filtered', state, step);
    states.push(state);
    before = partOf(state, slice.outgoing);
  }

  const draws = changing.map(() => new Array<Float64Array>(steps));
  let later: Joint | undefined;
  let drawn: Float64Array[] = [];
  for (let step = steps - 1; step >= 0; step--) {
    stop.check();
    const slice = at(step);
    const { smoothed, values } = looked(states[step], slice, later, drawn, count, source);
    write('smoothed', smoothed, step);
    addNoise(nodes, slice, smoothed, step, point);
    slice.places.forEach((place, node) => {
      draws[node][step] = values[place];
    });
    later = partOf(smoothed, slice.incoming);
    drawn = slice.incoming.map((place) => values[place]);
  }
  return { logEvidence, nodes, surprise, found, draws };
}

/** A step's law once what the next steps say of it is known, and draws of it that go with theirs. */
function looked(
  state: Joint,
  { size, outgoing }: LinearSlice,
  later: Joint | undefined,
  drawn: Float64Array[],
  count: number,
  source: RandomSource,
): { smoothed: Joint; values: Float64Array[] } {
  const shared = outgoing.length;
  const mean = state.mean.slice();
  const covariance = state.covariance.slice();
  const rest = state.covariance.slice();
  const gains = new Float64Array(size * shared);
  if (later && shared) {
    const lower = partOf(state, outgoing).covariance;
    factorise(lower, shared);
    const row = new Float64Array(shared);
    for (let i = 0; i < size; i++) {
      outgoing.forEach((place, k) => {
        row[k] = state.covariance[i * size + place];
      });
      solveLower(lower, shared, row);
      solveUpper(lower, shared, row);
      gains.set(row, i * shared);
    }
    const own = partOf(state, outgoing);
    const change = own.covariance.map((value, cell) => later.covariance[cell] - value);
    const half = new Float64Array(size * shared);
    const taken = new Float64Array(size * shared);
    for (let i = 0; i < size; i++) {
      for (let k = 0; k < shared; k++) {
        mean[i] += gains[i * shared + k] * (later.mean[k] - own.mean[k]);
        for (let l = 0; l < shared; l++) {
          half[i * shared + k] += gains[i * shared + l] * change[l * shared + k];
          taken[i * shared + k] += gains[i * shared + l] * own.covariance[l * shared + k];
        }
      }
    }
    for (let i = 0; i < size; i++) {
      for (let j = 0; j < size; j++) {
        for (let k = 0; k < shared; k++) {
          covariance[i * size + j] += half[i * shared + k] * gains[j * shared + k];
          rest[i * size + j] -= taken[i * shared + k] * gains[j * shared + k];
        }
      }
    }
  }
  if (!count) return { smoothed: { mean, covariance, broken: -1 }, values: [] };

  // What is left of the spread once the values of the next step are fixed.
  factorise(rest, size, 1e-10);
  const values = Array.from({ length: size }, () => new Float64Array(count));
  const normal = new Float64Array(size);
  for (let draw = 0; draw < count; draw++) {
    for (let i = 0; i < size; i++) normal[i] = source.normal();
    for (let i = 0; i < size; i++) {
      let value = state.mean[i];
      for (let k = 0; later && k < shared; k++)
        value += gains[i * shared + k] * (drawn[k][draw] - state.mean[outgoing[k]]);
      for (let k = 0; k <= i; k++) value += rest[i * size + k] * normal[k];
      values[i][draw] = value;
    }
  }
  return { smoothed: { mean, covariance, broken: -1 }, values };
}

/** So small a share of the variances is rounding. */
const NOTHING_KNOWN = 1e-10;

/** Takes each node apart into what its parents make of it and its own noise. */
function addNoise(
  nodes: LinearSeries[],
  slice: LinearSlice,
  { mean, covariance }: Joint,
  step: number,
  point: number,
) {
  const { places, parents, size } = slice;
  nodes.forEach(({ signal, noise }, node) => {
    const { constant, factors, variance } = slice.formOf(node, step, point);
    const own = places[node];
    let expected = constant;
    let spread = 0;
    let shared = 0;
    factors.forEach((factor, k) => {
      const a = parents[node][k];
      expected += factor * mean[a];
      shared += factor * covariance[own * size + a];
      factors.forEach((other, l) => {
        spread += factor * other * covariance[a * size + parents[node][l]];
      });
    });
    signal.mean[step] = expected;
    signal.variance[step] = Math.max(0, spread);
    noise.mean[step] = mean[own] - expected;
    // After the last finding nothing is known of the noise, and rounding alone is left here.
    const whole = covariance[own * size + own] + spread;
    const known = variance - (whole - 2 * shared);
    noise.variance[step] = known > NOTHING_KNOWN * (variance + whole) ? known : 0;
  });
}

export function withoutValue(id: string, step: number) {
  return `“${id}” has no value at step ${step + 1}: its numbers must be finite, and its variance above 0.`;
}
