import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import type { NodeResult } from '../../../common/document/resultTypes';
import { isNewGroupParameter } from '../../../common/learning/groupIds';
import { groupedBy } from '../../../common/lists/groupedBy';
import { firstCase, nodeResult } from '../../engine/constructs/learningNetworks';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { networkById } from '../../model/document/modelLookUps';
import { type NodeChartInput, nodeChartInput } from '../../widgets/charts/nodeChartInput';
import { markedScale } from './figureMarks';
import { centralInterval } from './learningTexts';

export type ParameterBlock = 'parameters' | 'population' | 'predictions';

/** One learned figure. What is not known is left out. */
export interface ParameterRow {
  nodeId: string;
  name: string;
  /** The node's part in its network. */
  role: string;
  block: ParameterBlock;
  mean?: number;
  sd?: number;
  median?: number;
  /** The ends of the central interval; both or neither. */
  lo?: number;
  hi?: number;
  exact: boolean;
  /** How far the mean may be off; never of an exact one. */
  se?: number;
  /** In place of the figures, for a node with named states. */
  states?: { label: string; p: number }[];
  /** Why the engine could not give the interval. */
  intervalNote?: string;
}

export const BLOCK_LABELS: Record<ParameterBlock, string> = {
  parameters: 'Parameters',
  population: 'Population',
  predictions: 'Predictions',
};

const ROLE_BLOCKS: Record<string, ParameterBlock> = {
  parameter: 'parameters',
  hyperparameter: 'population',
  prediction: 'predictions',
};

/** What a network has learned, in the order of its nodes and as the first case has it. */
export function credibleRows(model: Model, construct: LearningConstruct, level = 0.95): ParameterRow[] {
  const { network: networkId, roles } = construct;
  const network = networkById(model, networkId);
  if (!network || !roles) return [];
  const dataSet = firstCase(model);
  return network.nodes.flatMap(({ id, name }) => {
    const block = blockOfNode(construct, { id, name });
    if (!block) return [];
    const row = {
      ...{ nodeId: id, role: roles[id].role ?? '', block },
      name: `${name || id}${scaleWords(construct, id)}`,
    };
    return { ...row, ...figuresOf(nodeResult(dataSet, networkId, id), level) };
  });
}

/** The same figure stands elsewhere on the page for the covariates' own units, with another value. */
function scaleWords({ roles, spec }: LearningConstruct, node: string): string {
  if (markedScale(entryOf(roles, node)) !== 'perSD' || !spec.covariates?.length) return '';
  if (node.startsWith('b_')) return ', per SD';
  return node.startsWith('b0') ? ' at the averages' : '';
}

/** Working nodes, inputs and switches are no results. */
function blockOfNode(
  { kind, roles }: LearningConstruct,
  node: Pick<Node, 'id' | 'name'>,
): ParameterBlock | undefined {
  const { role = '', working } = entryOf(roles, node.id) ?? {};
  if (working) return undefined;
  if (isNewGroupParameter(node, roles)) return 'predictions';
  // The shares of a multinomial follow from its rates, but they are what it is about.
  if (kind === 'multinomial' && role === 'transform' && node.id.startsWith('p_')) return 'parameters';
  return Object.hasOwn(ROLE_BLOCKS, role) ? ROLE_BLOCKS[role] : undefined;
}

function figuresOf(result: NodeResult | undefined, level: number) {
  const statistics = result?.summaryStatistics;
  const { mean, standardDeviation: sd, median, particleSamplingError: se } = statistics ?? {};
  const exact = !!statistics?.exact;
  const [lo, hi] = centralInterval(statistics, level) ?? [];
  const values = isFiniteNumber(mean) ? [] : (result?.resultValues ?? []);
  // An outcome that can't be predicted has states without shares.
  const hasStates = values.some(({ value }) => Number(value) > 0);
  return {
    ...(isFiniteNumber(mean) && { mean }),
    ...(isFiniteNumber(sd) && { sd }),
    ...(isFiniteNumber(median) && { median }),
    ...(lo !== undefined && { lo, hi }),
    exact,
    ...(!exact && isFiniteNumber(se) && { se }),
    ...(hasStates && {
      states: values.map(({ label, value }) => ({
        label: String(label),
        p: Number(value) || 0,
      })),
    }),
  };
}

/** Whether there is anything to read. */
export function hasFigure({ mean, states }: ParameterRow): boolean {
  return mean !== undefined || !!states;
}

interface InputNode {
  nodeId: string;
  name: string;
  /** What it is set to. */
  expression: string;
}

/** The nodes that say for what the network predicts. */
export function constructInputNodes(model: Model, { network, roles }: LearningConstruct): InputNode[] {
  const inputs = networkById(model, network)?.nodes.filter(({ id }) => entryOf(roles, id)?.role === 'input');
  return (inputs ?? []).map(({ id, name, configuration }) => ({
    nodeId: id,
    name: name || id,
    expression: String(configuration.table?.expressions?.[0] ?? ''),
  }));
}

/** The rows with the same figure of other groups, by node id: itself too, or nothing for a figure without groups. */
export function siblingRows(rows: readonly ParameterRow[]): (row: ParameterRow) => ParameterRow[] {
  const keyOf = ({ block, nodeId }: ParameterRow) => {
    const stem = parameterStem(nodeId);
    return stem === undefined ? '' : `${block} ${stem}`;
  };
  const groups = groupedBy(rows, keyOf);
  return (row) => (keyOf(row) && groups.get(keyOf(row))) || [];
}

/** "theta" of "theta_1" and "theta_groupA". */
function parameterStem(nodeId: string): string | undefined {
  return /^(.*)[_\s][^_\s]+$/s.exec(nodeId)?.[1];
}

/** All figures in full precision; nodes with named states have none. */
export function parameterTableTsv(rows: readonly ParameterRow[], level: number): string {
  const percent = Math.round(100 * level);
  const header = [
    'block',
    'parameter',
    'node',
    'mean',
    'sd',
    'median',
    `${percent}% lower`,
    `${percent}% upper`,
    'exact',
    'sampling error of the mean',
  ];
  const lines = rows
    .filter(({ states }) => !states)
    .map(({ block, name, nodeId, mean, sd, median, lo, hi, exact, se }) => [
      BLOCK_LABELS[block],
      name,
      nodeId,
      mean,
      sd,
      median,
      lo,
      hi,
      exact ? 'yes' : 'no',
      se,
    ]);
  return tsvFromRows(header, lines) ?? header.join('\t');
}

/** The first thing that a network has learned, in one line: "p 0.31 [0.22, 0.41]". */
export function learningNetworkHeadline(
  model: Model,
  construct: LearningConstruct,
  format: (x: number) => string,
): string | undefined {
  const rows = credibleRows(model, construct).filter(({ mean }) => mean !== undefined);
  const row = rows.find(({ block }) => block === 'parameters') ?? rows[0];
  if (!row) return undefined;
  const { name, mean, lo, hi } = row;
  return `${name} ${format(mean!)}${lo === undefined ? '' : ` [${format(lo)}, ${format(hi!)}]`}`;
}

/** What the node's chart draws, as the first case has it; null without values. */
export function parameterChartInput(model: Model, network: Network, nodeId: string): NodeChartInput | null {
  const node = network.nodes.find(({ id }) => id === nodeId);
  return node ? nodeChartInput(model, network, node, nodeResult(firstCase(model), network.id, nodeId)) : null;
}
