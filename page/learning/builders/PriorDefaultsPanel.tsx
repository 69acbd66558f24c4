/*
 * Asks the engine to describe a model for the current settings, then shows its formulas and an
 * editor for each prior. Settings go through a delayed, cancellable request; the answer supplies
 * the slots, and the caller's `overrides` decide what each slot displays. Edits leave through
 * `setOverride` and are not stored here. The panel therefore reflects a change once the caller
 * passes new props, and exactness once the engine has answered for a new `spec`.
 */
import { Button, makeStyles, mergeClasses } from '@fluentui/react-components';
import { useEffect, useState } from 'react';
import type { LearningSpec } from '../../../common/document/learningTypes';
import type { FunctionsMeta } from '../../../common/routes/functionTypes';
import type { PriorDescription, PriorSlot } from '../../../common/routes/learningRouteTypes';
import { withMinusSigns } from '../../../common/text/minusSign';
import { describeConstruct } from '../../engine/routes/constructRoutes';
import { SegmentedChoice } from '../../kit/controls/SegmentedChoice';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { MutedText } from '../../kit/text/MutedText';
import { LawEditor } from '../../tables/laws/LawEditor';

/** So long must the settings rest before the engine is asked, in milliseconds. */
const DELAY = 250;

const useStyles = makeStyles({
  panel: { display: 'flex', flexDirection: 'column', gap: '8px' },
  model: {
    margin: 0,
    padding: '8px',
    borderRadius: '4px',
    whiteSpace: 'pre-wrap',
    fontFamily: 'var(--fontFamilyMonospace)',
    background: 'var(--colorNeutralBackground2)',
  },
  slots: { display: 'flex', flexWrap: 'wrap', gap: '12px 24px' },
  slot: { display: 'flex', flexDirection: 'column', alignItems: 'flex-start', gap: '6px' },
  under: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px' },
  badge: {
    padding: '0 6px',
    borderRadius: '3px',
    fontSize: '11px',
    lineHeight: '16px',
    color: 'var(--colorNeutralForeground2)',
    background: 'var(--colorNeutralBackground4)',
  },
  exact: {
    color: 'var(--colorStatusSuccessForeground1)',
    background: 'var(--colorStatusSuccessBackground1)',
  },
});

interface PriorDefaultsPanelProps {
  /** The kind's name as the engine knows it. */
  construct: string;
  /** The same object as long as it says the same: each other one is asked for anew. */
  spec: LearningSpec;
  /** The laws that the user chose, by slot. */
  overrides: Record<string, string>;
  /** Without a text the slot has its default again. */
  setOverride(key: string, law: string | null): void;
  meta: FunctionsMeta | null;
  /** Only the slots whose usual law is set elsewhere. */
  only?: 'conjugate';
}

/** The model in formulas and its priors, each with its default and the way back to it. */
export function PriorDefaultsPanel({ construct, spec, only, ...props }: PriorDefaultsPanelProps) {
  const styles = useStyles();
  const priors = useConstructPriors(construct, spec);
  // Nothing is shown before the first answer, after a failed request, or when the answer has no
  // priors.
  if (!priors) return null;
  return (
    <div className={styles.panel}>
      <MutedText>The model</MutedText>
      <pre className={styles.model}>{priors.model.map(withMinusSigns).join('\n')}</pre>
      <div className={styles.slots}>
        {priors.slots
          .filter(({ form }) => !only || form === only)
          .map((slot) => (
            <PriorSlotEditor key={slot.key} slot={slot} {...props} />
          ))}
      </div>
    </div>
  );
}

