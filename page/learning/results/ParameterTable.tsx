/*
 * Shows what a network has learned as a table, with controls for the interval's level, a threshold
 * and copying. Rows are first read from the model at the chosen level and then go through the
 * interval hook; what that returns feeds the notes, the copied text and the table alike. The
 * level, the threshold and the open row are kept here and handed down, so every block shows the
 * same columns and shares a single open row.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { useId, useMemo, useState } from 'react';
import { entryOf } from '../../../common/document/entryOf';
import type { GlmSpec, LearningConstruct } from '../../../common/document/learningTypes';
import { hasIntercept } from '../../../common/learning/regressionTerms';
import { alignFigures } from '../../kit/blocks/alignFigures';
import { useTableStyles } from '../../kit/blocks/useTableStyles';
import { CopyTsvButton } from '../../kit/controls/CopyTsvButton';
import { NumberTextInput } from '../../kit/controls/NumberTextInput';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { Chooser } from '../../tables/forms/Chooser';
import { markedScale } from './figureMarks';
import { ParameterBlockRows } from './ParameterBlockRows';
import { credibleRows, hasFigure, type ParameterBlock, parameterTableTsv } from './parameterRows';
import { useParameterIntervals } from './useParameterIntervals';

/**
 * The values are strings because the chooser works with them; wherever a fraction is needed they
 * go through Number, so each must read as a number between 0 and 1.
 */
const LEVELS = [
  ['0.9', '90%'],
  ['0.95', '95%'],
  ['0.99', '99%'],
] as const;

/**
 * Taken from the list itself, so a level added there is accepted here without a second edit.
 */
type Level = (typeof LEVELS)[number][0];

/**
 * The order in which the blocks stand in the table. Each block is given the full set of rows along
 * with its own name.
 */
const BLOCKS: readonly ParameterBlock[] = ['parameters', 'population', 'predictions'];

const useStyles = makeStyles({
  column: { display: 'flex', flexDirection: 'column', gap: '10px', minWidth: 0 },
  tools: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px' },
  label: { display: 'flex', alignItems: 'center', gap: '8px', marginRight: '12px' },
  end: { marginLeft: 'auto' },
  frame: { minWidth: 0, overflowX: 'auto' },
  table: { width: '100%' },
});

/** What a network has learned, figure by figure. */
export function ParameterTable({ rec }: { rec: LearningConstruct }) {
  const styles = useStyles();
  const tables = useTableStyles();
  // Ties the label to its input, with an id that stays unique if several tables are on the page.
  const aboveId = useId();
  const model = useModelStore((state) => state.model);
  const [level, setLevel] = useState<Level>('0.95');
  // Kept as raw text, so that a half-typed number such as "-" survives until the rest is entered.
  const [above, setAbove] = useState('');
  // The node id of the open row, or undefined for none. As all blocks share it, opening one row
  // closes the one before, and a second click on the open row clears it.
  const [open, setOpen] = useState<string>();
  const network = networkById(model, rec.network);
  // Rebuilt only when the model, the construct or the level changes. Typing a threshold or opening
  // a row renders again but keeps the same array, which the interval hook below takes as its
  // input.
  const stored = useMemo(() => credibleRows(model, rec, Number(level)), [model, rec, level]);
  const rows = useParameterIntervals(model, stored, rec.network ?? '', Number(level));
  // This check and the next stand after all hooks; returning earlier would change the number of
  // hooks between renders once the network appears.
  if (!network) return null;
  if (!rows.length) return <MutedText>This analysis has no parameters to report.</MutedText>;
  // One row with a figure is enough. Until then the note about calculating is shown and copying is
  // disabled, though the rows are still listed.
  const isCalculated = rows.some(hasFigure);
  // Both conditions are needed: the spec names at least one covariate, and some row's role is
  // marked as per sd. An empty list of covariates counts as none.
  const isStandardised =
    !!rec.spec.covariates?.length &&
    rows.some(({ nodeId }) => markedScale(entryOf(rec.roles, nodeId)) === 'perSD');
  // Spaces alone trim to nothing and add no column. The trimmed text goes to the head and to the
  // rows, so both agree: six columns without a threshold, seven with one.
  const threshold = above.trim();
  return (
    <div className={styles.column}>
      <div className={styles.tools}>
        <AppTooltip
          content="How much of each posterior the interval holds: the central interval, from the exact law where the engine solved the figure exactly, else from the particles."
          relationship="description"
        >
          <span className={styles.label}>
            Interval
            <Chooser<Level> label="Interval" value={level} options={LEVELS} onChange={setLevel} width={76} />
          </span>
        </AppTooltip>
        <AppTooltip
          content="Add a column with the probability that each figure is above this value. Leave blank for none."
          relationship="description"
        >
          <span className={styles.label}>
            <label htmlFor={aboveId}>Probability above</label>
            <NumberTextInput
              id={aboveId}
              style={{ width: 64, minWidth: 0 }}
              input={{ style: { textAlign: 'right' } }}
              value={above}
              onText={setAbove}
            />
          </span>
        </AppTooltip>
        <span className={styles.end}>
          <CopyTsvButton
            what="table"
            tip="Copy the table (tab-separated, with a header row) to paste into a spreadsheet."
            disabled={!isCalculated}
            tsv={() => parameterTableTsv(rows, Number(level))}
          />
        </span>
      </div>
      {!isCalculated && <MutedText>Not calculated yet: calculate the analysis to see its results.</MutedText>}
      {isStandardised && (
        <MutedText>
          Coefficients as the network holds them: per sd of each covariate
          {hasIntercept(rec.spec as Partial<GlmSpec>) && ", the intercept at the covariates' means"}.
        </MutedText>
      )}
      <div className={styles.frame}>
        <table ref={alignFigures} className={mergeClasses(tables.table, styles.table)}>
          <thead>
            <tr>
              <th>Figure</th>
              <th align="right">Mean</th>
              <th align="right">SD</th>
              <th align="right">Median</th>
              <th align="right">{Math.round(100 * Number(level))}% interval</th>
              {threshold && <th align="right">P(above {threshold})</th>}
              <AppTooltip
                content="Each figure's distribution, drawn as on its node in the network. Open a row for it in full, with the interval in the table and the prior."
                relationship="description"
              >
                <th>Distribution</th>
              </AppTooltip>
            </tr>
          </thead>
          {BLOCKS.map((block) => (
            <ParameterBlockRows
              key={block}
              {...{ rec, network, block, threshold }}
              level={Number(level)}
              rows={rows}
              open={open}
              onToggle={(nodeId) => setOpen(nodeId === open ? undefined : nodeId)}
            />
          ))}
        </table>
      </div>
    </div>
  );
}
