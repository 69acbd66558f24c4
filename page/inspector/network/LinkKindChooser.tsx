/*
 * Offers the ways a link can pass its source's value as a group of radio rows, with a further
 * picker for the statistic or the state when one of those is chosen. The chooser is controlled:
 * the current choice comes in through props and each pick goes out through onType or onSummary,
 * while the store is read just for the particle setting. What the source node can deliver decides
 * which rows are enabled, and the link rules decide whether the one-way row appears.
 * linkEditorKind and LinkPercentileField are exported for other editors of links.
 */
import { Dropdown, makeStyles, mergeClasses, Option } from '@fluentui/react-components';
import type { Model, NetworkLinkType } from '../../../common/document/documentTypes';
import {
  combinedExplained,
  ONE_WAY_EXAMPLES,
  ONE_WAY_EXPLAINED,
} from '../../calculation/architecture/linkKindTexts';
import { CommitNumberField } from '../../kit/controls/CommitNumberField';
import { DelayedTooltip } from '../../kit/controls/Tooltips';
import {
  linkSourceInfo,
  SUMMARY_STATISTIC_LABELS,
  SUMMARY_STATISTICS,
  type SummaryStatistic,
} from '../../model/links/linkStatistics';
import { useModelStore } from '../../model/store/modelStore';
import { LINK_MECHANISM_LABELS, mayPassForwardOnly } from '../../rules/links/linkMechanism';

/** What the editors tell apart; all single statistics are one kind. */
type LinkEditorKind = 'marginals' | 'marginalForward' | 'summary' | 'state';

/**
 * Folds the stored type into the four kinds. A missing type counts as 'Marginals', and whatever
 * isn't matched by name ends up as 'summary', so a new link type that isn't a statistic needs its
 * own case here.
 */
export function linkEditorKind(type: NetworkLinkType | undefined): LinkEditorKind {
  if (!type || type === 'Marginals') return 'marginals';
  if (type === 'MarginalForward') return 'marginalForward';
  return type === 'State' ? 'state' : 'summary';
}

/**
 * With mergeClasses the later class wins, so the order at the call matters: disabled comes after
 * current and its transparent hover replaces the one of the chosen row.
 */
const useStyles = makeStyles({
  options: { display: 'flex', flexDirection: 'column', gap: '2px' },
  option: {
    display: 'flex',
    alignItems: 'flex-start',
    gap: '8px',
    width: '100%',
    padding: '5px 6px',
    border: 'none',
    borderRadius: '4px',
    background: 'transparent',
    color: 'var(--colorNeutralForeground1)',
    fontFamily: 'inherit',
    textAlign: 'left',
    cursor: 'pointer',
    ':hover': { background: 'var(--colorSubtleBackgroundHover)' },
    ':focus-visible': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '-1px' },
  },
  current: {
    background: 'var(--colorBrandBackground2)',
    ':hover': { background: 'var(--colorBrandBackground2Hover)' },
  },
  disabled: { opacity: 0.5, cursor: 'not-allowed', ':hover': { background: 'transparent' } },
  ring: {
    flexShrink: 0,
    boxSizing: 'border-box',
    width: '14px',
    height: '14px',
    marginTop: '1px',
    borderRadius: '50%',
    border: '1.5px solid var(--colorBrandStroke1)',
  },
  filled: {
    background: 'var(--colorBrandStroke1)',
    boxShadow: 'inset 0 0 0 2px var(--colorNeutralBackground1)',
  },
  title: { display: 'block', fontSize: '12.5px', lineHeight: '16px', fontWeight: 600 },
  description: {
    display: 'block',
    fontSize: '11px',
    lineHeight: '15px',
    color: 'var(--colorNeutralForeground3)',
  },
  picker: { display: 'flex', flexDirection: 'column', gap: '6px', paddingTop: '6px' },
  line: { display: 'flex', alignItems: 'center', gap: '6px' },
});

interface LinkKindChooserProps {
  model: Model;
  sourceNetwork: string;
  sourceNode: string;
  targetNetwork: string;
  /**
   * Used for the link rules and the explanation of the combined kind; the chooser doesn't change
   * it.
   */
  step?: number;
  type?: NetworkLinkType;
  summaryStat?: SummaryStatistic;
  percentile?: number;
  passState?: string;
  /**
   * The state is given with the type 'State' alone; the other types are sent without it.
   */
  onType(type: NetworkLinkType, state?: string): void;
  onSummary(statistic: SummaryStatistic, percentile?: number): void;
}

