import {
  findDdBetweenParticleNetworks,
  findMixedJoinPassPairs,
} from '../../../common/document/crossNetworkPlan';
import type { Model } from '../../../common/document/documentTypes';
import { isSimulationNode } from '../../../common/document/nodePredicates';
import { counted } from '../../../common/text/countTexts';
import { networkById } from '../../model/store/storeModelHelpers';
import { networkIndex } from './networkIndex';
import type { ModelProblem } from './problemTypes';

/** An entropy error above this many times its target is worth a word. */
const MISSED_BY = 2;

/** Simulation nodes that dynamic discretisation left coarser than asked, by case and network. */
export function checkDdConvergence(model: Model): ModelProblem[] {
  return model.dataSets.flatMap(({ id: caseId, engine, results }) => {
    if (!engine || engine === 'particle') return [];
    const ratios = new Map<string, number[]>();
    for (const { network: networkId = model.networks[0]?.id, node: nodeId, summaryStatistics } of results) {
      const error = summaryStatistics?.entropyError;
      if (error === undefined || !(error >= 0)) continue;
      const network = networkById(model, networkId);
      const node = network && networkIndex(network).nodeById.get(nodeId);
      if (!node || !isSimulationNode(node)) continue;
      const target =
        node.configuration.simulationConvergence ??
        network.settings?.convergence ??
        model.settings?.convergence ??
        0.01;
      if (target > 0 && error > MISSED_BY * target)
        ratios.set(network.id, [...(ratios.get(network.id) ?? []), error / target]);
    }
    return [...ratios].map(([networkId, missed]): ModelProblem => {
      const worst = Math.max(...missed);
      const ratio = worst < 10 ? worst.toFixed(1) : Math.round(worst);
      return {
        code: 'dd.convergence-missed',
        severity: 'warning',
        message: `Dynamic Discretisation didn't reach the convergence target for case “${caseId}”: ${counted(missed.length, 'simulation node')} hit the iteration/state limit with an entropy error above ~2× the target (worst ≈${ratio}× target). Results are usable but coarser than requested.`,
        networkId,
        networkName: networkById(model, networkId)!.name || networkId,
      };
    });
  });
}

/** Pairs of networks of which some links join them and others don't. */
export function checkMixedJoinPass(model: Model, particle: boolean): ModelProblem[] {
  return findMixedJoinPassPairs(model, particle).map((pair) => {
    const { resolution, aName, bNet, bName, joinCount, passCount, links, unifyType } = pair;
    const joins = counted(joinCount, 'combining (plain Marginals) link');
    const head = `Networks “${aName}” and “${bName}” are connected by ${joins} and`;
    const message =
      resolution === 'separate'
        ? `${head} ${counted(passCount, 'statistic/one-way link')}. A statistic link makes the pair a boundary: the two networks are calculated separately, the statistic is a constant from the finished source, and the plain link feeds its input forward particle for particle (no backward flow into “${aName}”).`
        : `${head} ${counted(passCount, 'one-way link')}. The plain link folds the pair into one joint calculation, so the one-way link is part of that joint too (its “no backward flow” does not apply). Make every link one-way if the pair should stay separate.`;
    const label = 'Make all links one-way (Marginals)';
    return {
      code: 'link.mixed-join-pass',
      severity: 'warning',
      message,
      networkId: bNet,
      networkName: bName,
      target: { kind: 'link' },
      ...(unifyType && { fix: { kind: 'unify-cross-links', label, type: unifyType, links } }),
    };
  });
}

/** Networks on dynamic discretisation that stand between networks of particles. */
export function checkDdCorrelationBreak(model: Model, particle: boolean): ModelProblem[] {
  return findDdBetweenParticleNetworks(model, particle).map((found) => {
    const { netId, netName, upstreamNames, downstreamNames } = found;
    const [upstream, downstream] = [upstreamNames, downstreamNames].map((names) =>
      names.map((name) => `“${name}”`).join(', '),
    );
    return {
      code: 'link.dd-correlation-break',
      severity: 'warning',
      message: `“${netName}” runs on Dynamic Discretisation between particle networks (fed by ${upstream}, feeding ${downstream}). A DD network carries no particles, so any correlation that reaches it from upstream is lost on the far side — the downstream networks receive its marginal, drawn independently. Run it on TRAVEX too if the correlation matters.`,
      networkId: netId,
      networkName: netName,
    };
  });
}
