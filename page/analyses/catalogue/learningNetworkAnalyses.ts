/*
 * Lets learning networks be listed, found and titled like analyses by building a record for each
 * on demand. The record's id is the network's id behind a prefix, and the prefix alone decides
 * whether a lookup searches the stored analyses or builds a record. Records are not cached: each
 * call returns a new object with the network's present name and the model's first case.
 */
import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { firstCase, learningNetworks } from '../../engine/constructs/learningNetworks';
import { networkById } from '../../model/document/modelLookUps';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { ownCases } from '../../model/networks/ownedNetworks';
import { analysisCaseId } from '../../model/store/analysisStaleness';
import { analysisEngineLabel, analysisScopeText } from '../list/analysisTexts';
import { WHOLE_MODEL } from '../particles/particleScope';
import { analysisDefinition, analysisKindTitle } from './analysisKinds';

/**
 * A stored analysis must not have an id that begins like this, or lookups would take it for a
 * network.
 */
const PREFIX = 'net:';

/** Learning networks stand among the analyses. This record is never stored in the model. */
export function learningNetworkAsAnalysis(model: Model, networkId: string): Analysis | undefined {
  const network = networkById(model, networkId);
  // The network must exist and belong to a construct, so the id of a deleted one leads to nothing.
  if (!network || !constructOfNetwork(model, networkId)) return undefined;
  return {
    id: PREFIX + networkId,
    kind: 'learningNetwork',
    title: network.name,
    scope: { networkId, dataSetId: firstCase(model)?.id },
    settings: {},
    engine: 'tpx',
    computedAt: '',
    provenance: { fp: {}, obs: {} },
  };
}

/** The network behind such a record. */
export function analysisNetworkId(analysisId: string): string | undefined {
  // "net:n1" gives "n1", and "a1" gives undefined.
  return analysisId.startsWith(PREFIX) ? analysisId.slice(PREFIX.length) : undefined;
}

/** An analysis of the model, or a learning network by the id of its record. */
export function analysisOrLearningNetwork(model: Model, id: string): Analysis | undefined {
  const networkId = analysisNetworkId(id);
  // Compared with undefined, since a bare prefix gives an empty string, which still means a
  // network.
  return networkId === undefined
    ? model.analyses?.find((each) => each.id === id)
    : learningNetworkAsAnalysis(model, networkId);
}

export function analysesWithLearningNetworks(model: Model): Analysis[] {
  // An empty array adds nothing to the list, so networks without a record drop out.
  const learned = learningNetworks(model).flatMap(
    ({ network }) => learningNetworkAsAnalysis(model, network.id) ?? [],
  );
  return [...(model.analyses ?? []), ...learned];
}

/** "Risk · whole model · TRAVEX" */
export function analysisTitleLine(analysis: Analysis, model: Model): string {
  const { networks } = model;
  const { kind, scope } = analysis;
  const ofNetwork = networks.find(({ id }) => id === scope.networkId)?.name || scope.networkId;
  const ofModel = analysisDefinition(kind)?.namesNetworks
    ? analysisScopeText(analysis, networks).text
    : 'whole model';
  const covered = scope.networkId === WHOLE_MODEL ? ofModel : ofNetwork;
  const namesCase = analysisDefinition(kind)?.namesCase && ownCases(model).length > 1;
  // This is false or undefined when the case is not to be named, and the filter below then drops
  // it. An analysis without a case id is described by the model's first case.
  const ofCase = namesCase && `case ${analysisCaseId(analysis) || firstCase(model)?.id}`;
  return [analysisKindTitle(kind), covered, ofCase, analysisEngineLabel(analysis)]
    .filter(Boolean)
    .join(' · ');
}
