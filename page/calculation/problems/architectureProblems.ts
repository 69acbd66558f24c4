/*
 * Collects problems in how the networks of a model are linked: those from linksInsideBlocks, and a
 * warning where a long series that passes on single statistics ends in a tail statistic. The
 * second check takes chains and calculation groups from calcArchitecture, starts at the last
 * network of a long chain and looks one link further. A chain gives at most one warning.
 */
import type { Case, Model, Network } from '../../../common/document/documentTypes';
import { networkById } from '../../model/document/modelLookUps';
import { linksInsideBlocks } from '../../rules/problems/linksInsideBlocks';
import type { ModelProblem } from '../../rules/problems/modelProblems';
import type { CalcArchitecture } from '../architecture/architectureTypes';
import { calcArchitecture } from '../architecture/calcArchitecture';

/** So many networks in series before a single value passed at each step is worth a word. */
const LONG_SERIES = 5;
/**
 * Looked for as plain, case-sensitive parts of an expression. The bracket in the last one keeps
 * the bare word "percentile", as in a node's name, from counting.
 */
const TAIL_STATISTICS = ['valueAtRisk', 'condValueAtRisk', 'percentile('];

/** Ways in which the model's networks are linked that cannot be calculated, or mislead. */
export function architectureProblems(
  model: Model,
  particle: boolean,
  activeCase?: Case | null,
): ModelProblem[] {
  if (!model.links?.length) return [];
  const architecture = calcArchitecture(model, particle, activeCase);
  return [...linksInsideBlocks(model, particle), ...tailsOfStatisticSeries(model, architecture)];
}

/** A percentile far out says little when every stage before it started from a single value. */
function tailsOfStatisticSeries(model: Model, { chains, plan }: CalcArchitecture): ModelProblem[] {
  const series = chains.filter(
    ({ mechanism, networkNames }) => mechanism === 'statistic' && networkNames.length >= LONG_SERIES,
  );
  return series.flatMap(({ networkNames, linkType }) => {
    // Chains carry names, so the network is found by its name, or by its id if it has none. Where
    // two share a name, the later one in the model is taken.
    const last = model.networks.findLast(({ id, name }) => (name || id) === networkNames.at(-1));
    if (!last) return [];
    const fed = (model.links ?? [])
      .filter(({ sourceNetwork }) => sourceNetwork === last.id)
      .map(({ targetNetwork }) => targetNetwork);
    // A fed network that is joined with others stands for its whole group, so a tail read in
    // another member of that group counts too.
    const blocks = plan.groups.filter(
      ({ joined, networkIds }) => joined && networkIds.some((id) => fed.includes(id)),
    );
    // The order decides which network the warning names: the end of the chain, then what it feeds,
    // then the members of joined groups. An id may occur twice without effect, as the search stops
    // at the first match.
    const candidates = [last.id, ...fed, ...blocks.flatMap(({ networkIds }) => networkIds)];
    const found = candidates
      .map((id) => networkById(model, id))
      .find((network) => network && readsTail(network));
    if (!found) return [];
    const networkName = found.name || found.id;
    return {
      code: 'arch.statistic-chain-to-tail',
      severity: 'warning',
      message: `${networkName} reads a tail statistic fed by ${networkNames.length} networks in series that pass a ${linkType.toLowerCase()} at each step: each stage started from a single value, so the tail is formed without the uncertainty of the earlier stages.`,
      networkId: found.id,
      networkName,
    };
  });
}

function readsTail({ nodes }: Network): boolean {
  return nodes.some(({ configuration }) =>
    configuration.table?.expressions?.some((text) => TAIL_STATISTICS.some((name) => text?.includes(name))),
  );
}
