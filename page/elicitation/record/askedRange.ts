import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { isSimulationNode } from '../../../common/document/nodePredicates';
import { intervalBoundaries } from '../../../common/document/stateIntervals';
import { continuousFactorRange } from '../../model/elicitation/elicitationRecord';
import { upstreamNetworks } from '../../model/networks/networkOrder';
import { referenceCaseMarginal, resultQuantiles } from '../../rules/entries/valueBounds';

/** What lies further out hardly ever occurs, and nobody can say much of it. */
const ENDS = [0.005, 0.995];

/**
 * Between which values of a parent the expert is asked: by its states, else where its calculated values lie, or where an
 * expert said that they do.
 */
export function askedRange(model: Model, network: Network, parent: Node): [number, number] {
  const { states = [], type } = parent.configuration;
  const isWhole = type === 'IntegerInterval';
  // Open states say nothing of where the values lie, nor do those that a simulated node may keep.
  const isBounded =
    !isSimulationNode(parent) &&
    !!states.length &&
    intervalBoundaries(states, isWhole).every(Number.isFinite);
  const found = isBounded ? null : referenceCaseMarginal(withoutEvidence(model, network), network, parent.id);
  const ends = found
    ? resultQuantiles(found.values, ENDS, found.statistics)
    : !isBounded && statedEnds(parent);
  return ends && ends[1] > ends[0] ? roundRange(ends[0], ends[1], isWhole) : continuousFactorRange(parent);
}

/** What is known of one case would say where the values lie there, not where the table has to hold. */
function withoutEvidence(model: Model, { id }: Network): Model {
  const read = [id, ...upstreamNetworks(model, id)];
  const isRead = ({ network }: { network?: string }) => !network || read.includes(network);
  const dataSets = model.dataSets.filter(
    ({ observations, interventions = [] }) =>
      !interventions.some(isRead) && !observations.some((each) => each.entries.length && isRead(each)),
  );
  return { ...model, dataSets };
}

/** From the least to the greatest value that the parent's own answers name. */
function statedEnds({ configuration }: Node): [number, number] | undefined {
  const values = (configuration.table?.elicitation?.answers ?? []).flatMap(({ low10, typical, high10 }) =>
    [low10, typical, high10].filter((value) => value !== undefined),
  );
  return values.length ? [Math.min(...values), Math.max(...values)] : undefined;
}

/** Round numbers around the two ends; a positive range stays positive. */
function roundRange(low: number, high: number, isWhole: boolean): [number, number] {
  const tenth = 10 ** (Math.floor(Math.log10(high - low)) - 1);
  const step = isWhole ? Math.max(1, tenth) : tenth;
  const round = (steps: number) => Number((steps * step).toPrecision(12));
  const start = round(Math.floor(low / step));
  return [
    low > 0 && start <= 0 && !isWhole ? Number(low.toPrecision(1)) : start,
    round(Math.ceil(high / step)),
  ];
}
