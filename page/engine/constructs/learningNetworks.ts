import type { Case, Model, Network } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { learningKindInfo, learningKindTitle, learningPreset } from '../../../common/learning/learningKinds';
import { networkNeedsCalc } from '../../model/cases/caseCalcStatus';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { networkById } from '../../model/store/storeModelHelpers';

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
