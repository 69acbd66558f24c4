import type { NodeType } from '../../common/document/documentTypes';
import type { NodeResult } from '../../common/document/resultTypes';
import { type Distribution, rangesDistribution } from '../../common/results/distribution';
import { exactDistribution } from '../../common/results/exactForm';
import type { GroupAnswer, GroupTask, Marginal } from '../document/groupAnswer';
import type { ModelNode } from '../document/networkModel';
import { asKnown } from '../document/numberSetting';
import { rangesOfStates } from './distribution';
import { drawsDistribution, type SortedDraws, sortDraws } from './sortedDraws';

/** All that stays known of a calculated node, beside its draws. Flat, so that it can be sent and saved. */
export interface CalculatedNode {
  /** As the page shows it. */
  result: NodeResult;
  /** The law of its number, or that draws are all there is; of states with names, their probabilities. */
  known: Marginal;
}

/** A node that is a number, with the draws that its law may rest on. */
interface CalculatedNumber extends CalculatedNode {
  type: NodeType;
  /** Needed only where nothing else is known. */
  drawn?: { column: Float64Array; numbers?: Float64Array };
  block?: { weights?: Float64Array };
}

/** The law of a node that is a number. */
export function lawOf({ result, known, type, drawn, block }: CalculatedNumber): Distribution {
  const draws = () => sortDraws(drawn!.numbers ?? drawn!.column, block?.weights);
  const law = lawOfKnown(known, type === 'IntegerInterval', draws)!;
  const { mean, variance } = result.summaryStatistics ?? {};
  if (known.kind !== 'draws' || variance !== null) return law;
  // Draws give a number all the same, another one each time.
  const none = Number.NaN;
  return { ...law, variance: none, ...(mean === null && { mean: none, tailMean: () => none }) };
}

/** Nothing for states with names. */
export function lawOfKnown(
  known: Marginal,
  whole: boolean,
  draws?: () => SortedDraws,
): Distribution | undefined {
  switch (known.kind) {
    case 'form':
      return exactDistribution(known.form);
    case 'value':
      return rangesDistribution({ lower: [known.value], upper: [known.value], shares: [1] });
    case 'bins':
      return rangesDistribution({ ...known, whole });
    case 'draws':
      return drawsDistribution(draws!(), whole);
    case 'states':
      return undefined;
  }
}

/** What is known of a node that has this marginal. `shares`: how likely its states are. */
export function knownOf(
  { states }: Pick<ModelNode, 'states'>,
  marginal: Marginal,
  shares: (states: number) => Float64Array,
): Marginal {
  if (!states) return marginal;
  const probabilities = shares(states.labels.length);
  return states.lower
    ? { kind: 'bins', ...rangesOfStates(states, probabilities) }
    : { kind: 'states', shares: probabilities };
}

/** The records of one network's nodes, by their ids. */
export function calculatedNodes(
  task: GroupTask,
  { variables }: Pick<GroupAnswer, 'variables'>,
  network: number,
  results: ReadonlyMap<string, NodeResult>,
): Map<string, CalculatedNode> {
  const known = new Map(
    task.group.variables.flatMap((variable) =>
      variable.as.flatMap((node): [string, Marginal][] => {
        const result = node.network === network && node.index >= 0 ? results.get(node.id) : undefined;
        if (!result) return [];
        const shares = () => Float64Array.from(result.resultValues, ({ value }) => value);
        return [[node.id, knownOf(asKnown(variable, task).node, variables[variable.index].marginal, shares)]];
      }),
    ),
  );
  return new Map([...results].map(([id, result]) => [id, { result, known: known.get(id)! }]));
}
