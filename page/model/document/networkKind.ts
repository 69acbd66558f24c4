/*
 * Works out the badge of a network by testing it against a fixed order of cases, where the first
 * match decides. An unrolled step comes first, then a network that belongs to a learning
 * construct, then one tied to a time series, and last the network's own kind. The order matters
 * because a network may meet several of these conditions at once. Nothing is stored or changed, so
 * the mark follows the model as it is passed in.
 */
import type { Model, Network } from '../../../common/document/documentTypes';
import type { LearningKind } from '../../../common/document/learningTypes';
import { learningKindInfo, learningPreset } from '../../../common/learning/learningKinds';
import { constructOfNetwork } from '../networks/constructLookups';
import { networkById } from './modelLookUps';

/** What sort of network it is, in words for a badge. */
export interface NetworkKindMark {
  kind: 'standard' | 'dynamic' | 'timeSeries' | 'learning' | 'decision' | 'causal';
  /** Empty for an ordinary network. */
  label: string;
  title: string;
  learningType?: LearningKind;
}

const DYNAMIC = 'Dynamic network';

export function networkKindOf(model: Model, network: Network): NetworkKindMark {
  if (network.unrolledFrom)
    return {
      kind: 'dynamic',
      label: 'Unrolled step',
      title: `${DYNAMIC} · one step of its unrolled view`,
    };
  const construct = constructOfNetwork(model, network.id);
  if (construct) {
    const { label, family } = learningKindInfo(construct.kind, learningPreset(construct));
    // Time series constructs get a kind of their own, and their title starts with fixed words in
    // place of the family.
    const series = construct.kind === 'timeSeries';
    return {
      kind: series ? 'timeSeries' : 'learning',
      label,
      title: `${series ? 'Time series' : family} · ${label}`,
      learningType: construct.kind,
    };
  }
  if (network.fromSeries || network.seriesViewOf)
    return { kind: 'dynamic', label: DYNAMIC, title: `${DYNAMIC} · ${seriesWords(model, network)}` };
  // Having `dbn` is enough, even when `kind` is not set.
  if (network.kind === 'dynamic' || network.dbn) return { kind: 'dynamic', label: DYNAMIC, title: DYNAMIC };
  if (network.kind === 'decision') return { kind: 'decision', label: 'Decision', title: 'Decision network' };
  if (network.kind === 'causal') return { kind: 'causal', label: 'Causal', title: 'Causal network' };
  return { kind: 'standard', label: '', title: 'Bayesian network' };
}

function seriesWords(model: Model, { seriesViewOf, fromSeries }: Network) {
  // When both links are present, the view's source wins.
  const sourceId = seriesViewOf?.network ?? fromSeries?.network;
  const source = networkById(model, sourceId);
  return source ? `shown from the time series ${source.name || source.id}` : 'written from a time series';
}
