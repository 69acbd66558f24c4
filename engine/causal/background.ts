/*
 * Works out what would happen in a network if some nodes were forced, while everything left to
 * chance stays as it was. The real world is held as columns of joint draws, either an exact list
 * of noise combinations with weights or draws taken from the answer already solved. Each
 * variable's noise is listed beforehand or inferred from its real values when first needed. A
 * world then copies the real columns and recomputes, parents before children, those variables that
 * the forcing reaches. All worlds from one background share its draws and noise, so they can be
 * compared draw by draw.
 */
import type { Solved } from '../calculation/solveInStages';
import type { JointDraws } from '../document/groupAnswer';
import type { CaseSetting, ModelNode, Variable } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { numberTold, settingOfNumbers, withRangesSet } from '../document/numberSetting';
import { isNumber } from '../document/states';
import type { ParentColumns } from '../expressions/variableColumns';
import { type RandomStream, randomStream } from '../numeric/random';
import { columnsFor, isFound, readsPlace, type Sampling, samplingOf, valuesOf } from '../particles/sampling';
import { ancestorsOf } from '../particles/solving';
import { Refusal } from '../work/refusal';
import type { Stop } from '../work/stop';
import type { TaskContext } from '../work/taskContext';
import { enumeratedNoise } from './enumerate';
import { noiseBehind } from './noiseBehind';
import { fitPlace, fixingReader, hasOwnLaw, numbersAt } from './places';

/** `purpose` of the random numbers that are spent here. */
const NOISE = 301;
const PLACE = 302;
const RANGE = 303;
/** Draws of an exact solution are independent, so any parts of them tell the error. */
const PARTS = 4;
/** What finding a variable's noise counts in the run's progress. */
const NOISE_WORK = 2000;

/**
 * The real world as joint draws, from which other worlds follow that share all their noise: Pearl's abduction, action and
 * prediction. Tables and laws leave open how a value follows from noise; here it is their quantile, so it grows with it.
 */
export interface Background {
  /**
   * In the exact case the findings are already worked into the weights, so a world's columns must
   * be read with these same weights.
   */
  draws: JointDraws;
  /** The draws are all that can be, each with its probability. */
  exact: boolean;
  /** The values of the wanted nodes, and of those above them, where some are forced; by variable. */
  world(forced: CaseSetting['interventions']): Float64Array[];
}

/**
 * Tries exact enumeration first and falls back on the answer's own draws. Throws a Refusal if the
 * answer can give no joint draws.
 */
export function backgroundOf(
  { task, answer }: Solved,
  wanted: readonly ModelNode[],
  { stop, run }: Pick<TaskContext, 'stop' | 'run'>,
): Background {
  const { group, address } = task;
  const { variables, positions } = group;
  const sampling = samplingOf(task);
  // Wanted nodes without a position in this group drop out; position 0 survives because only a
  // missing one is replaced.
  const asked = wanted.flatMap((node) => positions.get(nodeKey(node)) ?? []);
  const above = ancestorsOf(variables, asked);
  const needed = variables.filter(({ index }) => above.has(index));
  // The purpose keeps the streams of one node apart, so placing, noise and ranges do not reuse the
  // same random numbers.
  const streamOf = ({ index }: Variable, purpose: number) =>
    randomStream({ seed: group.model.settings.particle.seed, group: address.place, node: index, purpose });
  const all = everyDraw(sampling, asked);
  if (all) {
    const world = worldsFrom({ sampling, needed, places: new Map(), stop, streamOf, ...all });
    return { ...all, exact: true, world };
  }

  // Draws that exist already are preferred; drawJointly is called only without them.
  const made = answer.draws ? undefined : answer.drawJointly?.(task.count);
  const draws = answer.draws ?? (made && { ...made, replicates: PARTS });
  if (!draws) {
    const names = group.group.networks.map((network) => `“${group.model.networks[network].name}”`).join(', ');
    throw new Refusal(
      `${names} is calculated by dynamic discretisation, which has no joint draws to follow into another world. Choose the particle engine for it.`,
    );
  }
  const real = variables.map(({ node, index }): ParentColumns => {
    const values = draws.columns[index];
    return node.states ? { states: values, numbers: values } : { numbers: values };
  });
  const places = new Map<number, Float64Array>();
  for (const variable of needed) {
    if (!readsPlace(group, variable)) continue;
    places.set(variable.index, fitPlace(sampling, variable, real, streamOf(variable, PLACE), stop));
  }
  // This is an upper bound: a variable that no world has to recompute never has its noise sought.
  run.expect(NOISE_WORK * needed.length);
  const noises = new Map<number, Float64Array>();
  // Noise is found once per variable and kept, because every world must reuse the same noise for
  // differences to come from the forcing alone.
  const noiseOf = (variable: Variable) => {
    const { index, parents } = variable;
    let noise = noises.get(index);
    if (!noise) {
      const given = parents.map((parent) => real[parent]);
      const stream = streamOf(variable, NOISE);
      noise = noiseBehind(sampling.law(variable), valuesOf(real[index]), given, stream, stop);
      noises.set(index, noise);
      run.done(NOISE_WORK);
    }
    return noise;
  };
  return {
    draws,
    exact: false,
    world: worldsFrom({ sampling, needed, places, stop, streamOf, real, noiseOf }),
  };
}

