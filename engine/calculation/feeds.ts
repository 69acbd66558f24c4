import type { Feed, JointDraws } from '../document/groupAnswer';
import type { EngineModel } from '../document/networkModel';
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
        fed.filter(({ source }) => source.solved && related(model, source.solved, solved)).length > 1;
      // Findings may leave few of a source's draws, but its law has no end.
      const lawSaysAll =
        !together &&
        known.kind !== 'draws' &&
        !!answer.draws &&
        !meetsAgain(model, task.address.place, place);
      const draws = lawSaysAll ? undefined : drawsFor(solved, together);
      return [
        variable,
        {
          marginal: known,
          ...(draws && { draws: draws.columns[position] }),
          ...(together && answer.mode === 'tree' && { joint: { address: task.address, variable: position } }),
        },
      ];
    }),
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

/** Whether two groups are one or have read a common one. */
function related(model: EngineModel, a: Solved, b: Solved): boolean {
  const [first, second] = [a, b].map(({ task }) => upstream(model, task.address.place));
  return [...first].some((place) => second.has(place));
}

function upstream({ groups }: EngineModel, place: number): Set<number> {
  const found = new Set([place]);
  for (const each of found) for (const source of groups[each].after) found.add(source);
  return found;
}

/** Whether a later group reads what comes from the reader together with what else comes from the source. */
function meetsAgain(model: EngineModel, source: number, reader: number): boolean {
  const fromSource = upstream(model, source);
  const fromReader = new Set([reader]);
  // Groups stand in the order in which they are solved.
  return model.groups.some(({ after }, place) => {
    const read = after.filter((each) => fromSource.has(each));
    if (read.length) fromSource.add(place);
    if (!read.some((each) => fromReader.has(each))) return false;
    fromReader.add(place);
    return read.length > 1;
  });
}
