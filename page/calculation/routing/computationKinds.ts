/*
 * Sorts the kinds of computation that the engine reports into three classes and gives the words
 * for them. A kind is looked up in the built-in table first, then in the engine's own list of
 * exact kinds, and failing both counts as unknown, which is classed as sampled. That list is
 * module state shared by all callers, and setting it notifies nobody, so views already drawn must
 * be refreshed by their owner. The readers of routing entries below first settle which kind really
 * applies and then use the same lookup.
 */
import type { RoutingNode } from '../../../common/document/resultTypes';

/** "given": exact given each particle, then averaged over them. */
export type ComputationClass = 'exact' | 'given' | 'sampled';

interface ComputationKind {
  class: ComputationClass;
  /** On chips and in counts. */
  short: string;
  /** In tips. */
  long: string;
}

/**
 * The parameter is `of` because `class` is a reserved word and can't name one.
 */
const kind = (of: ComputationClass, short: string, long: string): ComputationKind => ({
  class: of,
  short,
  long,
});

/** How the engine may say that it computed a node. */
const COMPUTATION_KINDS = {
  closed: kind('exact', 'closed form', 'reported from a closed form, no sampling'),
  island: kind('exact', 'closed form', 'solved exactly inside its island, no sampling'),
  observed: kind('exact', 'observed', 'an observation: an exact atom'),
  table: kind('exact', 'exact table', 'its 1-D conditional tabulated exactly'),
  mixture: kind('exact', 'exact mixture', "an exact mixture over its parent's law"),
  count: kind('exact', 'exact PMF', 'an exact count distribution'),
  eliminated: kind('exact', 'eliminated', 'a discrete node eliminated exactly'),
  'particle-prior': kind(
    'sampled',
    'from particles',
    'fed jointly as draws from another network’s particles (a DBN’s end law): sampled, with their sampling error',
  ),
  'ranked-exact': kind('exact', 'exact grid', 'a ranked node on its exact grid'),
  'rao-blackwell': kind(
    'given',
    'RB average',
    'a Rao-Blackwell average: exact given each particle, averaged over the particles',
  ),
  fed: kind('given', 'fed', 'fed per particle from the network it is linked from'),
  'estimated-inputs': kind(
    'sampled',
    'sampled',
    'sampled: a junction tree over inputs estimated from the particles, with their sampling error',
  ),
  conjugate: kind('exact', 'conjugate', 'exact: a conjugate prior updated in closed form'),
  'hierarchical-conjugate': kind(
    'exact',
    'conjugate',
    'exact: a hierarchy of conjugate priors solved in closed form',
  ),
  'fed-gaussian': kind(
    'exact',
    'Gaussian',
    'exact: a Normal fed from the network it is linked from, carried in closed form',
  ),
  'gaussian-island': kind(
    'exact',
    'Gaussian',
    'exact: solved in closed form with the linear-Gaussian nodes around it',
  ),
  'pivot-gaussian': kind(
    'exact',
    'Gaussian',
    'exact: a Gaussian chain with learned variances, solved around its pivots',
  ),
  'hybrid-jt': kind(
    'exact',
    'junction tree',
    'exact: the discrete part solved by a junction tree over the laws of the continuous nodes',
  ),
  'junction-tree': kind('exact', 'junction tree', 'exact: solved by a junction tree'),
  'nuisance-grid': kind('exact', 'exact grid', 'exact: a nuisance parameter integrated out on a grid'),
  'observed-tree': kind('exact', 'exact tree', 'exact: an observed tree solved by its exact likelihood'),
  'post-pass': kind('exact', 'exact', 'exact: reported in closed form after the particle run'),
  'fed-exact': kind(
    'exact',
    'fed exact',
    'fed an exact law: an input whose source ran exactly, with nothing observed below it here',
  ),
  discretised: kind(
    'sampled',
    'discretised',
    'from a DD calculation (discretised): the source network’s DD marginal, not exact',
  ),
  sampled: kind('sampled', 'sampled', 'sampled, with a sampling error'),
  unknown: kind('sampled', '', 'no report kind recorded'),
} satisfies Record<string, ComputationKind>;

/**
 * The same table, seen as open to any string. The constant itself keeps its exact keys through
 * `satisfies`, so that `COMPUTATION_KINDS.unknown` is checked by the compiler.
 */
const table: Record<string, ComputationKind> = COMPUTATION_KINDS;

/** Kinds that the engine itself calls exact. A newer engine can so add some that the table lacks. */
let engineExactKinds: ReadonlySet<string> = new Set();

/** Takes over the engine's own list, when it gives one. */
export function setEngineExactKinds(routeKinds: { exact?: readonly string[] } | null | undefined): void {
  // A new list replaces the old one and isn't added to it. An absent or empty list leaves the
  // earlier one in force.
  if (routeKinds?.exact?.length) engineExactKinds = new Set(routeKinds.exact);
}

export function computationClass(of: string): ComputationClass {
  return kindTexts(of).class;
}

export function kindTexts(of: string): ComputationKind {
  // `hasOwn` keeps inherited names such as 'constructor' from passing for kinds. The table comes
  // first, so an engine that listed 'sampled' as exact would not change its class.
  if (Object.hasOwn(table, of)) return table[of];
  // Doubt goes to the cautious side: an unrecognised kind counts as sampled, with an empty short
  // text.
  if (!engineExactKinds.has(of)) return COMPUTATION_KINDS.unknown;
  // The engine gives no wording, so the id itself is used: 'brand-new' reads "brand new" on a chip
  // and "exact: brand new" in a tip.
  const words = of.replaceAll('-', ' ');
  return kind('exact', words, `exact: ${words}`);
}

/** What really made the node: the engine's own check can put another kind in place of a claimed one. */
export function effectiveKind(entry: RoutingNode | null | undefined): string | undefined {
  // For an entry of kind 'closed' that is unlawed and has a vetoed kind 'sampled', the answer is
  // 'sampled'. Without the flag, or without a vetoed kind, the entry's own kind stands; without an
  // entry it is undefined.
  return (entry?.unlawed && entry.vetoed?.kind) || entry?.kind;
}

/** Whether more particles would change the node's figures. */
export function isSampledEntry(entry: RoutingNode | null | undefined): boolean {
  // An unlawed entry is left out whatever its kind. The `!` holds because the entry is known to
  // exist by then.
  return !!entry && !entry.unlawed && computationClass(effectiveKind(entry)!) === 'sampled';
}

/**
 * Not the opposite of `isSampledEntry`: a kind of class 'given' fails both tests. A missing entry
 * is read as 'unknown' and so isn't exact.
 */
export function isExactEntry(entry: RoutingNode | null | undefined): boolean {
  return computationClass(effectiveKind(entry) ?? 'unknown') === 'exact';
}
