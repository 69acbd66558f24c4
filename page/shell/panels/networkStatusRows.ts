/*
 * Sorts the networks of a model into sections for a status grid and keeps those that pass the
 * chosen filter. Calculation state and data count come from the status rules; a recorded failure
 * is combined with them in hasFailed.
 */
import type { Case, Model, Network } from '../../../common/document/documentTypes';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { networkGroupColor } from '../../model/networks/groups';
import { userNetworks } from '../../model/networks/ownedNetworks';
import { networkCalcState, networkDataCount } from '../../rules/networks/networkStatus';

export const STATUS_FILTERS = [
  ['all', 'All'],
  ['needs', 'Needs calc'],
  ['failed', 'Failed'],
  ['data', 'Has data'],
  ['nodata', 'No data'],
] as const;

export type StatusFilter = (typeof STATUS_FILTERS)[number][0];

/** Case id → why its last calculation failed. */
type Failures = Record<string, string>;

/** The calculation of the case failed, and the network still waits for its results. */
export function hasFailed(
  model: Model,
  network: Network,
  each: Case | undefined,
  failures: Failures,
): boolean {
  // A recorded failure alone is not enough: once the network has its results, the old entry no
  // longer counts.
  return !!each && Object.hasOwn(failures, each.id) && networkCalcState(model, network, each) === 'needs';
}

interface StatusSection {
  key: string;
  label: string;
  /** Of a group. */
  color?: string;
  networks: Network[];
}

/** The networks that pass the filter: by group, then the user's others. */
export function statusSections(
  model: Model,
  filter: StatusFilter,
  activeCaseId: string,
  failures: Failures,
): StatusSection[] {
  const groups = model.groups ?? [];
  const grouped = new Set(groups.flatMap(({ members }) => members));
  const active = caseById(model, activeCaseId);
  const passes = (network: Network) => {
    if (filter === 'all') return true;
    if (!network.nodes.length) return false;
    // Looks at every case, whereas the filters below judge the active case alone.
    if (filter === 'failed') return model.dataSets.some((each) => hasFailed(model, network, each, failures));
    if (filter === 'needs')
      return (
        networkCalcState(model, network, active) === 'needs' && !hasFailed(model, network, active, failures)
      );
    // One comparison serves both filters: with 3 observed nodes, true === true passes 'data' and
    // true === false fails 'nodata'.
    return networkDataCount(network, active) > 0 === (filter === 'data');
  };
  // Members that name no network are dropped, and a network in two groups appears in both.
  // Sections left empty by the filter go last of all.
  return [
    ...groups.map((group, i) => ({
      key: group.id,
      label: group.label,
      color: networkGroupColor(group, i),
      networks: group.members.flatMap((id) => networkById(model, id) ?? []),
    })),
    {
      key: '',
      label: groups.length ? 'Ungrouped' : 'Networks',
      networks: userNetworks(model).filter(({ id }) => !grouped.has(id)),
    },
  ]
    .map((section) => ({ ...section, networks: section.networks.filter(passes) }))
    .filter(({ networks }) => networks.length);
}
