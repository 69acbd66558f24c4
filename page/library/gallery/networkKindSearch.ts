import { DATA_FIT_KINDS } from '../../engine/figures/dataFitNetworks';
import { HYPOTHESIS_KINDS } from '../../engine/figures/hypothesisNetworks';
import { NETWORK_KINDS, type NetworkKindEntry } from './networkKinds';

/** What can be done with a kind's network once it is calculated. */
export interface KindFollowUps {
  hypothesis: boolean;
  comparison: boolean;
  dataFit: boolean;
}

export function kindFollowUps({ action }: NetworkKindEntry): KindFollowUps {
  const isIn = (kinds: readonly string[]) => action.kind === 'generated' && kinds.includes(action.construct);
  const hypothesis = isIn(HYPOTHESIS_KINDS);
  return { hypothesis, comparison: hypothesis, dataFit: isIn(DATA_FIT_KINDS) };
}

export function networkKindsOfFamily(family: string): NetworkKindEntry[] {
  return NETWORK_KINDS.filter((entry) => entry.family === family);
}

/** The entries whose texts hold every word of the query. */
export function searchNetworkKinds(query: string): NetworkKindEntry[] {
  const words = query.toLowerCase().split(/\s+/).filter(Boolean);
  return NETWORK_KINDS.filter((entry) => {
    const text = searchText(entry);
    return words.every((word) => text.includes(word));
  });
}

function searchText(entry: NetworkKindEntry) {
  const { label, textbook, description, uses, family, keywords } = entry;
  const { hypothesis, comparison, dataFit } = kindFollowUps(entry);
  return [
    label,
    textbook,
    description,
    uses,
    family,
    ...keywords,
    hypothesis && 'hypothesis tests testing',
    comparison && 'model comparison compare models',
    dataFit && 'data and fit plots q-q posterior predictive outliers',
  ]
    .filter(Boolean)
    .join(' ')
    .toLowerCase();
}