/** The last answer stays until the next one has come. */
function useConstructPriors(construct: string, spec: LearningSpec): PriorDescription | null {
  const [priors, setPriors] = useState<PriorDescription | null>(null);
  // Runs again when the kind or the identity of `spec` changes. A caller that builds a new `spec`
  // object on each render would keep restarting the delay.
  useEffect(() => {
    const stop = new AbortController();
    // Cancelling may make the pending request reject, which leads to `show(null)`. The check on
    // the signal keeps that, and any late answer, from replacing the priors on screen.
    const show = (answer: PriorDescription | null) => !stop.signal.aborted && setPriors(answer);
    // Each change within the delay clears this timer, so a burst of typing ends in one request for
    // the last settings.
    const timer = setTimeout(() => {
      describeConstruct(construct, spec, { signal: stop.signal }).then(
        (answer) => show(answer.priors ?? null),
        () => show(null),
      );
    }, DELAY);
    // Covers both stages: a request still waiting is never sent, and one under way is aborted.
    // This also runs on unmount.
    return () => {
      stop.abort();
      clearTimeout(timer);
    };
  }, [construct, spec]);
  return priors;
}

type PriorSlotEditorProps = Pick<PriorDefaultsPanelProps, 'overrides' | 'setOverride' | 'meta'> & {
  slot: PriorSlot;
};

function PriorSlotEditor({ slot, overrides, setOverride, meta }: PriorSlotEditorProps) {
  const styles = useStyles();
  // Undefined means the slot follows its default; the tests below compare with `undefined`, so an
  // empty text would still count as an override.
  const override = overrides[slot.key];
  // Without a conjugate law, the name is cut from the default before its bracket: "normal(0, 1)"
  // gives "normal". For conjugate slots, switching to another distribution stores the default law
  // as the override, which makes the editor appear; switching back stores null and hides it.
  const usual = slot.conjugate ?? slot.default.split('(')[0];
  return (
    <div className={styles.slot}>
      {slot.form === 'conjugate' && (
        <SegmentedChoice
          ariaLabel={slot.label}
          value={override !== undefined}
          options={[
            [false, `${usual} from the fields above${slot.conjugate ? ' — exact' : ''}`],
            [true, 'Another distribution — sampled'],
          ]}
          onChange={(other) => setOverride(slot.key, other ? slot.default : null)}
        />
      )}
      {(slot.form !== 'conjugate' || override !== undefined) && (
        <>
          <LawEditor
            label={slot.label}
            value={override ?? slot.value}
            onChange={(law) => setOverride(slot.key, law)}
            meta={meta}
          />
          <div className={styles.under}>
            <PriorExactnessBadge exact={slot.exact} />
            {slot.conjugate && !slot.exact && <MutedText>{slot.conjugate} is exact here</MutedText>}
            {override !== undefined && (
              <Button size="small" appearance="subtle" onClick={() => setOverride(slot.key, null)}>
                Default: {slot.default}
              </Button>
            )}
          </div>
        </>
      )}
    </div>
  );
}

/**
 * Takes the engine's verdict as given and works nothing out from the law's text, so right after an
 * edit it still shows the verdict of the previous answer.
 */
function PriorExactnessBadge({ exact }: { exact: boolean }) {
  const styles = useStyles();
  return (
    <AppTooltip
      content={
        exact
          ? 'The conjugate choice: the engine learns this parameter exactly from the data (a closed-form step, not sampling), so results are more precise for the same run time.'
          : 'Not the conjugate choice, so the engine samples this parameter. Any distribution is allowed; it may need more particles for the same precision.'
      }
      relationship="description"
    >
      <span className={mergeClasses(styles.badge, exact && styles.exact)}>{exact ? 'exact' : 'sampled'}</span>
    </AppTooltip>
  );
}

/** The laws that a spec holds in place of the defaults. */
export function priorOverridesOf(spec: object, keys: readonly string[]): Record<string, string> {
  // Blank texts and values that aren't strings count as no override. With keys `a` and `b`, a spec
  // of `a: "normal(0, 1)"`, `b: " "` and `c: "x"` leaves only `a`. The trim is just for this test;
  // a law that is kept retains its spaces.
  const laws = Object.entries(spec).filter(
    ([key, law]) => keys.includes(key) && typeof law === 'string' && law.trim(),
  );
  return Object.fromEntries(laws);
}
