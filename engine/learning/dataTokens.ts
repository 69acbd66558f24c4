import type { LearningConstruct, LearningKind, LearningSpec } from '../../common/document/learningTypes';
import type { FormulaCall } from '../../common/expressions/formula';
import type { CalculationGroup, ModelNode, Variable } from '../document/networkModel';
import { kindRules } from './kinds/kindTable';
import { networkWriter } from './networkWriter';

/** Longer texts are no expressions any more. */
const LONGEST = 900_000;
/** What a spec holds beside what is learned from. */
const BESIDE = new Set(['dataSource', 'leftOut', 'leftOutFactors', 'output', 'preset', 'elicitedFrom']);

/**
 * The data of one node as the argument of its call, so that the network still calculates without its learning analysis:
 * compact JSON whose quotes are single. Just a label where the data are too many for that.
 */
export function dataToken(kind: LearningKind, spec: LearningSpec, label: string): string {
  const own = Object.fromEntries(Object.entries(spec).filter(([key]) => !BESIDE.has(key)));
  const json = JSON.stringify({ kind, spec: own })
    .replaceAll('\\"', '\\u0022')
    .replaceAll("'", '\\u0027')
    .replaceAll('"', "'")
    .replaceAll('\\', '\\\\');
  return json.length > LONGEST ? label : json;
}

/** The learning analysis that a node's data stand for, where no other record of it is left. */
export async function constructInNodes({
  model,
  group,
  variables,
}: CalculationGroup): Promise<LearningConstruct | undefined> {
  for (const { node } of variables) {
    const { table } = node;
    const [expression] = table.kind === 'expressions' ? table.expressions : [];
    if (expression?.kind !== 'generated' || group.networks.length > 1) continue;
    const found =
      expression.call.name === 'TimeSeries'
        ? await seriesIn(node, expression.call, variables)
        : specOfCall(expression.call);
    if (!found) continue;
    const writer = networkWriter();
    (await kindRules(found.kind)).build(found.spec, writer);
    const { id } = model.networks[node.network];
    return { id: '', group: '', network: id, ...found, roles: writer.finish('').nodeRoles };
  }
  return undefined;
}

function specOfCall({ args: [first] }: FormulaCall): Pick<LearningConstruct, 'kind' | 'spec'> | undefined {
  if (first?.kind !== 'text' || !first.value.startsWith("{'kind'")) return undefined;
  return JSON.parse(first.value.replaceAll("'", '"'));
}

/** A series holds its data as named numbers, one row after another. */
async function seriesIn({ constants }: ModelNode, { args: [first] }: FormulaCall, variables: Variable[]) {
  if (first?.kind !== 'text') return undefined;
  const { specOfSeries } = await import('./kinds/timeSeries');
  const data = Array.from({ length: constants.size }, (_, i) => Number(constants.get(`d${i + 1}`)));
  const steps = variables.flatMap(({ node: { table } }) => {
    const [expression] = table.kind === 'expressions' ? table.expressions : [];
    const call = expression?.kind === 'generated' ? expression.call : undefined;
    return call?.name === 'SeriesForecast' && call.args[1]?.kind === 'number' ? [call.args[1].value] : [];
  });
  return { kind: 'timeSeries' as const, spec: specOfSeries(first.value, data, [...new Set(steps)]) };
}
