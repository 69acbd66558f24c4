/*
 * Draws one block of the parameter table as a table body: a heading row, then a line for each
 * parameter, with the full detail under the one that is open. It gets the rows of all blocks and
 * picks its own, while siblings and chart frames are worked out from the whole list. Which row is
 * open is decided outside and passed in; the folding and the number of rows drawn are kept here.
 */
import { makeStyles } from '@fluentui/react-components';
import { useMemo, useState } from 'react';
import type { Network } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { lowSampleSummary } from '../../engine/constructs/posteriorSummary';
import { FoldButton } from '../../kit/controls/FoldButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { useGrowingCount } from '../../kit/controls/useGrowingCount';
import { useModelStore } from '../../model/store/modelStore';
import { ParameterDetail } from './ParameterDetail';
import { ParameterLine } from './ParameterLine';
import { parameterChartFrames } from './parameterChartFrames';
import { BLOCK_LABELS, type ParameterBlock, type ParameterRow, siblingRows } from './parameterRows';

const BLOCK_TIPS: Record<ParameterBlock, string> = {
  parameters: 'The quantities the analysis learns from the data: per group, per unit or for the whole data.',
  population:
    'What the groups have in common - the population they are drawn from (its mean and spread). Of interest, but not passed on to other models: passing a population mean drops the variation between groups.',
  predictions: 'What the analysis predicts for a new group, the next observations or the future.',
};

const useStyles = makeStyles({
  head: { '& > td': { fontWeight: 600 } },
});

interface ParameterBlockRowsProps {
  rec: LearningConstruct;
  network: Network;
  block: ParameterBlock;
  /** Of all blocks. */
  rows: ParameterRow[];
  level: number;
  /** What was typed as the value to lie above; "" for no such column. */
  threshold: string;
  /** The row that is shown in full, and what to do when one is pressed. */
  open: string | undefined;
  /**
   * Called with the id of the pressed row, whether that row is open or shut.
   */
  onToggle(nodeId: string): void;
}

/** The figures of one block of the parameter table. */
export function ParameterBlockRows({
  rec,
  network,
  block,
  rows: all,
  level,
  threshold,
  open,
  onToggle,
}: ParameterBlockRowsProps) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  // Only the population block starts folded, and only it has a button to change that, so the other
  // blocks stay unfolded.
  const [isUnfolded, setIsUnfolded] = useState(block !== 'population');
  // This memo and the next depend on the identity of the list, so a caller that passes a new array
  // on each render makes both run again each time.
  const siblingsOf = useMemo(() => siblingRows(all), [all]);
  const frames = useMemo(() => parameterChartFrames(model, rec, network, all), [model, rec, network, all]);
  const lowSamples = useMemo(() => lowSampleSummary(model, network.id), [model, network.id]);
  const rows = all.filter((row) => row.block === block);
  // Folding sets the count to 0, so the heading keeps its number of rows while no lines are drawn.
  // An open row vanishes with its block, but the choice of open row is not touched and holds again
  // after unfolding.
  const { drawn, end } = useGrowingCount<HTMLTableRowElement>(isUnfolded ? rows.length : 0);
  // A block without rows gets no heading either. The test stands after the hooks, which must run
  // in each render.
  if (!rows.length) return null;
  // The heading and the detail span the whole table, so this has to match its number of columns:
  // 6, and one more for the threshold.
  const columns = threshold ? 7 : 6;
  return (
    <tbody>
      <tr className={styles.head}>
        <td colSpan={columns}>
          <AppTooltip content={BLOCK_TIPS[block]} relationship="description">
            {block === 'population' ? (
              <FoldButton open={isUnfolded} onToggle={() => setIsUnfolded(!isUnfolded)}>
                {BLOCK_LABELS[block]} ({rows.length})
              </FoldButton>
            ) : (
              <span>{BLOCK_LABELS[block]}</span>
            )}
          </AppTooltip>
        </td>
      </tr>
      {rows.slice(0, drawn).map((row) => {
        const isOpen = row.nodeId === open;
        // One parameter gives an array of up to two table rows, and React needs a key on each. The
        // added words keep the key of the detail apart from that of its line.
        return [
          <ParameterLine
            key={row.nodeId}
            {...{ network, row, level, threshold, isOpen }}
            role={entryOf(rec.roles, row.nodeId)}
            lowSample={lowSamples.nodes.find(({ node }) => node === row.nodeId)}
            lowSampleWhy={lowSamples.why}
            frame={frames.get(row.nodeId) ?? null}
            onToggle={() => onToggle(row.nodeId)}
          />,
          isOpen && (
            <tr key={`${row.nodeId} in full`}>
              <td colSpan={columns}>
                <ParameterDetail {...{ network, row, level }} siblings={siblingsOf(row)} />
              </td>
            </tr>
          ),
        ];
      })}
      {end && <tr ref={end} />}
    </tbody>
  );
}
