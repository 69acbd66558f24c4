/*
 * Rebuilds the counts and the prior of a Beta-binomial specification from the nodes of its
 * network. `readNetwork` gathers each node's first expression and its finding; `countOf` then
 * settles the count of a node and `priorOf` the prior. Names tie it together: the ids from
 * `dataIdsOf` run in step with the rows, and a row for which no node is found stays as the
 * specification has it.
 */
import type { BetaBinomialSpec, CountBound } from '../../common/document/learningTypes';
import { readFinding } from '../../common/document/readFinding';
import {
  isNumericList,
  parseExpressionCall,
  splitTopLevelArguments,
} from '../../common/expressions/expressionCall';
import type { NetworkReadBack, ReadRequest } from '../../common/routes/learningRouteTypes';
import { Refusal } from '../work/refusal';
import { dataIdsOf } from './kinds/betaBinomial';
import { specOf } from './kinds/kindTable';

/** Counts and prior as the nodes of a network have them now, where a user may have changed them. */
export function readNetwork({
  construct,
  spec,
  network,
  members,
  observations,
}: ReadRequest): NetworkReadBack {
  if (construct !== 'betaBinomial')
    throw new Refusal('Only networks of successes among trials are read back.');
  const own = specOf(spec) as BetaBinomialSpec;
  const inside = new Set(members);
  // An empty or absent list of members lets in every node of the network.
  const nodes = new Map(
    (network?.nodes ?? [])
      .filter(({ id }) => !members?.length || inside.has(id))
      .map((node) => [node.id, node]),
  );
  const expressions = new Map(
    [...nodes].map(([id, { configuration }]) => [id, configuration.table?.expressions?.[0] ?? '']),
  );
  const found = new Map(
    (observations ?? []).flatMap((each) => {
      const node = !each.network || each.network === network?.id ? nodes.get(each.node) : undefined;
      const finding = node && readFinding(node, each);
      return finding ? [[each.node, finding] as const] : [];
    }),
  );
  const ids = dataIdsOf(own);
  const rows = (own.rows ?? []).map((row, i) => {
    const id = ids[i];
    const trials = countOf(`n_${id}`, { expressions, found });
    const successes = countOf(`x_${id}`, { expressions, found });
    // Without counts from `n_` and `x_` nodes, a row may stand as one node per trial: three `y_`
    // nodes found to be 1, 0 and 1 give n = 3 and x = 2.
    if (!trials && !successes) {
      const each = [...expressions.keys()].filter((node) => node.startsWith(`y_${id}_`));
      if (!each.length) return row;
      return {
        ...row,
        n: each.length,
        x: each.filter((node) => countOf(node, { expressions, found })?.count === 1).length,
      };
    }
    // The old bounds are taken off first, or a count that is now certain would keep the range it
    // had.
    const { nBound: _, xBound: __, ...others } = row;
    return {
      ...others,
      ...(trials && { n: trials.count, ...(trials.bound && { nBound: trials.bound }) }),
      ...(successes && { x: successes.count, ...(successes.bound && { xBound: successes.bound }) }),
    };
  });
  return { rows, prior: priorOf(own, expressions) };
}

interface Nodes {
  expressions: ReadonlyMap<string, string>;
  found: ReadonlyMap<string, ReturnType<typeof readFinding>>;
}

function countOf(
  node: string,
  { expressions, found }: Nodes,
): { count: number; bound?: CountBound } | undefined {
  const expression = expressions.get(node);
  if (expression === undefined) return undefined;
  // A finding outranks the node's own expression. A range gives a count of 0 beside its bound,
  // whose lower end is 0 where none is given.
  const finding = found.get(node);
  if (finding?.kind === 'value') return { count: finding.value };
  if (finding?.kind === 'range') {
    const { min = 0, max } = finding;
    return { count: 0, bound: { min, ...(max !== undefined && { max }) } };
  }
  const call = parseExpressionCall(expression);
  if (call?.token !== 'Uniform') return undefined;
  // Uniform(3, 7) is read as a count known only to lie from 3 to 7.
  const [min, max] = call.args.map(Number);
  return { count: 0, bound: { min, max } };
}

const HYPERS: [node: string, member: keyof BetaBinomialSpec][] = [
  ['alpha', 'alphaPrior'],
  ['beta', 'betaPrior'],
  ['mu', 'meanPrior'],
  ['kappa', 'concentrationPrior'],
  ['s', 'spreadPrior'],
];

function priorOf(
  { parameter, priorParam, splitBy }: BetaBinomialSpec,
  expressions: ReadonlyMap<string, string>,
): NetworkReadBack['prior'] {
  // Each population has its own, with the same prior.
  const ids = [...expressions.keys()];
  const nodeOf = (node: string) =>
    splitBy?.length ? ids.find((id) => id.startsWith(`${node}_`)) : ids.find((id) => id === node);
  const learned = HYPERS.flatMap(([node, member]) => {
    const id = nodeOf(node);
    return id === undefined ? [] : [{ node, member, law: expressions.get(id) }];
  });
  if (learned.length) {
    // The hyperparameters that are present show the form: `alpha` means 'ab', `s` means
    // 'meanSpread', and otherwise it is 'meanConc'.
    const has = (sought: string) => learned.some(({ node }) => node === sought);
    return {
      priorParam: has('alpha') ? 'ab' : has('s') ? 'meanSpread' : 'meanConc',
      priorTreatment: 'learned',
      ...Object.fromEntries(learned.map(({ member, law }) => [member, law])),
    };
  }
  const name = parameter?.trim() || 'p';
  const own = [...expressions].find(
    ([id, text]) => (id === name || id.startsWith(`${name}_`)) && /^Beta\(/.test(text),
  );
  // Cuts off the five characters of `Beta(` and everything from the last closing bracket on.
  const args = own && splitTopLevelArguments(own[1].slice(5, own[1].lastIndexOf(')')));
  if (!args || !isNumericList(args)) return { priorParam, priorTreatment: 'fixed' };
  const [alpha, beta] = args.map(Number);
  if (priorParam === 'meanConc' || priorParam === 'meanSpread') {
    // Beta(2, 6) has concentration 8 and mean 0.25. A prior specified by its spread comes back by
    // concentration, which the two numbers yield directly.
    const concentration = alpha + beta;
    return { priorParam: 'meanConc', priorTreatment: 'fixed', mean: alpha / concentration, concentration };
  }
  return { priorParam: 'ab', priorTreatment: 'fixed', alpha, beta };
}
