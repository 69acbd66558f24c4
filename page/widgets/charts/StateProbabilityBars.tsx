/*
 * Draws a row for each state and, within it, a bar for each case that has values. The first of
 * these cases sets the labels and their order, and the others are looked up by label. One top and
 * one figure width are taken over all cases before drawing, so that lengths can be compared across
 * the whole chart.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { memo } from 'react';
import type { ResultValue } from '../../../common/document/resultTypes';
import { widestText } from '../../kit/charts/textMeasure';
import { DelayedTooltip } from '../../kit/controls/Tooltips';
import { formatProbabilityPercent, formatProbabilityWithPercent } from './numberFormats';
import { ProbabilityText } from './ProbabilityText';
import { barStyle, figuresWidth, MIN_FIGURE_WIDTH } from './StateBars';
import { useInk } from './useInk';

interface CaseBars {
  id: string;
  color: string;
  /**
   * A case with null, missing or empty marginals is left out of the chart.
   */
  marginals?: readonly ResultValue[] | null;
}

interface StateProbabilityBarsProps {
  cases: readonly CaseBars[];
  maxLabelWidth?: number;
  fontSize?: number;
  /** Writes the values also beside several cases. */
  showValues?: boolean;
}

const useStyles = makeStyles({
  rows: { display: 'flex', flexDirection: 'column', gap: '4px', fontVariantNumeric: 'tabular-nums' },
  severalRows: { gap: 0 },
  row: { display: 'flex', alignItems: 'center', gap: '6px' },
  severalRow: { padding: '3px 4px', borderRadius: '3px' },
  stripe: { background: 'rgba(128, 128, 128, 0.14)' },
  label: {
    flexShrink: 0,
    // The bars keep their part of a narrow place.
    maxWidth: 'max(84px, 50%)',
    overflow: 'hidden',
    textOverflow: 'ellipsis',
    whiteSpace: 'nowrap',
    // As they are measured.
    fontVariantNumeric: 'normal',
    color: 'var(--colorNeutralForeground2)',
  },
  lines: { flex: 1, minWidth: 0, display: 'flex', flexDirection: 'column', gap: '2px' },
  line: { display: 'flex', alignItems: 'center', gap: '6px' },
  track: { flex: 1, minWidth: 0, borderRadius: '3px', background: 'var(--colorNeutralBackground3)' },
  bar: { height: '100%', borderRadius: '3px' },
  value: { flexShrink: 0, whiteSpace: 'nowrap', textAlign: 'right', fontWeight: 600 },
});

/** The states' probabilities in one or several cases, each state's bars under one another. */
export const StateProbabilityBars = memo(function StateProbabilityBars({
  cases,
  maxLabelWidth = 84,
  fontSize = 9.5,
  showValues = false,
}: StateProbabilityBarsProps) {
  const styles = useStyles();
  // The hook is called once here, and the function it returns is then used for each case's colour
  // inside the loops.
  const ink = useInk();
  // From here on each case has at least one state, which the non-null assertions below rely on.
  const shown = cases.filter(({ marginals }) => marginals?.length);
  if (!shown.length) return null;
  // A state that only a later case has gets no row.
  const labels = shown[0].marginals!.map(({ label }) => String(label));
  // Labels are compared as strings, as the row labels were made; a state that a case lacks counts
  // as 0.
  const probabilityOf = ({ marginals }: CaseBars, label: string) =>
    marginals!.find((state) => String(state.label) === label)?.value ?? 0;
  // The default 9.5 stays, 14 becomes 12; measuring and drawing both use this size.
  const size = Math.min(12, Math.max(9, fontSize));
  const labelWidth = Math.min(maxLabelWidth, Math.ceil(widestText(labels, size)) + 2);
  // Counts the cases with values: two cases of which one is empty are drawn like a single case,
  // with thicker bars and figures.
  const several = shown.length > 1;
  const barHeight = several ? 6 : Math.max(10, size);
  const all = shown.flatMap((each) => labels.map((label) => probabilityOf(each, label)));
  // Shared by all cases: if the largest value is 0.8 in one case and 0.4 in another, their bars
  // fill 100 % and 50 %. It is 1 when everything is zero, to avoid a division by zero.
  const top = Math.max(0, ...all) || 1;
  // Taken over the figures of all cases, so that every track ends at the same place.
  const width = Math.max(MIN_FIGURE_WIDTH, figuresWidth(all.map(formatProbabilityPercent), size));
  return (
    <div
      className={mergeClasses(styles.rows, several && styles.severalRows)}
      style={{ fontSize: size, lineHeight: 1.35 }}
    >
      {labels.map((label, i) => (
        <div
          key={label}
          className={mergeClasses(
            styles.row,
            several && styles.severalRow,
            several && i % 2 === 1 && styles.stripe,
          )}
        >
          <span className={styles.label} style={{ width: labelWidth }} title={label}>
            {label}
          </span>
          <div className={styles.lines}>
            {shown.map((each) => {
              const value = probabilityOf(each, label);
              // With several cases and no showValues, the tooltip is the only place where the
              // figure can be read.
              const words = formatProbabilityWithPercent(value);
              return (
                <DelayedTooltip key={each.id} content={several ? `${each.id}: ${words}` : words}>
                  <div className={styles.line}>
                    <div className={styles.track} style={{ height: barHeight }}>
                      <div className={styles.bar} style={barStyle(value, top, ink(each.color))} />
                    </div>
                    {(!several || showValues) && (
                      <span className={styles.value} style={{ width }}>
                        <ProbabilityText value={value} />
                      </span>
                    )}
                  </div>
                </DelayedTooltip>
              );
            })}
          </div>
        </div>
      ))}
    </div>
  );
});