/** Every combination of noise that makes a difference, weighed by what is known. */
function everyDraw(sampling: Sampling, asked: number[]) {
  const { group, known } = sampling;
  const { variables } = group;
  // Findings count even when they lie below the wanted nodes, since they change how likely each
  // combination is.
  const found = variables.filter(({ index }) => isFound(known[index])).map(({ index }) => index);
  const above = ancestorsOf(variables, [...asked, ...found]);
  const relevant = variables.filter(({ index }) => above.has(index));
  const noise = enumeratedNoise(sampling, relevant);
  if (!noise) return undefined;
  const { count, weights } = noise;
  const real: ParentColumns[] = [];
  // Relies on variables listing parents before children: a child reads real[parent], which has to
  // be filled by then.
  for (const variable of relevant) {
    const { index, parents } = variable;
    const values = new Float64Array(count);
    const given = parents.map((parent) => real[parent]);
    sampling.law(variable).draw(values, noise.columns[index], given, count);
    real[index] = { states: values, numbers: values };
    const { value, weights: likelihood } = known[index];
    // A likelihood scales the weight, so 0.2 with likelihood 0.5 becomes 0.1; a contradicted value
    // sets it to 0. Such draws stay in the list, and nothing rescales the sum here.
    for (let i = 0; i < count; i++) {
      if (likelihood) weights[i] *= likelihood[values[i]];
      else if (value !== undefined && values[i] !== value) weights[i] = 0;
    }
  }
  // Indexed by variable, so irrelevant variables leave holes.
  const columns: Float64Array[] = [];
  for (const { index } of relevant) columns[index] = valuesOf(real[index]);
  const draws: JointDraws = { count, columns, weights, replicates: 1 };
  return { draws, real, noiseOf: ({ index }: Variable) => noise.columns[index] };
}

/**
 * What both routes hand over; they differ in the real columns, the places and how noise is
 * obtained.
 */
interface Known {
  sampling: Sampling;
  needed: readonly Variable[];
  real: ParentColumns[];
  /** How far up their states variables lie whose numbers others read. */
  places: ReadonlyMap<number, Float64Array>;
  noiseOf(variable: Variable): Float64Array;
  streamOf(variable: Variable, purpose: number): RandomStream;
  stop: Stop;
}

