/*
 * Edits one positive number through three controls that all report to the same onChange. The
 * presets and the slider report at once, while the text field keeps a draft until Enter or blur.
 * Each control is drawn from the value that the owner passes in, so a change made in one shows in
 * the others after the next render.
 */
import { Input, makeStyles, Slider } from '@fluentui/react-components';

import { MutedText } from '../text/MutedText';
import { typedNumber } from '../text/typedNumber';
import {
  CONVERGENCE_LADDER,
  CONVERGENCE_PRESETS,
  formatConvergence,
  nearestConvergenceStep,
} from './convergence';
import { RefusedNumber, useRefusedNumber } from './RefusedNumber';
import { SegmentedChoice } from './SegmentedChoice';
import { useTypedText } from './useTypedText';

const useStyles = makeStyles({
  editor: { display: 'flex', flexDirection: 'column', gap: '6px', alignItems: 'flex-start' },
  slider: { width: '100%', maxWidth: '260px' },
  track: { width: '100%', minWidth: 0 },
  ends: { display: 'flex', justifyContent: 'space-between', fontSize: '11px', lineHeight: '15px' },
  exact: { display: 'flex', alignItems: 'center', gap: '6px', fontVariantNumeric: 'tabular-nums' },
  hint: { fontSize: '11px', lineHeight: '15px' },
});

/** How closely the engine is to approximate a distribution: by a word, a slider or an exact number. */
export function ConvergenceInput({ value, onChange }: { value: number; onChange(value: number): void }) {
  const styles = useStyles();
  // Compared by their logarithms, the values may differ by a tiny ratio at any size: 0.0100000001
  // still counts as a preset of 0.01, while 0.011 is about 0.04 away and doesn't.
  const preset = CONVERGENCE_PRESETS.find(
    ([each]) => value > 0 && Math.abs(Math.log10(each) - Math.log10(value)) < 1e-6,
  );
  // A value that matches no preset gets a choice of its own, so that the row still has something
  // selected.
  const options = preset ? CONVERGENCE_PRESETS : [...CONVERGENCE_PRESETS, [value, 'Custom'] as const];
  const [text, setText] = useTypedText(formatConvergence(value));
  const [refused, refuse] = useRefusedNumber();
  const commit = () => {
    // Zero stands for anything unreadable, as it fails the test for a positive number below.
    const typed = typedNumber(text) ?? 0;
    // An empty field is no mistake and is put back silently.
    if (text.trim() && typedNumber(text) === undefined) refuse(text);
    // Text that is unreadable, not positive or equal to the value falls back to the stored number.
    // That also makes the blur after an accepted Enter harmless once the new value has come in.
    if (typed > 0 && typed !== value) onChange(typed);
    else setText(formatConvergence(value));
  };
  return (
    <div className={styles.editor}>
      <SegmentedChoice
        ariaLabel="Convergence"
        value={preset?.[0] ?? value}
        options={options}
        onChange={(chosen) => chosen !== value && onChange(chosen)}
      />
      <div className={styles.slider}>
        <Slider
          size="small"
          className={styles.track}
          aria-label="Convergence (coarse to fine)"
          min={0}
          max={CONVERGENCE_LADDER.length - 1}
          value={nearestConvergenceStep(value)}
          onChange={(_, data) => onChange(CONVERGENCE_LADDER[data.value])}
        />
        <div className={styles.ends}>
          <MutedText>coarser</MutedText>
          <MutedText>finer</MutedText>
        </div>
      </div>
      <div className={styles.exact}>
        <RefusedNumber text={refused}>
          <Input
            size="small"
            inputMode="decimal"
            aria-label="Exact convergence value"
            style={{ width: 120, minWidth: 0 }}
            value={text}
            onChange={(_, data) => setText(data.value)}
            onBlur={commit}
            onKeyDown={(event) => event.key === 'Enter' && commit()}
          />
        </RefusedNumber>
        <MutedText>= {value > 0 ? value.toExponential() : '—'}</MutedText>
      </div>
      <div className={styles.hint}>
        <MutedText>
          Smaller = more accurate but slower. 0.01 suits most models; use 0.001–0.0001 for hard non-linear
          cases.
        </MutedText>
      </div>
    </div>
  );
}
