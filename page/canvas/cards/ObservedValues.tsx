/*
 * Writes observed values as text with a diamond, either in place of a chart or as a small row
 * above one. Both forms first drop the cases that observe nothing, then hand each remaining value
 * to one shared piece that adds the tip and the warning for a value out of range. Nothing is
 * stored here; it all follows from the cases passed in.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import { WarningRegular } from '@fluentui/react-icons';
import { DelayedTooltip } from '../../kit/controls/Tooltips';
import { useInk } from '../../widgets/charts/useInk';
import type { CanvasNodeCase, CanvasNodeData } from '../network/canvasProjection';

const useStyles = makeStyles({
  lines: { display: 'flex', flexDirection: 'column', gap: '2px', minWidth: 0 },
  row: {
    display: 'flex',
    flexWrap: 'wrap',
    gap: '0 8px',
    minWidth: 0,
    marginBottom: '3px',
    fontSize: '10px',
    lineHeight: '15px',
  },
  small: { marginBottom: 0, fontSize: '9px', lineHeight: '13px' },
  value: { display: 'flex', alignItems: 'baseline', gap: '5px', minWidth: 0, fontWeight: 600 },
  text: { minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' },
  warning: { flexShrink: 0, alignSelf: 'center', color: 'var(--colorStatusWarningForeground1)' },
});

/** Values of more characters are written smaller. */
const LONG_VALUE = 16;
const OBSERVED = 'var(--colorStatusSuccessForeground1)';

/**
 * Only null is dropped, so an observed 0 keeps its line.
 */
function observingCases(cases: CanvasNodeCase[]) {
  return cases.filter(({ observed }) => observed !== null);
}

/** The observed value in place of a chart; with several cases a line for each. */
export function ObservedValueLines({ cases, observed }: Pick<CanvasNodeData, 'cases' | 'observed'>) {
  const styles = useStyles();
  const observing = observingCases(cases);
  if (observing.length > 1)
    return (
      <div className={styles.lines}>
        {observing.map((each) => (
          <CaseValue key={each.id} each={each} fontSize={11.5} />
        ))}
      </div>
    );
  // At most one case is left here. If none observes, this is undefined, and the node's own
  // observed value is written without a range warning.
  const [only] = observing;
  // The length of this text also sets its size: 16 characters are still written at 13, and 17 at
  // 11.5.
  const text = String(only?.observed ?? observed);
  return (
    <ObservedValue
      text={text}
      color={OBSERVED}
      outOfRange={only?.outOfRange}
      tip={`Observed value: ${text}`}
      fontSize={text.length > LONG_VALUE ? 11.5 : 13}
    />
  );
}

/** The observed values of the shown cases in one small row, over a chart. */
export function ObservedValuesRow({
  cases,
  compact,
  color,
}: {
  cases: CanvasNodeCase[];
  compact: boolean;
  color?: string;
}) {
  const styles = useStyles();
  const observing = observingCases(cases);
  // Without this an empty row would still take up its bottom margin above the chart.
  if (!observing.length) return null;
  return (
    <div className={mergeClasses(styles.row, compact && styles.small)} style={{ color }}>
      {observing.map((each) => (
        <CaseValue key={each.id} each={each} color={color} />
      ))}
    </div>
  );
}

function CaseValue({ each, fontSize, color }: { each: CanvasNodeCase; fontSize?: number; color?: string }) {
  // Called even when a colour is passed in, since a hook may not depend on a condition. The case's
  // own colour is used only when none is given.
  const ink = useInk();
  const text = String(each.observed);
  return (
    <ObservedValue
      text={text}
      color={color ?? ink(each.color)}
      outOfRange={each.outOfRange}
      tip={`${each.id}: ${text}`}
      fontSize={fontSize}
    />
  );
}

interface ObservedValueProps {
  text: string;
  color: string;
  /**
   * When present, this text replaces the usual tip and also names the warning icon for screen
   * readers.
   */
  outOfRange?: string | null;
  tip: string;
  fontSize?: number;
}

function ObservedValue({ text, color, outOfRange, tip, fontSize }: ObservedValueProps) {
  const styles = useStyles();
  return (
    <DelayedTooltip content={outOfRange ?? tip}>
      <span className={styles.value} style={{ fontSize }}>
        <span style={{ color }}>◆</span>
        <span className={styles.text}>{text}</span>
        {outOfRange && <WarningRegular className={styles.warning} aria-label={outOfRange} />}
      </span>
    </DelayedTooltip>
  );
}