function worldsFrom({ sampling, needed, real, places, noiseOf, streamOf, stop }: Known): Background['world'] {
  const { group } = sampling;
  return (forced) => {
    // A shallow copy: entries are replaced and never written into, so the real columns survive for
    // the next world.
    const columns = real.slice();
    const changed = new Set<number>();
    // Findings are dropped because they describe the real world, and the draws and their noise
    // already carry them.
    const setting = { ...sampling.setting, findings: new Map(), interventions: forced };
    const told = settingOfNumbers(group, setting).interventions;
    const ranged = withRangesSet(group, setting, sampling.feeds);
    const there = ranged === group ? sampling : samplingOf({ ...sampling, group: ranged });
    for (const variable of needed) {
      const { index, as, parents } = variable;
      const set = as.map((node) => told.get(nodeKey(node))).find((each) => each !== undefined);
      const isInRange = !set && isSetToRange(variable, forced);
      // With A → B → C and B forced, A keeps its real column, B is filled and C is recomputed
      // because B is in changed.
      if (!set && !isInRange && !parents.some((parent) => changed.has(parent))) continue;
      stop.check();
      changed.add(index);
      const { length } = real[index].numbers;
      const own = columnsFor(group, variable, new Float64Array(length));
      // Later steps write to values but may store own, so values has to be the array inside own.
      const values = valuesOf(own);
      if (set) values.fill(set.kind === 'state' ? set.state : set.value);
      else if (isInRange) {
        // Where it lay before says nothing of where it is put.
        const noise = new Float64Array(length);
        // The stream starts afresh from the same seed on each call, so asking for the same world
        // again repeats its draws.
        streamOf(variable, RANGE).fillNormal(noise);
        const changedLaw = ranged.variables[index];
        const given = changedLaw.parents.map((parent) => columns[parent]);
        there.law(changedLaw).draw(values, noise, given, length);
      } else {
        // Checked only for variables that are really recomputed, so forced or untouched ones cause
        // no refusal.
        requireKnownNoise(sampling, variable, places);
        const law = sampling.law(variable);
        const given = parents.map((parent) => columns[parent]);
        // A determined law gets the output array in the noise slot, which avoids looking for noise
        // behind it.
        law.draw(values, law.determined ? values : noiseOf(variable), given, length);
        keepWhereSame(values, valuesOf(real[index]), (i) =>
          parents.every((parent) => isSameIn(columns[parent], real[parent], i)),
        );
      }
      // The place found in the real world is kept, so only the state changes and the number inside
      // it follows from both.
      const place = places.get(index);
      columns[index] = place ? { states: values, numbers: numbersAt(variable, values, place) } : own;
    }
    // Variables outside needed still hold their real values, even where the forcing would have
    // changed them.
    return columns.map(valuesOf);
  };
}

/** do() tells the range in which the number lies, and no more. */
function isSetToRange({ as, node }: Variable, forced: CaseSetting['interventions']): boolean {
  return (
    !node.states &&
    as.some((each) => {
      // A range counts only when the variable itself has no states but one of its nodes is forced
      // to a state from which no single number can be told.
      const known = forced.get(nodeKey(each));
      return known?.kind === 'state' && isNumber(each) && numberTold(each.states!, known) === undefined;
    })
  );
}

/** Noise is known to a rounding error only, and where nothing is different there must be no effect. */
function keepWhereSame(values: Float64Array, before: Float64Array, isSame: (draw: number) => boolean) {
  for (let i = 0; i < values.length; i++) if (isSame(i)) values[i] = before[i];
}

/**
 * An untouched parent is the same object and passes at once; otherwise both number and state must
 * match in this draw.
 */
const isSameIn = (one: ParentColumns, other: ParentColumns, draw: number) =>
  one === other || (one.numbers[draw] === other.numbers[draw] && one.states?.[draw] === other.states?.[draw]);

function requireKnownNoise(sampling: Sampling, variable: Variable, places: Known['places']) {
  const { name } = variable.node;
  if (!hasOwnLaw(variable))
    throw new Refusal(
      `“${name}” counts other nodes or was learned from data, so it cannot be followed into another world.`,
    );
  // A parent without a fitted place passes, so exact backgrounds, whose places are empty, can be
  // refused only by the check above.
  for (const index of variable.parents) {
    const parent = sampling.group.variables[index];
    const reader = places.has(index) && fixingReader(sampling, parent);
    if (!reader) continue;
    throw new Refusal(
      `“${reader.node.name}” calculates with numbers inside the states of “${parent.node.name}”, so “${name}” cannot be followed into another world.`,
    );
  }
}