/** How a link passes the value of its source. */
export function LinkKindChooser({
  model,
  sourceNetwork,
  sourceNode,
  targetNetwork,
  step,
  type,
  summaryStat = 'mean',
  percentile,
  passState,
  onType,
  onSummary,
}: LinkKindChooserProps) {
  const styles = useStyles();
  const particle = useModelStore((state) => state.particle);
  // summary and state tell whether the source can pass a statistic or a state's probability;
  // states are the names to choose from.
  const { summary, state, states } = linkSourceInfo(model, sourceNetwork, sourceNode);
  // The rules take a link, so one is put together from the props. This lets the chooser work
  // without a stored link.
  const link = { sourceNetwork, targetNetwork, step, type };
  const current = linkEditorKind(type);
  // Without a chosen state the first one stands in: for the states Low and High, Low is shown, and
  // picking the state row sends 'Low'. It is undefined if there are no states.
  const shownState = passState ?? states[0];
  // A chosen kind can be one that the source or the rules no longer allow. The pickers below
  // therefore check summary and state again, and a one-way link whose row is absent leaves no row
  // checked. Picking the statistic row sends the current statistic, or the mean if none is set, so
  // the link gets a complete choice at once.
  return (
    <div>
      <div role="radiogroup" aria-label="How the value is passed" className={styles.options}>
        <LinkKindOption
          title={LINK_MECHANISM_LABELS.join}
          description={combinedExplained(model, particle, link)}
          chosen={current === 'marginals'}
          onPick={() => onType('Marginals')}
        />
        {mayPassForwardOnly(model, particle, link) && (
          <LinkKindOption
            title={LINK_MECHANISM_LABELS.feed}
            description={ONE_WAY_EXPLAINED}
            tooltip={ONE_WAY_EXAMPLES}
            chosen={current === 'marginalForward'}
            onPick={() => onType('MarginalForward')}
          />
        )}
        <LinkKindOption
          title={LINK_MECHANISM_LABELS.statistic}
          description="Pass one number: mean, median, percentile…"
          chosen={current === 'summary'}
          enabled={summary}
          onPick={() => onSummary(summaryStat, percentile)}
        />
        <LinkKindOption
          title="Statistic (state probability)"
          description="Pass the probability of one state."
          chosen={current === 'state'}
          enabled={state}
          onPick={() => onType('State', shownState)}
        />
      </div>
      {current === 'summary' && summary && (
        <LinkStatisticPicker statistic={summaryStat} percentile={percentile} onChange={onSummary} />
      )}
      {current === 'state' && state && (
        <div className={styles.picker}>
          <Dropdown
            size="small"
            aria-label="State"
            value={shownState}
            selectedOptions={[shownState]}
            onOptionSelect={(_, { optionValue }) => onType('State', optionValue)}
          >
            {states.map((each) => (
              <Option key={each} value={each}>
                {each}
              </Option>
            ))}
          </Dropdown>
        </div>
      )}
    </div>
  );
}

interface LinkKindOptionProps {
  title: string;
  description: string;
  tooltip?: string;
  chosen: boolean;
  /**
   * Left out means enabled; a row that is off stays visible and explains itself but can't be
   * picked.
   */
  enabled?: boolean;
  onPick(): void;
}

/**
 * Uses aria-disabled and drops the click handler instead of setting disabled, so the button can
 * still take the focus and its description stays within reach of the keyboard.
 */
function LinkKindOption({
  title,
  description,
  tooltip,
  chosen,
  enabled = true,
  onPick,
}: LinkKindOptionProps) {
  const styles = useStyles();
  return (
    <DelayedTooltip content={tooltip}>
      {/* biome-ignore lint/a11y/useSemanticElements: its look is that of a row */}
      <button
        type="button"
        role="radio"
        aria-checked={chosen}
        aria-disabled={!enabled}
        className={mergeClasses(styles.option, chosen && styles.current, !enabled && styles.disabled)}
        onClick={enabled ? onPick : undefined}
      >
        <span className={mergeClasses(styles.ring, chosen && styles.filled)} />
        <span>
          <span className={styles.title}>{title}</span>
          <span className={styles.description}>{description}</span>
        </span>
      </button>
    </DelayedTooltip>
  );
}

interface LinkStatisticPickerProps {
  statistic: SummaryStatistic;
  percentile?: number;
  onChange(statistic: SummaryStatistic, percentile?: number): void;
}

/**
 * Picks the statistic and, for 'percentile', its number. The percentile is handed on with any
 * statistic, so a change from the 90th percentile to the mean still reports 90 and the caller can
 * keep it.
 */
function LinkStatisticPicker({ statistic, percentile, onChange }: LinkStatisticPickerProps) {
  const styles = useStyles();
  return (
    <div className={styles.picker}>
      <Dropdown
        size="small"
        aria-label="Statistic"
        value={SUMMARY_STATISTIC_LABELS[statistic]}
        selectedOptions={[statistic]}
        onOptionSelect={(_, { optionValue }) => onChange(optionValue as SummaryStatistic, percentile)}
      >
        {SUMMARY_STATISTICS.map(({ value, label }) => (
          <Option key={value} value={value}>
            {label}
          </Option>
        ))}
      </Dropdown>
      {statistic === 'percentile' && (
        <LinkPercentileField percentile={percentile} onChange={(each) => onChange('percentile', each)} />
      )}
    </div>
  );
}

/** The percentile that a link passes, from 0 to 100. */
export function LinkPercentileField({
  percentile = 50,
  onChange,
}: {
  /**
   * A missing percentile shows as 50, but this default isn't reported: onChange runs on a commit.
   */
  percentile?: number;
  onChange(percentile: number): void;
}) {
  const styles = useStyles();
  // The typed number is clamped before it is passed on, so 120 becomes 100 and -5 becomes 0.
  return (
    <div className={styles.line}>
      Percentile
      <CommitNumberField
        ariaLabel="Percentile"
        value={percentile}
        onCommit={(typed) => onChange(Math.min(100, Math.max(0, typed)))}
      />
      %
    </div>
  );
}
