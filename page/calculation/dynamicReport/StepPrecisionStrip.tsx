/*
 * Draws one SVG bar per step of a node's result, with a hover title and a button that copies the
 * same figures as tab-separated text. Bar heights are relative to the largest error in the strip,
 * so two strips can't be compared by height alone. The three helpers at the end turn a step figure
 * into height, colour and words, and each tests for null first, since typeof null is "object" and
 * would otherwise be read as an error record.
 */
import { makeStyles } from '@fluentui/react-components';
import { CopyTsvButton } from '../../kit/controls/CopyTsvButton';
import { percentText } from './dynamicResultReport';
import type { StepFigure } from './stepPrecision';

const HEIGHT = 34;

const useStyles = makeStyles({
  // As wide as there is room: a table would grow with it.
  strip: { display: 'flex', flexDirection: 'column', gap: '4px', width: 0, minWidth: '100%' },
  row: { display: 'flex', alignItems: 'center', gap: '6px' },
  bars: { flex: '0 1 auto', minWidth: 0 },
  ends: { display: 'flex', justifyContent: 'space-between', color: 'var(--colorNeutralForeground3)' },
});

/** How precise a node is at every step, as bars. */
export function StepPrecisionStrip({ name, steps }: { name: string; steps: readonly StepFigure[] }) {
  const styles = useStyles();
  // Eight units per step, held between 120 and 560: 10 steps give 120 and slots of 12, 100 steps
  // give 560 and slots of 5.6.
  const width = Math.max(120, Math.min(560, 8 * steps.length));
  const slot = width / steps.length;
  // The tiny floor keeps the division in barHeight from being 0 / 0 when no step has an error
  // above zero.
  const largest = Math.max(1e-12, ...steps.map((step) => (typeof step === 'object' && step ? step.rel : 0)));
  const copied = () =>
    ['Step\tPrecision', ...steps.map((step, i) => `${i + 1}\t${figureWords(step)}`)].join('\n');
  return (
    <div className={styles.strip}>
      <div>
        Precision at each step: the relative 90% half-width of the mean (up to {percentText(largest)}), the
        figures on hover
      </div>
      <div className={styles.row}>
        <svg
          role="img"
          aria-label={`${name} at every step: the relative 90% sampling half-width of its mean`}
          className={styles.bars}
          width={width}
          height={HEIGHT}
          viewBox={`0 0 ${width} ${HEIGHT}`}
          preserveAspectRatio="none"
        >
          {steps.map((step, i) => {
            const height = barHeight(step, largest);
            return (
              <rect
                key={i * slot}
                x={i * slot}
                y={HEIGHT - height}
                width={Math.max(1, slot - 1)}
                height={height}
                fill={barColor(step)}
              >
                <title>{`step ${i + 1}: ${figureWords(step)}`}</title>
              </rect>
            );
          })}
        </svg>
        <CopyTsvButton tsv={copied} what={`${name} at every step`} />
      </div>
      <div className={styles.ends} style={{ maxWidth: width }}>
        <span>step 1</span>
        <span>step {steps.length}</span>
      </div>
    </div>
  );
}

/**
 * A step with no estimate gets a full-height transparent bar, so that its title can still be
 * reached by hovering. Exact and observed steps get a low mark of 3. Errors scale up to 32, just
 * under HEIGHT: 0.05 against a largest of 0.1 gives 16.
 */
function barHeight(step: StepFigure, largest: number) {
  if (step === null) return HEIGHT;
  return typeof step === 'string' ? 3 : Math.max(1, (step.rel / largest) * 32);
}

function barColor(step: StepFigure) {
  if (step === null) return 'transparent';
  if (step === 'exact') return 'var(--colorStatusSuccessForeground1)';
  return step === 'data' ? 'var(--colorNeutralForeground3)' : 'var(--colorBrandStroke1)';
}

function figureWords(step: StepFigure) {
  if (step === null) return 'no estimate';
  return typeof step === 'string' ? step : `${percentText(step.rel)} on ${step.state ?? 'the mean'}`;
}
