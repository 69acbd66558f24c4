/*
 * Sends an expert's answers, or a finished table, to the fitting route of a running engine and
 * checks the expression that comes back. The check is a round trip: the expression is put into a
 * small model with the same two parents, the engine generates the table from it, and that table is
 * compared with the fit's own or with the stored one. A last request shows the refusal.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import type { Model, Node } from '../../common/document/documentTypes';
import { startEngine, type TestEngine } from '../testing/bundledEngine';

let engine: TestEngine;
beforeAll(async () => {
  engine = await startEngine();
}, 60_000);
afterAll(() => engine.stop());

/**
 * Without an expression the node gets a uniform table, one row per state with a single column,
 * which suits only a node without parents.
 */
const node = (
  id: string,
  type: Node['configuration']['type'],
  states: string[],
  expression?: string,
): Node => ({
  id,
  name: id,
  configuration: {
    type,
    states,
    table: expression
      ? { type: 'Expression', expressions: [expression] }
      : { type: 'Manual', probabilities: states.map(() => [1 / states.length]) },
  },
});
const grades = ['Low', 'Medium', 'High'];
/**
 * Three grades times two states make the six columns of the child's table. The order of the
 * parents counts, since tables are compared by position.
 */
const parents = [node('skill', 'Ranked', grades), node('tested', 'Boolean', ['No', 'Yes'])];

/** The table that the engine gives a node of a model with this expression. */
async function generated(type: Node['configuration']['type'], states: string[], expression: string) {
  const child = node('child', type, states, expression);
  const links = parents.map(({ id }) => ({ parent: id, child: 'child' }));
  const model = {
    id: expression,
    networks: [{ id: 'n', name: 'N', nodes: [...parents, child], links }],
    dataSets: [],
  };
  const { results } = await engine.ask('tools/npt', { model: model as Model, node: 'child' });
  return results.child.probabilities as number[][];
}

describe('an expert’s answers through the running engine', () => {
  const factors = [
    { id: 'skill', type: 'Ranked', states: grades, reference: 'Low', coding: 'equalSteps' },
    { id: 'tested', type: 'Boolean', states: ['False', 'True'], reference: 'False', coding: 'perState' },
  ];
  // A base case and one change for each factor. Medium, and High together with True, are never
  // answered, so three of the six columns come from the fit alone.
  const cases = [
    { skill: 'Low', tested: 'False' },
    { skill: 'High', tested: 'False' },
    { skill: 'Low', tested: 'True' },
  ];
  test.each<[Node['configuration']['type'], string[], number[][]]>([
    [
      'Boolean',
      ['No', 'Yes'],
      [
        [0.9, 0.1],
        [0.4, 0.6],
        [0.8, 0.2],
      ],
    ],
    [
      'Ranked',
      grades,
      [
        [0.7, 0.25, 0.05],
        [0.15, 0.5, 0.35],
        [0.5, 0.4, 0.1],
      ],
    ],
  ])('fill the table that the written expression gives a %s node', async (type, states, given) => {
    const answers = given.map((probabilities, i) => ({
      id: `a${i}`,
      role: 'effect',
      config: cases[i],
      probabilities,
      source: 'typed',
    }));
    const body = {
      child: { id: 'child', type, states },
      model: { link: 'auto' },
      parents: factors,
      answers,
      table: true,
    };
    const { status, fit } = await engine.ask('elicitation/fit', body);
    expect([status, fit.status]).toEqual(['success', 'exact']);
    const table = await generated(type, states, fit.expression);
    table.forEach((row, s) => {
      // Rows are the child's states and columns the combinations of parent states; each cell may
      // differ by less than 0.000005.
      expect(row).toEqual(fit.table.probabilities[s].map((cell: number) => expect.closeTo(cell, 5)));
    });
  });
});

// The stored table comes from a known law: `tested` lifts the second term from 0.25 to 0.75, which
// at weight 1 of 4 moves the mean by 0.125. The fit sees only the numbers and may miss a cell by
// less than 0.01.
test('a ranked table of typed numbers gets its expression back', async () => {
  const storedTable = await generated(
    'Ranked',
    grades,
    'TNormal(wmean(3, skill, 1, 0.25 + 0.5 * Indicator(tested, "True")), 0.03, 0, 1)',
  );
  const { fit } = await engine.ask('elicitation/fit', {
    child: { id: 'child', type: 'Ranked', states: grades },
    parents: parents.map(({ id, configuration: { type, states } }) => ({ id, type, states })),
    storedTable,
    model: { link: 'auto' },
  });
  expect(fit).toMatchObject({ status: 'fitted', fitError: { columns: 6 } });
  expect(fit.fitError.maxCell).toBeLessThan(0.01);
  expect((await generated('Ranked', grades, fit.expression))[0][0]).toBeCloseTo(storedTable[0][0], 2);
});

test('what cannot be fitted is refused in words', async () => {
  // The child brings no states, and the refusal arrives as an ordinary answer with status and
  // messages rather than as a thrown error.
  const answer = await engine.ask('elicitation/fit', {
    child: { id: 'x', type: 'Boolean' },
    model: {},
    parents: [],
    answers: [],
  });
  expect(answer).toMatchObject({ status: 'failure', messages: ['“x” needs at least two states.'] });
});
