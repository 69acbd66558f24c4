import { useEffect, useState } from 'react';
import type { Model } from '../../../common/document/documentTypes';
import type { SummaryStatistics } from '../../../common/document/resultTypes';
import { storedDistribution } from '../../../common/results/distribution';
import { firstCase, nodeResult } from '../../engine/constructs/learningNetworks';
import { evaluateLaw } from '../../engine/routes/evaluateRoute';
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import type { ParameterRow } from './parameterRows';

/** So many intervals are asked for at a time. */
const INTERVAL_REQUEST_LIMIT = 6;

/** A row of which the engine has to be asked. */
interface OpenInterval {
  nodeId: string;
  statistics: SummaryStatistics;
}

interface FilledIntervals {
  intervals: Map<string, [lo: number, hi: number]>;
  /** Why the engine could give none. */
  note?: string;
}

/** The rows with the intervals that their stored percentiles lack, as far as the engine gives them. */
export function useParameterIntervals(
  model: Model,
  stored: ParameterRow[],
  networkId: string,
  level: number,
): ParameterRow[] {
  const rows = stored.map((row) => withOwnInterval(model, row, networkId, level));
  const open = openIntervals(model, rows, networkId);
  const key = `${level}|${open.map(({ nodeId }) => nodeId).join()}`;
  const [held, setHeld] = useState<{ key: string } & FilledIntervals>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key says what is open
  useEffect(() => {
    if (!open.length) return;
    const run = { abandoned: false };
    askIntervals(open, level, run).then((filled) => {
      if (!run.abandoned) setHeld({ key, ...filled });
    });
    return () => {
      run.abandoned = true;
    };
  }, [key, model]);
  if (!open.length || held?.key !== key) return rows;
  const ids = new Set(open.map(({ nodeId }) => nodeId));
  return rows.map((row) => (ids.has(row.nodeId) ? withInterval(row, held) : row));
}

/** Every result but an exact law tells its interval itself. */
function withOwnInterval(model: Model, row: ParameterRow, networkId: string, level: number): ParameterRow {
  const result = nodeResult(firstCase(model), networkId, row.nodeId);
  if (row.lo !== undefined || row.states || !result || result.summaryStatistics?.exactForm) return row;
  const law = storedDistribution(result, { type: 'ContinuousInterval' });
  const [lo, hi] = [(1 - level) / 2, (1 + level) / 2].map((share) => law?.quantile(share));
  return isFiniteNumber(lo) && isFiniteNumber(hi) ? { ...row, lo, hi } : row;
}

function openIntervals(model: Model, rows: readonly ParameterRow[], networkId: string): OpenInterval[] {
  const dataSet = firstCase(model);
  return rows.flatMap(({ nodeId, lo, states }) => {
    if (lo !== undefined || states) return [];
    const statistics = nodeResult(dataSet, networkId, nodeId)?.summaryStatistics;
    return statistics?.exactForm ? [{ nodeId, statistics }] : [];
  });
}

function withInterval(row: ParameterRow, { intervals, note }: FilledIntervals): ParameterRow {
  const [lo, hi] = intervals.get(row.nodeId) ?? [];
  if (lo !== undefined) return { ...row, lo, hi };
  return note ? { ...row, intervalNote: note } : row;
}

/** Asks for a few at a time, until all are there or the run is given up. */
export async function askIntervals(
  open: readonly OpenInterval[],
  level: number,
  run: { readonly abandoned: boolean },
): Promise<FilledIntervals> {
  const filled: FilledIntervals = { intervals: new Map() };
  let next = 0;
  const work = async () => {
    while (next < open.length && !run.abandoned) {
      const { nodeId, statistics } = open[next++];
      try {
        const answer = await evaluateLaw({ summaryStatistics: statistics }, { intervals: [100 * level] });
        const { lower, upper } = answer.intervals?.[0] ?? {};
        if (isFiniteNumber(lower) && isFiniteNumber(upper)) filled.intervals.set(nodeId, [lower, upper]);
      } catch (error) {
        const { unavailable, message } = error as Error & { unavailable?: true };
        if (unavailable) filled.note = message;
      }
    }
  };
  await Promise.all(Array.from({ length: Math.min(INTERVAL_REQUEST_LIMIT, open.length) }, work));
  return filled;
}
