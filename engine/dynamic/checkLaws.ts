/*
 * Finds laws that no value of their unknown parameters could make possible. Each expression is
 * parsed, parameters without names are worked out, and the others are tried at a range of numbers.
 * A refusal comes only if every trial fails with the same problem, so doubt lets the law pass.
 */
import { evaluateFormula } from '../../common/expressions/evaluateFormula';
import { type Formula, FormulaError, formulaNames, parseFormula } from '../../common/expressions/formula';
import { lawOf } from '../../common/laws/lawTable';
import type { Law } from '../../common/laws/lawTypes';
import type { StepNode } from '../../common/routes/dynamicTypes';
import { Refusal } from '../work/refusal';

/** Refuses laws that their plain numbers make impossible, which would else seem to be the time table's fault. */
export function checkLaws(nodes: readonly StepNode[]): void {
  for (const { id, expression, expressions = [] } of nodes)
    for (const text of [expression ?? '', ...expressions]) {
      const problem = text && problemIn(text);
      if (problem) throw new Refusal(`The node “${id}” cannot be calculated: ${problem}`);
    }
}

/** Numbers of all kinds, in place of those that only a step knows. */
const TRIED = [1, 0.5, 0, -1, 1e300, -1e300];

function problemIn(text: string): string | null {
  try {
    return lastingProblem(text);
  } catch (error) {
    // What cannot be read is refused where it is read.
    if (error instanceof FormulaError) return null;
    throw error;
  }
}

/**
 * Null also stands for expressions that are no law, have too few parameters or have no plain
 * number among them.
 */
function lastingProblem(text: string): string | null {
  const formula = parseFormula(text);
  const law = formula.kind === 'call' ? lawOf(formula.name) : undefined;
  if (!law || formula.kind !== 'call') return null;
  const values = formula.args.slice(0, law.parameters.length).map(numberOf);
  const known = values.filter((value) => value !== undefined);
  if (!known.length || values.length < law.parameters.length) return null;
  const middle = known.reduce((sum, value) => sum + value, 0) / known.length;
  const problems = new Set<string | null>();
  // The known numbers and their mean are tried too, so that Triangle(5, mode, 6) meets 5.5 and
  // passes.
  for (const given of choices(values, [...TRIED, ...known, middle])) {
    problems.add(problemOf(law, given));
    // One trial without a problem, or two different problems, settles it.
    if (problems.size > 1 || problems.has(null)) return null;
  }
  const [problem] = problems;
  return problem;
}

/**
 * A name makes the value unknown, and so does a result that is not finite.
 */
function numberOf(formula: Formula): number | undefined {
  const value = formulaNames(formula).length ? undefined : Number(evaluateFormula(formula));
  return Number.isFinite(value) ? value : undefined;
}

/**
 * Every combination: with one known and two unknown parameters and nine tried numbers there are
 * 81.
 */
function choices(values: readonly (number | undefined)[], tried: number[]): number[][] {
  return values.reduce<number[][]>(
    (all, value) =>
      all.flatMap((given) => (value === undefined ? tried : [value]).map((each) => [...given, each])),
    [[]],
  );
}

function problemOf(law: Law, [a, b = 0, c = 0, d = 0]: number[]) {
  return law.check(a, b, c, d);
}
