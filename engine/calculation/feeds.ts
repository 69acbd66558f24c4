import { hasFindings, isPaired, sourcesOfDraws, upstream } from '../document/drawSources';
import type { Feed, GroupAddress, JointDraws } from '../document/groupAnswer';
import type { CaseSetting, EngineModel, ModelNode } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { preparedGroup } from '../document/preparedGroup';
import { fedColumns } from '../particles/fedColumns';
import { fillNoise } from '../particles/noise';
import { sizesOf } from '../particles/replicates';
import { drawnShares } from '../results/errors';
import { sharedColumn } from '../work/sharedColumns';
import { evenDraws, type PassedDraws, pairedDraws, takesWeights, weighedDraws } from './passedDraws';
import type { Solved } from './solveInStages';
import type { Source } from './sources';

/** What the sources of a group pass to it, by the variable that takes it. */
export function feedsOf(
  model: EngineModel,
  place: number,
  fed: { variable: number; source: Source }[],
  { count, setting }: { count: number; setting: CaseSetting },
): Map<number, Feed> {
  const { engine } = model.groups[place];
  const drawn = new Map<Solved, PassedDraws | undefined>();
  const drawsFor = (solved: Solved, how: Parameters<typeof drawsOfSource>[1]) => {
    if (!drawn.has(solved)) drawn.set(solved, drawsOfSource(solved, how));
    return drawn.get(solved);
  };
  const solvable = keepTheirLaws([...new Set(fed.flatMap(({ source }) => source.solved ?? []))]);
  const ways = waysOf(
    model,
    place,
    [...new Set(fed.map(({ source }) => placeOf(model, source.node)))],
    setting,
  );
  const { variables } = preparedGroup(model, place).group;
  return new Map(
    fed.map(({ variable, source }): [number, Feed] => {
      const { node, solved, draws: kept } = source;
      const from = placeOf(model, node);
      const way = ways.get(from)!;
      const { meets, passed } = way;
      const byState = !!variables[variable].node.states;
      if (!solved) {
        const marginal = (byState ? source.states : source.marginal)!;
        const known = kept && passed(kept);
        if (known) return [variable, { marginal, draws: known.columns[0], weights: known.weights }];
        const draws =
          engine !== 'dd' && meets ? drawsOfResult(model, from, { node, marginal }, count) : undefined;
        return [variable, { marginal, ...(draws && { draws }) }];
      }
      const { task, answer } = solved;
      const own = task.group.variables[task.group.positions.get(nodeKey(node))!];
      // The state of a number stands apart.
      const position = byState ? (own.state ?? own.index) : own.index;
      const known = answer.variables[position].marginal;
      // Dynamic discretisation takes each source by itself, and needs draws only of numbers that have no law.
      if (engine === 'dd') {
        if (known.kind !== 'draws') return [variable, { marginal: known }];
        if (!byState) return [variable, { marginal: known, draws: drawsFor(solved, way)!.columns[position] }];
        const { columns, weights } = answer.draws!;
        const shares = drawnShares(columns[position], node.states!.labels.length, weights);
        return [variable, { marginal: { kind: 'states', shares } }];
      }
      const together =
        meets || fed.filter(({ source: other }) => placeOf(model, other.node) === from).length > 1;
      // Findings may leave few of a source's draws, but its law has no end.
      const lawSaysAll = !together && known.kind !== 'draws' && !!answer.draws;
      const draws = lawSaysAll
        ? undefined
        : drawsFor(solved, { ...way, joint: together ? count : undefined });
      return [
        variable,
        {
          marginal: known,
          ...(draws && {
            draws: draws.columns[position],
            different: answer.draws?.different,
            weights: draws.weights,
          }),
          ...(together &&
            solvable &&
            answer.mode === 'tree' && { joint: { address: task.address, variable: position } }),
        },
      ];
    }),
  );
}

/** How the draws of a source reach a group. */
interface Way {
  /** What others have read there, or from its own sources, meets them again. */
  meets: boolean;
  isWeighed: boolean;
  passed(draws: JointDraws): PassedDraws;
}

function waysOf(
  model: EngineModel,
  place: number,
  sources: readonly number[],
  setting: CaseSetting,
): Map<number, Way> {
  return new Map(
    sources.map((source) => {
      const meets = isRelated(model, place, source) || meetsAgain(model, source, place);
      const isWeighed = takesWeights(model, setting, { source, reader: place, meets });
      // Those that meet take the same draws wherever they are read; else it depends on how many weigh together.
      const least = meets ? NEARLY_EVEN : LEAST_WORTH ** (1 / sources.length);
      const passed = (draws: JointDraws) =>
        isWeighed ? weighedDraws(draws, model, source, least) : evenDraws(draws, model, source);
      return [source, { meets, isWeighed, passed }];
    }),
  );
}

/** Draws whose weights spoil less are passed as they are. */
const NEARLY_EVEN = 0.9;
/** So much those of all sources must be worth together. */
const LEAST_WORTH = 0.5;

/** An exact source makes draws only for what goes with others: `joint` says how many. */
function drawsOfSource(
  { task, answer }: Solved,
  { passed, meets, isWeighed, joint }: Way & { joint?: number },
): PassedDraws | undefined {
  const { mode, drawJointly, drawWeighed = drawJointly } = answer;
  const make = isWeighed ? drawWeighed : drawJointly;
  const draws = answer.draws ?? (joint && mode !== 'dd' ? make?.(joint) : undefined);
  if (!draws) return undefined;
  return isWeighed && meets && isPaired(task.group.model, task.address.place)
    ? pairedDraws(draws, task)
    : passed(draws);
}

function placeOf({ groups }: EngineModel, { network }: ModelNode): number {
  return groups.findIndex(({ networks }) => networks.includes(network));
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

/** Draws of a law that is known from a stored result: the same for all that read it in a run. */
function drawsOfResult(
  model: EngineModel,
  place: number,
  { node, marginal }: Pick<Source, 'node' | 'marginal'>,
  count: number,
) {
  const { replicates, size } = sizesOf(count);
  const draws = sharedColumn(replicates * size);
  const law = fedColumns(marginal as Parameters<typeof fedColumns>[0]);
  const index = preparedGroup(model, place).group.positions.get(nodeKey(node))!;
  const key = { seed: model.settings.particle.seed, group: place };
  for (let replicate = 0; replicate < replicates; replicate++) {
    const run = draws.subarray(replicate * size, (replicate + 1) * size);
    fillNoise([run], { variable: { index, node }, noises: 1 }, { ...key, replicate });
    law.draw(run, run, [], size);
  }
  return draws;
}

type GroupPlace = Pick<GroupAddress, 'place'>;

/** Whether two groups are one or have read a common one. */
export function related(model: EngineModel, a: GroupPlace, b: GroupPlace): boolean {
  const [first, second] = [a, b].map(({ place }) => upstream(model, place));
  return [...first].some((place) => second.has(place));
}

/** Whether a reader takes from another source, too, what has an origin in common with this one. */
export function isRelated(model: EngineModel, reader: number, source: number): boolean {
  return sourcesOfDraws(model)[reader].some(
    (other) => other !== source && related(model, { place: other }, { place: source }),
  );
}

/** Whether a later group reads what comes from the reader together with what else comes from the source. */
export function meetsAgain(model: EngineModel, source: number, reader: number): boolean {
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
