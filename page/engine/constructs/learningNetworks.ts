import type { Analysis } from '../../../common/document/analysisTypes';
import type { Case, Model, Network } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import type { NodeResult } from '../../../common/document/resultTypes';
import { learningKindInfo, learningKindTitle, learningPreset } from '../../../common/learning/learningKinds';
import { networkNeedsCalc } from '../../model/cases/caseCalcStatus';
import { findObservationEntry } from '../../model/cases/observationIndex';
import { networkById } from '../../model/document/modelLookUps';
import { constructOfNetwork } from '../../model/networks/constructLookups';

/** A network that was learned from data, with what it was learned by. */
export interface LearningNetwork {
  rec: LearningConstruct;
  network: Network;
  title: string;
  family: string;
}

/** In the order of the model; networks that another analysis generated are left out. */
export function learningNetworks(model: Model): LearningNetwork[] {
  return model.networks.flatMap((network) => {
    const rec = constructOfNetwork(model, network.id);
    if (!rec || network.derivedFrom) return [];
    const preset = learningPreset(rec);
    const { family } = learningKindInfo(rec.kind, preset);
    return [{ rec, network, title: learningKindTitle(rec.kind, preset), family }];
  });
}

export function firstCase(model: Model): Case | undefined {
  return model.dataSets[0];
}

/** Learned networks show the results of the first case. */
export function networkUncalculated(model: Model, networkId: string): boolean {
  const network = networkById(model, networkId);
  return !!network && networkNeedsCalc(network, firstCase(model));
}

/** The result of a node; one that names no network counts for any. */
export function nodeResult(
  dataSet: Pick<Case, 'results'> | null | undefined,
  networkId: string | null | undefined,
  nodeId: string,
): NodeResult | undefined {
  return findObservationEntry(dataSet?.results, networkId, nodeId, true);
}

/** The analyses that read the network: its comparisons, tests, checks and forecasts. */
export function networkAnalyses(model: Model, networkId: string): Analysis[] {
  return (model.analyses ?? []).filter((analysis) => analysedLearningNetworks(analysis).includes(networkId));
}

/** The learning networks that an analysis is about; none for kinds that are about other things. */
function analysedLearningNetworks({ kind, scope, settings }: Analysis): string[] {
  const { networkIds = [], networkId = scope?.networkId } = (settings ?? {}) as {
    networkIds?: string[];
    networkId?: string;
  };
  // Not all versions know these kinds, so they are told by their names in files.
  const name: string = kind;
  if (name === 'modelComparison') return scope?.scopeNetworkIds ?? networkIds;
  return ['hypothesis', 'dataFit', 'timeSeries'].includes(name) ? [networkId] : [];
}
