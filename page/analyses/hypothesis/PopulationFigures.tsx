/*
 * Shows what a population of groups has in common as a small card: an average, a spread and, where
 * there is one, a strength. figuresOf turns these intervals into a uniform list, and both the card
 * and the copied TSV are made from that list, so a figure added there appears in both. The card
 * rounds to three significant digits, while the copy keeps the numbers as they came.
 */
import { makeStyles } from '@fluentui/react-components';
import type { CredibleInterval, HypothesisReport } from '../../../common/routes/hypothesisRouteTypes';
import { CopyTsvButton } from '../../kit/controls/CopyTsvButton';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { tsvFromRows } from '../../kit/text/clipboardText';
import { isFiniteNumber, threeSignificant } from '../../kit/text/displayNumbers';
import { MutedText } from '../../kit/text/MutedText';

const useStyles = makeStyles({
  card: {
    display: 'flex',
    flexDirection: 'column',
    padding: '6px 12px 10px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
  },
  head: { display: 'flex', alignItems: 'center', justifyContent: 'space-between', fontWeight: 600 },
  figure: { paddingTop: '8px', borderTop: '1px solid var(--colorNeutralStroke3)', marginTop: '6px' },
  value: { display: 'flex', justifyContent: 'space-between', gap: '8px', '& b': { fontSize: '13px' } },
});

/**
 * `label` heads the figure on the card and is its React key, so it must be unique in the list.
 * `copied` is the fuller name for the TSV, where no tip explains the figure.
 */
interface PopulationFigure {
  label: string;
  copied: string;
  tip: string;
  value: CredibleInterval;
  /**
   * Receives the median already rounded to text and adds the sign or unit around it.
   */
  text(median: string): string;
}

interface PopulationFiguresProps {
  population: NonNullable<HypothesisReport['population']>;
  /** "95%" */
  levelLabel: string;
  /** What the strength counts. */
  unit: 'trials' | 'events';
}

/** What the groups have in common. */
export function PopulationFigures({ population, levelLabel, unit }: PopulationFiguresProps) {
  const styles = useStyles();
  const figures = figuresOf(population, unit);
  // Runs when the button asks for the text, not on each render. A figure without a finite median
  // still gets its row here, though the card shows a dash for it.
  const copied = () =>
    tsvFromRows(
      ['', 'median', `${levelLabel} from`, `${levelLabel} to`],
      figures.map(({ copied: name, value: { median, lo, hi } }) => [name, median, lo, hi]),
    );
  // The median alone decides whether a figure counts as available: if it is not finite, the dash
  // and the "not available" text replace both value and interval.
  return (
    <section className={styles.card} aria-label="The population of groups">
      <div className={styles.head}>
        The population of groups
        <CopyTsvButton what="the population figures" tsv={copied} />
      </div>
      {figures.map(({ label, tip, value, text }) => (
        <AppTooltip key={label} content={tip} relationship="description">
          <div className={styles.figure}>
            <div className={styles.value}>
              {label}
              <b>{isFiniteNumber(value.median) ? text(threeSignificant(value.median)) : '—'}</b>
            </div>
            <MutedText>
              {levelLabel}:{' '}
              {isFiniteNumber(value.median)
                ? `${threeSignificant(value.lo)} to ${threeSignificant(value.hi)}`
                : 'not available - the engine did not report it for this model'}
            </MutedText>
          </div>
        </AppTooltip>
      ))}
    </section>
  );
}

/**
 * The order of this list is the order on the card and in the copy. Average and spread are listed
 * whatever their values; strength is left out altogether when the population has none.
 */
function figuresOf(
  { average, spread, strength }: PopulationFiguresProps['population'],
  unit: PopulationFiguresProps['unit'],
): PopulationFigure[] {
  return [
    {
      label: 'Average',
      copied: 'average',
      tip: 'The average across the population of groups (the diamond on the chart).',
      value: average,
      text: (median) => median,
    },
    {
      label: 'Spread between groups',
      copied: 'spread between groups (SD)',
      tip: 'How far the groups typically sit from the average: the SD between groups.',
      value: spread,
      text: (median) => `± ${median}`,
    },
    ...(strength
      ? [
          {
            label: 'Strength of the pull',
            copied: `strength of the pull (${unit})`,
            tip: `How strongly each group is drawn towards the average, in ${unit}’ worth: a group with far fewer ${unit} than this is drawn most of the way to the average; one with far more keeps close to its own data.`,
            value: strength,
            // A median of "12" with the unit "trials" reads "about 12 trials".
            text: (median: string) => `about ${median} ${unit}`,
          },
        ]
      : []),
  ];
}
