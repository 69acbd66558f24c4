import {
  findDdBetweenParticleNetworks,
  findMixedJoinPassPairs,
} from '../../../common/document/crossNetworkPlan';
import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { isContinuousNode, isSimulationNode } from '../../../common/document/nodePredicates';
import {
  formatSignificant,
  formatStateLabel,
  intervalBoundaries,
} from '../../../common/document/stateIntervals';
import { counted } from '../../../common/text/countTexts';
import { planProblems } from '../../model/basis/canBePlanned';
import { findFindingEntry, findObservationEntry } from '../../model/cases/observationIndex';
import { networkById } from '../../model/document/modelLookUps';
import { incomingLinksOf } from '../../model/links/linkRoles';
import { isGeneratedNetwork } from '../../model/networks/generatedNetworks';
import { isExpressionTable } from '../../model/tables/compiledTables';
import { rangeText } from '../entries/entryChecks';
import { structuralEntryBounds } from '../entries/valueBounds';
import { knownOutside } from './knownOutside';
import { networkIndex } from './networkIndex';
import { type ModelProblem, onNode } from './problemTypes';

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

/** So much of a node's probability in a state without an end is worth a word. */
const MUCH = 0.1;

/**
 * Nodes with many values in a state without an end, where no more than the state is known: of a node with a typed table, and
 * to typed tables and choices below.
 */
export function checkOpenStates(model: Model): ModelProblem[] {
  return model.networks.flatMap((network) => {
    // Only its source can be given other states.
    if (isGeneratedNetwork(network)) return [];
    const place = { networkId: network.id, networkName: network.name || network.id };
    return network.nodes.flatMap((node): ModelProblem[] => {
      const { type, states = [] } = node.configuration;
      const open = states.filter((label) => intervalBoundaries([label], false).some(isEndless));
      if (!open.length || isSimulationNode(node) || !isContinuousNode(node)) return [];
      // A link passes the numbers themselves, and the node's own table is not used.
      const isTyped = !isExpressionTable(node) && !incomingLinksOf(model, network.id, node.id).length;
      if (!isTyped && !isReadByState(network, node)) return [];
      const shares = open.map((label) => ({ label, ...shareOfState(model, network.id, node.id, label) }));
      const { label, share, caseId } = shares.reduce((most, each) => (each.share > most.share ? each : most));
      if (share < MUCH) return [];
      const why = isTyped
        ? 'how far these values reach is a guess, on which all figures and formulas that read them rest'
        : 'tables and choices that go by it can’t tell the values in it apart';
      return [
        {
          code: 'node.open-state',
          severity: 'warning',
          message: `${model.dataSets.length > 1 ? `In “${caseId}” ` : ''}${Math.round(100 * share)} % of the probability lies in the state "${formatStateLabel(label, type === 'IntegerInterval')}", which has no end: ${why}. Give the node states that cover its values${isTyped ? ', or a distribution' : ''}.`,
          ...place,
          ...onNode(node),
          target: { kind: 'config' },
        },
      ];
    });
  });
}

/** Whether a table below goes by the node's state, or the choice of an expression. */
function isReadByState({ links, nodes }: Network, { id }: Node) {
  const readers = new Set(links.flatMap(({ parent, child }) => (parent === id ? [child] : [])));
  return nodes.some((node) => readers.has(node.id) && (!isExpressionTable(node) || choosesBy(node, id)));
}

function choosesBy({ configuration: { table } }: Node, parent: string) {
  return table?.type === 'Partitioned' && !!table.partitions?.includes(parent);
}

/** Nodes of whose law or formula the states hold only a part: as the results say, or the law itself before there are any. */
export function checkOutsideStates(model: Model): ModelProblem[] {
  return model.networks.flatMap((network) => {
    const place = { networkId: network.id, networkName: network.name || network.id };
    return network.nodes.flatMap((node): ModelProblem[] => {
      const shares = model.dataSets.map(
        ({ results }) =>
          findObservationEntry(results, network.id, node.id)?.summaryStatistics?.outsideStates ?? 0,
      );
      const share = Math.max(knownOutside(node), ...shares);
      const bounds = share > 0 && structuralEntryBounds(node);
      if (!bounds) return [];
      // It is that of the states of the parents in which it is greatest.
      const most = network.links.some(({ child }) => child === node.id) ? 'Up to ' : '';
      const closed = [
        ...(bounds.min === null ? [] : ['“−∞ start”']),
        ...(bounds.max === null ? [] : ['“+∞ end”']),
      ];
      return [
        {
          code: 'node.outside-states',
          severity: 'warning',
          message: `${most}${formatSignificant(100 * share, 2)} % of what this node’s law, formula or link gives lies outside of its states (${rangeText(bounds)}), so its figures are not those of the whole. Give it states that cover its values: tick ${closed.join(' or ')} under States, or add states.`,
          ...place,
          ...onNode(node),
          target: { kind: 'config' },
        },
      ];
    });
  });
}

function isEndless(bound: number) {
  return Math.abs(bound) === Infinity;
}

/** The most that any case gives to the state, and which one does; what was observed is known. */
function shareOfState({ dataSets }: Model, networkId: string, nodeId: string, label: string) {
  return dataSets
    .filter(({ observations }) => !findFindingEntry(observations, networkId, nodeId))
    .map(({ id: caseId, results }) => {
      const { resultValues = [] } = findObservationEntry(results, networkId, nodeId) ?? {};
      return { caseId, share: resultValues.find((value) => value.label === label)?.value ?? 0 };
    })
    .reduce((most, each) => (each.share > most.share ? each : most), { caseId: '', share: 0 });
}

/** Networks over time that are not ready to run, where no other problem says why. */
export function checkDynamicNetworks(model: Model, found: readonly ModelProblem[]): ModelProblem[] {
  const told = new Set(
    found.filter(({ severity }) => severity === 'error').map(({ networkId }) => networkId),
  );
  return model.networks
    .filter((network) => isDynamicNetwork(network) && network.nodes.length && !told.has(network.id))
    .flatMap((network) =>
      planProblems(model, network).map(({ message, nodeId }): ModelProblem => {
        const node = network.nodes.find(({ id }) => id === nodeId);
        return {
          code: 'dynamic.not-ready',
          severity: 'warning',
          message,
          networkId: network.id,
          networkName: network.name || network.id,
          ...(node && { ...onNode(node), target: { kind: 'npt' } }),
        };
      }),
    );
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
