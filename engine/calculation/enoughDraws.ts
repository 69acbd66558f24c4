import type { Model } from '../../common/document/documentTypes';
import type { NodeResult } from '../../common/document/resultTypes';
import { distinctDrawCounts, widenedResult } from '../../common/results/distinctDrawCounts';
import type { ParticlePrior } from '../../common/routes/calculationTypes';
import { upstream } from '../document/drawSources';
import { randomStream } from '../numeric/random';
import { sizesOf } from '../particles/replicates';
import { unreachedBound } from '../results/errors';
import { unlessRefused } from '../work/refusal';
import { takenDraws } from './passedDraws';
import type { Solved } from './solveInStages';
import type { CaseState } from './solvePlaces';

/** So many draws of its sources must agree with what was found in a group. */
const ENOUGH = 100;
/** Else more of them are made, each time so many times more, up to a number that still takes seconds. */
const MORE = 8;
const MOST = 256_000;
/** In large networks fewer: all their columns together then hold so many numbers. */
const MOST_NUMBERS = 2e7;

type Solve = (state: CaseState, place: number, count: number) => Promise<Solved>;

/**
 * Solves a group. Where its sources have drawn too little that agrees with what was found in it, they draw more, for this group
 * alone.
 */
export async function solveWithEnough(
  state: CaseState,
  place: number,
  count: number,
  solve: Solve,
): Promise<Solved> {
  const { model, solved, request } = state;
  const isGiven = (network: number) => request.storedOnly?.includes(model.networks[network].id);
  const sources = [...upstream(model, place)]
    .filter((each) => each !== place && model.groups[each].engine === 'particle')
    .filter((each) => !model.groups[each].networks.some(isGiven));
  const nodes = [place, ...sources]
    .flatMap((each) => model.groups[each].networks)
    .reduce((sum, network) => sum + model.networks[network].nodes.length, 0);
  const most = Math.min(MOST, Math.floor(MOST_NUMBERS / nodes));
  let done = await solve(state, place, count);
  const hasEnough = () => {
    const { sourceDraws = Infinity, sourcesFound } = done.answer;
    return (sourcesFound && !request.evidence) || sourceDraws >= Math.min(ENOUGH, count / 10);
  };
  for (let more = count; sources.length && more < most && !hasEnough(); ) {
    more = Math.min(MORE * more, most);
    const again = new Map(solved);
    const isSame = (each: number) => again.get(each) === solved.get(each);
    const better = await unlessRefused(async () => {
      // Groups stand in the order in which they are solved.
      for (const each of sources.sort((a, b) => a - b)) {
        const known = solved.get(each);
        // What was solved exactly from exact sources makes as many draws as are wanted.
        if (known && !known.answer.draws && model.groups[each].after.every(isSame)) continue;
        again.set(each, await solveWithEnough({ ...state, solved: again }, each, more, solve));
      }
      return solve({ ...state, solved: again }, place, more);
    });
    if (!better) break;
    done = better;
  }
  return withFewerDraws(done, count);
}

/** On how many draws a group's figures rest, where its findings chose among those of its sources. */
function drawsBehind({ answer: { sourceDraws, sourcesFound, draws } }: Solved) {
  if (sourceDraws === undefined || sourcesFound) return Infinity;
  return Math.min(sourceDraws, draws?.different ?? Infinity);
}

const FEWER = 107;

/** As many draws as all other groups have, from all parts of each run. */
function withFewerDraws(solved: Solved, count: number): Solved {
  const { task, answer } = solved;
  const { draws } = answer;
  const { replicates, size } = sizesOf(count);
  const wanted = replicates * size;
  if (!draws || draws.count <= wanted) return solved;
  const random = randomStream({
    seed: task.group.model.settings.particle.seed,
    group: task.address.place,
    purpose: FEWER,
  });
  const step = draws.count / wanted;
  const index = Int32Array.from({ length: wanted }, (_, i) => (i + random.uniform()) * step);
  const { columns } = takenDraws(draws, index);
  const weights = draws.weights && Float64Array.from(index, (i) => draws.weights![i]);
  return {
    ...solved,
    task: { ...task, count, address: { ...task.address, count } },
    answer: { ...answer, draws: { ...draws, count: wanted, columns, replicates, weights } },
  };
}

/** Fewer than these may all lie at the same end of what is possible. */
export const FEW = 20;

/** How many draws of its sources a group rests on, where these are too few to tell its figures. */
function tooFew(solved: Solved): number | undefined {
  const draws = drawsBehind(solved);
  return draws < Math.min(FEW, solved.task.count / 10) ? Math.ceil(draws) : undefined;
}

export function warningOfFew(solved: Solved): string[] {
  const draws = tooFew(solved);
  if (!draws) return [];
  const { group, model } = solved.task.group;
  const names = group.networks.map((network) => `“${model.networks[network].name}”`).join(', ');
  return [
    `What is observed in ${names} agrees with only about ${draws} of the draws that it reads from other networks, so its figures may be far off. Observe a wider range, or use more particles.`,
  ];
}

/** The results with errors as large as so few draws leave them, which the runs may not show; also in networks that read them. */
export function widenedByFew(
  document: Model,
  results: readonly NodeResult[],
  solved: Iterable<Solved>,
): NodeResult[] {
  const few = distinctDrawCounts(document, [...solved].flatMap(drawnFromFew));
  return results.map((result) => {
    const draws = few.get(`${result.network}|${result.node}`);
    if (!draws) return result;
    const { summaryStatistics, ...others } = widenedResult(result, draws);
    const { distinctDraws: _, unresolvedState, ...statistics } = summaryStatistics ?? {};
    const unresolved = unresolvedState && {
      unresolvedState: { ...unresolvedState, particles: draws, bound: unreachedBound(draws) },
    };
    return { ...others, summaryStatistics: { ...statistics, ...unresolved } };
  });
}

/** The nodes of a group that have to do with what it takes from so few draws. */
function drawnFromFew(solved: Solved): ParticlePrior[] {
  // Runs that take the same draws agree, however few these are.
  const isRepeated = solved.answer.draws?.different !== undefined;
  const independent = isRepeated ? Math.ceil(drawsBehind(solved)) : tooFew(solved);
  if (!independent || independent === Infinity) return [];
  const { group, feeds } = solved.task;
  const reached = new Set([...feeds].flatMap(([index, { draws }]) => (draws ? index : [])));
  // A set also goes through what is added to it on the way.
  for (const index of reached) {
    const { parents, children } = group.variables[index];
    for (const each of [...parents, ...children]) reached.add(each);
  }
  return [...reached]
    .flatMap((index) => group.variables[index].as)
    .map(({ network, id }) => ({
      network: group.model.networks[network].id,
      nodes: [id],
      values: [],
      independent,
    }));
}
