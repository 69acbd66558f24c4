/*
 * Builds the record that stands beside one network's results. One part reads the solved group: its
 * draws, its evidence and the route by which its nodes were calculated. The other reads the widths
 * that the climb collected, and tells the precision reached and the attempts that led there. A
 * group can span several networks, so evidence and effective size are those of the whole group,
 * while surprises, learning and nodes are narrowed to the network asked for.
 */
import type { NetworkDiagnostics, RoutingNode, RoutingRecord } from '../../common/document/resultTypes';
import type { ParticlePrior } from '../../common/routes/calculationTypes';
import type { EngineModel, ModelNetwork } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { effectiveSize, errorWithoutParts, PARTS } from '../results/errors';
import { type Climb, isSpent, type NetworkWidth } from './climb';
import { routingComponents } from './routingComponents';
import type { Solved } from './solveInStages';

/** How many independent runs tell the errors of a group's figures. */
export function replicatesBehind({ answer, doubts }: Solved): number {
  // Without draws, the errors come from solving again with each part of the runs left out, so the
  // parts count as runs. With neither, 1 stands for no error told.
  return answer.draws?.replicates ?? (doubts ? PARTS : 1);
}

/** What is told of one network's calculation, beside its results. */
export function networkDiagnostics(
  solved: Solved,
  network: ModelNetwork,
  priors: readonly ParticlePrior[] = [],
): NetworkDiagnostics {
  const { task, answer, doubts } = solved;
  const { group, setting, count } = task;
  const { model } = group;
  const { logEvidence, draws } = answer;
  const possible = logEvidence > -Infinity;
  // The parts are compared with `doubts.whole`, not with the answer itself: both were solved with
  // the same reduced number of draws, so what differs is the runs left out.
  const [still, ...moved] = doubts ? [doubts.whole, ...doubts.without] : [solved];
  const readError = possible
    ? errorWithoutParts(
        still.answer.logEvidence,
        moved.map((each) => each.answer.logEvidence),
      )
    : 0;
  // Evidence computed exactly from laws that themselves have an error is not exact.
  const exactEvidence = answer.exactEvidence && !readError;
  const found = group.variables.some(({ as }) => as.some((node) => setting.findings.has(nodeKey(node))));
  const { seed, calculationMode } = model.settings.particle;
  const replicates = replicatesBehind(solved);
  // Networks that were calculated as one each tell of their own findings.
  const told = Object.entries(answer.diagnostics?.observationSurprise ?? {});
  // Stays 0 when nothing was told, which spreads to nothing below. An empty object does spread,
  // and so replaces surprises that belong only to other networks of the group.
  const surprise = told.length && Object.fromEntries(told.filter(([id]) => network.positions.has(id)));
  // The order matters: later entries override what `answer.diagnostics` brings. Independent errors
  // of the evidence add in squares: 0.03 and 0.04 give 0.05.
  return {
    particles: draws?.count ?? count,
    ess: draws ? effectiveSize(draws) : count,
    ...((draws || doubts) && { replicates, errorDf: replicates - 1 }),
    accuracy: draws || doubts ? 'fixed' : 'exact',
    seed,
    ...answer.diagnostics,
    ...(surprise && { observationSurprise: surprise }),
    ...((found || answer.learning || !possible) && { logEvidence: possible ? logEvidence : undefined }),
    logEvidenceExact: exactEvidence,
    evidence: {
      ...(possible && { log: logEvidence }),
      ...(exactEvidence && { se: 0, exact: true }),
      ...(!possible && { impossible: true }),
      ...answer.diagnostics?.evidence,
      ...(readError > 0 && { se: Math.hypot(answer.diagnostics?.evidence?.se ?? 0, readError) }),
    },
    calculationMode,
    routing: routingOf({ task, answer }, network, priors),
  };
}

/** How precise the network came out, and how the run got there. */
export function precisionOf(
  { settings }: EngineModel,
  network: string,
  width: NetworkWidth | undefined,
  climb: Climb | undefined,
): NetworkDiagnostics {
  if (!width?.sampled) return {};
  const { relCi, relSe, requiredCi = 0, lastingCi } = width;
  const { targetSe } = settings.particle;
  // A required node can miss the target though the network meets it. With a target of 0.05, a
  // `relCi` of 0.065 is declined if 0.06 of it lasts (0.065 ≤ 1.1 × 0.06), but is a ceiling if
  // 0.04 does.
  const met = !!targetSe && Math.max(relCi, requiredCi) <= targetSe;
  const attempts =
    climb?.attempts.flatMap((widths) => widths.filter((each) => each.network === network)) ?? [];
  return {
    relCi,
    relSe,
    ...(targetSe && {
      targetSe,
      accuracy: met ? 'met' : isSpent(relCi, lastingCi, targetSe) ? 'declined' : 'ceiling',
    }),
    ...(attempts.length && {
      attempts: attempts.map((each) => ({
        particles: each.particles,
        relCi: each.relCi,
        ...(each.requiredCi !== undefined && { requiredCi: each.requiredCi }),
      })),
    }),
  };
}

function routingOf(
  { task, answer }: Solved,
  network: ModelNetwork,
  priors: readonly ParticlePrior[],
): RoutingRecord {
  const { group } = task;
  const brought = new Set(priors.flatMap((prior) => (prior.network === network.id ? prior.nodes : [])));
  const { mode, route, decisions = [], variables } = answer;
  const learning = (answer.learning ?? []).filter(
    ({ node }) => node === network.id || network.positions.has(node),
  );
  const names = group.group.networks.map((each) => group.model.networks[each].id);
  const nodes = network.nodes.flatMap((node): [string, RoutingNode][] => {
    // The answer's variables stand in the order of the group's, so one index serves both.
    const index = group.positions.get(nodeKey(node))!;
    const found = variables[index]?.routing;
    if (!found) return [];
    const routing =
      found.kind === 'fed' && brought.has(node.id) ? { ...found, kind: 'particle-prior' } : found;
    // Nodes that share a variable share its routing; `as` names the node that heads it.
    const head = group.variables[index].node;
    return [[node.id, { ...routing, ...(head.id !== node.id && { as: head.id }) }]];
  });
  return {
    mode,
    route,
    network: names.join(' + '),
    ...(mode === 'islands' && { components: routingComponents(task, answer, network.index) }),
    nodes: Object.fromEntries(nodes),
    decisions,
    calculationMode: group.model.settings.particle.calculationMode,
    ...(learning.length && { learning }),
  };
}
