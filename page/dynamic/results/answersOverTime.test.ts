/*
 * Checks the figures behind the time charts and the status label, without rendering anything. The
 * first two tests share one small network and result, so changing a number in either fixture can
 * shift the expectations of both.
 */
import { expect, test } from 'vitest';
import type { Model, Network } from '../../../common/document/documentTypes';
import type { DbnResult } from '../../../common/document/resultTypes';
import { dbnStatus } from '../panel/dbnStatus';
import { collectResidualChecks } from './residualChecks';
import { answerOverTime } from './variablesOverTime';

const network: Network = {
  id: 'D',
  name: 'D',
  kind: 'dynamic',
  nodes: [{ id: 'x', name: 'X', configuration: { type: 'ContinuousInterval' } }],
  links: [],
  dbn: { horizon: 4, tableId: 't' },
};
/**
 * Four means with three data steps leave one forecast step. The values sit close to the bounds on
 * purpose: 1.96 against -1.97, and 0.1 against a lower bound of 0.2.
 */
const result: DbnResult = {
  route: 'sequential',
  dataSteps: 3,
  nodes: {
    x: {
      mean: [1, 2, 3, 4],
      observationResidual: { standardised: [1.96, -1.97, null, 3] },
      stateDisturbance: { standardised: [null] },
    },
  },
  nis: { value: [1, 9, 0.1], dof: [1, 2, 1], upper: [5, 7.4, 5], lower: [0.2, 0.2, 0.2] },
};

test('only what lies beyond the lines is marked', () => {
  const { residuals, nis } = collectResidualChecks(result, network);
  // 1.96 still counts as inside, -1.97 and 3 are outside, and the null is passed over. The state
  // disturbance holds nothing but null, so it yields no check at all.
  expect(residuals).toMatchObject([{ name: 'X', kind: 'reading', outside: [1, 3] }]);
  // Both sides count: 9 exceeds its upper bound of 7.4 and 0.1 falls below 0.2.
  expect(nis).toMatchObject({ outside: [1, 2], approximateBounds: true });
});

test('an older answer keeps its own split into data and forecast', () => {
  // Five rows now, but the result was computed with three, so the fourth step is labelled '+1' and
  // not '2004'.
  const rows = [['2001'], ['2002'], ['2003'], ['2004'], ['2005']];
  const table = { id: 't', name: 't', columns: ['Year'], rows };
  const timed = { ...network, dbn: { ...network.dbn, timeColumn: 'Year' } };
  const model: Model = { networks: [timed], dataTables: [table], dataSets: [] };
  const { dataSteps, labels } = answerOverTime(model, timed, result);
  expect([dataSteps, labels]).toEqual([3, ['2001', '2002', '2003', '+1']]);
});

test('the mark of a network says how far it can be trusted', () => {
  const plan = {
    step: { nodes: [], table: { columns: [], rows: [] }, horizon: 1 },
    problems: [],
    columnFor: new Map(),
  };
  const kind = { class: 'A', method: 'A filter' };
  const ready = { kind, error: null };
  const labelOf = (...args: Parameters<typeof dbnStatus>) => {
    const { label, mark, tone } = dbnStatus(...args);
    return [label, mark, tone].join(' / ');
  };
  expect(labelOf(plan, null, ready)).toBe('Exact · Kalman / exact / success');
  expect(labelOf({ ...plan, step: null, problems: ['No rows.'] }, null, ready)).toBe(
    'Not ready / warning / warning',
  );
  expect(labelOf(plan, null, { kind: null, error: 'Broken' })).toBe('Engine? / warning / warning');
  const written = { class: 'E', exact: 'sampled', writtenOut: { exact: 2, total: 5 } };
  expect(labelOf(plan, written, ready)).toBe('Written out · 2 of 5 exact / about / neutral');
  // Warnings change the label and the tone, while the mark stays 'exact'.
  const unsettled = { class: 'A', exact: 'exact', warnings: ['Few draws.'] };
  expect(labelOf(plan, unsettled, ready)).toBe('Exact · Kalman · parameters not settled / exact / warning');
});
