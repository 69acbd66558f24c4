/*
 * Turns a group's task into marginals, a log evidence and joint draws. Certain variables are
 * answered straight from what is known, islands with an exact solution come next, and sampleGroup
 * draws what is left, given the draws that the islands supply. If nothing stays open, the answer
 * holds two functions that draw on demand; otherwise it holds the sampled draws, with figures on
 * how they were made. The evidence of both parts is added, as both are logarithms.
 */
import type { NetworkDiagnostics, SummaryStatistics } from '../../common/document/resultTypes';
import type {
  Feed,
  GroupAnswer,
  GroupTask,
  Marginal,
  SolverContext,
  VariableAnswer,
} from '../document/groupAnswer';
import type { Variable } from '../document/networkModel';
import { LEAST_OUTSIDE } from '../expressions/outsideStates';
import { requireMemory } from '../work/memory';
import { samplingWithTables } from './calculatedParents';
import { exactIslands } from './islands';
import { missingMoments } from './missingMoments';
import { drawInOneRun, type SampledGroup, sampleGroup, sizesOf } from './replicates';
import { isFound, readsPlace } from './sampling';

/**
 * Solves a group by joint draws of all its variables. Parts that nothing sampled tells anything about are solved
 * exactly, if the settings don't forbid it.
 */
export async function solveParticles(task: GroupTask, context: SolverContext): Promise<GroupAnswer> {
  const { group, count, feeds } = task;
  const { stop } = context;
  const { variables } = group;
  const names = group.group.networks.map((network) => `“${group.model.networks[network].name}”`).join(', ');
  // Each draw has its value and, while it is made, about as much again.
  requireMemory(
    2 * 8 * count * variables.length,
    context.memoryLimit,
    `The size of ${count.toLocaleString('en')} particles of ${names}`,
  );
  const sampling = samplingWithTables(task);
  const { known } = sampling;
  // A finding known to be impossible ends the work before a single draw is made, so its zero
  // evidence counts as exact.
  if (known.some((each) => each.impossible)) return impossible(true);
  // With 'sampled' there are no islands, and each `islands?.` below falls back to sampling what
  // isn't certain.
  const exact = group.model.settings.particle.calculationMode !== 'sampled';
  const islands = exact ? exactIslands(task, sampling, context) : undefined;
  if (islands?.logEvidence === -Infinity) return impossible(true);

  // One entry for each position in `variables`, which must equal `variable.index`, as `known` and
  // `answers` are looked up by either. An entry left undefined still has to be sampled.
  const answers = variables.map((variable, index): VariableAnswer | undefined => {
    const certain = known[index].set ?? known[index].value;
    if (certain === undefined) return islands?.answers.get(index);
    return { marginal: certainMarginal(variable, certain), routing: { kind: 'observed' } };
  });
  const route = islands?.routes.join(', ') ?? '';
  // Such findings are as probable as the share of the draws in which they are true.
  const choosesDraws = variables.some(({ index }) => feeds.get(index)?.draws && isFound(known[index]));
  // A state that was found still holds many numbers, of which some may explain another finding better.
  const choosesNumbers =
    !islands?.complete &&
    variables.some((variable) => isFound(known[variable.index]) && readsPlace(group, variable));
  // Exact answers suffice only if no finding's probability has to be counted from draws and no
  // found state holds numbers that matter further. A single open entry in `answers` sends the
  // group on to sampling.
  if (islands && !choosesDraws && !choosesNumbers && answers.every((answer) => answer !== undefined)) {
    // Findings that are left have no uncertain parents, so they weigh the same in every draw.
    const left = islands.complete
      ? undefined
      : await sampleGroup({ ...task, count: 1 }, context, islands.draw(1));
    // The single draw gives the factor of the findings that are left: -1.2 from the islands and
    // -0.5 from it make -1.7 below, the logarithm of the product.
    if (left?.logEvidence === -Infinity) return impossible(true);
    return {
      variables: answers,
      logEvidence: islands.logEvidence + (left?.logEvidence ?? 0),
      exactEvidence: true,
      drawJointly: (size) => drawInOneRun(task, size, islands.draw(size), { stop, even: true }),
      // The number of rows is `replicates * size`, as sizesOf splits `wanted`. The islands get the
      // same two numbers, so that their columns fit the run.
      drawWeighed(wanted) {
        const { replicates, size } = sizesOf(wanted);
        return drawInOneRun(task, replicates * size, islands.draw(size, replicates), { stop, even: false });
      },
      mode: 'whole',
      route,
    };
  }
  const { replicates, size } = sizesOf(count);
  const sampled = await sampleGroup(
    task,
    context,
    islands?.draw(size, replicates) ?? { variables: new Set(), columns: [] },
  );
  const { sourceDraws } = sampled;
  // Sampling gave the findings no weight, which doesn't prove them impossible, so the evidence
  // isn't marked as exact. `sourceDraws` is set to 0 only where it was counted at all.
  if (sampled.logEvidence === -Infinity)
    return { ...impossible(false), ...(sourceDraws !== undefined && { sourceDraws: 0 }) };
  const tempered = temperedFigures(sampled);
  const infinite = missingMoments(sampling, answers, sampled.draws);
  return {
    variables: variables.map(({ index }): VariableAnswer => {
      // `built` is spread last into the routing, so its fields win over the kind that the feed
      // gives. `decision` is taken out, as decisions are gathered in one list for the whole
      // answer.
      const { decision: _, outsideStates = 0, ...built } = sampled.built.get(index) ?? {};
      const routing = { kind: fedKind(feeds.get(index)) ?? 'sampled', ...built };
      const isCut = outsideStates >= LEAST_OUTSIDE && !isFound(known[index]);
      const statistics = {
        ...tempered.get(index),
        ...infinite.get(index),
        ...(isCut && { outsideStates }),
      };
      // A certain or exact answer replaces the sampled one along with its routing and statistics.
      return answers[index] ?? { marginal: { kind: 'draws' }, routing, statistics };
    }),
    logEvidence: sampled.logEvidence + (islands?.logEvidence ?? 0),
    exactEvidence: sampled.certain,
    draws: sampled.draws,
    sourceDraws,
    sourcesFound: sampled.sourcesFound,
    mode: islands?.answers.size ? 'islands' : 'sampled',
    route: route ? `${route}, sampling` : 'sampling',
    decisions: [...sampled.built.values()].flatMap(({ decision }) => decision ?? []),
    diagnostics: diagnosticsOf(task, sampled),
  };
}

