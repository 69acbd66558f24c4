import type { Case, Model, Network, Node, SharpenRequest } from '../../../common/document/documentTypes';
import { resolvedNetworkEngine } from '../../../common/document/engineChoice';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import { refineTargetOf } from '../../../common/document/particleSettings';
import type { NodeResult } from '../../../common/document/resultTypes';
import { stateBoundOf, unreachedStateBound } from '../../engine/figures/unreachedStates';
import { typedNumber, typedPercent } from '../../kit/text/typedNumber';
import { figureExactness, isExactState } from '../../model/cases/figureExactness';
import { isOnParticles } from '../../model/cases/isOnParticles';
import { findObservationEntry } from '../../model/cases/observationIndex';

/** What the dialog opens with. */
export interface PrecisionPreset {
  mode?: 'model' | 'figure';
  network?: string;
  node?: string;
  statistic?: SharpenRequest['statistic'];
  percentile?: number;
  state?: string;
}

/** What the user has chosen, with numbers as typed. */
export interface PrecisionForm {
  /** What has to be precise. */
  rule: 'model' | 'figure';
  network: string;
  node: string;
  statistic: SharpenRequest['statistic'];
  state: string;
  percentile: string;
  tolerance: string;
  /** The tolerance is a share of the value, else it is in the node's units. */
  relative: boolean;
}

export const EMPTY_PRECISION_FORM: PrecisionForm = {
  rule: 'model',
  network: '',
  node: '',
  statistic: 'mean',
  state: '',
  percentile: '99.5',
  tolerance: '10',
  relative: true,
};

/** A network with those of its nodes that have a figure to tighten. */
export interface OfferedNetwork {
  network: Network;
  nodes: Node[];
}

const statesOf = ({ configuration }: Node) => configuration.states ?? [];

/** Before the first calculation every node may be sampled that particles calculate; from then on those that were. */
export function offeredFigures(model: Model, dataSet: Case | undefined): OfferedNetwork[] {
  const results = dataSet?.results ?? [];
  return model.networks
    .filter((network) =>
      results.length
        ? isOnParticles(dataSet, network.id)
        : resolvedNetworkEngine(model, network, true) === 'particle',
    )
    .map((network) => ({
      network,
      nodes: network.nodes.filter((node) => {
        if (node.configuration.input || !(isContinuousNode(node) || statesOf(node).length)) return false;
        if (!dataSet || !results.length) return true;
        const result = findObservationEntry(results, network.id, node.id);
        if (!result) return false;
        const exactness = figureExactness(model, dataSet, network.id, node.id, result.summaryStatistics);
        return !isExactState(exactness);
      }),
    }))
    .filter(({ nodes }) => nodes.length);
}

interface FormStart {
  model: Model;
  offered: readonly OfferedNetwork[];
  activeNetworkId: string;
  preset: PrecisionPreset | null;
}

/** The form as it stands when the dialog opens. */
export function openedPrecisionForm(
  form: PrecisionForm,
  { model, offered, activeNetworkId, preset }: FormStart,
): PrecisionForm {
  const { mode, network: wanted, node: nodeId, statistic, percentile, state } = preset ?? {};
  const place = offered.find(({ network }) => network.id === (wanted ?? activeNetworkId)) ?? offered[0];
  const node = place?.nodes.find(({ id }) => id === nodeId) ?? place?.nodes[0];
  const chosen = withNode({ ...form, statistic: statistic ?? 'mean' }, node);
  return {
    ...chosen,
    rule: mode ?? (nodeId ? 'figure' : 'model'),
    network: place?.network.id ?? '',
    state: node && state && statesOf(node).includes(state) ? state : chosen.state,
    percentile: percentile === undefined ? form.percentile : String(percentile),
    tolerance: signOffPercent(model),
    relative: true,
  };
}

/** With at most two decimals. */
function signOffPercent({ settings }: Model) {
  return String(Math.round(10_000 * refineTargetOf(settings?.particle)) / 100);
}

/** The form for another node, with a statistic that the node has. */
export function withNode(form: PrecisionForm, node: Node | undefined): PrecisionForm {
  if (!node) return { ...form, node: '', state: '' };
  if (!isContinuousNode(node))
    return { ...form, node: node.id, statistic: 'state', state: statesOf(node)[0] ?? '' };
  return {
    ...form,
    node: node.id,
    statistic: form.statistic === 'state' ? 'mean' : form.statistic,
    state: '',
  };
}

/** How the chosen figure stands in the case. */
export interface CurrentFigure {
  value?: number;
  /** No particle reached the state; it is at most this likely. */
  bound?: number;
  /** The model itself excludes the state. */
  ruledOut: boolean;
}

export function currentFigure(
  model: Model,
  dataSet: Case | undefined,
  { network, node, statistic, state, percentile }: PrecisionForm,
): CurrentFigure {
  const result = dataSet && findObservationEntry<NodeResult>(dataSet.results, network, node);
  const statistics = result?.summaryStatistics;
  if (statistic === 'mean') return { value: statistics?.mean ?? undefined, ruledOut: false };
  if (statistic === 'percentile')
    return { value: statistics?.percentiles?.[String(typedPercent(percentile))], ruledOut: false };
  const value = result?.resultValues.find(({ label }) => label === state)?.value;
  if (value !== 0) return { value, ruledOut: false };
  if (statistics?.impossibleStates?.includes(state)) return { value, ruledOut: true };
  const own = statistics?.unresolvedState?.state === state ? statistics : undefined;
  const bound = stateBoundOf(own, unreachedStateBound(model, dataSet, network));
  return { value, bound: isOnParticles(dataSet, network) ? bound : undefined, ruledOut: false };
}

export const isUnreached = ({ bound }: CurrentFigure) => bound !== undefined;

/** What the form lacks before the engine can run to it; nothing when it may. */
export function lackingInForm(
  form: PrecisionForm,
  node: Node | undefined,
  figure: CurrentFigure,
  canSharpenUnreached: boolean,
): string | undefined {
  const { network, statistic, state, percentile } = form;
  if (figure.ruledOut) return 'There is nothing to tighten: the model rules this state out.';
  if (isUnreached(figure) && !canSharpenUnreached)
    return "This engine can't run for a state that no particle has reached.";
  const hasFigure = node && (statistic !== 'state' || statesOf(node).includes(state));
  if (!network || !hasFigure || !(toleranceOf(form) > 0))
    return 'Choose a node and a positive tolerance first.';
  const percent = typedPercent(percentile) ?? 0;
  if (statistic === 'percentile' && !(percent > 0 && percent < 100))
    return 'Type a percentile between 0 and 100 first.';
  return undefined;
}

/** As the engine takes it; 0 for no number. */
function toleranceOf({ tolerance, relative }: PrecisionForm) {
  return relative ? (typedPercent(tolerance) ?? 0) / 100 : (typedNumber(tolerance) ?? 0);
}

export function sharpenRequest(form: PrecisionForm): SharpenRequest {
  const { network, node, statistic, state, percentile, relative } = form;
  return {
    network,
    node,
    statistic,
    ...(statistic === 'state' && { state }),
    ...(statistic === 'percentile' && { percentile: typedPercent(percentile) }),
    tolerance: toleranceOf(form),
    relative,
  };
}

/** "the 99.5th percentile". */
export function figureWords({ statistic, state, percentile }: PrecisionForm): string {
  if (statistic === 'state') return `the probability of ${state}`;
  return statistic === 'mean' ? 'the mean' : `the ${typedPercent(percentile) ?? percentile}th percentile`;
}
