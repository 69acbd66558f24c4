/*
 * Shows a report's findings as lines in a box, with the first one set larger. The level of a
 * finding picks its icon and colour, and its text goes through superscriptPowers before the marked
 * parts are made bold. Without findings nothing is drawn.
 */
import { makeStyles, mergeClasses } from '@fluentui/react-components';
import {
  type FluentIcon,
  InfoRegular,
  LightbulbRegular,
  ScalesRegular,
  WarningRegular,
} from '@fluentui/react-icons';
import { superscriptPowers } from '../../engine/figures/figureTexts';

export interface ShortFinding {
  /**
   * The last member admits other strings while editors still suggest the three named levels.
   */
  level: 'finding' | 'warning' | 'classical' | (string & {});
  text: string;
}

const useStyles = makeStyles({
  box: {
    display: 'flex',
    flexDirection: 'column',
    gap: '6px',
    padding: '10px',
    border: '1px solid var(--colorNeutralStroke2)',
    borderRadius: '6px',
    background: 'var(--colorNeutralBackground1)',
    fontSize: '12px',
    lineHeight: '17px',
  },
  head: { fontWeight: 700 },
  line: { display: 'flex', alignItems: 'baseline', gap: '8px' },
  /** The answer itself. */
  first: { fontSize: '15px', lineHeight: '21px' },
  icon: { flexShrink: 0, alignSelf: 'center', fontSize: '16px' },
});

const MUTED = 'var(--colorNeutralForeground3)';
const LEVELS: Record<string, [icon: FluentIcon, color: string]> = {
  finding: [LightbulbRegular, 'var(--colorBrandForeground1)'],
  warning: [WarningRegular, 'var(--colorStatusWarningForeground1)'],
  classical: [ScalesRegular, MUTED],
};

/** What a report found, in a few sentences. */
export function InShortBox({ items }: { items: readonly ShortFinding[] }) {
  // Stays above the early return, because React needs the same hooks to run on each render.
  const styles = useStyles();
  if (!items.length) return null;
  return (
    <section className={styles.box} aria-label="In short">
      <div className={styles.head}>In short</div>
      {items.map(({ level, text }, i) => {
        // A level without an entry in the table gets the muted info icon, so a new level from
        // elsewhere still draws a line.
        const [Icon, color] = LEVELS[level] ?? [InfoRegular, MUTED];
        return (
          <div key={i} className={mergeClasses(styles.line, i === 0 && styles.first)}>
            <Icon className={styles.icon} style={{ color }} aria-hidden />
            <span>{withBoldParts(text)}</span>
          </div>
        );
      })}
    </section>
  );
}

/** What stands between two "**" is bold. */
function withBoldParts(text: string) {
  // Parts at odd places lie between two marks: "a **b** c" splits into "a ", "b" and " c", and
  // index 1 is bold. A text that opens with a mark gets an empty part 0, so the count still holds.
  return superscriptPowers(text)
    .split('**')
    .map((part, i) => (i % 2 ? <strong key={i}>{part}</strong> : part));
}
