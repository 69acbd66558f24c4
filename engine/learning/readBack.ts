import type { Observation } from '../../common/document/documentTypes';
import type { BetaBinomialSpec, CountBound } from '../../common/document/learningTypes';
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
  const expressions = new Map(
    (network?.nodes ?? [])
      .filter(({ id }) => !members?.length || inside.has(id))
      .map(({ id, configuration }) => [id, configuration?.table?.expressions?.[0] ?? '']),
  );
  const found = new Map(
    (observations ?? [])
      .filter((each) => !each.network || each.network === network?.id)
      .map(({ node, entries }) => [node, entries[0]]),
  );
  const ids = dataIdsOf(own);
  const rows = (own.rows ?? []).map((row, i) => {
    const id = ids[i];
    const trials = countOf(`n_${id}`, { expressions, found });
    const successes = countOf(`x_${id}`, { expressions, found });
    if (!trials && !successes) {
      const each = [...expressions.keys()].filter((node) => node.startsWith(`y_${id}_`));
      if (!each.length) return row;
      return {
        ...row,
        n: each.length,
        x: each.filter((node) => Number(found.get(node)?.value) === 1).length,
      };
    }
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
  found: ReadonlyMap<string, Observation['entries'][number]>;
}

function countOf(
  node: string,
  { expressions, found }: Nodes,
): { count: number; bound?: CountBound } | undefined {
  const expression = expressions.get(node);
  if (expression === undefined) return undefined;
  const entry = found.get(node);
  if (entry?.censoring?.min !== undefined || entry?.censoring?.max !== undefined) {
    const { min = 0, max } = entry.censoring;
    return { count: 0, bound: { min: Number(min), ...(max !== undefined && { max: Number(max) }) } };
  }
  const count = Number(entry?.value);
  if (entry && String(entry.value).trim() && Number.isFinite(count)) return { count };
  const call = parseExpressionCall(expression);
  if (call?.token !== 'Uniform') return undefined;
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
  const args = own && splitTopLevelArguments(own[1].slice(5, own[1].lastIndexOf(')')));
  if (!args || !isNumericList(args)) return { priorParam, priorTreatment: 'fixed' };
  const [alpha, beta] = args.map(Number);
  if (priorParam === 'meanConc' || priorParam === 'meanSpread') {
    const concentration = alpha + beta;
    return { priorParam: 'meanConc', priorTreatment: 'fixed', mean: alpha / concentration, concentration };
  }
  return { priorParam: 'ab', priorTreatment: 'fixed', alpha, beta };
}
