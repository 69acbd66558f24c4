import { passedJointly, staysEven } from '../document/drawSources';
import type {
  GroupAnswer,
  GroupTask,
  Marginal,
  SolverContext,
  VariableAnswer,
} from '../document/groupAnswer';
import { closedForm } from '../exact/closedLaws';
import { solveDiscreteGroup } from '../exact/discreteGroup';
import { Refusal } from '../work/refusal';
import { sharedColumn } from '../work/sharedColumns';
import { cleanVariables, isAble } from './cleanVariables';
import { type DiscretePart, discretePart } from './discretePart';
import { normalMixture } from './linearForms';
import { drawLinear, type LinearPart, linearParts } from './linearParts';
import { type ClosedLaw, closedLaws, foundLaws } from './ownLaws';
import { drawWithRareStates } from './rareStates';
import type { GivenDraws } from './replicates';
import { aboveFindings, isFound, type Sampling } from './sampling';
import { combinationsIn, drawNumbers, followers, statedNumbers } from './statedNumbers';
import type { Dependent } from './stateLaws';

/*
 * The exact parts of a group that must be sampled otherwise: discrete variables, normal ones that are linear in each
 * other, and single laws. A part is exact when no finding connects it with the rest.
 */
interface Islands {
  /** What is known exactly, by variable. */
  answers: Map<number, VariableAnswer>;
  /** Of the findings that belong to these parts. */
  logEvidence: number;
  /**
   * Draws of the variables that must not be drawn from their own laws, as findings of these parts reach them. All weigh
   * alike, unless several runs are asked for, which need some of every rare state.
   */
  draw(size: number, replicates?: number): GivenDraws;
  /** All findings belong to these parts. */
  complete: boolean;
  /** The routes taken. */
  routes: string[];
}

export function exactIslands(
  task: GroupTask,
  sampling: Sampling,
  context: SolverContext,
): Islands | undefined {
  const { clean, linear } = exactVariables(sampling, context);
  const found = foundLaws(sampling, clean);
  const closed = closedLaws(sampling, clean, true);
  const dependents: Dependent[] = [...linear, ...found, ...closed];
  const discrete = discretePart(task, sampling, clean, dependents);
  const answer = discrete && solvedDiscrete(discrete, context);
  if (discrete && !answer) return undefined;

  const logEvidence = dependents.reduce((sum, { offset = 0 }) => sum + offset, answer?.logEvidence ?? 0);
  const summed = [...statedNumbers(sampling)].flatMap(([index, own]) =>
    own.summed && own.index === index && clean[index] ? [own] : [],
  );
  // These follow from numbers that are drawn first.
  const after = followers(sampling, clean);
  const complete = sampling.known.every((known, index) => clean[index] || !isFound(known));
  const members = [...(discrete?.places ?? [])].filter(([index]) => clean[index]);
  const sharesOf = ({ upon, choice }: Dependent): ArrayLike<number> => {
    if (!upon.length) return [1];
    const { marginal } = answer!.variables[discrete!.places.get(choice ?? upon[0])!];
    return marginal.kind === 'states' ? marginal.shares : [];
  };
  const answers = new Map<number, VariableAnswer>();
  if (logEvidence > -Infinity) {
    for (const [index, place] of members) answers.set(index, answer!.variables[place]);
    for (const part of linear) addNormals(answers, sampling, part, sharesOf(part));
    for (const law of closed) addClosed(answers, law, sharesOf(law));
    addFeeds(answers, sampling);
  }
  return {
    answers,
    logEvidence,
    complete,
    routes: [
      ...(members.length ? ['junction tree'] : []),
      ...(linear.length ? ['linear Gaussian'] : []),
      ...(closed.length ? ['closed laws'] : []),
    ],
    draw(size, replicates) {
      const count = size * (replicates ?? 1);
      const { columns: drawn, weights } = drawDiscrete(size, replicates);
      const columns: GivenDraws['columns'] = [];
      for (const [index, place] of members) if (!after.has(index)) columns[index] = drawn[place];
      for (const part of linear) {
        // Without findings they are drawn from their own laws, as all that follows.
        if (!part.likelihood) continue;
        const choice = part.choice === undefined ? undefined : drawn[discrete!.places.get(part.choice)!];
        drawLinear(task, part, choice, count, columns);
        for (const index of part.members) if (after.has(index)) delete columns[index];
      }
      for (const { index } of found) {
        const { value } = sampling.known[index];
        if (value !== undefined) columns[index] = sharedColumn(count).fill(value);
      }
      for (const own of summed) {
        const states = new Map([...(discrete?.places ?? [])].map(([index, place]) => [index, drawn[place]]));
        const column = drawNumbers(task, own, combinationsIn(sampling, own, states), size, count);
        for (const index of own.members) columns[index] = column;
      }
      const variables = new Set([...columns.keys()].filter((index) => columns[index]));
      return { variables, columns, weights };
    },
  };

  function drawDiscrete(size: number, replicates?: number): ReturnType<typeof drawWithRareStates> {
    if (!answer?.drawJointly) return { columns: [] };
    if (replicates === undefined) return answer.drawJointly(size);
    if (staysEven(task.group.model, task.address.place, task.setting))
      return answer.drawJointly(size * replicates);
    const { variables } = sampling.group;
    // What later groups or draws read, also over numbers that are known exactly.
    const read = passedJointly(sampling.group);
    for (const { index, parents, node } of [...variables].reverse())
      if (!clean[index] || (!node.states && read.has(index))) for (const parent of parents) read.add(parent);
    const places = members.flatMap(([index, place]) => (read.has(index) && !after.has(index) ? place : []));
    return drawWithRareStates(discrete!, answer, places, { replicates, size }, context);
  }
}

