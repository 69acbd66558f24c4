import type { GroupAnswer, SolverContext } from '../document/groupAnswer';
import { drawWhere } from '../exact/discreteGroup';
import { randomStream } from '../numeric/random';
import type { DiscretePart } from './discretePart';

/** States that come more rarely in as many plain draws say next to nothing of what follows from them. */
const [ENOUGH, PLAIN] = [30, 3000];
/** The share of the draws in which a rare state holds for certain: all of them take turns. */
const SHARE = 0.2;
const TURNS = -6;

/** States with a smaller probability come too rarely for their effects to be told from so many draws. */
export function leastShareTold(count: number): number {
  return ENOUGH / Math.min(count, PLAIN);
}

interface DrawnStates {
  /** By place in the part. */
  columns: Float64Array[];
  /** Absent when all draws weigh alike. */
  weights?: Float64Array;
}

/**
 * Joint draws of the discrete variables in which rare states come often enough to tell their effects, and weigh the less:
 * of a loss that comes once in ten thousand years a thousand plain draws would know nothing. `places`: variables whose
 * states matter to others.
 */
export function drawWithRareStates(
  { task }: Pick<DiscretePart, 'task'>,
  answer: GroupAnswer,
  places: readonly number[],
  { replicates, size }: { replicates: number; size: number },
  context: SolverContext,
): DrawnStates {
  const count = replicates * size;
  const { columns } = answer.drawJointly!(count);
  const limit = leastShareTold(count);
  const rare = places.flatMap((place) => {
    const { marginal } = answer.variables[place];
    const shares = marginal.kind === 'states' ? Array.from(marginal.shares) : [];
    return shares.flatMap((share, state) => (share > 0 && share < limit ? { place, state, share } : []));
  });
  const turns = Math.floor(SHARE * size);
  if (!rare.length || !turns) return { columns };
  // Each run begins with another one, so that none is left out where there are more of them than turns. They stand at
  // random places: whoever reads other networks too must not meet the rare states of all in the same draws.
  const { seed } = task.group.model.settings.particle;
  const { uniform } = randomStream({ seed, group: task.address.place, purpose: TURNS });
  const rows = rare.map((): number[] => []);
  const order = Int32Array.from({ length: size }, (_, i) => i);
  for (let replicate = 0; replicate < replicates; replicate++) {
    const first = Math.floor(uniform() * rare.length);
    for (let turn = 0; turn < turns; turn++) {
      const other = turn + Math.floor(uniform() * (size - turn));
      [order[turn], order[other]] = [order[other], order[turn]];
      rows[(first + turn) % rare.length].push(replicate * size + order[turn]);
    }
  }
  for (const [k, { place, state }] of rare.entries()) {
    if (!rows[k].length) continue;
    const drawn = drawWhere(task, place, state, rows[k].length, context);
    for (const [i, column] of columns.entries())
      for (const [at, row] of rows[k].entries()) column[row] = drawn[i][at];
  }
  // How much more often a draw comes than it would by chance, whichever way it was made: Veach's balance heuristic.
  const weights = new Float64Array(count).fill(1 - turns / size);
  for (const { place, state, share } of rare) {
    const more = turns / size / rare.length / share;
    for (let i = 0; i < count; i++) if (columns[place][i] === state) weights[i] += more;
  }
  return { columns, weights: weights.map((often) => 1 / often) };
}
