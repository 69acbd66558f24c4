/*
 * Works out, from the form alone, how large a network would be if the data were summed up and if
 * each observation had nodes of its own, with a sentence explaining either choice. The kind of
 * analysis selects one helper, which counts from the typed texts or raw values without building
 * anything. The cases that get an answer follow those where dialogSpec.ts sets `compact`, so the
 * two should change together.
 */
import { numberOrZero } from '../../model/dataTables/columnTypes';
import { parseTrialBound } from '../../model/dataTables/roleCells';
import { type DialogForm, hasRawValues } from './dialogForm';

/** What the data make of a network, summed up and row by row. */
interface LayoutNodes {
  summaryNodes: number;
  rowNodes: number;
  /**
   * Observations, not nodes: it differs from rowNodes where one observation takes several nodes or
   * a range keeps its two.
   */
  rows: number;
  /** What a row is. */
  unit: string;
  summaryText: string;
  rowsText: string;
}

/** Nothing where the data have one form only. */
export function layoutNodesOf(form: DialogForm): LayoutNodes | undefined {
  switch (form.kind) {
    case 'normal':
      // Raw values may be chosen before any group exists, and then there is nothing to compare.
      return hasRawValues(form) && form.groups.length ? measurements(form) : undefined;
    case 'multinomial':
      return form.rows.some(({ b }) => b.trim()) ? categories(form) : undefined;
    case 'lifetime':
      // Only with a constant failure rate do the number of failures and the total time say all
      // that the single times do.
      return form.family === 'exponential' ? units(form) : undefined;
    case 'eventRate':
      return records(form);
    case 'betaBinomial':
      return trials(form);
    default:
      return undefined;
  }
}

const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0);
/**
 * Typed text becomes a usable count: 2.6 gives 3 and -4 gives 0.
 */
const countIn = (text: string) => Math.max(0, Math.round(numberOrZero(text)));
/**
 * Names are trimmed first, so "A" and "A " are one group, and rows with blank names together form
 * one more.
 */
const groupCount = ({ rows }: DialogForm) => new Set(rows.map(({ group }) => group.trim())).size;

function measurements({ groups, withinVar }: DialogForm): LayoutNodes {
  // A single value has no scatter about its mean, so such a group adds no scatter node.
  const spread = groups.filter(({ values }) => values.length > 1).length;
  const isPerGroup = withinVar === 'perGroup';
  const values = sum(groups.map((group) => group.values.length));
  // Groups of 5, 3 and 1 values give 9 row nodes. Summed up they give 3 means plus 2 scatters when
  // spreads are per group, or 3 plus 1 when the spread is common.
  return {
    summaryNodes: groups.length + (isPerGroup ? spread : Math.min(1, spread)),
    rowNodes: values,
    rows: values,
    unit: 'observation',
    summaryText: `Each group’s values are reduced exactly to their mean (one node per group) and their scatter about it (${isPerGroup ? 'one node per group' : 'one node for all groups'}), however many values there are.`,
    rowsText:
      'Every value is its own observed node, y_<group>_<i>, so each observation is visible in the network.',
  };
}

function categories({ rows }: DialogForm): LayoutNodes {
  // The last category needs no node: it is what remains once all the others are ruled out.
  const splits = rows.length - 1;
  const counts = rows.map(({ b }) => countIn(b));
  const [first = 'A', second = 'B'] = rows.map(({ group }) => group);
  // An observation in the category at index i takes i + 1 nodes, capped at the number of splits.
  // Counts of 3, 2 and 4 give 3 × 1 + 2 × 2 + 4 × 2 = 15 nodes for 9 observations.
  return {
    summaryNodes: splits,
    rowNodes: sum(counts.map((count, i) => count * Math.min(i + 1, splits))),
    rows: sum(counts),
    unit: 'observation',
    summaryText: 'The counts are K − 1 count nodes, x, however many observations there are.',
    rowsText: `Every observation is its own short run of 0/1 nodes, y_<i>_<category>, saying which categories it is not and the one it is (“not ${first}, is ${second}”) — the form that keeps the result exact; order makes no difference.`,
  };
}

function units(form: DialogForm): LayoutNodes {
  return {
    summaryNodes: groupCount(form),
    rowNodes: form.rows.length,
    rows: form.rows.length,
    unit: 'unit',
    summaryText:
      'Each group’s units become one count of failures over the group’s total time on test (failed and still working) — the same learning, survivors counted exactly.',
    rowsText:
      'Every unit is its own lifetime node, t_<group>_<i>; a unit still working is recorded as at least its time. Needed to compare against a Weibull.',
  };
}

function records(form: DialogForm): LayoutNodes {
  return {
    summaryNodes: groupCount(form),
    rowNodes: form.rows.length,
    rows: form.rows.length,
    unit: 'record',
    summaryText:
      'Each group’s records are summed into one count node, x, over the group’s total exposure — the same learning, however many records there are.',
    rowsText:
      'Every record is its own count node, x_<group>_<i>, over its own exposure, so each one is visible in the network.',
  };
}

function trials({ rows }: DialogForm): LayoutNodes {
  // A range in either count is enough, since single trials can be laid out only when both numbers
  // are known.
  const isRange = ({ a, b }: DialogForm['rows'][number]) =>
    [a, b].some((text) => !!parseTrialBound(text).nBound);
  const ranges = rows.filter(isRange).length;
  const known = sum(rows.filter((row) => !isRange(row)).map(({ a }) => countIn(a)));
  // Rows of 10 trials, 5 trials and one range give 2 × 3 = 6 summary nodes, and 15 + 2 = 17 nodes
  // row by row for 15 known trials.
  return {
    summaryNodes: 2 * rows.length,
    rowNodes: known + 2 * ranges,
    rows: known,
    unit: 'trial',
    summaryText: 'Each group’s trials are two count nodes, n and x, however many trials there are.',
    rowsText: `Every trial is its own 0/1 node, y_<group>_<i> (1 = a success), so each one is visible in the network; a group’s order of successes and failures makes no difference.${ranges ? ' A group whose count is a range keeps its two count nodes.' : ''}`,
  };
}