/**
 * Undefined without a feed, so that the caller's `??` can fall back to 'sampled'.
 */
function fedKind(feed: Feed | undefined) {
  return feed && (feed.marginal.kind === 'bins' ? 'discretised' : 'fed');
}

function impossible(exactEvidence: boolean): GroupAnswer {
  return { variables: [], logEvidence: -Infinity, exactEvidence, mode: 'sampled', route: 'sampling' };
}

/**
 * A known state gets all the weight: state 1 of three gives the shares 0, 1, 0.
 */
function certainMarginal({ node: { states } }: Variable, value: number): Marginal {
  if (!states) return { kind: 'value', value };
  return { kind: 'states', shares: Float64Array.from(states.labels, (_, state) => Number(state === value)) };
}

/** How alive the draws still are that were led step by step to their findings. */
function temperedFigures({ plan, moved, draws }: SampledGroup): Map<number, SummaryStatistics> {
  // Filled in the order of the steps: one without noise looks up the figures of what it reads, and
  // finds only those set before it.
  const figures = new Map<number, SummaryStatistics>();
  plan.blocks.forEach((steps, i) => {
    const moveFraction = moved[i];
    if (moveFraction === undefined) return;
    for (const { variable, reads, noises, apart } of steps) {
      const column = draws.columns[variable.index];
      // Whole numbers come again without being copies.
      const continuous = !variable.node.states && column.some((value) => Math.abs(value % 1) > 0);
      // 250 different values in 1000 draws give 0.25. Infinity means that no fraction can be told,
      // and is left out of the result. For a step without noise, 0.1 of its own against 0.4 as the
      // least of what it reads becomes 0.4.
      let distinct = continuous ? new Set(column).size / draws.count : Infinity;
      // So does the limit of a formula, whose copies are those of what it reads.
      if (!noises && !apart)
        distinct = Math.max(
          distinct,
          Math.min(...reads.map((each) => figures.get(each)?.distinctFraction ?? Infinity)),
        );
      figures.set(variable.index, {
        moveFraction,
        ...(distinct < Infinity && { distinctFraction: distinct }),
      });
    }
  });
  return figures;
}

function diagnosticsOf({ group }: GroupTask, sampled: SampledGroup): NetworkDiagnostics {
  const { plan, error, ladderSteps, refilled } = sampled;
  // The tolerance reported is that of the first network, whatever others in the group have.
  const [network] = group.group.networks;
  return {
    refilled,
    ladderSteps,
    ...(plan.blocks.length && { evidenceGroups: 1, evidence: { se: error, approximate: plan.tolerant } }),
    ...(plan.tolerant && { evidenceTolerancePct: group.model.networks[network].settings.tolerance }),
  };
}
