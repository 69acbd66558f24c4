/*
 * Answers questions about the gallery's catalogue without changing it: which entries a family has,
 * which match a query, and what can follow an entry once it is calculated. The follow-ups also
 * feed the search text, so a query for a follow-up finds the entries that offer it. Results keep
 * the catalogue's order, except that the search moves entries whose label starts with the query to
 * the front.
 */
import { DATA_FIT_KINDS } from '../../engine/figures/dataFitNetworks';
import { HYPOTHESIS_KINDS } from '../../engine/figures/hypothesisNetworks';
import { NETWORK_KINDS, type NetworkKindEntry } from './networkKinds';

/** What can be done with a kind's network once it is calculated. */
export interface KindFollowUps {
  hypothesis: boolean;
  comparison: boolean;
  dataFit: boolean;
}

/**
 * Follow-ups hang on the construct, not on the preset, so all entries with the construct 'glm' get
 * the same answer. Networks and starters have no construct and get false for all three.
 */
export function kindFollowUps({ action }: NetworkKindEntry): KindFollowUps {
  const isIn = (kinds: readonly string[]) => action.kind === 'generated' && kinds.includes(action.construct);
  const hypothesis = isIn(HYPOTHESIS_KINDS);
  // Comparison has no list of its own: it is offered exactly where hypotheses are.
  return { hypothesis, comparison: hypothesis, dataFit: isIn(DATA_FIT_KINDS) };
}

/**
 * An unknown family gives an empty list, not an error.
 */
export function networkKindsOfFamily(family: string): NetworkKindEntry[] {
  return NETWORK_KINDS.filter((entry) => entry.family === family);
}

/** The entries whose texts hold every word of the query, first those that are called so: Enter takes the first. */
export function searchNetworkKinds(query: string): NetworkKindEntry[] {
  // A blank query becomes the empty string, which splits into one empty word. Every text contains
  // that and every label starts with it, so the whole catalogue comes back in its own order.
  const sought = query.trim().toLowerCase();
  const words = sought.split(/\s+/);
  const found = NETWORK_KINDS.filter((entry) => {
    const text = searchText(entry);
    // Words match as parts of longer ones and in whatever order: 'regress' is enough for
    // 'regression'.
    return words.every((word) => text.includes(word));
  });
  // This compares the whole query, not its single words, with the start of the label.
  const isCalledSo = ({ label }: NetworkKindEntry) => label.toLowerCase().startsWith(sought);
  return [...found.filter(isCalledSo), ...found.filter((entry) => !isCalledSo(entry))];
}

function searchText(entry: NetworkKindEntry) {
  const { label, textbook, description, uses, family, keywords } = entry;
  const { hypothesis, comparison, dataFit } = kindFollowUps(entry);
  // A follow-up that is not offered leaves false here, which join would write out as a searchable
  // word; the filter drops it together with absent texts. The space between the parts keeps a
  // query word from matching across two of them.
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
