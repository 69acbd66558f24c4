/*
 * Picks one answer for each variable of a group, trying sources in a fixed order: a constant, a
 * known form, a table's own shares, averaged states, a closed or predicted law, and the draws
 * themselves last. The first source that fits wins, so moving a step changes which answer is
 * given. Answers are gathered in the order of the variables, and later ones can build on those
 * already found.
 */
import type { ExactForm } from '../../common/document/resultTypes';
import type { JointDraws, VariableAnswer } from '../document/groupAnswer';
import type { Variable } from '../document/networkModel';
import { closedForm } from '../exact/closedLaws';
import { closedLaws } from '../particles/ownLaws';
import { aboveFindings, constantValue, type Sampling } from '../particles/sampling';
import { averagedStates } from './averagedStates';
import { missingMoments, predictiveForm } from './predictive';

interface KnownLaws {
  forms: ReadonlyMap<number, ExactForm>;
  closed: ReadonlyMap<number, ExactForm>;
  averaged: ReadonlySet<number>;
  /** Variables that the data changed: their own laws are no more than what was thought before. */
  learned: ReadonlySet<number>;
}

/** What is known of each variable: its value, its law, or its draws. */
export function answersOf(
  sampling: Sampling,
  draws: JointDraws,
  { forms, closed, averaged, learned }: KnownLaws,
): VariableAnswer[] {
  const { variables } = sampling.group;
  const reached = aboveFindings(sampling);
  const own = new Map(
    closedLaws(sampling, new Array<boolean>(variables.length).fill(false)).map((law) => [law.index, law]),
  );
  const answers: VariableAnswer[] = [];
  const answerOf = (variable: Variable): VariableAnswer => {
    const { index, node, parents } = variable;
    const value = constantValue(sampling, variable);
    // A constant with states is not answered here: it goes on, and the checks for an undefined
    // value below keep it from being treated as open.
    if (value !== undefined && !node.states)
      return { marginal: { kind: 'value', value }, routing: { kind: 'observed' } };
    // Where both maps hold the variable, `forms` wins.
    const form = forms.get(index) ?? closed.get(index);
    if (form?.kind === 'pmf' && node.states)
      return {
        marginal: { kind: 'states', shares: Float64Array.from(form.probs) },
        routing: { kind: 'conjugate' },
      };
    if (form) return { marginal: { kind: 'form', form }, routing: { kind: 'conjugate' } };
    // The shares are the table's own array, not a copy, so changing them in an answer would change
    // the network.
    if (node.states && !parents.length && node.table.kind === 'grid' && value === undefined)
      return { marginal: { kind: 'states', shares: node.table.cells }, routing: { kind: 'closed' } };
    // Has to come before the steps below, which work from the variable's own law. Both outcomes
    // point to the draws; only the routing differs.
    if (learned.has(index)) return sampled(averaged.has(index));
    const isOpen = node.states && value === undefined && !reached.has(index);
    const outcome = isOpen && averagedStates(sampling, variable, draws);
    if (outcome) return outcome;
    const law = own.get(index);
    // Only a law that depends on no other variable can stand alone as a marginal.
    const free = law && !law.upon.length && closedForm(law.laws[0], law.whole);
    if (free) return { marginal: { kind: 'form', form: free }, routing: { kind: 'closed' } };
    const predicted = predictiveForm(sampling.group, variable, answers);
    if (predicted) return { marginal: { kind: 'form', form: predicted }, routing: { kind: 'closed' } };
    // A formula of nothing but certain values gives the same in every draw.
    const column = draws.columns[index];
    // Draws of 2, 2, 2 give the value 2. A column of NaN fails the test, since NaN does not equal
    // itself, and stays with the draws.
    if (!node.states && column.every((each) => each === column[0]))
      return { marginal: { kind: 'value', value: column[0] }, routing: { kind: 'closed' } };
    return { ...sampled(false), statistics: missingMoments(sampling.group, variable, answers) };
  };
  // Pushed one by one because `answerOf` reads the list while it grows; with `map` it would still
  // be empty then.
  for (const variable of variables) answers.push(answerOf(variable));
  return answers;
}

function sampled(averaged: boolean): VariableAnswer {
  return { marginal: { kind: 'draws' }, routing: { kind: averaged ? 'rao-blackwell' : 'sampled' } };
}
