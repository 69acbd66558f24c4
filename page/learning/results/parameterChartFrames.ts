/*
 * Gives each row with a finite interval an axis of its own, then lets the rows of one figure in
 * several groups agree on a common axis where that stays readable. Rows with named states or
 * without chart input get no entry in the map.
 */
import type { Model, Network } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { groupedBy } from '../../../common/lists/groupedBy';
import type { ChartFrame } from '../../widgets/charts/marginalChartScales';
import { markedScale } from './figureMarks';
import { commonFrames, parameterChartFrame } from './parameterChartRange';
import { type ParameterRow, parameterChartInput, siblingRows } from './parameterRows';

/** The axes of the rows' charts, by node id. Groups share one, but for effects that each have a unit of their own. */
export function parameterChartFrames(
  model: Model,
  { roles }: LearningConstruct,
  network: Network,
  rows: readonly ParameterRow[],
): Map<string, ChartFrame> {
  const siblingsOf = siblingRows(rows);
  const charts = rows.flatMap((row) => {
    const input = row.states ? null : parameterChartInput(model, network, row.nodeId);
    const frame = input && parameterChartFrame(row, input);
    return frame ? [{ row, frame, statistics: input.summaryStatistics }] : [];
  });
  const groups = groupedBy(charts, ({ row }) => {
    const isComparable = markedScale(entryOf(roles, row.nodeId)) !== 'raw';
    // The first sibling's id serves as the key of the whole group: theta_1 and theta_groupA both
    // give "theta_1". A row on a raw scale, or without siblings, uses its own id and so stays
    // alone.
    return ((isComparable && siblingsOf(row)[0]) || row).nodeId;
  });
  return new Map(
    [...groups.values()].flatMap((group) => {
      const frames = commonFrames(group);
      // Frames come back in the order of the group, so the index pairs them with their rows.
      return group.map(({ row }, i) => [row.nodeId, frames[i]] as const);
    }),
  );
}
