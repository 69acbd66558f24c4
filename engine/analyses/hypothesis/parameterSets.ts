import { entryOf } from '../../../common/document/entryOf';
import type { GlmSpec, LearningConstruct } from '../../../common/document/learningTypes';
import { isNewGroupParameter } from '../../../common/learning/groupIds';
import { coefficientId, regressionTerms } from '../../../common/learning/regressionTerms';
import type { ModelNetwork, ModelNode } from '../../document/networkModel';
import { suffixesOf } from '../../learning/regression/equations';
import { designOf, type Term } from '../../learning/regression/regressionDesign';
import { inclusionPrior } from '../../learning/regression/selection';

/** Parameters that can be compared with one another. */
export interface ParameterSet {
  id: string;
  label: string;
  nodes: ModelNode[];
  /** Each is also held against 0. */
  signTest?: true;
  /** So many of its first nodes are intercepts, which are held against 0 only when asked. */
  intercepts?: number;
  /** Node id → what is said of it beside the others; by default its name. */
  labels?: Map<string, string>;
}

/** The sets of parameters that a learned network offers, the one people ask about first. */
export function parameterSetsOf(
  { kind, spec, roles = {} }: LearningConstruct,
  network: ModelNetwork,
): ParameterSet[] {
  if (kind === 'glm') return regressionSets(spec as GlmSpec, network);
  const isShare = ({ id }: ModelNode) =>
    kind === 'multinomial' &&
    id.startsWith('p_') &&
    entryOf(roles, id)?.role === 'transform' &&
    !entryOf(roles, id)?.working;
  const nodes = network.nodes.filter(
    (node) =>
      (isShare(node) || entryOf(roles, node.id)?.role === 'parameter') && !isNewGroupParameter(node, roles),
  );
  // "life (Pump A)" and "life (Pump B)" are one quantity of two groups, as "cor_a_b" and "cor_a_c" are of two pairs.
  const partsOf = ({ id, name }: ModelNode) => /^(.*) \((.*)\)$/.exec(entryOf(roles, id)?.name ?? name) ?? [];
  const stemOf = (node: ModelNode) => partsOf(node)[1];
  const prefixOf = ({ id }: ModelNode) => id.split('_')[0];
  const sets = new Map<string, ParameterSet>();
  for (const node of nodes) {
    const stem = stemOf(node);
    const prefix = prefixOf(node);
    const shared = (of: (other: ModelNode) => string | undefined, own: string | undefined) =>
      own !== undefined && nodes.some((other) => other !== node && of(other) === own);
    const [id, label] = shared(stemOf, stem)
      ? [stem!, stem!]
      : shared(prefixOf, prefix)
        ? [prefix, LABELS[prefix] ?? node.name]
        : [node.id, node.name];
    const signTest = kind === 'multiResponse' && prefix === 'b';
    const set = sets.get(id) ?? { id, label, nodes: [], ...(signTest && { signTest }) };
    set.nodes.push(node);
    // The set has the name that they share.
    if (id === stem) set.labels = (set.labels ?? new Map()).set(node.id, partsOf(node)[2]);
    sets.set(id, set);
  }
  return [...sets.values()].sort((a, b) => Number(b.nodes.length > 1) - Number(a.nodes.length > 1));
}

const LABELS: Record<string, string> = {
  p: 'Shares',
  mu: 'Means',
  sd: 'Spreads',
  cor: 'Correlations',
  l: 'Loadings',
  unique: 'Own spreads',
  communality: 'Explained shares',
  b0: 'Intercepts',
  b: 'Effects',
  sigma: 'Residual spreads',
  weight: 'Shares of the classes',
};

/** How likely each regressor was to belong before the data, by node; nothing where all of them do. */
export function inclusionChances(spec: GlmSpec): Map<string, number> | undefined {
  if (!spec.selection) return undefined;
  const { terms, equations } = regressionTerms(spec);
  const slopes = terms.filter(({ kind }) => kind === 'slope');
  return new Map(
    equations.flatMap((equation) =>
      slopes.map((term): [string, number] => [coefficientId(term, equation), inclusionPrior(spec)]),
    ),
  );
}

function regressionSets(spec: GlmSpec, network: ModelNetwork): ParameterSet[] {
  const design = designOf(spec);
  const suffixes = suffixesOf(design);
  const nodesOf = (terms: Term[]) =>
    suffixes.flatMap((suffix) =>
      terms.flatMap(({ id }) => network.nodes[network.positions.get(`${id}${suffix}`) ?? -1] ?? []),
    );
  const intercepts = nodesOf(design.terms.filter(({ kind }) => kind === 'intercept'));
  const slopes = design.terms.filter(({ kind }) => kind === 'slope');
  const coefficients: ParameterSet = {
    id: 'coefficients',
    label: 'Coefficients',
    nodes: [...intercepts, ...nodesOf(slopes)],
    signTest: true,
    intercepts: intercepts.length,
  };
  const factors = new Map<string, Term[]>();
  for (const term of design.terms) {
    if (term.kind !== 'level' || term.slopeOf !== undefined || term.factor === undefined) continue;
    factors.set(term.factor, [...(factors.get(term.factor) ?? []), term]);
  }
  const effects = [...factors].map(([factor, terms]): ParameterSet => {
    return { id: `factor:${factor}`, label: `Effects of ${factor}`, nodes: nodesOf(terms), signTest: true };
  });
  return [coefficients, ...effects].filter(({ nodes }) => nodes.length);
}