/** Which variables can be solved exactly, and the linear ones among them by parts. */
export function exactVariables(sampling: Sampling, { stop }: SolverContext) {
  const able = sampling.group.variables.map((variable) => isAble(sampling, variable));
  for (;;) {
    stop.check();
    const clean = cleanVariables(sampling, able);
    const linear = linearParts(sampling, clean, able);
    if (linear) return { clean, linear };
  }
}

/** Nothing when the tables would be too large: sampling needs none. */
function solvedDiscrete({ task }: DiscretePart, context: SolverContext): GroupAnswer | undefined {
  try {
    return solveDiscreteGroup(task, context);
  } catch (error) {
    if (error instanceof Refusal && error.members.tooLarge) return undefined;
    throw error;
  }
}

function addNormals(
  answers: Islands['answers'],
  { known }: Sampling,
  { members, solution }: LinearPart,
  shares: ArrayLike<number>,
) {
  members.forEach((index, i) => {
    if (known[index].value !== undefined) return;
    const components = normalMixture(solution.means[i], solution.variances[i], shares);
    const marginal: Marginal = { kind: 'form', form: { kind: 'mixture', components } };
    answers.set(index, { marginal, routing: { kind: 'gaussian-island' } });
  });
}

function addClosed(
  answers: Islands['answers'],
  { index, whole, laws, upon }: ClosedLaw,
  shares: ArrayLike<number>,
) {
  const weighed = laws.flatMap((parts, i) =>
    parts.map((part) => ({ ...part, weight: shares[i] * part.weight })),
  );
  const form = closedForm(weighed, whole);
  if (form)
    answers.set(index, {
      marginal: { kind: 'form', form },
      routing: { kind: upon.length ? 'mixture' : 'closed' },
    });
}

/**
 * What earlier groups know exactly stays so where no finding here says more. Joint draws go together: a finding that
 * reaches one of them says something of all.
 */
function addFeeds(answers: Islands['answers'], sampling: Sampling) {
  const above = aboveFindings(sampling);
  const reached = [...sampling.feeds].some(([index, { draws }]) => draws && above.has(index));
  for (const [index, { marginal, draws }] of sampling.feeds) {
    const exact = marginal.kind !== 'draws' && marginal.kind !== 'bins' && !(draws && reached);
    if (exact && !above.has(index) && !answers.has(index))
      answers.set(index, { marginal, routing: { kind: 'fed-exact' } });
  }
}
