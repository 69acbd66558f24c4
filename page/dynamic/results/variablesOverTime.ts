import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { timeRoleOf } from '../../../common/document/nodePredicates';
import type { DbnNodeSeries, DbnResult } from '../../../common/document/resultTypes';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import type { DbnView } from '../../model/dynamic/dbnNodeResults';
import { dataStepCount, dbnStepCount, stepLabels } from '../../model/dynamic/dbnResult';
import { collectFutureInputs } from '../../model/dynamic/forecastSteps';
import type { FanBand } from '../charts/seriesChartFrame';

/** A node that changes over time, with its answer or with the values that it was set to. */
export interface OverTimeVariable {
  node: Node;
  name: string;
  series?: DbnNodeSeries;
  inputs?: (number | null)[];
}

/** An answer laid out over its steps. */
export interface OverTime {
  /** One for each step. */
  labels: string[];
  dataSteps: number;
  variables: OverTimeVariable[];
}

export function answerOverTime(model: Model, network: Network, result: DbnResult): OverTime {
  const steps = dbnStepCount(result);
  const dataSteps = dataStepCount(result, network);
  const inputs = collectFutureInputs(model, network, steps);
  const variables = network.nodes
    .filter((node) => timeRoleOf(node) !== 'static')
    .map((node) => ({
      node,
      name: node.name || node.id,
      series: entryOf(result.nodes, node.id),
      inputs: inputs.get(node.id),
    }))
    .filter(({ series, inputs: values }) => series || values);
  return { labels: stepLabels(model, network, steps, dataSteps), dataSteps, variables };
}

/** The band of a number at each step; what is known only as a mean is a band without width. */
export function bandsOf(series: DbnNodeSeries, view: DbnView): FanBand[] {
  const { bands = [], filteredBands, filteredMean } = series;
  if (view === 'filtered' && !filteredBands && filteredMean) return flatBands(filteredMean);
  return ((view === 'filtered' && filteredBands) || bands).map((band) => band ?? []);
}

export function flatBands(values: readonly (number | null)[]): FanBand[] {
  return values.map((value) => (isFiniteNumber(value) ? [value, value, value, value, value] : []));
}
