import { staysEven, weighsOn } from '../document/drawSources';
import type { Feed, GroupTask, JointDraws } from '../document/groupAnswer';
import { isLearning } from '../document/learningGroups';
import type { CaseSetting, EngineModel } from '../document/networkModel';
import { preparedGroup } from '../document/preparedGroup';
import { randomStream } from '../numeric/random';
import { knowledgeOf } from '../particles/knowledge';
import { equalWeightIndex, fillByWeight } from '../results/equalWeights';
import { effectiveSize } from '../results/errors';
import { sharedColumn } from '../work/sharedColumns';

/** The draws of a group as later ones take them. */
export interface PassedDraws extends Pick<JointDraws, 'columns'> {
  weights?: Feed['weights'];
}

/*
 * Rare states have more draws that count the less, of which copies that weigh alike would leave next to none: so the
 * weights go along. Groups whose draws belong together by their positions all take the same ones, or else none.
 */

/** Whether a group can take weights along from a source. `meets`: so does what others have read there. */
export function takesWeights(
  model: EngineModel,
  setting: CaseSetting,
  { source, reader, meets }: { source: number; reader: number; meets: boolean },
): boolean {
  if (model.settings.particle.evenDraws || model.groups[reader].engine === 'dd') return false;
  if (meets) return weighsOn(model, source, setting);
  return !staysEven(model, reader, setting) && !isLearning(preparedGroup(model, reader));
}

/** Draws are copied by their weights, but for this part, which is taken from all alike. */
const FROM_ALL = 0.2;
const COPIES = 105;

/** With what each draw counts. They are passed as they are if they are worth `least` of their number. */
export function weighedDraws(
  draws: JointDraws,
  model: EngineModel,
  place: number,
  least: number,
): PassedDraws {
  const { columns, count, weights } = draws;
  if (!weights) return { columns };
  const mean = weights.reduce((sum, weight) => sum + weight, 0) / count;
  const each = sharedColumn(count);
  if (effectiveSize({ count, weights }) >= least * count) {
    for (let i = 0; i < count; i++) each[i] = weights[i] / mean;
    return { columns, weights: new Map([[place, each]]) };
  }
  const often = weights.map((weight) => (1 - FROM_ALL) * (weight / mean) + FROM_ALL);
  const index = new Int32Array(count);
  const { seed } = model.settings.particle;
  fillByWeight(index, often, randomStream({ seed, group: place, purpose: COPIES }).uniform());
  for (let i = 0; i < count; i++) each[i] = weights[index[i]] / mean / often[index[i]];
  return { ...takenDraws(draws, index), weights: new Map([[place, each]]) };
}

/** Draws that stand beside others by their positions, with the weights that they have taken along and their own. */
export function pairedDraws({ columns, count, weights }: JointDraws, task: GroupTask): PassedDraws {
  if (!weights) return { columns };
  const { group, feeds, address } = task;
  const brought = new Map(
    [...feeds].flatMap(([index, feed]) =>
      knowledgeOf(task, group.variables[index]).set === undefined ? [...(feed.weights ?? [])] : [],
    ),
  );
  const own = sharedColumn(count);
  own.set(weights);
  for (const each of brought.values()) for (let i = 0; i < count; i++) own[i] /= each[i % each.length];
  return { columns, weights: brought.set(address.place, own) };
}

/** The same by draws that weigh alike. */
export function evenDraws(draws: JointDraws, model: EngineModel, place: number): PassedDraws {
  const index = equalWeightIndex(draws, model.settings.particle.seed, place);
  return index ? takenDraws(draws, index) : { columns: draws.columns };
}

/** Those at some places. */
export function takenDraws({ columns }: JointDraws, index: Int32Array): PassedDraws {
  const take = (column: Float64Array) => {
    const values = sharedColumn(index.length);
    for (let i = 0; i < index.length; i++) values[i] = column[index[i]];
    return values;
  };
  return { columns: columns.map(take) };
}
