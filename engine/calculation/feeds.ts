import { sourcesOfDraws, upstream } from '../document/drawSources';
import type { Feed, GroupAddress, JointDraws } from '../document/groupAnswer';
import type { CaseSetting, EngineModel } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { equalWeightIndex } from '../results/equalWeights';
import { drawnShares } from '../results/errors';
import { sharedColumn } from '../work/sharedColumns';
import type { Solved } from './solveInStages';
import type { Source } from './sources';

/** What the sources of a group pass to it, by the variable that takes it. */
export function feedsOf(
  model: EngineModel,
  place: number,
  fed: { variable: number; source: Source }[],
  count: number,
): Map<number, Feed> {
  const { engine } = model.groups[place];
  const drawn = new Map<Solved, JointDraws | undefined>();
  const drawsFor = (solved: Solved, joint: boolean) => {
    if (!drawn.has(solved)) drawn.set(solved, drawsOfSource(solved, joint, count));
    return drawn.get(solved);
  };
  const solvable = keepTheirLaws([...new Set(fed.flatMap(({ source }) => source.solved ?? []))]);
  return new Map(
    fed.map(({ variable, source: { node, solved, marginal, draws: kept } }): [number, Feed] => {
      if (!solved) return [variable, { marginal: marginal!, ...(kept && { draws: kept }) }];
      const { task, answer } = solved;
      const position = task.group.positions.get(nodeKey(node))!;
      const known = answer.variables[position].marginal;
      // Dynamic discretisation takes each source by itself, and needs draws only of numbers that have no law.
      if (engine === 'dd') {
        if (known.kind !== 'draws') return [variable, { marginal: known }];
        if (!node.states)
          return [variable, { marginal: known, draws: drawsFor(solved, false)!.columns[position] }];
        const { columns, weights } = answer.draws!;
        const shares = drawnShares(columns[position], node.states.labels.length, weights);
        return [variable, { marginal: { kind: 'states', shares } }];
      }
      const together =
        fed.filter(
          ({ source }) => source.solved && related(model, source.solved.task.address, solved.task.address),
        ).length > 1 || meetsAgain(model, task.address.place, place);
      // Findings may leave few of a source's draws, but its law has no end.
      const lawSaysAll = !together && known.kind !== 'draws' && !!answer.draws;
      const draws = lawSaysAll ? undefined : drawsFor(solved, together);
      return [
        variable,
        {
          marginal: known,
          ...(draws && { draws: draws.columns[position] }),
          ...(together &&
            solvable &&
            answer.mode === 'tree' && { joint: { address: task.address, variable: position } }),
        },
      ];
    }),
  );
}

/**
 * Whether the sources, solved along with the reader, each keep their own law. What one of them found speaks of the copies
 * that it has read, not of their origin, nor of what others have read of it.
 */
function keepTheirLaws(sources: readonly Solved[]): boolean {
  const solvedAlong = sources.map(({ task }) => {
    const groups = new Map([[task.address.place, task.address]]);
    // A map also goes through what is added to it on the way.
    for (const { feeds } of groups.values())
      for (const { joint } of feeds.values()) if (joint) groups.set(joint.address.place, joint.address);
    return groups;
  });
  return solvedAlong.every((groups, i) => {
    const { model } = sources[i].task.group;
    const found = [...groups.values()].filter(({ place, setting }) => hasFindings(model, place, setting));
    return solvedAlong.every(
      (others) =>
        found.every(({ place }) => others.has(place)) ||
        ![...others.keys()].some((place) => groups.has(place)),
    );
  });
}

function hasFindings({ groups, networks }: EngineModel, place: number, { findings }: CaseSetting) {
  return groups[place].networks.some((network) =>
    networks[network].nodes.some((node) => findings.has(nodeKey(node))),
  );
}

/** Draws of equal weight; an exact source makes some only for what goes with others. */
function drawsOfSource({ task, answer }: Solved, joint: boolean, count: number): JointDraws | undefined {
  const { draws } = answer;
  if (!draws) return joint && answer.mode !== 'dd' ? answer.drawJointly?.(count) : undefined;
  const index = equalWeightIndex(draws, task.group.model.settings.particle.seed, task.address.place);
  if (!index) return draws;
  const columns = draws.columns.map((column) => {
    const even = sharedColumn(draws.count);
    for (let i = 0; i < draws.count; i++) even[i] = column[index[i]];
    return even;
  });
  return { count: draws.count, columns, replicates: draws.replicates };
}

type GroupPlace = Pick<GroupAddress, 'place'>;

/** Whether two groups are one or have read a common one. */
export function related(model: EngineModel, a: GroupPlace, b: GroupPlace): boolean {
  const [first, second] = [a, b].map(({ place }) => upstream(model, place));
  return [...first].some((place) => second.has(place));
}

/** Whether a later group reads what comes from the reader together with what else comes from the source. */
function meetsAgain(model: EngineModel, source: number, reader: number): boolean {
  const fromSource = upstream(model, source);
  const fromReader = new Set([reader]);
  // Groups stand in the order in which they are solved.
  return sourcesOfDraws(model).some((sources, place) => {
    const read = sources.filter((each) => fromSource.has(each));
    if (read.length) fromSource.add(place);
    if (!read.some((each) => fromReader.has(each))) return false;
    fromReader.add(place);
    return read.length > 1;
  });
}
