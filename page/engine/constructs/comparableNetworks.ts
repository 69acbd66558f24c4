import type { Model } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { LEARNING_KINDS } from '../../../common/learning/learningKinds';
import { counted } from '../../../common/text/countTexts';
import { networkById } from '../../model/document/modelLookUps';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { describeConstructData } from './constructLabels';

/** A network whose evidence can be weighed against others on the same data. */
export interface ComparableNetwork {
  id: string;
  name: string;
  /** What it was learned as, or "dbn". */
  kind: string;
}

export function comparableNetworks(model: Model): ComparableNetwork[] {
  return model.networks.flatMap(({ id, name }) => {
    const kind = constructOfNetwork(model, id)?.kind;
    if (kind && LEARNING_KINDS.includes(kind)) return [{ id, name, kind }];
    return isDataDbn(model, id) ? [{ id, name, kind: 'dbn' }] : [];
  });
}

/** The networks that can be compared with this one, itself too; else with the first that can be compared at all. */
export function comparableNetworkIds(model: Model, networkId: string): string[] {
  const all = comparableNetworks(model);
  const { kind } = all.find(({ id }) => id === networkId) ?? all[0] ?? {};
  return kind ? all.filter((each) => kindsComparable(kind, each.kind)).map(({ id }) => id) : [];
}

/** A dynamic network and a time series say the same of the same values. */
export function kindsComparable(a: string, b: string): boolean {
  return a === b || [a, b].sort().join() === 'dbn,timeSeries';
}

/** A dynamic network that is run over the rows of a time table. */
export function isDataDbn(model: Model, networkId: string): boolean {
  const network = networkById(model, networkId);
  return !!network && isDynamicNetwork(network) && !network.unrolledFrom && !!network.dbn?.tableId;
}

/** How much data a network rests on. */
export function networkDataText(model: Model, networkId: string): string {
  const network = networkById(model, networkId);
  if (!network || !isDynamicNetwork(network))
    return describeConstructData(constructOfNetwork(model, networkId));
  const table = model.dataTables?.find(({ id }) => id === network.dbn?.tableId);
  return `${counted(table?.rows.length ?? 0, 'step')} of its time table`;
}
