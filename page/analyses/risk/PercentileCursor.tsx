/*
 * Lets the user choose a percentile, either from the preset levels or by typing one, and spells
 * out the tail it leaves. It keeps no state of its own: `pct` comes from the parent, and each
 * choice goes back through `onChange`.
 */
import { makeStyles } from '@fluentui/react-components';
import { CommitNumberField } from '../../kit/controls/CommitNumberField';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { MutedText } from '../../kit/text/MutedText';
import { RISK_LEVELS } from './riskLevels';
import { formatPercentNumber } from './riskTexts';

const useStyles = makeStyles({
  cursor: { display: 'flex', flexDirection: 'column', gap: '4px' },
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px' },
});

interface PercentileCursorProps {
  /** In per cent. */
  pct: number;
  /**
   * Gets a preset as it stands, or a typed number after it has been limited to 0 to 100.
   */
  onChange(pct: number): void;
  label: string;
}

/**
 * Applied to the incoming level as well as to typed numbers: 120 becomes 100 and −5 becomes 0.
 */
const withinPercents = (pct: number) => Math.min(100, Math.max(0, pct));

/** Chooses the level that all figures and charts of a page follow. */
export function PercentileCursor({ pct, onChange, label }: PercentileCursorProps) {
  const styles = useStyles();
  const level = withinPercents(pct);
  // The tolerance lets a level with a rounding error still match its preset. Without a match the
  // choice gets NaN, which equals none of its options.
  const preset = RISK_LEVELS.find((each) => Math.abs(each - level) < 1e-9);
  return (
    <div className={styles.cursor}>
      <div className={styles.row}>
        <MutedText>{label}</MutedText>
        <SegmentedChoice
          ariaLabel={label}
          value={preset ?? Number.NaN}
          options={RISK_LEVELS.map((each) => [each as number, `${formatPercentNumber(each)}%`] as const)}
          onChange={onChange}
        />
        go to percentile
        <CommitNumberField
          ariaLabel="Percentile"
          value={Number(formatPercentNumber(level))}
          onCommit={(typed) => onChange(withinPercents(typed))}
        />
        %
      </div>
      <MutedText>
        showing the {formatPercentNumber(level)}th percentile — the tail beyond it,{' '}
        <b>P = {formatPercentNumber(100 - level)}%</b> on every chart below
      </MutedText>
    </div>
  );
}
