import type { GroupAnswer, SolverContext } from '../document/groupAnswer';
import { drawWhere } from '../exact/discreteGroup';
import type { DiscretePart } from './discretePart';

/** So few draws of a state say next to nothing of what follows from it. */
const ENOUGH = 30;
/** So many rare states are looked after, the likeliest first. */
const MOST_STATES = 8;
/** The share of the draws in which one of them holds for certain. */
const SHARE = 0.2;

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
  { task }: DiscretePart,
  answer: GroupAnswer,
  places: readonly number[],
  { replicates, size }: { replicates: number; size: number },
  context: SolverContext,
): DrawnStates {
  const count = replicates * size;
  const { columns } = answer.drawJointly!(count);
  const rare = places
    .flatMap((place) => {
      const { marginal } = answer.variables[place];
      const shares = marginal.kind === 'states' ? Array.from(marginal.shares) : [];
      return shares.map((share, state) => ({ place, state, share }));
    })
    .filter(({ share }) => share > 0 && share * count < ENOUGH)
    .sort((a, b) => b.share - a.share)
    .slice(0, MOST_STATES);
  const each = Math.floor((SHARE * size) / rare.length);
  if (!rare.length || !each) return { columns };
  rare.forEach(({ place, state }, k) => {
    const drawn = drawWhere(task, place, state, replicates * each, context);
    // Each run gets as many of them: their differences tell the errors.
    for (let replicate = 0; replicate < replicates; replicate++) {
      const from = replicate * each;
      columns.forEach((column, i) => {
        column.set(drawn[i].subarray(from, from + each), replicate * size + k * each);
      });
    }
  });
  // How much more often a draw comes than it would by chance, whichever way it was made.
  const plain = 1 - (rare.length * each) / size;
  const weights = new Float64Array(count);
  for (let i = 0; i < count; i++) {
    let often = plain;
    for (const { place, state, share } of rare) if (columns[place][i] === state) often += each / size / share;
    weights[i] = 1 / often;
  }
  return { columns, weights };
}
