/*
 * Edits what a decision rule yields, either one state or a list of shares over the states. The
 * outcome's kind picks the second control, and a change of kind goes through outcomeOfKind, which
 * builds the new outcome from the old one and the states. Each edit is handed up as a complete
 * outcome; nothing is stored here, apart from the text being typed inside a share's field.
 */
import { Button } from '@fluentui/react-components';
import { formatSignificant } from '../../../common/document/stateIntervals';
import type { RuleOutcome } from '../../../common/document/tableTypes';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { normalisedColumn } from '../../model/tables/normalisedShares';
import { Chooser } from './Chooser';
import { filledShares, outcomeOfKind } from './decisionRuleEdits';
import { InlineTextField } from './InlineTextField';
import { useFormStyles } from './useFormStyles';

const NO_DISTRIBUTION_TIP =
  'Not available while any rule uses a numeric threshold — a distribution makes the table a grid over ' +
  'discrete parent states, which cannot express a threshold';

interface OutcomeEditorProps {
  outcome: RuleOutcome;
  states: readonly string[];
  /** Rules that compare numbers have no distributions. */
  distributionAllowed: boolean;
  /**
   * Takes the full outcome, its kind included, so the caller can replace the old one without
   * merging.
   */
  onChange(outcome: RuleOutcome): void;
}

/** What a rule gives the node: one of its states, or a share for each. */
export function OutcomeEditor({ outcome, states, distributionAllowed, onChange }: OutcomeEditorProps) {
  // The stored shares pass through filledShares with the number of states, because Shares below
  // reads probs[i] for each state and needs a number there.
  return (
    <>
      <Chooser<RuleOutcome['kind']>
        label="Kind of outcome"
        value={outcome.kind}
        options={[
          ['state', 'State'],
          ['dist', 'Distribution'],
        ]}
        unavailable={distributionAllowed ? undefined : { dist: NO_DISTRIBUTION_TIP }}
        onChange={(kind) => onChange(outcomeOfKind(outcome, kind, states))}
      />
      {outcome.kind === 'state' ? (
        <Chooser
          label="Outcome"
          placeholder="state"
          value={outcome.state}
          options={states.map((label) => [label] as const)}
          onChange={(state) => onChange({ kind: 'state', state })}
        />
      ) : (
        <Shares probs={filledShares(outcome.probs, states.length)} states={states} onChange={onChange} />
      )}
    </>
  );
}

interface SharesProps {
  probs: number[];
  states: readonly string[];
  onChange(outcome: RuleOutcome): void;
}

function Shares({ probs, states, onChange }: SharesProps) {
  const styles = useFormStyles();
  // The shares are free to miss 1 while they are edited. From 0.5 and 0.5, setting the first to
  // 0.7 leaves 0.7 and 0.5, a sum of 1.2; the other share is not adjusted, and the button is
  // offered instead.
  const sum = probs.reduce((total, value) => total + value, 0);
  // May come back empty when there is nothing to scale, and then no button is drawn.
  const normalised = normalisedColumn(probs);
  const write = (next: number[]) => onChange({ kind: 'dist', probs: next });
  // The tolerance of 1e-6 hides rounding noise: 0.7 + 0.2 + 0.1 comes to 0.9999999999999999 and
  // needs no button, while three shares of 0.333 miss 1 by 0.001 and get one. An edit uses
  // probs.with, which copies the list rather than changing the caller's.
  return (
    <div className={styles.line} style={{ flexBasis: '100%' }}>
      {states.map((label, i) => (
        <span key={label} className={styles.line}>
          {label}
          <InlineTextField
            label={`Share of ${label}`}
            value={probs[i]}
            onCommit={(value) => write(probs.with(i, value))}
          />
        </span>
      ))}
      {normalised && Math.abs(sum - 1) >= 1e-6 && (
        <AppTooltip
          content={`These sum to ${formatSignificant(sum, 4)} — divide through so they sum to 1`}
          relationship="description"
        >
          <Button size="small" appearance="primary" onClick={() => write(normalised)}>
            Normalise
          </Button>
        </AppTooltip>
      )}
    </div>
  );
}
